#pragma once
#include "engine/core/Routine.h"
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"
#include <vector>

// Its elements pop up one after the other when it appears.
class TARV_UI_LayoutGroupElementPopper : public ATARV_Component {
public:
    bool initialized = false;
    std::vector<Ref<Node>> elements;
    std::vector<Vec3> defaultScale;

    void Enabled() override;
    void Disabled() override;

    FIELDS(ATARV_Component)

private:
    Routine Pop(size_t number);
    void Restore();
};
