#include "vehicle/customization/UpgradeItem.h"
#include "engine/core/Log.h"
#include "engine/math/Numbers.h"

float UpgradeItem::Upgraded(float own, float efficiency) const
{
    const float full = own * efficiency;
    return own + (full - own) * Clamp01(float(Level()) / highestLevel);
}

void UpgradeItem::Fail(const char* error)
{
    LogError(error, this);
    SetEnabled(false);
}
