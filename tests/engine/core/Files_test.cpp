#include "engine/core/Files.h"

#include "engine/core/Application.h"
#include "engine/core/Bytes.h"
#include "engine/core/Event.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/Ticks.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <thread>
#include <unistd.h>

namespace {
std::string logged; // kind and text of every line
void Hear(std::string_view text, std::string_view, LogKind kind)
{
    logged += std::to_string(static_cast<int>(kind)) + std::string(text) + '\n';
}

class DataFolder : public testing::Test {
protected:
    void SetUp() override
    {
        folder = testing::TempDir() + "data_" + std::to_string(getpid());
        std::filesystem::remove_all(folder);
        ASSERT_TRUE(Files::CreateFolders(folder + "/sub"));
        logged.clear();
        onLog.Add<&Hear>();
    }
    void TearDown() override
    {
        onLog.Remove<&Hear>();
        Files::Settle();
        std::filesystem::remove_all(folder);
    }
    std::string folder;
};

struct Settings {
    float volume = 0.8f;
    int language = 2;
    FIELDS(void, volume, language)
};
} // namespace

TEST_F(DataFolder, OperationsSeeWhatWasJustWritten)
{
    const std::string a = folder + "/a.json", b = folder + "/sub/b.json";
    std::string text;
    EXPECT_TRUE(Files::WriteText(a, "one"));
    EXPECT_TRUE(Files::Copy(a, b));
    EXPECT_TRUE(Files::WriteText(a, "two"));
    EXPECT_TRUE(Files::ReadText(a, text));
    EXPECT_EQ(text, "two");
    EXPECT_TRUE(Files::ReadText(b, text));
    EXPECT_EQ(text, "one");
    EXPECT_EQ(Files::Size(a), 3);
    EXPECT_FALSE(Files::CreateNew(a, {}));
    EXPECT_TRUE(Files::CreateNew(folder + "/c.txt", {}));
    EXPECT_FALSE(Files::CreateNew(folder + "/c.txt", {}));
    EXPECT_EQ(Files::List(folder, "*.json"), std::vector{a});
    EXPECT_EQ(Files::List(folder).size(), 2u);
    const int64_t time = UtcTicks() - 777 * ticksPerSecond;
    EXPECT_TRUE(Files::SetLastWriteTime(a, time));
    EXPECT_EQ(Files::LastWriteTime(a), time);
    Files::Settle();
    EXPECT_EQ(Files::LastWriteTime(a), time);
    EXPECT_TRUE(Files::WriteText(a, "three"));
    EXPECT_TRUE(Files::Delete(a));
    EXPECT_FALSE(Files::Exists(a));
    Files::Settle();
    EXPECT_FALSE(Files::Exists(a)) << "a deleted file must not come back";
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2) << "no temporary file stays";
    EXPECT_TRUE(Files::WriteText(folder + "/bom.txt", "\xEF\xBB\xBFx"));
    EXPECT_TRUE(Files::ReadText(folder + "/bom.txt", text));
    EXPECT_EQ(text, "x");
}

TEST_F(DataFolder, FailuresSayWhatAndWhy)
{
    std::string text = "kept";
    EXPECT_EQ(Files::ReadText(folder + "/none", text).error, folder + "/none can't be read: No such file or directory");
    EXPECT_EQ(text, "kept");
    EXPECT_NE(Files::ReadText(folder, text).error, "");
    EXPECT_NE(Files::WriteText(folder + "/none/x", "").error, "");
    EXPECT_NE(Files::WriteText(folder + "/sub", "").error, "");
    EXPECT_EQ(Files::WriteText("/dev/full/x", "").error, "/dev/full/x can't be written: Not a directory");
    EXPECT_EQ(Files::SafeName("a/b\\c:d*?\"<>|\x01ü"), "a_b_c_d_______ü");
}

TEST_F(DataFolder, ANumberOfWritesASecondHoldsUpNoFrame)
{
    const std::string save(60'000, 's');
    std::vector<double> times; // ms
    for (int i = 0; i < 200; i++) {
        const Stopwatch watch;
        Files::Copy(folder + "/save", folder + "/save.backup");
        Files::WriteText(folder + "/save", save);
        times.push_back(watch.Milliseconds());
    }
    std::sort(times.begin(), times.end());
    EXPECT_LT(times[180], 8) << "a busy machine may stop us now and then, a wait for the disk comes each time";
}

// A program that is killed at any moment leaves the old or the new content.
TEST_F(DataFolder, KilledWhileWriting)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const std::string path = testing::TempDir() + "killed_" + "save";
    const std::string preferences = testing::TempDir() + "killed_preferences";
    for (const int after : {3, 11, 24, 57}) { // ms
        const auto writeUntilKilled = [&] {
            std::thread([after] {
                std::this_thread::sleep_for(std::chrono::milliseconds(after));
                kill(getpid(), SIGKILL);
            }).detach();
            Preferences::Open(preferences);
            for (char letter = 'a';; letter = letter == 'z' ? 'a' : static_cast<char>(letter + 1)) {
                Files::WriteText(path, std::string(700'000, letter));
                Preferences::SetText("dents", std::string(5'000'000, letter));
                Preferences::SetInt("letter", letter);
                Preferences::Flush();
            }
        };
        EXPECT_EXIT(writeUntilKilled(), testing::KilledBySignal(SIGKILL), "");
        std::string text;
        if (Files::ReadText(path, text)) {
            EXPECT_EQ(text.size(), 700'000u);
            EXPECT_EQ(text.find_first_not_of(text[0]), text.npos);
        }
        Preferences::Open(preferences);
        const std::string dents = Preferences::GetText("dents", "none");
        EXPECT_TRUE(dents == "none" || dents.size() == 5'000'000) << dents.size();
        EXPECT_EQ(dents == "none" ? dents.npos : dents.find_first_not_of(dents[0]), dents.npos);
        EXPECT_EQ(logged, "") << "no damaged preferences";
    }
    Files::DeleteUnfinished(testing::TempDir());
    EXPECT_TRUE(Files::Delete(path));
    std::filesystem::remove_all(preferences);
    Preferences::Open(folder);
}

TEST_F(DataFolder, PreferencesStayAcrossRuns)
{
    const std::string dents(3'000'000, 'd');
    Preferences::Open(folder);
    Preferences::SetInt("", 4);
    Preferences::SetFloat("half/of it", 0.1f);
    Preferences::SetText("grows", "short");
    Preferences::SetText("shrinks", dents);
    Preferences::SetText("gone", dents);
    Preferences::Flush();
    Preferences::SetText("grows", dents);
    Preferences::SetText("shrinks", "short");
    Preferences::Delete("gone");
    Preferences::Flush();
    Files::Settle();
    const int64_t shared = Files::LastWriteTime(folder + "/preferences.json");
    Preferences::Open(folder); // the next run
    EXPECT_EQ(Preferences::GetInt(""), 4);
    EXPECT_EQ(Preferences::GetFloat("half/of it"), 0.1f);
    EXPECT_EQ(Preferences::GetText("grows"), dents);
    EXPECT_EQ(Preferences::GetText("shrinks"), "short");
    EXPECT_FALSE(Preferences::Has("gone"));
    EXPECT_EQ(Preferences::GetInt("half/of it", 9), 9) << "another type gives the default";
    Preferences::SetText("grows", dents + "d");
    Preferences::SetInt("", 4);
    Preferences::Flush();
    Files::Settle();
    EXPECT_EQ(Files::LastWriteTime(folder + "/preferences.json"), shared) << "dents alone don't rewrite all the rest";
    EXPECT_EQ(logged, "");
}

TEST_F(DataFolder, DamagedPreferencesAreKeptAndTold)
{
    Preferences::Open(folder);
    for (int i = 0; i < 100; i++) Preferences::SetInt("key" + std::to_string(i), i);
    Preferences::Flush();
    const std::string path = folder + "/preferences.json";
    std::string whole;
    ASSERT_TRUE(Files::ReadText(path, whole));
    Files::WriteText(path, whole.substr(0, whole.size() / 2));
    Preferences::Open(folder);
    EXPECT_EQ(Preferences::GetInt("key7", -1), -1);
    const auto kept = Files::List(folder, "preferences.json.damaged-*");
    ASSERT_EQ(kept.size(), 1u);
    std::string text;
    EXPECT_TRUE(Files::ReadText(kept[0], text));
    EXPECT_EQ(text, whole.substr(0, whole.size() / 2));
    EXPECT_TRUE(logged.starts_with("2The preferences are damaged")) << logged;
    EXPECT_NE(logged.find(kept[0]), logged.npos);
    Preferences::SetInt("key7", 8);
    Preferences::Flush();
    Preferences::Open(folder);
    EXPECT_EQ(Preferences::GetInt("key7", -1), 8);
}

TEST_F(DataFolder, SettingsWithMistakesTellThemAndKeepDefaults)
{
    const std::string path = folder + "/settings.json";
    Settings settings;
    const auto read = [&](std::string_view text) {
        Files::WriteText(path, text);
        settings = {};
        return ReadJsonFile(path, settings).Report();
    };
    EXPECT_EQ(read("{\n \"volume\": 0.5,\n \"language\" 1\n}"), path + ", line 3: a colon is missing");
    EXPECT_EQ(settings.volume, 0.8f);
    EXPECT_EQ(read("{\"volume\": \"loud\",\n\"language\": 1}"),
              path + ", line 1: volume should be a number but is a text; the default stays");
    EXPECT_EQ(settings.volume, 0.8f);
    EXPECT_EQ(settings.language, 1);
    EXPECT_EQ(read("{\"volume\": 0.5}"), path + " has no language; the default stays");
    EXPECT_EQ(settings.language, 2);
    EXPECT_EQ(ReadJsonFile(folder + "/none.json", settings).Report(),
              folder + "/none.json can't be read: No such file or directory");
}

TEST_F(DataFolder, AFolderThatCannotBeWrittenIsToldOnce)
{
    Files::WriteText(folder + "/file", "");
    Files::Settle();
    Application::UseDataFolder(folder + "/file/data");
    EXPECT_FALSE(Application::canSave);
    Preferences::SetInt("x", 5);
    Preferences::Flush();
    Preferences::SetInt("x", 6);
    Preferences::Flush();
    EXPECT_EQ(Preferences::GetInt("x"), 6) << "the game goes on";
    EXPECT_EQ(std::count(logged.begin(), logged.end(), '\n'), 1) << logged;
    EXPECT_TRUE(logged.starts_with("0The data folder can't be used")) << logged;
    Application::UseDataFolder(folder);
    EXPECT_TRUE(Application::canSave);
}

TEST(Bytes, ValuesKeepTheirBitsAndLengthsAreTested)
{
    ByteWriter writer;
    const uint32_t oddNumber = 0x7fc12345; // a not-a-number with a payload
    float odd;
    std::memcpy(&odd, &oddNumber, 4);
    writer.Write(odd);
    writer.Write(int16_t{-2});
    writer.Text(std::string(300, 'x'));
    EXPECT_EQ(writer.bytes.size(), 4u + 2 + 2 + 300);
    EXPECT_EQ(writer.bytes[4], 0xFE);
    ByteReader reader(writer.bytes);
    const float back = reader.Read<float>();
    EXPECT_EQ(std::memcmp(&back, &odd, 4), 0);
    EXPECT_EQ(reader.Read<int16_t>(), -2);
    EXPECT_EQ(reader.Text().size(), 300u);
    EXPECT_EQ(reader.Left(), 0u);
    EXPECT_THROW(reader.Read<uint8_t>(), BytesEnded);
    const std::vector<uint8_t> absurd{0xff, 0xff, 0xff, 0xff, 0x07, 'a'}, endless(6, 0xff);
    EXPECT_THROW(ByteReader(absurd).Text(), BytesEnded);
    EXPECT_THROW(ByteReader(endless).Length(), std::length_error);
}
