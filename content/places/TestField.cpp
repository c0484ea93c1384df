// A flat field of 1.4 x 1.4 km without kerbs or obstacles: one collider, so that no seam disturbs a measurement.
#include "content/places/DrivingScene.h"
#include "content/places/SceneMeshes.h"
#include "content/places/Surfaces.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"

void BuildBareTestField()
{
    constexpr float edge = 1400, thickness = 20; // m
    AddVehicleServices();

    const Ref<Node> ground = NewNode("Test field");
    ground->Add<SceneMeshes>();
    const Ref<BoxCollider> box = ground->Add<BoxCollider>();
    box->size = {edge, thickness, edge};
    box->centre = {0, -thickness / 2, 0};
    const Ref<Model> model = ground->Add<Model>();
    model->mesh = MeshBuilder().Plane({edge, edge}, 14, 14).Build("Test field");
    model->materials = {surfaces::Field()};

    AddDistantHills({}, edge * 0.72f, {0.30f, 0.38f, 0.30f, 1});
    AddSky(Daytime::Day);
    AddSpawnPoint({0, 0, 0}, 0);
    AddCameraRig({0, 3, -8}, 0);
}

void BuildTestField()
{
    BuildBareTestField();
    AddScreens();
}
