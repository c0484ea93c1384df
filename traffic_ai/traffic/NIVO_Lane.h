#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"
#include "engine/render/AuthorDrawing.h"
#include <vector>

class NIVO_Lane;

// A point of a lane. It leads to the next one and perhaps to a point of another lane, where cars turn off.
class NIVO_Waypoint : public Component, public ForAuthors {
public:
    Vec3 waypointPosition; // world, as of the last update
    Ref<NIVO_Lane> connectedLane;
    Ref<NIVO_Waypoint> nextWaypoint, previousWaypoint;
    Ref<NIVO_Waypoint> interConnectionWaypoint;
    int index = 0; // among its siblings
    bool firstWaypoint = false, lastWaypoint = false;
    float radius = 1.5f;    // m, within which a car has reached it
    float targetSpeed = 80; // km/h, straight on
    float wait = 0;         // s that a car stands here
    bool ignoreGizmos = false;

    // Worked out by UpdateWaypoint
    float desiredSpeedForNextWaypoint = 50, desiredSpeedForInterConnectionWaypoint = 50; // km/h
    float distanceToNextWaypoint = 0, distanceToInterConnectionWaypoint = 0;             // m
    float angleToNextWaypoint = 0, angleToInterConnectionWaypoint = 0;                   // degrees

    void UpdateWaypoint();
    void Validate() override; // its lane is brought up to date
    void DrawForAuthors(AuthorDrawing&) override;

    FIELDS(Component, waypointPosition, connectedLane, nextWaypoint, previousWaypoint, interConnectionWaypoint, index,
           firstWaypoint, lastWaypoint, radius, targetSpeed, wait, ignoreGizmos, desiredSpeedForNextWaypoint,
           desiredSpeedForInterConnectionWaypoint, distanceToNextWaypoint, distanceToInterConnectionWaypoint,
           angleToNextWaypoint, angleToInterConnectionWaypoint)
};

// A row of waypoints, its node's children, and who may drive there.
class NIVO_Lane : public Component {
public:
    std::vector<Ref<NIVO_Waypoint>> waypoints; // in the order of the children
    int laneIndex = 0;
    bool supportedLight = true, supportedMedium = true, supportedHeavy = true, supportedSedan = true;
    bool supportedTaxi = true, supportedBus = true, supportedExotic = true, supportedVan = true;
    bool supportedPolice = true;
    bool hideMiddleWaypointsGizmos = false;

    void UpdateLane(); // list, names, directions and speeds

    FIELDS(Component, waypoints, laneIndex, supportedLight, supportedMedium, supportedHeavy, supportedSedan,
           supportedTaxi, supportedBus, supportedExotic, supportedVan, supportedPolice, hideMiddleWaypointsGizmos)
};
