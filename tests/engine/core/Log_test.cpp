#include "engine/core/Log.h"

#include "engine/core/Event.h"
#include "engine/core/Files.h"

#include <gtest/gtest.h>

#include <thread>

namespace {
struct LineListener {
    std::vector<std::string> heard;
    void Hear(std::string_view text, std::string_view, LogKind kind)
    {
        heard.push_back(std::to_string(static_cast<int>(kind)) + std::string(text));
    }
    void Echo(std::string_view text, std::string_view, LogKind)
    {
        LogWarning("echo of " + std::string(text.substr(0, 20)));
    }
    void Leave()
    {
        onLog.Remove<&LineListener::Leave>(this);
        heard.push_back("left");
    }
    void Fail() { throw std::runtime_error("listener"); }
};
} // namespace

TEST(Log, ListenersMayLogLeaveOrThrow)
{
    LineListener leaving, failing, echoing, last;
    onLog.Add<&LineListener::Leave>(&leaving);
    onLog.Add<&LineListener::Fail>(&failing);
    onLog.Add<&LineListener::Echo>(&echoing);
    onLog.Add<&LineListener::Hear>(&last);
    LogError("one");
    Notice("the platform's own");
    std::thread([] { LogMessage("from afar"); }).join();
    const size_t before = last.heard.size();
    DeliverLogLines();
    onLog.Remove<&LineListener::Fail>(&failing);
    onLog.Remove<&LineListener::Echo>(&echoing);
    onLog.Remove<&LineListener::Hear>(&last);
    EXPECT_EQ(leaving.heard.size(), 1u);
    EXPECT_EQ(std::count(last.heard.begin(), last.heard.end(), "0one"), 1);
    EXPECT_EQ(std::count(last.heard.begin(), last.heard.end(), "2echo of one"), 1);
    EXPECT_GT(last.heard.size(), before) << "lines of other threads come with the next frame";
    EXPECT_EQ(last.heard.back(), "3from afar");
    EXPECT_EQ(onLog.Count(), 0);
}

TEST(Log, FileHoldsEachLineAtOnceWithoutColourMarkup)
{
    const std::string path = testing::TempDir() + "log_test.log";
    EXPECT_TRUE(OpenLogFile(path));
    LogWarning("tyre <color=red>hot</color>, <color=#FF0000>1 < 2</color> <color=<colo");
    std::string text;
    EXPECT_TRUE(Files::ReadText(path, text));
    EXPECT_TRUE(text.ends_with("Warning: tyre hot, 1 < 2 <color=<colo\n")) << text;
    EXPECT_TRUE(OpenLogFile(path)); // the next game
    std::string kept;
    EXPECT_TRUE(Files::ReadText(path + ".old", kept));
    EXPECT_EQ(kept, text);
    EXPECT_FALSE(OpenLogFile("/proc/nowhere/game.log"));
}
