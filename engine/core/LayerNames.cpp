#include "engine/core/LayerNames.h"

#include <array>

static std::array<std::string, 32>& LayerNames()
{
    static std::array<std::string, 32> names = [] {
        std::array<std::string, 32> n;
        n[0] = "Default", n[layerIgnoreRaycast] = "Ignore Raycast", n[layerUI] = "UI";
        return n;
    }();
    return names;
}

int LayerNamed(std::string_view name)
{
    if (!name.empty())
        for (int i = 0; i < 32; ++i)
            if (LayerNames()[i] == name) return i;
    return -1;
}
std::string_view LayerName(int layer) { return layer >= 0 && layer < 32 ? LayerNames()[layer] : std::string_view(); }
void NameLayer(int layer, std::string name)
{
    if (layer >= 0 && layer < 32) LayerNames()[layer] = std::move(name);
}
