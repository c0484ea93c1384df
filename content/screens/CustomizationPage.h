#pragma once
#include "engine/core/Object.h"

class VOKA_CustomizationDemo;

// The page on which every part is free, with a camera that turns round the car beside it; for demo scenes. Both are
// switched off until a car is taken in. Comes after the scene's camera rig.
Ref<VOKA_CustomizationDemo> AddCustomizationPage();
