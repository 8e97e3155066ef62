#include "engine/annotations/callouts/LitCalloutPlacement.h"

#include "engine/annotations/callouts/LitAttacher.h"
#include "engine/annotations/callouts/LitDepthMap.h"
#include "engine/annotations/callouts/LitShapeGenerator.h"

#include <algorithm>
#include <array>
#include <cassert>

namespace {

/// In pixels.
struct CalloutSpacing {
    /// Between neighbouring points.
    float m_fStep;
    /// Side of the square that has to be free.
    float m_fProbeSize;
};

// That of the largest text, but no more than an eighth of the region's diagonal.
CalloutSpacing GetSpacing(std::span<const LitCalloutPlacement> texts, const QSize& region) {
    CalloutSpacing spacing{4, 4};
    for (const LitCalloutPlacement& text : texts)
        if (const float step = text.m_size.x + 1.5f * text.m_size.y; step > spacing.m_fStep)
            spacing = {step, text.m_size.x + text.m_size.y};
    const float limit = std::max(float(std::hypot(region.width(), region.height())) / 8, 2.0f);
    return spacing.m_fStep > limit ? CalloutSpacing{limit, limit} : spacing;
}

// The free points of the walk first, then the others, those on labels last, then all of them again
// between the former. `taken` are the points of other layouts.
std::vector<sglVec2f> TakePoints(const std::vector<sglVec2f>& walk, std::size_t count,
                                 const sglVec2f& origin, const CalloutSpacing& spacing,
                                 const LitDepthMap& depth, std::span<const sglVec2f> taken) {
    const int reach = int(std::trunc(spacing.m_fProbeSize) / 2 + 0.5f);
    const auto isFree = [&](const sglVec2f& point) {
        return depth.IsFree(point, reach) &&
               std::ranges::none_of(taken, [&](const sglVec2f& other) {
                   return std::abs(other.x - point.x) < spacing.m_fProbeSize &&
                          std::abs(other.y - point.y) < spacing.m_fProbeSize;
               });
    };
    std::vector<sglVec2f> points, covered;
    for (std::size_t i = 0; i < walk.size() && points.size() < count; ++i)
        (isFree(origin + walk[i]) ? points : covered).push_back(walk[i]);
    if (points.size() < count)
        std::ranges::stable_partition(covered, [&](const sglVec2f& point) {
            return !depth.IsOnLabel(origin + point, reach);
        });
    for (std::size_t i = 0; i < covered.size() && points.size() < count; ++i)
        points.push_back(covered[i]);
    for (std::size_t i = 0; points.size() < count; ++i)
        points.push_back(walk[i % walk.size()] + sglVec2f{spacing.m_fStep, spacing.m_fStep} / 2);
    return points;
}

} // namespace

void FindPositions(std::span<LitCalloutPlacement> texts, const QRectF& region,
                   const LitDepthMap& depth, LitCalloutPairings& pairings) {
    const QSize size = region.size().toSize().expandedTo({0, 0});
    const sglVec2f origin{float(region.x()), float(region.y())};
    const CalloutSpacing spacing = GetSpacing(texts, size);

    std::array<std::vector<LitCalloutPlacement*>, LIT_ALIGN_LAYOUT_COUNT> layouts;
    for (LitCalloutPlacement& text : texts) {
        assert(IsAutomaticAlignment(text.m_nLayout));
        layouts[std::size_t(text.m_nLayout)].push_back(&text);
    }
    std::vector<sglVec2f> taken;
    for (const std::vector<LitCalloutPlacement*>& members : layouts) {
        if (members.empty()) continue;
        const LitTextAlignment layout = members.front()->m_nLayout;
        std::vector<sglVec2f> anchors;
        for (const LitCalloutPlacement* const text : members)
            anchors.push_back(text->m_anchorPoint);
        std::vector<sglVec2f> points =
            layout == LIT_ALIGN_PERIMETRIC
                ? CLitShapePerimetric(depth, origin, size, spacing.m_fStep, spacing.m_fProbeSize)
                      .BuildCandidates(anchors)
                : TakePoints(CLitShapeGenerator(layout, size, spacing.m_fStep).GetPoints(),
                             members.size(), origin, spacing, depth, taken);
        for (sglVec2f& point : points)
            point += origin;
        taken.insert(taken.end(), points.begin(), points.end());

        LitCalloutPairing& pairing = pairings[std::size_t(layout)];
        if (anchors != pairing.m_anchors || points != pairing.m_points) {
            pairing = {anchors, points, {}};
            CLitAttacher::Attach(anchors, points, pairing.m_pointOfAnchor);
        }
        for (std::size_t i = 0; i < members.size(); ++i)
            members[i]->m_placedPoint = points[std::size_t(pairing.m_pointOfAnchor[i])];
    }
}
