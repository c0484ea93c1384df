#pragma once
#include "engine/core/Object.h"
#include "engine/math/Box.h"

class Model;
class Node;

// Bounds of what is drawn, in the world.
struct NIVO_GetBounds {
    static Box GetBounds(Node& root);         // enabled renderers; at the origin when there are none
    static Vec3 GetBoundsCenter(Node& root);  // without trails and particles
    static float MaxBoundsExtent(Node& root); // m, the largest half edge; likewise
    static Ref<Model> GetBiggestMesh(Node& root);
    static Box TransformBounds(const Node& space, const Box& local);
};
