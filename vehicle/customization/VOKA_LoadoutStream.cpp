#include "vehicle/customization/VOKA_LoadoutStream.h"
#include "engine/math/Numbers.h"
#include "engine/net/NetStream.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"

namespace {

// Names all values in their order.
template<class Loadout, class F> void EachValue(Loadout& l, F&& value)
{
    const auto colour = [&](auto& c) { value(c.r), value(c.g), value(c.b), value(c.a); };
    auto& d = *l.customizationData;
    colour(l.paint);
    value(l.spoiler), value(l.siren), value(l.wheel), value(l.neonIndex);
    value(l.decalIndexFront), value(l.decalIndexBack), value(l.decalIndexLeft), value(l.decalIndexRight);
    value(l.engineLevel), value(l.handlingLevel), value(l.brakeLevel), value(l.speedLevel);
    value(d.initialized);
    value(d.suspensionDistanceFront), value(d.suspensionDistanceRear);
    value(d.suspensionSpringForceFront), value(d.suspensionSpringForceRear);
    value(d.suspensionDamperFront), value(d.suspensionDamperRear);
    value(d.suspensionTargetFront), value(d.suspensionTargetRear);
    value(d.cambersFront), value(d.cambersRear);
    value(d.gearShiftingThreshold), value(d.clutchThreshold);
    value(d.ABS), value(d.ESP), value(d.TCS), value(d.SH), value(d.NOS), value(d.revLimiter),
        value(d.automaticTransmission);
    value(d.counterSteering), value(d.steeringLimiter);
    colour(d.headlightColor);
    colour(d.wheelSmokeColor);
}

void Limit(VOKA_CustomizationLoadout& l)
{
    for (int* index : {&l.spoiler, &l.siren, &l.wheel, &l.neonIndex, &l.decalIndexFront, &l.decalIndexBack,
                       &l.decalIndexLeft, &l.decalIndexRight})
        *index = std::max(*index, -1);
    for (int* level : {&l.engineLevel, &l.handlingLevel, &l.brakeLevel, &l.speedLevel})
        *level = std::clamp(*level, 0, 5);

    VOKA_CustomizationData& d = *l.customizationData;
    for (float* distance : {&d.suspensionDistanceFront, &d.suspensionDistanceRear})
        *distance = Clamp(*distance, 0.05f, 0.5f);
    for (float* force : {&d.suspensionSpringForceFront, &d.suspensionSpringForceRear})
        *force = Clamp(*force, 10000.f, 150000.f);
    for (float* damper : {&d.suspensionDamperFront, &d.suspensionDamperRear}) *damper = Clamp(*damper, 500.f, 10000.f);
    for (float* height : {&d.suspensionTargetFront, &d.suspensionTargetRear}) *height = Clamp01(*height);
}

} // namespace

void WriteLoadout(StreamWriter& out, const VOKA_CustomizationLoadout& loadout)
{
    EachValue(loadout, [&](const auto& value) { out.Write(value); });
}

bool ReadLoadout(StreamReader& in, VOKA_CustomizationLoadout& loadout)
{
    VOKA_CustomizationLoadout received;
    EachValue(received, [&]<class T>(T& value) { value = in.Read<T>(); });
    if (!in.HeldJustThat()) return false;
    Limit(received);
    loadout = std::move(received);
    return true;
}
