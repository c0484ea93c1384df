#pragma once
// What somebody may use up: a store that fills again steadily.
#include <algorithm>

class Allowance {
public:
    constexpr Allowance(double store, double perSecond) : store(store), perSecond(perSecond), left(store) {}
    bool Take(double amount, double now) // false: there is less, and nothing is taken
    {
        left = Left(now);
        since = now;
        if (amount > left) return false;
        left -= amount;
        return true;
    }
    double Left(double now) const { return std::min(store, left + perSecond * std::max(0., now - since)); }
    double Used(double now) const { return 1 - Left(now) / store; } // part of the store

private:
    double store, perSecond, left, since = 0;
};
