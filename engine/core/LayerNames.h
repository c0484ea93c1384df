#pragma once
// The 32 layers of nodes: numbers, names and masks.
#include <cstdint>
#include <string>
#include <string_view>

using LayerMask = uint32_t;
inline constexpr LayerMask allLayers = ~0u;
inline constexpr int layerIgnoreRaycast = 2, layerUI = 5;
int LayerNamed(std::string_view name); // -1 for an unknown name
std::string_view LayerName(int layer);
void NameLayer(int layer, std::string name);
constexpr LayerMask LayerBit(int layer) { return layer >= 0 && layer < 32 ? 1u << layer : 0u; }
