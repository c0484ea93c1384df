#pragma once
#include "engine/core/Component.h"

// All three work down the tree.
class UiGroup : public Component {
public:
    float Alpha() const { return alpha; }
    void SetAlpha(float);               // a factor on everything below; reads back as written
    bool interactable = true;
    bool blocksPointer = true;          // off: pointers pass through everything below

private:
    float alpha = 1;
};

// Clips what is below to its rectangle, for the eye and for the pointer.
class UiMask : public Component {};
