// Players come, drive, lose their line and leave.
#include "content/places/Places.h"
#include "game/core/TARV_Player.h"
#include "tests/online/harness/Games.h"

namespace {

TEST_F(Games, PlayersWhoStartTogetherStandApartOnTheRoadAndSeeEachOther)
{
    Game &ann = Start({"Ann"}), &bob = Start({.name = "Bob", .vehicle = 1});
    Join(ann), Join(bob);
    Pass(1);
    const Vec3 first = ann.Run(orders::Position), second = bob.Run(orders::Position);
    EXPECT_GT(Distance(first, second), 6);
    EXPECT_GT(bob.Run([] { return orders::Me().node->Up().y; }), 0.9995f) << "no wheel stands on the kerb";
    EXPECT_NEAR(first.y, second.y, 0.08f);
    EXPECT_LT(Distance(ann.Run(orders::CarOf, 2), second), 0.2f);

    ann.Run(orders::Drive, TownRound(), 50);
    Pass(4);
    EXPECT_GT(Distance(bob.Run(orders::CarOf, 1), first), 10);

    ann.Kill();
    EXPECT_TRUE(Until(12, [&] { return bob.Run(orders::IsMaster); }));
    EXPECT_EQ(bob.Run(orders::CarsOfPlayers), 1);
}

} // namespace
