#pragma once
#include "game/core/ATARV_Component.h"

class Camera;

// Draws the map from above.
class TARV_Minimap_Camera : public ATARV_Component {
public:
    Ref<Camera> Cam();

    FIELDS(ATARV_Component)

private:
    Ref<Camera> cam;
};
