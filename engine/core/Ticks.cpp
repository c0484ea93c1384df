#include "engine/core/Ticks.h"

#include "engine/core/NumberText.h"

#include <chrono>
#include <cmath>
#include <ctime>

using namespace std::chrono;

int64_t UtcTicks()
{
    return unixEpoch + duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count() / 100;
}

int64_t LocalTicks(int64_t utcTicks)
{
    const time_t moment = static_cast<time_t>((utcTicks - unixEpoch) / ticksPerSecond);
    tm local{};
    localtime_r(&moment, &local);
    return utcTicks + local.tm_gmtoff * ticksPerSecond;
}

std::string DateText(int64_t ticks, std::string_view pattern)
{
    const int64_t since1970 = ticks - unixEpoch;
    const auto day = floor<days>(sys_time<duration<int64_t, std::ratio<1, ticksPerSecond>>>(
        duration<int64_t, std::ratio<1, ticksPerSecond>>(since1970)));
    const year_month_day date(day);
    const int64_t ofDay = since1970 - int64_t{day.time_since_epoch().count()} * 86400 * ticksPerSecond;
    const int second = static_cast<int>(ofDay / ticksPerSecond);
    std::string text;
    for (size_t i = 0; i < pattern.size();) {
        const size_t run = std::min(pattern.find_first_not_of(pattern[i], i), pattern.size()) - i;
        const auto number = [&](int value) {
            const std::string digits = std::to_string(value);
            text.append(run > digits.size() ? run - digits.size() : 0, '0');
            text += digits;
        };
        switch (pattern[i]) {
        case 'y': number(run > 2 ? int{date.year()} : int{date.year()} % 100); break;
        case 'M': number(static_cast<int>(unsigned{date.month()})); break;
        case 'd': number(static_cast<int>(unsigned{date.day()})); break;
        case 'H': number(second / 3600); break;
        case 'm': number(second / 60 % 60); break;
        case 's': number(second % 60); break;
        case 'f': number(static_cast<int>(ofDay % ticksPerSecond / std::pow(10, 7 - std::min<size_t>(run, 7)))); break;
        default: text.append(run, pattern[i]);
        }
        i += run;
    }
    return text;
}

std::string LocalTime(std::string_view pattern) { return DateText(LocalTicks(UtcTicks()), pattern); }

std::string UtcTime(std::string_view pattern) { return DateText(UtcTicks(), pattern); }

std::string MinutesSeconds(double seconds)
{
    const int64_t whole = seconds > 0 ? static_cast<int64_t>(std::min(seconds, 1e9)) : 0;
    return Format("{0:00}:{1:00}", whole / 60, whole % 60);
}

std::string MinutesSecondsTenths(double seconds)
{
    // Times come as sums of steps: 65.9 may arrive as 65.89999999.
    const int64_t tenths = seconds > 0 ? static_cast<int64_t>(std::min(seconds, 1e9) * 10 + 1e-6) : 0;
    return MinutesSeconds(static_cast<double>(tenths / 10)) + "." + std::to_string(tenths % 10);
}
