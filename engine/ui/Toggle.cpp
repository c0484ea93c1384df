#include "engine/ui/Toggle.h"
#include "engine/math/Numbers.h"

void Toggle::SetSilently(bool value)
{
    if (value == on) return;
    on = value;
    StateChanged();
}

void Toggle::SetOn(bool value)
{
    if (value == on) return;
    SetSilently(value);
    changed.Raise(on);
}

void Toggle::Click(PointerEvent& event)
{
    if (Presses(event)) SetOn(!on);
}

bool Toggle::Animate(float seconds)
{
    constexpr float speed = 8; // 1/s
    const float wanted = on ? 1.f : 0.f;
    shown = MoveTowards(shown, wanted, seconds * speed);
    const float eased = SmoothStep(0, 1, shown);
    if (mark) mark->SetTint({1, 1, 1, eased});
    if (knob) {
        const Vec2 room = knob->Parent() ? knob->Parent()->Size() : Vec2{};
        const float inset = (room.y - knob->Size().y) / 2, way = room.x - knob->Size().x - 2 * inset;
        knob->SetAnchors({0, 0.5f}, {0, 0.5f});
        knob->SetPivot({0, 0.5f});
        knob->SetAnchoredPosition({inset + way * eased, 0});
    }
    return shown != wanted;
}
