#include "vehicle/customization/VOKA_UI_DecalSetLocation.h"
#include "engine/core/Node.h"
#include "vehicle/customization/VOKA_UI_Decal.h"

void VOKA_UI_DecalSetLocation::Upgrade()
{
    for (const Ref<VOKA_UI_Decal>& button : All<VOKA_UI_Decal>(Which::All)) button->SetLocation(location);
}
