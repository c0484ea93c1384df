#pragma once
#include "game/replay/TARV_ReplayManager.h"

// Short ways to the scene's replay manager, which is made when there is none.
struct TARV_ReplayExtensions {
    using SharedClip = TARV_ReplayManager::SharedClip;

    static void StartRecording(std::string clipName = {}) { Manager().StartRecording(std::move(clipName)); }
    static SharedClip StopRecording() { return Manager().StopRecording(); }
    static SharedClip ToggleRecording(std::string clipName = {})
    {
        return Manager().ToggleRecording(std::move(clipName));
    }
    static bool IsRecording() { return Manager().IsRecording(); }

    static void StartPlayback(SharedClip clip, float startTime = 0)
    {
        Manager().StartPlayback(std::move(clip), startTime);
    }
    static void PlayLastRecording() { Manager().PlayLastRecording(); }
    static void StopPlayback() { Manager().StopPlayback(); }
    static void PausePlayback() { Manager().PausePlayback(); }
    static void ResumePlayback() { Manager().ResumePlayback(); }
    static void TogglePlaybackPause() { Manager().TogglePause(); }
    static void SeekPlayback(float time) { Manager().SeekTo(time); }
    static bool IsPlayingReplay() { return Manager().IsPlaying(); }
    static TARV_ReplayManager::ReplayState GetReplayState() { return Manager().CurrentState(); }
    static void SetPlaybackSpeed(float speed) { Manager().playbackSpeed = speed; }

    static int GetRecordedClipCount() { return int(Manager().RecordedClips().size()); }
    static SharedClip GetRecordedClip(int index) { return Manager().GetClip(index); }
    static SharedClip GetRecordedClip(std::string_view clipName) { return Manager().GetClip(clipName); }
    static void ClearAllRecordings() { Manager().ClearAllClips(); }

private:
    static TARV_ReplayManager& Manager() { return *TARV_ReplayManager::Instance(); }
};
