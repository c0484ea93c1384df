#pragma once
#include "game/core/ATARV_Component.h"

enum class ChatVisibilityMode { AlwaysVisible, ShowOnNewMessages, Hidden };

// Where the talk of a room is shown.
class TARV_UI_ChatPanel : public ATARV_Component {
public:
    ChatVisibilityMode visibilityMode = ChatVisibilityMode::AlwaysVisible;
    bool isChatVisible = true;

    void SetVisibilityMode(ChatVisibilityMode mode) { visibilityMode = mode; }
    void ShowChat() { isChatVisible = true; }
    void HideChat() { isChatVisible = false; }
    void ToggleChatVisibility() { isChatVisible = !isChatVisible; }

    FIELDS(ATARV_Component, visibilityMode)
};
