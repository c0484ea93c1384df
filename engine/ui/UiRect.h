#pragma once
// A rectangle placed relative to its parent's: between two anchors (0..1 of the parent), shifted and resized.
// Every value is right in the line after a write, those of the children too.
#include "engine/core/Component.h"
#include "engine/math/Vec.h"

class UiRect : public Component {
public:
    Vec2 AnchorMin() const { return anchorMin; }
    Vec2 AnchorMax() const { return anchorMax; }
    Vec2 Pivot() const { return pivot; }
    Vec2 AnchoredPosition() const;      // of the pivot, from where the anchors put it
    Vec2 SizeDelta() const;             // size beyond that between the anchors
    Vec2 OffsetMin() const;             // lower left corner from the lower left anchor
    Vec2 OffsetMax() const;

    void SetAnchorMin(Vec2);            // anchors and pivot keep anchored position and size delta
    void SetAnchorMax(Vec2);
    void SetAnchors(Vec2 min, Vec2 max);
    void SetPivot(Vec2);
    void SetAnchoredPosition(Vec2);
    void SetSizeDelta(Vec2);
    void SetOffsetMin(Vec2);            // keeps the other offset
    void SetOffsetMax(Vec2);
    void Fill(float inset = 0);         // covers the parent

    Vec2 Size() const;
    Area Rect() const;                  // in its own space: (0, 0) is the pivot
    void WorldCorners(Vec3 (&corners)[4]) const; // bottom left, top left, top right, bottom right

private:
    friend class UiLayout;
    Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f};
    Vec2 anchoredPosition, sizeDelta{100, 100};
};

Ref<UiRect> NewRect(std::string name, Ref<Node> parent);   // layer "UI"
void LayoutNow();                       // runs what is pending; the frame does so after AfterFrame
