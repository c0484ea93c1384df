#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"

// Sky, ambient light and haze of a scene. The sun or the moon is the strongest directional light. One a scene.
class Environment : public Component {
public:
    Colour skyTop{0.16f, 0.36f, 0.72f, 1};
    Colour skyHorizon{0.72f, 0.82f, 0.92f, 1};
    Colour ground{0.36f, 0.35f, 0.33f, 1};     // below the horizon
    Colour ambientSky{0.62f, 0.72f, 0.86f, 1}; // light from above
    Colour ambientGround{0.38f, 0.35f, 0.32f, 1};
    float ambient = 1;    // strength of both
    float clouds = 0.45f; // 0 to 1, part of the sky that they cover
    Colour cloudColour{1, 1, 1, 1};
    float stars = 0;   // 0 to 1
    float sunSize = 1; // of the disc, 0 = none
    Colour fog{0.72f, 0.80f, 0.88f, 1};
    float fogDistance = 900; // m at which two thirds are hidden; 0 = no fog
    float fogHeight = 60;    // m over which the haze thins out upwards
    float exposure = 1;
    float reflections = 1; // strength of the sky on paint and glass

    Environment();
    ~Environment() override;
    static Ref<Environment> Current(); // the active one, or none: then the defaults above hold

    void SetDay();   // a clear afternoon
    void SetNight(); // moon, stars, dark blue haze
    void SetEvening();

    FIELDS(Component, skyTop, skyHorizon, ground, ambientSky, ambientGround, ambient, clouds, cloudColour, stars,
           sunSize, fog, fogDistance, fogHeight, exposure, reflections)
};
