// The frame of a run: set-up, checks and metrics, the report.
#include "probes/replay/VOKA_ReplayProbe.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/core/Frame.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/Ticks.h"
#include "probes/replay/ReplayGates.h"
#include "traffic_ai/driver/VOKA_AI.h"
#include "vehicle/core/VOKA_Differential.h"
#include "vehicle/core/VOKA_SceneManager.h"

static const AtStartFunction resetBudget{[] { VOKA_ReplayProbe::BudgetOverrideMB = -1; }};

VOKA_ReplayProbe::VOKA_ReplayProbe() = default;
VOKA_ReplayProbe::~VOKA_ReplayProbe() = default;

void VOKA_ReplayProbe::PhysicsStep()
{
    for (size_t i = 0; i < groups.size(); i++) groups[i]->PhysicsStep(); // one may ask for a new one
}

void VOKA_ReplayProbe::Disabled()
{
    StopRoutines();
    RestoreAll();
}

// ---- Set-up ----

bool VOKA_ReplayProbe::BeginRun()
{
    results.clear();
    metrics.clear();
    directorProvisionedByUs = false;
    const Ref<VOKA_SceneManager> manager = VOKA_SceneManager::Instance();
    car = manager ? manager->activePlayerVehicle : nullptr;
    return car && car->Inputs() && car->Rigid();
}

void VOKA_ReplayProbe::TakeHomePose()
{
    t12HomePosition = car->Rigid()->Position();
    t12HomeRotation = car->Rigid()->Rotation();
    t12HomeValid = true;
}

void VOKA_ReplayProbe::DisableAIForRun()
{
    const Ref<VOKA_AI> driver = car->node->InTree<VOKA_AI>(Which::All);
    if (!driver || !driver->IsEnabled()) return;
    changed.SwitchOff(driver);
    Say("disabled VOKA_AI on '" + car->node->name + "' for the run (restored at the end).");
}

void VOKA_ReplayProbe::EnsureDirector()
{
    director = VOKA_ReplayDirector::Current;
    if (!director) {
        director = NewNode("VOKA_ReplayDirector (probe)")->Add<VOKA_ReplayDirector>();
        directorProvisionedByUs = true;
        Say("no VOKA_ReplayDirector in the scene — provisioned one for this run.");
    }
    if (BudgetOverrideMB > 0) director->damageSnapshotBudgetMB = BudgetOverrideMB;
    changed.Set(director, &VOKA_ReplayDirector::openAtCurrentMoment, false); // the gates wait for replays that play
}

std::string VOKA_ReplayProbe::DescribeDrivetrain(const VOKA_CarController& vehicle)
{
    const Ref<VOKA_Differential> differential = vehicle.node->InTree<VOKA_Differential>(Which::All);
    return differential ? Text(differential->differentialType) + "/" + differential->node->name : "unknown";
}

// ---- Running gates ----

Routine VOKA_ReplayProbe::RunInTurn(std::vector<NamedGate> gates)
{
    const std::string_view outer = runningGate;
    for (const NamedGate& gate : gates) {
        runningGate = gate.name;
        co_await gate.start(*this);
    }
    runningGate = outer;
}

Routine VOKA_ReplayProbe::Reported(Routine work)
{
    runningGate = "the run";
    std::string fault = "was stopped before its end";
    const ScopeExit report([&] {
        if (!IsActiveAndEnabled() || IsCondemned()) return; // Disabled follows
        if (!fault.empty())
            Check("gate-ended-early", false, std::string(runningGate) + " " + fault,
                  "A gate did not finish, and those after it did not run.");
        try {
            RestoreAll();
        } catch (const std::exception& error) {
            ReportException(this, "RestoreAll");
            Check("restore-ended-early", false, error.what(), "The live world was not put back.");
        }
        WriteReport();
    });
    try {
        co_await std::move(work);
        fault.clear();
    } catch (const std::exception& error) {
        ReportException(this, runningGate);
        fault = std::string("threw: ") + error.what();
    }
}

// ---- The report ----

void VOKA_ReplayProbe::Say(std::string_view line) { LogMessage("VOKA_ReplayProbe: " + std::string(line)); }

void VOKA_ReplayProbe::Check(std::string name, bool pass, std::string detail, std::string whatFails)
{
    Say((pass ? "PASS " : "FAIL ") + name + " — " + detail);
    results.push_back({std::move(name), pass, std::move(detail), std::move(whatFails)});
}

void VOKA_ReplayProbe::CheckNotProvoked(std::string name, std::string detail, std::string whatFails)
{
    Say("SKIP (not provoked) " + name + " — " + detail);
    results.push_back({std::move(name), true, std::move(detail), std::move(whatFails), false});
}

void VOKA_ReplayProbe::AddMetric(std::string name, std::string value)
{
    Say("METRIC " + name + " = " + value);
    metrics.push_back({std::move(name), std::move(value)});
}

void VOKA_ReplayProbe::WriteReport()
{
    const bool allPass = std::ranges::none_of(results, [](const CheckResult& c) { return c.provoked && !c.pass; });
    const ProbeReport report{
        allPass, directorProvisionedByUs, car ? car->node->name : "none", Clock::fixedStep, results, metrics};
    const std::string folder = Files::Join(Application::dataFolder, "VOKA_ReplayProbe");
    const std::string ending = (reportLabel.empty() ? "" : "_" + reportLabel) + ".json";
    const std::string path = Files::Join(folder, "report_" + LocalTime("yyyyMMdd_HHmmss") + ending);
    FileResult written = Files::CreateFolders(folder);
    if (written) written = Files::WriteText(path, ToJson(report, JsonStyle::Indented));
    if (written) Say(Format("DONE allPass={0} -> {1}", allPass, path));
    else LogError("VOKA_ReplayProbe: the report can't be written: " + written.error, this);
    finished = true;
}
