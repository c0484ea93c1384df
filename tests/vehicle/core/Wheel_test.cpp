// The wheel module: what it makes of the requests of a step, and what the tyre does on its ground.
#include "engine/audio/Source.h"
#include "tests/vehicle/core/ModuleBench.h"
#include "vehicle/effects/VOKA_WheelSlipParticles.h"
#include <gtest/gtest.h>

namespace {

TEST(WheelModule, InnerWheelSteersFurther)
{
    ModuleBench bench;
    struct {
        float angle, left, right;
    } const cases[] = {{20, 18.20f, 22.18f}, {-20, -22.18f, -18.20f}, {0, 0, 0}};
    for (const auto& c : cases) {
        bench.front->leftWheelCollider->ApplySteering(c.angle);
        bench.front->rightWheelCollider->ApplySteering(c.angle);
        EXPECT_NEAR(bench.front->leftWheelCollider->WheelCollider()->steerAngle, c.left, 0.01f);
        EXPECT_NEAR(bench.front->rightWheelCollider->WheelCollider()->steerAngle, c.right, 0.01f);
    }
}

TEST(WheelModule, TakesPlaceAndSizeFromItsModel)
{
    ModuleBench bench;
    bench.Wake();
    VOKA_WheelCollider& wheel = *bench.front->leftWheelCollider;
    const float radius = wheel.WheelCollider()->radius;
    wheel.wheelModel->SetPosition({-1, 0.2f, 2});
    wheel.wheelModel->SetLocalScale(Vec3::One() * 1.5f);
    wheel.SetSuspension(40000, 3000, 0.3f);
    wheel.AlignWheel();
    EXPECT_LT(Distance(wheel.node->Position(), {-1, 0.35f, 2}), 0.01f) << "half the travel above it";
    EXPECT_NEAR(wheel.WheelCollider()->radius, 1.5f * radius, 0.01f);
}

TEST(WheelModule, TakesTheEngineBrakeAsAShareToo)
{
    ModuleBench bench;
    bench.car->node->SetActive(true);
    VOKA_WheelCollider& wheel = *bench.rear->leftWheelCollider;
    wheel.SetNegativeFeedbackIntensity(0.2f);
    EXPECT_EQ(wheel.engineBrakeTorqueNm, 100);
    wheel.AddNegativeFeedback(3); // as much as there is
    EXPECT_EQ(wheel.engineBrakeTorqueNm, 600);
    EXPECT_EQ(wheel.NegativeFeedbackIntensity(), 1);
}

TEST(WheelModule, TurnsRequestsIntoTorques)
{
    ModuleBench bench;
    bench.car->node->SetActive(true);
    VOKA_WheelCollider& wheel = *bench.rear->leftWheelCollider;
    PhysicsWheel& physics = *wheel.WheelCollider();
    bench.gearbox->gearInput = 0;

    struct {
        const char* what;
        float rpm, motor, engineBrake, cutTCS, slip;
        bool running;
        float expected;
    } const cases[] = {
        {"drives", 100, 400, 0, 0, 0, true, 400},
        {"engine brake opposes rolling", 100, 0, 50, 0, 0, true, -50},
        {"also backwards", -100, 0, 50, 0, 0, true, 50},
        {"but not at rest", 0, 0, 50, 0, 0, true, 0},
        {"traction control cuts by slip", 100, 400, 0, 0.5f, 0.8f, true, 240},
        {"not against the way of travel", -100, 400, 0, 0.5f, 0.8f, true, 400},
        {"a dead engine does not drive", 100, 400, 0, 0, 0, false, 0},
        {"but it may hold back", -100, 400, 0, 0, 0, false, 400},
    };
    for (const auto& c : cases) {
        ModuleBench::TurnWheel(wheel, c.rpm);
        wheel.replaySlipOverride = true;
        wheel.replayForwardSlip = wheel._filteredForwardSlip = c.slip;
        bench.car->engineRunning = c.running;
        wheel.AddMotorTorque(c.motor);
        wheel.AddEngineBrakeTorque(c.engineBrake);
        wheel.CutTractionTCS(c.cutTCS);
        wheel.PhysicsStep();
        EXPECT_NEAR(physics.motorTorque, c.expected, 0.01f) << c.what;
        EXPECT_EQ(wheel.motorTorque + wheel.engineBrakeTorqueNm + wheel.cutTractionTCS, 0) << "requests last one step";
    }

    wheel.AddBrakeTorque(4.9f);
    wheel.PhysicsStep();
    EXPECT_EQ(physics.brakeTorque, 0);
    wheel.AddBrakeTorque(1000);
    wheel.CutBrakeABS(0.25f);
    wheel.PhysicsStep();
    EXPECT_NEAR(physics.brakeTorque, 750, 0.01f);

    physics.SetEnabled(false); // lost
    wheel.AddMotorTorque(100);
    wheel.AddBrakeTorque(100);
    wheel.ApplySteering(10);
    EXPECT_EQ(wheel.motorTorque + wheel.brakeTorque + physics.steerAngle, 0);
}

TEST(WheelModule, GripFollowsGroundHandbrakeAndFlatTyre)
{
    ModuleBench bench;
    bench.car->node->SetActive(true);
    VOKA_WheelCollider& wheel = *bench.rear->leftWheelCollider;
    PhysicsWheel& physics = *wheel.WheelCollider();

    wheel.PhysicsStep();
    EXPECT_FLOAT_EQ(physics.sidewaysFriction.stiffness, 1.2f);
    wheel.AddHandbrakeTorque(1000);
    wheel.AddHandbrakeTorque(1000);
    wheel.PhysicsStep();
    EXPECT_FLOAT_EQ(physics.sidewaysFriction.stiffness, 1.2f * 0.6f);
    EXPECT_FLOAT_EQ(physics.forwardFriction.stiffness, 1.2f);

    wheel.Deflate();
    wheel.PhysicsStep();
    EXPECT_FLOAT_EQ(physics.forwardFriction.stiffness, 0.3f);
    EXPECT_FLOAT_EQ(physics.radius, 0.34f * 0.8f);
    wheel.Inflate();
    EXPECT_FLOAT_EQ(physics.radius, 0.34f);

    // A new shape of the curve keeps the grip: without an entry for the ground nothing else would bring it back.
    wheel.PhysicsStep();
    wheel.SetFrictionCurvesForward(0.3f, 1.1f, 0.7f, 0.6f);
    EXPECT_FLOAT_EQ(physics.forwardFriction.stiffness, 1.2f);
    EXPECT_FLOAT_EQ(physics.forwardFriction.extremumValue, 1.1f);

    // The hook sees the curve of the ground each time, not its own result of the step before.
    wheel.frictionModifier = [](VOKA_WheelCollider&, FrictionCurve& forward, FrictionCurve&) {
        forward.stiffness *= 0.5f;
    };
    wheel.PhysicsStep();
    wheel.PhysicsStep();
    EXPECT_FLOAT_EQ(physics.forwardFriction.stiffness, 0.6f);
}

TEST(WheelModule, ReadingsAreFiltered)
{
    ModuleBench bench;
    VOKA_WheelCollider& wheel = *bench.rear->leftWheelCollider;
    wheel.replaySlipOverride = true;
    wheel.replayForwardSlip = 1;
    EXPECT_NEAR(wheel.ForwardSlip(), 0.15f, 1e-5f);
    EXPECT_NEAR(wheel.ForwardSlip(), 0.15f, 1e-5f) << "once a step";
    Clock::physicsTime += 0.02;
    EXPECT_NEAR(wheel.ForwardSlip(), 0.2775f, 1e-5f);
    wheel.replaySlipOverride = false;
    Clock::physicsTime += 0.02;
    EXPECT_NEAR(wheel.ForwardSlip(), 0.2775f * 0.85f, 1e-5f) << "fades in the air";
}

TEST(WheelModule, SlipIsFilteredAlikeAtAllFrameRates)
{
    for (const float frameTime : {1 / 25.f, 1 / 50.f, 1 / 100.f}) {
        StartTestGame(frameTime);
        BuildTestPlane();
        const Ref<VOKA_CarController> car = NewTestCar();
        for (const double end = Clock::time + 1; Clock::time < end;) OneFrame();
        const Ref<VOKA_WheelCollider> wheel = car->AllWheelColliders()[0];
        wheel->replaySlipOverride = true;
        wheel->replaySidewaysSlip = 1;
        for (const double end = Clock::time + 0.2 - 1e-6; Clock::time < end;) {
            OneFrame();
            wheel->SidewaysSlip(); // as cameras and the steering ask in each frame
        }
        EXPECT_NEAR(wheel->SidewaysSlip(), 1 - std::pow(0.85f, 10.f), 0.001f) << frameTime;
    }
}

TEST(WheelModule, FindsItsGround)
{
    StartTestGame();
    const Ref<SurfaceMaterial> grass = NewAsset<SurfaceMaterial>("Grass");
    const Ref<VOKA_CarController> car = NewTestCar();
    const Ref<VOKA_GroundMaterials> grounds = car->Engine()->VOKAGroundMaterials();
    grounds->frictions.resize(2);
    grounds->frictions[1].groundMaterial = grass;
    grounds->frictions[1].sidewaysStiffness = 0.5f;
    grounds->frictions[1].groundParticles = NewNode("Blades");
    for (int i = 0; i < 2; i++) grounds->CheckWheelPrefabsForMissingScript();
    EXPECT_EQ(grounds->frictions[1].groundParticles->AllInTree<VOKA_WheelSlipParticles>().size(), 1u);
    BuildTestPlane()->Get<BoxCollider>()->material = grass;
    for (int i = 0; i < 50; i++) OneFrame();

    for (const Ref<VOKA_WheelCollider>& wheel : car->AllWheelColliders()) {
        EXPECT_TRUE(wheel->isGrounded);
        EXPECT_EQ(wheel->groundIndex, 1);
        EXPECT_FLOAT_EQ(wheel->WheelCollider()->sidewaysFriction.stiffness, 0.5f);
    }
    car->AllWheelColliders()[0]->groundIndexOverride = 7;
    OneFrame();
    EXPECT_EQ(car->AllWheelColliders()[0]->groundIndex, 1) << "kept inside the table";
}

TEST(WheelModule, ComesOffAndBack)
{
    StartTestGame();
    BuildTestPlane();
    const Ref<VOKA_CarController> car = NewTestCar();
    for (int i = 0; i < 50; i++) OneFrame();
    const Ref<VOKA_WheelCollider> wheel = car->AllWheelColliders()[0];
    wheel->Deflate();
    wheel->skidAudioSource->SetVolume(0.5f);
    wheel->isSkidding = true;
    wheel->DetachWheel();
    OneFrame();
    EXPECT_EQ(wheel->skidAudioSource->Volume(), 0) << "it squeals no more";
    EXPECT_FALSE(wheel->isSkidding);
    EXPECT_EQ(wheel->PruneDetachedDebris(), 1);
    EXPECT_TRUE(wheel->detachedDebris[0]->Get<Body>());
    EXPECT_FALSE(wheel->wheelModel->OwnActive());
    wheel->DetachWheel(); // gone already
    EXPECT_EQ(wheel->PruneDetachedDebris(), 1);

    wheel->OnRepair();
    EXPECT_TRUE(wheel->WheelCollider()->IsEnabled());
    EXPECT_FALSE(wheel->deflated);
    Destroy(wheel->detachedDebris[0]);
    OneFrame();
    EXPECT_EQ(wheel->PruneDetachedDebris(), 0);
}

} // namespace
