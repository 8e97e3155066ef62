#include "engine/annotations/callouts/LitAttacher.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <numeric>

// A pair is accepted when the line through it leaves as many labels as anchors on each side. The
// two sides are then solved on their own: their lines can cross neither that line nor each other.

namespace {

struct AttachPair {
    float m_fDistance;
    std::int32_t m_nLabel, m_nAnchor;
};

/// Labels and anchors that are still to be paired, with their pairs from the shortest on.
struct AttachSet {
    std::vector<std::int32_t> m_labels, m_anchors;
    std::vector<AttachPair> m_pairs;
};

enum AttachSide : std::uint8_t { SIDE_RIGHT, SIDE_LEFT, SIDE_TAKEN };

/// The points of one kind, and on which side of the pair under test each lies.
class SidedPoints {
public:
    explicit SidedPoints(std::span<const sglVec2f> points)
        : m_points(points), m_sides(points.size()) {}

    /// Returns how many of the members lie on the left.
    int Classify(const std::vector<std::int32_t>& members, std::int32_t taken,
                 const sglVec2f& origin, const sglVec2f& direction) {
        int left = 0;
        for (const std::int32_t index : members) {
            const sglVec2f offset = m_points[index] - origin;
            const bool isLeft = index != taken && direction.x * offset.y > direction.y * offset.x;
            m_sides[index] = isLeft ? SIDE_LEFT : SIDE_RIGHT;
            left += isLeft;
        }
        m_sides[taken] = SIDE_TAKEN;
        return left;
    }
    AttachSide GetSide(std::int32_t index) const { return m_sides[index]; }

private:
    std::span<const sglVec2f> m_points;
    std::vector<AttachSide> m_sides;
};

std::vector<AttachPair> ListPairs(std::span<const sglVec2f> labels,
                                  std::span<const sglVec2f> anchors) {
    const auto count = std::int32_t(labels.size());
    std::vector<AttachPair> pairs;
    pairs.reserve(labels.size() * labels.size());
    for (std::int32_t label = 0; label < count; ++label)
        for (std::int32_t anchor = 0; anchor < count; ++anchor) {
            const sglVec2f line = labels[label] - anchors[anchor];
            pairs.push_back({line.dot(line), label, anchor});
        }
    std::ranges::stable_sort(pairs, {}, &AttachPair::m_fDistance);
    return pairs;
}

std::array<AttachSet, 2> SplitSet(const AttachSet& set, const SidedPoints& labels,
                                  const SidedPoints& anchors) {
    std::array<AttachSet, 2> sides;
    for (const std::int32_t label : set.m_labels)
        if (const AttachSide side = labels.GetSide(label); side != SIDE_TAKEN)
            sides[side].m_labels.push_back(label);
    for (const std::int32_t anchor : set.m_anchors)
        if (const AttachSide side = anchors.GetSide(anchor); side != SIDE_TAKEN)
            sides[side].m_anchors.push_back(anchor);
    for (AttachSet& side : sides)
        side.m_pairs.reserve(side.m_labels.size() * side.m_anchors.size());
    for (const AttachPair& pair : set.m_pairs)
        if (const AttachSide side = labels.GetSide(pair.m_nLabel);
            side != SIDE_TAKEN && side == anchors.GetSide(pair.m_nAnchor))
            sides[side].m_pairs.push_back(pair);
    return sides;
}

} // namespace

bool CLitAttacher::Attach(std::span<const sglVec2f> labels, std::span<const sglVec2f> anchors,
                          std::vector<std::int32_t>& result) {
    assert(labels.size() == anchors.size());
    std::vector<std::int32_t> identity(labels.size());
    std::iota(identity.begin(), identity.end(), 0);
    result = identity;

    SidedPoints labelSides(labels), anchorSides(anchors);
    std::vector<AttachSet> open{{identity, identity, ListPairs(labels, anchors)}};
    while (!open.empty()) {
        const AttachSet set = std::move(open.back());
        open.pop_back();
        if (set.m_labels.empty()) continue;
        const auto pair = std::ranges::find_if(set.m_pairs, [&](const AttachPair& candidate) {
            const sglVec2f origin = labels[candidate.m_nLabel];
            const sglVec2f direction = anchors[candidate.m_nAnchor] - origin;
            return labelSides.Classify(set.m_labels, candidate.m_nLabel, origin, direction) ==
                   anchorSides.Classify(set.m_anchors, candidate.m_nAnchor, origin, direction);
        });
        if (pair == set.m_pairs.end()) {
            result = identity;
            return false;
        }
        result[pair->m_nLabel] = pair->m_nAnchor;
        for (AttachSet& side : SplitSet(set, labelSides, anchorSides))
            open.push_back(std::move(side));
    }
    return true;
}
