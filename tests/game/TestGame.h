#pragma once
// The game's services around a test car: settings, a list of cars, a save folder of its own.
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_PlayerVehicles.h"
#include "game/core/TARV_Settings.h"
#include "tests/vehicle/TestVehicle.h"
#include <gtest/gtest.h>

class TestMessages { // plain messages of the log
public:
    TestMessages() { onLog.Add<&TestMessages::OnLine>(this); }
    ~TestMessages() { onLog.Remove<&TestMessages::OnLine>(this); }
    int Count(std::string_view part) const
    {
        int count = 0;
        for (const std::string& line : lines) count += line.find(part) != std::string::npos;
        return count;
    }

private:
    void OnLine(std::string_view text, std::string_view, LogKind kind)
    {
        if (kind == LogKind::Message) lines.emplace_back(text);
    }
    std::vector<std::string> lines;
};

// An empty folder, and the game as at program start. The cars: two, the first for nothing.
inline void StartGameWithCars()
{
    const std::string folder = testing::TempDir() + "game";
    Application::UseDataFolder(folder);
    OfferAsset<TARV_Settings>("TARV_Settings", [](TARV_Settings&) {});
    for (const char* name : {"First car", "Second car"})
        OfferTemplate(name, [](Node& root) {
            BuildTestCar(root);
            root.Add<TARV_Player>();
        });
    OfferAsset<TARV_PlayerVehicles>("TARV_PlayerVehicles", [](TARV_PlayerVehicles& list) {
        list.playerVehicles = {{LoadAsset<VOKA_CarController>("First car"), 0},
                               {LoadAsset<VOKA_CarController>("Second car"), 15000}};
    });
    StartTestGame(); // closes the game before, which may save
    for (const std::string& file : Files::List(folder, "TARV_*")) Files::Delete(file);
}
