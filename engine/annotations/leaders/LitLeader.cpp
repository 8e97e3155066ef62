/*
 * Computes a leader's shape as points, without drawing. GetPath chooses the form by kind: a line
 * of three points, a triangle, or a closed outline with two circular arcs for sides. Wedges and
 * tails take their base from ComputeTailBase; when clipping applies, starting points are first
 * moved out to the label's outline by ComputeLeaderExit. The viewport matters only for sizes given
 * on the sheet, which end up in the label's own units.
 */
#include "engine/annotations/leaders/LitLeader.h"

#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>

namespace {

template <class T>
T CrossInPlane(const sglVec2<T>& a, const sglVec2<T>& b) {
    return a.x * b.y - a.y * b.x;
}

float ToLeaderLength(float millimetres, const LeaderGeometry& geometry,
                     const CLitViewport* viewport) {
    const float enlargement = viewport ? float(viewport->GetHighResLineScale()) : 1;
    return PaperToPixels(millimetres, viewport) * enlargement * geometry.m_fPixel;
}

/// One side of a tail, from its corner to its tip.
class TailArc {
public:
    /// The centre lies `offset` beside the middle of the chord.
    TailArc(const sglVec2d& corner, const sglVec2d& tip, double offset) {
        const sglVec2d chord = corner - tip;
        const double length = chord.length();
        m_center = (corner + tip) / 2;
        // Coinciding points give no direction for the offset: the centre then stays on them and
        // the sweep is 0.
        if (length > 0) m_center += sglVec2d{chord.y, -chord.x} * (offset / length);
        m_radius = corner - m_center;
        const sglVec2d end = tip - m_center;
        // This is the shorter way round, at most half a turn. Its direction is dropped here, so
        // callers give it through the sign of the share.
        m_dSweep = std::abs(std::atan2(CrossInPlane(m_radius, end), m_radius.dot(end)));
    }

    /// From the centre to the corner.
    const sglVec2d& GetRadius() const { return m_radius; }
    double GetSweep() const { return m_dSweep; }
    /// A negative share goes clockwise.
    sglVec3f GetPoint(double share) const {
        const double cosine = std::cos(share * m_dSweep), sine = std::sin(share * m_dSweep);
        return {float(m_center.x + m_radius.x * cosine - m_radius.y * sine),
                float(m_center.y + m_radius.x * sine + m_radius.y * cosine), 0};
    }

private:
    sglVec2d m_center, m_radius;
    double m_dSweep;
};

} // namespace

sglVec3f ComputeLeaderExit(const LeaderGeometry& geometry) {
    const std::vector<sglVec2f> outline = GetBackgroundOutline(geometry.m_nShape, geometry.m_box);
    const sglVec2f start{geometry.m_start.x, geometry.m_start.y};
    const sglVec2f way = sglVec2f{geometry.m_target.x, geometry.m_target.y} - start;

    // The outline is convex: the line is inside between the last edge that it enters by and the
    // first one that it leaves by.
    float entry = 0, exit = 1;
    // A positive cross product means inside. For a box 10 wide and 10 high, a start at (5, 5) and
    // a target at (25, 5), the right edge gives depth 50 and inwards -200, so the line leaves at
    // 0.25 of the way, at x = 10.
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const sglVec2f edge = outline[(i + 1) % outline.size()] - outline[i];
        const float depth = CrossInPlane(edge, start - outline[i]);
        const float inwards = CrossInPlane(edge, way);
        if (inwards < 0)
            exit = std::min(exit, -depth / inwards);
        else if (inwards > 0)
            entry = std::max(entry, -depth / inwards);
        else if (depth < 0)
            return geometry.m_start;
    }
    // An exit still at 1 means that the target isn't beyond the outline; an exit before the entry
    // means that the line misses it.
    if (exit == 1 || exit < entry) return geometry.m_start;
    return {start.x + way.x * exit, start.y + way.y * exit, 0};
}

std::array<sglVec3f, 2> ComputeTailBase(const LeaderGeometry& geometry,
                                        const CLitViewport* viewport) {
    constexpr float WINDOW_BASE_MILLIMETRES = 10;
    const sglVec3f center = geometry.m_bWindow
                                ? geometry.m_start
                                : sglVec3f{geometry.m_fWidth / 2, geometry.m_fHeight / 2, 0};
    const float reach = geometry.m_bWindow
                            ? ToLeaderLength(WINDOW_BASE_MILLIMETRES, geometry, viewport)
                            : geometry.m_fHeight / 2;
    const sglVec3f way = geometry.m_target - center;
    // The base stands square to the line of sight to the target. A 40 by 20 label with its target
    // at (120, 10) gets the corners (20, 20) and (20, 0).
    const sglVec3f across = sglVec3f{-way.y, way.x, 0}.normalized() * reach;
    std::array base{center + across, center - across};
    if (!geometry.m_bClip) return base;
    for (sglVec3f& corner : base) {
        LeaderGeometry side = geometry;
        side.m_start = corner;
        corner = ComputeLeaderExit(side);
    }
    return base;
}

std::vector<sglVec3f> BuildCurvedTail(const sglVec3f& base, const sglVec3f& tip, float width,
                                      float bend) {
    constexpr double ANGLE_STEP = 0.05, LEAST_BEND = 0.001;
    const sglVec2d middle{base.x, base.y}, end{tip.x, tip.y};
    const double half = (middle - end).length() / 2;
    // Written as a negation so that NaN is refused too. The empty result draws nothing.
    if (!(half > 0) || !std::isfinite(half + width + bend)) return {};
    const double turn = bend > 0 ? -1 : 1;
    // A bend of 100 puts the centre on the chord's middle, a half circle; 50 puts it half a chord
    // away, a quarter circle. Within 100 either way, the offset keeps the sign of `turn`, so the
    // shorter arc runs the way that the points are stepped. LEAST_BEND avoids a division by zero.
    const double offset = turn * (half * 100 / std::max<double>(std::abs(bend), LEAST_BEND) - half);
    const sglVec2d radius = TailArc(middle, end, offset).GetRadius();
    const sglVec2d across = radius * (5 * width / radius.length());
    const TailArc outer(middle + across, end, offset), inner(middle - across, end, offset);

    // Both sides share one count, taken from the longer sweep, because DrawCurvedTail pairs their
    // points. A half circle gives 63 steps, and 127 points with the tip.
    const int steps = int(std::max(outer.GetSweep(), inner.GetSweep()) / ANGLE_STEP) + 1;
    std::vector<sglVec3f> points;
    for (int i = 0; i < steps; ++i)
        points.push_back(outer.GetPoint(turn * i / steps));
    points.push_back({tip.x, tip.y, 0});
    for (int i = steps - 1; i >= 0; --i)
        points.push_back(inner.GetPoint(turn * i / steps));
    return points;
}

std::vector<sglVec3f> LitLeader::GetPath(const CLitDrawLineStyle& style,
                                         const CLitViewport* viewport) const {
    const bool translucent = m_color.m_nAlpha != 255 || m_fAlpha != 1;
    if (!IsWedge() && !IsTail()) {
        // Only a simple leader is trimmed. The exit is returned twice to keep three points, as
        // DrawLeaderLine reads the second one for the direction of the end shape.
        if (m_nKind != LIT_ATTACH_SIMPLE || !m_bClip ||
            !(translucent || m_nShape == LIT_BACKGROUND_NONE))
            return {m_start, m_elbow, m_end};
        const sglVec3f exit = ComputeLeaderExit(*this);
        return {exit, exit, m_end};
    }
    LeaderGeometry geometry = *this;
    geometry.m_bClip = m_bClip && translucent;
    const auto [first, second] = ComputeTailBase(geometry, viewport);
    if (IsWedge()) return {first, second, m_end};
    // The bend is given for a window, whose y grows downwards.
    return BuildCurvedTail((first + second) / 2, m_target,
                           ToLeaderLength(style.m_pLineStroke->m_fWidth, *this, viewport),
                           m_bWindow ? style.m_fCurvature : -style.m_fCurvature);
}
