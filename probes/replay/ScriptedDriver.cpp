#include "probes/replay/ScriptedDriver.h"
#include "engine/audio/Source.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_Engine.h"
#include "vehicle/core/VOKA_Events.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/replay/VOKA_ReplayBuffer.h"
#include "vehicle/replay/VOKA_ReplayPlayback.h"

// ---- Driving ----

void ScriptedDriver::TakeControl() { controlHandle = car->Inputs()->AcquireControl(&probe, true); }

void ScriptedDriver::ReleaseControl() { std::exchange(controlHandle, {}).Release(); }

void ScriptedDriver::SetInputs(float throttle, float brake, float steer, float handbrake)
{
    VOKA_Inputs& inputs = *driveInputs;
    inputs.throttleInput = throttle, inputs.brakeInput = brake;
    inputs.steerInput = steer, inputs.handbrakeInput = handbrake;
    inputs.clutchInput = inputs.nosInput = 0;
    controlHandle.Set(driveInputs);
}

void ScriptedDriver::SetDrive(float t)
{
    if (t < 4) SetInputs(1, 0, 0, 0);
    else if (t < 6) SetInputs(1, 0, 1, 0);
    else if (t < 7) SetInputs(0, 0, -1, 1);
    else if (t < 9) SetInputs(0, 1, 0, 0);
    else SetInputs(0.6f, 0, 0.4f, 0);
}

Routine ScriptedDriver::BrakeToRest()
{
    TakeControl();
    SetHold();
    for (const Timer timer; car->speed > 1 && timer.Real() < 8;) {
        SetHold();
        co_await NextStep();
    }
}

int ScriptedDriver::DriveSteps() const { return RoundToInt(DRIVE_SECONDS / director->Buffer()->StepSeconds()); }

Routine ScriptedDriver::DriveScript(int64_t& probeStart, float realCap, Sampler sample)
{
    const float dt = director->Buffer()->StepSeconds();
    const int steps = DriveSteps();
    probeStart = -1;
    TakeControl();
    const ScopeExit release([this] { ReleaseControl(); });
    SetDrive(0);
    for (const Timer timer; timer.Real() < realCap;) {
        const bool stepped = co_await NextStep();
        const int64_t frame = director->CurrentFrame();
        if (!stepped || frame < 0) continue;
        if (probeStart < 0) probeStart = frame;
        const int k = int(frame - probeStart);
        if (k >= steps) break;
        sample(k);
        SetDrive(dt * float(k + 1));
    }
}

Routine ScriptedDriver::FollowReplay(int64_t probeStart, float realCap, Sampler sample)
{
    const int steps = DriveSteps();
    for (const Timer timer; Replaying() && timer.Real() < realCap;) {
        const bool stepped = co_await NextStep();
        if (!Replaying()) break;
        const int64_t d = director->Playback()->Frame() - probeStart;
        if (stepped && d >= 0 && d < steps) sample(int(d));
        if (d >= steps - 1 || director->IsPaused()) break;
    }
}

Routine ScriptedDriver::FollowRewind(const Track& live, int64_t probeStart, Sampler sample)
{
    for (const Timer timer; Replaying() && director->IsRewinding() && timer.Within(REWIND_SECONDS, 20);) {
        const bool stepped = co_await NextStep();
        const int64_t step = director->Playback()->Frame() - probeStart;
        if (stepped && timer.Game() >= REWIND_SETTLE_SECONDS && live.Has(step)) sample(int(step));
    }
}

void ScriptedDriver::CountImpacts(bool on)
{
    VOKA_Events::OnVOKACollisionEnter.Remove<&ScriptedDriver::OnProbeCollisionEnter>(this);
    if (!on) return;
    liveImpacts = 0;
    VOKA_Events::OnVOKACollisionEnter.Add<&ScriptedDriver::OnProbeCollisionEnter>(this);
}

// ---- Sampling ----

Ref<PhysicsWheel> ScriptedDriver::PhysicsWheelAt(size_t wheel) const
{
    return probeWheels[wheel] ? probeWheels[wheel]->WheelCollider() : nullptr;
}

std::string ScriptedDriver::DescribeWheel(size_t wheel) const
{
    const Ref<VOKA_WheelCollider> module = probeWheels[wheel];
    return NameOf(module) + (module && module->connectedAxle && module->connectedAxle->isPower ? "(driven)" : "(free)");
}

void ScriptedDriver::CollectAudioSources()
{
    engineSources.clear();
    skidSources.clear();
    car->node->EachInTree<Source>(Which::All, [&](Source& source) {
        const std::string& name = source.node->name;
        if (name.starts_with("Engine_") && engineSources.size() < TRACK_MAX_ENGINE_LAYERS)
            engineSources.push_back(&source);
        else if (name.starts_with("Skid")) skidSources.push_back(&source);
    });
}

static float AudibleVolume(Ref<Source> source)
{
    return source && source->IsActiveAndEnabled() && source->IsPlaying() ? source->Volume() : 0;
}

bool ScriptedDriver::SkidAudible() const
{
    return std::ranges::any_of(skidSources,
                               [](Ref<Source> skid) { return AudibleVolume(skid) >= SKID_AUDIBLE_VOLUME; });
}

void ScriptedDriver::SampleTrack(Track& track, int i) const
{
    Track::Step& step = track[i];
    step.valid = true;
    step.position = car->Rigid()->Position();
    step.speedKmh = Length(car->Rigid()->Velocity()) * 3.6f;
    for (size_t w = 0; w < size_t(WheelCount()); w++) {
        const Ref<PhysicsWheel> wheel = PhysicsWheelAt(w);
        step.grounded[w] = probeWheels[w] && probeWheels[w]->isGrounded;
        step.wheelRpm[w] = wheel ? wheel->Rpm() : 0;
        if (!wheel) continue;
        Vec3 position;
        Quat rotation;
        wheel->WorldPose(position, rotation);
        step.compression[w] = wheel->node->PointToLocal(position).y;
    }
    step.vInputs = {car->throttleInput_V, car->brakeInput_V, car->steerInput_V, car->handbrakeInput_V,
                    car->clutchInput_V,   car->gearInput_V,  car->fuelInput_V};
    for (size_t layer = 0; layer < engineSources.size(); layer++) {
        const Ref<Source> source = engineSources[layer];
        step.enginePitch[layer] = source ? source->Pitch() : 0;
        step.engineVolume[layer] = AudibleVolume(source);
    }
    step.skidAudible = SkidAudible();
    step.gear = car->Gearbox() ? car->Gearbox()->currentGear : 0;
    step.blowOut = car->Engine() && car->Engine()->turboBlowOut;
}

int ScriptedDriver::CountValid(const Track& track)
{
    return int(std::ranges::count_if(track.samples, &Track::Step::valid));
}
