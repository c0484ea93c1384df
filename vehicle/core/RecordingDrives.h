#pragma once
#include "engine/core/Node.h"

// On a vehicle's root: while it is on, the inputs count although nobody can control the vehicle.
class RecordingDrives : public Component {
public:
    static constexpr bool onePerNode = true;
    bool on = false;

    static bool IsOn(const Node& root)
    {
        const Ref<RecordingDrives> mark = root.Get<RecordingDrives>();
        return mark && mark->on;
    }

    FIELDS(Component)
};
