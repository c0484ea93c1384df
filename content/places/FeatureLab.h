#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// The feature lab over the game: its key opens it. Nothing of it exists before the first press.
class FeatureLabKey : public Component {
public:
    void Enabled() override;
    void Disabled() override;

    FIELDS(Component)

private:
    void Open();
};
