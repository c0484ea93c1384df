#pragma once
#include "vehicle/core/VOKA_Singleton.h"

// Skid marks of all vehicles, one set for each ground.
class VOKA_SkidmarksManager : public VOKA_Singleton<VOKA_SkidmarksManager> {
public:
    static constexpr int executionOrder = -50;

    void CleanSkidmarks() {}
    void CleanSkidmarks(int index) {}

    FIELDS(VOKA_GenericComponent)
};
