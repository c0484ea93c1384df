// Obstacle avoidance: on which side there is room, and how far to steer there.
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Queries.h"
#include "traffic_ai/driver/VOKA_AIDynamicObstacleAvoidance.h"
#include "vehicle/core/VOKA_CarController.h"

// Rays start in the middle of the car, whose own doors and bumpers are no obstacles.
bool VOKA_AIDynamicObstacleAvoidance::RayPastOwnCar(Vec3 from, Vec3 direction, float length, RayHit& hit)
{
    RayHit hits[24];
    const int count = RayAll(from, direction, length, hits, dynamicObstacleLayers, Triggers::Ignore);
    for (int i = 0; i < count; ++i)
        if (!IsOwn(*hits[i].collider->node)) {
            hit = hits[i];
            return true;
        }
    return false;
}

float VOKA_AIDynamicObstacleAvoidance::GetDirectionalClearance(Vec3 from, Vec3 direction, float maxDistance)
{
    RayHit hit;
    return RayPastOwnCar(from, direction, maxDistance, hit) ? hit.distance : maxDistance;
}

Vec3 VOKA_AIDynamicObstacleAvoidance::FindSafestDirection(Vec3 position, const Obstacle& obstacle)
{
    const Vec3 right = CarController()->node->Right(), towards = Normalized(obstacle.position - position);
    const float scoreRight =
        GetDirectionalClearance(position, right, detectionRadius) * (1 - std::max(0.f, Dot(right, towards)));
    const float scoreLeft =
        GetDirectionalClearance(position, -right, detectionRadius) * (1 - std::max(0.f, -Dot(right, towards)));
    return scoreRight > scoreLeft ? right : -right;
}

VOKA_AIDynamicObstacleAvoidance::ObstacleAnalysis
VOKA_AIDynamicObstacleAvoidance::AnalyzeObstacle(const Obstacle& obstacle, Vec3 position, float avoidanceDistance)
{
    const Vec3 forward = CarController()->node->Forward(), right = CarController()->node->Right();
    const Vec3 offset = obstacle.bounds.ClosestPoint(position) - position;
    const float distance = Length(offset);
    Vec3 mean;
    if (Dot(forward, Normalized(offset)) <= 0.1f || distance > avoidanceDistance ||
        !SampleObstacleBounds(obstacle, position, avoidanceDistance, mean))
        return {};

    Vec3 direction = Dot(mean, right) > 0 ? -right : right;
    if (GetDirectionalClearance(position, direction, avoidanceDistance) <
        0.5f * GetDirectionalClearance(position, -direction, avoidanceDistance))
        direction = -direction;

    const float closeness = Clamp01((avoidanceDistance - distance) / avoidanceDistance);
    float brake = closeness * Clamp01(1 - Angle(forward, offset) / 90);
    if (distance < emergencyBrakeDistance) brake = std::max(brake, 0.8f);
    return {true, distance, direction, brake};
}

// Which parts of the obstacle are seen ahead: their mean direction, the near ones counting most.
bool VOKA_AIDynamicObstacleAvoidance::SampleObstacleBounds(const Obstacle& obstacle, Vec3 position, float maxDistance,
                                                           Vec3& meanDirection)
{
    const Vec3 forward = CarController()->node->Forward(), size = obstacle.bounds.Size();
    const auto steps = [&](float length) { return std::max(1, int(std::ceil(length / sampleSpacing))); };
    const int nx = steps(size.x), ny = steps(size.y), nz = steps(size.z);
    Vec3 sum;
    float weights = 0;
    for (int i = 0; i <= nx; ++i)
        for (int j = 0; j <= nz; ++j)
            for (int k = 0; k <= ny; ++k) {
                const Vec3 share{float(i) / float(nx), float(k) / float(ny), float(j) / float(nz)};
                const Vec3 way = obstacle.bounds.min + Scaled(size, share) - position;
                const float distance = Length(way);
                const Vec3 direction = Normalized(way);
                if (distance > maxDistance || Dot(direction, forward) <= 0.1f || Angle(direction, forward) > 30)
                    continue;
                RayHit hit;
                if (!RayPastOwnCar(position, direction, distance + 0.5f, hit)) continue;
                if (hit.collider->node != obstacle.node.Pointer() && hit.distance >= distance) continue;
                const Vec3 seen = hit.point - position;
                const float weight = 1 / (Length(seen) + 0.1f);
                sum += Normalized(seen) * weight;
                weights += weight;
            }
    if (weights <= 0) return false;
    meanDirection = sum / weights;
    return true;
}

float VOKA_AIDynamicObstacleAvoidance::CalculateSteerInput(Vec3 direction, float distance, float avoidanceDistance)
{
    const float lateral = Dot(direction, CarController()->node->Right());
    const float strength = Clamp01(steerSensitivity * std::fabs(lateral));
    const float closeness = std::pow(Clamp01((avoidanceDistance - distance) / avoidanceDistance), 0.7f);
    return Clamp((lateral < 0 ? -1.f : 1.f) * strength * closeness, -maxSteerInput, maxSteerInput);
}
