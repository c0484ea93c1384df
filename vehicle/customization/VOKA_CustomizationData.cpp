#include "vehicle/customization/VOKA_CustomizationData.h"
#include <tuple>

VOKA_CustomizationData::VOKA_CustomizationData(bool initialized, bool counterSteering, bool steeringLimiter, bool ABS,
                                               bool ESP, bool TCS, bool SH, float suspensionDistanceFront,
                                               float suspensionDistanceRear, float suspensionSpringForceFront,
                                               float suspensionSpringForceRear, float suspensionDamperFront,
                                               float suspensionDamperRear, float suspensionTargetFront,
                                               float suspensionTargetRear, float cambersFront, float cambersRear,
                                               float gearShiftingThreshold, float clutchThreshold, bool NOS,
                                               bool revLimiter, bool automaticTransmission, Colour headlightColor,
                                               Colour wheelSmokeColor)
    : initialized(initialized), suspensionDistanceFront(suspensionDistanceFront),
      suspensionDistanceRear(suspensionDistanceRear), suspensionSpringForceFront(suspensionSpringForceFront),
      suspensionSpringForceRear(suspensionSpringForceRear), suspensionDamperFront(suspensionDamperFront),
      suspensionDamperRear(suspensionDamperRear), suspensionTargetFront(suspensionTargetFront),
      suspensionTargetRear(suspensionTargetRear), cambersFront(cambersFront), cambersRear(cambersRear),
      gearShiftingThreshold(gearShiftingThreshold), clutchThreshold(clutchThreshold), counterSteering(counterSteering),
      steeringLimiter(steeringLimiter), ABS(ABS), ESP(ESP), TCS(TCS), SH(SH), NOS(NOS), revLimiter(revLimiter),
      automaticTransmission(automaticTransmission), headlightColor(headlightColor), wheelSmokeColor(wheelSmokeColor)
{
}

bool VOKA_CustomizationData::HasChanges(const VOKA_CustomizationData* other) const
{
    const auto exact = [](const VOKA_CustomizationData& d) {
        return std::tie(d.initialized, d.suspensionDistanceFront, d.suspensionDistanceRear,
                        d.suspensionSpringForceFront, d.suspensionSpringForceRear, d.suspensionDamperFront,
                        d.suspensionDamperRear, d.suspensionTargetFront, d.suspensionTargetRear, d.cambersFront,
                        d.cambersRear, d.gearShiftingThreshold, d.clutchThreshold, d.counterSteering, d.steeringLimiter,
                        d.ABS, d.ESP, d.TCS, d.SH, d.NOS, d.revLimiter, d.automaticTransmission);
    };
    return !other || exact(*this) != exact(*other) || !Same(headlightColor, other->headlightColor) ||
           !Same(wheelSmokeColor, other->wheelSmokeColor);
}
