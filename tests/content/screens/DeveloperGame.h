#pragma once
// The shipped game as a developer starts it, worked by keys and mouse.
#include "content/Content.h"
#include "content/screens/DeveloperTools.h"
#include "engine/input/DeviceFeed.h"
#include "engine/ui/Controls.h"
#include "engine/ui/PressAt.h"
#include "engine/ui/TextGraphic.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "tests/game/TestGame.h"
#include <filesystem>

struct DeveloperGame : testing::Test {
    DeveloperGame()
    {
        const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
        const std::string folder = testing::TempDir() + "developer " + test.name();
        std::filesystem::remove_all(folder);
        Application::UseDataFolder(folder);
        OfferContent();
        StartGame();
        Clock::UseTestClock(0.02f);
    }
    ~DeveloperGame() override
    {
        for (const std::string& line : log.faults) ADD_FAILURE() << line;
        EndGame();
        TARV_Settings::Instance()->enableDebugPanel = TARV_Settings::Instance()->enableDebugMessages = false;
    }

    void Load(const char* scene, bool developer = true)
    {
        if (developer) EnableDeveloperTools();
        LoadSceneNow(scene);
        Pass(0.6f);
    }
    static TARV_GameplayManager& Gameplay() { return *TARV_GameplayManager::Instance(); }
    static Ref<VOKA_CarController> Car() { return VOKA_SceneManager::Instance()->activePlayerVehicle; }

    static void Pass(float seconds)
    {
        for (int i = 0; i < RoundToInt(seconds * 50); ++i) OneFrame();
    }
    void Hold(KeyCode key, float seconds)
    {
        feed.Key(key, true);
        Pass(seconds);
        feed.Key(key, false);
    }
    void Tap(KeyCode key)
    {
        Hold(key, 0.02f);
        OneFrame();
    }
    void Click(Ref<Control> control) // a slider goes to its middle
    {
        EXPECT_TRUE(control->IsInteractable()) << control->node->name;
        EXPECT_EQ(PressAt(feed, control->node), "");
        Pass(0.04f);
    }
    int TakeFaults(std::string_view part)
    {
        return int(std::erase_if(log.faults, [&](const std::string& line) { return line.find(part) != line.npos; }));
    }

    TestLog log;
    TestMessages messages;
    DeviceFeed feed;
};

inline testing::AssertionResult Reads(Ref<TextGraphic> text, std::string_view part)
{
    if (text->GetText().find(part) != std::string::npos) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it reads: " << text->GetText();
}
