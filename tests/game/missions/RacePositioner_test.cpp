// How far a racer has come on a round loop of 12 waypoints 30 m apart.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/math/Rotation.h"
#include "game/missions/TARV_RacePositioner.h"
#include "tests/game/TestGame.h"
#include "traffic_ai/driver/VOKA_AIWaypointsContainer.h"

namespace {

constexpr int count = 12;
constexpr float radius = 58; // m

Vec3 OnLoop(float waypoint, float out = 0)
{
    return Euler(0, waypoint * 360 / count, 0) * Vec3::Forward() * (radius + out);
}

struct RaceProgress : testing::Test {
    RaceProgress()
    {
        StartGameWithCars();
        racer = NewNode("Racer");
        const Ref<Node> path = NewNode("Path");
        for (int i = 0; i < count; ++i) {
            const Ref<Node> place = NewNode("Waypoint", path);
            place->SetPosition(OnLoop(float(i)));
            place->Add<VOKA_Waypoint>();
        }
        racer->SetPosition(OnLoop(-0.5f));
        progress = racer->Add<TARV_RacePositioner>();
        EXPECT_TRUE(progress->ConfigurePath(path->Add<VOKA_AIWaypointsContainer>()));
        progress->ResetProgressToStart();
    }
    void DriveTo(Vec3 place)
    {
        for (Vec3 way; Length(way = place - racer->Position()) > 0.6f; OneFrame())
            racer->SetPose(racer->Position() + Normalized(way) * 0.5f, LookAlong(way));
    }
    void Follow(float from, float to, float out = 0)
    {
        for (float at = from; at <= to; at += 0.25f) DriveTo(OnLoop(at, out));
    }

    Ref<Node> racer;
    Ref<TARV_RacePositioner> progress;
};

TEST_F(RaceProgress, CountsTheWayOfWhoRunsWideButNoShortCut)
{
    Follow(0, 3);
    Follow(3, 6, 45); // off the road, past three of them
    Follow(6, 11);
    EXPECT_GT(progress->LapShare(), 0.9f);

    progress->ResetProgressToStart();
    racer->SetPosition(OnLoop(-0.5f));
    Follow(0, 3);
    Follow(9, 11); // straight across
    EXPECT_LT(progress->LapShare(), 0.5f);

    progress->ResetProgressToStart();
    racer->SetPosition(OnLoop(-0.5f));
    Follow(0, 2);
    for (int round = 0; round < 4; ++round) // as far as a whole lap, near the start
        for (const float corner : {10.f, 12.f, 14.f}) DriveTo(OnLoop(corner));
    EXPECT_LT(progress->LapShare(), 0.5f);
}

} // namespace
