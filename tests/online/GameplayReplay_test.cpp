// A developer records and plays a drive in a room; the other player's game goes on as it is.
#include "content/screens/DeveloperTools.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/replay/TARV_ReplayManager.h"
#include "tests/online/harness/Games.h"
#include "vehicle/core/VOKA_CarController.h"

namespace {

VOKA_CarController& CarPlayedBy(int actor)
{
    return *TARV_GameplayManager::Instance()->GetPlayerByActorNumber(actor)->CarController();
}
float ThrottleOf(int actor) { return CarPlayedBy(actor).throttleInput_V; }
float SpeedOf(int actor) { return CarPlayedBy(actor).speed; }
bool Playing() { return TARV_ReplayManager::Instance()->IsPlaying(); }

float OffTheRecording(int actor) // m
{
    const TARV_ReplayManager& replay = *TARV_ReplayManager::Instance();
    const TARV_ReplayFrame& frame = *replay.CurrentClip()->GetFrameAtTime(replay.CurrentPlaybackTime());
    return Distance(CarPlayedBy(actor).Rigid()->Position(), frame.Find(ReplayIdOf(CarPlayedBy(actor)))->position);
}

TEST_F(Games, TheGameplayReplayInARoom)
{
    Game &ann = Start({.name = "Ann", .prepare = EnableDeveloperTools}), &bob = Start({"Bob"});
    Join(ann), Join(bob);
    ASSERT_TRUE(Until(6, [&] { return bob.Run([] { return orders::Me().CanControl(); }); }));
    const auto bothHold = [&](KeyCode key, float seconds) {
        for (Game* game : {&ann, &bob}) game->Run(orders::Key, key, true);
        Pass(seconds);
        for (Game* game : {&ann, &bob}) game->Run(orders::Key, key, false);
    };
    Tap(ann, KeyCode::F5);
    bothHold(KeyCode::W, 3);
    Tap(ann, KeyCode::F5);
    bothHold(KeyCode::Space, 4.5f);
    const Vec3 bobsPlace = bob.Run(orders::Position);

    Tap(ann, KeyCode::F6);
    Pass(0.3f);
    int pressed[2] = {};
    for (int look = 0; look < 8; ++look, Pass(0.3f)) {
        for (const int actor : {1, 2}) {
            EXPECT_LT(ann.Run(OffTheRecording, actor), 0.3f) << actor;
            pressed[actor - 1] += ann.Run(ThrottleOf, actor) > 0.1f;
        }
    }
    for (const int looks : pressed) EXPECT_GE(looks, 6) << "a change of gears lets go of it";
    EXPECT_LT(Distance(bob.Run(orders::CarOf, 1), ann.Run(orders::Position)), 2) << "her car is where she shows it";
    EXPECT_LT(Distance(bob.Run(orders::Position), bobsPlace), 5) << "he only rolls on";

    ASSERT_TRUE(Until(2, [&] { return !ann.Run(Playing); }));
    bothHold(KeyCode::Space, 3);
    EXPECT_LT(Distance(ann.Run(orders::CarOf, 2), bob.Run(orders::Position)), 0.3f);
    bothHold(KeyCode::W, 1.5f);
    for (Game* game : {&ann, &bob})
        for (const int actor : {1, 2}) EXPECT_GT(game->Run(SpeedOf, actor), 8) << game->name << " sees " << actor;
}

} // namespace
