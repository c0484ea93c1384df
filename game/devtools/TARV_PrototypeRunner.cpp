#include "game/devtools/TARV_PrototypeRunner.h"
#include "engine/core/Clock.h"
#include "engine/core/NumberText.h"
#include "engine/math/Rotation.h"
#include "game/core/NamedLog.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

static constexpr NamedLog runnerLog{"PrototypeRunner"};

void TARV_PrototypeRunner::Created()
{
    if (instance) return Destroy(node);
    instance = this;
    if (spawnPoint) return;
    spawnPoint = NewNode("SpawnPoint");
    spawnPoint->SetPosition({0, 1, 0});
}

void TARV_PrototypeRunner::Started()
{
    if (instance.Pointer() == this && spawnOnStart && !vehiclePrefabs.empty()) SpawnVehicle(defaultVehicleIndex);
}

void TARV_PrototypeRunner::Destroyed()
{
    if (setTime) SetTimeScale(1); // the next scene has nothing to do with the slow motion
}

void TARV_PrototypeRunner::SpawnVehicle(int index)
{
    if (vehiclePrefabs.empty()) return runnerLog.Fail("No vehicle prefabs assigned.");
    if (index < 0 || index >= int(vehiclePrefabs.size()))
        return runnerLog.Warn(Format("Index {0} out of range.", index));
    const Ref<Node> original = vehiclePrefabs[size_t(index)];
    if (!original) return runnerLog.Fail(Format("Prefab {0} is missing.", index));

    if (currentVehicle) Destroy(currentVehicle->node);
    currentIndex = index;
    currentVehicle = Instantiate(original, spawnPoint->Position(), spawnPoint->Rotation())->Get<VOKA_CarController>();
    if (!currentVehicle) runnerLog.Fail("Prefab " + original->name + " does not have an VOKA_CarController!");
    else if (const Ref<VOKA_Camera> camera = autoFindCamera ? Any<VOKA_Camera>() : nullptr)
        camera->SetTarget(currentVehicle);
    runnerLog.Tell("Spawned " + original->name);
    OnVehicleSpawned.Raise(currentVehicle, currentIndex);
}

void TARV_PrototypeRunner::SpawnNext() { SpawnVehicle((currentIndex + 1) % std::max(int(vehiclePrefabs.size()), 1)); }

void TARV_PrototypeRunner::SpawnPrevious()
{
    SpawnVehicle(currentIndex > 0 ? currentIndex - 1 : int(vehiclePrefabs.size()) - 1);
}

void TARV_PrototypeRunner::RepairVehicle()
{
    if (currentVehicle && currentVehicle->Damage()) currentVehicle->Damage()->repairNow = true;
}

void TARV_PrototypeRunner::FlipVehicle()
{
    if (!currentVehicle) return;
    const Node& car = *currentVehicle->node;
    VOKA::Transport(currentVehicle, car.Position() + Vec3{0, 2, 0}, Heading(car.Rotation()));
}

void TARV_PrototypeRunner::SetTimeScale(float scale)
{
    constexpr float usualStep = 0.02f; // s
    Clock::timeScale = Clamp(scale, 0.1f, 2.f);
    Clock::fixedStep = Clock::timeScale * usualStep;
    setTime = true;
}
