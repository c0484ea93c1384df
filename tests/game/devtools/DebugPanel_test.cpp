#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "game/devtools/FrameRateHistory.h"
#include "game/devtools/TARV_DebugConsole.h"
#include "game/devtools/TARV_DebugModule.h"
#include "game/devtools/TARV_DebugPanel.h"
#include "tests/game/TestGame.h"

namespace {

TEST(FrameRateHistory, TheLowsComeFromTheLastThreeHundredFrames)
{
    FrameRateHistory frames;
    frames.Smooth(0.02f);
    EXPECT_FLOAT_EQ(frames.Current(), 50);
    frames.Smooth(0.12f);
    EXPECT_FLOAT_EQ(frames.FrameTime(), 30);

    for (int rate = 1; rate <= 310; ++rate) {
        frames.deltaTime = 1.f / float(rate);
        frames.AddSample();
        frames.UpdateExtremes();
        if (rate == 9 || rate == 10) { EXPECT_FLOAT_EQ(frames.fps1Percent, rate == 9 ? 0 : 1); }
    }
    EXPECT_FLOAT_EQ(frames.fpsPoint1Percent, 11);
    EXPECT_FLOAT_EQ(frames.fps1Percent, 14);
    EXPECT_FLOAT_EQ(frames.averageFPS, 160.5f);
    EXPECT_FLOAT_EQ(frames.minFPS, 1);
}

struct OwnTab : TARV_DebugModule {
    int updates = 0, clicks = 0;
    float value = -1;
    Ref<Button> button;
    Ref<Slider> slider;

    void OnInitialize() override
    {
        contentPanel = NewCanvas("Page")->node;
        CreateLabel(contentPanel, "Words");
        button = CreateButton(contentPanel, "Go", [this] { ++clicks; });
        slider = CreateSlider(contentPanel, 2, 4, 3, [this](float v) { value = v; });
    }
    void OnModuleUpdate() override { ++updates; }
};

TEST(DebugPanel, ATabOfOnesOwnMakesItsControlsAndWorksOnlyWhileItIsSeen)
{
    StartGameWithCars();
    TARV_Settings::Instance()->enableDebugPanel = true;
    const Ref<Node> root = NewNode("Panel");
    const Ref<OwnTab> first = NewNode("First", root)->Add<OwnTab>(), second = NewNode("Second", root)->Add<OwnTab>();
    const Ref<TARV_DebugPanel> panel = root->Add<TARV_DebugPanel>();
    panel->SwitchTab(1);
    panel->SwitchTab(2); // there is none
    OneFrame();
    EXPECT_EQ(second->updates, 0);
    panel->SetVisibility(true);
    OneFrame();
    EXPECT_EQ(first->updates, 0);
    EXPECT_EQ(second->updates, 1);

    EXPECT_EQ(second->value, -1);
    second->button->click.Raise();
    second->slider->SetValue(9);
    EXPECT_EQ(second->clicks, 1);
    EXPECT_EQ(second->value, 4);
    EXPECT_NEAR(second->slider->fill->Size().x, 200, 0.1f);

    panel->debugConsole = NewNode("Console")->Add<TARV_DebugConsole>();
    for (const bool shown : {true, false}) {
        panel->SetConsoleVisibility(shown);
        EXPECT_EQ(panel->debugConsole->isVisible, shown);
    }
    EndGame();
}

} // namespace
