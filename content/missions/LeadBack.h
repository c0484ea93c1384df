#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// On a mission of gates or cones: leads back to one that was missed. The mission itself names the one whose number is
// the count of those done, which is a done one as soon as another was left out.
class LeadBack : public Component {
public:
    static constexpr int executionOrder = 1; // behind the mission

    void Frame() override;

    FIELDS(Component)
};
