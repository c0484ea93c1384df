// The cars as they ship: each stands and drives without a word in the log.
#include "content/Content.h"
#include "content/cars/CarData.h"
#include "engine/render/Model.h"
#include "featurelab_demo/demo/VOKA_DemoVehicles.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/core/VOKA_TrailerController.h"
#include "vehicle/input_camera_hud/VOKA_InputManager.h"
#include <gtest/gtest.h>

namespace {

struct Cars : testing::Test {
    Cars()
    {
        OfferContent();
        StartTestGame();
        BuildTestPlane();
    }
    ~Cars() override { EndGame(); }
    TestLog log;
};

Ref<VOKA_CarController> Place(const char* name)
{
    const Ref<Node> car = Instantiate(LoadAsset<Node>(name), {0, 0.47f, 0}, {});
    return car->Get<VOKA_CarController>();
}

} // namespace

TEST_F(Cars, AllDriveOff)
{
    for (const char* name : {"Sedan", "Sport_Coupe", "Offroader", "Hatchback"}) {
        SCOPED_TRACE(name);
        const Ref<VOKA_CarController> car = Place(name);
        ASSERT_TRUE(car);
        TestDriver driver(car);
        driver.Drive(2, {});
        EXPECT_GT(driver.Position().y, 0.4f); // benches and cameras count on it
        EXPECT_LT(driver.Position().y, 0.5f);

        VOKA_Inputs go;
        go.throttleInput = 1;
        float seconds = 0;
        while (car->speed < 100 && seconds < 20) driver.Drive(0.1f, go), seconds += 0.1f;
        EXPECT_LT(seconds, 12);
        DestroyNow(car->node);
    }
    for (const std::string& line : log.faults) ADD_FAILURE() << line;
}

TEST_F(Cars, ThirdInTheMenuDrivesAllWheels)
{
    const Ref<VOKA_DemoVehicles> cars = VOKA_DemoVehicles::Instance();
    ASSERT_TRUE(cars && cars->vehicles.size() >= 3);
    EXPECT_EQ(cars->vehicles[2]->node->AllInTree<VOKA_Differential>(Which::All).size(), 2u);
}

TEST_F(Cars, TowATrailerAndLetItGo)
{
    for (const char* name : {"Sedan", "Sport_Coupe", "Offroader", "Hatchback"}) {
        SCOPED_TRACE(name);
        const Ref<VOKA_CarController> car = Place(name);
        const Ref<Node> trailer = Instantiate(LoadAsset<Node>("Trailer"), {0.15f, 0.47f, -7}, {});
        TestDriver driver(car);
        driver.Drive(1.5f, {});
        EXPECT_GT(trailer->Up().y, 0.998f) << "it stands level on its own";
        const auto back = [&] { return car->ConnectedTrailer() ? VOKA_Inputs{} : VOKA_Inputs{.brakeInput = 1}; };
        for (int i = 0; i < 80 && !car->ConnectedTrailer(); ++i) driver.Drive(0.05f, back());
        ASSERT_TRUE(car->ConnectedTrailer());
        driver.Drive(6, {.throttleInput = 0.8f});
        driver.Drive(2, {.throttleInput = 0.5f, .steerInput = 0.6f});
        EXPECT_GT(trailer->Up().y, 0.98f);
        EXPECT_LT(Distance(trailer->Position(), car->node->Position()), 5.5f);
        VOKA_InputManager::OnTrailerDetach.Raise();
        driver.Drive(4, {.throttleInput = 0.5f});
        EXPECT_FALSE(car->ConnectedTrailer());
        EXPECT_GT(Distance(trailer->Position(), car->node->Position()), 15);
        DestroyNow(car->node);
        DestroyNow(trailer);
    }
    for (const std::string& line : log.faults) ADD_FAILURE() << line;
}
