#include "content/cars/Cars.h"
#include "content/cars/CarAssembly.h"
#include "content/cars/CarBody.h"
#include "content/cars/CarData.h"
#include "content/cars/CarScene.h"
#include "content/cars/PlainCar.h"
#include "content/cars/Trailer.h"
#include "engine/core/Assets.h"
#include "engine/core/Scene.h"
#include "engine/render/Model.h"
#include "featurelab_demo/demo/VOKA_DemoVehicles.h"
#include "featurelab_demo/demo/VOKA_PrototypeContent.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_TrailerAttacher.h"

namespace {

constexpr const char* names[] = {"Sedan", "Sport_Coupe", "Offroader",
                                 "Hatchback"}; // in menu order; the third drives all wheels

// One coarse mesh throws the shadow in place of all the panels.
void AddShadow(Node& root)
{
    root.EachInTree<Model>(Which::All, [](Model& part) { part.castsShadows = false; });
    const Ref<Model> shadow = NewNode("Shadow", &root)->Add<Model>();
    shadow->mesh = BuildPlainCar(root.name, {}, PlainCar::Near);
    shadow->mesh->readable = false;
    shadow->onlyShadow = true;
    shadow->node->SetLocalScale({0.98f, 0.98f, 0.98f}); // inside the panels, or it would darken them
}

void BuildCar(Node& root)
{
    const CarData car = CarData::Of(root.name);
    AssembleCar(root, car, BuildCarBody(root, car));
    AddShadow(root);
    root.SetLayerInTree(LayerNamed("VOKA_Vehicle"));
    root.InTree<VOKA_TrailerAttacher>(Which::All)->node->layer = layerIgnoreRaycast;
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
    OfferTrailer();
    OfferScene("Scenes/Cars", BuildCarScene);
}
