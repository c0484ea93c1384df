#pragma once

// Keeps the mission markers out of the sight of the traffic cars.
struct TARV_TrafficRaycastHelper {
    static void Initialize() {}
    static void Cleanup() {}
};
