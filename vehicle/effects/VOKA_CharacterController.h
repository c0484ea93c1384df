#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"
#include <string>

class DriverAnimator;
class VOKA_CarController;

// Tells the driver's figure what the vehicle does. It sits on the vehicle's root.
class VOKA_CharacterController : public VOKA_GenericComponent {
public:
    Ref<DriverAnimator> animator; // none: the first one below
    std::string driverSteeringParameter, driverShiftingGearParameter, driverDangerParameter, driverReversingParameter;

    // State
    Ref<VOKA_CarController> carController;
    float steerInput = 0;     // -1..1, smoothed
    float directionInput = 0; // m/s forwards
    bool reversing = false;
    float impactInput = 0, gearInput = 0; // 0..1, fading

    void Started() override;
    void Frame() override;
    void ContactBegan(const Contact& collision) override;

    FIELDS(VOKA_GenericComponent, animator, driverSteeringParameter, driverShiftingGearParameter, driverDangerParameter,
           driverReversingParameter)
};
