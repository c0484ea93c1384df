#pragma once
#include "engine/ui/Button.h"
#include "engine/ui/UiEvent.h"

struct MenuSheet;

// The page that lists the saved replays; gives the menu's button that leads there. A chosen one first leaves the menu
// as `close` does.
Ref<Button> AddClipsPage(MenuSheet& menu, UiEvent<> close);
