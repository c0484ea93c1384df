#pragma once
#include "engine/core/Node.h"
#include "game/core/ATARV_Component.h"

class Button;
class TARV_DebugPanel;
class TextGraphic;

// The frame of the debug panel: a button for each tab, the status bar and the quick actions.
class TARV_DebugPanelUI : public ATARV_Component {
public:
    Ref<TARV_DebugPanel> debugPanel; // none: the scene's
    Ref<TextGraphic> titleText, versionText;
    Ref<Button> closeButton;
    Ref<Node> tabButtonContainer;
    Ref<Node> tabButtonPrefab; // a button with a text below it
    Ref<TextGraphic> fpsText, memoryText, networkStatusText, gameStateText;
    Ref<Button> pauseButton, restartButton, mainMenuButton, screenshotButton, consoleToggleButton;

    std::vector<Ref<Button>> tabButtons;

    void RefreshTabs(); // new buttons, and the first tab
    void UpdateTabDisplay(int selectedTabIndex);

    void Enabled() override;
    void Started() override;
    void Frame() override;

    FIELDS(ATARV_Component, debugPanel, titleText, versionText, closeButton, tabButtonContainer, tabButtonPrefab,
           fpsText, memoryText, networkStatusText, gameStateText, pauseButton, restartButton, mainMenuButton,
           screenshotButton, consoleToggleButton)

private:
    bool TabButtonsNeedRebuilding() const;
    Routine SetUpTabsLater();
    void CreateTabButtons();
    void CreateTabButton(int index);

    void UpdateStatusBar();
    void UpdatePauseCaption();

    void OnClose();
    void OnPause();
    void OnRestart();
    void OnMainMenu();
    void OnConsole();
    void TakeScreenshot();
    Routine SaveScreenshot(std::string path);
    Routine Confirm(std::string message);

    float updateTimer = 0; // s
    RoutineHandle confirmation;
    std::string ownTitle; // while a confirmation stands in its place
};
