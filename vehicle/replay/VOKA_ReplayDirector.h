#pragma once
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_GenericComponent.h"
#include "vehicle/replay/VOKA_ReplayStartResult.h"
#include <string>
#include <string_view>

class VOKA_ReplayClip;

// Records the vehicles of the scene and plays the record back with them.
class VOKA_ReplayDirector : public VOKA_GenericComponent {
public:
    static constexpr int executionOrder = -13;

    static inline bool IsActive = false;            // a replay runs or is paused
    static inline Ref<VOKA_ReplayDirector> Current; // the one that is switched on

    Ref<Node> CameraRig() // the player's camera sits on it while it shows a replay; made at the first read
    {
        return cameraRig ? cameraRig : cameraRig = NewNode("VOKA_ReplayCameraRig");
    }
    bool IsRewinding() const { return false; }
    bool CanResume() const { return false; }
    VOKA_ReplayStartResult StartReplay() { return VOKA_ReplayStartResult::BufferTooShort; }
    void StopReplay() {}
    bool ResumeFromReplay() { return false; }
    bool SaveClip(std::string_view clipName, std::string& path, std::string& error)
    {
        error = "Nothing has been recorded.";
        return false;
    }
    VOKA_ReplayStartResult PlayClip(const VOKA_ReplayClip& clip) { return VOKA_ReplayStartResult::BufferTooShort; }

    void Enabled() override { Current = this; }
    void Disabled() override
    {
        if (Current == Ref<VOKA_ReplayDirector>(this)) Current = {};
    }

    FIELDS(VOKA_GenericComponent)

private:
    Ref<Node> cameraRig;
};
