#pragma once
#include "engine/ui/Control.h"
#include "engine/ui/UiEvent.h"
#include <string>
#include <string_view>

class TextGraphic;

// One line of text to write in. Pressing it gives it the focus, pressing elsewhere takes it.
class TextInput : public Control {
public:
    Ref<TextGraphic> label;             // shows the text
    Ref<Graphic> placeholder;           // shown while the text is empty
    UiEvent<const std::string&> changed;
    UiEvent<const std::string&> ended;  // the focus is gone
    UiEvent<const std::string&> submit; // Enter; "ended" follows

    const std::string& GetText() const { return text; }
    void SetText(std::string_view);     // limits, and raises "changed" if the text is another one
    void SetSilently(std::string_view);
    int Limit() const { return limit; }
    void SetLimit(int characters);      // 0: none; silent

    bool Focused() const { return focused; }
    void Focus();
    void EndEditing();
    static Ref<TextInput> WithFocus();  // of the whole screen; may be none

    void Disabled() override;
    void PointerDown(PointerEvent&) override;
    void Drag(PointerEvent&) override;
    void Deselected(PointerEvent&) override;

private:
    std::string text;
    int limit = 0;
    bool focused = false;
};
class TextField : public TextInput {};
class RichTextField : public TextInput {};
