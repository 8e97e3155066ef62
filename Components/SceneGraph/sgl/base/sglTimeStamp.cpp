/*
 * Reads the system clock into seconds and nanoseconds, subtracts such times and prints them as one
 * decimal number.
 */
#include "sgl/base/sglTimeStamp.h"

#include <chrono>
#include <iomanip>

sglTimeStamp sglTimeStamp::now() {
    const auto elapsed = std::chrono::system_clock::now().time_since_epoch();
    const auto time = std::chrono::duration_cast<std::chrono::nanoseconds>(elapsed).count();
    return {std::int32_t(time / 1'000'000'000), std::int32_t(time % 1'000'000'000)};
}

sglTimeStamp& sglTimeStamp::operator-=(const sglTimeStamp& other) {
    seconds -= other.seconds;
    nanoseconds -= other.nanoseconds;
    // Borrows a second: 5.1 minus 3.9 gives 2 and -800,000,000, which becomes 1 and 200,000,000.
    if (nanoseconds < 0) {
        --seconds;
        nanoseconds += 1'000'000'000;
    }
    return *this;
}

std::ostream& operator<<(std::ostream& out, const sglTimeStamp& time) {
    const char fill = out.fill('0');
    // Without the padding, 5,000,000 nanoseconds would read as .5 instead of .005.
    out << time.seconds << '.' << std::setw(9) << time.nanoseconds;
    out.fill(fill);
    return out;
}
