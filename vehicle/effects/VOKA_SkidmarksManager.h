#pragma once
#include "vehicle/core/VOKA_Singleton.h"

// Skid marks of all vehicles, one set for each ground.
class VOKA_SkidmarksManager : public VOKA_Singleton<VOKA_SkidmarksManager> {
public:
    static constexpr int executionOrder = -50;

    // Gives a handle to go on from, -1 when nothing was laid.
    int AddSkidMark(Vec3 position, Vec3 normal, float intensity, float width, int lastIndex, int groundIndex) { return -1; }
    void CleanSkidmarks() {}
    void CleanSkidmarks(int index) {}

    FIELDS(VOKA_GenericComponent)
};
