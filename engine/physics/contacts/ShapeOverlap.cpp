#include "engine/physics/contacts/ShapeOverlap.h"
#include "engine/physics/contacts/BoxContacts.h"
#include "engine/physics/contacts/RoundContacts.h"
#include <BulletCollision/CollisionShapes/btConcaveShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

bool ConvexTouch(const btConvexShape& a, const btTransform& ta, const btConvexShape& b, const btTransform& tb)
{
    btGjkEpaSolver2::sResults result;
    const btVector3 guess = tb.getOrigin() - ta.getOrigin();
    return btGjkEpaSolver2::Penetration(&a, ta, &b, tb, guess.fuzzyZero() ? btVector3(1, 0, 0) : guess, result) ||
           result.status == btGjkEpaSolver2::sResults::EPA_Failed;
}

namespace {
struct SurfaceTouch : btTriangleCallback {
    const btConvexShape& shape;
    btTransform place, surface;
    bool touch = false;
    SurfaceTouch(const btConvexShape& s, const btTransform& p, const btTransform& w) : shape(s), place(p), surface(w) {}
    void processTriangle(btVector3* t, int, int) override
    {
        if (touch) return;
        btTriangleShape triangle(t[0], t[1], t[2]);
        triangle.setMargin(0);
        touch = ConvexTouch(shape, place, triangle, surface);
    }
};

} // namespace

bool ShapesTouch(const ColliderCore& a, const ColliderCore& b)
{
    if (a.kind == ShapeKind::Surface) return b.kind != ShapeKind::Surface && ShapesTouch(b, a);
    const btTransform ta = a.WorldPose(), tb = b.WorldPose();
    btVector3 low, high, otherLow, otherHigh;
    a.shape->getAabb(ta, low, high);
    b.shape->getAabb(tb, otherLow, otherHigh);
    if (!TestAabbAgainstAabb2(low, high, otherLow, otherHigh)) return false;
    if (a.kind == ShapeKind::Box && b.kind == ShapeKind::Box) return BoxesOverlap(ta, a.half, tb, b.half);
    ContactArea area;
    if (IsRound(a) || IsRound(b)) return RoundMeets(a, ta, b, tb, 0, area);
    const auto& shape = *static_cast<btConvexShape*>(a.shape);
    if (b.kind != ShapeKind::Surface) return ConvexTouch(shape, ta, *static_cast<btConvexShape*>(b.shape), tb);
    SurfaceTouch test(shape, ta, tb);
    shape.getAabb(tb.inverse() * ta, low, high);
    static_cast<btConcaveShape*>(b.shape)->processAllTriangles(&test, low, high);
    return test.touch;
}
