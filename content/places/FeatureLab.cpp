// "Feature lab": the test field with the lab's panel open, all cars to choose from and a trailer.
#include "content/places/DrivingScene.h"
#include "content/places/Places.h"
#include "engine/core/Assets.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScreenPart.h"
#include "featurelab_demo/demo/PlayerStart.h"
#include "featurelab_demo/demo/VOKA_DemoVehicles.h"
#include "featurelab_demo/lab/BesideLabPanel.h"
#include "featurelab_demo/lab/VOKA_FeatureLabUI.h"
#include "featurelab_demo/lab/VOKA_FeatureLabVehicleSelector.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/replay/VOKA_UI_ReplayPanel.h"

static Ref<VOKA_FeatureLab> AddFeatureLab()
{
    const Ref<Canvas> canvas = NewCanvas("Feature lab");
    canvas->order = 50; // over the dashboard
    canvas->referenceSize = {1920, 1080}; // wide enough for panel and bar
    AddScreenPart(canvas->node, ScreenRole::Readout);
    const Ref<VOKA_FeatureLab> lab = canvas->node->Add<VOKA_FeatureLab>();
    const Ref<VOKA_FeatureLabUI> ui = canvas->node->Add<VOKA_FeatureLabUI>();
    const Ref<VOKA_UI_ReplayPanel> replay = Any<VOKA_UI_ReplayPanel>(Which::All);
    for (const Ref<Node>& layout : {replay->desktopRoot, replay->mobileRoot})
        layout->ChildNamed("Bar")->Add<BesideLabPanel>()->lab = ui;
    return lab;
}

// Vehicles stand with their origin half a metre above the road.
static Ref<Node> AddAnchor(std::string name, Vec3 onTheRoad, Quat rotation)
{
    const Ref<Node> anchor = NewNode(std::move(name));
    anchor->SetPose(onTheRoad + Vec3{0, 0.5f, 0}, rotation);
    return anchor;
}

void BuildFeatureLab()
{
    BuildTestField();
    const Ref<Node> start = NodeNamed("VOKA_SpawnPoint");
    DestroyNow(start->Get<PlayerStart>()); // the bar brings the car
    for (const char* covered : {"Keys", "Status"}) // panel and bar stand there, and tell the same
        if (const Ref<Node> screen = NodeNamed(covered)) screen->SetActive(false);
    const Ref<VOKA_FeatureLab> lab = AddFeatureLab();
    lab->spawnAnchor = AddAnchor("Respawn", start->Position(), start->Rotation());

    const Vec3 trailer{-12, 0, 10};
    Instantiate(LoadAsset<Node>("Trailer"), trailer + Vec3{0, 0.5f, 0}, {});
    lab->trailerAnchor = AddAnchor("Trailer place", trailer + Vec3{0, 0, 7}, {}); // then reverse

    const Ref<VOKA_FeatureLabVehicleSelector> bar = NewNode("Vehicles")->Add<VOKA_FeatureLabVehicleSelector>();
    bar->vehicleTemplates = VOKA_DemoVehicles::Instance()->vehicles;
    bar->vehicleTemplates.push_back(LoadAsset<VOKA_CarController>("Hatchback_Recorder"));
    for (const Ref<VOKA_CarController>& vehicle : bar->vehicleTemplates) {
        std::string name = vehicle->node->name;
        std::ranges::replace(name, '_', ' ');
        bar->displayNames.push_back(name);
    }
    bar->spawnPoint = start;
    AddParkedVehicle("Hatchback", {5, 0, 45}, 70); // half of the lab is about damage
}
