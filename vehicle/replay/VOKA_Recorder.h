#pragma once
#include "vehicle/core/VOKA_Component.h"

// The older recorder: one for each vehicle, holds its inputs.
class VOKA_Recorder : public VOKA_Component {
public:
    static constexpr int executionOrder = -11;

    enum class RecorderMode { Neutral, Play, Record };
    struct RecordedClip {};

    RecorderMode mode = RecorderMode::Neutral;

    void Record() { mode = mode == RecorderMode::Record ? RecorderMode::Neutral : RecorderMode::Record; }
    void Play() {} // nothing was recorded
    void Play(const RecordedClip& clip) {}
    void Stop() { mode = RecorderMode::Neutral; }
    void Reload() override { mode = RecorderMode::Neutral; }

    FIELDS(VOKA_Component)
};
