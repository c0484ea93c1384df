#include "content/screens/PlateForText.h"
#include "engine/ui/TextGraphic.h"
#include "engine/ui/UiRect.h"

void PlateForText::AfterFrame()
{
    if (text->GetText() == measured) return;
    measured = text->GetText();
    UiRect& plate = *UiRect::Of(*node);
    plate.SetSizeDelta({std::max(narrowest, text->PreferredWidth() + 2 * margin), plate.SizeDelta().y});
}
