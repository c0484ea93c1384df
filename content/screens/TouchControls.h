#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"

class Node;
class VOKA_UI_Joystick;

// Pedals, wheel, stick and buttons for driving on a phone, and the means to move them about. `root` is never hidden.
Ref<Node> AddTouchControls(Ref<Node> root, Ref<Node> parent);

Ref<VOKA_UI_Joystick> AddStick(const char* name, Ref<Node> parent, Vec2 anchor, Vec2 at, float size);
