#pragma once
#include "engine/math/Box.h"
#include <memory>
#include <vector>

class Model;

struct VOKA_OctreeNode {
    const Model* meshFilter = nullptr;           // of the root only
    Box bounds;                                  // mesh space
    std::vector<Vec3> vertices;                  // of a leaf
    std::unique_ptr<VOKA_OctreeNode[]> children; // eight or none

    bool IsLeaf() const { return !children; }
};

// Finds the vertex of a mesh that lies nearest to a point.
class VOKA_Octree {
public:
    int maxDepth = 20;
    int maxVerticesPerNode = 5000;
    VOKA_OctreeNode root;

    explicit VOKA_Octree(const Model& meshFilter);
    void Insert(Vec3 vertex) { Insert(root, vertex, 0); }
    Vec3 FindNearestVertex(Vec3 point) const; // zero when there is none

private:
    void Insert(VOKA_OctreeNode& node, Vec3 vertex, int depth);
};
