#pragma once
// Numbers that a person tunes stand in JSON files beside the code that uses them.
#include "engine/core/Json.h"

std::string ContentPath(std::string_view file); // "surfaces/Grounds.json" and the like, below content/

namespace content_file {
bool Read(std::string_view file, void* value, const FieldType& type);
}

// Keys that the file leaves out keep what the record has. Faults are logged; false = nothing could be read.
template<class T> bool ReadContentFile(std::string_view file, T& record)
{
    return content_file::Read(file, &record, *FieldTypeOf<T>());
}
