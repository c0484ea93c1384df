#pragma once
#include "engine/math/Vec.h"
#include "engine/ui/PointerEvent.h"
#include "game/core/ATARV_Component.h"

class Button;
class TextGraphic;

// A button's text takes another colour while the pointer is over it.
class TARV_UI_TextHighlighter : public ATARV_Component, public PointerHandler {
public:
    Ref<Button> button;
    Ref<TextGraphic> text;
    Colour defaultColor{1, 1, 1, 1}, highlightColor{0, 0, 0, 1};
    bool highlighting = false;

    void GetCurrentTextColorAsDefault();
    void InvertHighlightColor();
    static bool IsColorSimilar(Colour a, Colour b, float threshold);
    void FindComponentsWithSimilarDefaultColor();

    void PointerEnter(PointerEvent&) override { highlighting = true; }
    void PointerExit(PointerEvent&) override { highlighting = false; }

    void Created() override;
    void Enabled() override { Forget(); }
    void Disabled() override { Forget(); }
    void Frame() override;
    void SetDefaults() override;

    FIELDS(ATARV_Component, text, defaultColor, highlightColor)

private:
    void Forget();
};
