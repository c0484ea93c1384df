#include "vehicle/input_camera_hud/hud/VOKA_UI_ButtonTextHighlighter.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/TextGraphic.h"
#include "engine/ui/UiClip.h"

void VOKA_UI_ButtonTextHighlighter::Created()
{
    text = node->InTree<TextGraphic>(Which::All);
    animator = node->InTree<UiClip>(Which::All);
    if (text) defaultTextColor = text->GetColour();
}

void VOKA_UI_ButtonTextHighlighter::Reset()
{
    hovering = false;
    if (text) text->SetColour(defaultTextColor);
}

void VOKA_UI_ButtonTextHighlighter::Frame()
{
    if (!text) return;
    const Colour wanted = hovering ? targetTextColor : defaultTextColor;
    const Colour next = Lerp(text->GetColour(), wanted, Clock::unscaledDelta * speed);
    text->SetColour(Same(next, wanted) ? wanted : next);
}

void VOKA_UI_ButtonTextHighlighter::PointerEnter(PointerEvent&)
{
    hovering = true;
    if (animator) animator->Play();
}
