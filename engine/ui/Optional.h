#pragma once
// Parts of a screen that content may leave out: each of these does nothing without its part.
#include "engine/core/Node.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/TextGraphic.h"

inline void Show(Ref<Node> part, bool on)
{
    if (part && part->OwnActive() != on) part->SetActive(on);
}

inline void SwitchAll(const std::vector<Ref<Node>>& parts, bool on)
{
    for (const Ref<Node>& part : parts) Show(part, on);
}

inline void Write(Ref<TextGraphic> text, std::string_view words)
{
    if (text) text->SetText(words);
}

inline void Fill(Ref<Image> bar, float share)
{
    if (bar) bar->SetFill(share);
}
