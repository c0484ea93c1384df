#pragma once
#include "engine/math/Vec.h"
#include "vehicle/core/VOKA_Singleton.h"

// Shows strong impacts in slow motion.
class VOKA_CrashCamera : public VOKA_Singleton<VOKA_CrashCamera> {
public:
    static inline bool IsActive = false;    // a shot runs
    static inline bool OwnsTimeNow = false; // from the slow-down to the end of the recovery
    float crashFOV = 21; // degrees

    bool BeginSequence(Ref<VOKA_CarController> subject, Vec3 worldPoint, Vec3 worldNormal) { return false; }
    void EndSequence() {}

    FIELDS(VOKA_GenericComponent)
};
