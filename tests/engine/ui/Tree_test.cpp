// One screen, however its tree comes to life; what it costs the game to write into it.
#include "engine/core/Allocations.h"
#include "engine/core/Assets.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/Scene.h"
#include "engine/input/Screen.h"
#include "engine/ui/UiClip.h"
#include "tests/engine/ui/Gallery.h"
#include <gtest/gtest.h>

namespace {
struct Trees : testing::Test {
    void SetUp() override
    {
        StartGame();
        Clock::UseTestClock(1 / 60.f);
        Screen::Change(1600, 900);
    }
};

void Places(Ref<Node> node, std::vector<std::string>& out, int depth = 0)
{
    const UiRect* rect = UiRect::Of(*node);
    const Vec2 size = rect ? rect->Size() : Vec2{};
    char line[200];
    std::snprintf(line, sizeof line, "%*s%s %.1f %.1f, %.1f x %.1f", depth, "", node->name.c_str(), node->Position().x,
                  node->Position().y, size.x, size.y);
    if (depth > 0) out.push_back(line);
    for (int i = 0; i < node->ChildCount() && i < 12; ++i) Places(node->Child(i), out, depth + 1);
}
std::vector<std::string> PlacesOf(Ref<Node> root)
{
    OneFrame();
    OneFrame();
    std::vector<std::string> out;
    Places(root, out);
    return out;
}
} // namespace

TEST_F(Trees, BuiltHeldOrCopiedEverythingStandsInTheSamePlace)
{
    const auto direct = PlacesOf(Gallery().canvas->node);
    EXPECT_GT(direct.size(), 100u);

    std::unique_ptr<Gallery> held;
    {
        Authoring build;
        held = std::make_unique<Gallery>();
    }
    EXPECT_EQ(PlacesOf(held->canvas->node), direct);

    OfferTemplate("Gallery", [](Node& root) { Gallery().canvas->node->SetParent(&root); });
    const Ref<Node> copy = Instantiate(LoadAsset<Node>("Gallery")->Child(0));
    EXPECT_EQ(PlacesOf(copy), direct);

    held->canvas->node->SetActive(false);
    Screen::Change(1280, 720);
    OneFrame();
    Screen::Change(1600, 900);
    held->canvas->node->SetActive(true);
    EXPECT_EQ(PlacesOf(held->canvas->node), direct) << "after a sleep over another screen size";
}

TEST_F(Trees, WritingTheHudAllocatesNothingOnceWarm)
{
    struct Hud : Component {
        Ref<PlainText> speed;
        Ref<Image> bar;
        Ref<Slider> timeline;
        Ref<Node> needle;
        int frames = 0;
        void Frame() override
        {
            ++frames;
            char text[32];
            std::snprintf(text, sizeof text, "%d km/h", 100 + frames % 100);
            speed->SetText(text);
            speed->SetColour({1, float(frames % 10) / 10, 0, 1});
            bar->SetFill(float(frames % 60) / 60);
            timeline->SetSilently(float(frames % 60) / 60);
            needle->SetLocalAngles({0, 0, float(frames)});
        }
    };
    Gallery gallery;
    const Ref<Hud> hud = gallery.canvas->node->Add<Hud>();
    hud->speed = gallery.Value(1);
    hud->bar = NewImage("Bar", gallery.canvas->node);
    hud->bar->SetFilled(FillKind::Horizontal);
    hud->timeline = gallery.slider;
    hud->needle = hud->bar->node;
    for (int i = 0; i < 200; ++i) OneFrame();
    uint64_t bytes = 0;
    for (int i = 0; i < 200; ++i) OneFrame(), bytes += Allocations::LastFrameBytes();
    EXPECT_EQ(bytes, 0u);
}

TEST_F(Trees, AClipRunsInRealTimeAndFromTheStart)
{
    const Ref<Canvas> canvas = NewCanvas("Canvas");
    const Ref<Image> image = NewImage("Pop", canvas->node);
    const Ref<UiClip> clip = image->node->Add<UiClip>();
    clip->alpha = Curve::Line(0, 0, 0.5f, 1);
    clip->scale = Curve::Line(0, 2, 0.5f, 1);
    Clock::timeScale = 0;
    OneFrame();
    clip->Play();
    EXPECT_EQ(image->node->Get<UiGroup>()->Alpha(), 0);
    for (int i = 0; i < 15; ++i) OneFrame();
    EXPECT_NEAR(image->node->Get<UiGroup>()->Alpha(), 0.5f, 0.01f);
    EXPECT_NEAR(image->node->LocalScale().x, 1.5f, 0.01f);
    clip->Play();
    EXPECT_EQ(image->node->LocalScale().x, 2);
    for (int i = 0; i < 40; ++i) OneFrame();
    EXPECT_FALSE(clip->Playing());
    EXPECT_EQ(image->node->Get<UiGroup>()->Alpha(), 1);
}
