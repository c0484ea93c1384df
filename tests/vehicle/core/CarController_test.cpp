// What the vehicle's root mirrors, announces and applies.
#include "engine/physics/Contact.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/core/VOKA_Events.h"

#include <gtest/gtest.h>

namespace {

struct Controller : testing::Test {
    Controller()
    {
        StartTestGame();
        BuildTestPlane();
        car = NewTestCar();
    }
    TestLog log;
    Ref<VOKA_CarController> car;
};

TEST_F(Controller, HandbrakeAsApplied)
{
    struct Case {
        float pulled, multiplier;
        bool parked;
        float applied;
    };
    const Case cases[] = {
        {0.15f, 1, false, 0}, {0.5f, 1, false, 0.5f}, {1, 0.6f, false, 0.6f}, {1, -1, false, 0},
        {0, 1, true, 1},      {0, 0.4f, true, 0.4f},  {1, 3, false, 1},
    };
    car->Inputs()->handbrakeDeadzone = 0;
    car->Inputs()->overrideExternalInputs = true;
    for (const Case& c : cases) {
        car->RearAxle()->handbrakeMultiplier = c.multiplier;
        car->Gearbox()->transmissionType =
            c.parked ? VOKA_Gearbox::TransmissionType::Automatic_DNRP : VOKA_Gearbox::TransmissionType::Automatic;
        car->Gearbox()->automaticGearSelector =
            c.parked ? VOKA_Gearbox::SemiAutomaticDNRPGear::P : VOKA_Gearbox::SemiAutomaticDNRPGear::D;
        car->Inputs()->handbrakeInput = c.pulled;
        car->PhysicsStep();
        EXPECT_NEAR(car->handbrakeInput_V, c.applied, 1e-5f) << c.pulled << " x " << c.multiplier;
    }
}

TEST_F(Controller, WithoutControlOnlyTheBrakesAnswer)
{
    VOKA_Input& driver = *car->Inputs();
    driver.throttleInput = driver.steerInput = driver.nosInput = driver.clutchInput = 1;
    car->canControl = false;
    for (const bool brake : {false, true}) {
        driver.applyBrakeOnDisable = driver.applyHandBrakeOnDisable = brake;
        car->PhysicsStep();
        EXPECT_EQ(car->brakeInput_P, brake ? 1 : 0);
        EXPECT_EQ(car->handbrakeInput_P, brake ? 1 : 0);
        EXPECT_EQ(car->throttleInput_P + car->steerInput_P + car->nosInput_P + car->clutchInput_P, 0);
    }
}

struct Hits { // counts what is raised, in order
    std::string order;
    Hits()
    {
        VOKA_Events::OnVOKACollisionEnter.Add<&Hits::Enter>(this);
        VOKA_Events::OnVOKACollision.Add<&Hits::Each>(this);
        VOKA_Events::OnVOKAImpact.Add<&Hits::Impact>(this);
    }
    ~Hits()
    {
        VOKA_Events::OnVOKACollisionEnter.Remove<&Hits::Enter>(this);
        VOKA_Events::OnVOKACollision.Remove<&Hits::Each>(this);
        VOKA_Events::OnVOKAImpact.Remove<&Hits::Impact>(this);
    }
    void Enter() { order += 'e'; }
    void Each() { order += 'c'; }
    void Impact() { order += 'i'; }
};

TEST_F(Controller, WheelSpeedHasNoSign)
{
    for (const float speed : {10.f, -10.f}) {
        car->Rigid()->SetVelocity({0, 0, speed});
        for (int i = 0; i < 25; i++) OneFrame();
        const float radius = car->GetAverageWheelRadius(car->AxleManager()->Axles());
        const float rpm = std::fabs(car->Rigid()->Velocity().z) / (2 * pi * radius) * 60;
        EXPECT_NEAR(car->GetAverageWheelRPM(car->AxleManager()->Axles()), rpm, rpm * 0.05f);
    }
    EXPECT_EQ(car->GetAverageWheelRPM({}), 0);
}

TEST_F(Controller, CollisionEvents)
{
    Hits hits;
    Contact hit;
    hit.impulse = {0, 0, -2};
    Clock::time = 10;
    car->ContactBegan(hit);
    car->ContactStayed(hit);
    Clock::time = 10.3;
    car->ContactBegan(hit); // too early for a second impact
    Clock::time = 10.6;
    hit.impulse = {0, 0, 0.5f}; // too weak
    car->ContactBegan(hit);
    hit.impulse = {0, 3, 0};
    car->ContactBegan(hit);
    EXPECT_EQ(hits.order, "ecic"
                          "ec"
                          "ec"
                          "eci");

    hits.order.clear();
    car->replaySuppressLiveContacts = true;
    car->ContactBegan(hit);
    car->ContactStayed(hit);
    EXPECT_EQ(hits.order, "");
    EXPECT_EQ(car->replaySuppressedContacts, 2);
}

TEST_F(Controller, PresetsReachEveryModule)
{
    OneFrame();
    OneFrame(); // "Race", a step after the start
    const VOKA_WheelCollider& front = *car->FrontAxle()->leftWheelCollider;
    const VOKA_WheelCollider& rear = *car->RearAxle()->leftWheelCollider;
    const auto forwardValue = [](const VOKA_WheelCollider& wheel) {
        return const_cast<VOKA_WheelCollider&>(wheel).WheelCollider()->forwardFriction.extremumValue;
    };
    EXPECT_FLOAT_EQ(forwardValue(front), 1);
    EXPECT_FLOAT_EQ(forwardValue(rear), 0.95f);
    EXPECT_EQ(car->Differentials()[0]->differentialType, VOKA_Differential::DifferentialType::Open);
    EXPECT_FLOAT_EQ(car->Stability()->steerHelperStrength, 0.1f); // clamped up from 0.025
    EXPECT_FLOAT_EQ(car->Gearbox()->shiftingTime, 0.2f);          // within the range: kept
    EXPECT_FALSE(front.driftMode);

    VOKA_Settings& settings = *car->VOKASettings();
    settings.behaviorTypes[1].applyInertiaScale = true;
    settings.behaviorTypes[1].inertiaScale = {};
    VOKA_SceneManager::Instance()->SetBehavior(1);
    EXPECT_FALSE(front.driftMode); // only after the next step
    OneFrame();
    EXPECT_TRUE(front.driftMode && rear.driftMode && car->Stability()->driftAngleLimiter);
    EXPECT_FLOAT_EQ(car->Stability()->maxDriftAngle, 35);
    EXPECT_TRUE(Same(car->AeroDynamics()->inertiaTensorScale, Vec3::One()));

    // Its own preset wins over the one for all vehicles; without one for all it still counts.
    car->useCustomBehavior = true;
    car->customBehaviorIndex = 0;
    VOKA_SceneManager::Instance()->ClearBehavior();
    OneFrame();
    EXPECT_FALSE(front.driftMode);
    EXPECT_TRUE(log.faults.empty());
}

TEST_F(Controller, UnwiredTorqueChainIsTold)
{
    {
        Authoring build;
        BuildTestCar(*NewNode("Loose"))->Clutch()->outputEvent.Clear();
    }
    OneFrame();
    ASSERT_EQ(log.faults.size(), 1u);
    EXPECT_EQ(log.faults[0],
              "VOKA: Clutch→Gearbox torque link is not wired on 'Loose'. The drivetrain will deliver no torque to the "
              "wheels. Re-run the Setup Wizard or wire Clutch.outputEvent → Gearbox.ReceiveOutput.");
}

} // namespace
