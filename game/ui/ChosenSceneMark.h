#pragma once
#include "engine/ui/Optional.h"
#include "game/core/ATARV_Component.h"
#include "game/core/TARV.h"

// Shows a mark while its scene is the one that the garage starts.
class ChosenSceneMark : public ATARV_Component {
public:
    int sceneIndex = 1;
    Ref<Node> mark;

    void Frame() override { Show(mark, TARV::GetScene() == sceneIndex); }

    FIELDS(ATARV_Component, sceneIndex, mark)
};
