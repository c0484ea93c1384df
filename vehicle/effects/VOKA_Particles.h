#pragma once
#include "engine/math/Vec.h"
#include "vehicle/core/VOKA_Component.h"

// Sparks, smoke and fire of a vehicle.
class VOKA_Particles : public VOKA_Component {
public:
    static inline int DamageVFXSuppression = 0; // above 0: breaking parts make no debris or glass

    void OnCollision(const Contact& collision) {}
    void OnCollisionStay(const Contact& collision) {}
    void OnCollisionExit(const Contact& collision) {}
    void OnCollisionRaw(Vec3 worldPoint, float impulse, float relativeVelocity, bool passedFilter) {}

    FIELDS(VOKA_Component)
};
