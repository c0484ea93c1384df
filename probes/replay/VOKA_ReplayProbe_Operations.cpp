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
    });
}

ProbeRules Fleet()
{
    ProbeRules rules = Everything();
    rules.end = ProbeRules::End::Idle;
    return rules;
}

const Offer all{"RunAll", [](VOKA_ReplayProbe& probe) { probe.RunAll(); }, Everything()};
const Offer fleet{"RunFleet", [](VOKA_ReplayProbe& probe, std::string names) { probe.RunFleet(names); }, Fleet()};
} // namespace
