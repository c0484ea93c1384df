#pragma once
#include "engine/core/Fields.h"

// How a car is tuned. The defaults only stand until the car has been measured into the record.
struct VOKA_CustomizationData {
    bool initialized = false;                                                    // filled from the car
    float suspensionDistanceFront = 0.2f, suspensionDistanceRear = 0.2f;         // m
    float suspensionSpringForceFront = 55000, suspensionSpringForceRear = 55000; // N/m
    float suspensionDamperFront = 3500, suspensionDamperRear = 3500;             // N·s/m
    float suspensionTargetFront = 0.5f, suspensionTargetRear = 0.5f;             // ride height, 0..1
    float cambersFront = 0, cambersRear = 0;                                     // degrees
    // Kept and compared, not applied to the car:
    float gearShiftingThreshold = 0.8f, clutchThreshold = 0.1f;
    bool counterSteering = true, steeringLimiter = true;
    bool ABS = false, ESP = false, TCS = false, SH = false, NOS = false, revLimiter = false,
         automaticTransmission = false;

    Colour headlightColor, wheelSmokeColor;

    VOKA_CustomizationData() = default;
    VOKA_CustomizationData(bool initialized, bool counterSteering, bool steeringLimiter, bool ABS, bool ESP, bool TCS,
                           bool SH, float suspensionDistanceFront, float suspensionDistanceRear,
                           float suspensionSpringForceFront, float suspensionSpringForceRear,
                           float suspensionDamperFront, float suspensionDamperRear, float suspensionTargetFront,
                           float suspensionTargetRear, float cambersFront, float cambersRear,
                           float gearShiftingThreshold, float clutchThreshold, bool NOS, bool revLimiter,
                           bool automaticTransmission, Colour headlightColor, Colour wheelSmokeColor);

    bool HasChanges(const VOKA_CustomizationData* other) const; // a missing one differs

    // In the order of the stored text
    FIELDS(void, initialized, suspensionDistanceFront, suspensionDistanceRear, suspensionSpringForceFront,
           suspensionSpringForceRear, suspensionDamperFront, suspensionDamperRear, suspensionTargetFront,
           suspensionTargetRear, cambersFront, cambersRear, gearShiftingThreshold, clutchThreshold, counterSteering,
           steeringLimiter, ABS, ESP, TCS, SH, NOS, revLimiter, automaticTransmission, headlightColor, wheelSmokeColor)
};
