// The screen with every control, drawn off screen. The picture stays in the folder for temporary files.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/input/DeviceFeed.h"
#include "engine/render/Render.h"
#include "tests/engine/ui/Gallery.h"
#include <filesystem>
#include <gtest/gtest.h>

namespace {
void Save(const char* name, int factor = 1)
{
    const auto path = std::filesystem::temp_directory_path() / "pictures" / name;
    std::filesystem::create_directories(path.parent_path());
    const auto result = Render::Capture(path.string(), factor);
    for (int i = 0; i < 100 && !result.Done(); ++i) OneFrame();
    EXPECT_EQ(result.Get(), Render::CaptureResult::State::Written) << path;
}
Vec2 MiddleOf(Ref<Node> node) { return {node->Position().x, node->Position().y}; }
} // namespace

TEST(Picture, EveryControl)
{
    StartGame();
    Clock::UseTestClock(1 / 60.f);
    if (!Render::StartOffScreen(1280, 720)) GTEST_SKIP() << "no graphics on this machine";
    Gallery gallery;
    DeviceFeed feed;
    feed.ScreenChanged(1280, 720);
    for (int i = 0; i < 20; ++i) OneFrame();
    Save("ui-gallery.png");
    Save("ui-gallery-2x.png", 2);
    feed.MouseTo(MiddleOf(gallery.dropdown->node));
    feed.MouseButton(0, true);
    feed.MouseButton(0, false);
    OneFrame();
    feed.MouseTo(MiddleOf(gallery.dropdown->node) - Vec2{0, 60});
    for (int i = 0; i < 20; ++i) OneFrame();
    Save("ui-dropdown.png");
    Render::Stop();
}
