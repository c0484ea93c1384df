// The page on which a player binds other controls, and what is kept of it.
#include "engine/core/Preferences.h"
#include "engine/render/Texture.h"
#include "tests/vehicle/ScreenTest.h"
#include "vehicle/input_camera_hud/input/VOKA_GamepadIcons.h"
#include "vehicle/input_camera_hud/input/VOKA_RebindSaveLoad.h"
#include "vehicle/input_camera_hud/input/VOKA_UI_RebindInput.h"
#include "vehicle/input_camera_hud/input/VOKA_UI_RebindInputReset.h"

namespace {

struct Rebinding : ScreenTest {
    Rebinding()
    {
        actions = VOKA_InputActions::Instance()->inputActions;
        ActionMap& driving = *actions->Find("Vehicle");
        driving.Add("Steering", ActionKind::Value).BindAxis("axis", "left", "Keyboard/a", "right", "Keyboard/d");
        driving.Add("Horn", ActionKind::Press).Bind("horn", "Keyboard/h");
        actions->Enable();
        page = NewRect("Page", canvas->node)->node;
    }
    Ref<VOKA_UI_RebindInput> Row(const char* action, const char* binding)
    {
        const Ref<Node> node = NewRect(action, page)->node;
        const Ref<VOKA_UI_RebindInput> row = node->Add<VOKA_UI_RebindInput>();
        row->m_RebindText = NewText("Prompt", node, "");
        row->SetActionLabel(NewText("Action", node, ""));
        row->SetBindingText(NewText("Binding", node, ""));
        row->SetActionReference(actions->FindAction("Vehicle", action));
        row->SetBindingId(binding);
        return row;
    }
    void Tap(KeyCode key)
    {
        feed.Key(key, true);
        OneFrame();
        feed.Key(key, false);
        Frames(2);
    }
    Ref<ActionAsset> actions;
    Ref<Node> page;
};

TEST_F(Rebinding, PartsInTurnAndBackAgain)
{
    const Ref<VOKA_UI_RebindInput> steering = Row("Steering", "axis"), horn = Row("Horn", "horn");
    const Ref<InputAction> steer = steering->m_Action;
    EXPECT_EQ(steering->m_ActionLabel->GetText() + " " + steering->m_BindingText->GetText(), "Steering A/D");
    horn->SetDisplayStringOptions({.withDevice = true});
    EXPECT_EQ(horn->m_BindingText->GetText(), "H [Keyboard]");
    steering->StartInteractiveRebind();
    EXPECT_EQ(steering->m_RebindText->GetText(), "Binding 'negative'. Waiting for Button input...");
    EXPECT_FALSE(steer->Enabled());
    Tap(KeyCode::J);
    EXPECT_EQ(steering->m_RebindText->GetText(), "Binding 'positive'. Waiting for Button input...");
    Tap(KeyCode::Escape);
    EXPECT_FALSE(steering->ongoingRebind());
    EXPECT_EQ(steering->m_BindingText->GetText(), "J/D") << "the first part stays";
    EXPECT_TRUE(steer->Enabled());

    steering->StartInteractiveRebind();
    Tap(KeyCode::J);
    Tap(KeyCode::L);
    EXPECT_EQ(steering->m_BindingText->GetText(), "J/L");
    EXPECT_FALSE(steering->ongoingRebind());
    feed.Key(KeyCode::L, true);
    OneFrame();
    EXPECT_EQ(steer->Value(), 1);
    feed.Key(KeyCode::L, false);

    horn->StartInteractiveRebind(); // the page is closed meanwhile
    page->SetActive(false);
    EXPECT_TRUE(horn->m_Action->Enabled()) << "the horn must not stay dead";
    EXPECT_EQ(boundControlsChanged.Count(), 0);
    page->SetActive(true);

    VOKA_RebindSaveLoad::Save();
    const Ref<VOKA_UI_RebindInputReset> reset = page->Add<VOKA_UI_RebindInputReset>();
    reset->rebindInputs = {steering, {}, horn};
    reset->OnClick();
    EXPECT_EQ(steering->m_BindingText->GetText(), "A/D");
    VOKA_RebindSaveLoad::Load();
    EXPECT_EQ(steering->m_BindingText->GetText(), "J/L") << "rows follow whoever binds";
    Preferences::DeleteAll();
    EXPECT_TRUE(log.faults.empty());
}

TEST_F(Rebinding, WhatIsMissingIsTold)
{
    const Ref<VOKA_UI_RebindInput> row = Row("Horn", "no such binding");
    EXPECT_EQ(row->m_BindingText->GetText(), "");
    row->StartInteractiveRebind();
    row->ResetToDefault();
    EXPECT_EQ(log.Count("Cannot find binding"), 0); // that is no identifier at all
    row->SetBindingId("00000000-0000-4000-8000-00000000abcd");
    row->StartInteractiveRebind();
    row->ResetToDefault();
    EXPECT_EQ(log.Count("Cannot find binding with ID '00000000-0000-4000-8000-00000000abcd' on 'Horn'"), 2);
    row->SetBindingId("");
    row->StartInteractiveRebind();
    EXPECT_FALSE(row->ongoingRebind());

    Preferences::SetText("rebinds", "[]");
    VOKA_InputActions::Instance()->inputActions = {};
    VOKA_RebindSaveLoad::Save();
    VOKA_RebindSaveLoad::Load();
    EXPECT_EQ(log.Count("there is no asset VOKA_InputActions"), 2);
    Preferences::DeleteAll();
}

TEST_F(Rebinding, PadButtonsAreShownAsPictures)
{
    const Ref<VOKA_UI_RebindInput> horn = Row("Horn", "horn");
    const Ref<Image> icon = NewImage("ActionBindingIcon", horn->node);
    const Ref<VOKA_GamepadIcons> icons = page->Add<VOKA_GamepadIcons>();
    icons->xbox.buttonSouth = Sprite::Create(Texture::Create(1, 1));
    icons->ps4.buttonSouth = Sprite::Create(Texture::Create(1, 1));
    page->SetActive(false);
    page->SetActive(true);
    const auto shows = [&](bool picture) {
        return icon->node->OwnActive() == picture && horn->m_BindingText->node->OwnActive() != picture;
    };
    EXPECT_TRUE(shows(false));
    feed.PadConnected("DualSenseGamepadHID");
    SetOverride(*horn->m_Action, 0, "Gamepad/buttonSouth");
    Frames(2);
    EXPECT_TRUE(shows(true));
    EXPECT_TRUE(icon->GetSprite() == icons->ps4.buttonSouth);
    feed.PadConnected("Gamepad");
    Frames(2);
    EXPECT_TRUE(icon->GetSprite() == icons->xbox.buttonSouth);
    RemoveOverride(*horn->m_Action, 0);
    EXPECT_TRUE(shows(false));
}

} // namespace
