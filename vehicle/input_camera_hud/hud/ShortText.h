#pragma once
#include <cstddef>
#include <string_view>

// A line for the screen, put together in place: nothing is allocated, whatever the frame shows.
class ShortText {
public:
    ShortText& operator<<(std::string_view words);
    ShortText& Number(float number, int decimals = 0); // halves away from zero; never "-0"
    operator std::string_view() const { return {text, length}; }

private:
    char text[120]; // more is cut off
    size_t length = 0;
};
