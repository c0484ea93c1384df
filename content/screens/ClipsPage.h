#pragma once
#include "engine/ui/UiEvent.h"

struct MenuSheet;

// The menu's way to the saved replays, and the page that lists them. A chosen one first leaves the menu as `close`
// does.
void AddClipsPage(MenuSheet& menu, UiEvent<> close);
