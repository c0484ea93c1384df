#pragma once
// Everything that a player can press, drag or type into.
#include "engine/ui/Button.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Slider.h"
#include "engine/ui/TextField.h"
#include "engine/ui/Toggle.h"
