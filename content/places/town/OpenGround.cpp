#include "content/places/town/OpenGround.h"
#include "content/places/SlimThings.h"
#include "engine/nav/NavSurface.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"

namespace {
constexpr float flatWest = -333, flatEast = 166, flatEnd = 327; // m: inside the hedge

class Ground {
public:
    explicit Ground(NavSurface& navSurface) : surface(navSurface) {}

    void Add(Vec3 a, Vec3 b, Vec3 c)
    {
        for (const Vec3 corner : {a, b, c}) {
            surface.openGround.push_back(uint32_t(surface.vertices.size()));
            surface.vertices.push_back(corner);
        }
    }
    void Add(Vec3 a, Vec3 b, Vec3 c, Vec3 d) { Add(a, b, c), Add(a, c, d); } // clockwise from above
    void Add(const MeshCollider& land)
    {
        const auto corner = [&](size_t i) {
            return land.node->PointToWorld(land.mesh->vertices[land.mesh->indices[i]]);
        };
        for (size_t i = 0; i + 2 < land.mesh->indices.size(); i += 3) Add(corner(i), corner(i + 1), corner(i + 2));
    }

private:
    NavSurface& surface;
};

// A face that looks down, too low to drive under.
void AddObstacle(Ground& ground, const Collider& thing, float foot = 0)
{
    constexpr float step = 0.35f, roof = 2.5f, face = 1; // m above the ground
    if (thing.excludedLayers == allLayers) return;       // leaves
    const Box around = thing.Bounds();
    if (around.max.y < foot + step || around.min.y > foot + roof) return;
    Vec3 corners[] = {{around.min.x, 0, around.min.z},
                      {around.min.x, 0, around.max.z},
                      {around.max.x, 0, around.max.z},
                      {around.max.x, 0, around.min.z}};
    if (const auto* box = dynamic_cast<const BoxCollider*>(&thing)) {
        const Vec3 half = box->size * 0.5f;
        constexpr Vec2 sides[] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};
        for (size_t i = 0; i < 4; ++i)
            corners[i] = box->node->PointToWorld(box->centre + Vec3{sides[i].x * half.x, 0, sides[i].y * half.z});
    }
    for (Vec3& corner : corners) corner.y = foot + face;
    ground.Add(corners[3], corners[2], corners[1], corners[0]);
}
} // namespace

void AddOpenGround(NavSurface& surface, Ref<Node> town)
{
    Ground ground(surface);
    ground.Add({flatWest, 0, -flatEnd}, {flatWest, 0, flatEnd}, {flatEast, 0, flatEnd}, {flatEast, 0, -flatEnd});
    const Ref<Node> country = town->ChildNamed("Country");
    country->EachInTree<MeshCollider>(Which::All, [&](MeshCollider& land) {
        if (!land.convex && land.node->name != slimLayer) ground.Add(land);
    });
    SlimThings(country)->EachInTree<BoxCollider>( // trees stand at any height there
        Which::All, [&](BoxCollider& trunk) { AddObstacle(ground, trunk, trunk.Bounds().min.y); });
    for (const char* group : {"Blocks", "Houses", "Furniture"})
        town->ChildNamed(group)->EachInTree<Collider>(Which::All, [&](Collider& thing) {
            if (!thing.trigger && !thing.AttachedBody() && thing.Bounds().max.x <= flatEast) AddObstacle(ground, thing);
        });
}
