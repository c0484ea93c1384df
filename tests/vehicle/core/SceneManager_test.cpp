// The scene's vehicles, the player's among them, teleports, and the package's front door.
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_Events.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

struct Vehicles : testing::Test {
    Vehicles()
    {
        OfferTemplate("Test car", [](Node& root) { BuildTestCar(root); });
        StartTestGame();
        BuildTestPlane();
        scene = VOKA_SceneManager::Instance();
        prefab = LoadAsset<VOKA_CarController>("Test car");
        VOKA_Events::OnVehicleChanged.Add<&Vehicles::Changed>(this);
        VOKA_Events::OnVehicleChangedToVehicle.Add<&Vehicles::ChangedTo>(this);
    }
    ~Vehicles() override
    {
        VOKA_Events::OnVehicleChanged.Remove<&Vehicles::Changed>(this);
        VOKA_Events::OnVehicleChangedToVehicle.Remove<&Vehicles::ChangedTo>(this);
    }
    void Changed() { changes += 'c'; }
    void ChangedTo(Ref<VOKA_CarController> car) { changes += car ? 'v' : 'n'; }

    TestLog log;
    Ref<VOKA_SceneManager> scene;
    Ref<VOKA_CarController> prefab;
    std::string changes;
};

TEST_F(Vehicles, TheLastOneSpawnedIsThePlayers)
{
    NewTestCar();
    const Ref<VOKA_CarController> second = NewTestCar({5, 0.47f, 0});
    EXPECT_EQ(scene->activePlayerVehicle, second);
    EXPECT_EQ(changes, "");
    OneFrame();
    OneFrame();
    EXPECT_EQ(changes, "cv");

    second->node->SetActive(false);
    EXPECT_EQ(scene->allVehicles.size(), 1u);
    EXPECT_EQ(scene->activePlayerVehicle, second);

    scene->DeRegisterPlayer();
    scene->DeRegisterPlayer();
    EXPECT_EQ(changes, "cvcn");
    EXPECT_FALSE(second->canControl);
}

TEST_F(Vehicles, SpawnedAsPlayerOrNot)
{
    const Ref<VOKA_CarController> player = VOKA::SpawnVOK(prefab, {0, 0.47f, 0}, {}, true, true, true);
    EXPECT_EQ(scene->activePlayerVehicle, player);
    EXPECT_TRUE(player->Engine()->engineRunning);

    const Ref<VOKA_CarController> other = VOKA::SpawnVOK(prefab, {5, 0.47f, 0}, {}, false, false, false);
    EXPECT_TRUE(other->neverAutoRegister);
    EXPECT_FALSE(other->Engine()->engineRunning || other->canControl);
    EXPECT_EQ(scene->activePlayerVehicle, player);
    EXPECT_EQ(scene->allVehicles.size(), 2u);

    // A template whose controller is switched off takes no request, and leaves none behind for the next vehicle.
    OfferTemplate("Test car, off", [](Node& root) { BuildTestCar(root)->SetEnabled(false); });
    VOKA::SpawnVOK(LoadAsset<VOKA_CarController>("Test car, off"), {10, 0.47f, 0}, {}, false, true, true);
    const Ref<VOKA_CarController> next = NewTestCar({15, 0.47f, 0});
    EXPECT_EQ(scene->activePlayerVehicle, next);

    EXPECT_FALSE(VOKA::SpawnVOK({}, {}, {}, true, true, true));
    ASSERT_EQ(log.faults.size(), 1u);
    EXPECT_EQ(log.faults[0], "VOKA: vehiclePrefab is null! Cannot spawn.");
}

TEST_F(Vehicles, ATeleportBlendsNothing)
{
    const Ref<VOKA_CarController> car = NewTestCar();
    const Ref<Body> body = car->Rigid();
    OneFrame();
    body->SetVelocity({0, 0, 20});
    const Quat right = Euler(0, 90, 0);
    scene->Transport(car, {100, 0.47f, 50}, right, false);
    scene->Transport(car, {200, 0.47f, 50}, right, false); // twice within a step
    EXPECT_TRUE(Same(car->node->Position(), {200, 0.47f, 50}));
    EXPECT_TRUE(Same(body->Velocity(), {0, 0, 20}));
    EXPECT_EQ(body->Interpolation(), Interpolation::None);
    OneFrame();
    EXPECT_EQ(body->Interpolation(), Interpolation::Interpolate);

    VOKA::Transport({0, 0.47f, 0}, {});
    EXPECT_TRUE(Same(body->Velocity(), {}));
}

TEST_F(Vehicles, TheCameraFollowsExceptInAReplay)
{
    const Ref<VOKA_CarController> first = NewTestCar();
    const Ref<VOKA_Camera> rig = NewNode("Rig")->Add<VOKA_Camera>();
    VOKA_Events::Event_OnVOKACameraSpawned(rig);
    EXPECT_EQ(rig->cameraTarget.playerVehicle, first);

    VOKA_ReplayDirector::IsActive = true;
    const Ref<VOKA_CarController> second = NewTestCar({5, 0.47f, 0});
    OneFrame();
    EXPECT_EQ(scene->activePlayerVehicle, second);
    EXPECT_EQ(rig->cameraTarget.playerVehicle, first);
    VOKA_ReplayDirector::IsActive = false;
    scene->RegisterPlayer(second);
    EXPECT_EQ(rig->cameraTarget.playerVehicle, second);
}

TEST_F(Vehicles, ScriptsReachEachModuleThroughTheFrontDoor)
{
    const Ref<VOKA_CarController> car = NewTestCar();
    for (int i = 0; i < 3; i++) OneFrame(); // the preset has been applied
    const auto settings = [] { return VOKA_RuntimeSettings::VOKASettingsInstance(); };
    struct Call {
        const char* name;
        std::function<void()> make;
        std::function<bool()> works;
    };
    const Call calls[] = {
        {"hill start", [&] { VOKA::SetHillStartAssist(car, true); }, [&] { return car->Inputs()->hillStartAssist; }},
        {"cruise", [&] { VOKA::SetCruiseControl(car, true); }, [&] { return car->Inputs()->cruiseControl; }},
        {"gears", [&] { VOKA::SetAutomaticGear(car, false); },
         [&] { return car->Gearbox()->transmissionType == VOKA_Gearbox::TransmissionType::Manual; }},
        {"no preset", [] { VOKA::ClearBehavior(); }, [&] { return !settings()->overrideBehavior; }},
        {"preset", [] { VOKA::SetBehavior("drift"); }, [&] { return settings()->overrideBehavior; }},
    };
    for (const Call& call : calls) {
        EXPECT_FALSE(call.works()) << call.name;
        call.make();
        EXPECT_TRUE(call.works()) << call.name;
    }
    EXPECT_TRUE(VOKA::GetBehaviorByName("DRIFT")->driftMode);
    EXPECT_FALSE(VOKA::GetBehaviorByName("Rally"));
    EXPECT_EQ(log.faults, std::vector<std::string>());
}

TEST_F(Vehicles, MissingThingsAreWarnings)
{
    const Ref<VOKA_CarController> bare = NewNode("Bare")->Add<VOKA_CarController>();
    scene->activePlayerVehicle = {};
    VOKA::SetAutomaticGear(bare, true);
    VOKA::Repair();
    VOKA::StartStopRecord(bare);
    VOKA::SetBehavior("no such preset");
    EXPECT_EQ(VOKA::StartReplay(), VOKA_ReplayStartResult::NoDirector);
    EXPECT_TRUE(VOKA::IsRepaired(bare));
    EXPECT_FALSE(VOKA::TriggerCrashCam());
    const std::vector<std::string> expected = {
        "VOKA.SetAutomaticGear skipped: no Gearbox on 'Bare'.",
        "VOKA.Repair skipped: target vehicle is null.",
        "VOKA.StartStopRecord skipped: no OtherAddonsManager on 'Bare'.",
        "Behavior preset 'no such preset' not found.",
        "VOKA.StartReplay: no VOKA_ReplayDirector in the scene. Add one via Tools > Halvane Games > Voka Vehicle Suite "
        "> "
        "Add to Scene > Replay Director.",
    };
    EXPECT_EQ(log.faults, expected);
    for (int i = 0; i < 50; i++) OneFrame(); // a vehicle of one component drives nowhere, but it does not fail
    EXPECT_EQ(log.faults, expected);
}

TEST_F(Vehicles, SettingsAreCopies)
{
    VOKA::SetBehavior("drift");
    const Ref<VOKA_Settings> copy = VOKA_RuntimeSettings::VOKASettingsInstance();
    EXPECT_EQ(copy->behaviorSelectedIndex, 1);
    EXPECT_EQ(VOKA_Settings::Instance()->behaviorSelectedIndex, 0);
    EXPECT_EQ(copy->SelectedBehaviorType()->behaviorName, "Drift");
    copy->behaviorSelectedIndex = 2;
    EXPECT_FALSE(copy->SelectedBehaviorType());
    copy->behaviorSelectedIndex = 0;
    copy->overrideBehavior = false;
    EXPECT_FALSE(copy->SelectedBehaviorType());

    VOKA_RuntimeSettings::Clear();
    EXPECT_EQ(scene->VOKASettings(), copy); // whoever has it keeps it
    EXPECT_NE(VOKA_RuntimeSettings::VOKASettingsInstance(), copy);

    // A preset as it is created: its steering curve is in degrees, which would be a factor of 40.
    EXPECT_TRUE(log.faults.empty());
    VOKA_Settings::Instance()->behaviorTypes.emplace_back();
    VOKA_RuntimeSettings::Clear();
    VOKA_RuntimeSettings::VOKASettingsInstance();
    VOKA_Settings::Instance()->behaviorTypes.pop_back();
    EXPECT_EQ(log.Count("the preset 'New Behavior' exceeds 1"), 1);
}

} // namespace
