// The older recorder: a drive under a name, on disk, and driven again.
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/replay/VOKA_RecordIO.h"
#include "vehicle/replay/VOKA_Records.h"
#include "vehicle/replay/VOKA_ReplayClipIO.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

struct Recorder : testing::Test {
    Recorder()
    {
        Application::UseDataFolder(testing::TempDir() + "records");
        for (const std::string& path : Files::List(folder, "*")) Files::Delete(path);
        OfferAsset<VOKA_Records>("VOKA_Records", [](VOKA_Records& records) { records.records.clear(); });
        StartTestGame();
        BuildTestPlane();
        car = NewTestCar();
        recorder = NewNode("Recorder", car->node)->Add<VOKA_Recorder>();
    }
    ~Recorder() override { EndGame(); }

    static void Steps(int count)
    {
        for (int i = 0; i < count; i++) OneFrame();
    }

    const std::string folder = testing::TempDir() + "records/Replays";
    TestLog log;
    Ref<VOKA_CarController> car;
    Ref<VOKA_Recorder> recorder;
};

TEST_F(Recorder, DrivesTheRecordAgain)
{
    TestDriver driver(car);
    driver.Drive(1, {});
    const Vec3 start = driver.Position();
    recorder->Record();
    driver.Drive(4, {1, 0, 0.1f});
    const Vec3 end = driver.Position();
    recorder->Record();
    ASSERT_TRUE(recorder->recorded);
    EXPECT_EQ(recorder->recorded->recordName, "0_Test car");
    EXPECT_EQ(recorder->recorded->inputs.size(), 200u);

    recorder->Play();
    EXPECT_EQ(recorder->mode, VOKA_Recorder::RecorderMode::Play);
    Steps(1);
    EXPECT_LT(Distance(driver.Position(), start), 0.5f);
    Steps(196);
    EXPECT_LT(Distance(driver.Position(), end), 3);
    Steps(10);
    EXPECT_EQ(recorder->mode, VOKA_Recorder::RecorderMode::Neutral);
    EXPECT_FALSE(car->Gearbox()->overrideGear || car->Inputs()->overrideExternalInputs);

    recorder->Play();
    Steps(5);
    recorder->Play(); // ends it
    EXPECT_FALSE(car->Gearbox()->overrideGear);

    recorder->Play();
    Steps(5);
    recorder->node->SetActive(false);
    Steps(5);
    EXPECT_FALSE(car->Gearbox()->overrideGear || car->Inputs()->overrideExternalInputs);
    for (const std::string& line : log.faults) ADD_FAILURE() << line;
}

TEST_F(Recorder, ScriptsStartAndStopIt)
{
    VOKA::StartStopRecord(car);
    Steps(20);
    VOKA::StartStopRecord(car);
    VOKA::StartStopReplay(car);
    EXPECT_EQ(recorder->mode, VOKA_Recorder::RecorderMode::Play);
    VOKA::StopRecordReplay(car);
    EXPECT_EQ(recorder->mode, VOKA_Recorder::RecorderMode::Neutral);
}

TEST_F(Recorder, AFolderThatCannotBeListedIsReported)
{
    const std::string data = testing::TempDir() + "records in the way";
    Application::UseDataFolder(data);
    for (const char* name : {"Replays", "VOKA_Replays"}) std::ofstream(Files::Join(data, name)) << "no folder";
    EXPECT_TRUE(VOKA_RecordIO::LoadAll().empty() && VOKA_ReplayClipIO::List().empty());
    EXPECT_EQ(log.Count("VOKA_RecordIO: failed to load replays: "), 1);
    EXPECT_EQ(log.Count("VOKA_ReplayClipIO: the saved clips could not be listed: "), 1);
}

TEST_F(Recorder, NoRecordReplacesAnother)
{
    for (int i = 0; i < 2; i++) {
        recorder->Record();
        Steps(5);
        recorder->Record();
    }
    EXPECT_EQ(recorder->recorded->recordName, "1_Test car");
    ASSERT_TRUE(Files::Delete(folder + "/0_Test car.json"));
    VOKA_Records::Instance()->records.clear();
    EndGame();
    StartTestGame(); // one file is left, so the next number would be that one's
    EXPECT_EQ(VOKA_Records::Instance()->records.size(), 1u);
    car = NewTestCar();
    recorder = NewNode("Recorder", car->node)->Add<VOKA_Recorder>();
    recorder->Record();
    Steps(5);
    recorder->Record();
    EXPECT_EQ(recorder->recorded->recordName, "2_Test car");
}

TEST_F(Recorder, DamagedFilesHarmNobody)
{
    ASSERT_TRUE(Files::CreateFolders(folder));
    const auto write = [&](const char* name, const char* text) {
        ASSERT_TRUE(Files::WriteText(folder + "/" + name, text));
    };
    write("a.json", "no json");
    write("b.json", R"({"recordName":"half","inputs":[{}]})");
    write("c.json", R"({"recordName":"wild","inputs":[{"currentGear":99,"gearState":77,"throttleInput":1e30},{}],
        "transforms":[{"position":{"x":8,"y":1,"z":0},"rotation":{"x":0,"y":0,"z":0,"w":0}}],
        "rigids":[{"velocity":{"x":1e30,"y":0,"z":-3e38}}]})");
    write("d.json", R"({"recordName":"nowhere","inputs":[{}],"transforms":[{"position":{"x":1e30}}],"rigids":[{}]})");
    const auto clips = VOKA_RecordIO::LoadAll();
    ASSERT_EQ(clips.size(), 1u);
    EXPECT_EQ(clips[0].inputs.size(), 1u);
    EXPECT_EQ(clips[0].transforms[0].rotation.w, 1);
    EXPECT_EQ(clips[0].inputs[0].gearState, VOKA_Gearbox::GearState::InForwardGear);
    recorder->Play(clips[0]);
    EXPECT_EQ(car->node->Position().x, 8) << "a single place is a beginning, too";
    EXPECT_LT(car->Gearbox()->currentGear, 6);
    Steps(50);
    EXPECT_LT(Length(car->node->Position()), 1000);
    EXPECT_TRUE(std::isfinite(car->engineRPM));
    EXPECT_LT(Length(car->Rigid()->Velocity()), 400);
}

} // namespace
