#include "vehicle/customization/CustomizationWidget.h"
#include "vehicle/core/VOKA_CarController.h"

Ref<VOKA_Customizer> CustomizationWidget::Customizer()
{
    const Ref<VOKA_CarController> car = PlayerVehicle();
    return car ? car->Customizer() : nullptr;
}
