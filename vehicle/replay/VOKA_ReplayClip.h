#pragma once
#include "vehicle/replay/VOKA_ReplayFrames.h"
#include <string>
#include <vector>

// A saved stretch of driving: who took part, every frame, and the impacts. Frames count from 0.
class VOKA_ReplayClip {
public:
    static constexpr uint16_t FormatVersion = 1;
    static constexpr int WheelsPerVehicle = 8;
    static constexpr int ImpactFlagDamaging = 4; // beside an event's filter flags: it did real damage

    std::string name, sceneName;
    int64_t createdUtcTicks = 0;
    float fixedDeltaTime = 0; // s per frame
    int32_t frameCount = 0;

    // One entry for each vehicle
    std::vector<std::string> vehicleNames;
    std::vector<int32_t> vehicleWheelCounts, vehicleFirstFrame, vehicleLastFrame;
    std::vector<std::string> propPaths; // "Root/Child/Body"

    std::vector<VOKA_ReplayVehicleFrame> vehicleFrames; // by frame, then vehicle
    std::vector<VOKA_ReplayWheelFrame> wheelFrames;     // by frame, vehicle, then wheel
    std::vector<VOKA_ReplayPropFrame> propFrames;       // by frame, then prop
    std::vector<VOKA_ReplayEvent> events;               // slot is the vehicle's index

    int VehicleCount() const { return int(vehicleNames.size()); }
    int PropCount() const { return int(propPaths.size()); }
    float Seconds() const { return frameCount >= 2 ? fixedDeltaTime * float(frameCount - 1) : 0; }
};
