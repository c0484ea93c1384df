#pragma once
#include "engine/core/Object.h"

class DriverAnimator;
class Node;
struct CarData;

// A driver at the steering wheel, with hands that follow it. The figure stands below `body`.
Ref<DriverAnimator> AddDriverFigure(Node& body, const CarData& car, Ref<Node> steeringWheel);
