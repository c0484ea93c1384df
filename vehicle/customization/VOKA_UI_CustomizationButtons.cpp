#include "vehicle/customization/VOKA_UI_CustomizationButtons.h"
#include "engine/core/Node.h"
#include "engine/render/Material.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_DecalManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_NeonManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_PaintManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SirenManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_WheelManager.h"

// The manager that the getter gives, or none.
template<class T> static Ref<T> Of(Ref<VOKA_Customizer> customizer, Ref<T> (VOKA_Customizer::*manager)())
{
    return customizer ? ((*customizer).*manager)() : Ref<T>();
}

Colour VOKA_UI_Color::ColourOf(PickedColor picked)
{
    constexpr Colour colours[] = {{1, 0.5f, 0, 1.5f}, {1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1},   {0, 0, 0, 1},
                                  {1, 1, 1, 1},       {0, 1, 1, 1}, {1, 0, 1, 1}, {1, 0, 0.5f, 1}};
    const auto index = size_t(picked);
    return index < std::size(colours) ? colours[index] : Colour{0, 0, 0, 0};
}

void VOKA_UI_Color::OnClick()
{
    if (const auto paints = Of(Customizer(), &VOKA_Customizer::PaintManager)) paints->Paint(ColourOf(_pickedColor));
}

void VOKA_UI_Wheel::OnClick()
{
    if (const auto wheels = Of(Customizer(), &VOKA_Customizer::WheelManager)) wheels->UpdateWheel(wheelIndex);
}

void VOKA_UI_Spoiler::OnClick()
{
    if (const auto spoilers = Of(Customizer(), &VOKA_Customizer::SpoilerManager)) spoilers->Upgrade(index);
}

void VOKA_UI_Siren::Upgrade()
{
    if (const auto sirens = Of(Customizer(), &VOKA_Customizer::SirenManager)) sirens->Upgrade(index);
}

void VOKA_UI_Neon::Upgrade()
{
    if (const auto neons = Of(Customizer(), &VOKA_Customizer::NeonManager)) neons->Upgrade(material);
}

void VOKA_UI_Decal::Upgrade()
{
    if (const auto decals = Of(Customizer(), &VOKA_Customizer::DecalManager)) decals->Upgrade(location, material);
}

void VOKA_UI_DecalSetLocation::Upgrade()
{
    for (const Ref<VOKA_UI_Decal>& button : All<VOKA_UI_Decal>(Which::All)) button->SetLocation(location);
}

void VOKA_UI_DeleteCustomization::OnClick()
{
    if (const Ref<VOKA_Customizer> customizer = Customizer()) customizer->Delete();
}
