#pragma once
#include "engine/math/Vec.h"
#include "vehicle/core/VOKA_Component.h"

class MixerGroup;

// All sounds of a vehicle.
class VOKA_Audio : public VOKA_Component {
public:
    void OnCollision(const Contact& collision) {}
    void OnCollisionRaw(Vec3 worldPoint, float impulse) {}
    void DeflateWheel() {}
    void InflateWheel() {}

    // Sends the package's mixer through a group of the host game; false when it can't.
    static bool SetOutputBus(Ref<MixerGroup> hostGroup) { return false; }
    static void ClearOutputBus() {}

    FIELDS(VOKA_Component)
};
