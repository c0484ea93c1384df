#include "featurelab_demo/demo/NIVO_Demo.h"
#include "engine/core/Clock.h"
#include "engine/core/NumberText.h"
#include "engine/core/Scene.h"
#include "engine/math/Random.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Optional.h"
#include "featurelab_demo/demo/NIVO_DemoCamera.h"
#include "traffic_ai/traffic/NIVO_CarController.h"
#include "traffic_ai/traffic/NIVO_SceneManager.h"
#include "traffic_ai/traffic/NIVO_TrafficSpawner.h"

static const std::vector<Ref<NIVO_CarController>>& Cars() { return NIVO_SceneManager::Instance()->allVehicles; }
static Ref<NIVO_TrafficSpawner> Spawner() { return NIVO_SceneManager::Instance()->spawner; }

static void Mirror(Ref<Slider> gauge, float value)
{
    if (gauge) gauge->SetValue(value);
}

void NIVO_Demo::Created()
{
    if (!demoCamera) demoCamera = Any<NIVO_DemoCamera>();
}

void NIVO_Demo::Destroyed()
{
    if (changedTime) Clock::timeScale = 1; // the next scene has no slider to get it back with
}

Routine NIVO_Demo::WatchWhenThereIsTraffic()
{
    while (Cars().empty()) co_await NextFrame();
    Change();
    if (timeScaleSlider) timeScaleSlider->SetSilently(Clock::timeScale);
}

void NIVO_Demo::AfterFrame()
{
    Mirror(throttle, carController ? carController->throttleInput : 0);
    Mirror(brake, carController ? carController->brakeInput : 0);
    Mirror(clutch, carController ? carController->clutchInput : 0);
    Write(trafficCounter, "Vehicles: " + Text(Cars().size()));
}

void NIVO_Demo::Change()
{
    if (!demoCamera) demoCamera = Any<NIVO_DemoCamera>();
    if (!demoCamera) return;
    std::vector<Ref<NIVO_CarController>> others = Cars();
    std::erase_if(others, [&](Ref<NIVO_CarController> car) { return !car || demoCamera->targetVehicle == car->node; });
    if (others.empty()) return;
    carController = Random::Pick(others);
    demoCamera->SetTarget(carController->node);
}

void NIVO_Demo::SetIntensity(Ref<Slider> slider)
{
    Show(stressButton, slider->Value() >= slider->Max());
    if (Spawner()) Spawner()->maximumActiveVehicles = int(slider->Value());
}

void NIVO_Demo::SetRadius(Ref<Slider> slider)
{
    if (Spawner()) Spawner()->radius = std::trunc(slider->Value());
}

void NIVO_Demo::SetStressTest()
{
    if (const Ref<NIVO_TrafficSpawner> spawner = Spawner())
        spawner->maximumActiveVehicles = spawner->maximumActiveVehicles < stressAmount ? stressAmount : normalAmount;
}

void NIVO_Demo::SetSpawnBehindCamera(Ref<Toggle> toggle)
{
    if (Spawner()) Spawner()->dontSpawnBehindCamera = toggle->IsOn();
}

void NIVO_Demo::SetDisableBehindCamera(Ref<Toggle> toggle)
{
    if (Spawner()) Spawner()->disableVehiclesBehindCamera = toggle->IsOn();
}

void NIVO_Demo::SetOptimization(Ref<Toggle> toggle)
{
    for (const Ref<NIVO_CarController>& car : Cars())
        if (car) car->optimization = toggle->IsOn();
}

void NIVO_Demo::SetTimescale(Ref<Slider> slider)
{
    Clock::timeScale = slider->Value();
    changedTime = true;
}

void NIVO_Demo::ResetScene() { LoadScene(ActiveScene().index); }
