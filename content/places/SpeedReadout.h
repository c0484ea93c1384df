#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

class Image;
class PlainText;
class VOKA_CarController;

// Speed, gear and engine speed of the player's car, in the lower right corner of the screen.
class SpeedReadout : public Component {
public:
    void Created() override; // builds what it shows below its node, a canvas
    void Frame() override;

    FIELDS(Component)

private:
    void Show(const VOKA_CarController&);

    Ref<Node> dial;
    Ref<Image> revs;
    Ref<PlainText> speed, unit, gear;
};
