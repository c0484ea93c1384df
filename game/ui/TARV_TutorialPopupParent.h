#pragma once
#include "game/core/ATARV_Component.h"

// Where lessons appear on the screen.
class TARV_TutorialPopupParent : public ATARV_Component {
    FIELDS(ATARV_Component)
};
