#include "content/screens/ReplayLine.h"
#include "content/screens/Pieces.h"
#include "content/screens/WordsForDevice.h"
#include "engine/ui/Optional.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

namespace {
class ReplayLine : public Component {
public:
    Ref<Node> line;

    void Frame() override { Show(line, VOKA_ReplayDirector::IsActive); }
    void End()
    {
        if (VOKA_ReplayDirector::Current) VOKA_ReplayDirector::Current->StopReplay();
    }

    FIELDS(Component, line)
};
} // namespace

void AddReplayLine()
{
    const Ref<Node> screen = NewScreen("Replay line", 3);
    const Ref<ReplayLine> owner = screen->Add<ReplayLine>();
    owner->line = NewShade("Line", screen, {0.5f, 1}, {0, -100}, {420, 40})->node;
    const Ref<PlainText> text = NewLabel("Text", owner->line, "", {}, looks::body);
    text->Rect().Fill(4);
    text->SetMarkup(true);
    const Ref<WordsForDevice> words = text->node->Add<WordsForDevice>();
    words->keys = "REPLAY     <b>Esc</b>: back to driving";
    words->pad = "REPLAY     <b>{buttonEast}</b>: back to driving";
    AddScreenPart(owner->line, ScreenRole::Replay)->back.Add<&ReplayLine::End>(owner);
    owner->line->SetActive(false);
}
