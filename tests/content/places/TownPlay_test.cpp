// The town as a game: the saved car, money that survives a restart, the repair station, a wreck and the way out of it.
#include "content/Content.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Button.h"
#include "engine/ui/TextGraphic.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_RepairStation.h"
#include "game/core/TARV_SaveGameManager.h"
#include "game/core/TARV_SceneManager.h"
#include "game/missions/TARV_MarkerManager.h"
#include "game/missions/TARV_MissionMarkerInputHandler.h"
#include "game/missions/TARV_MissionObjective_CheckpointItem_MP.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "game/missions/TARV_MissionObjective_Race_Finisher_MP.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/missions/TARV_MissionObjective_TrailblazerItem_MP.h"
#include "game/missions/TARV_RacePositioner.h"
#include "game/ui/TARV_UI_Informer.h"
#include "game/ui/TARV_UI_Manager.h"
#include "tests/vehicle/TestVehicle.h"
#include "traffic_ai/driver/VOKA_AIWaypointsContainer.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"
#include <gtest/gtest.h>

namespace {

struct TownPlay : testing::Test {
    TownPlay()
    {
        Application::UseDataFolder(testing::TempDir() + "town play");
        OfferContent();
        StartGame();
        Clock::UseTestClock(0.02f);
        for (const std::string& file : Files::List(Application::dataFolder, "TARV_*")) Files::Delete(file);
    }
    ~TownPlay() override { EndGame(); }

    Ref<TARV_Player> Enter()
    {
        LoadSceneNow("Town");
        Pass(0.5f);
        return TARV_GameplayManager::Instance()->player;
    }
    static void Pass(float seconds)
    {
        for (const double end = Clock::time + seconds; Clock::time < end;) OneFrame();
    }
    TestLog log;
};

TEST_F(TownPlay, TheSavedCarStandsReadyAndMoneySurvives)
{
    TARV::SetVehicle(1);
    Ref<TARV_Player> player = Enter();
    ASSERT_TRUE(player);
    EXPECT_EQ(player->node->name, "Hatchback(Clone)");
    EXPECT_TRUE(player->CanControl());
    TARV::ChangeMoney(234);
    const std::string shown = TARV_UI_Manager::Instance()->moneyText->GetText();
    Pass(0.1f);
    EXPECT_EQ(TARV_UI_Manager::Instance()->moneyText->GetText(), "$ 10234") << shown;

    EndGame();
    StartGame();
    player = Enter();
    EXPECT_EQ(TARV::GetMoney(), 10234);
    EXPECT_EQ(player->node->name, "Hatchback(Clone)");
    EXPECT_TRUE(TARV_SceneManager::Instance()->CheckErrors().empty() ||
                TARV_SceneManager::Instance()->CheckErrors()[0].find("audiolisteners") == std::string::npos);
    for (const std::string& line : log.faults) ADD_FAILURE() << line;
}

TEST_F(TownPlay, FramesAllocateNothingBesideTheSave)
{
    const Ref<TARV_Player> player = Enter();
    int busyFrames = 0;
    uint64_t most = 0;
    for (int i = 0; i < 500; ++i) { // 10 s: money is counted ten times
        player->CarController()->Rigid()->SetVelocity(player->node->Forward() * (i < 50 ? 5.f : 0.f));
        OneFrame();
        busyFrames += Allocations::LastFrameBytes() > 0;
        most = std::max(most, Allocations::LastFrameBytes());
    }
    EXPECT_LE(busyFrames, 15) << most;
}

TEST_F(TownPlay, DrivingIntoTheStationRepairs)
{
    const Ref<TARV_Player> player = Enter();
    player->health = 35;
    VOKA::Transport(Any<TARV_RepairStation>()->node->Position() + Vec3{0, 0.5f, 0}, {});
    Pass(0.3f);
    EXPECT_EQ(player->health, 100);
    EXPECT_TRUE(TARV_UI_Informer::Instance()->IsDisplaying());
    EXPECT_EQ(TARV_UI_Informer::Instance()->infoText->GetText(), "Vehicle repaired! Health restored to 100%");
}

TEST_F(TownPlay, EachSignStartsAMissionThatCanBeWon)
{
    Enter();
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    const auto signs = TARV_MarkerManager::Instance()->allMultiplayerMissionMarkers;
    EXPECT_GE(signs.size(), 3u);
    for (const Ref<TARV_Marker_MultiplayerMission>& sign : signs) {
        if (sign->mission.As<TARV_MissionObjective_Race_MP>()) continue; // takes longer, see below
        SCOPED_TRACE(sign->missionName);
        VOKA::Transport(sign->node->Position() + Vec3{0, 0.5f, 0}, {});
        Pass(0.2f);
        TARV_MissionMarkerInputHandler::Instance()->Interact();
        ASSERT_TRUE(gameplay->currentMission == sign->mission);
        Pass(3.2f);
        const auto errors = dynamic_cast<ITARV_CheckEditorError&>(*sign->mission).CheckErrors();
        EXPECT_TRUE(errors.empty()) << errors[0];
        EXPECT_EQ(sign->mission->percentage, 0); // nothing stands on the start

        const int money = TARV::GetMoney();
        std::vector<Vec3> stations;
        for (const auto& gate : sign->mission->node->AllInTree<TARV_MissionObjective_CheckpointItem_MP>())
            stations.push_back(gate->node->Position());
        for (const auto& cone : sign->mission->node->AllInTree<TARV_MissionObjective_TrailblazerItem_MP>())
            stations.push_back(cone->node->Position());
        for (const Vec3 station : stations) {
            VOKA::Transport(station + Vec3{0, 0.5f, 0}, {});
            Pass(0.1f);
        }
        EXPECT_FALSE(gameplay->OnMission());
        EXPECT_GE(TARV::GetMoney(), money + sign->mission->reward);
    }
}

TEST_F(TownPlay, TheLeaderWinsTheRaceAndNobodyElse)
{
    Enter();
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    const Ref<TARV_MissionObjective_Race_MP> race = Any<TARV_MissionObjective_Race_MP>(Which::All);
    Ref<TARV_Marker_MultiplayerMission> sign;
    for (const auto& each : TARV_MarkerManager::Instance()->allMultiplayerMissionMarkers)
        if (each->mission == Ref<ATARV_Mission>(race)) sign = each;
    ASSERT_TRUE(race && sign);
    const auto start = [&] {
        VOKA::Transport(sign->node->Position() + Vec3{0, 0.5f, 0}, {});
        Pass(0.2f);
        TARV_MissionMarkerInputHandler::Instance()->Interact();
        ASSERT_EQ(race->spawnedRacers.size(), 3u);
        Pass(3.05f);
    };
    const auto finish = [&] {
        VOKA::Transport(race->finisher->node->Position() + Vec3{0, 0.5f, 0}, {});
        Pass(0.2f);
        EXPECT_FALSE(gameplay->OnMission());
        EXPECT_TRUE(race->spawnedRacers.empty());
        EXPECT_TRUE(All<TARV_RacePositioner>().empty());
    };

    start();
    EXPECT_TRUE(race->CheckErrors().empty());
    Pass(12); // the others are on their way
    EXPECT_EQ(race->percentage, 4);
    int money = TARV::GetMoney();
    finish();
    EXPECT_LT(TARV::GetMoney(), money + race->reward);

    Pass(15.5f);
    start();
    for (size_t i = 0; i < 6; ++i) {
        const Vec3 to = race->waypointPath->waypoints[i]->node->Position(),
                   way = race->waypointPath->waypoints[i + 1]->node->Position() - to;
        VOKA::Transport(to - Normalized(way) * 4 + Vec3{0, 0.5f, 0}, LookAlong(way));
        Pass(0.05f);
    }
    EXPECT_EQ(race->percentage, 1);
    money = TARV::GetMoney();
    finish();
    EXPECT_GE(TARV::GetMoney(), money + race->reward);
}

TEST_F(TownPlay, AWreckLeadsToANewStartWithTheSameMoney)
{
    Enter()->Wrecked();
    const int money = TARV::GetMoney();
    Pass(0.2f);
    const Ref<Node> notice = TARV_UI_Manager::Instance()->wreckedLabel;
    ASSERT_TRUE(notice->ActiveInTree());
    notice->InTree<Button>()->click.Raise();
    Pass(1);
    const Ref<TARV_Player> player = TARV_GameplayManager::Instance()->player;
    ASSERT_TRUE(player);
    EXPECT_TRUE(player->CanControl() && player->IsAlive());
    EXPECT_FALSE(TARV_UI_Manager::Instance()->wreckedLabel->ActiveInTree());
    EXPECT_EQ(TARV::GetMoney(), money);
    EXPECT_EQ(All<TARV_SaveGameManager>(Which::All).size(), 1u);
}

} // namespace
