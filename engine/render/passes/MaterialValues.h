#pragma once
// What a renderer shows of its material: its own values win.
#include "engine/render/Material.h"
#include "engine/render/Shaders.h"

class MaterialValues {
public:
    explicit MaterialValues(const Material& m) : MaterialValues(m, m.values) {}
    MaterialValues(const Material& m, const PropertyBlock& o) : material(m), own(o) {}

    ShaderKind Kind() const { return ShaderKind(material.shader); }
    bool Emits() const { return material.keywords & keywordEmission; }
    Colour Get(int property) const { return Holder(property).values[property]; }
    float Number(int property) const { return Get(property).r; }
    Texture* Picture(int property) const { return Holder(property).textures[property - valueProperties].Pointer(); }

private:
    const PropertyBlock& Holder(int property) const { return own.held >> property & 1 ? own : material.values; }
    const Material& material;
    const PropertyBlock& own;
};
