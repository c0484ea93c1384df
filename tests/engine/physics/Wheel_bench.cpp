// One physics step with some bare cars that drive in circles on a plane, against Bullet's own ray-cast vehicle.
#include "tests/engine/physics/TestCar.h"
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

static void BareCar(benchmark::State& state)
{
    StartPhysicsTest();
    AddRoad();
    std::vector<TestCar> cars;
    for (int i = 0; i < state.range(0); ++i) {
        TestCar car = TestCar::Build({float(i % 10) * 40, TestCar::height, float(i / 10) * 40});
        car.wheels[0]->SetSubsteps(5, 9, 9);
        car.Drive(150, 0, 8);
        cars.push_back(car);
    }
    RunSeconds(2);
    for (auto _ : state) OneFrame();
    state.counters["car"] = benchmark::Counter(double(state.iterations() * state.range(0)),
                                               benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(BareCar)->Arg(1)->Arg(10)->Arg(50)->Unit(benchmark::kMicrosecond);

static void RaycastVehicle(benchmark::State& state)
{
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
    world.setGravity({0, -9.81, 0});
    world.setForceUpdateAllAabbs(false);
    btBoxShape ground({1000, 5, 1000});
    btRigidBody road(btRigidBody::btRigidBodyConstructionInfo(0, nullptr, &ground));
    road.setWorldTransform(btTransform(btQuaternion::getIdentity(), {0, -5, 0}));
    world.addRigidBody(&road);

    btBoxShape box({0.9, 0.5, 2.1});
    btCompoundShape hull;
    hull.addChildShape(btTransform(btQuaternion::getIdentity(), {0, 0.25, 0}), &box);
    struct Car {
        std::unique_ptr<btRigidBody> body;
        std::unique_ptr<btDefaultVehicleRaycaster> rays;
        std::unique_ptr<btRaycastVehicle> vehicle;
    };
    std::vector<Car> cars;
    btRaycastVehicle::btVehicleTuning tuning;
    tuning.m_suspensionStiffness = 35;
    tuning.m_suspensionDamping = 2.5;
    for (int i = 0; i < state.range(0); ++i) {
        Car car;
        car.body = std::make_unique<btRigidBody>(
            btRigidBody::btRigidBodyConstructionInfo(1400, nullptr, &hull, {2170, 2440, 500}));
        car.body->setWorldTransform(btTransform(btQuaternion::getIdentity(), btVector3(i % 10 * 40, 0.5, i / 10 * 40)));
        car.body->setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(car.body.get());
        car.rays = std::make_unique<btDefaultVehicleRaycaster>(&world);
        car.vehicle = std::make_unique<btRaycastVehicle>(tuning, car.body.get(), car.rays.get());
        car.vehicle->setCoordinateSystem(0, 1, 2);
        for (int w = 0; w < 4; ++w)
            car.vehicle->addWheel({w % 2 ? 0.75 : -0.75, 0, w < 2 ? 1.275 : -1.275}, {0, -1, 0}, {-1, 0, 0}, 0.2, 0.34,
                                  tuning, w < 2);
        for (int w = 0; w < 4; ++w) {
            if (w < 2) car.vehicle->setSteeringValue(-0.14, w);
            else car.vehicle->applyEngineForce(440, w);
        }
        world.addAction(car.vehicle.get());
        cars.push_back(std::move(car));
    }
    for (int i = 0; i < 100; ++i) world.stepSimulation(0.02, 0);
    for (auto _ : state) world.stepSimulation(0.02, 0);
    state.counters["car"] = benchmark::Counter(double(state.iterations() * state.range(0)),
                                               benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    for (Car& car : cars) world.removeAction(car.vehicle.get());
}
BENCHMARK(RaycastVehicle)->Arg(1)->Arg(10)->Arg(50)->Unit(benchmark::kMicrosecond);
