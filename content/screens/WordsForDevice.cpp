#include "content/screens/WordsForDevice.h"
#include "engine/core/Node.h"
#include "engine/input/Prompt.h"
#include "engine/ui/TextGraphic.h"

static std::string WithNames(std::string words)
{
    for (size_t open; (open = words.find('{')) != std::string::npos;) {
        const size_t length = words.find('}', open) - open + 1;
        const std::string control = words.substr(open + 1, length - 2);
        words.replace(open, length, PromptText(KeyNamed(control), control));
    }
    return words;
}

void WordsForDevice::Started()
{
    shownForPad = PlaysWithPad();
    node->Get<TextGraphic>()->SetText(WithNames(shownForPad ? pad : keys));
}

void WordsForDevice::Frame()
{
    if (PlaysWithPad() != shownForPad) Started();
}
