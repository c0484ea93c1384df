#pragma once
#include "probes/replay/ReplayGates.h"
#include "vehicle/core/VOKA_Input.h"
#include <array>
#include <functional>

class PhysicsWheel;
class Source;
class VOKA_WheelCollider;

// One run of the car, step by step. All its memory is taken at once; steps without a sample keep their zeros.
struct VOKA_ReplayProbe::Track {
    struct Step {
        bool valid = false; // it was sampled
        Vec3 position;
        float speedKmh = 0;
        std::array<float, TRACK_MAX_WHEELS> wheelRpm{}, compression{}; // compression: m, the wheel below its mount
        std::array<bool, TRACK_MAX_WHEELS> grounded{};
        std::array<float, TRACK_V_CHANNELS> vInputs{};
        std::array<float, TRACK_MAX_ENGINE_LAYERS> enginePitch{}, engineVolume{};
        bool skidAudible = false;
        int gear = 0;
        bool blowOut = false;
    };

    explicit Track(int steps) : steps(steps), samples(size_t(steps)) {}
    Step& operator[](int64_t i) { return samples[size_t(i)]; }
    const Step& operator[](int64_t i) const { return samples[size_t(i)]; }
    bool Has(int64_t i) const { return i >= 0 && i < steps && (*this)[i].valid; }

    int steps;
    std::vector<Step> samples;
};

// Drives the probe's car in place of the player and notes what it does. Nothing here allocates per step.
class ScriptedDriver : public ReplayGates {
public:
    using ReplayGates::ReplayGates;
    using Sampler = std::function<void(int step)>;

    VOKA_Input::ControlHandle controlHandle;
    const std::shared_ptr<VOKA_Inputs> driveInputs = std::make_shared<VOKA_Inputs>();
    std::vector<Ref<VOKA_WheelCollider>> probeWheels;
    std::vector<Ref<Source>> engineSources, skidSources;
    int liveImpacts = 0;

    void TakeControl(); // past the car's own input processing
    void ReleaseControl();
    // Without control these only fill the record. Clutch and nitrous are 0.
    void SetInputs(float throttle, float brake, float steer, float handbrake);
    void SetHold() { SetInputs(0, 1, 0, 1); }
    void SetDrive(float t); // s since the scripted drive began: launch, bend, handbrake slide, braking, cruise
    Routine BrakeToRest();  // takes control and keeps it

    // The scripted drive, live and replayed. `probeStart` is the frame of its first step; -1 when none was recorded.
    int DriveSteps() const;
    Routine DriveScript(int64_t& probeStart, float realCap, Sampler sample);
    Routine FollowReplay(int64_t probeStart, float realCap, Sampler sample);     // from the playhead to the drive's end
    Routine FollowRewind(const Track& live, int64_t probeStart, Sampler sample); // one under way, once it has settled

    void CollectWheels() { probeWheels = car->AllWheelColliders(); }
    int WheelCount() const { return std::min(int(probeWheels.size()), TRACK_MAX_WHEELS); }
    Ref<PhysicsWheel> PhysicsWheelAt(size_t wheel) const; // may be none
    std::string DescribeWheel(size_t wheel) const;        // its name and "(driven)" or "(free)"
    void CollectAudioSources();
    bool SkidAudible() const;
    void SampleTrack(Track& track, int i) const; // after the step
    static int CountValid(const Track& track);

    void CountImpacts(bool on); // of the car, in liveImpacts; from 0

private:
    void OnProbeCollisionEnter(Vehicle vehicle, const Contact&) { liveImpacts += vehicle == car; }
};
