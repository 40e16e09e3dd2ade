#pragma once

#include <algorithm>
#include <chrono>
#include <vector>

using namespace std::chrono_literals;

using RealClock = std::chrono::steady_clock;

inline double SecondsBetween(RealClock::time_point from, RealClock::time_point to)
{
    return std::chrono::duration<double>(to - from).count();
}

class Stopwatch {
public:
    RealClock::time_point Start() const { return m_start; }
    double Seconds() const { return SecondsBetween(m_start, RealClock::now()); }

private:
    const RealClock::time_point m_start = RealClock::now();
};

/// The least of the values, of which there must be some, that `percent` of them do not exceed.
inline double Percentile(std::vector<double> values, std::size_t percent)
{
    std::ranges::sort(values);
    return values.at((values.size() * percent + 99) / 100 - 1);
}
