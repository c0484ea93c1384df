#include "content/places/DrivingScene.h"
#include "content/places/Surfaces.h"
#include "content/places/town/Blocks.h"
#include "content/places/town/Hills.h"
#include "content/places/town/Houses.h"
#include "content/places/town/StreetMap.h"
#include "content/places/town/Streets.h"
#include "content/places/town/TownMesh.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"

void AddMesh(Ref<Node> parent, std::string name, MeshBuilder& builder, bool castsShadows)
{
    if (builder.VertexCount() == 0) return;
    const Ref<Model> model = NewNode(name, parent)->Add<Model>();
    model->mesh = builder.Build(std::move(name));
    model->materials = {surfaces::Ground()};
    model->castsShadows = castsShadows;
}

namespace {
void BuildTown(Daytime time)
{
    AddVehicleServices();
    const StreetMap map(TownPlan::District());
    const Ref<Node> town = NewNode("Town");
    BuildCountry(map, town);
    BuildStreets(map, town);
    BuildBlocks(map, town);
    BuildHouses(map, town, time);

    AddDistantHills({}, 1100, {0.30f, 0.38f, 0.30f, 1});
    AddSky(time);

    AddSpawnPoint({-72, 0, -140}, 0);
    AddCameraRig({-72, 3, -150}, 0);
}
} // namespace

void BuildTownByDay() { BuildTown(Daytime::Day); }
void BuildTownAtNight() { BuildTown(Daytime::Night); }
