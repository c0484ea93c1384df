// The benches' panel, pressed between one frame and the next.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/input/DeviceFeed.h"
#include "engine/render/Texture.h"
#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Panel.h"
#include "engine/ui/PanelLayer.h"
#include "engine/ui/UiEvents.h"
#include "tests/engine/ui/Pictures.h"

namespace {
// A panel whose counters tell which button answered. Two buttons bear the same label "Run", so
// starts and others show whether the panel keeps them apart.
struct Bench : Component {
    bool running = false, graphs = true, dead = false;
    int starts = 0, stops = 0, others = 0, rows = 30;
    std::string name = "Sedan";
    Vec2 scroll;
    Ref<Texture> picture;
    Area start; // where the button is, panel units

    void DrawPanel(Panel& panel) override
    {
        panel.Scale(1);
        panel.Begin({10, 10, 310, panel.Size().y - 20}, panel.skin.box);
        panel.Label("Stability bench", panel.skin.title);
        panel.Row();
        panel.Button("<", {30, 0});
        panel.Label(name, panel.skin.label, {Extent::rest, 0});
        panel.Button(">", {30, 0});
        panel.EndRow();
        // Present only while running is set, so it pushes the controls below it down when a run
        // starts.
        if (running && panel.Button("STOP Test", {0, 24})) running = false, ++stops;
        // Holds for the two Run buttons and is put back after them, so the rest of the panel still
        // answers when dead is set.
        panel.enabled = !dead;
        if (panel.Button("Run", {0, 24})) running = true, ++starts;
        if (panel.Button("Run", {0, 24})) ++others;
        panel.enabled = true;
        panel.Toggle("Graphs", graphs);
        // Edits the same string that the label between the arrows shows, so typed letters turn up
        // there too.
        panel.Edit(name);
        panel.Space(10);
        panel.Label(
            "A long line that has to wrap because the area is narrow, with a <color=orange>mark</color> in it.");
        panel.Fill();
        panel.Label("at the bottom");
        panel.End();
        panel.Begin({330, 10, 620, 300}, panel.skin.box);
        panel.Picture(picture, {600, 60});
        panel.Scroll(scroll);
        for (int i = 0; i < rows; ++i) {
            panel.Row();
            panel.Label("[PASS]", panel.skin.label, {50, 0});
            panel.Label("Result " + std::to_string(i));
            panel.EndRow();
        }
        panel.EndScroll();
        panel.End();
    }
};

struct PanelTest : testing::Test {
    Ref<Bench> bench;
    std::unique_ptr<DeviceFeed> feed;
    void SetUp() override
    {
        StartGame();
        Clock::UseTestClock(1 / 60.f);
        feed = std::make_unique<DeviceFeed>();
        feed->ScreenChanged(1280, 720);
        bench = NewNode("Bench")->Add<Bench>();
        OneFrame();
        OneFrame();
    }
    // Takes y from the top, as the panel counts, while the feed counts from the bottom: 200
    // becomes 520. The 720 must match the screen set in SetUp. With both flags set, down and up
    // fall into one frame and still have to count as a press.
    void Press(Vec2 fromTop, bool down = true, bool up = true)
    {
        feed->MouseTo({fromTop.x, 720 - fromTop.y});
        if (down) feed->MouseButton(0, true);
        if (up) feed->MouseButton(0, false);
        OneFrame();
    }
    // Presses its way down in steps of 4, too small to jump over a button 24 high. Finding it
    // counts as a start and leaves running set, so callers begin with starts at 1. It gives -1
    // when nothing answers.
    float FindRun() // the height at which a press starts a run
    {
        for (float y = 15; y < 400; y += 4) {
            const int starts = bench->starts;
            Press({160, y});
            if (bench->starts > starts) return y;
        }
        return -1;
    }
};
} // namespace

TEST_F(PanelTest, TheRightButtonAnswersWhenAnotherAppearsAboveIt)
{
    const float run = FindRun();
    ASSERT_GT(run, 0);
    EXPECT_EQ(bench->starts, 1);
    // FindRun has left a run going; ending it takes "STOP Test" away and moves the button back to
    // the height found.
    bench->running = false;
    OneFrame();
    OneFrame();
    Press({160, run}, true, false); // held: the frame shows it pressed
    bench->running = true;          // "STOP Test" moves everything down
    OneFrame();
    OneFrame();
    // Releases where the button has gone: 24 for "STOP Test" and 4 more. The press has to stay
    // with the button it began on, not with its old place or its number in the row of buttons.
    Press({160, run + 28}, false, true);
    EXPECT_EQ(bench->starts, 2);
    EXPECT_EQ(bench->stops + bench->others, 0);
    OneFrame();
    EXPECT_EQ(bench->starts, 2) << "once";
    // running is still set from the second start, so the button is at run + 28, now disabled.
    bench->dead = true;
    OneFrame();
    Press({160, run + 28});
    EXPECT_EQ(bench->starts, 2);
}

TEST_F(PanelTest, NeitherGameNorCanvasSeesWhatThePanelGets)
{
    const Ref<Canvas> canvas = NewCanvas("Canvas");
    canvas->node->Add<UiEvents>();
    struct Counter : Component {
        int clicks = 0;
        void Clicked() { ++clicks; }
    };
    const Ref<Counter> counter = canvas->node->Add<Counter>();
    const Ref<Button> below = NewButton("Below", canvas->node, "Below");
    // Fills the canvas, so the button also lies under the panel, where the mouse goes first.
    UiRect::Of(*below->node)->Fill();
    below->click.Add<&Counter::Clicked>(counter);
    feed->MouseTo({150, 300});
    feed->MouseButton(0, true);
    OneFrame();
    EXPECT_FALSE(Mouse::Held(0) || Mouse::WentDown(0));
    feed->MouseButton(0, false);
    feed->Wheel(1);
    OneFrame();
    EXPECT_EQ(Mouse::Scroll(), 0);
    EXPECT_EQ(counter->clicks, 0);
    // Outside both areas, the click arrives. This proves the button works, so the 0 before it
    // means that the panel kept the click.
    Press({1100, 600});
    EXPECT_EQ(counter->clicks, 1);
}

TEST_F(PanelTest, ListsScrollAndStopAtTheirEnds)
{
    // 200 from the top, inside the list of the second area.
    feed->MouseTo({500, 720 - 200});
    feed->Wheel(-1);
    OneFrame();
    EXPECT_GT(bench->scroll.y, 20);
    // Far more than the list holds, so the position has to stop at the end, which must be below
    // 900, or 30 per row.
    feed->Wheel(-100);
    OneFrame();
    const float end = bench->scroll.y;
    EXPECT_GT(end, 300);
    EXPECT_LT(end, 30 * 30);
    // Two rows fit without scrolling, so the old position has to go back to 0 with no turn of the
    // wheel.
    bench->rows = 2;
    OneFrame();
    EXPECT_EQ(bench->scroll.y, 0);
}

TEST_F(PanelTest, AnEditTakesTheKeyboard)
{
    float y = 100;
    // Looks for the edit by its effect: press at y, hold W for a frame, and stop as soon as the
    // game no longer sees the key held. After a miss the body releases W, so the next try starts
    // clean.
    for (; y < 320 && !(Press({160, y}), feed->Key(KeyCode::W, true), OneFrame(), !Keyboard::Held(KeyCode::W)); y += 5)
        feed->Key(KeyCode::W, false), OneFrame();
    ASSERT_LT(y, 320);
    feed->Key(KeyCode::W, false);
    // Letters come through Type, not through Key, which is why the W pressed in the search adds
    // nothing to the name.
    feed->Type("!");
    OneFrame();
    EXPECT_EQ(bench->name, "Sedan!");
    // Enter ends the editing, after which W has to reach the game again.
    feed->Key(KeyCode::Enter, true), feed->Key(KeyCode::Enter, false);
    OneFrame();
    feed->Key(KeyCode::W, true);
    OneFrame();
    EXPECT_TRUE(Keyboard::Held(KeyCode::W));
}

TEST_F(PanelTest, Picture)
{
    if (!Render::StartOffScreen(1280, 720)) GTEST_SKIP() << "no graphics on this machine";
    std::vector<uint8_t> pixels(600 * 60 * 4, 255);
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 600; ++x) {
            // Draws a sine three pixels thick: at x = 0 the rows 29, 30 and 31. It swings 25 about
            // row 30 and so stays within the 60 rows.
            const uint8_t on = std::abs(y - int(30 + 25 * std::sin(float(x) / 30))) < 2 ? 255 : 20;
            pixels[size_t(y * 600 + x) * 4] = pixels[size_t(y * 600 + x) * 4 + 1] = on;
            pixels[size_t(y * 600 + x) * 4 + 2] = 30;
        }
    bench->picture = Texture::Create(600, 60, pixels);
    for (int i = 0; i < 3; ++i) OneFrame();
    SavePicture("ui-panel.png");
    Render::Stop();
}
