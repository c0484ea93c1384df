#include "content/ContentFile.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"

std::string ContentPath(std::string_view file) { return Files::Join(GAME_SOURCE_FOLDER "/content", file); }

bool content_file::Read(std::string_view file, void* value, const FieldType& type)
{
    JsonResult result = ReadJsonFile(ContentPath(file), value, type);
    result.missing.clear();
    if (const std::string report = result.Report(); !report.empty()) LogError(report);
    return bool(result);
}
