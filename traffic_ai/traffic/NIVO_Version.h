#pragma once

struct NIVO_Version {
    static constexpr const char* version = "V1.0";
};
