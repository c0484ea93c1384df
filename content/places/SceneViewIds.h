#pragma once

// Numbers of the network views that stand in the town. Equal on all machines, and each given once.
namespace sceneViewIds {
constexpr int firstOfMissions = 100; // two for each: its own and its sign's
constexpr int trafficSpawner = 700, chat = 701, copsManager = 710, firstPoliceCar = 711;
constexpr int debugPanel = 702;
} // namespace sceneViewIds
