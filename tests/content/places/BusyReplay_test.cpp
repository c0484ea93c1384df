// A minute through the town's traffic with the police behind, and the replay of it.
#include "app/RoundDriver.h"
#include "content/Content.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/math/Random.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "tests/vehicle/TestVehicle.h"
#include "traffic_ai/police/TARV_AI_Cop.h"
#include "traffic_ai/traffic/NIVO_CarController.h"
#include "vehicle/replay/VOKA_ReplayBuffer.h"
#include "vehicle/replay/VOKA_ReplayCapture.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"
#include "vehicle/replay/VOKA_ReplayPlayback.h"
#include <gtest/gtest.h>

namespace {

struct BusyReplay : testing::Test {
    BusyReplay()
    {
        Application::UseDataFolder(testing::TempDir() + "busy replay");
        OfferContent();
        StartGame();
        Clock::UseTestClock(0.02f);
        for (const std::string& file : Files::List(Application::dataFolder, "TARV_*")) Files::Delete(file);
        Random::Seed(1);
        LoadSceneNow("Town");
        RoundDriver::JoinTown();
        for (int i = 0; i < 50; i++) OneFrame();
        player = TARV_GameplayManager::Instance()->player;
        car = player->node->Get<VOKA_CarController>();
        director = VOKA_ReplayDirector::Current;
    }
    ~BusyReplay() override { EndGame(); }

    void DriveWanted(float seconds)
    {
        player->felony = 60;
        player->bustingMP = 0;                   // the driver waits behind traffic
        DestroyNow(NodeNamed("Traffic lights")); // at a red one the police would box him in for most of the minute
        Any<TARV_AI_Cop>()->node->SetPose(car->node->PointToWorld({0, 0.1f, -25}), car->node->Rotation());
        for (const double end = Clock::time + seconds; Clock::time < end; pursued |= player->inPursue) OneFrame();
    }
    // Traffic that came after the recording had passed: it stands in the way, and no frame knows of it.
    void PutTrafficInTheWay()
    {
        VOKA_ReplayBuffer& buffer = *director->Buffer();
        const std::vector<Ref<Body>>& recorded = director->Capture()->Props();
        for (const Ref<NIVO_CarController>& other : All<NIVO_CarController>()) {
            const int64_t frame = buffer.OldestFrame() + 400 + 500 * inTheWay;
            const VOKA_ReplayVehicleFrame& past = buffer.Vehicle(frame, director->Capture()->SlotOf(car));
            if (inTheWay == 3 || std::ranges::count(recorded, other->Rigid())) continue;
            other->Rigid()->Place(past.position, past.rotation);
            inTheWay++;
        }
    }
    auto Standing() const
    {
        return std::tuple(TARV::GetMoney(), player->health, player->felony, player->Score(), player->busting,
                          TARV_GameplayManager::Instance()->currentMission.Key());
    }

    TestLog log;
    Ref<TARV_Player> player;
    Ref<VOKA_CarController> car;
    Ref<VOKA_ReplayDirector> director;
    bool pursued = false;
    int inTheWay = 0;
};

TEST_F(BusyReplay, FollowsTheRecordingAndLeavesTheGameAlone)
{
    DriveWanted(60);
    ASSERT_TRUE(pursued);
    PutTrafficInTheWay();
    ASSERT_EQ(inTheWay, 3);
    player->felony = 60; // there is room for more
    const auto before = Standing();
    const Vec3 position = car->Rigid()->Position();

    director->slowMoOnCrashes = false;
    ASSERT_EQ(director->StartReplay(), VOKA_ReplayStartResult::Started) << director->LastStartMessage();
    const int slot = director->Capture()->SlotOf(car);
    director->Seek(0);
    director->SetPaused(false);
    float worst = 0;
    int steps = 0;
    for (; director->IsStepping(); steps++) {
        OneFrame();
        const int64_t next = director->Playback()->Frame() + 1;
        if (next <= director->Playback()->WindowEnd())
            worst =
                std::max(worst, Distance(car->Rigid()->Position(), director->Buffer()->Vehicle(next, slot).position));
    }
    std::printf("%d steps, %d impacts, off by %.2f mm at worst\n", steps, director->ImpactCount(),
                double(worst) * 1000);
    EXPECT_GT(steps, 2950);
    EXPECT_LT(worst, 0.02f);

    director->StopReplay();
    EXPECT_EQ(Standing(), before);
    EXPECT_TRUE(Identical(car->Rigid()->Position(), position));
    for (const std::string& line : log.faults) ADD_FAILURE() << line;
}

} // namespace
