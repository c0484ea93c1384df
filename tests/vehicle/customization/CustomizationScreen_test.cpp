// Buttons, sliders and the showroom, acting on the player's car.
#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "tests/vehicle/customization/CustomCar.h"
#include "vehicle/customization/VOKA_ColorPickerBySliders.h"
#include "vehicle/customization/VOKA_CustomizationDemo.h"
#include "vehicle/customization/VOKA_CustomizationTrigger.h"
#include "vehicle/customization/VOKA_UI_CustomizationSlider.h"
#include "vehicle/customization/VOKA_UI_Customizer.h"
#include "vehicle/customization/VOKA_UI_Decal.h"
#include "vehicle/customization/VOKA_UI_DecalSetLocation.h"
#include "vehicle/customization/VOKA_UI_Siren.h"
#include "vehicle/customization/VOKA_UI_Upgrade.h"

namespace {

struct CustomizationScreen : CustomCar {
    CustomizationScreen()
    {
        car = NewCar({0, 0.47f, 0}, {.engineTorque = 200});
        Frames(3);
    }
    ~CustomizationScreen() override { EndGame(); }

    Ref<VOKA_Customizer> car;
    const Ref<Node> screen = NewCanvas("Screen")->node;
};

} // namespace

TEST_F(CustomizationScreen, UpgradesTellWhatTheyBring)
{
    using Class = VOKA_UI_Upgrade::UpgradeClass;
    const Ref<VOKA_UI_Upgrade> ui = NewRect("Upgrade", screen)->node->Add<VOKA_UI_Upgrade>();
    const auto stat = [&](Class kind, int level) {
        ui->upgradeClass = kind;
        return ui->GetStatText(car->UpgradeManager(), level);
    };
    EXPECT_EQ(stat(Class::Engine, 0), "200 > 206 Nm");
    EXPECT_EQ(stat(Class::Engine, 5), "200 Nm");
    EXPECT_EQ(stat(Class::Handling, 0), "100 > 104%");
    EXPECT_EQ(stat(Class::Brake, 0), "3200 > 3328 Nm");
    for (const auto& [value, text] : {std::pair{2.5f, "2.50"}, std::pair{12.5f, "12"}, std::pair{13.5f, "14"}})
        EXPECT_EQ(VOKA_UI_Upgrade::FormatStatValue(value), text);

    ui->upgradeClass = Class::Engine;
    for (int i = 0; i < 6; ++i) ui->OnClick();
    EXPECT_NEAR(car->CarController()->Engine()->maximumTorqueAsNM, 230, 1e-3f);
}

TEST_F(CustomizationScreen, SlidersAndPickersChangeOnlyWhatThePlayerMoves)
{
    const Ref<Slider> slider = NewSlider("Camber", screen, -8, 8);
    const Ref<VOKA_UI_CustomizationSlider> camber = slider->node->Add<VOKA_UI_CustomizationSlider>();
    slider->changed.Add<&VOKA_UI_CustomizationSlider::OnSlider>(camber);
    slider->SetValue(-4);
    EXPECT_EQ(car->CarController()->FrontAxle()->leftWheelCollider->camber, -4);

    const Ref<Node> row = NewRect("Picker", screen)->node;
    row->SetActive(false);
    const Ref<VOKA_ColorPickerBySliders> picker = row->Add<VOKA_ColorPickerBySliders>();
    picker->colorType = VOKA_ColorPickerBySliders::ColorType::Paint;
    picker->redSlider = NewSlider("Red", row);
    picker->greenSlider = NewSlider("Green", row);
    picker->blueSlider = NewSlider("Blue", row);
    row->SetActive(true);
    Frames(3);
    EXPECT_FALSE(car->GetLoadout().HasPaint()); // opening it paints nothing
    picker->redSlider->SetValue(0.25f);
    Frames(2);
    EXPECT_TRUE(Same(car->GetLoadout().paint, {0.25f, 1, 1, 1}));
    car->PaintManager()->Paint(orange); // by another button
    Frames(2);
    EXPECT_TRUE(Same(car->GetLoadout().paint, orange));
}

TEST_F(CustomizationScreen, ButtonsRestWithoutTheirManager)
{
    const Ref<VOKA_UI_Customizer> ui = screen->Add<VOKA_UI_Customizer>();
    ui->wheelsButton = NewButton("Wheels", screen, "");
    ui->sirensButton = NewButton("Sirens", screen, "");
    Frames(1);
    EXPECT_TRUE(ui->wheelsButton->OwnInteractable());
    EXPECT_FALSE(ui->sirensButton->OwnInteractable()); // the car has no siren manager
    screen->Add<VOKA_UI_Siren>()->Upgrade();

    const Ref<VOKA_UI_Decal> decal = NewRect("Decal", screen)->node->Add<VOKA_UI_Decal>();
    decal->material = bolt;
    decal->node->SetActive(false);
    const Ref<VOKA_UI_DecalSetLocation> right = screen->Add<VOKA_UI_DecalSetLocation>();
    right->location = 3;
    right->Upgrade();
    decal->Upgrade();
    EXPECT_EQ(car->GetLoadout().decalIndexRight, 1);
    EXPECT_EQ(log.faults, std::vector<std::string>());
}

TEST_F(CustomizationScreen, TheShowroomOpensAgainWhenTheCarHasLeft)
{
    const Ref<VOKA_CustomizationDemo> showroom = NewNode("Showroom")->Add<VOKA_CustomizationDemo>();
    const Ref<Node> zone = NewNode("Zone"), mark = NewNode("Mark", zone);
    const Ref<VOKA_CustomizationTrigger> trigger = zone->Add<VOKA_CustomizationTrigger>();
    trigger->trigger = mark;
    const Ref<VOKA_CarController> vehicle = car->CarController();
    const Ref<Collider> hull = vehicle->node->InTree<BoxCollider>();

    trigger->TriggerEntered(hull);
    EXPECT_EQ(showroom->vehicle, vehicle);
    EXPECT_FALSE(vehicle->canControl);
    EXPECT_FALSE(mark->OwnActive());
    showroom->DisableCustomization();
    EXPECT_TRUE(vehicle->canControl);
    trigger->TriggerEntered(hull); // another of its colliders, on the way out
    EXPECT_TRUE(vehicle->canControl);

    vehicle->node->SetPosition({29, 0.47f, 0});
    trigger->Frame();
    EXPECT_FALSE(mark->OwnActive());
    vehicle->node->SetPosition({30.5f, 0.47f, 0});
    trigger->Frame();
    EXPECT_TRUE(mark->OwnActive());

    trigger->TriggerEntered(hull);
    DestroyNow(vehicle->node);
    trigger->Frame();
    EXPECT_TRUE(mark->OwnActive());
}
