/*
 * Turns lines, filled shapes and texts into SVG elements under the current group. Points go
 * through the writer's transform as they are formatted, and the Build functions assemble path data
 * and style values for the drawing methods. Lines may come without a style, in which case the
 * attribute is left out and the stroke of the enclosing groups applies. Shapes with neither fill
 * nor stroke write nothing.
 */
#include "engine/vectorize/LitVectoEllipseArc.h"
#include "engine/vectorize/LitVectorFontServer.h"
#include "engine/vectorize/write/LitSvgFormat.h"
#include "engine/vectorize/write/LitVectoWriterSVG.h"
#include "Fennix/values/LitLogFont.h"

#include <QStringList>
#include <QtMath>

#include <cassert>

// Styles, lines, filled shapes and texts.

namespace {

/// A fill that is this faint is left out.
constexpr int FAINTEST_FILL = 10;

/// Empty for a solid line and for a kind that there isn't.
std::vector<float> GetDashKindLengths(int kind) {
    // Dash and gap alternate: the third kind is a dash of 12, a gap of 8, a dash of 4 and a gap of
    // 8. Kinds count from 1.
    static const std::vector<float> kinds[] = {{8, 8},  {12, 4}, {12, 8, 4, 8},
                                               {24, 8}, {2, 2},  {28, 4}};
    return kind >= 1 && kind <= int(std::size(kinds)) ? kinds[kind - 1] : std::vector<float>();
}

} // namespace

// The override replaces the colour but not the opacity, which still comes from the style. The
// width is written as it stands, without ScaleLength.
QString CLitVectoWriterSVG::BuildStrokeStyle(const CLitVectoLineStyle& style) const {
    QString text = "stroke:" + svg::Color(GetOverrideColor().value_or(style.m_color)) +
                   ";stroke-width:" + svg::Number(style.m_fWidth, 3);
    if (style.m_color.m_nAlpha != 255)
        text += ";stroke-opacity:" + svg::Number(style.m_color.m_nAlpha / 255.0, 2);

    const bool ownDashes = style.m_nDashKind == CLitVectoLineStyle::DASH_ARRAY;
    QStringList dashes;
    // Lengths of the built-in kinds follow the writer's scale, a style's own lengths don't; the
    // dash size multiplies both. With scale 0.5 and dash size 2, the kind {12, 4} stays 12 and 4,
    // while own dashes {3, 1} become 6 and 2.
    for (const float length : ownDashes ? style.m_dashes : GetDashKindLengths(style.m_nDashKind))
        dashes << svg::Number((ownDashes ? length : ScaleLength(length)) * m_fDashSize, 1);
    if (!dashes.isEmpty()) text += ";stroke-dasharray:" + dashes.join(u' ');
    return text;
}

// Takes the paint by value because the override changes it.
QString CLitVectoWriterSVG::BuildFillStrokeStyle(LitVectoPaint paint) const {
    if (const std::optional<CLitColor>& color = GetOverrideColor()) {
        // Has to come while m_stroke still tells whether there is a border: white inside keeps an
        // override-coloured border visible. The new colour replaces the alpha too, so the test for
        // faint fills below judges the replacement.
        if (paint.m_fill) paint.m_fill = paint.m_stroke ? CLitColor(255, 255, 255) : *color;
        if (paint.m_stroke) paint.m_stroke->m_color = *color;
    }
    QStringList parts;
    if (paint.m_stroke) parts << BuildStrokeStyle(*paint.m_stroke);
    // An alpha of 10 writes no fill, 11 writes one with an opacity of 0.043. Without a fill here,
    // the shape inherits the root's "none".
    if (paint.m_fill && paint.m_fill->m_nAlpha > FAINTEST_FILL) {
        parts << "fill:" + svg::Color(*paint.m_fill);
        if (paint.m_fill->m_nAlpha != 255)
            parts << "fill-opacity:" + svg::Number(paint.m_fill->m_nAlpha / 255.0, 3);
        // The document states the other rule.
        if (paint.m_fillRule == LitFillRule::LIT_NON_ZERO) parts << "fill-rule:nonzero";
    }
    return parts.join(u';');
}

QString CLitVectoWriterSVG::FormatPoint(const sglVec3f& point) const {
    const sglVec3f place = TransformPoint(point);
    return svg::Number(place.x, 2) + u',' + svg::Number(place.y, 2);
}

// The first point moves, the later ones draw lines. The path stays open, and callers that need a
// closed one append the "z".
QString CLitVectoWriterSVG::BuildPolylineData(std::span<const sglVec3f> points) const {
    QString data;
    for (const sglVec3f& point : points)
        data += QChar(data.isEmpty() ? u'M' : u'L') + FormatPoint(point);
    return data;
}

platform::XmlElement CLitVectoWriterSVG::AddStroked(const char* name,
                                                    const CLitVectoLineStyle* style) const {
    const platform::XmlElement element = m_group.appendElement(name);
    // An absent attribute is what lets the element inherit; an invented default would hide the
    // group's stroke.
    if (style) element.setAttribute("style", BuildStrokeStyle(*style));
    return element;
}

void CLitVectoWriterSVG::WritePolyline(std::span<const sglVec3f> points,
                                       const CLitVectoLineStyle* style) {
    if (points.size() >= 2) AddStroked("path", style).setAttribute("d", BuildPolylineData(points));
}

void CLitVectoWriterSVG::WritePolylines(const std::vector<Curve>& polylines,
                                        const CLitVectoLineStyle* style) {
    if (polylines.empty()) return;
    // The style is stated once on a group around the paths. Without one, the paths go straight
    // into the current group.
    const platform::XmlElement parent = style ? AddStroked("g", style) : m_group;
    for (const Curve& polyline : polylines) {
        if (polyline.size() < 2) continue;
        QString data;
        for (const sglVec2f& point : polyline)
            data += QChar(data.isEmpty() ? u'M' : u'L') + FormatPoint({point.x, point.y, 0}) + u' ';
        svg::Add(parent, "path", {{"d", data}});
    }
}

void CLitVectoWriterSVG::WriteCurves(const std::vector<Curve>& curves,
                                     const CLitVectoLineStyle* style) {
    if (curves.empty()) return;
    const platform::XmlElement parent = style ? AddStroked("g", style) : m_group;
    for (const Curve& curve : curves) {
        // A curve needs at least its start point, as the count below subtracts one from an
        // unsigned size.
        assert(!curve.empty());
        // Drops points that don't complete a segment: of 9 points, 8 / 3 * 3 + 1 = 7 are used, a
        // start and two segments.
        const std::size_t count = (curve.size() - 1) / 3 * 3 + 1;
        QString data = QStringLiteral("M");
        for (std::size_t i = 0; i < count; ++i) {
            // Points 1, 4, 7 and so on open a segment with the first of its two control points.
            if (i % 3 == 1) data += u'C';
            data += FormatPoint({curve[i].x, curve[i].y, 0}) + u' ';
        }
        svg::Add(parent, "path", {{"d", data}});
    }
}

void CLitVectoWriterSVG::WriteEllipseArc(const CLitVectoEllipseArc& arc,
                                         const CLitVectoLineStyle* style) {
    const auto number = [](double value) { return svg::Number(value, 3); };
    const float radiusX = ScaleLength(arc.m_fRadiusX), radiusY = ScaleLength(arc.m_fRadiusY);
    const QString rotation = number(qRadiansToDegrees(double(arc.m_fRotation)));
    // A full ellipse needs its own element, because an SVG arc that ends where it starts isn't
    // drawn. The ellipse is centred on the origin, so the rotation turns it about its own centre
    // before the translation moves it into place.
    if (arc.m_bFullEllipse) {
        const sglVec3f center = TransformPoint(arc.m_center);
        const platform::XmlElement ellipse = AddStroked("ellipse", style);
        ellipse.setAttribute("rx", svg::Number(radiusX, 2));
        ellipse.setAttribute("ry", svg::Number(radiusY, 2));
        ellipse.setAttribute("transform", QStringLiteral("translate(%1 %2) rotate(%3)")
                                              .arg(number(center.x), number(center.y), rotation));
        return;
    }
    const sglVec3f start = TransformPoint(arc.m_start);
    // The small "a" takes the end relative to the start, so the difference is transformed as a
    // vector, without the origin or offset of a point. From (10,20) to (30,20) this is 20 0 when
    // nothing is scaled. The fixed 1 in the path is the sweep flag: clockwise on a page whose y
    // points down.
    const sglVec3f way = TransformVector(arc.m_end - arc.m_start);
    AddStroked("path", style)
        .setAttribute("d", QStringLiteral("M%1 %2 a%3 %4 %5 %6 1 %7 %8")
                               .arg(number(start.x), number(start.y), number(radiusX),
                                    number(radiusY), rotation, QString::number(arc.m_bLargeArc),
                                    number(way.x), number(way.y)));
}

void CLitVectoWriterSVG::WritePolygon(std::span<const sglVec3f> points,
                                      const LitVectoPaint& paint) {
    if ((!paint.m_fill && !paint.m_stroke) || points.size() < 2) return;
    svg::Add(m_group, "path",
             {{"style", BuildFillStrokeStyle(paint)}, {"d", BuildPolylineData(points) + u'z'}});
}

void CLitVectoWriterSVG::WriteContours(const std::vector<Contour>& contours,
                                       const LitVectoPaint& paint) {
    if (!paint.m_fill && !paint.m_stroke) return;
    QString data;
    // All contours share one path, since the fill rule works within a path: a square inside
    // another becomes a hole. As separate paths both would be filled. Contours of fewer than two
    // points are passed over.
    for (const Contour& contour : contours)
        if (contour.size() >= 2) data += BuildPolylineData(contour) + u'z';
    QString style = BuildFillStrokeStyle(paint);
    if (paint.m_fillRule == LitFillRule::LIT_ODD) style += ";fill-rule:evenodd";
    svg::Add(m_group, "path", {{"style", style}, {"d", data}});
}

void CLitVectoWriterSVG::WriteText(const LitVectoText& text) {
    const CLitLogFont font(LitLogFont{
        .weight = text.m_bBold ? 700 : 400, .italic = text.m_bItalic, .faceName = text.m_family});
    const QString characters = svg::Printable(text.m_text);
    // Measures the characters that are really written, at a size of one, so the division gives the
    // size that fills the wanted width: 30 wide at 6 ems makes 5. Text without a width, such as an
    // empty one, falls back to the given size.
    const float ems = CLitVectorFontServer::MeasureText(characters, font);
    const float size = ems > 0 ? text.m_fTargetWidth / ems : text.m_fFontSize;
    const sglVec3f position = TransformPoint(text.m_position);
    // The zero stroke width keeps an enclosing group's stroke from outlining the letters. An
    // override colour leaves the text's own opacity in force.
    const platform::XmlElement element =
        svg::Add(m_group, "text",
                 {{"xml:space", "preserve"},
                  {"fill", svg::Color(GetOverrideColor().value_or(text.m_color))},
                  {"stroke-width", "0"},
                  {"x", svg::Number(position.x, 2)},
                  {"y", svg::Number(position.y, 2)},
                  {"font-size", svg::Number(ScaleLength(size), 2)},
                  {"opacity", svg::Number(text.m_color.m_nAlpha / 255.0, 2)},
                  {"font-family", svg::Printable(text.m_family)}});
    if (text.m_bBold) element.setAttribute("font-weight", "bold");
    if (text.m_bItalic) element.setAttribute("font-style", "italic");
    if (text.m_bRightToLeft) {
        element.setAttribute("direction", "rtl");
        // For right-to-left text the end is on the left, so the position marks the left edge, as
        // it does for other texts.
        element.setAttribute("text-anchor", "end");
    }
    element.setText(characters);
}
