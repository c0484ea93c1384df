#include "probes/replay/DriveGates.h"
#include "probes/replay/RestoreSample.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/replay/VOKA_ReplayCapture.h"
#include "vehicle/replay/VOKA_ReplayPlayback.h"
#include <numeric>

static constexpr float patience = 70; // s of real time for the drive, and again for its replay
static constexpr const char* startFails =
    "StartReplay refused (see result/message) or its window does not cover the probe's recorded drive: a buffer-wide "
    "cut inside the drive, a window computed from the wrong end of the buffer, or the player car not slotted.";

Routine DriveGates::RunPlaybackGates()
{
    if (!director || !director->Buffer() || !director->Capture())
        co_return Check("replay-start", false, "no director / buffer", startFails);
    ScriptedDriver& driver = Driver();
    probe.DisableAIForRun();
    driver.CollectWheels();
    driver.CollectAudioSources();
    live = replay = Track(driver.DriveSteps());
    {
        driver.CountImpacts(true);
        const ScopeExit end([&] { driver.CountImpacts(false); });
        co_await driver.DriveScript(probeStart, patience, [this](int step) { Driver().SampleTrack(live, step); });
    }

    probe.Gates<RestoreSample>().Remember();
    if (!StartReplayOfDrive()) co_return director->StopReplay();
    MeasureFrozenBodies();
    SeekToFrame(probeStart);
    const int impactsBefore = director->Playback()->AppliedImpacts(slot);
    replayContacts.assign(size_t(live.steps), -1);
    co_await driver.FollowReplay(probeStart, patience, [this](int step) {
        Driver().SampleTrack(replay, step);
        replayContacts[size_t(step)] = car->replaySuppressedContacts;
    });
    EvaluateDriveGates(director->Playback()->AppliedImpacts(slot) - impactsBefore);
    co_await probe.RunGates<&DriveGates::RunRewindGate, &DriveGates::RunRestoreGate>();
}

bool DriveGates::StartReplayOfDrive()
{
    slot = director->Capture()->SlotOf(car);
    const StartResult result = director->StartReplay();
    const VOKA_ReplayPlayback* playback = director->Playback();
    const bool good = result == StartResult::Started && playback && probeStart >= 0 &&
                      probeStart >= playback->WindowStart() && probeStart + live.steps - 1 <= playback->WindowEnd();
    Check("replay-start", good && slot >= 0,
          Format("result={0} message='{1}' slot={2} probeStart={3} window={4} liveSteps={5}/{6} liveImpacts={7}",
                 Text(result), director->LastStartMessage(), slot, probeStart,
                 playback ? Format("{0}..{1}", playback->WindowStart(), playback->WindowEnd()) : "n/a",
                 ScriptedDriver::CountValid(live), live.steps, Driver().liveImpacts),
          startFails);
    return good && slot >= 0;
}

void DriveGates::MeasureFrozenBodies()
{
    std::vector<Ref<Body>> frozen;
    director->CopyFrozenBodies(frozen);
    int near = 0;
    std::string names;
    for (const Ref<Body>& body : frozen) {
        if (!body || LengthSquared(body->Position() - car->Rigid()->Position()) > 15 * 15) continue;
        if (++near <= 8) names += (near == 1 ? ": " : ", ") + body->node->name;
    }
    AddMetric("replay.frozenNearCar", Format("{0} of {1} frozen bodies within 15 m{2}", near, frozen.size(), names));
}

// The wheels must turn against the way they turned when the frame was recorded.
Routine DriveGates::RunRewindGate()
{
    const char* name = "replay-rewind-spin";
    if (!Replaying())
        co_return Check(name, false, "no active replay", "The replay ended before the rewind gate could run.");
    const ScriptedDriver& driver = Driver();
    director->SetPaused(false);
    director->SetRewinding(true);
    const int64_t fromFrame = director->Playback()->Frame();
    std::array<int, TRACK_MAX_WHEELS> rewindWheelCounted{}, rewindWheelFlipped{};
    co_await Driver().FollowRewind(live, probeStart, [&](int step) {
        for (size_t w = 0; w < size_t(driver.WheelCount()); w++) {
            const Ref<PhysicsWheel> wheel = driver.PhysicsWheelAt(w);
            const float recorded = live[step].wheelRpm[w];
            if (!wheel || std::fabs(recorded) <= REWIND_MIN_RPM) continue;
            rewindWheelCounted[w]++;
            rewindWheelFlipped[w] += recorded * wheel->Rpm() < 0;
        }
    });
    const int64_t endFrame = director->Playback()->Frame();
    director->SetRewinding(false);

    const int counted = std::reduce(rewindWheelCounted.begin(), rewindWheelCounted.end());
    const int flipped = std::reduce(rewindWheelFlipped.begin(), rewindWheelFlipped.end());
    const float ratio = counted > 0 ? float(flipped) / float(counted) : 0;
    std::string perWheel;
    for (size_t w = 0; w < size_t(driver.WheelCount()); w++)
        perWheel += Format("{0}{1}={2}/{3}", w > 0 ? " " : "", driver.DescribeWheel(w), rewindWheelFlipped[w],
                           rewindWheelCounted[w]);
    Check(
        name, ratio >= REWIND_MIN_FLIP && counted > 0,
        Format("flipped={0}/{1} ({2:F1}%, limit >= {3}%) wheel-steps with |live rpm| > {4}; rewound frames {5} -> {6} "
               "over {7}s (first {8}s settle not sampled) perWheel=[{9}]",
               flipped, counted, ratio * 100, REWIND_MIN_FLIP * 100, REWIND_MIN_RPM, fromFrame, endFrame,
               REWIND_SECONDS, REWIND_SETTLE_SECONDS, perWheel),
        "Rewind does not negate the pinned velocities (or steps frames forward), so the wheels keep rolling the "
        "recorded way.");
}

Routine DriveGates::RunRestoreGate()
{
    RestoreSample& sample = probe.Gates<RestoreSample>();
    director->StopReplay();
    co_await sample.Take();

    const RestoreSample::Motion &pre = sample.before, &post = sample.restored;
    const RestoreSample::Settings was = sample.settingsBefore, now = sample.SettingsNow();
    const auto equal = [](Vec3 a, Vec3 b) { return a.x == b.x && a.y == b.y && a.z == b.z; };
    const bool asReadBack = equal(post.position, sample.apiRoundTripPosition) &&
                            LargestDifference(post.rotation, sample.apiRoundTripRotation) == 0;
    const std::string positionError = General(sample.PositionError(), 4);
    Check("replay-restore-exact", sample.IsRestored() && !Replaying(),
          Format("sampled={0} positionError={1}m (limit {2}) rotationError={3} (limit {4} per component) ",
                 sample.restoreSampled, positionError, sample.positionLimit, General(sample.RotationError(), 4),
                 sample.rotationLimit) +
              Format("positionExact={0} (pre {1} post {2}) rotationExact={3} velocityError={4} angularError={5} "
                     "(limit 1e-4) ",
                     equal(pre.position, post.position), V3(pre.position), V3(post.position),
                     sample.RotationError() == 0, General(sample.VelocityError(), 4),
                     General(sample.AngularError(), 4)) +
              Format("gear {0}->{1} zones {2}->{3} isKinematic {4}->{5} damageFilter {6}->{7} ", pre.gear, post.gear,
                     Zones(was.zones), Zones(now.zones), was.kinematic, now.kinematic, int(was.damageFilter),
                     int(now.damageFilter)) +
              Format("timeScale {0}->{1} overridePlayerInputs {2}->{3} stillActive={4} ", was.timeScale, now.timeScale,
                     was.overridePlayerInputs, now.overridePlayerInputs, Replaying()) +
              Format("| apiRoundTrip: write(pre)->read error={0}m, restore error={1}m, "
                     "restoredEqualsApiRoundTripBitwise={2}",
                     General(Distance(sample.apiRoundTripPosition, pre.position), 4), positionError, asReadBack),
          "VOKA_ReplayWorldState.Restore does not put the live world back: pose not teleported (or rounded through "
          "the node), velocities not restored, gear and RPM override not written on the first step, damage snapshot "
          "not restored, the kinematic flag, damage filter or input override left in their replay state, or the time "
          "scale not restored.");
}
