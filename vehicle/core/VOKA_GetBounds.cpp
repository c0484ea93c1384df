#include "vehicle/core/VOKA_GetBounds.h"
#include "engine/core/Node.h"
#include "engine/render/Model.h"
#include "engine/render/Particles.h"
#include "engine/render/Trail.h"

namespace {

Box DrawnBounds(const Node& root)
{
    Box all;
    root.EachInTree<Renderer>(Which::Active, [&](Renderer& renderer) {
        if (VOKA_GetBounds::ignoredLayers & LayerBit(renderer.node->layer)) return;
        const ClassInfo* const exact = &renderer.Class();
        if (exact != &ClassInfo::Of<Trail>() && exact != &ClassInfo::Of<Particles>())
            all.Include(renderer.WorldBounds());
    });
    return all;
}

struct Unturned { // the node without rotation, for as long as this lives
    explicit Unturned(Node& node) : node(node), before(node.LocalRotation()) { node.SetRotation({}); }
    ~Unturned() { node.SetLocalRotation(before); }
    Node& node;
    const Quat before;
};

} // namespace

Vec3 VOKA_GetBounds::GetBoundsCenter(Node& root) { return DrawnBounds(root).Centre(); }

Vec3 VOKA_GetBounds::Extents(Node& root)
{
    const Unturned straight(root);
    return DrawnBounds(root).Extents();
}

float VOKA_GetBounds::MaxBoundsExtent(Node& root)
{
    const Vec3 extents = Extents(root);
    return std::max({extents.x, extents.y, extents.z});
}

Ref<Model> VOKA_GetBounds::GetBiggestMesh(Node& root)
{
    Ref<Model> biggest;
    float size = -1;
    root.EachInTree<Model>(Which::Active, [&](Model& model) {
        const float length = model.mesh ? Length(model.mesh->bounds.Size()) : 0;
        if (length <= size) return;
        biggest = &model;
        size = length;
    });
    return biggest;
}
