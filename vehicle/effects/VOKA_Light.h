#pragma once
#include "engine/render/Light.h"
#include "vehicle/core/VOKA_Component.h"
#include <string>
#include <vector>

class Camera;
class Flare;
class Material;
class Renderer;
class VOKA_Lights;

// One lamp: a light source on its object, the materials that glow with it, and a flare. It follows the switches of the
// vehicle that owns it, breaks under hits, and may also stand outside a vehicle, where it stays dark.
class VOKA_Light : public VOKA_Component {
public:
    enum class LightType {
        Headlight_LowBeam,
        Headlight_HighBeam,
        Brakelight,
        Taillight,
        Reverselight,
        IndicatorLeftLight,
        IndicatorRightLight
    };
    struct VOKA_EmissiveRenderer {
        Ref<Renderer> emissiveRenderer;
        int emissiveMaterialIndex = 0;
        Ref<Material> emissiveMaterial; // the renderer's own copy unless it is set
        Colour emissiveColor{1, 1, 1, 1};
        std::string shaderKeywordEmissionEnable = "_EMISSION";
        std::string shaderKeywordEmissionColor = "_EmissionColor";

        FIELDS(void, emissiveRenderer, emissiveMaterialIndex, emissiveMaterial, emissiveColor,
               shaderKeywordEmissionEnable, shaderKeywordEmissionColor)
    };

    LightType lightType = LightType::Headlight_LowBeam;
    LightMode lightRendererMode = LightMode::Automatic;
    bool overrideRenderMode = false; // keeps the mode as it is set
    float intensity = 1;             // when lit
    float smoothness = 0.5f;         // fade speed, times 100 per second
    Ref<Renderer> emissiveRenderer;
    int emissiveMaterialIndex = 0;
    Ref<Material> emissiveMaterial;
    Colour emissiveColor{1, 1, 1, 1};
    std::string shaderKeywordEmissionEnable = "_EMISSION";
    std::string shaderKeywordEmissionColor = "_EmissionColor";
    std::vector<VOKA_EmissiveRenderer> additionalEmissiveRenderers;
    bool useLensFlares = true;
    float flareBrightness = 1;
    float flareHalfDistance = 200; // m
    bool isBreakable = true;
    float strength = 100;
    int breakPoint = 35; // it breaks at this strength

    // State
    Ref<Light> _lightSource;
    Ref<Flare> lensFlare_RP;
    float currentIntensity = 0;
    float finalFlareBrightness = 0;
    float orgStrength = 100; // for repairs
    bool broken = false;
    Ref<Camera> mainCam;

    Ref<Light> LightSource();
    static constexpr float PipelineIntensityScale = 1;
    Colour GetLightColor();
    void SetLightColor(Colour color);
    void OnCollision(float impulse);
    void OnRepair();
    void Reload() override;

    void Started() override;
    void Frame() override;
    void Validate() override;

    FIELDS(VOKA_Component, lightType, lightRendererMode, overrideRenderMode, intensity, smoothness, emissiveRenderer,
           emissiveMaterialIndex, emissiveMaterial, emissiveColor, shaderKeywordEmissionEnable,
           shaderKeywordEmissionColor, additionalEmissiveRenderers, useLensFlares, flareBrightness, flareHalfDistance,
           isBreakable, strength, breakPoint)

private:
    void ChooseRenderMode();
    void FindCamera();
    float Target(const VOKA_Lights& group) const;
    void Glow() const;
    void StepFlare();
};
