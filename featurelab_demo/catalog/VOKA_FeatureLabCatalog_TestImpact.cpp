// Test dents: a hit on the middle of one side of the vehicle.
#include "engine/math/Box.h"
#include "engine/math/Matrix.h"
#include "engine/render/Particles.h"
#include "engine/render/Trail.h"
#include "featurelab_demo/catalog/VOKA_FeatureLabCatalog.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"

void VOKA_FeatureLabCatalog::InjectPanelTestImpact(VOKA_CarController& vehicle, Vec3 localDirection)
{
    constexpr float impulse = 2;
    if (!vehicle.DeformationSolver() || !vehicle.Damage()) return;
    const Vec3 outward = vehicle.node->DirectionToWorld(localDirection);
    vehicle.DeformationSolver()->InjectImpact(GetVehicleSurfacePoint(vehicle, localDirection), -outward, impulse);
    vehicle.Damage()->MarkDamaged();
}

Vec3 VOKA_FeatureLabCatalog::GetVehicleSurfacePoint(VOKA_CarController& vehicle, Vec3 localDirection)
{
    Box box; // in the vehicle's space
    const Matrix toVehicle = vehicle.node->WorldToLocal();
    vehicle.node->EachInTree<Renderer>(Which::Active, [&](Renderer& drawn) {
        if (dynamic_cast<Trail*>(&drawn) || dynamic_cast<Particles*>(&drawn)) return;
        if (const Box own = drawn.LocalBounds(); !own.IsEmpty())
            box.Include(own.Moved(toVehicle * drawn.node->LocalToWorld()));
    });
    if (box.IsEmpty()) return vehicle.node->Position();

    Vec3 point = box.Centre();
    for (const auto axis : {&Vec3::z, &Vec3::x, &Vec3::y})
        if (localDirection.*axis != 0) {
            point.*axis = localDirection.*axis > 0 ? box.max.*axis : box.min.*axis;
            break;
        }
    return vehicle.node->PointToWorld(point);
}
