#pragma once

#include <chrono>

/// Measures elapsed time, from its construction or its last restart.
class CLitPerf {
public:
    void Restart() { m_Start = Clock::now(); }
    double GetElapsedMs() const {
        return std::chrono::duration<double, std::milli>(Clock::now() - m_Start).count();
    }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point m_Start = Clock::now();
};
