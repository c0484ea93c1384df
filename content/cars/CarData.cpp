#include "content/cars/CarData.h"
#include "content/ContentFile.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"

namespace {
constexpr float restPosition = 0.4f; // share of the travel that the car's weight compresses

constexpr Limit limits[] = {
    {"", -8, 8}, // lengths, shares and colours
    {"mass", 300, 20000},
    {"rootHeight", 0.1, 1.5},
    {"suspensionTravel", 0.02, 1},
    {"steeringWheelTurn", 0, 30},
    {"engine.torque", 20, 5000},
    {"engine.minRPM", 300, 2000},
    {"engine.peakRPM", 1000, 20000},
    {"engine.maxRPM", 2500, 20000},
    {"engine.maximumSpeed", 20, 600},
    {"engine.inertia", 0.01, 2},
    {"engine.friction", 0, 1},
    {"gearbox.ratios#", 1, 12},
    {"gearbox.ratios", 0.1, 20},
    {"gearbox.shiftingTime", 0, 3},
    {"gearbox.shiftUpRPM", 1000, 20000},
    {"gearbox.shiftDownRPM", 300, 20000},
    {"front", 0, 500000},
    {"front.z", 0.5, 4},
    {"front.trackWidth", 0.8, 3},
    {"front.maxSteerAngle", 0, 80},
    {"rear", 0, 500000},
    {"rear.z", -4, -0.5},
    {"rear.trackWidth", 0.8, 3},
    {"tyre", 0.1, 1},
    {"rim.spokes", 1, 40},
    {"rim.split", 0, 45},
    {"air", 0, 1000},
    {"aids", 0, 10},
    {"exhaust", 0, 20000},
    {"tilt", 0, 30},
    {"body.plan#", 2, 64},
    {"body.section#", 2, 64},
    {"body.deck#", 2, 64},
    {"body.roof#", 2, 64},
    {"body.sill#", 2, 64},
    {"body.doors#", 2, 3},
    {"body.nose.z", 1, 4},
    {"body.tail.z", -4, -1},
    {"body.nose.profile#", 2, 64},
    {"body.tail.profile#", 2, 64},
    {"body.headlamp.corners#", 1, 64},
    {"body.tailLamp.corners#", 1, 64},
    {"body.grilleSpacing", 0.01, 1},
};

std::string Read(const std::string& name, CarData& car, bool mayBorrow = true)
{
    const std::string file = "cars/" + name + ".json";
    CarData own;
    std::string fault = ReadContentFile(file, own, limits);
    if (!fault.empty()) return fault;
    if (own.like.empty()) return car = std::move(own), fault;
    if (!mayBorrow) return ContentPath(file) + ": \"like\" must be left out, because another car is like this one.";
    fault = Read(Files::SafeName(own.like), car, false);
    return fault.empty() ? ReadContentFile(file, car, limits) : fault;
}
} // namespace

std::string CarData::FaultOfFile(const std::string& name)
{
    CarData car;
    return Read(name, car);
}

CarData CarData::Of(const std::string& name)
{
    CarData car;
    if (const std::string fault = Read(name, car); !fault.empty())
        LogError("The car \"" + name + "\" uses default values because its file can't be used. " + fault);
    return car;
}

float CarData::RestHeight() const { return tyre.radius - rootHeight; }
float CarData::WheelHeight() const { return RestHeight() + suspensionTravel * (1 - restPosition); }
