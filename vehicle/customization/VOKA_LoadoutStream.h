#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <variant>

struct VOKA_CustomizationLoadout;

// A loadout as other players receive it: 46 values in a fixed order.
using StreamedValue = std::variant<float, int32_t, bool>;
using LoadoutPacket = std::array<StreamedValue, 46>;

LoadoutPacket PackLoadout(const VOKA_CustomizationLoadout& loadout);

// What comes from outside is checked: a wrong count, a wrong type or a number that is not finite drops the packet
// (false, and the loadout stays), levels and suspension values are limited to what a car can bear.
bool UnpackLoadout(std::span<const StreamedValue> values, VOKA_CustomizationLoadout& loadout);
