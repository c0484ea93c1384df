// The tab's read-outs and its log.
#include "engine/core/Application.h"
#include "engine/core/Clock.h"
#include "engine/core/Files.h"
#include "engine/core/Heap.h"
#include "engine/core/NumberText.h"
#include "engine/core/Scene.h"
#include "engine/core/Ticks.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/Render.h"
#include "engine/ui/TextGraphic.h"
#include "game/core/TARV.h"
#include "game/devtools/TARV_DebugModule_Performance.h"
#include "traffic_ai/traffic/NIVO_CarController.h"
#include "vehicle/core/VOKA_CarController.h"

using SpeedTab = TARV_DebugModule_Performance;

namespace {
std::string RenderStats()
{
    constexpr int shadowCascades = 1; // the renderer has one shadow map
    return Format(
        "Rendering:\nBatches: {0}\nSetPass Calls: {1}\nShadow Cascades: {2}\nResolution: {3}x{4}\nQuality: {5}", "N/A",
        "N/A", shadowCascades, Render::Width(), Render::Height(), Render::QualityName(Render::QualityLevel()));
}

std::string PhysicsStats()
{
    return Format(
        "Physics:\nFixed Delta: {0:F3}s\nSolver Iterations: {1}\nActive Rigidbodies: {2}\nActive Colliders: {3}",
        Clock::fixedStep, SolverIterations(), All<Body>().size(), All<Collider>().size());
}

int CountActive(const Node& node)
{
    if (!node.ActiveInTree()) return 0;
    int count = 1;
    for (int i = 0; i < node.ChildCount(); ++i) count += CountActive(*node.Child(i));
    return count;
}

int CountActiveNodes()
{
    int count = 0;
    for (const Scene* scene : OfferedScenes())
        for (const Node* root : scene->roots) count += CountActive(*root);
    return count;
}

std::string LogHeader()
{
    const std::string rule(20, '=');
    return Format("TARV Performance Log\n{0}\nDate: {1}\n{2} Version: {3}\nPlatform: {4}\nDevice: {5}\nGPU: {6}\n"
                  "CPU: {7}\nRAM: {8} MB\n{0}\n\n",
                  rule, LocalTime("MM/dd/yyyy HH:mm:ss"), Application::productName, Application::version,
                  Application::Platform(), Application::Device(), Application::graphicsCard, Application::Processor(),
                  int64_t(Heap::Megabytes(Application::SystemMemory())));
}
} // namespace

void SpeedTab::OnModuleUpdate()
{
    frames.Smooth(Clock::unscaledDelta);
    if (RefreshDue(updateTimer, 0.5f)) {
        if (fpsStatsText) fpsStatsText->SetText(FrameRateStats());
        if (memoryStatsText) memoryStatsText->SetText(MemoryStats());
        if (renderStatsText) renderStatsText->SetText(RenderStats());
        if (physicsStatsText) physicsStatsText->SetText(PhysicsStats());
        if (objectCountsText) objectCountsText->SetText(ObjectCounts());
    }
    frames.AddSample();
}

std::string SpeedTab::FrameRateStats()
{
    frames.UpdateExtremes();
    const float current = frames.Current();
    const char* const colour = current < 30 ? "red" : current < 60 ? "yellow" : "green";
    return Format("<color={7}>FPS Statistics:\nCurrent: {0:F1} FPS ({1:F1}ms)\nAverage: {2:F1} FPS\n"
                  "Min/Max: {3:F1} / {4:F1}\n1% Low: {5:F1} FPS\n0.1% Low: {6:F1} FPS</color>",
                  current, frames.FrameTime(), frames.averageFPS, frames.minFPS, frames.maxFPS, frames.fps1Percent,
                  frames.fpsPoint1Percent, colour);
}

std::string SpeedTab::MemoryStats()
{
    const int64_t inUse = Heap::InUse();
    peakMemory = std::max(peakMemory, inUse);
    return Format("Memory Usage:\nManaged: {0:F1} MB\nAllocated: {1:F1} MB\nReserved: {2:F1} MB\nPeak: {3:F1} MB\n"
                  "GC Collections: {4}",
                  Heap::Megabytes(inUse), Heap::Megabytes(Heap::Resident()), Heap::Megabytes(Heap::Reserved()),
                  Heap::Megabytes(peakMemory), Heap::TrimCount());
}

std::string SpeedTab::ObjectCounts()
{
    vehicleCount = int(All<VOKA_CarController>().size());
    trafficCount = int(All<NIVO_CarController>().size());
    return Format(
        "Active Objects:\nPlayer Vehicles: {0}\nTraffic Vehicles: {1}\nScene Objects: {2}\nActive Cameras: {3}",
        vehicleCount, trafficCount, CountActiveNodes(), All<Camera>().size());
}

// ---- the log ----

void SpeedTab::OnModuleActivated()
{
    if (!logger.Running()) logger = Run(LogEverySecond());
}

Routine SpeedTab::LogEverySecond()
{
    constexpr size_t full = 10000; // characters
    for (;;) {
        co_await Seconds(1);
        performanceLog +=
            Format("[{0}] FPS: {1:F1}, Memory: {2:F1}MB, Vehicles: {3}, Traffic: {4}\n", LocalTime("HH:mm:ss"),
                   frames.Current(), Heap::Megabytes(Heap::InUse()), vehicleCount, trafficCount);
        if (performanceLog.size() > full) performanceLog.erase(0, full / 2);
    }
}

void SpeedTab::ExportLog()
{
    const std::string name = Format("TARV_Performance_{0}.txt", LocalTime("yyyy-MM-dd_HH-mm-ss"));
    const std::string path = Files::Join(Application::dataFolder, name);
    if (const FileResult written = Files::WriteText(path, LogHeader() + performanceLog))
        TARV::DebugLog("Performance log exported: " + path);
    else TARV::DebugLogError("Failed to export performance log: " + written.error);
}
