/*
 * Merges each new interval with the stored ones it meets. AddRange lets the new range grow while
 * erase_if drops those that Merge has taken in, then appends the result.
 */
#include "Fennix/object/LitRangeMerger.h"

void CLitRangeMerger::AddRange(float first, float second) {
    Range grown(first, second);
    std::erase_if(m_Ranges, [&](const Range& range) { return Merge(grown, range); });
    m_Ranges.push_back(grown);
}

bool CLitRangeMerger::Contains(const Range& range, float value) const {
    const float period = m_fMaximum - m_fMinimum; // infinite on an open domain
    // On 0 to 360, the range 350 to 10 ends at 370; the value 5 is tested as 365 and lies inside.
    const float end = range.second >= range.first ? range.second : range.second + period;
    return (value >= range.first ? value : value + period) <= end;
}

// True when the range has taken in the other one.
bool CLitRangeMerger::Merge(Range& range, const Range& other) const {
    if (range == other) return true;
    const Range whole(m_fMinimum, m_fMaximum);
    // Ranges that meet at both ends, such as 0 to 180 and 180 to 0, close the circle.
    if (range.first == other.second && range.second == other.first) {
        range = whole;
        return true;
    }
    const bool holdsFirst = Contains(range, other.first),
               holdsSecond = Contains(range, other.second);
    const bool isInOther = Contains(other, range.first) && Contains(other, range.second);
    if (holdsFirst && holdsSecond) {
        // For example, 0 to 200 and 190 to 10 together cover 0 to 360.
        if (isInOther) range = whole; // each holds the other's ends
    } else if (holdsFirst) {
        range.second = other.second;
    } else if (holdsSecond) {
        range.first = other.first;
    } else if (isInOther) {
        range = other;
    } else {
        return false;
    }
    return true;
}
