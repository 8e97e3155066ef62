/*
 * Keeps a tree of drawing elements (groups, markers, paths, texts and pictures) and paints,
 * exports, measures and cuts it. A LitVectorPlace carries the inherited style, the matrix and the
 * line scale downwards; groups derive a new one for their children, and the leaves use it to write
 * to an export writer, fill a mesh builder or report the areas they cover. Trim leaves the element
 * as it is and returns it, a reduced copy or null. Clip applies a group's own windows that way and
 * has to run before GetMesh, which keeps what it builds.
 */
#include "engine/vectorize/LitVectorElement.h"

#include "engine/annotations/labels/LitVectorText.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "engine/paper/widgets/LitWidgetTexture.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/vectorize/LitVectorMesh.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "Fennix/values/LitLogFont.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

// A colour that isn't given is black. The opacity scales the colour's own alpha and the result is
// cut, not rounded: 255 at 0.5 becomes 127.
CLitColor ResolveColor(const std::optional<CLitColor>& color, float opacity) {
    CLitColor resolved = color.value_or(CLitColor(0, 0, 0));
    resolved.m_nAlpha = std::uint8_t(std::clamp(opacity, 0.0f, 1.0f) * resolved.m_nAlpha);
    return resolved;
}

/// Nothing where nothing is painted.
std::optional<CLitColor> ResolvePaintColor(const CLitVectorStyle& style, LitPaintMode mode,
                                           const std::optional<CLitColor>& color, float opacity) {
    using enum LitPaintMode;
    // The style's overall opacity multiplies that of the fill or stroke, so 0.5 and 0.5 leave a
    // quarter.
    const auto resolve = [&](const std::optional<CLitColor>& used) {
        return ResolveColor(used, opacity * style.m_opacity);
    };
    if (mode == LIT_COLOR) return resolve(color);
    if (mode == LIT_CURRENT) return resolve(style.m_color);
    // The two line modes take the colours that CLitVectorMarker::GetChildPlace stored. Without
    // them the case falls through and nothing is painted.
    if (mode == LIT_LINE_FILL && style.m_lineFill) return resolve(style.m_lineFill);
    if (mode == LIT_LINE_STROKE && style.m_lineStroke) return resolve(style.m_lineStroke);
    return {};
}

// Empty without a dash style, and also when that style yields no lengths; Export then turns to its
// stipple pattern.
std::vector<float> ScaleDashes(const CLitVectorStyle& style, float scale) {
    std::vector<float> dashes = style.m_dash ? style.m_dash->GetDashes() : std::vector<float>();
    for (float& length : dashes)
        length *= scale;
    return dashes;
}

/// Drawn and skipped in turn; none if that leaves no gaps. Round ends are part of the dashes: they
/// may be all that is seen of one.
std::vector<float> GetDrawnDashes(const CLitVectorStyle& style, float scale, float width) {
    std::vector<float> dashes = ScaleDashes(style, scale);
    // An odd list is repeated so that dashes and gaps pair up: {1, 2, 3} becomes {1, 2, 3, 1, 2,
    // 3}. The copy is needed because a vector can't insert a range of its own elements.
    if (const std::vector<float> once = dashes; once.size() % 2)
        dashes.insert(dashes.end(), once.begin(), once.end());
    float gaps = 0;
    for (std::size_t i = 0; i < dashes.size(); i += 2) {
        const float reach =
            style.m_strokeRoundEnds.value_or(false) ? std::min(width, dashes[i + 1]) : 0;
        // The gap loses what the dash gains, so the period stays the same. With a dash of 4, a gap
        // of 3 and a width of 2 this gives 6 and 1; with a width of 5 it gives 7 and 0, and if no
        // other gap is left the line is solid.
        dashes[i] += reach;
        gaps += dashes[i + 1] -= reach;
    }
    return gaps > 0 ? dashes : std::vector<float>();
}

/// Fills in the defaults. The width of the stroke is the style's, unscaled.
LitVectoPaint ResolvePaint(const CLitVectorStyle& style, float alpha) {
    using enum LitPaintMode;
    LitVectoPaint paint;
    paint.m_fillRule = style.m_fillRule.value_or(LitFillRule::LIT_NON_ZERO);
    paint.m_fill = ResolvePaintColor(style, style.m_fillMode.value_or(LIT_COLOR), style.m_fillColor,
                                     style.m_fillOpacity.value_or(1) * alpha);
    if (const auto color =
            ResolvePaintColor(style, style.m_strokeMode.value_or(LIT_NONE), style.m_strokeColor,
                              style.m_strokeOpacity.value_or(1) * alpha))
        paint.m_stroke = {.m_color = *color, .m_fWidth = style.m_strokeWidth.value_or(1)};
    return paint;
}

// Shared by painting and by CLitVectorElementPath::Trim, so that a path cut into two elements
// keeps its order.
bool IsStrokeBelow(const CLitVectorStyle& style) { return style.m_strokeBelowFill.value_or(false); }

/// Calls what paints the fill and the stroke, the upper one last. `fill` is told whether the stroke
/// leaves its border free.
template <class Fill, class Stroke>
void PaintInOrder(const CLitVectorStyle& style, const LitVectoPaint& paint, Fill fill,
                  Stroke stroke) {
    // A width of 0 counts as no stroke. Each callback runs only when its paint is set, so the
    // callbacks may dereference m_fill or m_stroke without asking.
    const bool hasStroke = paint.m_stroke && paint.m_stroke->m_fWidth > 0;
    const bool isBelow = IsStrokeBelow(style);
    if (hasStroke && isBelow) stroke();
    if (paint.m_fill) fill(!hasStroke || isBelow);
    if (hasStroke && !isBelow) stroke();
}

/// As faint as the style makes fills, and where the place puts it.
QBrush ResolveGradient(const QBrush& own, const CLitVectorStyle& style, const sglMatrixf& matrix) {
    // `own` has to hold a gradient, since QBrush gives a null pointer for other kinds. The copy
    // keeps the element's brush as it was for the next place it is painted in.
    QGradient gradient = *own.gradient();
    QGradientStops stops = gradient.stops();
    for (QColor& color : stops | std::views::values)
        color.setAlphaF(color.alphaF() * style.m_opacity * style.m_fillOpacity.value_or(1));
    gradient.setStops(stops);
    QBrush placed(gradient);
    // QTransform applies the left factor first: the gradient's own transform, then the matrix of
    // the place.
    placed.setTransform(own.transform() * LitToPaintTransform(matrix));
    return placed;
}

// The place comes first and the projector, if there is one, works on the placed point.
sglVec3f ToOutput(const sglVec3f& point, const LitVectorExport& output,
                  const LitVectorPlace& place) {
    const sglVec3f placed = place.Transform(point);
    return output.m_pProjector ? output.m_pProjector->GetProjected(placed, true) : placed;
}

/// As two triangles.
void AddQuad(std::vector<sglVec3f>& corners, const std::array<sglVec3f, 4>& quad,
             const LitVectorPlace& place) {
    // The corners have to follow each other round the quad; both triangles share the diagonal from
    // 0 to 2.
    for (const int index : {0, 1, 2, 0, 2, 3})
        corners.push_back(place.Transform(quad[std::size_t(index)]));
}

// Takes the contours by value, so callers can pass their members and keep them unchanged.
template <class Function>
std::vector<LitContour> MapPoints(std::vector<LitContour> contours, Function function) {
    for (LitContour& contour : contours)
        std::ranges::transform(contour, contour.begin(), function);
    return contours;
}

} // namespace

// Starts from a copy of the element's own style, so m_style stays free of inherited values and the
// element can be used under several parents.
CLitVectorStyle CLitVectorElement::Inherit(const CLitVectorStyle& inherited) const {
    CLitVectorStyle style = m_style;
    style.InheritFrom(inherited);
    return style;
}

// Nothing is cut here: an element that is seen even in part stays whole.
LitRef<CLitVectorElement> CLitVectorElement::Trim(const CLitVectorWindow& window,
                                                  const CLitVectorStyle& inherited) {
    const bool isSeen =
        window.GetShare(GetBound(inherited)) != CLitVectorWindow::Share::LIT_NOTHING;
    return LitRef<CLitVectorElement>(isSeen ? this : nullptr);
}

// Stands in with the rectangle of the bound for elements that don't describe their shape more
// closely. The corners are placed one by one, so a rotation turns the rectangle instead of
// widening it.
void CLitVectorElement::CollectCovers(std::vector<LitVectorCover>& covers,
                                      const LitVectorPlace& place) const {
    const CLitBBox bound = GetBound(place.m_style);
    if (bound.isEmpty()) return;
    AddQuad(covers.emplace_back().m_corners,
            {bound.min, {bound.max.x, bound.min.y, 0}, bound.max, {bound.min.x, bound.max.y, 0}},
            place);
}

// Groups

CLitVectorGroup::CLitVectorGroup() = default;
CLitVectorGroup::~CLitVectorGroup() = default;

void CLitVectorGroup::AddChild(const LitRef<CLitVectorElement>& element) {
    if (element) m_children.push_back(element);
}

// A child's point goes through this group's matrix first, then through the outer one. The line
// scale follows the length of the image of the y axis: an outer scale of 2 and a y axis stretched
// by 3 make strokes 6 times as wide.
LitVectorPlace CLitVectorGroup::GetChildPlace(const LitVectorPlace& place) const {
    return {Inherit(place.m_style), place.m_matrix * m_matrix,
            place.m_fLineScale * m_matrix.column(1).length()};
}

// Other groups may share the children, so these are copied where something goes. Their own windows
// have to come before, since the copies have none.
void CLitVectorGroup::Clip() {
    for (const LitRef<CLitVectorElement>& child : m_children)
        child->Clip();
    // Each window cuts what the one before left, so the result lies inside all of them. Taking the
    // windows out of the member means that a second call doesn't cut again.
    for (const CLitVectorWindow& window : std::exchange(m_windows, {}))
        m_children = FindInside(window, m_style);
}

std::vector<LitRef<CLitVectorElement>>
CLitVectorGroup::FindInside(const CLitVectorWindow& window, const CLitVectorStyle& style) const {
    std::vector<LitRef<CLitVectorElement>> inside;
    for (const LitRef<CLitVectorElement>& child : m_children)
        if (const LitRef<CLitVectorElement> rest = child->Trim(window, style))
            inside.push_back(rest);
    return inside;
}

// The window is given in the parent's coordinates and is moved into those of the children, which
// compare it with their own bounds.
LitRef<CLitVectorElement> CLitVectorGroup::Trim(const CLitVectorWindow& window,
                                                const CLitVectorStyle& inherited) {
    const LitVectorPlace place = GetChildPlace({inherited});
    std::vector<LitRef<CLitVectorElement>> inside =
        FindInside(window.MovedInto(place.m_matrix), place.m_style);
    // The same references in the same order mean that no child was cut, so the group itself can go
    // on being shared instead of being copied.
    if (inside == m_children) return LitRef<CLitVectorElement>(this);
    if (inside.empty()) return nullptr;
    const auto rest = LitMake<CLitVectorGroup>();
    // The children were cut in their own coordinates and with their own styles, so the copy needs
    // the same matrix and style to put and paint them as before.
    rest->m_style = m_style;
    rest->m_matrix = m_matrix;
    rest->m_id = m_id;
    rest->m_children = std::move(inside);
    return rest;
}

void CLitVectorGroup::CollectCovers(std::vector<LitVectorCover>& covers,
                                    const LitVectorPlace& place) const {
    const LitVectorPlace inside = GetChildPlace(place);
    for (const LitRef<CLitVectorElement>& child : m_children)
        child->CollectCovers(covers, inside);
}

CLitBBox CLitVectorGroup::GetBound(const CLitVectorStyle& inherited) const {
    const LitVectorPlace inside = GetChildPlace({inherited});
    CLitBBox bound(true);
    for (const LitRef<CLitVectorElement>& child : m_children)
        bound.Merge(child->GetBound(inside.m_style));
    // Boxes are merged in the children's coordinates and transformed as one, so under a rotation
    // the result can be larger than the content.
    bound.Transform(inside.m_matrix);
    return bound;
}

void CLitVectorGroup::Export(const LitVectorExport& output, const LitVectorPlace& place) const {
    const LitVectorPlace inside = GetChildPlace(place);
    for (const LitRef<CLitVectorElement>& child : m_children)
        child->Export(output, inside);
}

void CLitVectorGroup::CollectDashArrays(std::vector<std::vector<float>>& arrays,
                                        const LitVectorPlace& place) const {
    const LitVectorPlace inside = GetChildPlace(place);
    for (const LitRef<CLitVectorElement>& child : m_children)
        child->CollectDashArrays(arrays, inside);
}

void CLitVectorGroup::AddToMesh(CLitVectorMeshBuilder& builder, const LitVectorPlace& place) const {
    const LitVectorPlace inside = GetChildPlace(place);
    for (const LitRef<CLitVectorElement>& child : m_children)
        child->AddToMesh(builder, inside);
}

// Built at the first request and then kept, one mesh for each value of `smooth`. Children have to
// be added and clipped before that, because neither AddChild nor Clip drops a mesh. The group owns
// what it returns.
const CLitVectorMesh& CLitVectorGroup::GetMesh(bool smooth) const {
    std::unique_ptr<CLitVectorMesh>& mesh = m_meshes[smooth];
    if (!mesh) {
        CLitVectorMeshBuilder builder(GetBound(), smooth);
        AddToMesh(builder, {});
        mesh = builder.Finish();
    }
    return *mesh;
}

// The alpha is applied while drawing; the mesh is built with the elements' own opacities, so one
// mesh serves for differing values.
void CLitVectorGroup::Draw(float pixelScale, float alpha, bool smooth) const {
    GetMesh(smooth).Draw(pixelScale, alpha);
}

// Markers

LitVectorPlace CLitVectorMarker::GetChildPlace(const LitVectorPlace& place) const {
    const CLitVectorStyle line = Inherit(place.m_style);
    const float scale = m_bGrowsWithLine ? line.m_strokeWidth.value_or(1) : 1;
    // What a marker doesn't state doesn't come from its line.
    CLitVectorStyle style;
    style.m_opacity = line.m_opacity;
    CLitVectorStyle opaque = line;
    // The line's opacity already goes on in style.m_opacity. Without setting it to 1 here it would
    // also be part of the line colours, and 0.5 would fade them to a quarter.
    opaque.m_opacity = 1;
    const LitVectoPaint paint = ResolvePaint(opaque, 1);
    style.m_lineFill = paint.m_fill;
    if (paint.m_stroke) style.m_lineStroke = paint.m_stroke->m_color;
    sglMatrixf matrix = place.m_matrix * m_matrix;
    // Only the x and y axes are scaled, not the translation, so the marker grows around its own
    // origin and stays at its place on the line.
    for (int axis = 0; axis < 2; ++axis)
        matrix.setColumn(axis, matrix.column(axis) * scale);
    return {style, matrix, place.m_fLineScale * m_matrix.column(1).length() * scale};
}

// Paths

CLitBBox CLitVectorElementPath::GetBound(const CLitVectorStyle&) const {
    CLitBBox bound(true);
    for (const Subpath& subpath : m_subpaths)
        for (const sglVec3f& point : subpath)
            bound.ExtendBy(point);
    return bound;
}

// A straight line has no inside.
LitVectoPaint CLitVectorElementPath::GetPaint(const CLitVectorStyle& style, float alpha) const {
    LitVectoPaint paint = ResolvePaint(style, alpha);
    // Also true when there are no subpaths at all. One subpath with three points is enough to keep
    // the fill.
    if (std::ranges::all_of(m_subpaths, [](const Subpath& path) { return path.size() < 3; }))
        paint.m_fill.reset();
    return paint;
}

void CLitVectorElementPath::Export(const LitVectorExport& output,
                                   const LitVectorPlace& place) const {
    const CLitVectorStyle style = Inherit(place.m_style);
    LitVectoPaint paint = GetPaint(style, output.m_fAlpha);
    // The width leaves ResolvePaint unscaled, so the line scale of the place has to be applied
    // here, before either way of writing uses it.
    if (paint.m_stroke) paint.m_stroke->m_fWidth *= output.m_fWidthFactor * place.m_fLineScale;
    std::vector<LitContour> contours = MapPoints(
        m_subpaths, [&](const sglVec3f& point) { return ToOutput(point, output, place); });
    if (paint.m_fill) {
        // The stroke of an open path, and one with dashes, is written by itself.
        const bool together = m_bClosed && !style.m_dash;
        // Kept aside, since the fill is written without a stroke in this case and the polylines
        // below need it again.
        const std::optional<CLitVectoLineStyle> stroke = paint.m_stroke;
        if (!together) paint.m_stroke.reset();
        if (contours.size() == 1)
            output.m_writer.WritePolygon(contours[0], paint);
        else
            output.m_writer.WriteContours(contours, paint);
        if (together) return;
        paint.m_stroke = stroke;
    }
    if (!paint.m_stroke) return;

    CLitVectoLineStyle& stroke = *paint.m_stroke;
    stroke.m_dashes = ScaleDashes(style, place.m_fLineScale);
    if (!stroke.m_dashes.empty())
        stroke.m_nDashKind = CLitVectoLineStyle::DASH_ARRAY;
    else if (style.m_dash)
        stroke.m_nDashKind = ClassifyStipplePattern(GetStipplePattern(style.m_dash->m_nPattern));
    for (LitContour& contour : contours) {
        if (contour.empty()) continue;
        // A polyline doesn't close itself, so the first point is repeated. This comes after the
        // fill, whose polygons are written without the extra point.
        if (m_bClosed) contour.push_back(contour.front());
        output.m_writer.WritePolyline(contour, &stroke);
    }
}

// Scales the dashes just as Export does, so the arrays collected here equal those that Export
// passes to the writer.
void CLitVectorElementPath::CollectDashArrays(std::vector<std::vector<float>>& arrays,
                                              const LitVectorPlace& place) const {
    std::vector<float> dashes = ScaleDashes(Inherit(place.m_style), place.m_fLineScale);
    if (!dashes.empty()) arrays.push_back(std::move(dashes));
}

void CLitVectorElementPath::AddToMesh(CLitVectorMeshBuilder& builder,
                                      const LitVectorPlace& place) const {
    const CLitVectorStyle style = Inherit(place.m_style);
    // An alpha of 1, because that of the whole drawing comes in only with CLitVectorGroup::Draw.
    const LitVectoPaint paint = GetPaint(style, 1);
    const std::vector<LitContour> contours =
        MapPoints(m_subpaths, [&](const sglVec3f& point) { return place.Transform(point); });
    const QBrush gradient =
        m_gradient ? ResolveGradient(*m_gradient, style, place.m_matrix) : QBrush();
    PaintInOrder(
        style, paint,
        [&](bool hasSeenBorder) {
            builder.AddTriangles(TessellateContours(contours, paint.m_fillRule), *paint.m_fill,
                                 m_gradient ? &gradient : nullptr);
            // Smooth edges are added only where the border shows; a stroke on top hides it. They
            // are closed even for an open path, because its fill is closed.
            if (hasSeenBorder && builder.IsSmooth())
                builder.AddEdges(contours, true, *paint.m_fill);
        },
        [&] {
            // The dashes are lengthened by this scaled width, so both have to be in the units of
            // the mesh before GetDrawnDashes compares them.
            const float width = paint.m_stroke->m_fWidth * place.m_fLineScale;
            builder.AddLines(contours, m_bClosed, paint.m_stroke->m_color, width,
                             GetDrawnDashes(style, place.m_fLineScale, width),
                             style.m_strokeRoundEnds.value_or(false));
        });
}

// What is cut has no stroke along the border, but its fill reaches that far: so these go apart.
LitRef<CLitVectorElement> CLitVectorElementPath::Trim(const CLitVectorWindow& window,
                                                      const CLitVectorStyle& inherited) {
    using enum CLitVectorWindow::Share;
    const CLitVectorWindow::Share share = window.GetShare(GetBound());
    if (share == LIT_ALL) return LitRef<CLitVectorElement>(this);
    if (share == LIT_NOTHING) return nullptr;

    // The resolved style only decides what to cut. The pieces get the element's own m_style, since
    // they will inherit from the same parents again when they are painted.
    const CLitVectorStyle style = Inherit(inherited);
    const auto fill = LitMake<CLitVectorElementPath>(), stroke = LitMake<CLitVectorElementPath>();
    fill->m_style = stroke->m_style = m_style;
    fill->m_gradient = m_gradient;
    fill->m_style.m_strokeMode = stroke->m_style.m_fillMode = LitPaintMode::LIT_NONE;
    fill->m_bClosed = true;
    // Round ends would reach over the border.
    stroke->m_style.m_strokeRoundEnds = false;
    for (const Subpath& subpath : m_subpaths) {
        // A mode that isn't set differs from LIT_NONE and so counts as filled, which agrees with
        // the default in ResolvePaint. Rests of fewer than three points have no area and are
        // dropped.
        if (style.m_fillMode != LitPaintMode::LIT_NONE)
            for (Subpath& rest : window.CutShape(subpath))
                if (rest.size() > 2) fill->m_subpaths.push_back(std::move(rest));
        if (style.m_strokeMode == LitPaintMode::LIT_NONE || subpath.empty()) continue;
        Subpath line = subpath;
        // Closed before it is cut, so that the last side is cut like the others. The pieces are
        // then open lines, which must not be closed along the window.
        if (m_bClosed) line.push_back(line.front());
        std::ranges::move(window.CutLine(line), std::back_inserter(stroke->m_subpaths));
    }
    if (stroke->m_subpaths.empty() && fill->m_subpaths.empty()) return nullptr;
    if (stroke->m_subpaths.empty()) return fill;
    if (fill->m_subpaths.empty()) return stroke;
    const auto both = LitMake<CLitVectorGroup>();
    // Children are painted in the order in which they were added, so the lower one goes first.
    both->AddChild(IsStrokeBelow(style) ? stroke : fill);
    both->AddChild(IsStrokeBelow(style) ? fill : stroke);
    return both;
}

void CLitVectorElementPath::CollectCovers(std::vector<LitVectorCover>& covers,
                                          const LitVectorPlace& place) const {
    const LitVectoPaint paint = GetPaint(Inherit(place.m_style), 1);
    std::vector<sglVec3f> corners = TessellateContours(m_subpaths, paint.m_fillRule);
    for (sglVec3f& corner : corners)
        corner = place.Transform(corner);
    // A cover without a colour is either not filled or filled with a gradient, which has no single
    // colour.
    covers.push_back({std::move(corners), m_gradient ? std::nullopt : paint.m_fill});
    if (!paint.m_stroke) return;
    // The reference holds only as long as nothing else is appended to `covers`.
    LitVectorCover& stroke = covers.emplace_back();
    stroke.m_color = paint.m_stroke->m_color;
    for (Subpath line : m_subpaths) {
        if (m_bClosed && !line.empty()) line.push_back(line.front());
        for (std::size_t i = 1; i < line.size(); ++i) {
            // One rectangle for each side, without joins or dashes. From (0, 0) to (10, 0) with a
            // width of 2 it spans y from -1 to 1. The width is the unscaled one, because AddQuad
            // puts the finished corners through the matrix.
            const sglVec3f &start = line[i - 1], &end = line[i], way = end - start;
            const sglVec3f across =
                sglVec3f{-way.y, way.x, 0}.normalized() * (paint.m_stroke->m_fWidth / 2);
            AddQuad(stroke.m_corners, {start - across, end - across, end + across, start + across},
                    place);
        }
    }
}

// Texts

CLitVectorElementText::CLitVectorElementText() : m_glyphs(LitMake<CLitVectorText>(nullptr)) {}

CLitVectorElementText::~CLitVectorElementText() = default;

void CLitVectorElementText::SetGlyphs(const std::shared_ptr<const LitGlyphLine>& glyphs) {
    m_glyphs->SetGlyphs(glyphs);
}

// Turns a font size into the height of a line by dividing by the em of a line of height 1: if that
// em were 0.8, a size of 12 would give 15.
float CLitVectorElementText::GetLineHeight() const {
    return m_style.GetFontSize() / CLitVectorText::GetEmSize(1);
}

CLitBBox CLitVectorElementText::GetBound(const CLitVectorStyle&) const {
    CLitBBox bound = m_glyphs->GetScaledBound(GetLineHeight());
    sglMatrixf flipped = sglMatrixf::translation(m_start);
    // The y axis of the glyphs runs against that of the drawing, so (x, y) goes to m_start + (x,
    // -y). AddToMesh turns the points over in the same way.
    flipped.setColumn(1, {0, -1, 0});
    bound.Transform(flipped);
    return bound;
}

void CLitVectorElementText::Export(const LitVectorExport& output,
                                   const LitVectorPlace& place) const {
    const CLitVectorStyle style = Inherit(place.m_style);
    const LitVectoPaint paint = ResolvePaint(style, output.m_fAlpha);
    if (!output.m_bWithText || (!paint.m_fill && !paint.m_stroke)) return;
    // Measured as the distance between the images of two points one unit apart on the x axis,
    // which takes in the matrix and the projector together.
    const float scale =
        ToOutput({1, 0, 0}, output, place).distance(ToOutput({0, 0, 0}, output, place));
    output.m_writer.WriteText({.m_position = ToOutput(m_start, output, place),
                               .m_text = m_text,
                               .m_color = paint.m_fill ? *paint.m_fill : paint.m_stroke->m_color,
                               .m_fFontSize = m_style.GetFontSize() * scale,
                               .m_family = m_style.m_fontFamily.value_or(QString()),
                               .m_bBold = m_style.m_bBold,
                               .m_bItalic = m_style.m_bItalic,
                               .m_fTargetWidth = m_glyphs->GetAdvance(GetLineHeight()) * scale,
                               .m_bRightToLeft = m_style.m_rightToLeft.value_or(false)});
}

void CLitVectorElementText::AddToMesh(CLitVectorMeshBuilder& builder,
                                      const LitVectorPlace& place) const {
    const CLitVectorStyle style = Inherit(place.m_style);
    const LitVectoPaint paint = ResolvePaint(style, 1);
    const auto placeGlyph = [&](const VectorGlyph& glyph, const std::vector<sglVec2f>& points,
                                std::vector<sglVec3f>& placed) {
        for (const sglVec2f& point : points) {
            // Glyph positions and shapes are in units of the font size, so they are added first
            // and then scaled together.
            const sglVec2f inLine = glyph.m_position + point;
            placed.push_back(place.Transform(m_start + sglVec3f{inLine.x, -inLine.y, 0} *
                                                           m_style.GetFontSize()));
        }
    };
    PaintInOrder(
        style, paint,
        [&](bool hasSeenBorder) {
            // Where the border shows in a smooth mesh, the text goes in as glyphs with a matrix.
            // Under a stroke, or in a mesh that isn't smooth, plain triangles do.
            if (hasSeenBorder && builder.IsSmooth())
                return builder.AddSmoothText({m_glyphs,
                                              place.m_matrix * sglMatrixf::translation(m_start),
                                              GetLineHeight(), *paint.m_fill});
            std::vector<sglVec3f> triangles;
            for (const VectorGlyph& glyph : m_glyphs->GetGlyphs().m_glyphs)
                placeGlyph(glyph, glyph.m_shape->m_triangles, triangles);
            builder.AddTriangles(triangles, *paint.m_fill);
        },
        [&] {
            std::vector<LitContour> outlines;
            for (const VectorGlyph& glyph : m_glyphs->GetGlyphs().m_glyphs)
                for (const std::vector<sglVec2f>& outline : glyph.m_shape->m_outlines)
                    placeGlyph(glyph, outline, outlines.emplace_back());
            // The outlines are closed lines and are drawn without dashes or round ends, whatever
            // the style says.
            builder.AddLines(outlines, true, paint.m_stroke->m_color,
                             paint.m_stroke->m_fWidth * place.m_fLineScale, {}, false);
        });
}

// Pictures

CLitVectorElementPicture::CLitVectorElementPicture(const LitRef<CLitImage>& image)
    : m_image(image) {
    const auto texture = std::make_shared<LitWidgetTexture>();
    texture->SetImage(image.get());
    m_texture = texture;
    const auto width = float(image->GetWidth()), height = float(image->GetHeight());
    // Starts as one part, the whole picture in its own pixels. Trim replaces it with smaller
    // polygons in the same coordinates, and the matrix of the place does the scaling. The image
    // must not be null, since its size is read here.
    m_parts = {{{0, 0, 0}, {width, 0, 0}, {width, height, 0}, {0, height, 0}}};
}

CLitVectorElementPicture::~CLitVectorElementPicture() = default;

CLitBBox CLitVectorElementPicture::GetBound(const CLitVectorStyle&) const {
    CLitBBox bound(true);
    for (const std::vector<sglVec3f>& part : m_parts)
        for (const sglVec3f& point : part)
            bound.ExtendBy(point);
    return bound;
}

void CLitVectorElementPicture::Export(const LitVectorExport& output,
                                      const LitVectorPlace& place) const {
    const auto width = float(m_image->GetWidth()), height = float(m_image->GetHeight());
    // The corners go through ToOutput one by one, so a projector can turn the rectangle into
    // another quadrilateral.
    const auto at = [&](float x, float y) { return ToOutput({x, y, 0}, output, place); };
    output.m_writer.WriteImage(m_image.get(),
                               {at(0, height), at(width, height), at(width, 0), at(0, 0)});
}

// Of the style, only the opacity matters to a picture.
void CLitVectorElementPicture::AddToMesh(CLitVectorMeshBuilder& builder,
                                         const LitVectorPlace& place) const {
    builder.AddPicture(
        {m_image.get(), m_texture, place.m_matrix, m_parts, Inherit(place.m_style).m_opacity});
}

LitRef<CLitVectorElement> CLitVectorElementPicture::Trim(const CLitVectorWindow& window,
                                                         const CLitVectorStyle&) {
    if (window.GetShare(GetBound()) == CLitVectorWindow::Share::LIT_ALL)
        return LitRef<CLitVectorElement>(this);
    // The copy goes on using the same image and texture; only the parts differ. They are cut from
    // the parts that are left, so several windows in turn narrow the picture further.
    const auto rest = LitMake<CLitVectorElementPicture>(*this);
    rest->m_parts.clear();
    for (const std::vector<sglVec3f>& part : m_parts)
        for (std::vector<sglVec3f>& seen : window.CutShape(part))
            if (seen.size() > 2) rest->m_parts.push_back(std::move(seen));
    // A window that shows nothing of the picture ends here too, as no part is left then.
    return rest->m_parts.empty() ? nullptr : rest;
}
