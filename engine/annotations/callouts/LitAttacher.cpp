#include "engine/annotations/callouts/LitAttacher.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

// A pair is accepted when the line through it leaves as many labels as anchors on each side. The
// two sides are then solved on their own: their lines can cross neither that line nor each other.

namespace {

/// The pairs among so many labels are compared with each other.
constexpr std::size_t MOST_PAIRED_TOGETHER = 1000;
/// More labels are divided into groups of at most so many, which lie side by side.
constexpr std::size_t GROUP_SIZE = 64;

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
                                  std::span<const sglVec2f> anchors, const AttachSet& set) {
    std::vector<AttachPair> pairs;
    pairs.reserve(set.m_labels.size() * set.m_anchors.size());
    for (const std::int32_t label : set.m_labels)
        for (const std::int32_t anchor : set.m_anchors) {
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

/// Pairs the members of a set with each other. False when no pair divides one of the sets that come
/// up on the way.
bool PairMembers(std::span<const sglVec2f> labels, std::span<const sglVec2f> anchors, AttachSet all,
                 std::vector<std::int32_t>& result) {
    SidedPoints labelSides(labels), anchorSides(anchors);
    all.m_pairs = ListPairs(labels, anchors, all);
    std::vector<AttachSet> open;
    open.push_back(std::move(all));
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
        if (pair == set.m_pairs.end()) return false;
        result[pair->m_nLabel] = pair->m_nAnchor;
        for (AttachSet& side : SplitSet(set, labelSides, anchorSides))
            open.push_back(std::move(side));
    }
    return true;
}

/// How far the points of one kind lie along a direction.
class ProjectedPoints {
public:
    ProjectedPoints(std::span<const sglVec2f> points, const std::vector<std::int32_t>& members,
                    const sglVec2f& direction) {
        for (const std::int32_t index : members)
            m_points.emplace_back(points[index].dot(direction), index);
        m_middle = m_points.begin() + std::ptrdiff_t(m_points.size() / 2);
        std::ranges::nth_element(m_points, m_middle);
        m_fLower = std::max_element(m_points.begin(), m_middle)->first;
    }

    float GetLower() const { return m_fLower; }
    float GetUpper() const { return m_middle->first; }
    /// Changes its sign, and nothing else, when the direction is turned round.
    float GetMedian() const {
        return m_points.size() % 2 ? GetUpper() : (GetLower() + GetUpper()) / 2;
    }
    std::array<std::vector<std::int32_t>, 2> GetHalves() const {
        std::array<std::vector<std::int32_t>, 2> halves;
        for (auto point = m_points.begin(); point != m_points.end(); ++point)
            halves[point >= m_middle].push_back(point->second);
        return halves;
    }

private:
    std::vector<std::pair<float, std::int32_t>> m_points;
    std::vector<std::pair<float, std::int32_t>>::iterator m_middle;
    float m_fLower;
};

/// Parts a set by a line that halves its labels and its anchors. There always is one: while a line
/// that halves the labels turns by half a circle, the larger part of the anchors changes sides.
std::array<AttachSet, 2> HalveSet(std::span<const sglVec2f> labels,
                                  std::span<const sglVec2f> anchors, const AttachSet& set) {
    constexpr int MOST_STEPS = 24; // then the angle is as exact as a float
    float from = 0, to = std::numbers::pi_v<float>;
    bool fromSide = false;
    for (int step = 0;; ++step) {
        const float angle = step ? (from + to) / 2 : 0;
        const sglVec2f direction{std::cos(angle), std::sin(angle)};
        const ProjectedPoints labelHalves(labels, set.m_labels, direction);
        const ProjectedPoints anchorHalves(anchors, set.m_anchors, direction);
        const bool parts = std::max(labelHalves.GetLower(), anchorHalves.GetLower()) <=
                           std::min(labelHalves.GetUpper(), anchorHalves.GetUpper());
        if (parts || step == MOST_STEPS) {
            auto [lowerLabels, upperLabels] = labelHalves.GetHalves();
            auto [lowerAnchors, upperAnchors] = anchorHalves.GetHalves();
            return {AttachSet{std::move(lowerLabels), std::move(lowerAnchors), {}},
                    AttachSet{std::move(upperLabels), std::move(upperAnchors), {}}};
        }
        const bool side = labelHalves.GetMedian() < anchorHalves.GetMedian();
        if (step == 0) fromSide = side;
        (side == fromSide ? from : to) = angle;
    }
}

} // namespace

bool CLitAttacher::Attach(std::span<const sglVec2f> labels, std::span<const sglVec2f> anchors,
                          std::vector<std::int32_t>& result) {
    assert(labels.size() == anchors.size());
    std::vector<std::int32_t> identity(labels.size());
    std::iota(identity.begin(), identity.end(), 0);
    result = identity;
    AttachSet all{identity, identity, {}};
    if (labels.size() <= MOST_PAIRED_TOGETHER) {
        if (PairMembers(labels, anchors, std::move(all), result)) return true;
        result = identity;
        return false;
    }

    // Nobody waits for the shortest of so many lines.
    std::vector<AttachSet> open{std::move(all)};
    while (!open.empty()) {
        const AttachSet set = std::move(open.back());
        open.pop_back();
        if (set.m_labels.size() <= GROUP_SIZE && PairMembers(labels, anchors, set, result))
            continue;
        for (AttachSet& half : HalveSet(labels, anchors, set))
            open.push_back(std::move(half));
    }
    return true;
}
