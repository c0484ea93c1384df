#pragma once
#include "engine/core/Component.h"
#include "engine/ui/PointerEvent.h"

class UiRect;

class ScrollView : public Component, public PointerHandler {
public:
    Ref<UiRect> viewport, content;      // the content hangs on the viewport's top edge
    float sensitivity = 25;             // units per notch

    float Position() const;             // 0..1, 0 = bottom
    void SetPosition(float);

    void Frame() override;
    void BeginDrag(PointerEvent&) override;
    void Drag(PointerEvent&) override;
    void EndDrag(PointerEvent&) override;
    void Scroll(PointerEvent&) override;
};
