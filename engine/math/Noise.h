#pragma once
// Smooth gradient noise with a fixed table: 0..1, mean 0.5, exactly 0.5 at whole numbers.
float Noise(float x, float y);
