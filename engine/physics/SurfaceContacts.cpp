#include "engine/physics/SurfaceContacts.h"
#include "engine/physics/ShapeTests.h"

namespace {
struct NearTriangles : btTriangleCallback { // of one ball; all in the surface's own frame
    struct Spot {
        btVector3 point, normal;
        btScalar distance;
        bool inside; // of its triangle, not on an edge
    } spots[16];
    int count = 0;
    btVector3 centre;
    btScalar radius, reach;
    bool mirrored;

    void processTriangle(btVector3* t, int, int) override
    {
        btVector3 face = (t[1] - t[0]).cross(t[2] - t[0]);
        if (mirrored) face = -face;
        if (face.dot(centre - t[0]) <= 0 || count == 16) return; // from behind: open
        const btVector3 point = OnTriangle(t, centre), away = centre - point;
        const btScalar far = away.length();
        if (far > radius + reach || far <= 0) return;
        const btScalar slant = away.dot(face) / (far * face.length());
        spots[count++] = {point, away / far, far - radius, slant > 0.99999};
    }

    // An edge counts only where no triangle that touches already goes through it: else each seam would be a kerb.
    void Keep(ContactArea& area, const btTransform& place) const
    {
        const int first = area.count;
        const auto covered = [&](const btVector3& point) {
            for (int i = first; i < area.count; ++i)
                if (btFabs(area.corners[i].normal.dot(point - area.corners[i].onB)) < 0.001) return true;
            return false;
        };
        for (bool inside : {true, false})
            for (int i = 0; i < count; ++i) {
                const btVector3 point = place * spots[i].point;
                if (spots[i].inside != inside || covered(point)) continue;
                area.normal = place.getBasis() * spots[i].normal;
                area.Add(point, spots[i].distance);
            }
    }
};
} // namespace

bool MeetsSurface(const ColliderCore& a, const btTransform& placeA, const ColliderCore& b, const btTransform& placeB, btScalar reach,
                  ContactArea& area)
{
    const bool surfaceIsA = a.kind == ShapeKind::Surface;
    const ColliderCore &surface = surfaceIsA ? a : b, &round = surfaceIsA ? b : a;
    const btTransform &ground = surfaceIsA ? placeA : placeB, onGround = ground.inverse() * (surfaceIsA ? placeB : placeA);
    const auto& shape = *static_cast<btScaledBvhTriangleMeshShape*>(surface.shape);
    const btVector3& scale = shape.getLocalScaling();

    // A capsule is a row of balls, half a radius apart. The ends come first: where all touch alike, they carry it.
    const btScalar radius = round.half.x(), straight = round.kind == ShapeKind::Capsule ? round.half.y() : 0;
    const int balls = straight > 0 ? btMin(2 + int(4 * straight / radius), 12) : 1;
    area.count = 0;
    for (int i = 0; i < balls; ++i) {
        NearTriangles near;
        const int place = i % 2 ? balls - 1 - i / 2 : i / 2;
        near.centre = onGround * btVector3(0, balls > 1 ? straight * (2. * place / (balls - 1) - 1) : 0, 0);
        near.radius = radius;
        near.reach = reach;
        near.mirrored = scale.x() * scale.y() * scale.z() < 0;
        const btVector3 around(radius + reach, radius + reach, radius + reach);
        shape.processAllTriangles(&near, near.centre - around, near.centre + around);
        near.Keep(area, ground);
    }
    for (int kept = 0; kept < 4 && kept < area.count; ++kept) // the deepest four
        for (int i = kept + 1; i < area.count; ++i)
            if (area.corners[i].distance < area.corners[kept].distance) std::swap(area.corners[i], area.corners[kept]);
    area.count = btMin(area.count, 4);
    if (surfaceIsA)
        for (int i = 0; i < area.count; ++i) {
            ContactArea::Corner& corner = area.corners[i];
            corner.onB += corner.normal * corner.distance;
            corner.normal = -corner.normal;
        }
    return area.count > 0;
}
