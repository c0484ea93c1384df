#include "engine/core/Utf8.h"

#include <gtest/gtest.h>

TEST(Utf8, ReadsWhatItWritesAndTakesBrokenBytesOneByOne)
{
    struct {
        std::string_view text;
        std::u32string_view characters;
    } const cases[] = {
        {"aé€😀", U"aé€😀"},
        {"\x80z", U"\xfffdz"},                             // the middle of a character
        {"\xc3z", U"\xfffdz"},                             // its end is missing
        {"\xe2\x82", U"\xfffd\xfffd"},                     // the text's end comes first
        {"\xc0\xaf", U"\xfffd\xfffd"},                     // longer than needed: a hidden slash
        {"\xed\xa0\x80", U"\xfffd\xfffd\xfffd"},           // half of a pair
        {"\xf4\x90\x80\x80", U"\xfffd\xfffd\xfffd\xfffd"}, // beyond the last character
        {std::string_view("\0z", 2), U"\xfffdz"},
    };
    for (const auto& [text, characters] : cases) {
        std::u32string read;
        std::string written;
        for (std::string_view rest = text; const char32_t character = NextCharacter(rest);) {
            read += character;
            AppendCharacter(written, character);
        }
        EXPECT_EQ(read, characters) << text;
        if (text == cases[0].text) { EXPECT_EQ(written, text); }
    }
    EXPECT_EQ(CharacterCount("aé€😀"), 4);
    EXPECT_EQ(FirstCharacters("aé€😀", 3), "aé€");
    EXPECT_EQ(FirstCharacters("aé", 5), "aé");
}
