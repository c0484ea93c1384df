#pragma once

struct TARV_Version {
    static constexpr const char* version = "1.7"; // rooms tell it to those who want to join
};
