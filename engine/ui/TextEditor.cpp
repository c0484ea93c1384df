#include "engine/ui/TextEditor.h"
#include "engine/render/Glyphs.h"
#include <algorithm>

namespace {
int CountCharacters(std::string_view text)
{
    return int(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xc0) != 0x80; }));
}
void Append(std::string& text, char32_t c)
{
    if (c < 0x80) text += char(c);
    else if (c < 0x800) text += {char(0xc0 | c >> 6), char(0x80 | (c & 0x3f))};
    else if (c < 0x10000) text += {char(0xe0 | c >> 12), char(0x80 | (c >> 6 & 0x3f)), char(0x80 | (c & 0x3f))};
    else text += {char(0xf0 | c >> 18), char(0x80 | (c >> 12 & 0x3f)), char(0x80 | (c >> 6 & 0x3f)), char(0x80 | (c & 0x3f))};
}
} // namespace

std::string TextEditor::Limited(std::string_view text, int characters)
{
    std::string limited;
    for (int count = 0; !text.empty() && (characters <= 0 || count < characters);) {
        const char32_t c = Glyphs::Next(text);
        if (c < 32 || c == 127) continue; // a pasted line break
        Append(limited, c);
        ++count;
    }
    return limited;
}

void TextEditor::Set(std::string_view words)
{
    text = Limited(words, limit);
    caret = anchor = int(text.size());
}

void TextEditor::SetCaret(int place, bool marks)
{
    caret = std::clamp(place, 0, int(text.size()));
    while (caret > 0 && caret < int(text.size()) && (text[size_t(caret)] & 0xc0) == 0x80) --caret;
    if (!marks) anchor = caret;
}

void TextEditor::MarkAll()
{
    anchor = 0;
    caret = int(text.size());
}

int TextEditor::Before(int place, bool word) const
{
    const auto step = [&] {
        if (place > 0) --place;
        while (place > 0 && (text[size_t(place)] & 0xc0) == 0x80) --place;
    };
    if (!word) step();
    while (word && place > 0 && text[size_t(place) - 1] == ' ') step();
    while (word && place > 0 && text[size_t(place) - 1] != ' ') step();
    return place;
}

int TextEditor::Behind(int place, bool word) const
{
    const int end = int(text.size());
    const auto step = [&] {
        if (place < end) ++place;
        while (place < end && (text[size_t(place)] & 0xc0) == 0x80) ++place;
    };
    if (!word) step();
    while (word && place < end && text[size_t(place)] != ' ') step();
    while (word && place < end && text[size_t(place)] == ' ') step();
    return place;
}

bool TextEditor::Erase(int from, int to)
{
    if (from >= to) return false;
    text.erase(size_t(from), size_t(to - from));
    caret = anchor = from;
    return true;
}

bool TextEditor::Insert(std::string_view words)
{
    const bool erased = Erase(MarkedFrom(), MarkedTo());
    const int room = limit > 0 ? limit - CountCharacters(text) : 0;
    if (limit > 0 && room <= 0) return erased;
    const std::string fitting = Limited(words, room);
    text.insert(size_t(caret), fitting);
    caret = anchor = caret + int(fitting.size());
    return erased || !fitting.empty();
}

bool TextEditor::Type(char32_t character)
{
    std::string typed;
    Append(typed, character);
    return Insert(typed);
}

bool TextEditor::Press(KeyCode key, bool shift, bool control)
{
    const bool marked = caret != anchor;
    switch (key) {
    case KeyCode::Left: SetCaret(marked && !shift ? MarkedFrom() : Before(caret, control), shift); return false;
    case KeyCode::Right: SetCaret(marked && !shift ? MarkedTo() : Behind(caret, control), shift); return false;
    case KeyCode::Home:
    case KeyCode::Up: SetCaret(0, shift); return false;
    case KeyCode::End:
    case KeyCode::Down: SetCaret(int(text.size()), shift); return false;
    case KeyCode::Backspace: return Erase(marked ? MarkedFrom() : Before(caret, control), marked ? MarkedTo() : caret);
    case KeyCode::Delete: return Erase(marked ? MarkedFrom() : caret, marked ? MarkedTo() : Behind(caret, control));
    default: break;
    }
    if (!control) return false;
    switch (key) {
    case KeyCode::A: MarkAll(); return false;
    case KeyCode::V: return Insert(Clipboard());
    case KeyCode::C:
    case KeyCode::X:
        if (!marked) return false;
        SetClipboard(std::string_view(text).substr(size_t(MarkedFrom()), size_t(MarkedTo() - MarkedFrom())));
        return key == KeyCode::X && Erase(MarkedFrom(), MarkedTo());
    default: return false;
    }
}
