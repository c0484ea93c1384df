// The full run on one car after another, each at the place of the player's car and with a probe and report of its own.
#include "engine/core/Log.h"
#include "engine/core/Scene.h"
#include "probes/replay/ScriptedDriver.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_SceneManager.h"

static std::vector<std::string> TrimmedParts(std::string_view list)
{
    std::vector<std::string> parts;
    for (size_t start = 0; start <= list.size();) {
        const size_t end = std::min(list.find(',', start), list.size());
        std::string part(list.substr(start, end - start));
        part.erase(part.find_last_not_of(" \t") + 1);
        part.erase(0, part.find_first_not_of(" \t"));
        parts.push_back(part);
        start = end + 1;
    }
    return parts;
}

static Ref<VOKA_CarController> Player()
{
    const Ref<VOKA_SceneManager> manager = VOKA_SceneManager::Instance();
    return manager ? manager->activePlayerVehicle : nullptr;
}

void VOKA_ReplayProbe::RunFleet(std::string commaSeparatedNames)
{
    Run(RunFleetRoutine(std::move(commaSeparatedNames)));
}

Routine VOKA_ReplayProbe::RunFleetRoutine(std::string commaSeparatedNames)
{
    const Ref<VOKA_CarController> startingCar = Player();
    const Vec3 position = startingCar ? startingCar->node->Position() : Vec3();
    const Quat rotation = startingCar ? startingCar->node->Rotation() : Quat();
    if (startingCar) {
        startingCar->node->SetActive(false);
        changed.Afterwards([startingCar] {
            if (!startingCar || SceneClosing()) return;
            startingCar->node->SetActive(true);
            VOKA::RegisterPlayerVehicle(startingCar);
        });
    }
    const std::vector<std::string> names = TrimmedParts(commaSeparatedNames);
    for (size_t n = 0; n < names.size(); n++) {
        const std::string& name = names[n];
        const Ref<VOKA_CarController> model =
            name == "prototype" ? Gates<ScriptedDriver>().PrototypeTemplate() : ReplayGates::FindDemoVehicle(name);
        if (!model) {
            LogWarning("VOKA_ReplayProbe: FLEET no template '" + name + "'", this);
            continue;
        }
        {
            Ref<VOKA_CarController> spawned =
                VOKA::SpawnVOK(model, position + Vec3::Up() * 0.3f, rotation, true, true, true);
            const ScopeExit remove([&] {
                if (spawned) spawned->node->SetActive(false);
                ReplayGates::Remove(spawned);
            });
            co_await RealSeconds(3);
            co_await RunOnFleetCar(name, Format("{0}/{1}", n + 1, names.size()));
            co_await NextFrame();
        }
        co_await RealSeconds(2);
    }
    changed.PutBack();
    Say("FLEET DONE");
}

Routine VOKA_ReplayProbe::RunOnFleetCar(std::string name, std::string place)
{
    Ref<VOKA_ReplayProbe> child = NewNode("VOKA_ReplayProbe_Fleet_" + name)->Add<VOKA_ReplayProbe>();
    const ScopeExit remove([&] { ReplayGates::Remove(child); }); // it restores as it goes
    child->reportLabel = name;
    std::ranges::replace(child->reportLabel, ' ', '_');
    Say(Format("FLEET {0} '{1}' player={2}", place, name, ReplayGates::NameOf(Player())));
    child->RunAll();
    for (const ReplayGates::Timer timer; child && !child->Finished() && timer.Real() < 900;) co_await NextFrame();
    if (!child || child->Finished()) co_return;
    child->Check("fleet-timeout", false,
                 Format("The run did not finish within 15 minutes: {0} hangs, or an exception inside it abandoned its "
                        "routine.",
                        child->runningGate),
                 "A section threw or hung.");
    child->WriteReport();
}
