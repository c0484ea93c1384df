#pragma once
// Calendar time. A tick is 100 ns; ticks count from the first of January of year 1, UTC.
#include <cstdint>
#include <string>
#include <string_view>

inline constexpr int64_t ticksPerSecond = 10'000'000;

int64_t UtcTicks();                   // now
int64_t LocalTicks(int64_t utcTicks); // the same moment on the wall clock here
// yyyy, yy, MM, dd, HH, mm, ss, fff; every other character stands for itself.
std::string DateText(int64_t ticks, std::string_view pattern); // as given, without a change of zone
std::string LocalTime(std::string_view pattern);               // now: LocalTime("yyyy-MM-dd_HH-mm-ss")
std::string UtcTime(std::string_view pattern);

std::string MinutesSeconds(double seconds);       // 01:05
std::string MinutesSecondsTenths(double seconds); // 01:05.9, cut, not rounded

class Stopwatch { // true time, below 1 us, also under a test clock
public:
    Stopwatch() { Restart(); }
    void Restart();
    double Seconds() const;
    double Milliseconds() const { return Seconds() * 1000; }

private:
    int64_t start;
};
