#pragma once
#include "engine/core/Object.h"

class VOKA_UIManager;

// The classic dashboard: one needle, lamps and two bars in a corner, clear of the touch controls. Its
// options page has a title and a "Resume" button; the scene puts its rows into `settings`' child "Rows".
Ref<VOKA_UIManager> AddClassicHud(bool touchControls);
