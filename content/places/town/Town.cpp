#include "content/places/DrivingScene.h"
#include "content/places/Gameplay.h"
#include "content/places/SceneMeshes.h"
#include "content/places/town/Blocks.h"
#include "content/places/town/DriverRoads.h"
#include "content/places/town/Drivers.h"
#include "content/places/town/Furniture.h"
#include "content/places/town/Hills.h"
#include "content/places/town/Houses.h"
#include "content/places/town/MeetingPlaces.h"
#include "content/places/town/StreetMap.h"
#include "content/places/town/Streets.h"
#include "content/places/town/TownMap.h"
#include "content/places/town/TownMesh.h"
#include "content/places/town/TownMissions.h"
#include "content/places/town/TownTraffic.h"
#include "content/screens/GameHud.h"
#include "content/surfaces/Surfaces.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/render/HiddenThings.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"
#include "engine/render/Text3D.h"
#include "game/missions/TARV_MissionObjectivePosition.h"
#include "game/ui/TARV_Camera.h"
#include "game/ui/TARV_Camera_Enhanced.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

Ref<Model> AddMesh(Ref<Node> parent, std::string name, MeshBuilder& builder, bool castsShadows)
{
    if (builder.VertexCount() == 0) return {};
    const Ref<Model> model = NewNode(name, parent)->Add<Model>();
    model->mesh = builder.Build(std::move(name));
    model->materials = {surfaces::Ground()};
    if (model->mesh->PartCount() > 1) model->materials.push_back(surfaces::Leaves());
    model->castsShadows = castsShadows;
    return model;
}

namespace {
void HideBehindHouses(Ref<Node> town, HiddenThings& hidden)
{
    town->ChildNamed("Houses")->EachInTree<BoxCollider>(
        Which::All, [&](BoxCollider& box) { hidden.AddWall(*box.node, box.centre, box.size, 2.5f); });
    town->ChildNamed("Houses")->EachInTree<Text3D>(Which::All, [&](Text3D& sign) { hidden.Add(&sign, 85); });
    for (const char* group : {"Houses", "Streets", "Blocks", "Country"})
        town->ChildNamed(group)->EachInTree<Model>(
            Which::All, [&](Model& model) { hidden.Add(&model, model.node->name == smallThings ? smallReach : 5000); });
}

void AddViewEffects(Ref<Node> rig)
{
    rig->Add<TARV_Camera>();
    const Ref<TARV_Camera_Enhanced> effects = rig->Add<TARV_Camera_Enhanced>();
    effects->collisionThreshold = 600, effects->collisionMaxImpulse = 12000; // a kerb is no crash
}

void BuildTown(Daytime time)
{
    AddVehicleServices();
    const StreetMap map(TownPlan::District());
    const Ref<Node> town = NewNode("Town");
    town->Add<SceneMeshes>();
    BuildCountry(map, town);
    BuildStreets(map, town);
    BuildBlocks(map, town);
    BuildHouses(map, town, time);
    const Ref<HiddenThings> hidden = town->Add<HiddenThings>();
    HideBehindHouses(town, *hidden);
    BuildFurniture(map, town, time, hidden);
    BuildDriverRoads(map, town);

    AddDistantHills({}, 1100, {0.30f, 0.38f, 0.30f, 1});
    AddScreens(HudKind::Game);
    AddSky(time);

    const std::vector<Vec3> round = map.Way(map.plan.round);
    const Vec3 start = round[3];
    const float yaw = HeadingDegrees(round[1] - round[0]);
    BuildTraffic(map, time, hidden);
    AddNoSpawnZone(start);
    const auto kerbLane = [&](size_t point) { // beside the lane of the round, on a street with two for each way
        return round[point] + Euler(0, HeadingDegrees(round[point + 1] - round[point]), 0) * Vec3{3.4f, 0, 0};
    };
    AddRepairStation(kerbLane(72), town);
    // Across the street, in sight of the start: no mission passes there, and nobody waits for the lights.
    AddGarageMarker(round[25] - (kerbLane(25) - round[25]) * 2, town);
    for (const StreetMap::Block& block : map.blocks)
        if (block.use == TownPlan::Use::Yard) AddRepairStation(block.Centre(), town); // where cars come down hard
    AddGameplay(start, yaw, time);
    BuildMeetingPlaces(map, town);
    BuildMissions(map, town, hidden);
    for (const auto& line : All<TARV_MissionObjectivePosition>(Which::All)) AddNoSpawnZone(line->node->Position());
    BuildTownMap(map, town);
    AddGameHud();
    AddDrivers(map, town);
    AddCameraRig(start + Euler(0, yaw, 0) * Vec3{0, 2.5f, -7}, yaw);
    AddViewEffects(Any<VOKA_Camera>(Which::All)->node);
}
} // namespace

void BuildTownByDay() { BuildTown(Daytime::Day); }
void BuildTownAtNight() { BuildTown(Daytime::Night); }

std::vector<Vec3> TownRound()
{
    const StreetMap map(TownPlan::District());
    return map.Way(map.plan.round);
}
