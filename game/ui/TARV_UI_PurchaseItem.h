#pragma once
#include "engine/ui/PointerEvent.h"
#include "game/core/ATARV_Component.h"
#include "game/core/TARV_CartItem.h"

class Button;
class TextGraphic;

// The price of a part in the shop. A click puts the part into the cart unless it is owned; the customization button on
// the same node puts it on the car.
class TARV_UI_PurchaseItem : public ATARV_Component, public PointerHandler {
public:
    TARV_CartItem item;
    Ref<Node> pricePanel; // shown until it is bought
    Ref<TextGraphic> priceText;

    // State
    Ref<Button> button;
    bool isPurchased = false;

    bool CheckPurchase(); // shows and tells whether it is owned

    void Created() override;
    void Enabled() override { CheckPurchase(); }
    void Click(PointerEvent& event) override;

    FIELDS(ATARV_Component, item, pricePanel, priceText)
};
