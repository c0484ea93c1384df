#pragma once

// The garage's room: a square hall round the origin, a round stand in its middle. It has no roof: the camera may rise.
inline constexpr float hallHalf = 11;         // m from the middle to each wall
inline constexpr float hallFreeRadius = 9.6f; // m; nothing stands nearer
inline constexpr float hallStandHeight = 0.07f;

void BuildHall();
