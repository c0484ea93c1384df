#include "content/cars/custom/Wheels.h"
#include "content/cars/CarData.h"
#include "content/cars/body/WheelMesh.h"
#include "engine/core/Assets.h"
#include "engine/render/Model.h"
#include "vehicle/customization/VOKA_ChangableWheels.h"

namespace {

constexpr const char* names[] = {"Turbine", "Gold five", "Black star", "Bronze mesh", "Trail"};

struct Design {
    CarData::Tyre tyre;
    CarData::Rim rim;
};

Design DesignOf(std::string_view name)
{
    const CarData::Tyre road{.radius = 0.338f, .width = 0.24f, .rimRadius = 0.262f};
    if (name == names[0]) return {road, {12, 0, 0.026f, 0.035f, {0.85f, 0.86f, 0.88f, 1}}};
    if (name == names[1]) return {road, {5, 0, 0.085f, 0.03f, {0.95f, 0.68f, 0.2f, 1}}};
    if (name == names[2]) return {road, {6, 9, 0.03f, 0.045f, {0.12f, 0.12f, 0.13f, 1}}};
    if (name == names[3]) return {road, {10, 6, 0.018f, 0.015f, {0.66f, 0.42f, 0.24f, 1}}};
    return {{.radius = 0.385f, .width = 0.27f, .rimRadius = 0.215f}, {8, 0, 0.05f, 0.01f, {0.3f, 0.31f, 0.33f, 1}}};
}

Ref<Material> Surface(const char* name, float smoothness, float metallic)
{
    const Ref<Material> material = Material::Create("Lit");
    material->name = name;
    material->Set("_Smoothness", smoothness);
    material->Set("_Metallic", metallic);
    return material;
}

void BuildWheel(Node& root)
{
    static const Ref<Material> rubber = Surface("Rubber", 0.12f, 0), metal = Surface("Metal", 0.78f, 0.7f);
    const Design design = DesignOf(root.name);
    CarData car;
    car.tyre = design.tyre;
    car.rim = design.rim;
    const Ref<Model> model = root.Add<Model>();
    model->mesh = BuildWheelMesh(car, -1); // the left side's; the right one is mirrored
    model->materials = {rubber, metal};
}

std::string TemplateOf(const char* name) { return std::string("Wheels/") + name; }

} // namespace

std::span<const char* const> WheelNames() { return names; }

void OfferWheels()
{
    for (const char* name : names) OfferTemplate(TemplateOf(name), BuildWheel);
    OfferAsset<VOKA_ChangableWheels>("VOKA_ChangableWheels", [](VOKA_ChangableWheels& list) {
        for (const char* name : names) list.wheels.push_back({LoadAsset<Node>(TemplateOf(name))});
    });
}
