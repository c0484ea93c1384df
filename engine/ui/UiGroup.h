#pragma once
#include "engine/ui/UiRect.h"

// All three work down the tree.
class UiGroup : public Component {
public:
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;

    bool interactable = true;
    bool blocksPointer = true; // off: pointers pass through everything below
    float Alpha() const { return alpha; }
    void SetAlpha(float); // a factor on everything below; reads back as written

    UiGroup();
    void Enabled() override;
    void Disabled() override;
    static void TellControls(); // those below groups whose `interactable` was written

private:
    float alpha = 1;
    bool knownInteractable = true;

    FIELDS(Component, interactable, blocksPointer, alpha)
};

// Clips what is below to its rectangle, for the eye and for the pointer.
class UiMask : public Component {
public:
    static constexpr bool onePerNode = true;
    using NeedsAlso = Needs<UiRect>;
    UiMask();
};
