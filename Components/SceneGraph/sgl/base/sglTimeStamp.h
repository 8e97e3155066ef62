#pragma once

#include <cstdint>
#include <ostream>

/// A point in time or the span between two, in whole seconds and nanoseconds.
struct sglTimeStamp {
    std::int32_t seconds = 0;
    std::int32_t nanoseconds = 0; ///< 0 to 999,999,999

    static sglTimeStamp now();

    double toSeconds() const { return seconds + nanoseconds * 1e-9; }

    sglTimeStamp& operator-=(const sglTimeStamp& other);
    friend sglTimeStamp operator-(sglTimeStamp a, const sglTimeStamp& b) { return a -= b; }
    bool operator==(const sglTimeStamp&) const = default;
};

std::ostream& operator<<(std::ostream& out, const sglTimeStamp& time);

/// The frame that an update of the scene is for.
struct sglFrameStamp {
    int frameNumber = 0;
    sglTimeStamp time;
};
