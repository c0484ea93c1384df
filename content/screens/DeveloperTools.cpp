#include "content/screens/DeveloperTools.h"
#include "content/screens/DebugTabs.h"
#include "content/screens/GameplayReplayPanel.h"
#include "content/screens/ToolPieces.h"
#include "engine/core/Scene.h"
#include "engine/ui/UiGroup.h"
#include "game/core/TARV_Settings.h"
#include "game/devtools/TARV_DebugConsole.h"
#include "game/devtools/TARV_DebugPanel.h"
#include "game/devtools/TARV_DebugPanelUI.h"
#include "game/multiplayer/TARV_NetworkBinding.h"
#include "game/replay/TARV_ReplayManager.h"

using namespace tool;

namespace {
constexpr int aboveTheHud = 40;

// The view paints these buttons through their tints, so the surface itself is white.
Ref<Node> AddTabTemplate(Ref<Node> parent)
{
    const Ref<Button> button = AddButton(parent, "Tab");
    button->node->Get<Image>()->SetColour({1, 1, 1, 1});
    button->colours.selected = {0.3f, 0.6f, 1, 1};
    button->colours.pressed = {0.24f, 0.48f, 0.8f, 1};
    LabelOf(button)->SetBold(true);
    button->node->SetActive(false);
    return button->node;
}

void AddStatusBar(TARV_DebugPanelUI& view, Ref<Node> window)
{
    const Ref<Node> lines = NewRect("Status", window)->node;
    AddStack(lines, Axis::Vertical, 0);
    const Ref<Node> upper = AddRow(lines, 22), lower = AddRow(lines, 22);
    view.fpsText = AddLine("Frame rate", upper);
    view.memoryText = AddLine("Memory", upper);
    view.networkStatusText = AddLine("Network", lower);
    view.gameStateText = AddLine("State", lower);
}

void AddQuickActions(TARV_DebugPanelUI& view, Ref<Node> window)
{
    const Ref<Node> row = AddRow(window);
    view.pauseButton = AddButton(row, "Pause");
    view.restartButton = AddButton(row, "Restart");
    view.mainMenuButton = AddButton(row, "Main Menu");
    view.screenshotButton = AddButton(row, "Screenshot");
    view.consoleToggleButton = AddButton(row, "Console");
}

void AddPanelView(TARV_DebugPanel& panel, Ref<Node> screen)
{
    const Ref<Node> window = NewWindow("Debug panel", screen, {0, 1}, {24, -106}, {730, 0});
    window->Get<ScreenPart>()->back.Add<&TARV_DebugPanel::Close>(&panel);
    panel.canvasGroup = window->Get<UiGroup>();

    const Ref<TARV_DebugPanelUI> view = panel.node->Add<TARV_DebugPanelUI>();
    view->debugPanel = &panel;
    panel.uiController = view;
    const TitleRow top = AddTitle(window, "Debug Panel");
    view->titleText = top.title;
    view->versionText = top.note;
    view->closeButton = AddButton(top.row, "Close", ButtonLook::Plain, 80);
    view->tabButtonContainer = AddRow(window);
    view->tabButtonPrefab = AddTabTemplate(screen);
    AddDebugTabs(panel.node, window);
    AddStatusBar(*view, window);
    AddQuickActions(*view, window);
}
} // namespace

Ref<TARV_DebugConsole> AddLogViewer(Ref<Node> screen)
{
    constexpr float linesHeight = 330;
    TARV_Settings::Instance()->enableDebugMessages = true; // most of its lines
    const Ref<Node> window = NewWindow("Log viewer", screen, {1, 1}, {-24, -160}, {680, 0});
    const Ref<TARV_DebugConsole> console = NewNode("TARV_DebugConsole")->Add<TARV_DebugConsole>();
    window->Get<ScreenPart>()->back.Add<&TARV_DebugConsole::Close>(console);
    console->panelObject = window;
    console->canvasGroup = window->Get<UiGroup>();
    const Ref<Node> top = AddTitle(window, "Log").row;
    console->clearButton = AddButton(top, "Clear", ButtonLook::Plain, 80);
    console->closeButton = AddButton(top, "Close", ButtonLook::Plain, 80);
    console->scrollRect = NewScrollView("Lines", window);
    SetHeight(console->scrollRect->node, linesHeight);
    console->consoleText = NewText("Text", console->scrollRect->content->node, "", type, looks::text, Align::TopLeft);
    return console;
}

void EnableDeveloperTools()
{
    if (const Ref<TARV_Settings> settings = TARV_Settings::Instance())
        settings->enableDebugPanel = settings->enableDebugMessages = true;
}

void AddDeveloperTools(int sceneViewId)
{
    Authoring build;
    NewNode("TARV_ReplayManager")->Add<TARV_ReplayManager>();
    const Ref<TARV_DebugPanel> panel = NewNode("TARV_DebugPanel")->Add<TARV_DebugPanel>();
    TARV_NetworkBinding::Ensure(*panel->node, TARV_NetworkBinding::Use::Calls)->sceneId = sceneViewId;
    if (!TARV_DebugPanel::Allowed()) return;

    AddGameplayReplayPanel(NewScreen("Gameplay replay", aboveTheHud));
    AddPanelView(*panel, NewScreen("Debug", aboveTheHud + 1));
    panel->debugConsole = AddLogViewer(NewScreen("Log", aboveTheHud + 2));
}
