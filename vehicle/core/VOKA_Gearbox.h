#pragma once
#include "vehicle/core/VOKA_Component.h"
#include "vehicle/core/VOKA_Output.h"
#include <vector>

// Third link of the torque chain: ratios, gear state and timed shifts; splits its torque over the active differentials.
class VOKA_Gearbox : public VOKA_Component {
public:
    static constexpr int executionOrder = -5;

    enum class TransmissionType { Manual, Automatic, Automatic_DNRP };
    enum class SemiAutomaticDNRPGear { D, N, R, P };
    struct CurrentGearState {
        enum class GearState { Park, InReverseGear, Neutral, InForwardGear };
        GearState gearState = GearState::InForwardGear;

        FIELDS(void, gearState)
    };
    using GearState = CurrentGearState::GearState;

    std::vector<float> gearRatios{4.35f, 2.5f, 1.66f, 1.23f, 1.0f, 0.85f}; // first gear first
    bool useDedicatedReverseRatio = false;
    float reverseGearRatio = 0;
    GearState defaultGearState = GearState::InForwardGear; // after a reload
    float shiftingTime = 0.2f;                             // s
    float maxSpeedToShiftReverse = 20;                     // km/h
    bool dontShiftTimer = true;                            // no automatic shift within a second of the last one
    bool automaticTransmission = true;
    TransmissionType transmissionType = TransmissionType::Automatic;
    SemiAutomaticDNRPGear automaticGearSelector = SemiAutomaticDNRPGear::D; // for Automatic_DNRP
    float shiftThreshold = 0.8f; // share of a gear's target speed from which it shifts up
    float shiftUpRPM = 5500;
    float shiftDownRPM = 2750;

    bool revMatchOnShift = false;
    float revMatchStrength = 1;              // 0..1
    float revMatchGain = 0.001f;             // throttle per missing RPM
    float shiftThrottleHold = 0.5f;          // share of the throttle at the shift's start that is held
    float shiftThrottleHoldFraction = 0.45f; // for this part of the shift
    float revMatchFlareRise = 400;           // RPM above those at the start
    float revMatchLimiterHeadroom = 250;     // RPM below the red line
    float maxShiftThrottle = 1;

    VOKA_Event_Output outputEvent; // to every differential

    // State
    bool overrideGear = false; // replay and network: no shifting, the output goes on
    int currentGear = 0;       // forward gear, from 0
    float gearInput = 0;       // 1 while a gear is engaged
    bool forceToNGear = false, forceToRGear = false;
    CurrentGearState currentGearState;
    std::vector<float> gearRPMs;     // see GearRPMs()
    std::vector<float> targetSpeeds; // km/h, see TargetSpeeds()
    bool shiftingNow = false;
    float lastTimeShifted = 0; // s, counts down from 1 after a shift
    int TargetGear = 0;        // of the running shift; -1 reverse
    float shiftEntryThrottle = 0, shiftStartTime = 0, shiftEntryRPM = 0;
    float receivedTorqueAsNM = 0, producedTorqueAsNM = 0;
    VOKA_Output output;

    float CurrentGearRatio() const; // negative in reverse, 0 without ratios
    float ReverseGearRatio() const;
    float LastForwardGearRatio() const;
    bool IsInReverseGear() const { return currentGearState.gearState == GearState::InReverseGear; }
    bool IsParked() const
    {
        return transmissionType == TransmissionType::Automatic_DNRP &&
               automaticGearSelector == SemiAutomaticDNRPGear::P;
    }
    const std::vector<float>& TargetSpeeds(); // km/h at the red line of each gear
    const std::vector<float>& GearRPMs();     // red line by ratio, for displays

    void ShiftToGear(int gear);
    void ShiftUp();
    void ShiftDown();
    void ShiftReverse();
    void ShiftToN(); // and back
    void OverrideGear(int targetGear, float targetGearInput, GearState gearState);
    void DisableOverride() { overrideGear = false; }
    bool TryGetShiftThrottle(float currentEngineRPM, float rawPedal, float& throttle);
    void InitGears(int totalGears); // the usual ratios for that many gears
    void ReceiveOutput(const VOKA_Output& received) { receivedTorqueAsNM = received.NM; }
    void Reload() override;

    void PhysicsStep() override;
    void Disabled() override;

    FIELDS(VOKA_Component, gearRatios, useDedicatedReverseRatio, reverseGearRatio, defaultGearState, shiftingTime,
           maxSpeedToShiftReverse, dontShiftTimer, automaticTransmission, transmissionType, automaticGearSelector,
           shiftThreshold, shiftUpRPM, shiftDownRPM, revMatchOnShift, revMatchStrength, revMatchGain, shiftThrottleHold,
           shiftThrottleHoldFraction, revMatchFlareRise, revMatchLimiterHeadroom, maxShiftThrottle, outputEvent)

private:
    void FollowSelector();
    void LeaveSelector();
    void ShiftAutomatically(VOKA_CarController& car);
    int DownshiftGear(VOKA_CarController& car);
    bool MayShift(SemiAutomaticDNRPGear selector) const;
    float ReachableShiftUpRPM(VOKA_CarController& car) const;
    void AdvanceShift();

    float shiftElapsed = -1; // s; -1: no shift of its own under way
    bool hasLever = false;   // it followed the selector in the last step
};
