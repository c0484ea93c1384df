#pragma once
#include "engine/core/Object.h"
#include "game/replay/TARV_ReplayFrame.h"
#include <memory>

struct VOKA_Inputs;

// A vehicle that a gameplay playback has taken from its driver, and how to give it back.
class VehiclePlaybackState {
public:
    explicit VehiclePlaybackState(VOKA_CarController& car); // remembers its flags
    Ref<VOKA_CarController> Vehicle() const { return vehicle; }

    void Take(TARV_InputRecordMode mode) const;
    void Apply(const TARV_VehicleFrameData& a, const TARV_VehicleFrameData* b, float fraction) const; // b may be null
    void Park() const;    // it stays taken, and stands as any vehicle without control
    void Restore() const; // ends every override, also one from before

private:
    void ApplyMotion(const TARV_VehicleFrameData& a, const TARV_VehicleFrameData& b, float fraction) const;
    void ApplyInputs(const TARV_InputData& a, const TARV_InputData& b, float fraction) const;
    void ApplyGearAndLights(const TARV_VehicleFrameData& data) const;
    bool LockedByGame() const;

    Ref<VOKA_CarController> vehicle;
    std::shared_ptr<VOKA_Inputs> record; // handed to the vehicle in every step
    bool originalCanControl = false, originalExternalControl = false, originalLockedByGame = false;
    bool originalOverrideExternalInputs = false;
};
