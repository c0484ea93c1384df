// The probe as the runner offers it, with the checks that a complete run of each suite holds.
#include "probes/OfferProbe.h"
#include "probes/replay/VOKA_ReplayProbe.h"

namespace {
using Names = std::vector<std::string>;
using Offer = OfferProbe<VOKA_ReplayProbe>;

const Names recording = {"replay-recording-advances", "replay-record-alloc-free", "replay-player-always-recorded"};
const Names drive = {"replay-start",    "replay-pose-drift",  "replay-wheel-rpm",    "replay-suspension",
                     "replay-grounded", "replay-v-inputs",    "replay-engine-pitch", "replay-skid-audio",
                     "replay-events",   "replay-rewind-spin", "replay-restore-exact"};
const Names isolation = {"replay-overlap-isolated", "replay-broken-part-not-frozen",
                         "replay-no-live-contact-effects-start", "replay-no-live-contact-effects"};
const Names damageBase = {"replay-damage-base-start", "replay-damage-base", "replay-trim-terminates",
                          "replay-snapshot-base-no-cross-slot-trim"};
const Names restore = {"replay-photomode-timescale", "replay-restore-mid-shift-replay-run", "replay-restore-mid-shift",
                       "replay-restore-world-state", "replay-restore-detached-wheel"};
const Names clips = {"replay-photomode-inactive-host",
                     "replay-clip-roundtrip",
                     "replay-clip-io",
                     "replay-clip-play",
                     "replay-clip-spawn-skip",
                     "replay-clip-frame-scale",
                     "replay-clip-seek-damage",
                     "replay-clip-timeline-damaging",
                     "replay-clip-validate"};
const Names pinch = {"replay-drag-pinch-mouse-ignored", "replay-drag-pinch-touch-tracked"};
const Names leftovers = {"replay-drag-pinch-recovers-lost-release", "replay-wheel-debris-pruned",
                         "replay-restore-empty-latches"};
const Names pausedScrub = {"replay-camera-paused-scrub-chase"};
const Names playerRestart = {"replay-window-floors-on-player-restart"};

// One step a frame: pitch and skid sound are filtered once a frame, and live and replayed ones are compared.
ProbeRules Holding(std::initializer_list<Names> sections)
{
    ProbeRules rules{.scene = "VOKA_Scene_Blank_Prototype", .frameTime = 0.02f};
    for (const Names& names : sections) rules.checks.insert(rules.checks.end(), names.begin(), names.end());
    return rules;
}

ProbeRules Everything()
{
    return Holding({
        recording,
        drive,
        isolation,
        damageBase,
        restore,
        clips,
        pausedScrub,
        pinch,
        leftovers,
        playerRestart,
    });
}

ProbeRules Fleet()
{
    ProbeRules rules = Everything();
    rules.end = ProbeRules::End::Idle;
    return rules;
}

ProbeRules Experiment()
{
    ProbeRules rules = Holding({});
    rules.measures = true;
    return rules;
}

using Probe = VOKA_ReplayProbe;
const Offer all{"RunAll", [](Probe& probe) { probe.RunAll(); }, Everything()};
const Offer fleet{"RunFleet", [](Probe& probe, std::string names) { probe.RunFleet(names); }, Fleet()};
const Offer clipsOnly{"RunClips", [](Probe& probe) { probe.RunClips(); }, Holding({clips})};
const Offer restartOnly{"RunPlayerRestartWindowOnly", [](Probe& probe) { probe.RunPlayerRestartWindowOnly(); },
                        Holding({playerRestart})};
const Offer leftoversOnly{"RunReviewRound3Only", [](Probe& probe) { probe.RunReviewRound3Only(); },
                          Holding({leftovers})};
const Offer scrubOnly{"RunCameraScrubOnly", [](Probe& probe) { probe.RunCameraScrubOnly(); }, Holding({pausedScrub})};
const Offer rewinding{"RunRewindExperiment", [](Probe& probe) { probe.RunRewindExperiment(); }, Experiment()};
const Offer pacing{"RunSkidPacingExperiment", [](Probe& probe, bool fixed) { probe.RunSkidPacingExperiment(fixed); },
                   Experiment()};
const Offer pacingUnaided{"RunSkidPacingExperimentAssistsOff",
                          [](Probe& probe, bool fixed) { probe.RunSkidPacingExperimentAssistsOff(fixed); },
                          Experiment()};
} // namespace
