#include "featurelab_demo/lab/BesideLabPanel.h"
#include "engine/core/Node.h"
#include "engine/ui/UiRect.h"
#include "featurelab_demo/lab/VOKA_FeatureLabUI.h"

// How far the panel reaches into the rectangle, in the units of that rectangle.
static float CoveredWidth(const VOKA_FeatureLabUI& lab, const UiRect& rect)
{
    const Ref<Node> panel = lab.PanelVisible() ? lab.node->ChildNamed("Panel") : nullptr;
    if (!panel) return 0;
    const Area column = UiRect::Of(*panel)->Rect();
    const Vec3 edge = rect.node->PointToLocal(panel->PointToWorld({column.x + column.width, 0, 0}));
    return std::max(edge.x - rect.Rect().x, 0.f);
}

void BesideLabPanel::AfterFrame()
{
    constexpr float margin = 16;
    UiRect* const bar = UiRect::Of(*node);
    if (!lab || !bar || !bar->Parent()) return;
    const float covered = CoveredWidth(*lab, *bar->Parent());
    const float room = bar->Parent()->Size().x - covered - 2 * margin;
    const float scale = covered > 0 ? Clamp(room / bar->Size().x, 0.5f, 1.f) : 1;
    if (bar->AnchoredPosition().x == covered / 2 && node->LocalScale().x == scale) return;
    bar->SetAnchoredPosition({covered / 2, bar->AnchoredPosition().y});
    node->SetLocalScale({scale, scale, 1});
}
