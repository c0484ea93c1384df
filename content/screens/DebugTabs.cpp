#include "content/screens/DebugTabs.h"
#include "content/screens/ToolPieces.h"
#include "game/devtools/AuthorsView.h"
#include "game/devtools/TARV_DebugModule_Mission.h"
#include "game/devtools/TARV_DebugModule_Multiplayer.h"
#include "game/devtools/TARV_DebugModule_Performance.h"
#include "game/devtools/TARV_DebugModule_Vehicle.h"
#include <tuple>

using namespace tool;

namespace {
constexpr float pageHeight = 396, controlsWidth = 310;

struct Page {
    Ref<Node> controls, readOuts; // two columns
};

template<class Tab> void AddTab(const char* name, Ref<Node> panel, Ref<Node> window, void (*fill)(Tab&, Page))
{
    const Ref<Tab> tab = NewNode(std::string(name) + " tab", panel)->Add<Tab>();
    tab->contentPanel = AddRow(window, pageHeight);
    tab->contentPanel->name = std::string(name) + " page";
    const Ref<Stack> columns = tab->contentPanel->template Get<Stack>();
    columns->spacing = 14;
    columns->expandWidth = false;
    fill(*tab, {AddColumn(tab->contentPanel, controlsWidth), AddColumn(tab->contentPanel, 378)});
}

void FillMissions(TARV_DebugModule_Mission& tab, Page page)
{
    tab.missionDropdown = AddDropdown("Mission list", page.controls);
    tab.startMissionButton = AddButton(page.controls, "Start Mission", ButtonLook::Accent);
    const Ref<Node> ends = AddRow(page.controls);
    tab.completeMissionButton = AddButton(ends, "Complete");
    tab.failMissionButton = AddButton(ends, "Fail");
    tab.cancelMissionButton = AddButton(ends, "Cancel");

    AddHeading(page.controls, "TIME AND REWARD");
    std::tie(tab.timerSlider, tab.timerText) = AddSlider("Timer", page.controls, "01:30");
    tab.infiniteTimerToggle = AddToggle(page.controls, "Infinite timer");
    const Ref<Node> reward = AddRow(page.controls);
    tab.rewardOverrideInput = AddField("Reward", reward);
    tab.applyRewardButton = AddButton(reward, "Apply");

    AddHeading(page.controls, "SHORTCUTS");
    const Ref<Node> cuts = AddRow(page.controls);
    tab.skipCheckpointButton = AddButton(cuts, "Skip");
    tab.skipCheckpointButtonText = LabelOf(tab.skipCheckpointButton);
    tab.teleportToObjectiveButton = AddButton(cuts, "Teleport");
    tab.autoCompleteToggle = AddToggle(page.controls, "Auto-complete");

    tab.currentMissionText = AddCard("Mission", page.readOuts, 4);
    tab.objectivesText = AddCard("Objectives", page.readOuts, 5);
    tab.missionStatsText = AddCard("Statistics", page.readOuts, 5);
}

void AddRoomControls(TARV_DebugModule_Multiplayer& tab, Ref<Node> column)
{
    tab.roomNameInput = AddField("Room name", column);
    const Ref<Node> enter = AddRow(column), other = AddRow(column);
    tab.createRoomButton = AddButton(enter, "Create");
    tab.joinRoomButton = AddButton(enter, "Join");
    tab.joinRandomButton = AddButton(enter, "Random");
    tab.debugRoomButton = AddButton(other, "Debug Room");
    tab.leaveRoomButton = AddButton(other, "Leave");
    std::tie(tab.maxPlayersSlider, tab.maxPlayersText) = AddSlider("Max players", column, "");
    tab.maxPlayersSlider->SetWholeNumbers(true);
    const Ref<Node> flags = AddRow(column);
    flags->Get<Stack>()->spacing = 24;
    tab.roomVisibleToggle = AddToggle(flags, "Visible");
    tab.roomOpenToggle = AddToggle(flags, "Open");
    const Ref<Node> master = AddRow(column);
    tab.spawnAIButton = AddButton(master, "Spawn AI");
    tab.kickAllButton = AddButton(master, "Kick All");
}

void FillMultiplayer(TARV_DebugModule_Multiplayer& tab, Page page)
{
    const Ref<Node> line = AddRow(page.controls);
    tab.connectButton = AddButton(line, "Connect", ButtonLook::Accent);
    tab.disconnectButton = AddButton(line, "Disconnect");
    tab.networkModeToggle = AddToggle(page.controls, "Mode");
    tab.networkModeText = LabelOf(tab.networkModeToggle);
    tab.autoReconnectToggle = AddToggle(page.controls, "Auto-reconnect", true);
    AddHeading(page.controls, "ROOM");
    AddRoomControls(tab, page.controls);

    const Ref<Node> cards = AddRow(page.readOuts, 0), left = AddColumn(cards), right = AddColumn(cards);
    tab.connectionStatusText = AddCard("Connection", left, 4);
    tab.networkStatsText = AddCard("Statistics", left, 9);
    tab.roomInfoText = AddCard("Room", right, 4);
    tab.playerListText = AddCard("Players", right, 9);
    std::tie(tab.latencySlider, tab.latencyText) = AddSlider("Latency", page.readOuts, "Latency: 0ms");
    tab.packetLossToggle = AddToggle(page.readOuts, "Packet loss");
    std::tie(tab.packetLossSlider, tab.packetLossText) = AddSlider("Loss", page.readOuts, "Loss: 0%");
    tab.packetLossSlider->SetInteractable(false);
}

void FillPerformance(TARV_DebugModule_Performance& tab, Page page)
{
    tab.qualityDropdown = AddDropdown("Quality", page.controls);
    const Ref<Node> picture = AddRow(page.controls);
    picture->Get<Stack>()->spacing = 24;
    tab.vsyncToggle = AddToggle(picture, "VSync");
    tab.shadowsToggle = AddToggle(picture, "Shadows");
    std::tie(tab.targetFPSSlider, tab.targetFPSText) = AddSlider("Target FPS", page.controls, "Target FPS: none");
    tab.postProcessToggle = AddToggle(page.controls, "Post-processing");
    tab.trafficToggle = AddToggle(page.controls, "Traffic", true);
    std::tie(tab.trafficDensitySlider, tab.trafficDensityText) = AddSlider("Density", page.controls, "Density: 100%");
    tab.profilerOverlayToggle = AddToggle(page.controls, "Profiler overlay");
    const Ref<Node> authors = AddRow(page.controls);
    tab.authorsViewToggle = AddToggle(authors, "Authors' view");
    tab.syncTiersToggle = AddToggle(authors, "Sync tiers");
    tab.authorsView = NewNode("Authors' view")->Add<AuthorsView>();
    tab.authorsView->SetEnabled(false);
    const Ref<Node> memory = AddRow(page.controls);
    tab.gcButton = AddButton(memory, "Collect");
    tab.clearCacheButton = AddButton(memory, "Clear Cache");
    tab.exportLogButton = AddButton(page.controls, "Export Log");

    tab.fpsStatsText = AddCard("Frame rate", page.readOuts, 6);
    const Ref<Node> first = AddRow(page.readOuts, 0), second = AddRow(page.readOuts, 0);
    tab.memoryStatsText = AddCard("Memory", first, 6);
    tab.renderStatsText = AddCard("Rendering", first, 6);
    tab.physicsStatsText = AddCard("Physics", second, 5);
    tab.objectCountsText = AddCard("Objects", second, 5);
}

void FillVehicle(TARV_DebugModule_Vehicle& tab, Page page)
{
    const Ref<Node> spawn = AddRow(page.controls), moves = AddRow(page.controls);
    tab.vehicleDropdown = AddDropdown("Vehicle list", spawn);
    tab.spawnVehicleButton = AddButton(spawn, "Spawn");
    tab.resetPositionButton = AddButton(moves, "Reset");
    tab.flipVehicleButton = AddButton(moves, "Flip");
    tab.repairButton = AddButton(moves, "Repair");
    std::tie(tab.healthSlider, tab.healthText) = AddSlider("Health", page.controls, "Health: 100%");
    std::tie(tab.torqueSlider, tab.torqueText) = AddSlider("Torque", page.controls, "Torque: 1.0x");
    tab.invincibleToggle = AddToggle(page.controls, "Invincible");
    tab.unlimitedFuelToggle = AddToggle(page.controls, "Unlimited fuel");
    tab.unlimitedNosToggle = AddToggle(page.controls, "Unlimited NOS");
    tab.shadowsToggle = AddToggle(page.controls, "Shadows (saved setting)");

    tab.vehicleInfoText = AddCard("Vehicle", page.readOuts, 5);
    tab.physicsInfoText = AddCard("Physics", page.readOuts, 5);
}
} // namespace

void AddDebugTabs(Ref<Node> panel, Ref<Node> window)
{
    AddTab("Missions", panel, window, FillMissions);
    AddTab("Multiplayer", panel, window, FillMultiplayer);
    AddTab("Performance", panel, window, FillPerformance);
    AddTab("Vehicle", panel, window, FillVehicle);
}
