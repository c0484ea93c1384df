#include "content/screens/GameHud.h"
#include "content/screens/Lessons.h"
#include "content/screens/Minimap.h"
#include "content/screens/OnlinePage.h"
#include "content/screens/Pieces.h"
#include "content/sounds/Sounds.h"
#include "engine/core/Application.h"
#include "engine/core/Scene.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UiClip.h"
#include "engine/ui/UiGroup.h"
#include "game/missions/TARV_MobileUI_InteractionButton.h"
#include "game/ui/TARV_UI_Informer.h"
#include "game/ui/TARV_UI_KeyInvoker.h"
#include "game/ui/TARV_UI_Manager.h"
#include "game/ui/TARV_UI_PanelTransition.h"
#include "game/ui/TARV_UI_SliderHighlighter.h"
#include "game/ui/TARV_UI_TextPopperOnTextChange.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileSafeArea.h"
#include <tuple>

namespace {
Ref<Image> Shade(const char* name, Ref<Node> parent, Vec2 anchor, Vec2 at, Vec2 size)
{
    const Ref<Image> panel = NewPanel(name, parent);
    panel->SetColour(screenShade);
    panel->catchesPointer = false;
    Place(panel->Rect(), anchor, at, size);
    return panel;
}

Ref<Image> Bar(const char* name, Ref<Node> parent, float y, float width, Colour colour)
{
    const Ref<Image> bar = NewImage(name, parent, colour);
    bar->catchesPointer = false;
    Place(bar->Rect(), {0.5f, 0}, {0, y}, {width, 5});
    bar->SetFilled(FillKind::Horizontal, FillStart::Left);
    return bar;
}

void AddMoney(TARV_UI_Manager& hud, Ref<Node> screen)
{
    constexpr float width = 300, column = 92;
    const float top = Application::phone ? -300 : -26; // gauges stand above it there
    const Ref<Node> panel = Shade("Money", screen, {1, 1}, {-40, top}, {width, 118})->node;
    const Ref<PlainText> money = NewLabel("Money", panel, "", {0, 32}, 34, looks::text, true);
    money->Rect().SetSizeDelta({width - 30, 42});
    hud.moneyText = money;

    const std::pair<const char*, Ref<TextGraphic>*> scores[] = {{"SPEED", &hud.ingamePointsSpeedText},
                                                               {"DRIFT", &hud.ingamePointsDriftText},
                                                               {"AIR", &hud.ingamePointsStuntText}};
    float x = -column;
    for (const auto& [name, text] : scores) {
        NewLabel(name, panel, name, {x, -30}, 13, looks::dimText, true);
        *text = NewLabel("Points", panel, "", {x, -8}, 20, looks::accent, true);
        x += column;
    }
    const Ref<UiRect> condition = NewRect("Condition", panel);
    condition->Fill();
    hud.damageLabel = condition->node;
    hud.damageFillImage = Bar("Health", condition->node, 8, width - 36, looks::good);
    hud.felonyFillImage = Bar("Wanted", condition->node, 3, width - 36, looks::bad);
}

void AddCountDown(TARV_UI_Manager& hud, Ref<Node> screen)
{
    const Ref<PlainText> number = NewLabel("Count down", screen, "", {0, 120}, 150, looks::text, true);
    number->node->Add<TARV_UI_TextPopperOnTextChange>();
    hud.countDownText = number;
    hud.countDownLabel = number->node;
}

// Time left and progress of a mission, side by side at the top.
void AddMissionClock(TARV_UI_Manager& hud, Ref<Node> screen)
{
    constexpr Vec2 size{190, 92};
    const auto gauge = [&](const char* name, const char* title, float x, float textSize, Colour colour) {
        const Ref<Node> panel = Shade(name, screen, {0.5f, 1}, {x, -26}, size)->node;
        NewLabel("Title", panel, title, {0, 30}, 13, looks::dimText, true);
        const Ref<PlainText> value = NewLabel("Value", panel, "", {0, -4}, textSize, looks::text, true);
        value->Rect().SetSizeDelta({size.x - 10, 46});
        const Ref<Image> bar = Bar("Bar", panel, 8, size.x - 30, colour);
        return std::tuple{panel, value, bar};
    };
    std::tie(hud.timeLabel, hud.timeText, hud.timeFillImage) = gauge("Time", "TIME", -100, 38, looks::accent);
    std::tie(hud.percentageLabel, hud.percentageText, hud.percentageFillImage) =
        gauge("Progress", "PROGRESS", 100, 30, looks::good);
}

// Starts the mission of the sign in which the car stands, on touch screens.
void AddMissionButton(Ref<Node> screen)
{
    const Ref<Button> button = NewButton("Start mission", screen, "Start mission", ButtonLook::Accent);
    Place(*UiRect::Of(*button->node), {0.5f, 0}, {0, 230}, {280, looks::rowHeight * 1.3f});
    screen->Add<TARV_MobileUI_InteractionButton>()->actualButton = button->node;
}

Ref<Node> AddNotice(const char* name, Ref<Node> screen, const char* title, Colour colour)
{
    const Ref<Node> notice = Shade(name, screen, {0.5f, 0.5f}, {0, 60}, {420, 230})->node;
    NewLabel("Title", notice, title, {0, 70}, 44, colour, true)->Rect().SetSizeDelta({400, 56});
    const Ref<TARV_UI_PanelTransition> entry = notice->Add<TARV_UI_PanelTransition>();
    entry->transitionType = TARV_UI_PanelTransition::TransitionType::FadeScale;
    notice->SetActive(false);
    AddScreenPart(notice, ScreenRole::Dialog);
    return notice;
}

void AddGleam(Ref<Node> button) // runs over it when the pointer comes
{
    const Ref<UiRect> window = NewRect("Gleam", button);
    window->Fill();
    window->node->Add<UiMask>();
    const Ref<Image> gleam = NewImage("Light", window->node, {1, 1, 1, 0.35f});
    gleam->catchesPointer = false;
    gleam->Rect().SetSizeDelta({46, 2 * looks::rowHeight});
    gleam->node->SetLocalAngles({0, 0, -20});
    button->Add<TARV_UI_SliderHighlighter>()->slider = gleam;
}

Ref<Button> AddNoticeButton(Ref<Node> notice, const char* label)
{
    const Ref<Button> button = NewButton("Button", notice, label, ButtonLook::Accent);
    Place(*UiRect::Of(*button->node), {0.5f, 0}, {0, 26}, {240, looks::rowHeight});
    const Ref<TARV_UI_KeyInvoker> presses = button->node->Add<TARV_UI_KeyInvoker>();
    presses->buttonSFX = SoundNamed("Click");
    AddGleam(button->node);
    return button;
}

void AddNotices(TARV_UI_Manager& hud, Ref<Node> screen)
{
    hud.wreckedLabel = AddNotice("Wrecked", screen, "WRECKED", looks::bad);
    NewLabel("Text", hud.wreckedLabel, "Your money is safe.", {0, 18}, looks::body, looks::dimText)
        ->Rect().SetSizeDelta({380, 30});
    AddNoticeButton(hud.wreckedLabel, "Start again")->click.Add<&TARV_UI_Manager::RestartGameButton>(&hud);

    hud.bustedLabel = AddNotice("Busted", screen, "BUSTED", looks::accent);
    const Ref<PlainText> fine = NewLabel("Fine", hud.bustedLabel, "", {0, 14}, looks::body);
    fine->Rect().SetSizeDelta({380, 56});
    hud.policeFineText = fine;
    AddNoticeButton(hud.bustedLabel, "Pay")->click.Add<&TARV_UI_Manager::PayFine>(&hud);

    const Ref<Node> arrest = Shade("Arrest", screen, {0.5f, 0}, {0, 150}, {320, 44})->node;
    NewLabel("Text", arrest, "Get away!", {0, 5}, looks::body, looks::text, true)->Rect().SetSizeDelta({300, 30});
    hud.bustingFillImages = {Bar("Progress", arrest, 5, 290, looks::bad)};
    AddScreenPart(arrest, ScreenRole::Hud);
    hud.bustingLabel = arrest;
}

void AddNews(Ref<Node> root, Ref<Node> screen)
{
    const Ref<Node> panel = Shade("News", screen, {0.5f, 1}, {0, -140}, {680, 92})->node;
    panel->Add<UiClip>()->alpha = {{{0, 0, 0, 8}, {0.15f, 1}}};
    const Ref<PlainText> title = NewLabel("Title", panel, "", {0, 14}, looks::heading, looks::text, true);
    const Ref<PlainText> line = NewLabel("Line", panel, "", {0, -20}, looks::small + 1, looks::dimText);
    title->SetMarkup(true); // keys stand out
    title->Rect().SetSizeDelta({660, 56});
    line->Rect().SetSizeDelta({660, 26});
    const Ref<TARV_UI_Informer> informer = root->Add<TARV_UI_Informer>();
    informer->content = panel;
    informer->infoText = title;
    informer->infoDescriptionText = line;
    informer->animator = panel->Get<UiClip>();
    panel->SetActive(false);
}
} // namespace

void AddGameHud()
{
    Authoring build;
    const Ref<Node> root = NewCanvas("Game HUD")->node;
    const Ref<UiRect> safe = NewRect("Safe area", root);
    safe->Fill();
    safe->node->Add<VOKA_UI_MobileSafeArea>();
    const Ref<TARV_UI_Manager> hud = root->Add<TARV_UI_Manager>();
    const Ref<Node> screen = safe->node, layer = NewLayer("Game", screen, ScreenRole::Hud);
    AddMoney(*hud, layer);
    AddCountDown(*hud, layer);
    AddMissionClock(*hud, layer);
    AddMinimap(layer);
    AddLessons(screen);
    AddMissionButton(NewLayer("Prompts", screen, ScreenRole::Hint));
    AddNews(root, NewLayer("Messages", screen, ScreenRole::Message));
    AddNotices(*hud, screen);
    AddOnlinePage(root, screen);
}
