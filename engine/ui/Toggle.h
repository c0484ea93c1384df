#pragma once
#include "engine/ui/Control.h"
#include "engine/ui/UiEvent.h"

class Toggle : public Control {
public:
    Ref<Graphic> mark;                  // shown while on
    UiEvent<bool> changed;

    bool IsOn() const { return on; }
    void SetOn(bool);                   // raises "changed" if the value is another one
    void SetSilently(bool);

    void Click(PointerEvent&) override;

private:
    bool on = false;
};
