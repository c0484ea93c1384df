#pragma once
#include "engine/core/Object.h"

class Texture;

// What the finer smoothing of edges looks up, worked out when the game is built. An edge runs along the borders of
// pixels; where it steps to the next row, a straight line is thought through the steps.

// How much of the pixels on both sides the line cuts off: red above it, green below. In a grid of 4 x 4 by the steps at
// the line's start and end (1 down, 2 up, 3 both), each by the pixels before and behind.
Ref<Texture> LineAreas();
// Where a line ends within two pixels that were read at once: red looking back, green ahead. By what was read, in
// 32nds: the borders across to the right, those along it upwards.
Ref<Texture> LineEnds();
