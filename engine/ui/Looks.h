#pragma once
// How the interface looks unless content says otherwise: one place for colours, type sizes, distances and corners.
#include "engine/math/Vec.h"

namespace looks {
// Surfaces, from the back to the front.
inline constexpr Colour screen{0.04f, 0.045f, 0.06f, 1};
inline constexpr Colour panel{0.04f, 0.045f, 0.06f, 0.9f};
inline constexpr Colour control{1, 1, 1, 0.08f};       // buttons and fields: lighter than what is behind them
inline constexpr Colour sheet{0.11f, 0.12f, 0.15f, 1}; // what opens above the rest
inline constexpr Colour track{1, 1, 1, 0.14f};         // what a slider or switch runs in
inline constexpr Colour shadow{0, 0, 0, 0.45f};

inline constexpr Colour accent{1, 0.478f, 0, 1};
inline constexpr Colour onAccent{0.07f, 0.07f, 0.08f, 1}; // text on the accent
inline constexpr Colour text{0.92f, 0.92f, 0.95f, 1};
inline constexpr Colour dimText{0.62f, 0.64f, 0.7f, 1};
inline constexpr Colour good{0.3f, 0.85f, 0.45f, 1};
inline constexpr Colour bad{1, 0.33f, 0.3f, 1};
inline constexpr Colour marked{1, 0.478f, 0, 0.35f}; // behind marked text

// Height of the type, canvas units.
inline constexpr float title = 34, heading = 24, body = 20, small = 16;

inline constexpr float gap = 8, padding = 16; // between things, inside things
inline constexpr float rowHeight = 48;        // one control; wide enough for a finger
inline constexpr float radius = 8, panelRadius = 14;
inline constexpr float trackHeight = 6, handle = 22;
inline constexpr float disabledAlpha = 0.4f;
} // namespace looks
