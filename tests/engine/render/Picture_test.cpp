// Places in pictures drawn off screen.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/render/Render.h"
#include "tests/engine/render/Street.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

namespace {
struct Picture : testing::Test {
    void SetUp() override
    {
        StartGame();
        Clock::UseTestClock(1 / 60.f);
        if (!Render::StartOffScreen(1280, 720)) GTEST_SKIP() << "no graphics on this machine";
    }
    void TearDown() override { Render::Stop(); }
};

void Save(const std::string& name, int factor = 1) // to be looked at
{
    const auto path = std::filesystem::temp_directory_path() / "pictures" / (name + ".png");
    const auto result = Render::Capture(path.string(), factor);
    for (int i = 0; i < 3000 && !result.Done(); ++i) {
        OneFrame();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}
} // namespace

TEST_F(Picture, StreetByDay)
{
    Street street;
    OneFrame();
    Save("street-day");
    street.LookFrom({3.5f, 1.5f, 3.5f}, {-1.5f, 0.6f, 0});
    Save("street-car");
    std::printf("%d triangles, %d calls\n", Render::Figures().triangles, Render::Figures().calls);
}

TEST_F(Picture, StreetByNight)
{
    Street street(true);
    OneFrame();
    Save("street-night");
    street.LookFrom({3.5f, 1.5f, 3.5f}, {-1.5f, 0.6f, 0});
    Save("street-night-car");
}

TEST_F(Picture, Looks)
{
    Render::settings.ambientOcclusion = !getenv("NOAO");
    for (bool night : {false, true}) {
        Street street(night);
        const std::string name = night ? "n-" : "d-";
        OneFrame();
        Save(name + "chase");
        street.LookFrom({2.6f, 1.3f, 3.2f}, {-1.2f, 0.6f, 0.6f});
        Save(name + "front");
        street.LookFrom({0.3f, 0.9f, -3.6f}, {-1.9f, 0.7f, -1});
        Save(name + "rear");
        street.LookFrom({-6, 3, 60}, {4, 3, 20});
        Save(name + "sun");
        street.LookFrom({-30, 25, -40}, {0, 0, 40});
        Save(name + "above");
        DestroyNow(street.root);
    }
    Render::settings = {};
}
