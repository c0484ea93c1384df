#pragma once
#include "engine/core/Component.h"
#include "engine/math/Vec.h"

class Canvas;
class Sprite;
class UiMesh;
class UiRect;

// Whatever a rectangle shows. Derive and override Build for drawings of your own.
class Graphic : public Component {
public:
    bool catchesPointer = true;         // whatever its alpha

    Colour GetColour() const { return colour; }
    void SetColour(Colour);
    void SetAlpha(float);
    UiRect& Rect() const;
    Ref<Canvas> GetCanvas() const;

    // At most once a frame, after MarkChanged or a new size. White picture; the corners carry the colours.
    virtual void Build(UiMesh&) {}
    void MarkChanged();

protected:
    Colour colour;
};

enum class ImageKind : uint8_t { Simple, Sliced, Filled };
enum class FillKind : uint8_t { Horizontal, Vertical, Radial };
enum class FillStart : uint8_t { Bottom, Left, Top, Right };

class Image : public Graphic {
public:
    Ref<Sprite> GetSprite() const { return sprite; }
    void SetSprite(Ref<Sprite>);        // none: plain white
    ImageKind Kind() const { return kind; }
    void SetKind(ImageKind);            // sliced: borders come from the sprite
    float Fill() const { return fill; }
    void SetFill(float);                // limited to 0..1; not-a-number becomes 0
    void SetFilled(FillKind, FillStart = FillStart::Bottom, bool clockwise = true); // and kind = Filled
    float Radius() const { return radius; }
    void SetRadius(float);              // units; round corners of an image without a sprite

    void Build(UiMesh&) override;

private:
    Ref<Sprite> sprite;
    ImageKind kind = ImageKind::Simple;
    FillKind fillKind = FillKind::Horizontal;
    FillStart fillStart = FillStart::Bottom;
    bool clockwise = true;
    float fill = 1, radius = 0;
};
