#pragma once
#include "game/core/ATARV_Component.h"
#include "game/core/TARV_CartItem.h"

class TextGraphic;

// One row of the cart's list.
class TARV_UI_CartItem : public ATARV_Component {
public:
    TARV_CartItem item;
    Ref<TextGraphic> itemNameText, priceText;

    void SetItem(const TARV_CartItem* newItem);

    FIELDS(ATARV_Component, item, itemNameText, priceText)
};
