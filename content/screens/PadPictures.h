#pragma once
#include "vehicle/input_camera_hud/input/VOKA_GamepadIcons.h"

// The buttons of the two common kinds of gamepad.
VOKA_GamepadIcons::GamepadIcons XboxPictures();
VOKA_GamepadIcons::GamepadIcons PlayStationPictures();
