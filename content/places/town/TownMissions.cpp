#include "content/places/town/TownMissions.h"
#include "content/missions/MissionPieces.h"
#include "content/places/town/DriverRoads.h"
#include "content/places/town/StreetMap.h"
#include "engine/core/Assets.h"
#include "engine/core/Scene.h"
#include "engine/math/Rotation.h"
#include "game/missions/TARV_MarkerManager.h"
#include "game/missions/TARV_MissionMarkerInputHandler.h"
#include "game/missions/TARV_MissionObjectiveManager.h"
#include "game/missions/TARV_MissionObjectivePositionsManager.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "game/missions/TARV_MissionObjective_Race_Finisher_MP.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/missions/TARV_MissionObjective_Trailblazer_MP.h"
#include "traffic_ai/driver/VOKA_AIWaypointsContainer.h"
#include "vehicle/core/VOKA_CarController.h"
#include <tuple>

namespace {
using Plan = TownPlan::Mission;

class WayLine { // where things stand along a drive
public:
    WayLine(const StreetMap& map, const std::vector<int>& junctions) : points(map.Way(junctions)) {}
    float Length() const { return float(points.size() - 1) * StreetMap::wayStep; }
    Vec3 At(float way, float right = 0) const
    {
        return points[Index(way)] + Euler(0, Yaw(way), 0) * Vec3{right, 0, 0};
    }
    float Yaw(float way) const
    {
        const size_t i = std::min(Index(way), points.size() - 2);
        return HeadingDegrees(points[i + 1] - points[i]);
    }

private:
    size_t Index(float way) const
    {
        if (way < 0) way += Length();
        return std::min(size_t(way / StreetMap::wayStep), points.size() - 1);
    }
    std::vector<Vec3> points;
};

void AddGates(const Plan& plan, const WayLine& line, Ref<Node> mission)
{
    for (float way = plan.spacing; way < line.Length(); way += plan.spacing)
        AddGate(line.At(way), line.Yaw(way), mission);
}

void AddCones(const Plan& plan, const WayLine& line, Ref<Node> mission, Ref<HiddenThings> hidden)
{
    float side = 1.1f; // m, left and right in turn
    for (float way = plan.start + 36; way < line.Length(); way += plan.spacing, side = -side)
        AddTrailCone(line.At(way, side), line.Yaw(way), mission, hidden);
}

// The grid stands between the finish line and the first waypoint, two and two, the player in the second row.
Ref<ATARV_Mission> AddRace(const StreetMap& map, const Plan& plan, const WayLine& line, Ref<Node> node)
{
    const Ref<TARV_MissionObjective_Race_MP> race = node->Add<TARV_MissionObjective_Race_MP>();
    race->waypointPath = AddRacePath(map, 12, node);
    race->finisher = AddFinishLine(line.At(plan.start - 10), line.Yaw(plan.start - 10), node);
    constexpr float otherLane = -3.6f, row = 9; // m
    const std::tuple<const char*, float, float> racers[] = {
        {"Sport_Coupe", row, 0}, {"Hatchback", row, otherLane}, {"Sedan", 0, otherLane}};
    for (const auto& [car, ahead, right] : racers) {
        race->aiRacerPrefabs.push_back(LoadAsset<VOKA_CarController>("AI Vehicles/Race/" + std::string(car)));
        const Ref<Node> place = NewNode("Place of the " + std::string(car), node);
        place->SetPose(line.At(plan.start + ahead, right) + Vec3{0, 0.5f, 0}, Euler(0, line.Yaw(plan.start), 0));
        race->aiSpawnPositions.push_back(place);
    }
    return race;
}

Ref<ATARV_Mission> AddMission(const StreetMap& map, const Plan& plan, const WayLine& line, Ref<Node> missions,
                              Ref<HiddenThings> hidden)
{
    const Ref<Node> node = NewNode(plan.name, missions);
    Ref<ATARV_Mission> mission;
    if (plan.kind == Plan::Kind::Gates) {
        AddGates(plan, line, node);
        mission = node->Add<TARV_MissionObjective_Checkpoint_MP>();
    } else if (plan.kind == Plan::Kind::Race) mission = AddRace(map, plan, line, node);
    else {
        AddCones(plan, line, node, hidden);
        mission = node->Add<TARV_MissionObjective_Trailblazer_MP>();
    }
    mission->timeLimited = true;
    mission->time = plan.time;
    mission->reward = plan.reward;
    mission->traffic = false; // the streets are closed
    mission->missionStartInfo = plan.text;
    return mission;
}
} // namespace

void BuildMissions(const StreetMap& map, Ref<Node> town, Ref<HiddenThings> hidden)
{
    Authoring build;
    const Ref<Node> places = NewNode("Mission places", town), signs = NewNode("Mission signs", town),
                    missions = NewNode("Missions", town);
    places->Add<TARV_MissionObjectivePositionsManager>();
    signs->Add<TARV_MarkerManager>();
    missions->Add<TARV_MissionObjectiveManager>();
    NewNode("TARV_MissionMarkerInputHandler", town)->Add<TARV_MissionMarkerInputHandler>();

    const WayLine round(map, map.plan.round);
    for (const Plan& plan : map.plan.missions) {
        const WayLine line(map, plan.way);
        const Ref<ATARV_Mission> mission = AddMission(map, plan, line, missions, hidden);
        const Ref<Node> start = NewNode(plan.name, places);
        start->SetPose(line.At(plan.start) + Vec3{0, 0.5f, 0}, Euler(0, line.Yaw(plan.start), 0));
        mission->transportToThisLocation = start->Add<TARV_MissionObjectivePosition>();
        AddMissionSign(round.At(plan.signAt, plan.signRight), {plan.name, plan.text}, mission, signs);
    }
}
