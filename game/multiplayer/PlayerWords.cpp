#include "game/multiplayer/PlayerWords.h"
#include "engine/core/Utf8.h"
#include "engine/ui/TextGraphic.h"

std::string Trimmed(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n";
    const size_t first = text.find_first_not_of(blanks), last = text.find_last_not_of(blanks);
    return first == text.npos ? std::string() : std::string(text.substr(first, last - first + 1));
}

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
