#pragma once
// A screen of 1280 x 720 pixels, one canvas unit each, with a mouse.
#include "engine/input/DeviceFeed.h"
#include "engine/render/Render.h"
#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UiEvents.h"
#include "engine/ui/UiGroup.h"
#include "tests/vehicle/TestVehicle.h"

#include <gtest/gtest.h>

struct ScreenTest : testing::Test {
    ScreenTest()
    {
        StartTestGame();
        Render::StartWithout(1280, 720);
        canvas = NewCanvas("Screen");
        canvas->scaleWithScreen = false;
        events = canvas->node->Add<UiEvents>();
    }
    ~ScreenTest() override { EndGame(); }

    static void Place(Ref<Node> node, Vec2 at, Vec2 size) // from the middle of its parent
    {
        UiRect& rect = *UiRect::Of(*node);
        rect.SetAnchoredPosition(at);
        rect.SetSizeDelta(size);
    }
    static Vec2 PlaceOf(Ref<Node> node) { return {node->Position().x, node->Position().y}; } // pixels
    static void Frames(int count)
    {
        for (int i = 0; i < count; i++) OneFrame();
    }
    void MoveTo(Vec2 pixels) { feed.MouseTo(pixels), OneFrame(); }
    void Press(bool down) { feed.MouseButton(0, down), OneFrame(); }

    TestLog log;
    DeviceFeed feed;
    Ref<Canvas> canvas;
    Ref<UiEvents> events;
};
