/*
 * Spaces symbols evenly along a line as it appears in the window. Place projects each segment,
 * steps along it in pixels, keeps the positions in or near the window and projects these back into
 * the line's coordinates. The distance to the next symbol and the turn in the cycle of shapes pass
 * from segment to segment, so the points must be handled in order.
 */
#include "engine/annotations/lines/LitMotifs.h"

#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/render/renderer/LitMatRender.h"

#include <algorithm>
#include <cmath>

namespace {

/// In pixels; documents may ask for a step of zero or less.
constexpr float SMALLEST_MOTIF_STEP = 1;

/// Narrows [first, last], a range of t, to where from + t * (to - from) lies in [low, high].
void ClipToRange(double from, double to, double low, double high, double& first, double& last) {
    if (from == to) {
        // The range starts at 0 or later, so an end of -1 leaves it empty.
        if (from < low || from > high) last = -1;
        return;
    }
    // From 200 to 0 with a range of 0 to 100, a is 1 and b is 0.5, hence the sorting below: t runs
    // from 0.5 to 1.
    const double a = (low - from) / (to - from), b = (high - from) / (to - from);
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
}

} // namespace

std::vector<LitMotifs::Placed> LitMotifs::Place(std::span<const sglVec3f> points,
                                                const View& view) const {
    std::vector<Placed> placed;
    const CLitMatRender& scene = view.m_scene;
    const float size = m_fSize * view.m_fPixelsPerMillimetre;
    const double step = std::fmax((m_fSpacing + 1) * size, SMALLEST_MOTIF_STEP);
    if (m_vShapes.empty() || !scene.IsCaptured() || !std::isfinite(size + step)) return placed;
    const double width = scene.GetWidth(), height = scene.GetHeight();
    const double margin = view.m_bWithMargin ? std::fmin(std::abs(size), width + height) : 0;
    const double shapeCount = double(m_vShapes.size());

    // Pixels from the segment's start to its first symbol, and that symbol's place in the cycle.
    double offset = 0, turn = 0;
    for (std::size_t i = 1; i < points.size(); ++i) {
        sglVec3f start = view.m_toWorld.PointToGlobal(points[i - 1]);
        sglVec3f end = view.m_toWorld.PointToGlobal(points[i]);
        const bool beginsBehind = !scene.IsInFront(start);
        const bool isCut = beginsBehind || !scene.IsInFront(end);
        const bool isSeen = !isCut || scene.ClipToFront(start, end);
        const sglVec3d from(scene.GetProjected(start, true)), to(scene.GetProjected(end, true));
        const double length = std::hypot(to.x - from.x, to.y - from.y);
        if (!isSeen || !(length > 0) || !std::isfinite(length)) {
            offset = 0;
            continue;
        }
        // A length of 100 with step 30 and offset 0 takes 4 symbols, at 0, 30, 60 and 90, and
        // leaves an offset of 20 for the next segment.
        double count = std::max(std::ceil((length - offset) / step), 0.0), cycle = turn;
        if (beginsBehind) {
            // Counted from its end, which stays where it is while the viewer moves.
            count = std::floor(length / step);
            offset = length - count * step;
            // Gives the end point the shape at `turn`, which is the one that the next segment
            // starts with.
            cycle += shapeCount - std::fmod(count, shapeCount);
        }
        double first = 0, last = 1;
        ClipToRange(from.x, to.x, -margin, width + margin, first, last);
        ClipToRange(from.y, to.y, -margin, height + margin, first, last);
        const double skipped = std::max(std::ceil((first * length - offset) / step), 0.0);
        // The last term caps the work at the longest way that a line can take through the window
        // and its margins.
        const double shown =
            std::min({count - skipped, std::floor((last * length - offset) / step) + 1 - skipped,
                      (width + height + 4 * margin) / step + 1});

        CLitFrame frame = LitLineEnd::MakeFrame({}, points[i] - points[i - 1]);
        for (int k = 0; k < shown; ++k) {
            // Depth is interpolated too: a straight line stays straight in window coordinates, so
            // the point projects back onto it.
            const sglVec3d window = from + (to - from) * ((offset + (skipped + k) * step) / length);
            if (!(window.z > 0)) continue;
            frame.SetOrigin(
                view.m_toWorld.PointToLocal(scene.GetUnProjected(sglVec3f(window), true)));
            placed.push_back(
                {frame, m_vShapes[std::size_t(std::fmod(cycle + skipped + k, shapeCount))]});
        }
        // A cut length changes with the view, so a cut segment leaves the cycle alone.
        if (!isCut) turn = std::fmod(turn + count, shapeCount);
        offset = std::clamp(offset + count * step - length, 0.0, step);
    }
    return placed;
}
