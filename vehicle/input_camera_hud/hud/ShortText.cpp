#include "vehicle/input_camera_hud/hud/ShortText.h"
#include <algorithm>
#include <charconv>
#include <cmath>

ShortText& ShortText::operator<<(std::string_view words)
{
    const size_t count = std::min(words.size(), sizeof text - length);
    std::copy_n(words.data(), count, text + length);
    length += count;
    return *this;
}

ShortText& ShortText::Number(float number, int decimals)
{
    if (!std::isfinite(number)) return *this << (std::isnan(number) ? "NaN" : number < 0 ? "-Infinity" : "Infinity");
    double unit = 1;
    for (int i = 0; i < decimals; i++) unit *= 10;
    const double whole = std::min(std::round(std::fabs(double(number)) * unit), 9e18);
    const auto digits = static_cast<long long>(whole), step = static_cast<long long>(unit);
    char buffer[48];
    char* end = buffer;
    if (number < 0 && digits != 0) *end++ = '-';
    end = std::to_chars(end, buffer + sizeof buffer, digits / step).ptr;
    if (decimals > 0) {
        *end++ = '.';
        for (long long place = step / 10; place > 0; place /= 10) *end++ = char('0' + digits / place % 10);
    }
    return *this << std::string_view(buffer, size_t(end - buffer));
}
