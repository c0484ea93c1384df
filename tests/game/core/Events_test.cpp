#include "game/core/TARV_Events.h"
#include "tests/game/TestGame.h"
#include <gtest/gtest.h>

namespace {

struct Counter {
    int calls = 0;
    void Count() { ++calls; }
};

TEST(GameEvents, HandlersRunBeforeTheLineAndOnlyErrorsAreAlwaysWritten)
{
    StartGameWithCars();
    struct Early {
        TestLog log;
        int linesAtTheCall = -1;
        void Look() { linesAtTheCall = int(log.faults.size()); }
    } early;
    TARV_Events::OnNetworkRoomJoinFailed.Add<&Early::Look>(&early);
    TARV_Events::Event_OnNetworkRoomJoinFailed("full");
    TARV_Events::OnNetworkRoomJoinFailed.Remove<&Early::Look>(&early);
    EXPECT_EQ(early.linesAtTheCall, 0);
    EXPECT_EQ(early.log.Count("<color=red>[TARV]</color> Room join failed: full"), 1);

    TestMessages messages;
    TARV_Events::Event_OnMoneyChanged();
    EXPECT_EQ(messages.Count("Player money changed."), 0);
    TARV_Settings::Instance()->enableDebugMessages = true;
    TARV_Events::Event_OnMoneyChanged();
    TARV_Events::Event_GameStateChanged(TARV_GameStates::GameState::Countdown);
    EXPECT_EQ(messages.Count("<color=blue>[TARV]</color> Player money changed."), 1);
    EXPECT_EQ(messages.Count("Game state has been changed to: Countdown."), 1);
}

TEST(GameEvents, ScriptsMayRaiseThoseThatTheGameLeavesToThem)
{
    StartGameWithCars();
    struct {
        std::string heard;
        void Changed() { heard += "mission "; }
        void Ready(TARV_Events::Text name, bool ready) { heard += std::string(name) + (ready ? " ready" : " waits"); }
    } ear;
    using Ear = decltype(ear);
    TARV_Events::OnMissionChanged.Add<&Ear::Changed>(&ear);
    TARV_Events::OnNetworkPlayerReadyStatusChanged.Add<&Ear::Ready>(&ear);
    TARV_Events::Event_OnMissionChanged();
    TARV_Events::Event_OnNetworkPlayerReadyStatusChanged("Ann", true);
    TARV_Events::OnMissionChanged.Remove<&Ear::Changed>(&ear);
    TARV_Events::OnNetworkPlayerReadyStatusChanged.Remove<&Ear::Ready>(&ear);
    EXPECT_EQ(ear.heard, "mission Ann ready");
}

TEST(GameEvents, AHandlerAddedTwiceIsCalledTwiceAndRemovedOnce)
{
    Counter counter, stranger;
    auto& event = TARV_Events::OnMissionChanged;
    event.Add<&Counter::Count>(&counter);
    event.Add<&Counter::Count>(&counter);
    event.Remove<&Counter::Count>(&stranger);
    event.Raise();
    event.Remove<&Counter::Count>(&counter);
    event.Raise();
    event.Remove<&Counter::Count>(&counter);
    EXPECT_EQ(counter.calls, 3);
}

} // namespace
