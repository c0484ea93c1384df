#include "game/ui/TARV_UI_CartItem.h"
#include "engine/core/NumberText.h"
#include "engine/ui/Optional.h"
#include "game/core/TARV.h"

void TARV_UI_CartItem::SetItem(const TARV_CartItem* newItem)
{
    if (!newItem) return TARV::DebugLogWarning("SetItem called with null item!");
    item = *newItem;
    if (!itemNameText) TARV::DebugLogWarning("itemNameText is null in TARV_UI_CartItem!");
    if (!priceText) TARV::DebugLogWarning("priceText is null in TARV_UI_CartItem!");
    Write(itemNameText, item.itemName);
    Write(priceText, "$ " + Text(item.price));
}
