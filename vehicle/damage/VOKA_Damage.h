#pragma once
#include "engine/math/Vec.h"
#include "vehicle/core/VOKA_Component.h"
#include "vehicle/damage/VOKA_DamageZone.h"

// Turns impacts into damage and repairs it.
class VOKA_Damage : public VOKA_Component {
public:
    bool repairNow = false; // carried out in the next frame
    bool repaired = true;

    float GetZoneHealth(VOKA_DamageZone zone) const { return 1; } // 0..1
    void MarkDamaged() { repaired = false; }
    void OnCollision(const Contact& collision) {}
    void ApplyImpact(Vec3 worldPoint, Vec3 worldNormal, float impulse, bool bypassFilter, int otherLayer) {}

    FIELDS(VOKA_Component)
};
