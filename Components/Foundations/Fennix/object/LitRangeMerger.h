#pragma once

#include <limits>
#include <utility>
#include <vector>

/// Collects intervals on a circle, such as angles, and keeps those that meet merged. A range whose
/// end is below its start goes on past the maximum from the minimum.
class CLitRangeMerger {
public:
    using Range = std::pair<float, float>;

    CLitRangeMerger() = default;
    CLitRangeMerger(float minimum, float maximum) : m_fMinimum(minimum), m_fMaximum(maximum) {}

    void AddRange(float first, float second);
    /// Disjoint; the one that grew last comes last.
    const std::vector<Range>& GetRanges() const { return m_Ranges; }

    float m_fMinimum = std::numeric_limits<float>::lowest();
    float m_fMaximum = std::numeric_limits<float>::max();

private:
    bool Contains(const Range& range, float value) const;
    bool Merge(Range& range, const Range& other) const;

    std::vector<Range> m_Ranges;
};
