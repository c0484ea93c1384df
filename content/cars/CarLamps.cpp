#include "content/cars/CarLamps.h"
#include "content/cars/body/Fittings.h"
#include "engine/math/Rotation.h"
#include "engine/render/Flare.h"
#include "engine/render/Model.h"
#include "vehicle/effects/VOKA_Lights.h"

namespace {

using LampType = VOKA_Light::LightType;

struct Bulb {
    const char* name;
    LampType type;
    int part; // that glows; -1 none
    Colour colour;
    float intensity;
    float range, angle;    // m, degrees
    float glow, flareSize; // m
};
constexpr Colour warmWhite{1, 0.97f, 0.88f, 1}, redLight{1, 0.06f, 0.04f, 1}, amberLight{1, 0.48f, 0.03f, 1};
constexpr Bulb frontLamps[] = {
    // left, then right
    {"Low beam", LampType::Headlight_LowBeam, BodyMeshes::HeadLeft, warmWhite, 1.1f, 42, 84, 2.5f, 0.9f},
    {"High beam", LampType::Headlight_HighBeam, -1, warmWhite, 0.9f, 95, 44, 0, 1.3f},
};
constexpr Bulb rearLamps[] = {
    {"Tail lamp", LampType::Taillight, BodyMeshes::TailLeft, redLight, 0.5f, 3, 165, 1.1f, 0.35f},
    {"Brake lamp", LampType::Brakelight, BodyMeshes::BrakeLeft, redLight, 1, 6, 165, 1.3f, 0.6f},
};

Ref<VOKA_Light> AddLamp(Node& group, const Bulb& plan, const char* side, Vec3 place, float yaw, Ref<Model> glass,
                        int part)
{
    const Ref<Node> node = NewNode(std::string(plan.name) + side, &group);
    node->SetLocalPosition(place);
    node->SetLocalRotation(Euler(3, yaw, 0));
    const Ref<Light> light = node->Add<Light>();
    light->shape = LightShape::Spot;
    light->colour = plan.colour;
    light->range = plan.range;
    light->spotAngle = plan.angle;
    light->innerAngle = 0.35f;
    light->intensity = 0;
    if (plan.flareSize > 0) {
        const Ref<Flare> flare = node->Add<Flare>();
        flare->colour = plan.colour;
        flare->size = plan.flareSize;
        flare->intensity = 0;
    }
    const Ref<VOKA_Light> lamp = node->Add<VOKA_Light>();
    lamp->lightType = plan.type;
    lamp->intensity = plan.intensity;
    lamp->flareBrightness = plan.range > 20 ? 4 : 2; // headlights dazzle
    lamp->breakPoint = 65;                           // at 50 km/h the nearer ones go out
    if (part >= 0) {
        lamp->emissiveRenderer = glass;
        lamp->emissiveMaterialIndex = part;
        lamp->emissiveColor = plan.colour * plan.glow;
    }
    return lamp;
}

} // namespace

void AddLamps(Node& root, const LampPlaces& places, Ref<Model> glass)
{
    Node& group = *NewNode("VOKA_Lights", &root)->Add<VOKA_Lights>()->node;
    for (int right : {0, 1}) {
        const char* side = right ? " R" : " L";
        const auto mirrored = [&](Vec3 p) { return Vec3{right ? p.x : -p.x, p.y, p.z}; };
        const Vec3 front = mirrored(places.front + Vec3{0, 0, 0.08f}), rear = mirrored(places.rear - Vec3{0, 0, 0.10f});
        for (const Bulb& plan : frontLamps)
            AddLamp(group, plan, side, front, right ? 2.f : -2.f, glass, plan.part < 0 ? -1 : plan.part + right);
        for (const Bulb& plan : rearLamps) AddLamp(group, plan, side, rear, 180, glass, plan.part + right);

        const Bulb indicator{"Indicator",
                             right ? LampType::IndicatorRightLight : LampType::IndicatorLeftLight,
                             BodyMeshes::IndicatorLeft,
                             amberLight,
                             1,
                             4,
                             165,
                             2.2f,
                             0.4f};
        AddLamp(group, indicator, side, rear, 180, glass, indicator.part + right);
    }
    const Bulb reverse{
        // one light for both glasses: a flare would stand between them
        "Reversing lamp", LampType::Reverselight, BodyMeshes::Reverse, {0.95f, 0.98f, 1, 1}, 1, 9, 110, 1.8f, 0};
    AddLamp(group, reverse, "", {0, places.rear.y, places.rear.z - 0.12f}, 180, glass, reverse.part);
}
