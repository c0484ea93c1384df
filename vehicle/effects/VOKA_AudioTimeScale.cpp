#include "vehicle/effects/VOKA_AudioTimeScale.h"

#include "engine/audio/Audio.h"
#include "engine/audio/Mixer.h"
#include "engine/core/Clock.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/input_camera_hud/camera/VOKA_CrashCamera.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

Ref<Mixer> VOKA_AudioTimeScale::Mixer()
{
    const Ref<VOKA_Settings> settings = VOKASettings();
    return settings && settings->audioMixer ? settings->audioMixer->mixer : Ref<::Mixer>();
}

void VOKA_AudioTimeScale::Frame()
{
    const Ref<VOKA_Settings> settings = VOKASettings();
    if (!settings || !settings->audioFollowsTimeScale) return Release();
    FollowPause();
    FollowPitchAndVolume();
}

// A pause that somebody else made is left alone.
void VOKA_AudioTimeScale::FollowPause()
{
    if (Clock::timeScale <= 0) {
        if (!pausedAudio && !Audio::paused) Audio::paused = pausedAudio = true;
    } else if (pausedAudio) {
        Audio::paused = pausedAudio = false;
    }
}

void VOKA_AudioTimeScale::FollowPitchAndVolume()
{
    const Ref<::Mixer> mixer = Mixer();
    if (!mixer) return;
    if (VOKA_CrashCamera::OwnsTimeNow) return ClearMixer(mixer); // it lowers the pitch itself
    const float timeScale = Clock::timeScale;
    if (timeScale <= 0) return;

    const VOKA_Settings& settings = *VOKASettings();
    const Ref<VOKA_ReplayDirector> replay = VOKA_ReplayDirector::Current;
    const bool rewindMute = settings.muteWhileRewinding && replay && replay->IsRewinding();
    if (!rewindMute && Nearly(timeScale, 1)) return ClearMixer(mixer);

    if (!mixerApplied) {
        authoredPitch = mixer->Get(PITCH_PARAM).value_or(1);
        authoredVolumeDb = mixer->Get(VOLUME_PARAM).value_or(0);
        mixerApplied = true;
        lastPitch = lastVolumeDb = notANumber;
    }
    const float pitch =
        authoredPitch * Clamp(std::sqrt(timeScale), settings.timeScalePitchMin, settings.timeScalePitchMax);
    const float slowMotion = timeScale < 1 ? settings.slowMotionVolumeDb * (1 - Clamp01(timeScale)) : 0;
    const float volumeDb = rewindMute ? MUTE_DB : authoredVolumeDb + slowMotion;
    if (!Nearly(pitch, lastPitch)) mixer->Set(PITCH_PARAM, lastPitch = pitch);
    if (!Nearly(volumeDb, lastVolumeDb)) mixer->Set(VOLUME_PARAM, lastVolumeDb = volumeDb);
}

void VOKA_AudioTimeScale::ClearMixer(Ref<::Mixer> mixer)
{
    if (!mixerApplied || !mixer) return;
    mixer->Clear(PITCH_PARAM);
    mixer->Clear(VOLUME_PARAM);
    mixerApplied = false;
    lastPitch = lastVolumeDb = notANumber;
}

void VOKA_AudioTimeScale::Release()
{
    if (pausedAudio) Audio::paused = pausedAudio = false;
    ClearMixer(Mixer());
}
