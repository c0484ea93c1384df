#include "content/cars/CarData.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"

namespace {
constexpr float restPosition = 0.4f; // share of the travel that the car's weight compresses
}

CarData CarData::Of(const std::string& name)
{
    CarData car;
    const JsonResult result = ReadJsonFile(GAME_SOURCE_FOLDER "/content/cars/" + name + ".json", car);
    if (!result) LogError("The car \"" + name + "\" has the usual numbers, since its file can't be used. " + result.error);
    for (const std::string& wrong : result.wrong) LogWarning("Car file " + name + ".json, " + wrong);
    return car;
}

float CarData::RestHeight() const { return tyre.radius - rootHeight; }
float CarData::WheelHeight() const { return RestHeight() + suspensionTravel * (1 - restPosition); }
