#pragma once
#include "game/core/ATARV_Component.h"
#include "game/replay/TARV_ReplayClip.h"
#include "game/replay/VehiclePlaybackState.h"

// Records the vehicle on its node into a clip of its own, and drives it by the first vehicle of any clip.
class TARV_VehicleReplayRecorder : public ATARV_Component {
public:
    enum class RecorderState { Neutral, Recording, Playing, Paused };
    using SharedClip = std::shared_ptr<TARV_ReplayClip>;

    int frameRate = 30;      // a second
    float maxDuration = 300; // s; 0 no limit
    TARV_InputRecordMode inputRecordMode = TARV_InputRecordMode::VehicleInputs;
    float playbackSpeed = 1;
    bool loop = false, interpolate = true;

    Event<> OnRecordingStarted, OnRecordingStopped, OnPlaybackStarted, OnPlaybackStopped;

    RecorderState State() const { return state; }
    float PlaybackTime() const { return playbackTime; } // s; stays when a playback ends
    float Duration() const { return _clip ? _clip->Duration() : 0; }
    float Progress() const { return Duration() > 0 ? playbackTime / Duration() : 0; }
    int FrameCount() const { return _clip ? _clip->FrameCount() : 0; }

    void StartRecording();
    SharedClip StopRecording();
    void StartPlayback(); // its own clip
    void StartPlayback(SharedClip clip);
    void StopPlayback();
    void Pause();
    void Resume();
    void SeekTo(float time);
    SharedClip GetClip() const { return _clip; }
    void ClearRecording();

    void Created() override;
    void PhysicsStep() override;
    void Destroyed() override { GiveBack(); }

    FIELDS(ATARV_Component, frameRate, maxDuration, inputRecordMode, playbackSpeed, loop, interpolate)

private:
    bool InPlayback() const { return state == RecorderState::Playing || state == RecorderState::Paused; }
    void GiveBack();
    void RecordTick();
    void PlaybackStep(float seconds);
    void ApplyTime(const VehiclePlaybackState& vehicle) const;

    RecorderState state = RecorderState::Neutral;
    float playbackTime = 0;
    Ref<VOKA_CarController> _vehicle;
    SharedClip _clip;
    float _recordInterval = 0;                 // s
    double _lastRecordTime = 0;                // s, game time
    std::optional<VehiclePlaybackState> taken; // during a playback
};
