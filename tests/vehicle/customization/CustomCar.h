#pragma once
// A car with a customizer and all managers that tests need.
#include "engine/core/Preferences.h"
#include "engine/render/Decal.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/customization/VOKA_ChangableWheels.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_CustomizationManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Decal.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_DecalManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Paint.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_PaintManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Spoiler.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_UpgradeManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_WheelManager.h"
#include <gtest/gtest.h>

inline constexpr const char* key = "Test car";
inline constexpr Colour orange{1, 0.5f, 0, 1.5f}, stock{0.2f, 0.3f, 0.4f, 1}, stockRim{0.1f, 0, 0, 1};

inline void OfferTestWheels()
{
    OfferTemplate("Big wheel", [](Node& root) {
        root.Add<Model>()->mesh = MeshBuilder().At({}, Euler(0, 0, 90)).Cylinder(0.4f, 0.2f).Build("Big wheel");
    });
    OfferTemplate("Hidden wheel", [](Node& root) { root.SetActive(false); });
    OfferAsset<VOKA_ChangableWheels>("VOKA_ChangableWheels", [](VOKA_ChangableWheels& list) {
        list.wheels = {{LoadAsset<Node>("Big wheel")}, {LoadAsset<Node>("Hidden wheel")}, {}};
    });
}

// A car whose body carries the shared paint, with all managers.
class CustomCar : public testing::Test {
public:
    CustomCar()
    {
        OfferTestWheels();
        StartTestGame();
        Preferences::DeleteAll();
        BuildTestPlane();
        paint->Set("_BaseColor", stock);
        paint->Set("_RimColor", stockRim);
    }
    ~CustomCar() override { Preferences::DeleteAll(); }

    Ref<VOKA_Customizer> NewCar(Vec3 at = {0, 0.47f, 0}, const TestCarPlan& plan = {})
    {
        Authoring build;
        const Ref<Node> root = NewNode("Test car");
        root->SetPosition(at);
        return BuildCustomCar(root, plan);
    }
    Ref<VOKA_Customizer> BuildCustomCar(Ref<Node> root, const TestCarPlan& plan = {}) const
    {
        BuildTestCar(*root, plan);
        const Ref<VOKA_Stability> aids = root->InTree<VOKA_Stability>(Which::All);
        aids->steerHelperStrength = aids->tractionHelperStrength = 0.1f; // the presets allow no less
        root->ChildNamed("Lower body")->Get<Model>()->materials = {paint};
        const Ref<Node> holder = NewNode("VOKA_Customizer", root);
        const Ref<VOKA_Customizer> customizer = holder->Add<VOKA_Customizer>();
        customizer->saveFileName = key;
        NewNode("Paints", holder)->Add<VOKA_VehicleUpgrade_PaintManager>()->paints.front()->paintMaterial = paint;
        NewNode("Wheels", holder)->Add<VOKA_VehicleUpgrade_WheelManager>();
        NewNode("Upgrades", holder)->Add<VOKA_VehicleUpgrade_UpgradeManager>();
        NewNode("Tuning", holder)->Add<VOKA_VehicleUpgrade_CustomizationManager>();

        const auto spoilers = NewNode("Spoilers", holder)->Add<VOKA_VehicleUpgrade_SpoilerManager>();
        for (const char* name : {"Lip", "Wing"}) {
            const Ref<Node> node = NewNode(name, spoilers->node);
            const Ref<Model> model = node->Add<Model>();
            model->mesh = MeshBuilder().Box({1, 0.1f, 0.1f}).Build(name);
            model->materials = {paint};
            node->Add<VOKA_VehicleUpgrade_Spoiler>()->index = 0;
        }
        spoilers->GetAllSpoilers();

        const auto decals = NewNode("Decals", holder)->Add<VOKA_VehicleUpgrade_DecalManager>();
        for (Ref<VOKA_VehicleUpgrade_Decal>* place :
             {&decals->decalFront, &decals->decalBack, &decals->decalLeft, &decals->decalRight}) {
            const Ref<Node> node = NewNode("Decal", decals->node);
            node->Add<Decal>();
            *place = node->Add<VOKA_VehicleUpgrade_Decal>();
        }
        decals->decals = {star, bolt, star};
        decals->decal_Null = Material::Create("Decal");
        return customizer;
    }
    static void Frames(int count)
    {
        for (int i = 0; i < count; ++i) OneFrame();
    }

    const Ref<Material> paint = Material::Create("Car Paint"), star = Material::Create("Decal"),
                        bolt = Material::Create("Decal");
    TestLog log;
};
