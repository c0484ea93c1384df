#pragma once
#include <cmath>

// Smooth gradient noise with a fixed table: 0..1, mean 0.5, exactly 0.5 at whole numbers.
float Noise(float x, float y);

// It repeats itself after 256. A place that runs on with time stays exact so.
inline float NoisePlace(double way) { return float(std::fmod(way, 256)); }
