// The cars as they ship: each stands and drives without a word in the log.
#include "content/Content.h"
#include "content/cars/CarData.h"
#include "engine/render/Model.h"
#include "featurelab_demo/demo/VOKA_DemoVehicles.h"
#include "tests/vehicle/TestVehicle.h"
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
