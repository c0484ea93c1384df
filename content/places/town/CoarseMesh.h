#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class Mesh;
class Node;

// Makes a coarse mesh of fine ones: all points in a small cube become one, and triangles that lose a corner go.
class CoarseMesh {
public:
    explicit CoarseMesh(float cubeSize) : cell(cubeSize) {}

    // One part of a mesh that hangs at a node, in the frame of `root`; the colour is a factor on the mesh's own.
    void Add(const Mesh&, int part, const Node&, const Node& root, Colour);
    Ref<Mesh> Build(std::string name);

private:
    struct Cube { // the middle of all points in it
        Vec3 sum;
        float count = 0;
    };
    struct Point {
        uint32_t cube;
        Vec3 normal;
        Colour colour{0, 0, 0, 0};
        float count = 0;
    };
    uint32_t PointFor(Vec3 place, Vec3 normal, Colour);

    float cell; // m
    std::unordered_map<uint64_t, uint32_t> cubeAt, pointAt;
    std::unordered_set<uint64_t> triangles; // by their cubes: what coincides is drawn once
    std::vector<Cube> cubes;
    std::vector<Point> points;
    std::vector<uint32_t> indices;
};
