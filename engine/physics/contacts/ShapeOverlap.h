#pragma once
#include "engine/physics/ColliderCore.h"

class btConvexShape;

bool ShapesTouch(const ColliderCore& a, const ColliderCore& b);
bool ConvexTouch(const btConvexShape& a, const btTransform& placeA, const btConvexShape& b, const btTransform& placeB);
