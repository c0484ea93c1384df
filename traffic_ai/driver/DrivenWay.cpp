#include "traffic_ai/driver/DrivenWay.h"
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include "traffic_ai/driver/VOKA_AIWaypointsContainer.h"

static Vec3 RightOfWay(Vec3 way) { return Normalized(Cross(Vec3::Up(), way)); }

DrivenWay::DrivenWay() { points.reserve(128), cuts.reserve(128); }

void DrivenWay::Follow(const VOKA_AIWaypointsContainer& path, int nextWaypoint, float behind, float ahead)
{
    points.clear();
    length = 0;
    const int count = int(path.waypoints.size());
    if (count == 0) return;
    const auto at = [&](int i) { return path.waypoints[size_t((i % count + count) % count)]; };

    int first = nextWaypoint;
    for (float back = 0; back < behind && nextWaypoint - first < count / 3; --first)
        if (at(first) && at(first - 1)) back += Distance(at(first)->node->Position(), at(first - 1)->node->Position());
    for (int i = first; length < behind + ahead && i < first + count && points.size() < points.capacity(); ++i) {
        if (!at(i)) continue;
        const Vec3 point = at(i)->node->Position();
        if (!points.empty()) length += Distance(points.back(), point);
        points.push_back(point);
    }
    CutBends();
}

// He steers at a point ahead of him, and so drives on the inner side of each bend.
void DrivenWay::CutBends()
{
    constexpr float lookAhead = 5.3f, most = 1.6f; // m
    cuts.assign(points.size(), 0);
    Vec3 last;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec3 point = points[i], in = point - last, out = points[i + 1] - point;
        last = point;
        if (i == 0) continue;
        const float curvature = SignedAngle(in, out, Vec3::Up()) * degreesToRadians * 2 / (Length(in) + Length(out));
        cuts[i] = Clamp(lookAhead * lookAhead / 2 * curvature, -most, most);
        points[i] += RightOfWay(in + out) * cuts[i];
    }
}

DrivenWay::Place DrivenWay::Locate(Vec3 point) const
{
    Place place;
    float before = 0, least = infinity;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec3 piece = points[i + 1] - points[i], offset = point - points[i];
        const float share = Clamp01(Dot(offset, piece) / std::max(LengthSquared(piece), 1e-6f));
        if (const float distance = LengthSquared(offset - piece * share); distance < least) {
            least = distance;
            place.right = RightOfWay(piece);
            place.along = before + Length(piece) * share;
            place.aside = Dot(offset, place.right);
        }
        before += Length(piece);
    }
    return place;
}

DrivenWay::Spot DrivenWay::Find(float along) const
{
    size_t i = 0;
    for (; i + 2 < points.size() && along > Distance(points[i], points[i + 1]); ++i)
        along -= Distance(points[i], points[i + 1]);
    return {i, along};
}

Vec3 DrivenWay::At(float along, float aside) const
{
    const auto [i, rest] = Find(along);
    const Vec3 piece = points[i + 1] - points[i];
    return points[i] + Normalized(piece) * rest + RightOfWay(piece) * aside;
}

float DrivenWay::Cut(float along) const
{
    const auto [i, rest] = Find(along);
    return Lerp(cuts[i], cuts[i + 1], rest / std::max(Distance(points[i], points[i + 1]), 1e-3f));
}
