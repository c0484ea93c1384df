#include "content/screens/Showroom.h"
#include "content/screens/Minimap.h"
#include "engine/audio/Listener.h"
#include "engine/render/Camera.h"
#include "engine/render/PostEffects.h"
#include "featurelab_demo/demo/KeyHelp.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/customization/VOKA_CustomizationDemo.h"
#include "vehicle/customization/VOKA_CustomizationTrigger.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"
#include "vehicle/input_camera_hud/camera/VOKA_ShowroomCamera.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ModernDashboard.h"

void Showroom::Started()
{
    VOKA_CustomizationDemo& demo = *node->Get<VOKA_CustomizationDemo>();
    demo.playerCamera = Any<VOKA_Camera>();
    if (const Ref<VOKA_CustomizationTrigger> zone = Any<VOKA_CustomizationTrigger>())
        demo.location = zone->node->ChildNamed("Place");
}

void Showroom::Enter()
{
    const Ref<VOKA_CarController> car = PlayerVehicle();
    if (!car) return;
    if (const Ref<KeyHelp> help = Any<KeyHelp>()) help->node->SetActive(false); // it lies over the page
    node->Get<VOKA_UI_ModernDashboard>()->CloseSettings();
    VOKA_CustomizationDemo& demo = *node->Get<VOKA_CustomizationDemo>();
    const Ref<Node> usual = demo.location, here = NewNode("Here");
    here->SetPose(car->node->Position(), car->node->Rotation());
    demo.location = here;
    demo.EnableCustomization(car);
    demo.location = usual;
    Destroy(here);
}

void Showroom::Leave()
{
    if (const Ref<VOKA_Customizer> customizer = Customizer()) customizer->Save();
    node->Get<VOKA_CustomizationDemo>()->DisableCustomization();
}

Ref<Showroom> AddShowroom(VOKA_UI_ModernDashboard& dashboard)
{
    const Ref<Node> eye = NewNode("Showroom camera");
    const Ref<Camera> camera = eye->Add<Camera>();
    camera->nearPlane = 0.15f;
    camera->farPlane = 2500;
    camera->fieldOfView = 42;
    camera->antiAliasing = AntiAliasing::Fxaa;
    camera->layers = ~MapLayers();
    eye->Add<PostEffects>();
    eye->Add<Listener>();
    const Ref<VOKA_ShowroomCamera> view = eye->Add<VOKA_ShowroomCamera>();
    view->distance = 8;
    view->orbitX = 150; // it begins at the car's left front
    view->orbitY = 14;
    view->orbitSpeed = 8;
    view->smooth = false; // it is there at once
    eye->SetActive(false);

    const Ref<VOKA_CustomizationDemo> demo = dashboard.node->Add<VOKA_CustomizationDemo>();
    demo->showroomCamera = view;
    demo->modificationCanvas = dashboard.customization;
    return dashboard.node->Add<Showroom>();
}
