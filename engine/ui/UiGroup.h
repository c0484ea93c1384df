#pragma once
#include "engine/ui/UiRect.h"

// All three work down the tree.
class UiGroup : public Component {
public:
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;

    bool blocksPointer = true; // off: pointers pass through everything below
    bool Interactable() const { return interactable; }
    void SetInteractable(bool);
    float Alpha() const { return alpha; }
    void SetAlpha(float); // a factor on everything below; reads back as written

    UiGroup();
    void Enabled() override;
    void Disabled() override;

private:
    bool interactable = true;
    float alpha = 1;

    FIELDS(Component, interactable, blocksPointer, alpha)
};

// Clips what is below to its rectangle, for the eye and for the pointer.
class UiMask : public Component {
public:
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;
    UiMask();
};
