#include "engine/core/NumberText.h"
#include "game/devtools/TARV_DebugConsole.h"
#include "game/devtools/TARV_PrototypeRunner.h"
#include "game/devtools/TARV_PrototypeUI.h"
#include "game/devtools/TARV_VehiclePrototypeManager.h"
#include "game/devtools/TARV_VehicleTelemetry.h"
#include "tests/content/screens/DeveloperGame.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"
#include <sstream>

namespace {

struct Prototypes : DeveloperGame {
    static void Hit()
    {
        Car()->Damage()->ApplyImpact(Car()->node->PointToWorld({0, 0.2f, 2}), {0, 0, -1}, 20000, true, 0);
    }
    static void LayOnItsSide() { VOKA::Transport(Car(), {0, 1.5f, 0}, Euler(0, 40, 90)); }
    static bool Followed() { return Any<VOKA_Camera>()->cameraTarget.playerVehicle == Car(); }

    static std::vector<std::vector<float>> Numbers(std::istream& lines)
    {
        std::vector<std::vector<float>> rows;
        for (std::string line; std::getline(lines, line);) {
            std::istringstream cells(line);
            rows.emplace_back();
            for (std::string cell; std::getline(cells, cell, ',');)
                EXPECT_TRUE(ParseNumber(cell, rows.back().emplace_back())) << line;
        }
        return rows;
    }
};

TEST_F(Prototypes, TheRunnerAndItsKeys)
{
    Load("Prototype runner");
    const Ref<TARV_PrototypeRunner> runner = TARV_PrototypeRunner::Instance();
    const Ref<TARV_PrototypeUI> overlay = Any<TARV_PrototypeUI>();
    Tap(KeyCode::Minus);
    EXPECT_EQ(overlay->vehicleSelector->Index(), int(runner->vehiclePrefabs.size()) - 1);
    Tap(KeyCode::Equals);
    EXPECT_EQ(runner->CurrentIndex(), 0);
    overlay->vehicleSelector->SetIndex(2);
    Pass(0.5f);
    EXPECT_EQ(All<VOKA_CarController>().size(), 1u);
    EXPECT_TRUE(Car() == runner->CurrentVehicle() && Followed());
    EXPECT_TRUE(Reads(overlay->telemetryText, "Intact"));
    Hold(KeyCode::W, 2);
    EXPECT_GT(Car()->speed, 15);

    Hit();
    Pass(0.1f);
    EXPECT_TRUE(Reads(overlay->telemetryText, "Damaged"));
    Tap(KeyCode::R);
    Pass(3);
    EXPECT_TRUE(Reads(overlay->telemetryText, "Intact"));
    LayOnItsSide();
    Tap(KeyCode::F);
    EXPECT_LT(Angle(Car()->node->Rotation(), Euler(0, 40, 0)), 3);
    Tap(KeyCode::Space);
    EXPECT_LT(Distance(Car()->node->Position(), runner->spawnPoint->Position()), 0.5f);

    feed.Key(KeyCode::LeftShift, true);
    Tap(KeyCode::A);
    Tap(KeyCode::Tab);
    feed.Key(KeyCode::LeftShift, false);
    Pass(0.1f);
    EXPECT_FLOAT_EQ(Clock::timeScale, 0.3f);
    EXPECT_FLOAT_EQ(Clock::fixedStep, 0.006f);
    LoadSceneNow("Prototype manager");
    EXPECT_EQ(Clock::fixedStep, 0.02f);
}

TEST_F(Prototypes, TheManagerSwapsCarsWhileTheyDrive)
{
    Load("Prototype manager");
    const Ref<TARV_VehiclePrototypeManager> bench = TARV_VehiclePrototypeManager::Instance();
    EXPECT_EQ(bench->vehicleDropdown->Options().back(), "Sport Coupe");
    Hold(KeyCode::W, 4);
    const Vec3 place = Car()->Rigid()->Position(), velocity = Car()->Rigid()->Velocity();
    ASSERT_GT(Length(velocity), 10);
    bench->SpawnVehicle("Coupe");
    EXPECT_LT(Distance(Car()->Rigid()->Position(), place), 0.2f);
    EXPECT_TRUE(Identical(Car()->Rigid()->Velocity(), velocity));
    Hold(KeyCode::W, 1);
    EXPECT_GT(Car()->Rigid()->Velocity().z, velocity.z * 0.9f);
    EXPECT_TRUE(Reads(bench->debugText, "Sport_Coupe</color>"));

    Tap(KeyCode::C); // the camera on the hood outlives the car
    for (const auto& [key, index] :
         {std::pair{KeyCode::Y, 0}, {KeyCode::Digit3, 2}, {KeyCode::T, 1}, {KeyCode::Digit9, 1}}) {
        Tap(key);
        EXPECT_EQ(bench->GetCurrentVehicleIndex(), index);
        EXPECT_TRUE(Car() == bench->GetCurrentController() && Followed());
    }
    LayOnItsSide();
    Tap(KeyCode::R);
    EXPECT_LT(Angle(Car()->node->Rotation(), Quat()), 3);
    Hit();
    Tap(KeyCode::H);
    Pass(3);
    Tap(KeyCode::K);
    Hit();
    EXPECT_TRUE(Car()->Damage()->repaired);
    Tap(KeyCode::Tab);
    EXPECT_FALSE(bench->debugPanel->ActiveInTree());
}

TEST_F(Prototypes, WhatTheManagerDoesForScripts)
{
    Load("Prototype manager");
    const Ref<TARV_VehiclePrototypeManager> bench = TARV_VehiclePrototypeManager::Instance();
    const Ref<TARV_VehicleTelemetry> telemetry = Any<TARV_VehicleTelemetry>();
    bench->StartTelemetryRecording();
    Hold(KeyCode::W, 2);
    bench->StopTelemetryRecording();
    EXPECT_NEAR(telemetry->GetAverageSpeed() / telemetry->GetMaxSpeed(), 0.5f, 0.25f);
    telemetry->ClearData();
    bench->ExportTelemetry();
    EXPECT_EQ(TakeFaults("No telemetry "), 2);

    bench->ResetVehiclePosition();
    EXPECT_LT(Distance(Car()->Rigid()->Position(), bench->spawnPoint->Position()), 0.5f);
    bench->ReloadScene();
    Pass(0.2f);
    EXPECT_TRUE(!bench && Car());
}

TEST_F(Prototypes, TelemetryOfAShortDrive)
{
    Load("Prototype manager", false);
    Tap(KeyCode::G);
    feed.Key(KeyCode::W, true);
    Pass(3);
    Hold(KeyCode::A, 1);
    feed.Key(KeyCode::W, false);
    Tap(KeyCode::G);
    const std::string folder = Files::Join(Application::ApplicationFolder(), "TARV/Telemetry");
    EXPECT_TRUE(Any<TARV_DebugConsole>()->messages.back().message.starts_with("Telemetry recording stopped and exp"));
    std::string text, header;
    ASSERT_TRUE(Files::ReadText(Files::List(folder, "Telemetry_Hatchback_20*_*.csv").at(0), text));
    std::istringstream lines(text);
    std::getline(lines, header);
    EXPECT_EQ(header, "Timestamp,Speed,RPM,Gear,Throttle,Brake,Steer,Handbrake,VelX,VelY,VelZ,DriftAngle,"
                      "EngineTorque,SlipAngle,PosX,PosY,PosZ");
    const std::vector<std::vector<float>> rows = Numbers(lines);
    ASSERT_NEAR(double(rows.size()), 41, 1);
    float way = 0;
    for (const std::vector<float>& row : rows) {
        ASSERT_EQ(row.size(), 17u);
        EXPECT_NEAR(row[1], std::hypot(row[8], row[10]) * 3.6f, 2);
        EXPECT_TRUE(row[2] > 500 && row[2] < 8000);
        EXPECT_EQ(row[11], std::fabs(row[13]));
        way += row[10] * 0.1f;
    }
    EXPECT_NEAR(rows.back()[16], way, 1.5f);
    EXPECT_TRUE(rows.back()[1] > 30 && rows.back()[6] < -0.1f && rows.back()[14] < 0) << "fast, and to the left";
    const Ref<TARV_VehicleTelemetry> telemetry = Any<TARV_VehicleTelemetry>();
    EXPECT_NEAR(telemetry->GetMaxSpeed(), rows.back()[1], 5);
    EXPECT_EQ(std::ranges::count(telemetry->GetCSVData(), ','), 9 * (int(rows.size()) + 1));

    const std::string usual = std::exchange(Application::dataFolder, "/proc/nowhere");
    Tap(KeyCode::G);
    Pass(0.3f);
    Tap(KeyCode::G);
    Application::dataFolder = usual;
    EXPECT_EQ(TakeFaults("No telemetry file was written"), 1);
    EXPECT_EQ(messages.Count("Failed to export telemetry: "), 1);
    EXPECT_EQ(messages.Count("Telemetry exported") + messages.Count("stopped and exported"), 2) << "of the first file";
}

} // namespace
