#pragma once
// What players type: names, names of rooms, lines of talk.
#include <string>
#include <string_view>

std::string Trimmed(std::string_view text);                     // without white space at its ends
std::string Shown(std::string_view text, int characters = 100); // such a line as a part of marked-up text
std::string OneLine(std::string_view text, int characters); // no longer than that, blanks for line breaks and the like
