#include "traffic_ai/traffic/NIVO_TrafficLight.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/net/Client.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "traffic_ai/traffic/NIVO_Settings.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"
#include <cmath>
#include <utility>

void NIVO_TrafficLight::Created()
{
    firstTimer = timer;
    const Ref<NIVO_Settings> settings = NIVO_Settings::Instance();
    if (settings && !settings->trafficLightsLayer.empty())
        if (const int layer = LayerNamed(settings->trafficLightsLayer); layer >= 0) node->SetLayerInTree(layer);
    if (triggerIgnoreCollider) triggerIgnoreCollider->node->layer = layerIgnoreRaycast;
}

void NIVO_TrafficLight::Frame()
{
    if (!showsSomething || shown != lightState) Show(); // that of the frame before
    shown = lightState;
    showsSomething = true;

    const float cycle = redTimer + greenTimer + yellowTimer;
    Advance(cycle);
    // In a room all go by one clock, or the master's cars would cross at the others' red.
    if (Net().InRoom() && cycle > 0) timer = float(std::fmod(Net().ServerTime() + firstTimer, cycle));
    if (timer >= cycle) timer = 0;
    lightState = timer < redTimer                ? LightState::Red
                 : timer < redTimer + greenTimer ? LightState::Green
                                                 : LightState::Yellow;
    if (waitForThisLight && waitForThisLight->lightState != LightState::Yellow)
        lightState = waitForThisLight->lightState == LightState::Red ? LightState::Green : LightState::Red;
    if (triggerCollider && triggerCollider->IsEnabled() != (lightState != LightState::Green))
        triggerCollider->SetEnabled(lightState != LightState::Green);
}

// A replay shows what it showed then. Afterwards it goes on from there only if the player does.
void NIVO_TrafficLight::Advance(float cycle)
{
    const Ref<VOKA_ReplayDirector> replay = VOKA_ReplayDirector::Current;
    const bool watched = std::exchange(replayed, replay && VOKA_ReplayDirector::IsActive);
    if (replayed) {
        if (!watched) beforeReplay = timer, resumesBefore = replay->ResumesUsed();
        const float then = beforeReplay - (replay->TimelineLength() - replay->TimelinePosition());
        timer = cycle > 0 ? then - cycle * std::floor(then / cycle) : 0;
        return;
    }
    if (watched && replay && replay->ResumesUsed() == resumesBefore) timer = beforeReplay;
    timer += Clock::deltaTime;
}

void NIVO_TrafficLight::Show() const
{
    const auto lamp = [&](Ref<Renderer> glass, Ref<Light> source, LightState state, Colour colour) {
        const bool on = lightState == state;
        if (source) source->intensity = on ? 1 : 0;
        if (!glass) return;
        if (const Ref<Material> own = glass->Own(0)) {
            own->SetKeyword("_EMISSION", true);
            own->Set("_EmissionColor", on ? colour : Colour{0, 0, 0, 0});
        }
    };
    lamp(redLight, redLightSource, LightState::Red, {1, 0, 0, 1});
    lamp(yellowLight, yellowLightSource, LightState::Yellow, {1, 0.9215686f, 0.0156863f, 1});
    lamp(greenLight, greenLightSource, LightState::Green, {0, 1, 0, 1});
}

void NIVO_TrafficLight::Validate()
{
    if (targetIntensity == 0) targetIntensity = 1;
}
