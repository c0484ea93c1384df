#pragma once
#include "content/screens/Pieces.h"

// The round buttons in the top left corner. On a phone they stand for what has a key on a desktop.
Ref<Node> AddCornerButtons(Ref<Node> layer);
Ref<Button> AddCornerButton(Ref<Node> corner, const char* name, Icon); // to the right of those that are there
