#include "game/multiplayer/lobby/VOKA_RealtimeUIChatLine.h"
#include "engine/core/Node.h"
#include "engine/ui/TextGraphic.h"

void VOKA_RealtimeUIChatLine::Line(std::string_view chatText)
{
    if (!text) text = node->Get<TextGraphic>(); // also below a closed panel, where nothing wakes
    text->SetMarkup(false);
    text->SetText(chatText);
}
