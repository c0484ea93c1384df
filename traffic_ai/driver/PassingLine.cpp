#include "traffic_ai/driver/PassingLine.h"
#include "engine/core/Clock.h"
#include "engine/nav/NavMesh.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Queries.h"
#include "traffic_ai/driver/VOKA_AI.h"
#include "traffic_ai/driver/VOKA_AIWaypointsContainer.h"
#include "vehicle/core/VOKA_CarController.h"

namespace {
constexpr float sight = 70, behind = 45;          // m
constexpr float halfWidth = 1, halfLength = 2.3f; // m, of the driver's own car
constexpr float tightGap = 0.35f, goodGap = 0.9f; // m, beside what it passes
constexpr float passingSpeed = 60 / 3.6f;         // m/s
constexpr float sideways = 4.5f, braking = 4.5f;  // m/s²
constexpr float shortestChange = 10;              // m
} // namespace

void PassingLine::Created()
{
    VOKA_Component::Created();
    blocks.reserve(256);
    seen.resize(512);
}

void PassingLine::Reload()
{
    leads = false;
    aside = shown = 0;
    speedLimit = infinity;
}

void PassingLine::PhysicsStep()
{
    constexpr float lookEvery = 0.1f, fastest = 4; // s; m/s
    sinceLook += Clock::fixedStep;
    if (sinceLook >= lookEvery) sinceLook = 0, Look();
    shown = MoveTowards(shown, leads ? aside : 0, fastest * Clock::fixedStep);
}

void PassingLine::Look()
{
    leads = false;
    speedLimit = infinity;
    const Ref<VOKA_AI> driver = node->Get<VOKA_AI>();
    if (!driver || !driver->waypointsContainer || !CarController()) return;
    way.Follow(*driver->waypointsContainer, driver->currentWaypointIndex, behind, sight);
    if (!way.IsKnown()) return;
    own = way.Locate(CarController()->node->Position());
    speed = Length(CarController()->Rigid()->Velocity());
    FindBlocks();
    Block ahead;
    leads = FindInLane(ahead);
    if (!leads) return;
    ChooseSide(ahead);
    LimitSpeed(ahead);
}

// ---- what is in the way ----

bool PassingLine::Block::Include(const Block& other)
{
    if (other.from >= from && other.to <= to && other.left >= left && other.right <= right) return false;
    pace = from > to ? other.pace : std::min(pace, other.pace);
    rear = std::min(rear, other.rear);
    from = std::min(from, other.from), to = std::max(to, other.to);
    left = std::min(left, other.left), right = std::max(right, other.right);
    return true;
}

void PassingLine::FindBlocks()
{
    const Node& car = *CarController()->node;
    blocks.clear();
    const int count = InSphere(car.Position(), sight, seen, obstacleLayers, Triggers::Ignore);
    for (int i = 0; i < count && blocks.size() < blocks.capacity(); ++i) {
        const Collider& obstacle = *seen[size_t(i)];
        if (Block block; !obstacle.node->IsBelow(car) && Outline(obstacle, block)) blocks.push_back(block);
    }
}

bool PassingLine::Outline(const Collider& obstacle, Block& block) const
{
    constexpr float reach = 12, height = 1.5f, crawling = 1; // m; m/s
    const Box bounds = obstacle.Bounds();
    const DrivenWay::Place middle = way.Locate(bounds.Centre());
    const float road = way.At(middle.along, 0).y;
    if (middle.along <= 0 || middle.along >= way.Total() || std::fabs(middle.aside) > reach ||
        bounds.min.y > road + height || bounds.max.y < road - height)
        return false;
    if (shown == 0 && middle.along < own.along) return false; // who comes from behind has to look out himself

    const BoxCollider* const box = dynamic_cast<const BoxCollider*>(&obstacle);
    for (const Vec3 side : {Vec3{-0.5f, 0, -0.5f}, Vec3{-0.5f, 0, 0.5f}, Vec3{0.5f, 0, -0.5f}, Vec3{0.5f, 0, 0.5f}}) {
        const DrivenWay::Place corner = way.Locate(box ? box->node->PointToWorld(box->centre + Scaled(box->size, side))
                                                       : bounds.Centre() + Scaled(bounds.Size(), side));
        block.from = std::min(block.from, corner.along), block.to = std::max(block.to, corner.along);
        block.left = std::min(block.left, corner.aside), block.right = std::max(block.right, corner.aside);
    }
    block.rear = block.from;
    const Ref<Body> body = obstacle.AttachedBody();
    if (body && Length(body->Velocity()) > crawling) MoveToMeeting(block, body->Velocity(), middle.right);
    return true;
}

// What drives is taken for where the two will meet.
void PassingLine::MoveToMeeting(Block& block, Vec3 velocity, Vec3 right) const
{
    constexpr float latest = 6, sure = 1.5f; // s, for which it goes on along the way, and across it
    constexpr float worthIt = 4;             // m/s faster, to overtake
    block.pace = Dot(velocity, Cross(right, Vec3::Up()));
    const float closing = std::max(speed, passingSpeed) - block.pace;
    const auto until = [&](float along) { return Clamp((along - own.along) / std::max(closing, 1.f), 0.f, latest); };
    const float across = Dot(velocity, right) * std::min(until(block.from), sure);
    block.left += across, block.right += across;
    if (closing > worthIt) block.from += block.pace * until(block.from), block.to += block.pace * until(block.to);
    else if (block.Covers(-halfWidth, halfWidth)) block.left = -infinity, block.right = infinity;
}

// The nearest one, with all that stand too close behind it to get back into the lane between them.
bool PassingLine::FindInLane(Block& ahead) const
{
    constexpr float lane = halfWidth + tightGap;
    const float since = own.along - halfLength - std::max(change, shortestChange);
    const auto isInLane = [&](const Block& block) { return block.Covers(-lane, lane) && block.to >= since; };
    float last = infinity;
    for (const Block& block : blocks)
        if (isInLane(block)) last = std::min(last, block.from);
    if (last == infinity) return false;
    for (bool more = true; more; last = ahead.to + 2 * halfLength + shortestChange) {
        more = false;
        for (const Block& block : blocks)
            if (isInLane(block) && block.from <= last) more |= ahead.Include(block);
    }
    return true;
}

// ---- the way past it ----

void PassingLine::ChooseSide(const Block& ahead)
{
    const float left = RoomBeside(ahead, false), right = RoomBeside(ahead, true);
    const bool keepsSide = aside != 0 && (aside > 0 ? right : left) != 0;
    const float tighter = 2 * way.Cut((ahead.from + ahead.to) / 2); // m; the inner side of a bend is harder to drive
    const bool toRight = keepsSide ? aside > 0 : right != 0 && (left == 0 || right + tighter < -left - tighter);
    aside = toRight ? right : left;
    from = ahead.from - halfLength, to = ahead.to + halfLength;
    if (aside != 0) change = ChangeFor(aside);
}

float PassingLine::RoomBeside(const Block& ahead, bool right) const
{
    const float half = halfWidth + std::fabs(way.Cut((ahead.from + ahead.to) / 2)) / 4; // its tail cuts bends, too
    for (float gap = goodGap; gap >= tightGap; gap -= 0.1f) {
        const float middle = right ? ahead.right + half + gap : ahead.left - half - gap;
        if (IsFree(ahead, middle)) return middle;
    }
    return 0;
}

bool PassingLine::IsFree(const Block& ahead, float middle) const
{
    constexpr float half = halfWidth + tightGap - 0.05f;
    if (!std::isfinite(middle)) return false;
    const float first = ahead.from - halfLength, last = ahead.to + halfLength;
    for (const Block& block : blocks)
        if (block.from < last && block.to > first && block.Covers(middle - half, middle + half)) return false;
    return IsRoad(first, last, middle, ahead.pace > 0);
}

// Also on the way there and back. The navigation mesh keeps as far from the road's edge as a car's middle has to.
bool PassingLine::IsRoad(float first, float last, float middle, bool overtaking) const
{
    constexpr float step = 3, exact = 0.1f, bend = 0.5f; // m
    constexpr float inLane = 0.35f;                      // share of the way to that side
    const float room = ChangeFor(middle);
    for (float along = std::max(first - room, own.along); along < last + room; along += step) {
        const float share = Swerve(along, first, last, room), place = share * middle;
        if (share < inLane) continue;
        const float cut = way.Cut(along);
        if (overtaking && std::fabs(cut) > bend) return false;
        const Vec3 point = way.At(along, place * cut < 0 ? place - cut / 3 : place); // round the outside it runs wide
        const NavMesh::Place road = NavMesh::Nearest(point);
        if (!road.face || road.offRoad || std::hypot(road.at.x - point.x, road.at.z - point.z) > exact) return false;
    }
    return true;
}

float PassingLine::ChangeFor(float middle) const
{
    return std::max(shortestChange, std::min(speed, passingSpeed) * std::sqrt(6 * std::fabs(middle) / sideways));
}

float PassingLine::Swerve(float along, float first, float last, float room)
{
    return SmoothStep(0, 1, std::min(InverseLerp(first - room, first, along), InverseLerp(last + room, last, along)));
}

void PassingLine::LimitSpeed(const Block& ahead)
{
    constexpr float space = 2, reaction = 0.5f, hard = 8; // m and s, that it keeps behind what it can't pass; m/s²
    const auto slowingTo = [](float end, float distance, float deceleration) {
        return std::sqrt(end * end + 2 * deceleration * std::max(0.f, distance));
    };
    if (own.along > to) return;
    const float pace = std::max(0.f, ahead.pace), gap = ahead.rear - halfLength - own.along - reaction * pace;
    if (aside == 0) {
        speedLimit = pace + slowingTo(0, gap - space, braking);
        return;
    }
    speedLimit = slowingTo(passingSpeed, from - change - own.along, braking);
    if (gap > 0 && ahead.Covers(own.aside - halfWidth, own.aside + halfWidth)) // not beside it yet
        speedLimit = std::min(speedLimit, pace + slowingTo(0, gap, hard));
}

Vec3 PassingLine::Beside(Vec3 aim) const
{
    if (shown == 0 || !way.IsKnown()) return aim;
    const float along = way.Locate(aim).along;
    return way.At(along, shown * Swerve(along, from, to, change) - way.Cut(along));
}
