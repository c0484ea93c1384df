#pragma once
#include "engine/core/Object.h"

class NIVO_CarController;

// Keeps the mission markers out of the sight of the traffic cars, which would brake in front of them.
struct TARV_TrafficRaycastHelper {
    static inline int markerLayer = -1;
    static inline bool initialized = false;

    static void Initialize(); // without a marker it does nothing yet and may be called again
    static void Cleanup();

private:
    static int FindMarkerLayer();
    static void OnTrafficSpawned(Ref<NIVO_CarController> car);
};
