#include "vehicle/customization/VOKA_UI_Color.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_PaintManager.h"

Colour VOKA_UI_Color::ColourOf(PickedColor picked)
{
    constexpr Colour colours[] = {{1, 0.5f, 0, 1.5f}, {1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1},   {0, 0, 0, 1},
                                  {1, 1, 1, 1},       {0, 1, 1, 1}, {1, 0, 1, 1}, {1, 0, 0.5f, 1}};
    const auto index = size_t(picked);
    return index < std::size(colours) ? colours[index] : Colour{0, 0, 0, 0};
}

void VOKA_UI_Color::OnClick()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (customizer && customizer->PaintManager()) customizer->PaintManager()->Paint(ColourOf(_pickedColor));
}
