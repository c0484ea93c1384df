#include "engine/ui/PressAt.h"
#include "engine/input/DeviceFeed.h"
#include "engine/ui/UiEvents.h"
#include "engine/ui/UiRect.h"

std::string PressAt(DeviceFeed& feed, Ref<Node> node)
{
    if (!node) return "there is no such node";
    if (!node->ActiveInTree()) return node->name + " is switched off";
    const UiRect* rect = UiRect::Of(*node);
    if (!rect) return node->name + " has no rectangle";
    const Area area = rect->Rect();
    const Vec3 middle = node->PointToWorld({area.x + area.width / 2, area.y + area.height / 2, 0});
    const Ref<Node> hit = NodeAt({middle.x, middle.y});
    if (!hit) return node->name + " catches no pointer there: masked, off the screen or let through";
    if (!hit->IsBelow(*node)) return hit->name + " lies on top of " + node->name;
    feed.MouseTo({middle.x, middle.y});
    feed.MouseButton(0, true);
    feed.MouseButton(0, false);
    return {};
}
