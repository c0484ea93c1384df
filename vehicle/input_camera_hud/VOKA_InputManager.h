#pragma once
#include "vehicle/core/VOKA_Gearbox.h"
#include "vehicle/core/VOKA_Singleton.h"
#include "vehicle/input_camera_hud/VOKA_Inputs.h"
#include <memory>

// Reads the player's devices into one shared record; single presses become events.
class VOKA_InputManager : public VOKA_Singleton<VOKA_InputManager> {
public:
    static constexpr int executionOrder = -50;

    static inline Event<> OnGearShiftedUp, OnGearShiftedDown, OnGearShiftedToN;
    static inline Event<int> OnGearShiftedTo; // from 0; -1 reverse
    static inline Event<VOKA_Gearbox::TransmissionType> OnGearToggle;
    static inline Event<VOKA_Gearbox::SemiAutomaticDNRPGear> OnAutomaticGear;
    static inline Event<> OnChangedCamera;
    static inline Event<bool> OnLookBackCamera, OnHoldOrbitCamera;
    static inline Event<> OnPressedLowBeamLights, OnPressedHighBeamLights, OnPressedLeftIndicatorLights,
        OnPressedRightIndicatorLights, OnPressedIndicatorLights;
    static inline Event<> OnStartEngine, OnStopEngine;
    static inline Event<> OnSteeringHelper, OnTractionHelper, OnAngularDragHelper, OnABS, OnESP, OnTCS;
    static inline Event<> OnRecord, OnReplay, OnTrailerDetach, OnOptions, OnFeatureLab;

    std::shared_ptr<VOKA_Inputs> inputs = std::make_shared<VOKA_Inputs>(); // never none

    std::shared_ptr<VOKA_Inputs> GetInputs() const { return inputs; }

    FIELDS(VOKA_GenericComponent)
};
