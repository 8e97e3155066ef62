/*
 * Turns a polyline's points into the strips that are drawn, measured and vectorized, and answers
 * questions about its ends and segments. BuildStrips is the common source: it splits the points by
 * the strip counts, flattens them when the line is filled, then smooths them, and the bound,
 * vectorizing and drawing start from its result. The end frames and FindSplit use the raw points
 * instead. A change of points or location must set SGL_DIRTY_BOUND, since the bound is kept
 * between calls.
 */
#include "engine/annotations/lines/LitDrawPolyline.h"

#include "engine/annotations/lines/LitStrokeProperties.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/factories/LitDrawComponentFactory.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActor.h"

#include <algorithm>
#include <iterator>
#include <limits>

namespace {

// The table is built at the first call and then shared by all polylines, so its entries take the
// line as a parameter and must not capture one.
const LitPropertyTable<CLitDrawPolyline>& GetPolylineProperties() {
    static const auto properties = [] {
        using Number = CLitPropNumerical<std::uint32_t>;
        const auto self = [](CLitDrawPolyline& line) { return &line; };
        LitPropertyTable<CLitDrawPolyline> table;
        // computeBound places the box with m_location, so a new location outdates it.
        table.AddMaker(u"Draw.Location", &CLitDrawPolyline::MakeLocationModifier)
            .Then([](CLitDrawPolyline& line) { line.setDirty(SGL_DIRTY_BOUND); });
        table.AddMaker(u"Draw.Billboard", &CLitDrawPolyline::MakeBillboardModifier);
        table.AddField(MakePropertyPrototype<CLitPropUChar>(u"Actor.Alpha", {LIT_LABEL_OPACITY}),
                       self, &LitPolylineData::m_nOpacity);
        // The stroke is reached through the style, which several lines may share, so an edit of
        // width or colour shows on all of them.
        LitStrokeBinder<CLitDrawPolyline>{
            [](CLitDrawPolyline& line) { return line.m_pLineStyle.get(); },
            &CLitDrawLineStyle::m_pLineStroke}
            .AddTo(table, {.m_nGroup = 3,
                           .m_width = {u"ActorCurve.Line.Width"},
                           .m_color = {u"ActorCurve.Line.Color"}});
        table.AddField(MakePropertyPrototype<Number>(u"DrawPolyline.Pattern", {}), self,
                       &LitPolylineData::m_nGLPattern);
        table.AddField(MakePropertyPrototype<Number>(u"DrawPolyline.PatternRatio", {}), self,
                       &LitPolylineData::m_nGLPatternFactor);
        return table;
    }();
    return properties;
}

/// Projects the first strip whose first three of more than three points span a plane, and all
/// strips after it, onto that plane.
void FlattenStrips(CLitDrawPolyline::Strips& strips) {
    // A null normal means that no plane is found yet. Strips before the first usable one then lose
    // a null vector below and stay as they are. If the first three points are in line, FindNormal
    // gives null and the next strip is tried.
    sglVec3f normal, origin;
    for (std::vector<sglVec3f>& strip : strips) {
        if (normal == sglVec3f() && strip.size() > 3) {
            normal = CLitDrawPolyline::FindNormal(std::span(strip).first(3));
            origin = (strip[0] + strip[1] + strip[2]) / 3;
        }
        // Takes away the signed distance to the plane: with normal (0,0,1) and origin (0,0,2), the
        // point (5,1,3) is 1 above and becomes (5,1,2).
        for (sglVec3f& point : strip)
            point -= normal * (point - origin).dot(normal);
    }
}

/// Samples the uniform Catmull-Rom spline through the points.
std::vector<sglVec3f> SmoothStrip(const std::vector<sglVec3f>& points, bool closed) {
    constexpr int SAMPLES = 10;
    // Signed, because the tangent at the first point asks for index -1.
    const auto count = std::ssize(points);
    if (count < 2) return points;
    // Neighbours beyond the ends wrap around on a closed strip and repeat the end point on an open
    // one. With 4 points, index -1 is point 3 when closed and point 0 when open.
    const auto at = [&](std::ptrdiff_t i) {
        return points[std::size_t(closed ? (i + count) % count : std::clamp(i, {}, count - 1))];
    };
    std::vector<sglVec3f> curve;
    for (std::ptrdiff_t k = 0; k < (closed ? count : count - 1); ++k) {
        const sglVec3f leaving = (at(k + 1) - at(k - 1)) / 2, arriving = (at(k + 2) - at(k)) / 2;
        // Stops short of s = 1, which is the first sample of the next segment. Three points give
        // 30 samples when closed, and 20 plus the last point when open.
        for (int sample = 0; sample < SAMPLES; ++sample) {
            const float s = float(sample) / SAMPLES, s2 = s * s, s3 = s2 * s;
            // Cubic Hermite weights. Halfway, at s = 0.5, the two points count 0.5 each and the
            // tangents 0.125 and -0.125.
            curve.push_back(at(k) * (2 * s3 - 3 * s2 + 1) + leaving * (s3 - 2 * s2 + s) +
                            at(k + 1) * (3 * s2 - 2 * s3) + arriving * (s3 - s2));
        }
    }
    if (!closed) curve.push_back(points.back());
    return curve;
}

const LitComponentRegistrar
    s_polylineRegistrar("CLitDrawPolyline", [](CLitActor& actor) -> LitRef<CLitDrawComponent> {
        return LitMake<CLitDrawPolyline>(nullptr, &actor);
    });

} // namespace

CLitDrawPolyline* GetPolylineDrawable(const CLitActor& actor) {
    const LitDrawableList& drawables = actor.GetDrawables();
    return drawables.empty() ? nullptr : dynamic_cast<CLitDrawPolyline*>(drawables.front().get());
}

CLitDrawPolyline::CLitDrawPolyline(const LitRef<CLitDrawLineStyle>& style, CLitActor* owner)
    : m_pLineStyle(style ? style : LitMake<CLitDrawLineStyle>()), m_pOwner(owner) {
    // Only the style made here gets the thin width; one that was passed in belongs to others too.
    if (!style) m_pLineStyle->m_pLineStroke->m_fWidth = 0.5f;
    setStatelets(
        0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(), OnTopStatelet()});
}

std::size_t CLitDrawPolyline::GetMemoryUsage() const {
    return CLitDrawComponent::GetMemoryUsage() + m_vPoints.capacity() * sizeof(sglVec3f) +
           m_vStripCounts.capacity() * sizeof(std::int32_t);
}

// Goes through CopyFrom because a plain member copy would share the line style.
CLitDrawPolyline* CLitDrawPolyline::Clone() const {
    auto* const copy = new CLitDrawPolyline;
    copy->CopyFrom(*this);
    return copy;
}

// From a source of another type only the base class part is taken over.
void CLitDrawPolyline::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDrawPolyline*>(&source)) {
        LitPolylineData::operator=(*other);
        m_pLineStyle = LitClone(*other->m_pLineStyle);
        m_pOwner = nullptr;
        setStatelets(0, GetStatelets(*other));
        setDirty(SGL_DIRTY_BOUND);
    }
    CLitDrawComponent::CopyFrom(source);
}

void CLitDrawPolyline::GetModifiers(CLitModifierList& list, bool all) {
    GetPolylineProperties().Append(*this, list, all);
}

// Equal points leave the bound valid. The strip counts are not touched, so they must be made to
// match when the number of points changes.
void CLitDrawPolyline::SetPoints(std::vector<sglVec3f> points) {
    if (points == m_vPoints) return;
    m_vPoints = std::move(points);
    setDirty(SGL_DIRTY_BOUND);
}

void CLitDrawPolyline::AddPointVec(const sglVec3f& point) {
    m_vPoints.push_back(point);
    setDirty(SGL_DIRTY_BOUND);
}

// Counts run from the first point on, so points added earlier need counts of their own before this
// call. The span must not look into m_vPoints, whose storage may move while it grows.
void CLitDrawPolyline::AddStrip(std::span<const sglVec3f> points) {
    for (const sglVec3f& point : points)
        AddPointVec(point);
    AddStripCount(std::int32_t(points.size()));
}

// The spans look into m_vPoints and are valid until the points change.
std::vector<std::span<const sglVec3f>> CLitDrawPolyline::SplitStrips() const {
    std::span<const sglVec3f> rest = m_vPoints;
    if (m_vStripCounts.size() < 2) return {rest};
    std::vector<std::span<const sglVec3f>> strips;
    for (const std::int32_t count : m_vStripCounts) {
        // Yields one strip per count, even if it is empty: 5 points with counts 3 and 4 give
        // strips of 3 and 2, and a negative count gives an empty one.
        strips.push_back(rest.first(std::min(std::size_t(std::max(count, 0)), rest.size())));
        rest = rest.subspan(strips.back().size());
    }
    return strips;
}

sglVec3f CLitDrawPolyline::FindNormal(std::span<const sglVec3f> strip) {
    // Rounding puts the corners of a slanting edge beside it, on any side.
    constexpr float ROUNDING = 1e-5f;
    for (std::size_t i = 2; i < strip.size(); ++i) {
        const sglVec3f first = strip[i - 1] - strip[0], second = strip[i] - strip[0];
        const sglVec3f normal = first.cross(second);
        const float reach = std::max({strip[0].length(), strip[i - 1].length(), strip[i].length()});
        // The cross product divided by the longer side is the height of the triangle. It must
        // exceed the rounding error, which grows with the distance from the origin: 0.01 for
        // points 1000 away. Coinciding points compare 0 with 0 and are passed over.
        if (normal.length() > ROUNDING * reach * std::max(first.length(), second.length()))
            return normal.normalized();
    }
    return {};
}

CLitDrawPolyline::Strips CLitDrawPolyline::BuildStrips() const {
    Strips strips;
    for (const std::span<const sglVec3f> strip : SplitStrips())
        strips.emplace_back(strip.begin(), strip.end());
    // Flattening comes first: the spline only mixes its points with weights that sum to 1, so a
    // curve through flat points stays flat.
    if (m_bFill) FlattenStrips(strips);
    if (m_bSmooth)
        for (std::vector<sglVec3f>& strip : strips)
            strip = SmoothStrip(strip, IsClosed());
    return strips;
}

// Measures the built strips, because a smoothed curve can swing out beyond its points.
void CLitDrawPolyline::computeBound() {
    CLitBBox bound;
    for (const std::vector<sglVec3f>& strip : BuildStrips())
        for (const sglVec3f& point : strip)
            bound.ExtendBy(point);
    // An empty box has no corners to move and stays empty.
    if (m_bEnabled && !bound.isEmpty()) bound.Transform(m_location.GetFrame().GetMatrix());
    m_bound = bound;
    clearBoundDirty();
}

void CLitDrawPolyline::VectorizeStrips(Segments& segments, const CLitFrame& frame, const CLitDC* dc,
                                       std::int32_t firstKey) const {
    if (m_nOpacity == 0) return;
    const LitVectorView view(frame, dc);
    Strips strips = BuildStrips();
    if (m_bBillboard) {
        // Around the reference point, in the plane of the screen and in pixels.
        const sglVec3f pivot =
            m_location.GetFrame().PointToLocal(m_referencePoint.value_or(sglVec3f()));
        // Offsets from the pivot are laid out along the eye's axes. With a pixel length of 0.2 and
        // m_fScale 1, a point 10 to the right of the pivot ends up 2 units from it.
        const CLitFrame screen(pivot, view.GetEye().GetXAxis(), view.GetEye().GetYAxis());
        const float scale = view.GetPixelLength(pivot) * m_fScale;
        for (std::vector<sglVec3f>& strip : strips)
            for (sglVec3f& point : strip)
                point = screen.PointToGlobal((point - pivot) * scale);
    }
    for (const std::vector<sglVec3f>& strip : strips)
        view.AppendStrip(segments[firstKey++], strip, IsClosed());
}

// The direction points out of the line, from the second point to the first. It follows the raw
// points even when the line is smoothed.
CLitFrame CLitDrawPolyline::GetStartFrame() const {
    assert(m_vPoints.size() >= 2);
    return LitLineEnd::MakeFrame(m_vPoints[0], m_vPoints[0] - m_vPoints[1]);
}

CLitFrame CLitDrawPolyline::GetEndFrame() const {
    assert(m_vPoints.size() >= 2);
    return LitLineEnd::MakeFrame(m_vPoints.back(), m_vPoints.back() - m_vPoints.end()[-2]);
}

std::vector<LitMotifs::Placed> CLitDrawPolyline::PlaceMotifs(bool back, const Strips& strips,
                                                             const LitMotifs::View& view) const {
    std::vector<LitMotifs::Placed> placed;
    for (std::vector<sglVec3f> strip : strips) {
        // Built strips don't repeat their first point, so without this the closing side would get
        // no motifs. A square goes from 4 points to 5. The loop copies each strip to allow it.
        if (IsClosed() && !strip.empty()) strip.push_back(strip.front());
        std::ranges::copy((back ? m_backMotifs : m_motifs).Place(strip, view),
                          std::back_inserter(placed));
    }
    return placed;
}

// The caller sets the shape for each motif before drawing it.
LitLineEnd CLitDrawPolyline::GetMotifLook(bool back, float opacity) const {
    LitLineEnd look(LIT_END_NONE, *m_pLineStyle, opacity);
    look.m_fSize = (back ? m_backMotifs : m_motifs).m_fSize;
    look.m_bFaceViewer = false;
    if (back) {
        look.m_fillColor = m_pLineStyle->m_pBackLineStroke->m_color;
        look.m_bBorder = false;
    }
    return look;
}

float CLitDrawPolyline::FindNearest(const CLitAxis& ray, const sglVec3f& start,
                                    const sglVec3f& end) {
    const sglVec3f way = end - start;
    sglVec3f nearest;
    // A negative distance is taken as having no nearest point, and the start stands in.
    if (CLitAxis(start, way).Distance(ray, &nearest) < 0) return 0;
    // Projects onto the segment: on one from 0 to 10 along x, a point at x = 4 gives 0.4 and one
    // at x = -5 gives 0. The ends must differ, or this divides by zero.
    return std::clamp((nearest - start).dot(way) / way.dot(way), 0.0f, 1.0f);
}

std::optional<CLitDrawPolyline::Split> CLitDrawPolyline::FindSplit(const CLitAxis& ray) const {
    std::optional<Split> split;
    double least = std::numeric_limits<double>::max();
    // Written as i + 1 < size because size - 1 would wrap around without points.
    for (std::size_t i = 0; i + 1 < m_vPoints.size(); ++i) {
        const sglVec3f start = m_vPoints[i], way = m_vPoints[i + 1] - start;
        if (way == sglVec3f()) continue;
        const float along = FindNearest(ray, start, m_vPoints[i + 1]);
        const double distance = ray.SquaredDistanceTo(start + way * along);
        // Keeps the earlier segment on a tie, and also turns down a distance that is not a number.
        if (!(distance < least)) continue;
        // With 4 points, a hit near the start of segment 0 gives true, as point 0 is an end of the
        // line and point 1 must slide. Near the end of segment 2 it gives false, so point 2
        // slides. In segment 1 the nearer end decides.
        least = distance;
        // The nearer end slides, unless it is an end of the whole line.
        split = {i, along < 0.5f ? i == 0 : i + 2 < m_vPoints.size()};
    }
    return split;
}
