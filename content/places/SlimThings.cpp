#include "content/places/SlimThings.h"
#include "engine/core/Assets.h"
#include "engine/math/Numbers.h"
#include "engine/physics/Collider.h"

Ref<Node> SlimThings(Ref<Node> parent)
{
    if (const Ref<Node> known = parent->ChildNamed(slimLayer)) return known;
    const Ref<Node> things = NewNode(slimLayer, parent);
    things->layer = LayerNamed(slimLayer);
    return things;
}

void AddPostCollider(Ref<Node> parent, Vec3 foot, float width, float height)
{
    const Ref<BoxCollider> box = SlimThings(parent)->Add<BoxCollider>();
    box->centre = foot + Vec3{0, height / 2, 0}, box->size = {width, height, width};
}

// The crown is a bowl, open above: who looks for the ground from on high must not find it on a tree, and triangles are
// hit from their fronts alone.
void AddTreeCollider(Ref<Node> parent, Vec3 foot, float height)
{
    AddPostCollider(parent, foot, 0.05f * height, 3);
    constexpr int sides = 6;
    const float wide = height * 0.29f;
    const Ref<CollisionMesh> crown = NewAsset<CollisionMesh>("Crown");
    crown->vertices.push_back(foot + Vec3{0, height * 0.42f, 0});
    for (const float up : {0.56f, 0.84f})
        for (int i = 0; i < sides; ++i) {
            const float angle = float(i) * 2 * pi / sides;
            crown->vertices.push_back(foot + Vec3{std::sin(angle) * wide, height * up, std::cos(angle) * wide});
        }
    for (uint32_t i = 0; i < sides; ++i) {
        const uint32_t a = 1 + i, b = 1 + (i + 1) % sides;
        crown->indices.insert(crown->indices.end(), {0, b, a, a, b, b + sides, a, b + sides, a + sides});
    }
    SlimThings(parent)->Add<MeshCollider>()->mesh = crown;
}
