#include "engine/core/Scene.h"
#include "engine/net/Client.h"
#include "game/core/TARV_MainMenuManager.h"
#include "game/core/TARV_Player.h"
#include "tests/online/harness/Games.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/customization/VOKA_Customizer.h"

TEST_F(Games, WhoLeavesARoomForTheGarageCanShopThereAndTheOthersDriveOn)
{
    Game &ann = Start({"Ann"}), &bob = Start({"Bob"});
    Join(ann), Join(bob);
    Tap(ann, KeyCode::Escape);
    Pass(0.3f);
    Press(ann, "Garage");
    ASSERT_TRUE(Until(3, [&] { return ann.Run([] { return ActiveScene().index == 0 && !Net().InRoom(); }); }));
    Pass(0.3f);
    EXPECT_TRUE(ann.Run([] { return TARV_MainMenuManager::Instance()->currentVehicle->Customizer()->IsMine(); }));
    EXPECT_TRUE(bob.Run([] { return Net().InRoom() && All<TARV_Player>().size() == 1; }));
}

TEST_F(Games, AnAttemptToConnectEndsOnTheWayToTheGarage)
{
    Game& ann = Start({"Ann"});
    Tap(ann, KeyCode::Escape);
    Pass(0.3f);
    ann.Run(orders::BadLine, 1000, 0);
    ann.Run(orders::Connect);
    Press(ann, "Garage");
    Pass(3);
    EXPECT_EQ(ann.Run([] { return ActiveScene().index; }), 0);
    EXPECT_FALSE(ann.Run(orders::Connected));
}
