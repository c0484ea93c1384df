#include "featurelab_demo/lab/BesideLabPanel.h"
#include "engine/core/Node.h"
#include "engine/ui/UiRect.h"
#include "featurelab_demo/lab/VOKA_FeatureLabUI.h"
#include "vehicle/input_camera_hud/touch/VOKA_MobileInputs.h"

namespace {
constexpr float margin = 16;

// The room to both sides of the middle, at the height of a bar. In the units of the bar's parent.
struct FreeWidth {
    FreeWidth(const UiRect& bar, const UiRect& space)
        : space(space), bottom(bar.node->LocalPosition().y + bar.Rect().y), top(bottom + bar.Size().y)
    {
        const Area whole = space.Rect();
        middle = whole.x + whole.width / 2;
        left = whole.x + margin, right = whole.x + whole.width - margin;
    }

    void EndAt(const Ref<Node>& thing)
    {
        const UiRect* const rect = thing && thing->ActiveInTree() ? UiRect::Of(*thing) : nullptr;
        if (!rect || rect->concealed) return;
        const Area area = rect->Rect();
        const auto corner = [&](float x, float y) { return space.node->PointToLocal(thing->PointToWorld({x, y, 0})); };
        const Vec3 low = corner(area.x, area.y), high = corner(area.x + area.width, area.y + area.height);
        if (low.y > top || high.y < bottom) return;
        if (low.x + high.x < 2 * middle) left = std::max(left, high.x + margin);
        else right = std::min(right, low.x - margin);
    }

    const UiRect& space;
    float bottom, top, middle, left, right;
};
} // namespace

void BesideLabPanel::AfterFrame()
{
    UiRect* const bar = UiRect::Of(*node);
    if (!lab || !bar || !bar->Parent()) return;
    FreeWidth room(*bar, *bar->Parent());
    if (lab->PanelVisible()) room.EndAt(lab->node->ChildNamed("Panel"));
    const Ref<VOKA_MobileInputs> touch = VOKA_MobileInputs::Instance();
    if (const Ref<Node> controls = touch ? touch->mobileCanvas : nullptr; controls && !UiRect::Of(*controls)->concealed)
        for (int i = 0; i < controls->ChildCount(); ++i) room.EndAt(controls->Child(i));

    if (width == 0) width = bar->Size().x;
    const float share = Clamp((room.right - room.left) / width, 0.4f, 1.f), half = width * share / 2;
    const float x = Clamp(room.middle, room.left + half, std::max(room.left, room.right - 2 * half) + half);
    const Vec2 place{x - room.middle, bar->AnchoredPosition().y}, size{narrows ? width * share : width, bar->Size().y};
    const float scale = narrows ? 1 : share;
    if (bar->AnchoredPosition().x == place.x && bar->Size().x == size.x && node->LocalScale().x == scale) return;
    bar->SetSizeDelta(size);
    bar->SetAnchoredPosition(place);
    node->SetLocalScale({scale, scale, 1});
}
