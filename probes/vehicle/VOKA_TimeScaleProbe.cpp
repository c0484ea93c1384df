#include "probes/vehicle/VOKA_TimeScaleProbe.h"
#include "engine/audio/Clip.h"
#include "engine/audio/Source.h"
#include "engine/core/Clock.h"
#include "engine/core/Log.h"
#include "engine/core/NumberText.h"
#include "engine/core/Routine.h"
#include "probes/OfferProbe.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"
#include "vehicle/core/VOKA_Gearbox.h"
#include "vehicle/core/VOKA_GroundMaterials.h"
#include "vehicle/core/VOKA_Input.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/effects/VOKA_AudioSourceAutoDestroy.h"
#include <algorithm>

// At the slowest time scale its tyres must begin to slide within 0.16 s of game time.
static const OfferProbe<VOKA_TimeScaleProbe> timeScaleProbe{
    "RunAll",
    [](VOKA_TimeScaleProbe& probe) { probe.RunAll(); },
    {.checks = {"time scale 1", "time scale 2", "time scale 0.2", "time scale 0.02", "time scale 0"},
     .scene = "Test field with a sliding car"}};

namespace {
constexpr float audible = 0.01f; // volume
constexpr int fewestLightSlipTicks = 30;
constexpr float settling = 2, releasing = 3; // s, real time
} // namespace

Routine VOKA_TimeScaleProbe::RunAllRoutine()
{
    car = Any<VOKA_CarController>();
    if (!car) {
        LogError("VOKA_TimeScaleProbe: no VOKA_CarController in the scene.", this);
        co_return;
    }
    carInput = car->node->InTree<VOKA_Input>(Which::All);
    const Ref<VOKA_Damage> damage = car->node->InTree<VOKA_Damage>(Which::All);
    if (damage) damage->SetEnabled(false);
    LogMessage(Format("VOKA_TimeScaleProbe: target vehicle '{0}', input={1}, damage disabled={2}", car->node->name,
                      carInput ? "ok" : "MISSING", bool(damage)));

    ProbeReport report{car->node->name};
    car->SetEngine(true);
    if (car->Gearbox()) car->Gearbox()->ShiftToGear(0);
    for (const float scale : {1.f, 2.f, 0.2f, 0.02f}) co_await DrivePhase(scale, report.phases.emplace_back());
    co_await FreezePhase(report.phases.emplace_back());
    Clock::timeScale = 1;
    if (carInput) carInput->DisableOverrideInputs();

    report.allPass = std::ranges::all_of(report.phases, &PhaseResult::pass);
    LogDone(report.allPass, SaveReport(report));
}

void VOKA_TimeScaleProbe::Drive(float throttle, float steer)
{
    if (!carInput) return;
    const auto record = std::make_shared<VOKA_Inputs>();
    record->throttleInput = throttle;
    record->steerInput = steer;
    carInput->OverrideInputs(record);
}

Routine VOKA_TimeScaleProbe::DrivePhase(float scale, PhaseResult& r)
{
    r.timescale = Clock::timeScale = scale;
    for (float elapsed = 0; elapsed < driveSeconds;) {
        co_await NextFrame();
        elapsed += Clock::unscaledDelta;
        Drive(1, probeSteer);
        if (elapsed <= settling) continue;
        r.ticks++;
        SampleEngineAudio(r);
        SampleOneShots(r);
        SampleSkid(r);
    }
    Clock::timeScale = 1;
    Drive(0, 0);
    for (float elapsed = 0; elapsed < releasing; elapsed += Clock::unscaledDelta) co_await NextFrame();

    r.oneShotResidue = CountOneShots();
    const int eligible = r.engineAudibleEligibleTicks;
    r.silentRatio = eligible > 0 ? float(r.engineSilentTicks) / float(eligible) : 0;
    r.recoverySeconds = 0;
    const bool judged = r.lightSlipTicks >= fewestLightSlipTicks, skidSounds = !judged || r.maxSkidVolume > 0.005f;
    r.pass = r.silentRatio <= 0 && r.oneShotResidue == 0 && skidSounds;
    if (!judged) r.note += "skid sampler inconclusive (light-slip window too short); ";
    if (!skidSounds) r.note += "SKID MUTED DURING LIGHT SLIP (TS-01); ";
    if (r.silentRatio > 0) r.note += "ENGINE SILENCE (regression); ";
}

Routine VOKA_TimeScaleProbe::FreezePhase(PhaseResult& r)
{
    r.timescale = Clock::timeScale = 0;
    const int before = CountOneShots();
    for (float elapsed = 0; elapsed < freezeSeconds;) {
        co_await NextFrame();
        elapsed += Clock::unscaledDelta;
        r.ticks++;
        SampleOneShots(r);
    }
    const int accumulated = CountOneShots() - before;
    Clock::timeScale = 1;
    Drive(1, 0);
    r.recoverySeconds = 0;
    do {
        co_await NextFrame();
        r.recoverySeconds += Clock::unscaledDelta;
    } while (MaxVehicleVolume() <= audible && r.recoverySeconds < 5);

    r.oneShotResidue = std::max(accumulated, 0);
    r.pass = accumulated < 1 && r.recoverySeconds <= 2;
    r.note = Format("{0}recovery={1:F2}s, accumulatedOneShots={2}",
                    r.pass ? "" : "freeze phase failed: ", r.recoverySeconds, accumulated);
}

float VOKA_TimeScaleProbe::MaxVehicleVolume() const
{
    float loudest = 0;
    car->node->EachInTree<Source>(Which::Active, [&](const Source& source) {
        if (source.IsPlaying()) loudest = std::max(loudest, source.Volume());
    });
    return loudest;
}

void VOKA_TimeScaleProbe::SampleEngineAudio(PhaseResult& r) const
{
    const Ref<VOKA_Engine> engine = car->Engine();
    if (!engine || engine->engineRPM < 1200) return;
    r.engineAudibleEligibleTicks++;
    r.engineSilentTicks += MaxVehicleVolume() < audible;
}

int VOKA_TimeScaleProbe::CountOneShots() { return int(All<VOKA_AudioSourceAutoDestroy>().size()); }
void VOKA_TimeScaleProbe::SampleOneShots(PhaseResult& r) { r.oneShotMax = std::max(r.oneShotMax, CountOneShots()); }

void VOKA_TimeScaleProbe::SampleSkid(PhaseResult& r) const
{
    const Ref<VOKA_GroundMaterials> grounds = VOKA_GroundMaterials::Instance();
    if (!grounds || grounds->frictions.empty()) return;
    float excess = 0, volume = 0;
    for (const Ref<VOKA_WheelCollider>& wheel : car->AllWheelColliders()) {
        if (!wheel || !wheel->IsActiveAndEnabled()) continue;
        excess = std::max(excess, wheel->TotalSlip() - grounds->frictions[0].slip);
        if (wheel->skidAudioSource) volume = std::max(volume, wheel->skidAudioSource->Volume());
    }
    r.maxSkidVolume = std::max(r.maxSkidVolume, volume);
    if (excess <= 0.02f || excess >= 0.35f) return;
    r.lightSlipTicks++;
    r.skidMutedDuringLightSlipTicks += volume <= 0;
}
