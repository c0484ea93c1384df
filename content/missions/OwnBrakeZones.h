#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// On a mission whose cars have brake zones of their own: the town's are off while the mission is on, and no longer.
class OwnBrakeZones : public Component {
public:
    Ref<Node> zonesOfTheTown;

    void Enabled() override { SwitchTownZones(false); }
    void Disabled() override { SwitchTownZones(true); }

    FIELDS(Component, zonesOfTheTown)

private:
    void SwitchTownZones(bool on);
};
