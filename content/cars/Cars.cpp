#include "content/cars/Cars.h"
#include "content/cars/CarAssembly.h"
#include "content/cars/CarData.h"
#include "content/cars/CarScene.h"
#include "engine/core/Assets.h"
#include "engine/core/Scene.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"
#include "featurelab_demo/demo/VOKA_DemoVehicles.h"
#include "featurelab_demo/demo/VOKA_PrototypeContent.h"
#include "vehicle/core/VOKA_CarController.h"

namespace {

constexpr const char* names[] = {"Sedan", "Sport_Coupe", "Offroader", "Hatchback"}; // in menu order; the third drives all wheels

void AddBox(Node& car, const char* name, Vec3 centre, Vec3 size)
{
    const Ref<Node> part = NewNode(name, &car);
    part->SetLocalPosition(centre);
    part->Add<BoxCollider>()->size = size;
    const Ref<Model> model = part->Add<Model>();
    model->mesh = MeshBuilder().RoundedBox(size, 0.15f).Build(name);
    model->materials = {Material::Create("Car Paint")};
}

CarWheels AddWheels(Node& root, const CarData& car)
{
    CarWheels wheels;
    const Ref<Mesh> mesh =
        MeshBuilder().At({}, Euler(0, 0, 90)).Cylinder(car.tyre.radius, car.tyre.width).Build("Wheel");
    const Ref<Material> rubber = Material::Create("Lit");
    rubber->Set("_BaseColor", Colour{0.2f, 0.2f, 0.2f, 1});
    for (int i = 0; i < 4; ++i) {
        const CarData::Axle& axle = i < 2 ? car.front : car.rear;
        const Ref<Node> wheel = NewNode(i == 0 ? "Wheel_FL" : i == 1 ? "Wheel_FR" : i == 2 ? "Wheel_RL" : "Wheel_RR", &root);
        wheel->SetLocalPosition({axle.trackWidth * (i % 2 ? 0.5f : -0.5f), car.RestHeight(), axle.z});
        const Ref<Model> model = wheel->Add<Model>();
        model->mesh = mesh;
        model->materials = {rubber};
        wheels.models[i] = wheel;
    }
    return wheels;
}

void BuildCar(Node& root)
{
    const CarData car = CarData::Of(root.name);
    AddBox(root, "Body", {0, 0.17f, 0}, {1.8f, 0.55f, 4.4f});
    AddBox(root, "Cabin", {0, 0.68f, -0.25f}, {1.5f, 0.5f, 2.2f});
    AssembleCar(root, car, AddWheels(root, car));
    root.SetLayerInTree(LayerNamed("VOKA_Vehicle"));
}

template<class Registry> void FillWithCars(Registry& registry)
{
    for (const char* name : names) registry.vehicles.push_back(LoadAsset<VOKA_CarController>(name));
}

} // namespace

void OfferCars()
{
    for (const char* name : names) OfferTemplate(name, BuildCar);
    OfferAsset<VOKA_DemoVehicles>("VOKA_DemoVehicles", FillWithCars);
    OfferAsset<VOKA_PrototypeContent>("VOKA_PrototypeContent", FillWithCars);
    OfferScene("Scenes/Cars", BuildCarScene);
}
