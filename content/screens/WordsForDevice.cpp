#include "content/screens/WordsForDevice.h"
#include "engine/core/Node.h"
#include "engine/input/Prompt.h"
#include "engine/ui/TextGraphic.h"

static std::string WithPadNames(std::string words)
{
    for (size_t open; (open = words.find('{')) != std::string::npos;) {
        const size_t length = words.find('}', open) - open + 1;
        words.replace(open, length, PromptText(KeyCode::None, words.substr(open + 1, length - 2)));
    }
    return words;
}

void WordsForDevice::Started()
{
    shownForPad = PlaysWithPad();
    node->Get<TextGraphic>()->SetText(shownForPad ? WithPadNames(pad) : keys);
}

void WordsForDevice::Frame()
{
    if (PlaysWithPad() != shownForPad) Started();
}
