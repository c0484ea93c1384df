// Driving on a phone: pedals, wheel, stick and tilt; moving the controls about; notches.
#include "engine/core/Preferences.h"
#include "engine/ui/PointerHooks.h"
#include "tests/vehicle/ScreenTest.h"
#include "vehicle/input_camera_hud/touch/VOKA_MobileInputs.h"
#include "vehicle/input_camera_hud/touch/VOKA_UIController.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_Joystick.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileLayoutManager.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileSafeArea.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_SteeringWheelController.h"

namespace {
using Controller = VOKA_Settings::MobileController;

struct Touch : ScreenTest {
    Touch()
    {
        BuildTestPlane();
        car = NewTestCar();
        hub = canvas->node->Add<VOKA_MobileInputs>();
        const Ref<UiRect> panel = NewRect("Controls", canvas->node);
        panel->Fill();
        hub->mobileCanvas = panel->node;
        const auto pedal = [&](const char* name, Vec2 place) {
            const Ref<Image> image = NewImage(name, panel->node);
            Place(image->node, place, {100, 100});
            return image->node->Add<VOKA_UIController>();
        };
        hub->throttle = pedal("Throttle", {500, -200});
        hub->nos = pedal("Nitrous", {500, 0});
        hub->left = pedal("Left", {-500, -200});
        hub->right = pedal("Right", {-350, -200});

        const Ref<Image> wheel = NewImage("Wheel", panel->node);
        Place(wheel->node, {-400, -100}, {200, 200});
        wheel->node->Add<UiGroup>();
        wheel->node->Add<PointerHooks>();
        hub->steeringWheel = wheel->node->Add<VOKA_UI_SteeringWheelController>();

        const Ref<Image> pad = NewImage("Stick", panel->node), knob = NewImage("Knob", pad->node);
        Place(pad->node, {-400, -100}, {200, 200});
        knob->catchesPointer = false;
        hub->joystick = pad->node->Add<VOKA_UI_Joystick>();
        hub->joystick->backgroundSprite = &pad->Rect();
        hub->joystick->handleSprite = &knob->Rect();
        settings = hub->VOKASettings();
        settings->mobileControllerEnabled = true;
        OneFrame();
    }
    void Use(Controller controller)
    {
        settings->mobileController = controller;
        Frames(2);
    }
    void Finger(int id, TouchPhase phase, Vec2 at)
    {
        feed.Touch(id, phase, at);
        OneFrame();
    }
    Ref<VOKA_CarController> car;
    Ref<VOKA_MobileInputs> hub;
    Ref<VOKA_Settings> settings;
};

TEST_F(Touch, PedalsForSeveralFingers)
{
    Use(Controller::TouchScreen);
    EXPECT_FALSE(hub->steeringWheel->node->OwnActive() || hub->joystick->node->OwnActive());
    Finger(0, TouchPhase::Began, PlaceOf(hub->nos->node));
    Finger(1, TouchPhase::Began, PlaceOf(hub->right->node));
    Frames(12);
    EXPECT_EQ(hub->steerInput, 1);
    EXPECT_EQ(hub->throttleInput, 1) << "nitrous opens the throttle";
    Finger(2, TouchPhase::Began, PlaceOf(hub->left->node));
    Frames(12);
    EXPECT_EQ(hub->steerInput, 0);
    for (int id : {0, 1, 2}) Finger(id, TouchPhase::Ended, {});
    Frames(12);
    EXPECT_EQ(hub->throttleInput + std::fabs(hub->steerInput), 0);

    VOKA_SceneManager::Instance()->disableUIWhenNoPlayerVehicle = true;
    car->canControl = false;
    OneFrame();
    EXPECT_FALSE(hub->mobileCanvas->OwnActive());
}

TEST_F(Touch, TheWheelTurnsAndReturns)
{
    Use(Controller::SteeringWheel);
    const Vec2 centre = PlaceOf(hub->steeringWheel->node);
    Finger(0, TouchPhase::Began, centre + Vec2{0, 80});
    for (int angle = 10; angle <= 90; angle += 10) {
        const float a = float(angle) * degreesToRadians;
        Finger(0, TouchPhase::Moved, centre + Vec2{std::sin(a), std::cos(a)} * 80);
    }
    OneFrame();
    EXPECT_NEAR(hub->steerInput, 90 / 270.f, 0.011f);
    Finger(0, TouchPhase::Ended, centre + Vec2{80, 0});
    Frames(6);
    EXPECT_EQ(hub->steerInput, 0);

    for (const int step : {120, 40, 20}) { // degrees that a quick hand turns in one frame, over the wheel's top
        const auto at = [&](int angle) {
            const float a = float(angle) * degreesToRadians;
            return centre + Vec2{std::sin(a), std::cos(a)} * 80;
        };
        Finger(0, TouchPhase::Began, at(-60));
        for (int angle = -60 + step; angle <= 60; angle += step) Finger(0, TouchPhase::Moved, at(angle));
        OneFrame();
        EXPECT_NEAR(hub->steerInput, 120 / 270.f, 0.011f) << step;
        Finger(0, TouchPhase::Ended, at(60));
        Frames(12);
    }

    Finger(0, TouchPhase::Began, centre + Vec2{80, 0}); // a tap, without a drag
    Finger(0, TouchPhase::Ended, centre + Vec2{80, 0});
    EXPECT_FALSE(hub->steeringWheel->IsPressed());
    hub->steeringWheel->steeringWheelAngle = -135;
    EXPECT_EQ(hub->steeringWheel->GetSteeringWheelInput(), -0.5f);
    hub->steeringWheel->steeringWheelAngle = 1;
    EXPECT_EQ(hub->steeringWheel->GetSteeringWheelInput(), 0);
}

TEST_F(Touch, TheStickIsMeasuredFromWhereItStands)
{
    Use(Controller::Joystick);
    Place(hub->joystick->node, {100, 100}, {200, 200}); // the player has moved it
    const Vec2 centre = PlaceOf(hub->joystick->node);
    Finger(0, TouchPhase::Began, centre);
    Finger(0, TouchPhase::Moved, centre + Vec2{50, 0});
    EXPECT_NEAR(hub->joystick->inputHorizontal(), 0.5f, 1e-3f);
    Finger(1, TouchPhase::Began, centre + Vec2{0, 90});
    Finger(1, TouchPhase::Moved, centre + Vec2{-90, 0});
    Finger(1, TouchPhase::Ended, centre);
    EXPECT_NEAR(hub->joystick->inputHorizontal(), 0.5f, 1e-3f) << "the second finger is not the thumb";
    Finger(0, TouchPhase::Moved, centre + Vec2{300, 400});
    EXPECT_NEAR(hub->joystick->inputVertical(), 0.8f, 1e-3f);
    Finger(0, TouchPhase::Ended, centre);
    EXPECT_EQ(hub->joystick->inputHorizontal(), 0);

    feed.Tilt(0.2f);
    Use(Controller::Gyro);
    EXPECT_FLOAT_EQ(hub->steerInput, 0.5f);
    EXPECT_FALSE(hub->joystick->node->OwnActive() || hub->left->node->OwnActive());
}

TEST_F(Touch, ControlsStayWhereThePlayerPutThem)
{
    Preferences::DeleteAll();
    Use(Controller::TouchScreen);
    const auto layout = [&] {
        const Ref<VOKA_UI_MobileLayoutManager> manager = canvas->node->Add<VOKA_UI_MobileLayoutManager>();
        OneFrame();
        return manager;
    };
    Ref<VOKA_UI_MobileLayoutManager> manager = layout();
    const Ref<UiRect> throttle = hub->throttle->node->Get<UiRect>();
    const Vec2 built = PlaceOf(throttle->node);
    const auto drag = [&](Vec2 to) {
        const Vec2 from = PlaceOf(throttle->node);
        Finger(0, TouchPhase::Began, from - Vec2{20, 0});
        Finger(0, TouchPhase::Moved, from); // here the drag begins, and takes hold
        Finger(0, TouchPhase::Moved, to);
        Finger(0, TouchPhase::Ended, to);
    };
    manager->EnterEditMode();
    EXPECT_FALSE(car->canControl);
    drag({300, 300});
    EXPECT_NEAR(PlaceOf(throttle->node).x, 300, 0.1f);
    EXPECT_EQ(throttle->AnchorMin().x, 0);
    EXPECT_EQ(hub->throttleInput, 0);
    manager->CancelEditMode();
    EXPECT_TRUE(car->canControl);
    EXPECT_NEAR(PlaceOf(throttle->node).x, built.x, 0.1f);
    EXPECT_FALSE(Preferences::Has("VOKA_MobileLayout_Version"));

    manager->EnterEditMode();
    drag({5, 5000});
    EXPECT_NEAR(PlaceOf(throttle->node).x, 50 + 12, 0.1f) << "it keeps clear of the edge";
    EXPECT_NEAR(PlaceOf(throttle->node).y, 720 - 50 - 12, 0.1f);
    manager->ExitEditMode();
    EXPECT_EQ(Preferences::GetInt("VOKA_MobileLayout_Version"), 1);
    feed.ScreenChanged(720, 1280); // turned
    Frames(3);
    EXPECT_NEAR(PlaceOf(throttle->node).x, 62, 1);
    EXPECT_NEAR(PlaceOf(throttle->node).y, 1280 - 62, 60);
    feed.ScreenChanged(1280, 720);
    Frames(3);

    manager->RestoreDefaults();
    EXPECT_NEAR(PlaceOf(throttle->node).x, built.x, 0.1f);
    Preferences::SetInt("VOKA_MobileLayout_Version", 2);
    Preferences::SetFloat("VOKA_MobileLayout_Throttle_x", 0.5f);
    Preferences::SetFloat("VOKA_MobileLayout_Throttle_y", 0.5f);
    manager->LoadLayout();
    EXPECT_FALSE(Preferences::Has("VOKA_MobileLayout_Throttle_x")) << "of another version";
    EXPECT_TRUE(log.faults.empty());
}

TEST_F(Touch, NothingLiesUnderTheNotch)
{
    const Ref<UiRect> panel = NewRect("Safe", canvas->node);
    panel->Fill(10);
    const Ref<VOKA_UI_MobileSafeArea> safe = panel->node->Add<VOKA_UI_MobileSafeArea>();
    EXPECT_EQ(panel->Size().x, 1260);
    feed.ScreenChanged(1280, 720, {80, 0, 1120, 700});
    Frames(2);
    EXPECT_NEAR(panel->Size().x, 1100, 0.01f);
    EXPECT_NEAR(panel->Size().y, 680, 0.01f);
    safe->extraPadding = 5000;
    safe->Apply(true);
    EXPECT_NEAR(panel->AnchorMax().x - panel->AnchorMin().x, 1 / 1280.f, 1e-5f);
}

} // namespace
