#include "vehicle/customization/VOKA_UI_DeleteCustomization.h"
#include "vehicle/customization/VOKA_Customizer.h"

void VOKA_UI_DeleteCustomization::OnClick()
{
    if (const Ref<VOKA_Customizer> customizer = Customizer()) customizer->Delete();
}
