#include "content/cars/CarData.h"
#include "content/ContentFile.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"

namespace {
constexpr float restPosition = 0.4f; // share of the travel that the car's weight compresses

// A curve without points would leave no body.
void Mend(const std::string& name, BodyData& body)
{
    const BodyData usual;
    const auto mend = [&](auto& list, const auto& whole, const char* what) {
        if (list.size() >= 2) return;
        LogWarning("Car file " + name + ".json: body." + what + " needs two entries or more; the usual ones stand in.");
        list = whole;
    };
    mend(body.plan, usual.plan, "plan");
    mend(body.section, usual.section, "section");
    mend(body.deck, usual.deck, "deck");
    mend(body.roof, usual.roof, "roof");
    mend(body.sill, usual.sill, "sill");
    mend(body.nose.profile, usual.nose.profile, "nose.profile");
    mend(body.tail.profile, usual.tail.profile, "tail.profile");
    mend(body.doors, usual.doors, "doors");
    if (body.nose.z - body.tail.z > 2 && body.nose.z - body.tail.z < 8) return;
    LogWarning("Car file " + name + ".json: from tail to nose it must be 2 to 8 m; the usual length stands in.");
    body.nose.z = usual.nose.z, body.tail.z = usual.tail.z;
}
} // namespace

CarData CarData::Of(const std::string& name)
{
    CarData car;
    const JsonResult result = ReadJsonFile(ContentPath("cars/" + name + ".json"), car);
    if (!result)
        LogError("The car \"" + name + "\" has the usual numbers, since its file can't be used. " + result.error);
    for (const std::string& wrong : result.wrong) LogWarning("Car file " + name + ".json, " + wrong);
    Mend(name, car.body);
    return car;
}

float CarData::RestHeight() const { return tyre.radius - rootHeight; }
float CarData::WheelHeight() const { return RestHeight() + suspensionTravel * (1 - restPosition); }
