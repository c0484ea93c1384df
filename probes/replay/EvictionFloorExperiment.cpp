#include "probes/replay/EvictionFloorExperiment.h"
#include "probes/replay/Obstacles.h"
#include "vehicle/replay/VOKA_ReplayBuffer.h"
#include "vehicle/replay/VOKA_ReplayCapture.h"

static float Megabytes(int64_t bytes) { return float(bytes) / 1048576; }

void VOKA_ReplayProbe::RunEvictionFloorExperiment()
{
    Run(Gates<EvictionFloorExperiment>().RunEvictionFloorExperimentRoutine());
}

Routine EvictionFloorExperiment::RunEvictionFloorExperimentRoutine()
{
    if (!probe.BeginRun() || !car->Damage()) {
        Check("experiment-setup", false, "no player vehicle / no VOKA_Damage",
              "The scene has no active player vehicle with a damage component.");
        co_return probe.WriteReport();
    }
    probe.Say("eviction-floor experiment on '" + car->node->name + "'");
    probe.DisableAIForRun();
    probe.EnsureDirector();
    probe.changed.Set(director, &VOKA_ReplayDirector::damageSnapshotBudgetMB, 1);
    co_await probe.Reported(CrashTwice());
}

Routine EvictionFloorExperiment::Crash(bool keepWall, Impact& impact)
{
    Obstacles& obstacles = probe.Gates<Obstacles>();
    co_await obstacles.WallImpactDrive(director->Buffer()->NextFrame(), keepWall);
    impact.damaged = obstacles.wallEventFound;
    impact.snapshotId = obstacles.wallEventSnapshotId;
    impact.retained = director->Capture()->GetSnapshot(impact.snapshotId);
    impact.floorWarned = director->Capture()->BudgetExceededByFloorWarned();
}

Routine EvictionFloorExperiment::CrashTwice()
{
    const auto own = VOKA_DamageData::CaptureSnapshot(car);
    Impact first, second;
    co_await Crash(true, first);
    const ZoneHealth between = CopyZones(car);
    PlaceBody(car, car->Rigid()->Position() - probe.Gates<Obstacles>().FlatForward() * 8, car->Rigid()->Rotation());
    co_await Steps(2);
    co_await Crash(false, second);

    const StartResult result = director->StartReplay();
    const bool started = result == StartResult::Started;
    director->Seek(0);
    const ZoneHealth atStart = CopyZones(car);
    director->StopReplay();
    const bool restored = started && ZonesEqual(atStart, between);

    std::string detail = Format("car={0} ownSnapshotBytes={1:F2} MB (budget forced to 1 MB, exceeds it)",
                                car->node->name, Megabytes(own ? own->bytes : -1));
    detail += Format(" | impact 1: damaged={0} snapshotId={1} aliveRightAfter={2} floorWarned={3}", first.damaged,
                     first.snapshotId, first.retained, first.floorWarned);
    detail += Format(" | impact 2: damaged={0} snapshotId={1} aliveAfter={2} floorWarned={3}", second.damaged,
                     second.snapshotId, second.retained, second.floorWarned);
    detail += Format(" | replay result={0} restoredZonesAtStart={1} vs pre-impact-2={2} restoredCorrectly={3} | "
                     "snapshotCount={4} snapshotBytesRetained={5:F2} MB",
                     Text(result), started ? Zones(atStart) : "n/a", Zones(between), restored,
                     director->Capture()->SnapshotCount(), Megabytes(director->Capture()->SnapshotBytes()));
    Check("eviction-floor-holds",
          first.damaged && second.damaged && first.retained && second.retained && restored &&
              (first.floorWarned || second.floorWarned),
          detail,
          "The floor evicted a car's own most-recent snapshot despite it being the only one for that car, replay "
          "restore used the wrong (evicted/stale) snapshot, or WarnBudgetExceededByFloor's one-shot latch never "
          "engaged despite the retained floor snapshot alone exceeding the 1 MB budget.");
}
