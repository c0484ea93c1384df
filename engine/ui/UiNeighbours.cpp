#include "engine/ui/UiNeighbours.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/UiGroup.h"
#include <algorithm>
#include <cmath>

namespace {
constexpr float none = 1e30f;

Vec2 Middle(Area a) { return {a.x + a.width / 2, a.y + a.height / 2}; }
Area AreaOf(const Component& c) { return ScreenArea(*UiRect::Of(*c.node)); }

// The control with the lowest cost; the first of equal ones.
template<class Cost> Ref<Control> Best(const Reach& reach, Cost cost)
{
    Ref<Control> best;
    float lowest = none;
    const auto weigh = [&](Control& control) {
        if (!CanTakeFocus(control, reach)) return;
        if (const float own = cost(control); own < lowest) lowest = own, best = &control;
    };
    for (const Ref<Node>& below : reach)
        if (below) below->EachInTree<Control>(Which::Active, weigh);
    return best;
}

// What lies straight ahead comes before what is nearer but to the side.
float WayTo(Area from, Area to, Vec2 direction)
{
    const Vec2 between = Middle(to) - Middle(from), side{std::fabs(direction.y), std::fabs(direction.x)};
    const Vec2 own{from.width / 2, from.height / 2}, other{to.width / 2, to.height / 2};
    const Vec2 ahead{side.y, side.x};
    const float gap = Dot(between, direction) - Dot(own + other, ahead);
    if (gap < -std::min(Dot(own, ahead), Dot(other, ahead))) return none; // beside or behind
    const float offset = std::fabs(Dot(between, side));
    const float aside = std::max(0.f, offset - Dot(own + other, side));
    const float sideCost = direction.x != 0 ? 6 : 0.25f; // up and down visit each row, wherever its controls stand
    return std::max(gap, 0.f) + std::min(aside * sideCost, direction.x != 0 ? none : Dot(own, ahead)) + offset * 0.01f;
}

bool ScrolledOutOfView(const Control& control)
{
    const Ref<ScrollView> list = control.node->InParents<ScrollView>();
    return list && list->viewport && !ScreenArea(*list->viewport).Contains(Middle(AreaOf(control)));
}

Ref<Control> Next(const Reach& reach, Control& from, Vec2 direction)
{
    const Area start = AreaOf(from);
    const Ref<ScrollView> list = from.node->InParents<ScrollView>();
    const bool inList = list && reach[0]->IsBelow(*list->node); // its rows count though they are out of view
    return Best(reach, [&](Control& to) {
        return &to == &from || (!inList && ScrolledOutOfView(to)) ? none : WayTo(start, AreaOf(to), direction);
    });
}
} // namespace

Area ScreenArea(const UiRect& rect)
{
    Vec3 corners[4];
    rect.WorldCorners(corners);
    const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
    const auto [bottom, top] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
    return {left, bottom, right - left, top - bottom};
}

bool CanTakeFocus(const Control& control, const Reach& reach)
{
    if (!control.navigable || !control.IsActiveAndEnabled() || !control.IsInteractable()) return false;
    for (const UiRect* rect = UiRect::Of(*control.node); rect; rect = rect->Parent()) {
        const UiGroup* group = rect->parts.group.Pointer();
        if (rect->concealed || (group && group->IsEnabled() && !group->blocksPointer)) return false;
    }
    return IsIn(control, reach);
}

bool IsIn(const Control& control, const Reach& reach)
{
    return std::ranges::any_of(reach, [&](const Ref<Node>& below) { return below && control.node->IsBelow(*below); });
}

Ref<Control> FirstControl(Ref<Node> page)
{
    return Best({page}, [](Control&) { return 0.f; });
}

Ref<Control> NearestControl(const Reach& reach, Vec2 pixels)
{
    return Best(reach, [&](Control& c) { return ScrolledOutOfView(c) ? none : Length(Middle(AreaOf(c)) - pixels); });
}

Ref<Control> Neighbour(const Reach& reach, Control& from, Vec2 direction)
{
    if (direction.x != 0) return Next(reach, from, direction);
    // A column or a list is walked to its end before the focus leaves it.
    for (Ref<Node> group = from.node->Parent(); group && group->IsBelow(*reach[0]); group = group->Parent())
        if (const Ref<Control> next = Next({group}, from, direction)) return next;
    if (const Ref<Control> next = Next(reach, from, direction)) return next;
    const Vec2 start = Middle(AreaOf(from));
    return Best(reach, [&](Control& to) {
        const Vec2 way = Middle(AreaOf(to)) - start;
        return ScrolledOutOfView(to) ? none : Dot(way, direction) + std::fabs(way.x) * 0.01f;
    });
}
