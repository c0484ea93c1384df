#include "content/screens/OptionsPage.h"
#include "content/screens/ControlsPage.h"
#include "content/screens/GaugePictures.h"
#include "content/screens/Pieces.h"
#include "content/screens/TelemetryPanel.h"
#include "engine/core/Application.h"
#include "engine/math/Numbers.h"
#include "engine/render/Render.h"
#include "engine/ui/UiGroup.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/input_camera_hud/camera/VOKA_UI_PhotoMode.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ModernDashboard.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_SetAudio.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_SetBehaviorType.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_SetGearbox.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_SetQuality.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_Theme.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ThemeApplier.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileLayoutManager.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_SetMobileController.h"
#include "vehicle/replay/VOKA_UI_ReplayPanel.h"

namespace {
Ref<Dropdown> AddChoice(Ref<Node> page, const char* name, std::vector<std::string> options)
{
    const Ref<UiRect> row = NewRect(name, page);
    SetHeight(row->node, looks::rowHeight);
    const Ref<PlainText> label = NewText("Label", row->node, name);
    label->Rect().Fill();
    const Ref<Dropdown> choice = NewDropdown("Choice", row->node, std::move(options));
    UiRect& rect = *UiRect::Of(*choice->node);
    rect.SetAnchors({0.42f, 0}, {1, 1});
    rect.SetOffsetMin({});
    rect.SetOffsetMax({});
    return choice;
}

class MusicChoice : public Component { // kept in the player's save
public:
    Ref<Dropdown> choice;

    void Enabled() override { choice->SetSilently(FloorToInt(TARV::GetMusicVolume() / step + 0.5f)); }
    void Choose()
    {
        TARV::SetMusicVolume(float(choice->Index()) * step);
        TARV_Events::Event_OnAudioChanged();
    }

    FIELDS(Component, choice)

private:
    static constexpr float step = 0.325f;
};

void AddChoices(VOKA_UI_ModernDashboard& dashboard, Ref<Node> page)
{
    const Ref<Dropdown> sound = AddChoice(page, "Sound", {"On", "Off"});
    const Ref<VOKA_UI_SetAudio> setSound = sound->node->Add<VOKA_UI_SetAudio>();
    setSound->dropdown = sound;
    sound->changed.Add<&VOKA_UI_SetAudio::SetAudio>(setSound, sound);

    const Ref<Dropdown> music = AddChoice(page, "Music", {"Off", "Soft", "Full"});
    const Ref<MusicChoice> setMusic = music->node->Add<MusicChoice>();
    setMusic->choice = music;
    music->changed.Add<&MusicChoice::Choose>(setMusic);

    std::vector<std::string> levels;
    for (int level = 0; level < 4; level++) levels.push_back(Render::QualityName(level));
    const Ref<Dropdown> quality = AddChoice(page, "Graphics", levels);
    const Ref<VOKA_UI_SetQuality> setQuality = quality->node->Add<VOKA_UI_SetQuality>();
    setQuality->dropdown = quality;
    quality->changed.Add<&VOKA_UI_SetQuality::SetQualityLevel>(setQuality, quality);

    const Ref<Dropdown> gearbox = AddChoice(page, "Gearbox", {"Automatic", "Automatic, D-N-R-P", "Manual"});
    gearbox->changed.Add<&VOKA_UI_SetGearbox::GetGearbox>(gearbox->node->Add<VOKA_UI_SetGearbox>());

    std::vector<std::string> presets;
    if (const Ref<VOKA_Settings> settings = VOKA_RuntimeSettings::VOKASettingsInstance())
        for (const VOKA_BehaviorType& preset : settings->behaviorTypes) presets.push_back(preset.behaviorName);
    const Ref<Dropdown> handling = AddChoice(page, "Handling", presets);
    handling->changed.Add<&VOKA_UI_SetBehaviorType::SetBehaviorType>(handling->node->Add<VOKA_UI_SetBehaviorType>());

    if (Application::phone) {
        const Ref<Dropdown> steering = AddChoice(page, "Steering", {"Buttons", "Tilt", "Wheel", "Stick"});
        steering->changed.Add<&VOKA_UI_SetMobileController::SetMobileController>(
            steering->node->Add<VOKA_UI_SetMobileController>());
    }

    dashboard.gaugeStyleDropdown = AddChoice(page, "Gauges", {"Radial", "Analog", "Digital", "Minimal"});
    dashboard.gaugeStyleDropdown->changed.Add<&VOKA_UI_ModernDashboard::SetGaugeStyle>(&dashboard);

    const Ref<VOKA_UI_ReplayPanel> replay = dashboard.node->Get<VOKA_UI_ReplayPanel>();
    replay->settingsSlowMoDropdown = AddChoice(page, "Replay", {});
    replay->settingsSlowMoDropdown->changed.Add<&VOKA_UI_ReplayPanel::SetCrashSlowMoFromSettings>(replay);

    const Ref<VOKA_UI_ThemeApplier> applier = dashboard.node->Add<VOKA_UI_ThemeApplier>();
    std::vector<std::string> names{usualGauge.name};
    for (const GaugeColours& colours : otherGauges) {
        applier->themes.push_back(GaugeTheme(colours));
        names.push_back(colours.name);
    }
    applier->themeDropdown = AddChoice(page, "Colours", names);
    applier->themeDropdown->changed.Add<&VOKA_UI_ThemeApplier::SetTheme>(applier);

    const Ref<Dropdown> telemetry = AddChoice(page, "Telemetry", {"Off", "On"});
    telemetry->changed.Add<&TelemetrySwitch::Show>(telemetry->node->Add<TelemetrySwitch>());
}

void AddButtons(VOKA_UI_ModernDashboard& dashboard, Ref<Node> page)
{
    const auto row = [&] {
        const Ref<Node> node = NewRect("Buttons", page)->node;
        AddStack(node, Axis::Horizontal, looks::gap);
        SetHeight(node, looks::rowHeight);
        return node;
    };
    const Ref<Node> first = row();
    if (Application::phone) {
        const Ref<VOKA_UI_MobileLayoutManager> layout = dashboard.node->Get<VOKA_UI_MobileLayoutManager>();
        dashboard.editControlsButton = NewButton("Move", first, "Move controls");
        dashboard.editControlsButton->click.Add<&VOKA_UI_ModernDashboard::CloseSettings>(&dashboard);
        dashboard.editControlsButton->click.Add<&VOKA_UI_MobileLayoutManager::ToggleEditMode>(layout);
        dashboard.resetControlsButton = NewButton("Reset", first, "Reset controls");
        dashboard.resetControlsButton->click.Add<&VOKA_UI_MobileLayoutManager::RestoreDefaults>(layout);
    } else {
        dashboard.rebindInputsButton = NewButton("Controls", first, "Controls");
        AddControlsPage(dashboard, *dashboard.rebindInputsButton);
    }
    const Ref<VOKA_UI_ReplayPanel> panel = dashboard.node->Get<VOKA_UI_ReplayPanel>();
    const Ref<Button> replay = NewButton("Replay", first, "Replay");
    replay->click.Add<&VOKA_UI_ModernDashboard::CloseSettings>(&dashboard);
    replay->click.Add<&VOKA_UI_ReplayPanel::StartReplayFromSettings>(panel);
    panel->settingsReplayButton = replay->node;
    const Ref<Button> photo = NewButton("Photo", first, "Photo mode");
    photo->click.Add<&VOKA_UI_ModernDashboard::CloseSettings>(&dashboard);
    photo->click.Add<&VOKA_UI_PhotoMode::TogglePhotoMode>(dashboard.node->Get<VOKA_UI_PhotoMode>());
    const Ref<Node> second = row();
    NewButton("Restart", second, "Start again")->click.Add<&VOKA_UI_ModernDashboard::RestartScene>(&dashboard);
    NewButton("Quit", second, "Quit game")->click.Add<&VOKA_UI_ModernDashboard::QuitGame>(&dashboard);
    const Ref<Button> back = NewButton("Back", second, "Drive on", ButtonLook::Accent);
    back->click.Add<&VOKA_UI_ModernDashboard::CloseSettings>(&dashboard);
    LeadsBack(back);
}
} // namespace

void AddOptionsPage(VOKA_UI_ModernDashboard& dashboard, Ref<Node> parent)
{
    const Ref<Node> page = NewPage("Options", parent, "Options", 620);
    dashboard.settings = page;
    AddChoices(dashboard, page);
    AddButtons(dashboard, page);
}
