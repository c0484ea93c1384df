// The tab's controls.
#include "game/devtools/TARV_DebugModule_Performance.h"
#include "engine/core/Clock.h"
#include "engine/core/Heap.h"
#include "engine/core/NumberText.h"
#include "engine/math/Numbers.h"
#include "engine/render/Camera.h"
#include "engine/render/PostEffects.h"
#include "engine/render/Render.h"
#include "engine/ui/Optional.h"
#include "engine/ui/OptionalControls.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "traffic_ai/traffic/NIVO_SceneManager.h"
#include "traffic_ai/traffic/NIVO_TrafficSpawner.h"

using Tab = TARV_DebugModule_Performance;

void Tab::OnInitialize()
{
    moduleName = "Performance";
    ListQualityLevels();
    Preset(vsyncToggle, Clock::verticalSync > 0);
    Preset(targetFPSSlider, 20, 320, float(Clock::frameRateLimit));
    if (Clock::frameRateLimit > 0) Write(targetFPSText, Format("Target FPS: {0}", Clock::frameRateLimit));
    Preset(trafficDensitySlider, 0, 200, 100);
    Preset(shadowsToggle, TARV::GetShadows());
    Preset(postProcessToggle, TARV::GetImageEffects());
    Wire<&Tab::SetQuality>(qualityDropdown, this);
    Wire<&Tab::SetVSync>(vsyncToggle, this);
    Wire<&Tab::SetTargetFPS>(targetFPSSlider, this);
    Wire<&Tab::OnTrafficDensity>(trafficDensitySlider, this);
    Wire<&Tab::SetShadows>(shadowsToggle, this);
    Wire<&Tab::SetPostProcessing>(postProcessToggle, this);
    Wire<&Tab::SetTraffic>(trafficToggle, this);
    Wire<&Tab::SetProfilerOverlay>(profilerOverlayToggle, this);
    Wire<&Tab::CollectGarbage>(gcButton, this);
    Wire<&Tab::ClearCache>(clearCacheButton, this);
    Wire<&Tab::ExportLog>(exportLogButton, this);
}

void Tab::ListQualityLevels()
{
    constexpr int levels = 4;
    if (!qualityDropdown) return;
    std::vector<std::string> names;
    for (int level = 0; level < levels; ++level) names.emplace_back(Render::QualityName(level));
    qualityDropdown->SetOptions(std::move(names));
    qualityDropdown->SetSilently(Render::QualityLevel());
}

void Tab::SetQuality(int level)
{
    Render::SetQualityLevel(level);
    TARV::DebugLog(Format("Quality level set to: {0}", Render::QualityName(level)));
}

void Tab::SetVSync(bool on)
{
    Clock::verticalSync = on ? 1 : 0;
    TARV::DebugLog("VSync: " + Text(on));
}

void Tab::SetTargetFPS(float rate)
{
    Clock::frameRateLimit = TruncToInt(rate);
    Write(targetFPSText, Format("Target FPS: {0}", Clock::frameRateLimit));
}

void Tab::SetShadows(bool on)
{
    TARV::SetShadows(on);
    for (const Ref<Camera>& camera : All<Camera>(Which::All)) camera->drawShadows = on;
    TARV_Events::Event_OnQualityChanged();
}

void Tab::SetPostProcessing(bool on)
{
    TARV::SetImageEffects(on);
    for (const Ref<PostEffects>& effects : All<PostEffects>()) effects->SetEnabled(on);
}

void Tab::SetTraffic(bool on)
{
    TARV::ToggleTrafficPermanently(on);
    Allow(trafficDensitySlider, on);
}

static void SetTrafficDensity(float density) // 1: the usual
{
    constexpr int usualCars = 26, fewest = 18, most = 50;
    const Ref<NIVO_SceneManager> traffic = Any<NIVO_SceneManager>();
    if (!traffic || !traffic->spawner) return;
    const int cars = Clamp(RoundToInt(density * usualCars), fewest, most);
    traffic->spawner->maximumActiveVehicles = cars;
    TARV::DebugLog(Format("Traffic density adjusted: {0}% ({1} vehicles)", TruncToInt(density * 100), cars));
}

void Tab::OnTrafficDensity(float percent)
{
    SetTrafficDensity(percent / 100);
    Write(trafficDensityText, Format("Density: {0}%", TruncToInt(percent)));
}

void Tab::SetProfilerOverlay(bool on) { TARV::DebugLog("Profiler overlay: " + Text(on)); }

void Tab::CollectGarbage()
{
    Heap::Trim();
    TARV::DebugLog("Garbage collection forced");
}

void Tab::ClearCache()
{
    Render::FreeUnused();
    TARV::DebugLog("Cache cleared");
}
