#pragma once
#include "engine/ui/UiRect.h"
#include "game/core/ATARV_Component.h"
#include "game/core/ATARV_Manager.h"

class Camera;
class Canvas;
class Image;
class TARV_Player;
class TextGraphic;
class UiGroup;

// Names and health over the other players' cars, while in a room. They show at a middle distance.
class TARV_UI_NametagManager : public ATARV_Component {
public:
    struct NametagData {
        Ref<Node> nametagObject;
        Ref<UiRect> rectTransform;
        Ref<TextGraphic> nameText;
        Ref<UiGroup> canvasGroup;
        Ref<TARV_Player> player;
        Ref<Image> missionIndicator; // the tag's child of that name, if there is one
        Colour originalTextColor{1, 1, 1, 1};
    };

    Ref<Node> nametagPrefab;
    Ref<Canvas> nametagCanvas;      // none: the game's screen
    Ref<UiRect> nametagContainer;
    float verticalOffset = 3;       // m above the car's origin
    Vec2 screenOffset;              // pixels
    float fadeStartDistance = 10, fadeFullVisibleDistance = 20;     // m from the camera
    float fadeOutStartDistance = 50, fadeOutCompleteDistance = 80;
    bool hideWhenBehindCamera = true;
    float playerSearchInterval = 1; // s
    Colour missionIndicatorColor{1, 0.5f, 0, 1};
    bool changeMissionTextColor = true;
    Colour missionTextColor{1, 0.8f, 0, 1};

    static Ref<TARV_UI_NametagManager> Instance() { return FoundInScene<TARV_UI_NametagManager>(); }

    void AutoSetupNametagCanvas();
    void SearchForPlayers();
    void UpdateNametags();
    void ClearAllNametags();
    float OpacityAt(float distance) const;
    int Count() const { return int(nametags.size()); }

    void Created() override;
    void Started() override { SearchForPlayers(); }
    void Frame() override;
    void AfterFrame() override;
    void Destroyed() override { ClearAllNametags(); }

    FIELDS(ATARV_Component, nametagPrefab, nametagCanvas, nametagContainer, verticalOffset, screenOffset,
           fadeStartDistance, fadeFullVisibleDistance, fadeOutStartDistance, fadeOutCompleteDistance,
           hideWhenBehindCamera, playerSearchInterval, missionIndicatorColor, changeMissionTextColor, missionTextColor)

private:
    void CreateNametag(Ref<TARV_Player> player);
    void Update(const NametagData& tag, const Camera& camera);
    void UpdateMissionIndicator(const NametagData& tag);

    std::vector<NametagData> nametags;
    float playerSearchTimer = 0;
};
