#include "vehicle/effects/VOKA_WheelSlipParticles.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"

Ref<Particles> VOKA_WheelSlipParticles::WheelParticles()
{
    if (wheelParticles) return wheelParticles;
    wheelParticles = node->Get<Particles>();
    if (!wheelParticles && !loggedMissingParticles) {
        loggedMissingParticles = true;
        LogError("No particle system on " + node->name +
                     ". Add one to its template if the wheels should show slip effects on this ground.",
                 this);
    }
    return wheelParticles;
}

void VOKA_WheelSlipParticles::Emit(bool state, float volume)
{
    if (WheelParticles()) wheelParticles->emission = state;
    if (contactPatchParticles) contactPatchParticles->emission = state;
    SetEmissionRate(volume);
}

void VOKA_WheelSlipParticles::Emit(bool state, float volume, float temperatureNormalized)
{
    Emit(state, volume);
    SetSmokeDensity(temperatureNormalized);
}

void VOKA_WheelSlipParticles::SetEmissionRate(float volume)
{
    if (wheelParticles) wheelParticles->rate = Lerp(minEmissionRate, maxEmissionRate, volume);
    if (contactPatchParticles)
        contactPatchParticles->rate = Lerp(minContactEmissionRate, maxContactEmissionRate, volume);
}

void VOKA_WheelSlipParticles::KeepColours()
{
    if (baseColorsCached) return;
    baseColorsCached = true;
    baseStartColor = ownStartColor = wheelParticles->startColour;
    if (contactPatchParticles) baseContactStartColor = contactPatchParticles->startColour;
}

Colour VOKA_WheelSlipParticles::SmokeColour()
{
    if (!WheelParticles()) return {};
    KeepColours();
    return ownStartColor.colour;
}

// The colour kept for later skids changes too, or the next one would bring the old colour back.
void VOKA_WheelSlipParticles::Tint(Colour colour)
{
    if (!WheelParticles()) return;
    KeepColours();
    tinted = true;
    baseStartColor = {.colour = colour};
    wheelParticles->startColour = baseStartColor;
}

void VOKA_WheelSlipParticles::ClearTint()
{
    if (!tinted) return;
    tinted = false;
    baseStartColor = ownStartColor;
    wheelParticles->startColour = baseStartColor;
}

void VOKA_WheelSlipParticles::SetSmokeDensity(float temperatureNormalized)
{
    if (!WheelParticles()) return;
    KeepColours();
    const float alpha = Lerp(coldSmokeAlphaMultiplier, 1, temperatureNormalized);
    wheelParticles->startColour = ScaleAlpha(baseStartColor, alpha);
    if (contactPatchParticles) contactPatchParticles->startColour = ScaleAlpha(baseContactStartColor, alpha);
}

StartColour VOKA_WheelSlipParticles::ScaleAlpha(StartColour colour, float multiplier)
{
    if (colour.form == StartColour::Form::Gradient) return colour;
    colour.colour.a *= multiplier;
    if (colour.form == StartColour::Form::BetweenTwo) colour.second.a *= multiplier;
    return colour;
}
