// The town's missions, alone and by driving.
#include "content/Content.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/input/DeviceFeed.h"
#include "engine/math/Random.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Queries.h"
#include "engine/ui/TextGraphic.h"
#include "game/core/TARV.h"
#include "game/missions/TARV_MarkerManager.h"
#include "game/missions/TARV_Marker_Garage.h"
#include "game/missions/TARV_MissionObjectivePosition.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/ui/TARV_UI_Manager.h"
#include "tests/content/places/MissionDriver.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"
#include <gtest/gtest.h>

namespace {
using Marker = TARV_Marker_MultiplayerMission;
using Race = TARV_MissionObjective_Race_MP;

class TownMissions : public testing::Test {
protected:
    void SetUp() override
    {
        Application::UseDataFolder(testing::TempDir() + "town missions");
        OfferContent();
        StartGame();
        Random::Seed(1); // the traffic's
        Clock::UseTestClock(0.02f);
        for (const std::string& file : Files::List(Application::dataFolder, "TARV_*")) Files::Delete(file);
        LoadSceneNow("Town");
        Pass(0.5f);
        gameplay = TARV_GameplayManager::Instance();
    }
    void TearDown() override
    {
        for (const std::string& line : log.faults) ADD_FAILURE() << line;
        EndGame();
    }
    static void Pass(float seconds) // of the player's time: a replay may hold the game's
    {
        for (const double end = Clock::RealTime() + seconds; Clock::RealTime() < end;) OneFrame();
    }
    static const std::vector<Ref<Marker>>& Signs()
    {
        return TARV_MarkerManager::Instance()->allMultiplayerMissionMarkers;
    }
    void StandIn(const std::string& name)
    {
        sign = *std::ranges::find(Signs(), name, [](const Ref<Marker>& each) { return each->missionName; });
        sign->markerCooldown = 1;
        VOKA::Transport(sign->node->Position() + Vec3{0, 0.5f, 0}, {});
        Pass(1.2f);
    }
    void Press(KeyCode key)
    {
        for (const bool down : {true, false}) feed.Key(key, down), OneFrame();
    }
    void Begin(const std::string& name)
    {
        StandIn(name);
        Press(KeyCode::Y);
        ASSERT_EQ(gameplay->currentMission, sign->mission);
        Pass(3.1f);
        moneyBefore = MoneyBesideScore();
    }
    float MoneyBesideScore() const { return float(TARV::GetMoney()) - gameplay->oldScore; }
    void ExpectEndWith(int pay)
    {
        while (gameplay->OnMission() && Clock::RealTime() < 400) OneFrame();
        EXPECT_TRUE(sign->IsOnCooldown());
        Pass(0.5f);
        EXPECT_NEAR(MoneyBesideScore() - moneyBefore, float(pay), 400); // less fines, and the fractions of each second
        for (const Ref<ATARV_Vehicle>& car : All<ATARV_Vehicle>()) EXPECT_FALSE(car->waypointPath) << car->node->name;
    }

    Ref<TARV_GameplayManager> gameplay;
    Ref<Marker> sign;
    float moneyBefore = 0;
    DeviceFeed feed;
    TestLog log;
};

struct Kind {
    const char *label, *mission, *caption;
};
void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.label; }
struct EachTownMission : TownMissions, testing::WithParamInterface<Kind> {};

TEST_P(EachTownMission, IsLostStartedAgainAndWonWithTheFirstCar)
{
    ASSERT_NO_FATAL_FAILURE(Begin(GetParam().mission));
    const auto mission = sign->mission.As<ATARV_MultiplayerMissionBase>();
    EXPECT_EQ(dynamic_cast<ITARV_CheckEditorError&>(*mission).CheckErrors(), std::vector<std::string>());
    const float atTheStart = mission->percentage;
    EXPECT_EQ(atTheStart, mission.As<Race>() ? 4 : 0);
    EXPECT_EQ(TARV_UI_Manager::Instance()->percentageLabel->InTree<TextGraphic>()->GetText(), GetParam().caption);
    MissionDriver::TakeTheWheel();
    mission->SetTimerOverride(8);
    ExpectEndWith(0);

    ASSERT_NO_FATAL_FAILURE(Begin(GetParam().mission));
    EXPECT_EQ(mission->percentage, atTheStart);
    EXPECT_NEAR(gameplay->timeLimit, mission->time, 0.3f);
    MissionDriver::TakeTheWheel();
    ExpectEndWith(mission->reward);
    for (const Ref<Marker>& other : Signs())
        EXPECT_EQ(other->node->Get<TARV_MarkerVisualEffects>()->currentState,
                  other == sign ? Marker::MarkerState::Cooldown : Marker::MarkerState::Available);
}

INSTANTIATE_TEST_SUITE_P(Town, EachTownMission,
                         testing::Values(Kind{"Sprint", "Town Sprint", "GATES PASSED, %"},
                                         Kind{"Hill", "Hill Climb", "GATES PASSED, %"},
                                         Kind{"Cones", "Cone Slalom", "CONES DOWN, %"},
                                         Kind{"Race", "District Race", "PLACE"},
                                         Kind{"Pursuit", "Getaway", "SUSPECT DAMAGE, %"}),
                         [](const auto& each) { return each.param.label; });

TEST_F(TownMissions, NeitherReversingWinsTheRaceNorGoingStraightTheSlalom)
{
    ASSERT_NO_FATAL_FAILURE(Begin("District Race"));
    const double start = Clock::time;
    feed.Key(KeyCode::S, true);
    ExpectEndWith(0);
    feed.Key(KeyCode::S, false);
    EXPECT_LT(Clock::time - start, 12) << "the line was crossed";

    ASSERT_NO_FATAL_FAILURE(Begin("Cone Slalom"));
    feed.Key(KeyCode::W, true);
    Pass(7); // past four cones
    feed.Key(KeyCode::W, false);
    const auto cones = sign->mission->node->AllInTree<TARV_MissionObjective_TrailblazerItem_MP>();
    for (size_t i = 1; i < cones.size(); ++i) EXPECT_FALSE(cones[i - 1]->collided && cones[i]->collided) << i;
}

struct Rivals : TownMissions, testing::WithParamInterface<int> {};

TEST_P(Rivals, FinishTheLapAfterABump)
{
    ASSERT_NO_FATAL_FAILURE(Begin("District Race"));
    Clock::UseTestClock(1.f / float(GetParam()));
    const double start = Clock::time;
    VOKA::Transport({-290, 0.5f, 0}, {}); // out of their way
    Pass(4);
    sign->mission.As<Race>()->spawnedRacers[0]->CarController()->Rigid()->SetAngularVelocity(
        {0, 2.5f, 0}); // a knock on the tail
    ExpectEndWith(0);  // when the last of them is through
    EXPECT_LT(Clock::time - start, 100);
}

INSTANTIATE_TEST_SUITE_P(FramesASecond, Rivals, testing::Values(15, 60, 144));

TEST_F(TownMissions, RingsAndStartPlacesAreFreeAndOffTheWays)
{
    const StreetMap map(TownPlan::District());
    const auto isFree = [](Vec3 ground) {
        return !AnyInSphere(ground + Vec3{0, 1.3f, 0}, 1.15f, defaultLayers, Triggers::Ignore);
    };
    VOKA::Transport({-290, 0.5f, 0}, {});
    Pass(0.1f);
    for (const Ref<Marker>& each : Signs()) {
        SCOPED_TRACE(each->missionName);
        for (float angle = 0; angle < 360; angle += 20)
            for (const float radius : {1.f, 3.f, 5.f})
                EXPECT_TRUE(isFree(each->node->Position() + Euler(0, angle, 0) * Vec3{0, 0, radius}));
        for (const TownPlan::Mission& plan : map.plan.missions)
            for (const Vec3 point : map.Way(plan.way)) ASSERT_GT(Distance(point, each->node->Position()), 12);

        for (const auto& place :
             each->mission->transportToThisLocation->node->AllInTree<TARV_MissionObjectivePosition>())
            for (const Vec3 corner : {Vec3{1, 0, 2.4f}, {-1, 0, 2.4f}, {1, 0, -2.4f}, {-1, 0, -2.4f}}) {
                RayHit ground;
                ASSERT_TRUE(RayFirst(place->node->PointToWorld(corner) + Vec3{0, 2, 0}, -Vec3::Up(), 5, ground,
                                     defaultLayers, Triggers::Ignore));
                EXPECT_NEAR(ground.point.y, 0, 0.03f) << place->node->name << " is not on the road";
                EXPECT_GT(Distance(ground.point, Any<TARV_Marker_Garage>()->node->Position()), 4) << place->node->name;
            }
    }
}

TEST_F(TownMissions, ARingHoldsTheCarWhileAPartOfItIsInsideAndWaitsOutPauseAndReplay)
{
    StandIn("Getaway");
    VOKA::Transport(sign->node->Position() + Vec3{0, 0.5f, 6.8f}, {}); // nose and doors are out
    Pass(0.5f);
    ASSERT_TRUE(sign->playerInZone);

    TARV::PauseGame();
    Press(KeyCode::Y);
    TARV::ResumeGame();
    Pass(4);
    Press(KeyCode::P);
    ASSERT_TRUE(VOKA_ReplayDirector::IsActive);
    Press(KeyCode::Y);
    sign->OnConfirmStartMission();
    EXPECT_FALSE(gameplay->OnMission());
    Press(KeyCode::P);
    Pass(0.5f);
    Press(KeyCode::Y);
    ASSERT_TRUE(gameplay->OnMission());
    EXPECT_EQ(Signs()[0]->node->Get<TARV_MarkerVisualEffects>()->currentState, Marker::MarkerState::Disabled);

    // The hits of a replay are not counted again, and its time is nobody's.
    MissionDriver::TakeTheWheel();
    while (sign->mission->percentage <= 0 && Clock::RealTime() < 80) OneFrame();
    Pass(1);
    Press(KeyCode::P);
    ASSERT_TRUE(VOKA_ReplayDirector::IsActive);
    const float damage = sign->mission->percentage, left = gameplay->timeLimit;
    Pass(20);
    EXPECT_EQ(sign->mission->percentage, damage);
    EXPECT_EQ(gameplay->timeLimit, left);
}

TEST_F(TownMissions, AHedgeEndsTheDriveOverTheLawn)
{
    for (float angle = 0; angle < 360; angle += 15) {
        const Vec3 way = Euler(0, angle, 0) * Vec3::Forward();
        RayHit hedge; // seen from far outside, at the height of a bumper
        ASSERT_TRUE(RayFirst(way * 900 + Vec3{0, 0.6f, 0}, -way, 900, hedge, defaultLayers, Triggers::Ignore));
        EXPECT_EQ(hedge.collider->node->name, "Hedge") << angle;
    }
}

} // namespace
