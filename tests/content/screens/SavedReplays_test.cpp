// A replay is saved, the game is started anew, and the clip is played from the menu.
#include "content/Content.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/render/Render.h"
#include "engine/ui/TextGraphic.h"
#include "tests/content/screens/PlayerHands.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/replay/VOKA_ReplayClipIO.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"
#include "vehicle/replay/VOKA_UI_ReplayClipList.h"
#include <filesystem>

namespace {

struct SavedReplays : testing::TestWithParam<const char*>, PlayerHands {
    SavedReplays()
    {
        Application::UseDataFolder(testing::TempDir() + "saved replays " + std::to_string(Application::ProcessId()));
        for (const std::string& clip : VOKA_ReplayClipIO::List()) Files::Delete(clip);
        OfferContent();
        Start();
    }
    ~SavedReplays() override { EndGame(); }

    void Start()
    {
        StartGame();
        Clock::UseTestClock(0.02f);
        Render::StartWithout(1280, 720);
        LoadSceneNow(GetParam());
        Pass(0.5f);
    }
    void OpenTheList()
    {
        Tap(KeyCode::Escape);
        Pass(0.3f);
        Press("Saved replays");
    }
    static Vec3 CarPosition() { return VOKA_SceneManager::Instance()->activePlayerVehicle->Rigid()->Position(); }
    static std::string Status() { return std::string(Any<VOKA_UI_ReplayClipList>()->statusText->GetText()); }
};

TEST_P(SavedReplays, PlayAfterARestart)
{
    feed.Key(KeyCode::W, true);
    Pass(5);
    feed.Key(KeyCode::W, false);
    Tap(KeyCode::P);
    const Vec3 end = CarPosition();
    Pass(0.3f);
    Press("Save");
    Press("Exit");
    ASSERT_EQ(VOKA_ReplayClipIO::List().size(), 1u);
    const std::string name = std::filesystem::path(VOKA_ReplayClipIO::List()[0]).stem().string();
    EndGame();

    ASSERT_TRUE(Files::WriteText(Files::Join(VOKA_ReplayClipIO::Folder(), "Torn.vokareplay"), "VOKA"));
    std::unique_ptr<VOKA_ReplayClip> clip;
    std::string path, error;
    ASSERT_TRUE(VOKA_ReplayClipIO::Load(VOKA_ReplayClipIO::List()[1], clip, error));
    clip->name = clip->sceneName = "Feature lab";
    ASSERT_TRUE(VOKA_ReplayClipIO::Save(*clip, path, error));
    Start();
    const Vec3 start = CarPosition();
    ASSERT_GT(Distance(start, end), 3);
    OpenTheList();
    EXPECT_FALSE(Seen("Feature lab")); // here the car would drive through houses
    Press("Torn");
    EXPECT_NE(Status(), "");
    Press(name);
    const Ref<VOKA_ReplayDirector> director = VOKA_ReplayDirector::Current;
    ASSERT_TRUE(director->IsPlayingClip() && director->IsStepping());
    for (int frame = 0; frame < 1000 && director->IsStepping(); frame++) OneFrame();
    EXPECT_LT(Distance(CarPosition(), end), 1);

    Tap(KeyCode::Escape);
    Pass(0.3f);
    EXPECT_FALSE(VOKA_ReplayDirector::IsActive);
    EXPECT_EQ(Clock::timeScale, 1);
    EXPECT_LT(Distance(CarPosition(), start), 0.2f);
    OpenTheList(); // the menu is at its first page again
    EXPECT_TRUE(Seen(name));
}

INSTANTIATE_TEST_SUITE_P(Scenes, SavedReplays, testing::Values("Town", "Test field"));

} // namespace
