// Somebody switches the probe off in the middle of a run.
#include "content/Content.h"
#include "engine/audio/Clip.h"
#include "engine/core/Application.h"
#include "engine/core/Clock.h"
#include "engine/core/Fields.h"
#include "engine/core/Frame.h"
#include "engine/core/NumberText.h"
#include "engine/core/Scene.h"
#include "probes/vehicle/VOKA_AudioProbe.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"
#include "vehicle/core/VOKA_Input.h"
#include "vehicle/core/VOKA_SceneManager.h"

#include <gtest/gtest.h>

// All that the probe changes on its way.
static std::string SoundSettings(VOKA_CarController& car)
{
    const VOKA_Audio& audio = *car.Audio();
    std::string references, clips;
    for (const auto& layer : audio.engineSounds) references += Text(layer->referenceRPM) + " ";
    for (const Ref<Clip>& clip : audio.limiterSound.audioClips) clips += clip->name + " ";
    return Format("{0} {1} blend {2} {3} load {4} {5} turbo {6} braking {7} neutral {8} reverse {9} driven {10}",
                  references, clips, Text(audio.engineBlendMode), audio.useProportionalBlend,
                  Text(audio.engineLoadSource), audio.engineLoadBlend, car.Engine()->turboCharged,
                  car.Engine()->engineBraking, car.Gearbox()->forceToNGear, car.Inputs()->autoReverse,
                  car.Inputs()->overridePlayerInputs);
}

TEST(AudioProbe, SwitchedOffAtAnyMomentItPutsEverythingBack)
{
    StartGame();
    OfferContent();
    Application::dataFolder = testing::TempDir();
    Clock::UseTestClock(1 / 60.f);
    LoadSceneNow("Test field");
    for (int i = 0; i < 30; i++) OneFrame();
    VOKA_CarController& car = *VOKA_SceneManager::Instance()->activePlayerVehicle;
    const std::string before = SoundSettings(car);
    const int frameRate = Clock::frameRateLimit;

    int changes = 0;
    for (float seconds = 0.1f; seconds < 60; seconds *= 1.25f) {
        SCOPED_TRACE(seconds);
        const Ref<VOKA_AudioProbe> probe = NewNode("Probe")->Add<VOKA_AudioProbe>();
        probe->RunAll();
        for (const double end = Clock::unscaledTime + seconds; Clock::unscaledTime < end;) OneFrame();
        changes += SoundSettings(car) != before;
        probe->SetEnabled(false);
        EXPECT_EQ(SoundSettings(car), before);
        EXPECT_EQ(Clock::timeScale, 1);
        EXPECT_EQ(Clock::frameRateLimit, frameRate);
        Destroy(probe->node);
        OneFrame();
    }
    EXPECT_GT(changes, 10);
    EndGame();
}

namespace {
template<VOKA_Audio::EngineBlendMode value> struct RenamedMode {
    float volume = 1;
    VOKA_Audio::EngineBlendMode blend = value;
    FIELDS(void, volume, blend)
};
struct ModeAsText {
    std::string blendMode = "EqualPower";
    FIELDS(void, blendMode)
};
struct WithoutMode {
    float volume = 1;
    FIELDS(void, volume)
};
} // namespace

TEST(AudioProbe, TheBlendModeSaysHowManyVoicesMayPlay)
{
    const auto judge = [](const auto& sounds) {
        const VOKA_AudioProbe::CheckResult result =
            VOKA_AudioProbe::JudgeVoiceCount(&sounds, RecordFields<std::decay_t<decltype(sounds)>>(), 5, "playing=5");
        return (result.pass ? "+" : "") + result.name + ": " + result.detail.substr(0, 36);
    };
    using Mode = VOKA_Audio::EngineBlendMode;
    EXPECT_EQ(judge(RenamedMode<Mode::EqualPower>()), "audio-voice-count: Equal-power path via 'blend' = Equal");
    EXPECT_EQ(judge(RenamedMode<Mode::Legacy>()),
              "+audio-voice-count-legacy-skipped: Blend-mode field 'blend' reads 'Lega");
    EXPECT_EQ(judge(ModeAsText()), "audio-voice-count: Blend-mode field 'blendMode' (Text) ");
    EXPECT_EQ(judge(WithoutMode()), "+audio-voice-count-legacy-skipped: No engine blend-mode field on VOKA_A");
}
