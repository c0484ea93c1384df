#include "vehicle/input_camera_hud/hud/VOKA_GaugeScale.h"
#include "engine/core/Node.h"
#include "engine/core/NumberText.h"
#include "engine/math/Numbers.h"
#include "engine/ui/TextGraphic.h"

VOKA_GaugeScale VOKA_GaugeScale::For(float maximum)
{
    constexpr float tickSteps[] = {250, 500, 1000, 2000, 2500, 5000}; // RPM
    constexpr int minTickDivisions = 4, maxTickDivisions = 10;
    VOKA_GaugeScale scale;
    for (const float step : tickSteps) {
        scale.step = step;
        scale.divisions = CeilToInt(maximum / step);
        if (scale.divisions <= maxTickDivisions) break;
    }
    scale.divisions = std::max(scale.divisions, minTickDivisions);
    scale.fullScale = std::max(scale.step * float(scale.divisions), 1.f);
    return scale;
}

void VOKA_GaugeTicks::Collect(const std::vector<Ref<UiRect>>& authored, Ref<Node> styleRoot, const UiRect& pivot)
{
    collected = true;
    for (const Ref<UiRect>& mark : authored)
        if (mark) pool.push_back(mark);
    if (pool.empty() && styleRoot)
        for (int i = 0; i < 64; i++) {
            const Ref<Node> mark = styleRoot->ChildNamed("Tick_" + std::to_string(i));
            if (!mark || !mark->Get<UiRect>()) break;
            pool.push_back(mark->Get<UiRect>());
        }
    if (!pool.empty()) radius = Length(pool[0]->AnchoredPosition() - pivot.AnchoredPosition());
}

void VOKA_GaugeTicks::Layout(const std::vector<Ref<UiRect>>& authored, Ref<Node> styleRoot, Ref<UiRect> pivot,
                             const VOKA_GaugeScale& scale)
{
    if (!pivot || scale.divisions <= 0) return;
    if (!collected) Collect(authored, styleRoot, *pivot);
    if (pool.empty() || !pool[0] || radius <= 0) return;

    while (int(pool.size()) <= scale.divisions) {
        const Ref<Node> first = pool[0]->node, copy = Instantiate(first, first->Parent());
        copy->name = "Tick_" + std::to_string(pool.size());
        pool.push_back(copy->Get<UiRect>());
    }
    for (int i = 0; i < int(pool.size()); i++) {
        if (!pool[size_t(i)]) continue;
        UiRect& mark = *pool[size_t(i)];
        mark.node->SetActive(i <= scale.divisions);
        if (i > scale.divisions) continue;
        const float angle = (210 - 240 * float(i) / float(scale.divisions)) * degreesToRadians;
        mark.SetAnchoredPosition(pivot->AnchoredPosition() + radius * Vec2{std::cos(angle), std::sin(angle)});
        if (const Ref<TextGraphic> text = mark.node->InTree<TextGraphic>(Which::All))
            text->SetText(Pattern(float(i) * scale.step / 1000, "0.#"));
    }
}
