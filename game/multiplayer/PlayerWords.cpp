#include "game/multiplayer/PlayerWords.h"
#include "engine/core/Utf8.h"
#include "engine/ui/TextGraphic.h"

std::string OneLine(std::string_view text, int characters)
{
    const std::string_view most = text.substr(0, size_t(characters) * 4); // broken text may never begin a character
    std::string line(FirstCharacters(most, characters));
    for (char& byte : line)
        if (static_cast<unsigned char>(byte) < ' ') byte = ' ';
    return line;
}

std::string Shown(std::string_view text, int characters) { return Literal(OneLine(text, characters)); }
std::string ShownName(std::string_view name) { return Shown(name, longestName); }
