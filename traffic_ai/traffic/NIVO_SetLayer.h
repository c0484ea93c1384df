#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string>

// Puts its object on a layer once the first frame is over.
class NIVO_SetLayer : public Component {
public:
    std::string layerName = "Default";

    void Started() override;

    FIELDS(Component, layerName)

private:
    Routine Set();
};
