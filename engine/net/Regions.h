#pragma once
#include <string_view>

struct NetRegion {
    std::string_view code, name;
};
inline constexpr NetRegion netRegions[] = {
    {"us", "US - USA East"},      {"eu", "EU - Europe"},        {"asia", "Asia"},
    {"jp", "JP - Japan"},         {"au", "AU - Australia"},     {"usw", "USW - USA West"},
    {"sa", "SA - South America"}, {"cae", "CAE - Canada East"}, {"in", "IN - India"},
    {"kr", "KR - South Korea"},   {"tr", "TR - Turkey"},        {"ru", "RU - Russia"},
};
