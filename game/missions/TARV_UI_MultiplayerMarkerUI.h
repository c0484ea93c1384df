#pragma once
#include "game/core/ATARV_Component.h"

class Image;
class TextGraphic;

// Names the elements of a marker's panel.
class TARV_UI_MultiplayerMarkerUI : public ATARV_Component {
public:
    Ref<TextGraphic> missionNameText, missionTypeText, missionDescriptionText, timeLimitText, rewardText,
        playerStatusText;
    Ref<Image> interactionStatusImage;
    Ref<TextGraphic> cooldownCountdownText;

    FIELDS(ATARV_Component, missionNameText, missionTypeText, missionDescriptionText, timeLimitText, rewardText,
           playerStatusText, interactionStatusImage, cooldownCountdownText)
};
