#include "content/screens/PhotoPanel.h"
#include "content/screens/Pieces.h"
#include "content/screens/TouchControls.h"
#include "engine/ui/PointerHooks.h"
#include "vehicle/input_camera_hud/camera/VOKA_UI_PhotoMode.h"

namespace {
void AddBar(VOKA_UI_PhotoMode& photo, Ref<Node> overlay)
{
    const Ref<Image> bar = NewPanel("Bar", overlay);
    bar->SetColour(screenShade);
    Place(bar->Rect(), {0.5f, 0}, {0, 36}, {1120, 84});
    AddStack(bar->node, Axis::Horizontal, 14, 18);
    const auto button = [&](const char* text, float width, ButtonLook look = ButtonLook::Plain) {
        const Ref<Button> made = NewButton(text, bar->node, text, look);
        SetWidth(made->node, width);
        return made;
    };
    const Ref<Button> mode = button("Camera", 250);
    mode->click.Add<&VOKA_UI_PhotoMode::CycleCameraMode>(&photo);
    photo.modeLabel = mode->node->InTree<TextGraphic>(Which::All);

    const Ref<PlainText> lens = NewText("Lens", bar->node, "Lens", looks::body, looks::dimText, Align::Right);
    SetWidth(lens->node, 60);
    photo.fovSlider = NewSlider("Field of view", bar->node, 20, 90, 60);
    SetWidth(photo.fovSlider->node, 240);
    photo.fovSlider->changed.Add<&VOKA_UI_PhotoMode::OnFOVChanged>(&photo);
    const Ref<PlainText> degrees = NewText("Degrees", bar->node, "60");
    SetWidth(degrees->node, 40);
    photo.fovLabel = degrees;

    button("Take picture", 220, ButtonLook::Accent)->click.Add<&VOKA_UI_PhotoMode::Capture>(&photo);
    button("Back", 130)->click.Add<&VOKA_UI_PhotoMode::TogglePhotoMode>(&photo);
}

void AddTouch(VOKA_UI_PhotoMode& photo, Ref<Node> overlay)
{
    const Ref<UiRect> touch = NewRect("Touch", overlay);
    touch->Fill();
    photo.mobileJoysticksRoot = touch->node;
    photo.leftJoystick = AddStick("Left stick", touch->node, {0, 0}, {60, 150}, 260);
    photo.rightJoystick = AddStick("Right stick", touch->node, {1, 0}, {-60, 150}, 260);
    for (const bool up : {true, false}) {
        const Ref<Button> button = NewIconButton(up ? "Up" : "Down", touch->node, up ? Icon::Up : Icon::Down, 96);
        Place(*UiRect::Of(*button->node), {1, 0.5f}, {-60, up ? 150.f : 40.f}, {96, 96});
        const Ref<PointerHooks> held = button->node->Add<PointerHooks>();
        if (up) {
            held->On(PointerKind::Down).Add<&VOKA_UI_PhotoMode::StartElevateUp>(&photo);
            held->On(PointerKind::Up).Add<&VOKA_UI_PhotoMode::StopElevateUp>(&photo);
        } else {
            held->On(PointerKind::Down).Add<&VOKA_UI_PhotoMode::StartElevateDown>(&photo);
            held->On(PointerKind::Up).Add<&VOKA_UI_PhotoMode::StopElevateDown>(&photo);
        }
    }
}
} // namespace

Ref<VOKA_UI_PhotoMode> AddPhotoPanel(Ref<Node> root, Ref<Node> parent)
{
    const Ref<VOKA_UI_PhotoMode> photo = root->Add<VOKA_UI_PhotoMode>();
    const Ref<UiRect> overlay = NewRect("Photo", parent);
    overlay->Fill();
    overlay->node->SetActive(false);
    AddScreenPart(overlay->node, ScreenRole::Photo)->back.Add<&VOKA_UI_PhotoMode::TogglePhotoMode>(photo);
    photo->photoModeOverlay = overlay->node;
    const Ref<UiRect> controls = NewRect("Controls", overlay->node);
    controls->Fill();
    photo->hideWhileCapturing = controls->node;
    AddTouch(*photo, controls->node);
    AddBar(*photo, controls->node);
    return photo;
}
