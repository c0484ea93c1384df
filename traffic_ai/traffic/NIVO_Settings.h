#pragma once
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"
#include <string>
#include <vector>

class NIVO_CarController;
class NIVO_TrafficLight;
class Node;

// The traffic's settings, an asset of this name.
class NIVO_Settings : public Asset {
public:
    Ref<Node> trafficSpawner, demoCamera, demoUICanvas; // templates for authoring and demo scenes

    // How lanes are drawn while they are authored
    Colour unselectedWaypointColor{1, 0.9215686f, 0.0156863f, 1}, selectedWaypointColor{1, 0, 0, 1};
    Colour firstWaypointColor{0, 1, 0, 1}, lastWaypointColor{0, 0, 1, 1};
    Colour arrowColor{0, 1, 0, 1}, textColor{0, 0, 1, 1};
    Colour unselectedLaneColor{1, 0.9215686f, 0.0156863f, 1}, selectedLaneColor{0, 0, 1, 1};
    float textDistance = 100; // m

    bool layerChildren = true;
    std::string trafficVehiclesLayer = "NIVO_TrafficVehicle";
    std::string trafficLightsLayer = "NIVO_TrafficLight"; // a car stops before what lies on it

    Ref<Node> volumeProfilePrefab;
    Ref<Asset> lensFlareData;

    static Ref<NIVO_Settings> Instance(); // none when the asset is missing

    FIELDS(Asset, trafficSpawner, demoCamera, demoUICanvas, unselectedWaypointColor, selectedWaypointColor,
           firstWaypointColor, lastWaypointColor, arrowColor, textColor, unselectedLaneColor, selectedLaneColor,
           textDistance, layerChildren, trafficVehiclesLayer, trafficLightsLayer, volumeProfilePrefab, lensFlareData)
};

// Templates that authoring offers, an asset of this name.
class NIVO_AssetPaths : public Asset {
public:
    std::vector<Ref<NIVO_CarController>> demoVehicles;
    Ref<NIVO_TrafficLight> trafficLight;

    static Ref<NIVO_AssetPaths> Instance(); // none when the asset is missing

    FIELDS(Asset, demoVehicles, trafficLight)
};
