#pragma once
#include "engine/input/Devices.h"
#include <string>
#include <string_view>

// One line of text with a caret and a marked part. Places are bytes, always between characters.
class TextEditor {
public:
    std::string text;
    int limit = 0; // characters; 0: none

    int Caret() const { return caret; }
    int MarkedFrom() const { return caret < anchor ? caret : anchor; }
    int MarkedTo() const { return caret < anchor ? anchor : caret; }
    void Set(std::string_view words); // caret at the end
    void SetCaret(int place, bool marks = false);
    void MarkAll();

    // Both return whether the text changed.
    bool Type(char32_t character);
    bool Press(KeyCode, bool shift, bool control);

    static std::string Limited(std::string_view text, int characters); // one line, no broken characters

private:
    bool Insert(std::string_view words);
    bool Erase(int from, int to);
    int Before(int place, bool word) const;
    int Behind(int place, bool word) const;

    int caret = 0, anchor = 0;
};
