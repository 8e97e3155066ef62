#include "engine/annotations/callouts/LitCalloutPlacement.h"

#include "engine/annotations/callouts/LitAttacher.h"
#include "engine/annotations/callouts/LitShapeGenerator.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <limits>

namespace {

/// In pixels.
struct CalloutSpacing {
    /// Between neighbouring points.
    sglVec2f m_step;
    /// The room of the largest label, where no other one may stand.
    sglVec2f m_room;
    /// The box that has to be free of the model.
    sglVec2f m_probeSize;
    bool m_bLongTexts;
};

// Points lie as far apart as the largest label wants it in all directions. Where that is more than
// an eighth of the region's diagonal, they lie one line apart, and labels take several of them.
CalloutSpacing GetSpacing(std::span<LitCalloutPlacement* const> texts, const QSize& region,
                          const QMarginsF& margins) {
    sglVec2f room;
    float line = 0;
    for (const LitCalloutPlacement* const text : texts) {
        const float height = text->m_size.y;
        room = {std::max(room.x, text->m_size.x + height / 2),
                std::max(room.y, (text->m_fLines + 0.6f) * height)};
        line = std::max(line, height);
    }
    const float limit = std::max(float(std::hypot(region.width(), region.height())) / 8, 2.0f);
    const float least = std::min(limit, 4.0f);
    const float row = room.y + line / 2;
    const float step = std::max({room.x + line, row, least});
    if (step > limit) {
        const float fine = std::clamp(row, least, limit);
        return {{fine, fine}, room, room, true};
    }
    const float side = std::max(room.x + line / 2, least);
    // What stands beside the labels would cost every second point of a row.
    const float width = room.x + float(margins.left() + margins.right()) + 1;
    return {{std::max(step, width), step}, room, {side, side}, false};
}

/// Where no room is left, each label lies as far from the others as it can.
void TakeFarthest(std::vector<sglVec2f>& points, std::size_t count,
                  const std::vector<sglVec2f>& candidates, const sglVec2f& room) {
    if (points.size() >= count) return;
    std::vector<float> distances(candidates.size(), std::numeric_limits<float>::max());
    const auto measure = [&](const sglVec2f& point) {
        for (std::size_t i = 0; i < candidates.size(); ++i) {
            const sglVec2f way = candidates[i] - point;
            distances[i] = std::min(distances[i],
                                    std::max(std::abs(way.x) / room.x, std::abs(way.y) / room.y));
        }
    };
    std::ranges::for_each(points, measure);
    while (points.size() < count) {
        const auto farthest = std::ranges::max_element(distances);
        if (farthest == distances.end() || !(*farthest > 0)) return;
        points.push_back(candidates[std::size_t(farthest - distances.begin())]);
        measure(points.back());
    }
}

// The free points of the walk first, then those on the model. Where these don't suffice, as in a
// corner, others between them and then in the whole region: a label on the model can be read, one
// on another label can't. Those on labels last, then all of them again between the former.
std::vector<sglVec2f> TakePoints(LitTextAlignment layout, std::size_t count, const QSize& region,
                                 const sglVec2f& origin, const CalloutSpacing& spacing,
                                 const LitDepthMap& depth, const QMarginsF& margins) {
    const sglVec2f& room = spacing.m_room;
    const QRectF inside = QRectF({}, region).marginsRemoved(margins);
    const auto keepInside = [](float value, float size, double from, double to) {
        const auto first = float(from) + size / 2, last = float(to) - size / 2;
        return first > last ? (first + last) / 2 : std::clamp(value, first, last);
    };
    const auto getWalk = [&](LitTextAlignment shape, const sglVec2f& step) {
        // Points that lie closer together keep as far from the edges, where the compass is.
        const sglVec2f border = spacing.m_step - step;
        const QSize size = region - QSize(int(2 * border.x), int(2 * border.y));
        std::vector<sglVec2f> walk =
            CLitShapeGenerator(shape, size, step, spacing.m_bLongTexts).GetPoints();
        for (sglVec2f& point : walk)
            point = {keepInside(point.x + border.x, room.x, inside.left(), inside.right()),
                     keepInside(point.y + border.y, room.y, inside.top(), inside.bottom())};
        return walk;
    };

    // Labels keep clear of what stands beside others, too. Neighbouring rows are far enough apart.
    const float width = room.x + float(margins.left() + margins.right());
    const float height = std::max(
        room.y, std::min(room.y + float(margins.top() + margins.bottom()), spacing.m_step.y - 1));
    std::vector<sglVec2f> points;
    const auto isClear = [&](const sglVec2f& point) {
        return !depth.IsOnLabel(origin + point, room) &&
               std::ranges::none_of(points, [&](const sglVec2f& other) {
                   return std::abs(other.x - point.x) < width &&
                          std::abs(other.y - point.y) < height;
               });
    };
    const auto isFree = [&](const sglVec2f& point) {
        return isClear(point) && depth.IsFree(origin + point, spacing.m_probeSize);
    };
    const auto take = [&](const std::vector<sglVec2f>& walk, auto&& suits) {
        for (std::size_t i = 0; i < walk.size() && points.size() < count; ++i)
            if (suits(walk[i])) points.push_back(walk[i]);
    };
    const std::vector<sglVec2f> walk = getWalk(layout, spacing.m_step);
    take(walk, isFree);
    take(walk, isClear);
    std::vector<sglVec2f> all = walk;
    for (const LitTextAlignment wider : {layout, LIT_ALIGN_BOTTOM}) {
        if (points.size() == count) break;
        const std::vector<sglVec2f> closer = getWalk(wider, spacing.m_step / 2);
        take(closer, isFree);
        take(closer, isClear);
        all.insert(all.end(), closer.begin(), closer.end());
    }
    TakeFarthest(points, count, all, {width, height});
    for (std::size_t i = 0; points.size() < count; ++i)
        points.push_back(walk[i % walk.size()] + spacing.m_step / 2);
    return points;
}

// Next to the anchors. Where the cells don't suffice, they become smaller, as far as labels allow.
// Where these don't either, labels lie in rows.
std::vector<sglVec2f> TakeCells(std::span<const sglVec2f> anchors, const QSize& region,
                                const sglVec2f& origin, const CalloutSpacing& spacing,
                                const LitDepthMap& depth, const QMarginsF& margins) {
    const sglVec2f& room = spacing.m_room;
    const auto take = [&](const sglVec2f& start, const QSize& size, const sglVec2f& step,
                          const QMarginsF& beside) {
        return CLitShapePerimetric(depth, start, size, step, spacing.m_probeSize, room, beside)
            .BuildCandidates(anchors);
    };
    std::vector<sglVec2f> points = take(origin, region, spacing.m_step, margins);
    if (points.size() == anchors.size()) return points;

    const sglVec2f corner{0, float(margins.top())};
    const QSize size = region.shrunkBy(QMargins(0, int(margins.top()), 0, int(margins.bottom())));
    const QMarginsF beside(margins.left(), 0, margins.right(), 0);
    const sglVec2f least{room.x + float(beside.left() + beside.right()) + 1, room.y + 1};
    for (sglVec2f step = spacing.m_step; step.x > least.x || step.y > least.y;) {
        constexpr float SHARE = 0.95f;
        step = {std::max(step.x * SHARE, least.x), std::max(step.y * SHARE, least.y)};
        points = take(origin + corner, size, step, beside);
        if (points.size() < anchors.size()) continue;
        for (sglVec2f& point : points)
            point += corner;
        return points;
    }
    return TakePoints(LIT_ALIGN_BOTTOM, anchors.size(), region, origin, spacing, depth, margins);
}

using CalloutGroup = std::vector<LitCalloutPlacement*>;

void PlaceLayout(const CalloutGroup& members, const CalloutSpacing& spacing, const QSize& size,
                 const sglVec2f& origin, LitDepthMap& depth, LitCalloutPairing& pairing,
                 const QMarginsF& margins) {
    const LitTextAlignment layout = members.front()->m_nLayout;
    std::vector<sglVec2f> anchors;
    for (const LitCalloutPlacement* const text : members)
        anchors.push_back(text->m_anchorPoint);
    std::vector<sglVec2f> points =
        layout == LIT_ALIGN_PERIMETRIC
            ? TakeCells(anchors, size, origin, spacing, depth, margins)
            : TakePoints(layout, members.size(), size, origin, spacing, depth, margins);
    for (sglVec2f& point : points) {
        point += origin;
        const sglVec2f corner = point - spacing.m_room / 2;
        depth.AddLabel({corner.x, corner.y, spacing.m_room.x, spacing.m_room.y});
    }

    if (anchors != pairing.m_anchors || points != pairing.m_points) {
        pairing = {anchors, points, {}};
        CLitAttacher::Attach(anchors, points, pairing.m_pointOfAnchor);
    }
    for (std::size_t i = 0; i < members.size(); ++i)
        members[i]->m_placedPoint = points[std::size_t(pairing.m_pointOfAnchor[i])];
}

} // namespace

void FindPositions(std::span<LitCalloutPlacement> texts, const QRectF& region, LitDepthMap depth,
                   LitCalloutPairings& pairings, const QMarginsF& margins) {
    const QSize size = region.size().toSize().expandedTo({0, 0});
    const sglVec2f origin{float(region.x()), float(region.y())};
    // If all had as much room as a text that fills most of a line, all would stand one below the
    // other.
    std::array<CalloutGroup, LIT_CALLOUT_GROUP_COUNT> groups;
    for (LitCalloutPlacement& text : texts) {
        assert(IsAutomaticAlignment(text.m_nLayout));
        const bool isWide = 2 * text.m_size.x > float(size.width());
        groups[isWide ? LIT_WIDE_CALLOUTS : LIT_ORDINARY_CALLOUTS].push_back(&text);
    }
    for (std::size_t i = 0; i < groups.size(); ++i) {
        const CalloutSpacing spacing = GetSpacing(groups[i], size, margins);
        std::array<CalloutGroup, LIT_ALIGN_LAYOUT_COUNT> layouts;
        for (LitCalloutPlacement* const text : groups[i])
            layouts[std::size_t(text->m_nLayout)].push_back(text);
        for (const CalloutGroup& members : layouts)
            if (!members.empty())
                PlaceLayout(members, spacing, size, origin, depth,
                            pairings[i][std::size_t(members.front()->m_nLayout)], margins);
    }
}
