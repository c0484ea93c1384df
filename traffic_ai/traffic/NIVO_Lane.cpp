#include "traffic_ai/traffic/NIVO_Lane.h"
#include "engine/core/Node.h"
#include "engine/core/NumberText.h"
#include "engine/math/Rotation.h"
#include "traffic_ai/traffic/NIVO_Settings.h"

void NIVO_Lane::UpdateLane()
{
    laneIndex = node->SiblingIndex();
    node->name = "Lane_" + std::to_string(laneIndex);
    waypoints = node->AllInTree<NIVO_Waypoint>(Which::All);

    const int count = int(waypoints.size());
    for (int i = 0; i < count; ++i) {
        NIVO_Waypoint& w = *waypoints[i];
        w.waypointPosition = w.node->Position();
        w.index = w.node->SiblingIndex();
        if (w.index == 0) w.firstWaypoint = true, w.lastWaypoint = false;
        else if (count > 1) w.firstWaypoint = false, w.lastWaypoint = w.index == count - 1;

        if (w.nextWaypoint && w.firstWaypoint) w.node->LookAt(w.nextWaypoint->node->Position());
        if (w.previousWaypoint) { // along the lane, away from it
            w.node->LookAt(w.previousWaypoint->node->Position());
            w.node->Turn({0, 180, 0});
        }
        w.ignoreGizmos = hideMiddleWaypointsGizmos && i != 0 && i != count - 1;
        w.node->name = "Waypoint" + std::to_string(i);
        w.UpdateWaypoint();
    }
}

void NIVO_Waypoint::Validate()
{
    if (const Ref<NIVO_Lane> lane = node->InParents<NIVO_Lane>()) lane->UpdateLane();
}

void NIVO_Waypoint::UpdateWaypoint()
{
    connectedLane = node->InParents<NIVO_Lane>();
    const auto measure = [&](Ref<NIVO_Waypoint> to, float& distance, float& angle, float& speed) {
        const Vec3 way = to ? to->node->Position() - node->Position() : Vec3{};
        distance = Length(way);
        angle = Angle(node->Forward(), way);
        speed = targetSpeed * (1 - Clamp01(angle / 180));
    };
    measure(nextWaypoint, distanceToNextWaypoint, angleToNextWaypoint, desiredSpeedForNextWaypoint);
    measure(interConnectionWaypoint, distanceToInterConnectionWaypoint, angleToInterConnectionWaypoint,
            desiredSpeedForInterConnectionWaypoint);
}

void NIVO_Waypoint::DrawForAuthors(AuthorDrawing& drawing)
{
    const Ref<NIVO_Settings> looks = NIVO_Settings::Instance();
    if (!looks) return;
    const Vec3 place = node->Position();
    if (nextWaypoint) drawing.Line(place, nextWaypoint->node->Position(), looks->unselectedLaneColor);
    if (interConnectionWaypoint) drawing.Line(place, interConnectionWaypoint->node->Position(), looks->arrowColor);
    if (ignoreGizmos) return;
    drawing.WireSphere(place, radius,
                       firstWaypoint  ? looks->firstWaypointColor
                       : lastWaypoint ? looks->lastWaypointColor
                                      : looks->unselectedWaypointColor);
    if (Distance(place, drawing.Eye()) < looks->textDistance)
        drawing.Words(place + Vec3::Up() * radius, Format("{0}: {1:F0} km/h", index, targetSpeed), looks->textColor);
}
