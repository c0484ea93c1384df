// "Feature lab": the test field with the lab's panel open, all cars to choose from and a trailer.
#include "content/places/FeatureLab.h"
#include "content/places/Places.h"
#include "engine/core/Assets.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Canvas.h"
#include "featurelab_demo/demo/PlayerStart.h"
#include "featurelab_demo/demo/VOKA_DemoVehicles.h"
#include "featurelab_demo/lab/VOKA_FeatureLabUI.h"
#include "featurelab_demo/lab/VOKA_FeatureLabVehicleSelector.h"
#include "game/missions/TARV_SpawnPoint.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/input_camera_hud/input/VOKA_InputManager.h"

static Ref<VOKA_FeatureLab> AddFeatureLab(Vec2 screen)
{
    const Ref<Canvas> canvas = NewCanvas("Feature lab");
    canvas->order = 50; // over the dashboard
    canvas->referenceSize = screen;
    const Ref<VOKA_FeatureLab> lab = canvas->node->Add<VOKA_FeatureLab>();
    canvas->node->Add<VOKA_FeatureLabUI>();
    return lab;
}

// Vehicles stand with their origin half a metre above the road.
static Ref<Node> AddAnchor(std::string name, Vec3 onTheRoad, Quat rotation)
{
    const Ref<Node> anchor = NewNode(std::move(name));
    anchor->SetPose(onTheRoad + Vec3{0, 0.5f, 0}, rotation);
    return anchor;
}

void FeatureLabKey::Enabled() { VOKA_InputManager::OnFeatureLab.Add<&FeatureLabKey::Open>(this); }
void FeatureLabKey::Disabled() { VOKA_InputManager::OnFeatureLab.Remove<&FeatureLabKey::Open>(this); }

void FeatureLabKey::Open()
{
    if (VOKA_FeatureLab::Instance()) return; // its panel knows the key itself
    const Ref<VOKA_FeatureLab> lab = AddFeatureLab({1440, 810}); // its letters are small
    lab->node->Get<VOKA_FeatureLabUI>()->showFeaturesButton = false; // the score stands there
    if (const Ref<TARV_SpawnPoint> start = Any<TARV_SpawnPoint>()) lab->spawnAnchor = start->node;
    else if (const Ref<Node> place = NodeNamed("VOKA_SpawnPoint"))
        lab->spawnAnchor = AddAnchor("Respawn", place->Position(), place->Rotation());
}

// Something to run into: half of the lab is about damage.
static void AddParkedCar(Vec3 onTheRoad, float yaw)
{
    VOKA_CarController::SetPendingNeverAutoRegister(true); // nobody drives it
    Instantiate(LoadAsset<VOKA_CarController>("Hatchback"), onTheRoad + Vec3{0, 0.5f, 0}, Euler(0, yaw, 0))->canControl =
        false;
}

void BuildFeatureLab()
{
    BuildTestField();
    const Ref<Node> start = NodeNamed("VOKA_SpawnPoint");
    DestroyNow(start->Get<PlayerStart>()); // the bar brings the car
    for (const char* covered : {"Keys", "Status"}) // panel and bar stand there, and tell the same
        if (const Ref<Node> screen = NodeNamed(covered)) screen->SetActive(false);
    const Ref<VOKA_FeatureLab> lab = AddFeatureLab({1920, 1080}); // wide enough for panel and bar
    lab->spawnAnchor = AddAnchor("Respawn", start->Position(), start->Rotation());

    const Vec3 trailer{-12, 0, 10};
    Instantiate(LoadAsset<Node>("Trailer"), trailer + Vec3{0, 0.5f, 0}, {});
    lab->trailerAnchor = AddAnchor("Trailer place", trailer + Vec3{0, 0, 7}, {}); // then reverse

    const Ref<VOKA_FeatureLabVehicleSelector> bar = NewNode("Vehicles")->Add<VOKA_FeatureLabVehicleSelector>();
    bar->vehicleTemplates = VOKA_DemoVehicles::Instance()->vehicles;
    for (const Ref<VOKA_CarController>& vehicle : bar->vehicleTemplates) {
        std::string name = vehicle->node->name;
        std::ranges::replace(name, '_', ' ');
        bar->displayNames.push_back(name);
    }
    bar->spawnPoint = start;
    AddParkedCar({5, 0, 45}, 70);
}
