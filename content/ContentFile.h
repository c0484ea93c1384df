#pragma once
// Numbers that a person tunes stand in JSON files beside the code that uses them.
#include "engine/core/Json.h"
#include <span>

// Files are found from where the program is: in "content" and "baked" beside it, or where an installed one has them.
std::string ContentPath(std::string_view file); // "surfaces/Grounds.json" and the like
std::string BakedPath(std::string_view file);   // of what the build makes

// What a field may hold. `path` is that of the field without places in lists ("gearbox.ratios"), or its start up to
// a dot; of several that fit, the last counts. With "#" behind it, it speaks of the length of that list.
struct Limit {
    std::string_view path;
    double least, most;
};

namespace content_file {
std::string Read(std::string_view file, void* value, const FieldType& type, std::span<const Limit> limits);
}

// Keys that the file leaves out keep what the record has. Gives one sentence with file and field when the file is
// missing or holds what it must not; the record is then as it was.
template<class T> std::string ReadContentFile(std::string_view file, T& record, std::span<const Limit> limits)
{
    return content_file::Read(file, &record, *FieldTypeOf<T>(), limits);
}
