#pragma once
#include "engine/math/Vec.h"

// Lines for finding faults, off unless `Debug::on`. With 0 seconds they stand for one frame.
namespace Debug {
extern bool on;
void Line(Vec3 from, Vec3 to, Colour = {}, float seconds = 0);
void Ray(Vec3 from, Vec3 way, Colour = {}, float seconds = 0);
void Box(Vec3 centre, Vec3 size, Quat rotation = {}, Colour = {}, float seconds = 0);
void Sphere(Vec3 centre, float radius, Colour = {}, float seconds = 0);
} // namespace Debug
