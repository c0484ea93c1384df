// Engine, clutch, gearbox, differential and axle, each by itself and as a chain.
#include "tests/vehicle/core/ModuleBench.h"
#include "vehicle/core/VOKA_TrailerController.h"
#include <gtest/gtest.h>

namespace {

using GearState = VOKA_Gearbox::GearState;
using Selector = VOKA_Gearbox::SemiAutomaticDNRPGear;

TEST(Engine, IdlesByItselfAndCutsFuelAtTheRedLine)
{
    ModuleBench bench;
    VOKA_Engine& engine = *bench.engine;
    struct {
        float rpm, throttle, idle, fuel;
    } const cases[] = {{700, 0, 0.8333f, 0.8333f}, {830, 0, 0, 0}, {700, 0.5f, 0.8333f, 1}, {3000, 0.4f, 0, 0.4f}};
    for (const auto& c : cases) {
        engine.engineRPM = engine.wantedEngineRPMRaw = c.rpm;
        bench.car->throttleInput_P = c.throttle;
        engine.PhysicsStep();
        EXPECT_NEAR(engine.idleInput, c.idle, 1e-4f) << c.rpm;
        EXPECT_NEAR(engine.fuelInput, c.fuel, 1e-4f) << c.rpm;
    }

    // 15 cuts a second, each for 30 % of its period: 20 of 66.7 ms.
    Clock::deltaTime = 0.001f;
    bench.car->throttleInput_P = 1;
    int cut = 0, cuts = 0;
    bool before = false;
    for (int i = 0; i < 2000; i++) {
        engine.engineRPM = engine.wantedEngineRPMRaw = engine.maxEngineRPM;
        engine.engineVelocity = 0;
        engine.PhysicsStep();
        cut += engine.cutFuel;
        cuts += engine.cutFuel && !before;
        before = engine.cutFuel;
        EXPECT_EQ(engine.fuelInput, engine.cutFuel ? 0 : 1);
    }
    EXPECT_NEAR(cut, 600, 20);
    EXPECT_NEAR(cuts, 30, 1);
}

TEST(Engine, TorqueFollowsCurveBoostAndDamage)
{
    ModuleBench bench;
    VOKA_Engine& engine = *bench.engine;
    engine.CheckAndCreateNMCurve();
    bench.car->throttleInput_P = 1;
    const auto torqueAt = [&](float rpm) {
        engine.engineRPM = engine.wantedEngineRPMRaw = rpm;
        engine.engineVelocity = 0;
        engine.overrideEngineRPM = engine.replayOverrideKeepsInputs = true;
        engine.PhysicsStep();
        return engine.producedTorqueAsNM;
    };
    EXPECT_NEAR(torqueAt(4000), 300, 0.1f);
    EXPECT_NEAR(torqueAt(7000), 150, 0.1f);

    engine.Multiply(1.5f);
    EXPECT_NEAR(torqueAt(4000), 450, 0.1f);
    EXPECT_NEAR(torqueAt(4000), 300, 0.1f) << "a boost lasts for one step";
    engine.Multiply(2.5f);
    engine.Multiply(2.5f);
    EXPECT_NEAR(torqueAt(4000), 540, 0.1f) << "never above 1.8 times the peak";
    engine.damageTorqueMultiplier = 0.25f;
    EXPECT_NEAR(torqueAt(4000), 75, 0.1f);
    engine.damageTorqueMultiplier = 1;

    struct {
        float optimal, temperature, share;
    } const heat[] = {{85, 20, 0.85f}, {85, 99, 1}, {85, 125, 0.85f}, {140, 149, 1}};
    engine.simulateEngineTemperature = true;
    for (const auto& c : heat) {
        engine.optimalTemperature = c.optimal;
        engine.engineTemperature = c.temperature;
        EXPECT_NEAR(torqueAt(4000), 300 * c.share, 0.5f) << c.temperature << " of " << c.optimal << " degrees";
    }
    engine.simulateEngineTemperature = false;

    // While the wheels turn backwards in a forward gear the engine hardly pushes.
    bench.Wake();
    bench.EngageGear(0);
    bench.TurnWheels(-400);
    EXPECT_LT(torqueAt(4000), 100);

    engine.StopEngine();
    EXPECT_EQ(torqueAt(4000), 0);
}

TEST(Engine, BrakesTheWheelsWhenTheThrottleIsClosed)
{
    ModuleBench bench;
    VOKA_Engine& engine = *bench.engine;
    bench.Wake();
    bench.EngageGear(1); // 2.5
    bench.TurnWheels(300);
    const auto brakeAt = [&](float throttle, float clutch) {
        for (const Ref<VOKA_WheelCollider>& wheel : bench.car->AllWheelColliders()) wheel->engineBrakeTorqueNm = 0;
        bench.car->throttleInput_P = throttle;
        bench.clutch->clutchInput = clutch;
        engine.overrideEngineRPM = true;
        engine.engineRPM = 4025; // half way from 15 % to the red line
        engine.PhysicsStep();
        return bench.rear->leftWheelCollider->engineBrakeTorqueNm;
    };
    EXPECT_NEAR(brakeAt(0, 0), 0.5f * 0.15f * 300 * 2.5f * 4 / 4, 0.2f);
    EXPECT_NEAR(brakeAt(0.025f, 0), 0.25f * 0.15f * 300 * 2.5f * 4 / 4, 0.2f);
    EXPECT_EQ(brakeAt(0.05f, 0), 0);
    EXPECT_EQ(brakeAt(0, 0.9f), 0);
}

TEST(Engine, TurnsTheStarterForASecond)
{
    StartTestGame();
    BuildTestPlane();
    const Ref<VOKA_Engine> engine = NewTestCar()->Engine();
    engine->StopEngine();
    EXPECT_FALSE(engine->engineRunning);
    engine->StartEngine();
    EXPECT_TRUE(engine->engineStarting);
    for (int i = 0; i < 48; i++) OneFrame();
    EXPECT_FALSE(engine->engineRunning);
    for (int i = 0; i < 3; i++) OneFrame();
    EXPECT_TRUE(engine->engineRunning);

    engine->StopEngine();
    engine->StartEngine();
    engine->StopEngine(); // takes the key back
    for (int i = 0; i < 60; i++) OneFrame();
    EXPECT_FALSE(engine->engineRunning);
}

TEST(Engine, DerivesTheFinalDriveFromTheTopSpeed)
{
    ModuleBench bench;
    bench.car->node->SetActive(true); // last gear 0.85, wheels of 0.34 m, 7000 rpm, 240 km/h
    for (const Ref<VOKA_Differential>& d : bench.car->Differentials())
        EXPECT_NEAR(d->finalDriveRatio, 2 * pi * 0.34f * (7000 / 0.85f) * 60 / 1000 / 240, 0.01f);
    bench.engine->maximumSpeed = 120;
    bench.engine->Frame();
    EXPECT_NEAR(bench.car->Differentials()[0]->finalDriveRatio, 8.8f, 0.01f);
}

TEST(Clutch, PressedAtRestAndLetGoByThrottleSpeedAndWheels)
{
    ModuleBench bench;
    VOKA_Clutch& clutch = *bench.clutch;
    bench.Wake();
    bench.EngageGear(0);
    const auto settle = [&](float throttle, float speed, float wheelRPM) {
        bench.car->throttleInput_P = throttle;
        bench.car->speed = speed;
        bench.car->engineRPM = 3000;
        bench.TurnWheels(wheelRPM);
        for (int i = 0; i < 100; i++) clutch.PhysicsStep();
        return clutch.clutchInput;
    };
    EXPECT_EQ(settle(0, 0, 0), 1);
    EXPECT_EQ(settle(0, 15, 1200 / (4.35f * 4)), 0);
    EXPECT_EQ(settle(0.1f, 0, 0), 0);
    EXPECT_NEAR(settle(0, 15, 787.5f / (4.35f * 4)), 0.5f, 0.01f) << "half way between 375 and 1200 rpm";

    bench.car->shiftingNow = true;
    EXPECT_EQ(settle(1, 50, 500), 1);
    bench.car->shiftingNow = false;
    bench.car->handbrakeInput_P = 0.75f;
    EXPECT_EQ(settle(1, 50, 500), 1);
    bench.car->handbrakeInput_P = 0;

    clutch.automaticClutch = false; // then it is the driver's
    bench.car->clutchInput_P = 0.3f;
    EXPECT_FLOAT_EQ(settle(0, 0, 0), 0.3f);
    clutch.ReceiveOutput({100, 0});
    clutch.PhysicsStep();
    EXPECT_NEAR(clutch.producedTorqueAsNM, 70, 1e-3f);
}

TEST(Gearbox, TargetSpeedsRatiosAndAutomaticShifts)
{
    ModuleBench bench;
    VOKA_Gearbox& gearbox = *bench.gearbox;
    const float expected[] = {46.9f, 81.6f, 122.9f, 165.9f, 204, 240};
    for (int i = 0; i < 6; i++) EXPECT_NEAR(gearbox.TargetSpeeds()[i], expected[i], 0.06f);

    bench.EngageGear(-1);
    EXPECT_FLOAT_EQ(gearbox.CurrentGearRatio(), -4.35f);
    gearbox.useDedicatedReverseRatio = true;
    gearbox.reverseGearRatio = 3;
    EXPECT_FLOAT_EQ(gearbox.CurrentGearRatio(), -3);

    gearbox.InitGears(2);
    EXPECT_EQ(gearbox.GearRPMs(), (std::vector<float>{3500, 7000}));
    gearbox.InitGears(6);

    bench.Wake();
    struct {
        int gear;
        float speed, rpm;
        int target; // -2 none
    } const cases[] = {
        {0, 38, 5500, 1},                       // 0.8 x 46.9 reached
        {0, 37, 5500, -2},                      // too slow
        {0, 38, 5400, -2},                      // revs too low
        {3, 60, 2700, 1},                       // down to the lowest gear that reaches 60
        {3, 60, 4000, -2},                      // revs still up
        {3, 5, 4000, 0},                        // nearly at rest: back to first whatever the revs
        {5, 250, 2700, -2},                     // faster than all gears: stay in the last one
        {3, 250, 2700, -2}, {5, 230, 6500, -2}, // no gear above the last
    };
    for (const auto& c : cases) {
        gearbox.Reload();
        bench.EngageGear(c.gear);
        bench.car->speed = bench.car->wheelRPM2Speed = c.speed;
        bench.car->engineRPM = c.rpm;
        bench.TurnWheels(c.speed / (0.34f * 2 * pi * 0.06f));
        gearbox.PhysicsStep();
        EXPECT_EQ(gearbox.shiftingNow ? gearbox.TargetGear : -2, c.target) << c.gear << " at " << c.speed;
    }
}

// The limiter holds the revs below the red line, wherever somebody has put that.
TEST(Gearbox, ShiftsUpHoweverLowTheRedLine)
{
    for (const float redLine : {7000.f, 5000.f}) {
        StartTestGame();
        BuildTestPlane();
        TestDriver driver(NewTestCar());
        driver.car->Gearbox()->shiftUpRPM = 7000;
        driver.car->Engine()->maxEngineRPM = redLine;
        driver.Drive(12, {1});
        EXPECT_GE(driver.car->currentGear, 2) << redLine;
    }
}

TEST(Gearbox, ShiftsTakeTheSameTimeAtEveryFrameRate)
{
    for (const float frame : {1 / 15.f, 1 / 30.f, 1 / 144.f}) {
        StartTestGame(frame);
        BuildTestPlane();
        TestDriver driver(NewTestCar());
        VOKA_Gearbox& gearbox = *driver.car->Gearbox();
        gearbox.transmissionType = VOKA_Gearbox::TransmissionType::Manual;
        driver.Drive(1, {});
        gearbox.ShiftUp();
        const double begin = Clock::physicsTime;
        while (gearbox.shiftingNow) driver.Drive(frame, {});
        EXPECT_NEAR(Clock::physicsTime - begin, gearbox.shiftingTime + 0.02, std::max(frame, 0.001f)) << frame;
    }
}

TEST(Gearbox, ShiftsTakeTimeAndKeepTheirGuards)
{
    StartTestGame();
    BuildTestPlane();
    const Ref<VOKA_CarController> car = NewTestCar();
    VOKA_Gearbox& gearbox = *car->Gearbox();
    gearbox.transmissionType = VOKA_Gearbox::TransmissionType::Manual;
    OneFrame();

    gearbox.ShiftUp();
    EXPECT_TRUE(gearbox.shiftingNow);
    gearbox.ShiftUp(); // not during a shift
    OneFrame();
    EXPECT_EQ(gearbox.gearInput, 0) << "open while it shifts";
    for (int i = 0; i < 11; i++) OneFrame();
    EXPECT_FALSE(gearbox.shiftingNow);
    EXPECT_EQ(gearbox.currentGear, 1);
    EXPECT_EQ(gearbox.gearInput, 1);
    EXPECT_GT(gearbox.lastTimeShifted, 0.9f);

    gearbox.currentGear = 0;
    car->speed = 21;
    gearbox.ShiftDown();
    EXPECT_FALSE(gearbox.shiftingNow) << "too fast for reverse";
    gearbox.ShiftToGear(-1); // by its own key
    EXPECT_FALSE(gearbox.shiftingNow) << "too fast for reverse";
    car->speed = 19;
    gearbox.ShiftDown();
    EXPECT_TRUE(gearbox.shiftingNow);
    EXPECT_EQ(gearbox.TargetGear, -1);
    car->node->SetActive(false); // a shift under way ends with the car
    EXPECT_FALSE(gearbox.shiftingNow);
    car->node->SetActive(true);

    gearbox.transmissionType = VOKA_Gearbox::TransmissionType::Automatic_DNRP;
    const std::pair<Selector, GearState> positions[] = {{Selector::R, GearState::InReverseGear},
                                                        {Selector::N, GearState::Neutral},
                                                        {Selector::P, GearState::Park},
                                                        {Selector::D, GearState::InForwardGear}};
    for (const auto& [selector, state] : positions) {
        gearbox.automaticGearSelector = selector;
        OneFrame();
        EXPECT_EQ(gearbox.currentGearState.gearState, state);
        if (selector == Selector::D) continue;
        gearbox.ShiftUp();
        gearbox.ShiftDown();
        EXPECT_FALSE(gearbox.shiftingNow);
    }
}

TEST(Gearbox, WithoutTheLeverACarThatWasParkedDrivesOff)
{
    StartTestGame();
    BuildTestPlane();
    const Ref<VOKA_CarController> car = NewTestCar();
    VOKA_Gearbox& gearbox = *car->Gearbox();
    TestDriver driver(car);
    for (const Selector lever : {Selector::P, Selector::N})
        for (const auto then : {VOKA_Gearbox::TransmissionType::Automatic, VOKA_Gearbox::TransmissionType::Manual}) {
            gearbox.transmissionType = VOKA_Gearbox::TransmissionType::Automatic_DNRP;
            gearbox.automaticGearSelector = lever;
            driver.Drive(2, {.brakeInput = 1});
            gearbox.transmissionType = then;
            driver.Drive(3, {.throttleInput = 1});
            EXPECT_GT(car->speed, 10) << int(lever) << " " << int(then);
        }
}

TEST(Gearbox, AnOverrideEndsTheShiftUnderWay)
{
    StartTestGame();
    BuildTestPlane();
    const Ref<VOKA_Gearbox> gearbox = NewTestCar()->Gearbox();
    gearbox->transmissionType = VOKA_Gearbox::TransmissionType::Manual;
    OneFrame();
    gearbox->ShiftToGear(3);
    OneFrame();
    gearbox->OverrideGear(1, 1, GearState::InForwardGear); // a replay that is resumed, another player's car
    gearbox->DisableOverride();
    for (int i = 0; i < 50; i++) OneFrame();
    EXPECT_EQ(gearbox->currentGear, 1);
    EXPECT_FALSE(gearbox->shiftingNow);

    gearbox->OverrideGear(-1, 1, GearState::InReverseGear); // what a file or a player sends
    EXPECT_EQ(gearbox->currentGear, 0);
    gearbox->OverrideGear(99, 1, GearState::InForwardGear);
    EXPECT_EQ(gearbox->currentGear, int(gearbox->gearRatios.size()) - 1);
}

TEST(Differential, SplitsByWheelSpeedAndType)
{
    ModuleBench bench;
    const Ref<VOKA_Differential> differential = bench.car->Differentials()[1];
    bench.Wake();
    VOKA_Axle& axle = *differential->connectedAxle;
    using Type = VOKA_Differential::DifferentialType;
    struct {
        Type type;
        float left, right, torque, expectedLeft, expectedRight;
    } const cases[] = {
        {Type::Open, 300, 100, 100, 0, 400},         {Type::Open, 100, 300, 100, 400, 0},
        {Type::Limited, 300, 100, 100, 160, 240},    {Type::Limited, -300, 100, -100, -160, -240},
        {Type::FullLocked, 300, 100, 100, 200, 200}, {Type::Open, 200, 200, 100, 200, 200},
    };
    for (const auto& c : cases) {
        differential->differentialType = c.type;
        ModuleBench::TurnWheel(*axle.leftWheelCollider, c.left);
        ModuleBench::TurnWheel(*axle.rightWheelCollider, c.right);
        differential->ReceiveOutput({c.torque, 0});
        differential->PhysicsStep();
        EXPECT_NEAR(axle.producedMotorTorqueNM_Left, c.expectedLeft, 0.01f);
        EXPECT_NEAR(axle.producedMotorTorqueNM_Right, c.expectedRight, 0.01f);
        EXPECT_NEAR(differential->producedTorqueAsNM, c.torque * 4, 0.01f);
    }
    differential->finalDriveRatio = 6;
    EXPECT_EQ(bench.car->GetFinalDriveRatio(differential->connectedAxle), 6);
    EXPECT_EQ(bench.car->GetFinalDriveRatio(Ref<VOKA_Axle>()), 0);
    EXPECT_EQ(bench.car->GetFinalDriveRatio(), (6 + bench.car->Differentials()[0]->finalDriveRatio) / 2);
}

// Each link only stores what it receives. One that is switched off must not leave the next one driving.
TEST(TorqueChain, EndsWhereALinkIsSwitchedOff)
{
    ModuleBench bench;
    bench.car->node->SetActive(true);
    const std::vector<Ref<VOKA_Component>> links{bench.engine, bench.clutch, bench.gearbox,
                                                 bench.car->Differentials()[1]};
    for (const Ref<VOKA_Component>& link : links) {
        const auto step = [&] {
            bench.car->throttleInput_P = 1;
            bench.engine->overrideEngineRPM = bench.engine->replayOverrideKeepsInputs = true;
            bench.engine->engineRPM = 4000;
            bench.clutch->OverrideInput(0);
            bench.gearbox->OverrideGear(0, 1, GearState::InForwardGear);
            for (const Ref<VOKA_Component>& l : links)
                if (l->IsEnabled()) l->PhysicsStep();
        };
        step();
        EXPECT_GT(bench.rear->producedMotorTorqueNM_Left, 1000);
        link->SetEnabled(false);
        step();
        step();
        EXPECT_EQ(bench.rear->producedMotorTorqueNM_Left, 0) << link->DisplayText();
        link->SetEnabled(true);
    }
}

TEST(Axle, TurnsInputsIntoRequests)
{
    ModuleBench bench;
    VOKA_Axle& axle = *bench.front;
    axle.isHandbrake = true;
    bench.car->node->SetActive(true);
    VOKA_WheelCollider& wheel = *axle.leftWheelCollider;

    axle.steerInput = 1;
    axle.PhysicsStep();
    EXPECT_NEAR(axle.steerAngle, 3, 1e-3f) << "150 degrees a second";
    axle.brakeInput = 0.5f;
    axle.handbrakeInput = 0.19f;
    wheel.brakeTorque = 0;
    axle.PhysicsStep();
    EXPECT_NEAR(wheel.brakeTorque, 800, 0.1f);
    axle.brakeInput = 0.5f;
    axle.handbrakeInput = 1;
    wheel.brakeTorque = 0;
    axle.PhysicsStep();
    EXPECT_NEAR(wheel.brakeTorque, 800 + 1600, 0.1f);

    // In Park the brakes hold whatever the driver does.
    axle.brakeInput = axle.handbrakeInput = wheel.brakeTorque = 0;
    bench.gearbox->transmissionType = VOKA_Gearbox::TransmissionType::Automatic_DNRP;
    bench.gearbox->automaticGearSelector = Selector::P;
    axle.PhysicsStep();
    EXPECT_NEAR(wheel.brakeTorque, 1600, 0.1f);
}

} // namespace
