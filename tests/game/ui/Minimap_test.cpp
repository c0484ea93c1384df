// The map: a camera over the player, signs that go from pools to vehicles and back.
#include "engine/math/Rotation.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/ui/TARV_MinimapItem.h"
#include "game/ui/TARV_MinimapManager.h"
#include "game/ui/TARV_Minimap_Camera.h"
#include "tests/game/TestGame.h"
#include "traffic_ai/police/TARV_AI_Cop.h"
#include "vehicle/core/VOKA_SceneManager.h"

namespace {

class Minimap : public testing::Test {
protected:
    Minimap()
    {
        StartGameWithCars();
        OfferTemplate("Sign", [](Node& root) { root.Add<TARV_MinimapItem>(); });
        OfferTemplate("Map camera", [](Node& root) { root.Add<TARV_Minimap_Camera>(); });
        settings = TARV_Settings::Instance();
        settings->minimapCamera = LoadAsset<TARV_Minimap_Camera>("Map camera");
        settings->minimapIconForPlayerVehicle = settings->minimapIconForOpponentVehicle =
            settings->minimapIconForPoliceVehicle = LoadAsset<TARV_MinimapItem>("Sign");
        BuildTestPlane();
        VOKA_SceneManager::Instance();
        map = NewNode("Map")->Add<TARV_MinimapManager>();
    }
    template<class Kind> Ref<VOKA_CarController> NewCar(float x)
    {
        const Ref<Node> car = NewTestCar({x, 1, 0})->node;
        car->Add<Kind>();
        return car->Get<VOKA_CarController>();
    }
    Ref<TARV_MinimapItem> SignOn(Ref<VOKA_CarController> car) { return car->node->InTree<TARV_MinimapItem>(); }

    Ref<TARV_Settings> settings;
    Ref<TARV_MinimapManager> map;
};

TEST_F(Minimap, SignsGoToVehiclesAndBackToTheirPool)
{
    for (const auto* pool :
         {&map->playerIconPool, &map->remotePlayerIconPool, &map->copIconPool, &map->trafficIconPool})
        EXPECT_EQ(pool->size(), 5u);
    const Ref<VOKA_CarController> police = NewCar<TARV_AI_Cop>(0), other = NewCar<TARV_Player>(10);
    const Ref<TARV_MinimapItem> oldest = map->copIconPool.front(), second = map->copIconPool[1];
    OneFrame();
    ASSERT_TRUE(SignOn(police) == oldest);
    EXPECT_EQ(map->remotePlayerIconPool.size(), 4u); // not this machine's player
    police->node->SetAngles({0, 70, 0});
    OneFrame();
    EXPECT_TRUE(Same(oldest->node->Rotation(), Quat()));
    EXPECT_NEAR(oldest->node->Position().y - police->node->Position().y, 25, 0.1f);

    police->node->SetActive(false);
    OneFrame();
    EXPECT_TRUE(map->copIconPool.back() == oldest);
    EXPECT_FALSE(oldest->node->ActiveInTree());
    police->node->SetActive(true);
    OneFrame();
    EXPECT_TRUE(SignOn(police) == second);

    DestroyNow(police->node); // its sign goes with it
    OneFrame();
    EXPECT_EQ(map->activeIcons.size(), 1u);
    EXPECT_EQ(map->copIconPool.size(), 4u);
    DestroyNow(map->node);
    OneFrame();
    EXPECT_FALSE(SignOn(other));
}

TEST_F(Minimap, CameraLooksDownOnThePlayer)
{
    const Ref<TARV_GameplayManager> gameplay = NewNode("Gameplay")->Add<TARV_GameplayManager>();
    for (int i = 0; i < 5 && !gameplay->player; ++i) OneFrame();
    const Ref<VOKA_CarController> car = gameplay->player->CarController();
    map->positionOffset = {0, 10, 0}; // ahead
    settings->showMinimapIcons = false;
    map->RefreshIcons();
    const Ref<Node> eye = map->MinimapCamera()->node;
    const Vec3 before = eye->Position();
    car->node->SetPose({5, 1, 0}, Euler(0, 30, 0));
    OneFrame();
    EXPECT_FALSE(SignOn(car));
    EXPECT_TRUE(Identical(eye->Position(), before));
    settings->showMinimapIcons = true;
    OneFrame();
    const Vec3 from = car->node->Position();
    EXPECT_LT(Distance(eye->Position(), from + Vec3{0, 100, 0} + Euler(0, 30, 0) * Vec3{0, 0, 10}), 0.05f);
    EXPECT_LT(Angle(eye->Rotation(), Euler(90, 30, 0)), 0.5f);
}

} // namespace
