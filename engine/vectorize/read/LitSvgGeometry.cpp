/*
 * Turns SVG attributes into geometry: numbers, lengths, transforms, shapes as chains of points,
 * the nodes of lines with their directions, and the fitting of drawings, tiles and markers.
 * SvgScanner takes numbers and letters off a text one after the other, and SvgPathReader runs path
 * commands on top of it, flattening curves as it goes. Unreadable text isn't an error: callers get
 * a fallback, an empty result or what was read up to that place. The length readers can't use
 * percentages, so ResolveSvgPercentages comes before them. Matrix products apply their right
 * factor first.
 */
#include "engine/vectorize/read/LitSvgGeometry.h"

#include "engine/vectorize/LitVectoEllipseArc.h"

#include <QRegularExpression>
#include <QSet>
#include <QtMath>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

/// Those of an ellipse are enough for one as large as a screen. Arcs have their share of them, and
/// at least some: a short one may belong to a far larger ellipse.
constexpr int CURVE_POINTS = 16, ELLIPSE_POINTS = 128, LEAST_ARC_POINTS = 32;

/// Reads numbers and letters, which need no separator where that is unambiguous: "1.5.5-2".
class SvgScanner {
public:
    // The copy ends with a zero that no reader steps over, so the methods need no other check for
    // the end of the text.
    explicit SvgScanner(QStringView text) : m_text(text.toLatin1()), m_pNext(m_text.constData()) {}

    /// 0, with nothing read, unless a letter comes next.
    char ReadLetter() {
        SkipSeparators();
        const char lower = char(*m_pNext | 0x20);
        return lower >= 'a' && lower <= 'z' ? *m_pNext++ : '\0';
    }

    /// One that a float can't hold is 0.
    std::optional<float> ReadNumber() {
        SkipSeparators();
        // from_chars doesn't take a plus sign.
        const char* const start = m_pNext + (*m_pNext == '+');
        const char first = start[*start == '-'];
        // from_chars would also take "inf" and "nan", which are no numbers here.
        if (first != '.' && (first < '0' || first > '9')) return {};
        float number = 0;
        // Stops where the number can't go on, so "1.5.5-2" gives 1.5, 0.5 and -2, and "2em" gives
        // 2. When the value is out of range, the digits are skipped and the 0 stays.
        const char* const end = std::from_chars(start, m_text.constEnd(), number).ptr;
        if (end == start) return {};
        m_pNext = end;
        return number;
    }

    std::optional<sglVec3f> ReadPoint() {
        const std::optional<float> x = ReadNumber(), y = ReadNumber();
        if (!x || !y) return {};
        return sglVec3f{*x, *y, 0};
    }

    /// A single digit.
    std::optional<bool> ReadFlag() {
        SkipSeparators();
        if (*m_pNext < '0' || *m_pNext > '9') return {};
        // Takes one digit only, because flags may be written without a gap: "0110" is the flags 0
        // and 1, then the number 10.
        return *m_pNext++ != '0';
    }

private:
    void SkipSeparators() {
        // The opening bracket is skipped for the sake of transforms. The cast keeps characters
        // above 127 from turning negative and passing for separators.
        while (*m_pNext && (std::uint8_t(*m_pNext) <= ' ' || *m_pNext == ',' || *m_pNext == '('))
            ++m_pNext;
    }

    const QByteArray m_text;
    const char* m_pNext;
};

/// The nodes are numbers of points, beginning with the first.
void AppendNodes(std::vector<sglVec3f> points, std::vector<std::size_t> numbers, bool closed,
                 std::vector<LitSvgNode>& nodes) {
    // The end of a closed line is a node of its own, on the same point as the first.
    if (closed) {
        numbers.push_back(points.size());
        points.push_back(points.front());
    }
    // Points that lie upon each other have the direction of the piece before or behind them all.
    std::vector<sglVec3f> directions(points.size());
    // Adds to each point the unit vector of the latest way that had a length. The forward run
    // gives the way into a point; the backward run, with its sign turned, the way out. For (0,0),
    // (10,0), (10,5) the middle point gets (1,0) + (0,1), which is 45 degrees. The first has only
    // a way out, the last only a way in.
    const auto addWays = [&](auto begin, auto end, auto direction, float sign) {
        sglVec3f way{0, 0, 0};
        for (auto point = begin; point != end; ++point, ++direction) {
            if (point != begin && *point != *(point - 1)) way = (*point - *(point - 1)) * sign;
            if (const float length = way.length(); length > 0) *direction += way / length;
        }
    };
    addWays(points.begin(), points.end(), directions.begin(), 1.0f);
    addWays(points.rbegin(), points.rend(), directions.rbegin(), -1.0f);
    for (const std::size_t number : numbers)
        nodes.push_back({points[number], std::atan2(directions[number].y, directions[number].x)});
}

// Runs the commands of a path's data. A reader is good for one call of Read or ReadNodes, since
// both use up the scanner; ReadNodes leaves the path untouched.
class SvgPathReader {
public:
    SvgPathReader(QStringView data, CLitVectorElementPath& path) : m_scanner(data), m_path(path) {}

    void Read() {
        ReadCommands();
        const auto isOpen = [](const Subpath& subpath) {
            return !subpath.m_bClosed && subpath.m_points.size() > 1;
        };
        // The path has one flag for all its subpaths, so it can be closed only when none is open.
        // Otherwise closed subpaths repeat their first point: in "M0 0H4V4Z M9 9H12" the triangle
        // gets a fourth point and the flag isn't set. A lone move draws nothing and doesn't count
        // as open.
        const bool hasOpen = std::ranges::any_of(m_subpaths, isOpen);
        for (Subpath& subpath : m_subpaths) {
            m_path.m_bClosed |= subpath.m_bClosed && !hasOpen;
            CLitVectorElementPath::Subpath& points = subpath.m_points;
            // A straight line ends where it began, too, but has no inside.
            if (subpath.m_bClosed && hasOpen && points.size() > 2) points.push_back(points.front());
            m_path.AddSubpath() = std::move(points);
        }
    }

    std::vector<LitSvgNode> ReadNodes() {
        ReadCommands();
        std::vector<LitSvgNode> nodes;
        for (const Subpath& subpath : m_subpaths)
            AppendNodes(subpath.m_points, subpath.m_nodes, subpath.m_bClosed, nodes);
        return nodes;
    }

private:
    struct Subpath {
        CLitVectorElementPath::Subpath m_points;
        /// Those between the commands.
        std::vector<std::size_t> m_nodes = {0};
        bool m_bClosed = false;
    };

    // Numbers without a letter repeat the command before, except that a move goes on as lines: "M1
    // 1 2 2 3 3" is one move and two lines. Z takes no numbers, so repeating it would never end.
    // At the end of the text, any other command is tried again, finds no numbers and ends the
    // loop; what was drawn before stays.
    void ReadCommands() {
        for (char command = 'M';;) {
            if (const char letter = m_scanner.ReadLetter())
                command = letter;
            else if (m_nPrevious == 'Z')
                return;
            else if (m_nPrevious == 'M')
                command = command == 'm' ? 'l' : 'L';
            const bool relative = command >= 'a';
            const char kind = relative ? char(command - 'a' + 'A') : command;
            // Set once for each command, so all points of a relative curve count from where the
            // curve starts.
            m_origin = relative ? m_current : sglVec3f{0, 0, 0};
            if (!ReadCommand(kind)) return;
            m_nPrevious = kind;
            // A curve adds many points, but only its last one is a node. A move adds none here
            // because a new subpath already begins with node 0.
            if (m_bDrawing && kind != 'M')
                m_subpaths.back().m_nodes.push_back(m_subpaths.back().m_points.size() - 1);
        }
    }

    bool ReadCommand(char kind) {
        switch (kind) {
        case 'M':
            return ReadMove();
        case 'L':
            return LineTo(ReadPoint());
        case 'H': {
            const std::optional<float> x = m_scanner.ReadNumber();
            return x && LineTo(sglVec3f{m_origin.x + *x, m_current.y, 0});
        }
        case 'V': {
            const std::optional<float> y = m_scanner.ReadNumber();
            return y && LineTo(sglVec3f{m_current.x, m_origin.y + *y, 0});
        }
        case 'C':
            return ReadCubic(ReadPoint());
        case 'S':
            return ReadCubic(ReflectControl(m_nPrevious == 'C' || m_nPrevious == 'S'));
        case 'Q':
            return ReadQuadratic(ReadPoint());
        case 'T':
            return ReadQuadratic(ReflectControl(m_nPrevious == 'Q' || m_nPrevious == 'T'));
        case 'A':
            return ReadArc();
        case 'Z':
            if (m_bDrawing) {
                // What is drawn after Z without a move begins a new subpath at this point.
                m_current = m_subpaths.back().m_points.front();
                m_subpaths.back().m_bClosed = true;
            }
            m_bDrawing = false;
            return true;
        default:
            return false;
        }
    }

    std::optional<sglVec3f> ReadPoint() {
        const std::optional<sglVec3f> point = m_scanner.ReadPoint();
        if (!point) return {};
        return m_origin + *point;
    }

    sglVec3f ReflectControl(bool afterSameCurve) const {
        // Mirrors the last control point at the current point: (8,3) at (10,0) becomes (12,-3).
        // After any other command there is nothing to mirror, and the curve starts without a
        // control point of its own.
        return afterSameCurve ? m_current * 2.0f - m_control : m_current;
    }

    /// Drawing that comes before any move starts at the current point.
    CLitVectorElementPath::Subpath& GetSubpath() {
        if (!m_bDrawing) m_subpaths.push_back({.m_points = {m_current}});
        m_bDrawing = true;
        return m_subpaths.back().m_points;
    }

    bool ReadMove() {
        const std::optional<sglVec3f> point = ReadPoint();
        if (!point) return false;
        m_current = *point;
        m_bDrawing = false;
        GetSubpath();
        return true;
    }

    bool LineTo(const std::optional<sglVec3f>& point) {
        if (!point) return false;
        // Comes before the current point moves, as GetSubpath may have to begin a subpath at the
        // old one.
        GetSubpath().push_back(*point);
        m_current = *point;
        return true;
    }

    void CurveTo(const sglVec3f& first, const sglVec3f& second, const sglVec3f& end) {
        for (int i = 0; i < CURVE_POINTS; ++i) {
            // Runs from 0 to 1 inclusive, so the first point lies upon the current one and the
            // last is exactly the end. AppendNodes has to cope with such doubled points.
            const float t = float(i) / (CURVE_POINTS - 1), u = 1 - t;
            GetSubpath().push_back(m_current * (u * u * u) + first * (3 * u * u * t) +
                                   second * (3 * u * t * t) + end * (t * t * t));
        }
        m_current = end;
    }

    bool ReadCubic(const std::optional<sglVec3f>& first) {
        const std::optional<sglVec3f> second = ReadPoint(), end = ReadPoint();
        if (!first || !second || !end) return false;
        m_control = *second;
        CurveTo(*first, *second, *end);
        return true;
    }

    bool ReadQuadratic(const std::optional<sglVec3f>& control) {
        const std::optional<sglVec3f> end = ReadPoint();
        if (!control || !end) return false;
        m_control = *control;
        // Draws the same curve as a cubic, whose control points lie two thirds of the way to the
        // quadratic one: from (0,0) by (3,6) to (6,0) they are (2,4) and (4,4). m_control keeps
        // the quadratic one, which is what T mirrors.
        CurveTo((m_current + *control * 2.0f) / 3.0f, (*end + *control * 2.0f) / 3.0f, *end);
        return true;
    }

    bool ReadArc() {
        // Read from the scanner itself, since radii don't count from the origin of a relative
        // command.
        const std::optional<sglVec3f> radii = m_scanner.ReadPoint();
        const std::optional<float> degrees = m_scanner.ReadNumber();
        const std::optional<bool> large = m_scanner.ReadFlag(), sweep = m_scanner.ReadFlag();
        const std::optional<sglVec3f> end = ReadPoint();
        if (!radii || !degrees || !large || !sweep || !end) return false;
        // Such an arc determines no ellipse, so it becomes a straight line, possibly of no length.
        if (radii->x == 0 || radii->y == 0 || *end == m_current) return LineTo(end);
        CLitVectoEllipseArc arc{.m_start = m_current,
                                .m_end = *end,
                                .m_fRotation = qDegreesToRadians(*degrees),
                                .m_fRadiusX = std::abs(radii->x),
                                .m_fRadiusY = std::abs(radii->y),
                                .m_bLargeArc = *large,
                                .m_bFullEllipse = false,
                                .m_bSweep = *sweep};
        arc.ComputeCenter();
        const auto [from, to] = arc.GetParameterRange();
        const double forward = (to - from) / (2 * std::numbers::pi);
        // Without the sweep flag, the arc covers the rest of the ellipse. A share of a quarter
        // gets 32 of the 128 pieces, and a smaller one gets no fewer.
        const double share = *sweep ? forward : 1 - forward;
        const int points = std::max(int(std::lround(share * ELLIPSE_POINTS)), LEAST_ARC_POINTS);
        arc.Tessellate(GetSubpath(), points + 1);
        // Puts the exact end in place of the computed one, so that rounding leaves no gap to the
        // next command.
        m_current = GetSubpath().back() = *end;
        return true;
    }

    SvgScanner m_scanner;
    CLitVectorElementPath& m_path;
    /// None without points.
    std::vector<Subpath> m_subpaths;
    /// The last of them goes on.
    bool m_bDrawing = false;
    sglVec3f m_current{0, 0, 0};
    /// What the coordinates of the current command count from.
    sglVec3f m_origin{0, 0, 0};
    /// The last control point of the last curve.
    sglVec3f m_control{0, 0, 0};
    /// The command before, in upper case.
    char m_nPrevious = '\0';
};

// Takes the numbers in the order of SVG's matrix function: x becomes a*x + c*y + e, and y becomes
// b*x + d*y + f.
sglMatrixf MakeAffine(float a, float b, float c, float d, float e, float f) {
    return {{a, b, 0, 0, c, d, 0, 0, 0, 0, 1, 0, e, f, 0, 1}};
}

/// One function of a transform, without its closing bracket. Null for a matrix without its six
/// numbers; what is unknown or has none changes nothing.
std::optional<sglMatrixf> ReadTransformStep(QStringView text) {
    // The name may have spaces or commas from between the functions before it, so it is searched,
    // not compared.
    const QStringView kind = text.left(text.indexOf(u'('));
    SvgScanner scanner(text.sliced(kind.size()));
    std::vector<float> n;
    while (const std::optional<float> number = scanner.ReadNumber())
        n.push_back(*number);

    const auto translate = [](float x, float y) { return MakeAffine(1, 0, 0, 1, x, y); };
    if (kind.contains(u"matrix"))
        return n.size() < 6 ? std::nullopt
                            : std::optional(MakeAffine(n[0], n[1], n[2], n[3], n[4], n[5]));
    if (n.empty()) return sglMatrixf();
    // A missing second number is 0 for a shift but equal to the first for a scale: scale(2)
    // doubles both directions.
    if (kind.contains(u"translate")) return translate(n[0], n.size() > 1 ? n[1] : 0);
    if (kind.contains(u"scale")) return MakeAffine(n[0], 0, 0, n.size() > 1 ? n[1] : n[0], 0, 0);
    const auto slope = float(std::tan(qDegreesToRadians(double(n[0]))));
    if (kind.contains(u"skewX")) return MakeAffine(1, 0, slope, 1, 0, 0);
    if (kind.contains(u"skewY")) return MakeAffine(1, slope, 0, 1, 0, 0);
    if (!kind.contains(u"rotate")) return sglMatrixf();
    const sglMatrixf turn = MatrixFromAxisAngle({0, 0, 1}, qDegreesToRadians(double(n[0])));
    // From right to left: the centre goes to the origin, the turn is made, and the centre goes
    // back. So rotate(90 10 0) leaves (10,0) where it is.
    return n.size() < 3 ? turn : translate(n[1], n[2]) * turn * translate(-n[1], -n[2]);
}

/// By which a drawing of that size fills a place, as "preserveAspectRatio" says.
sglVec3f GetFillingScale(const sglVec3f& size, const sglVec3f& place, QStringView fit) {
    // The size must not be 0. A drawing of 10 by 20 in a place of 100 by 100 has the ratios 10 and
    // 5: "slice" takes 10 and covers the place, the default takes 5 and shows the whole drawing.
    const float x = place.x / size.x, y = place.y / size.y;
    if (fit.contains(u"none")) return {x, y, 1};
    const float both = fit.contains(u"slice") ? std::max(x, y) : std::min(x, y);
    return {both, both, 1};
}

CLitVectorElementPath::Subpath MakeEllipsePoints(const sglVec3f& center, float radiusX,
                                                 float radiusY) {
    CLitVectorElementPath::Subpath points;
    CLitVectoEllipseArc{.m_center = center, .m_fRadiusX = radiusX, .m_fRadiusY = radiusY}
        .Tessellate(points, ELLIPSE_POINTS + 1);
    points.pop_back();
    return points;
}

/// The corners are quarters of an ellipse. A radius that isn't stated is like the other one.
void AddRectangle(CLitVectorElementPath& path, const sglVec3f& corner, const sglVec3f& size,
                  std::optional<float> radiusX, std::optional<float> radiusY) {
    const sglVec3f end = corner + size;
    // A radius is at most half the side. The other one is taken over before it is limited: an rx
    // of 8 alone, on 10 by 20, gives 5 across and 8 down.
    const float x = std::clamp(radiusX.value_or(radiusY.value_or(0)), 0.0f, std::abs(size.x) / 2);
    const float y = std::clamp(radiusY.value_or(radiusX.value_or(0)), 0.0f, std::abs(size.y) / 2);
    CLitVectorElementPath::Subpath& points = path.AddSubpath();
    if (!(x > 0 && y > 0)) {
        points = {corner, {corner.x, end.y, 0}, end, {end.x, corner.y, 0}};
        return;
    }
    constexpr int CORNER_POINTS = ELLIPSE_POINTS / 4;
    // In the order in which the growing angle reaches them, beginning at the end corner. The
    // straight sides come about between the last point of one quarter and the first of the next.
    const sglVec3f centers[] = {{end.x - x, end.y - y, 0},
                                {corner.x + x, end.y - y, 0},
                                {corner.x + x, corner.y + y, 0},
                                {end.x - x, corner.y + y, 0}};
    for (int quarter = 0; quarter < 4; ++quarter)
        for (int i = 0; i <= CORNER_POINTS; ++i) {
            const double angle = (quarter + double(i) / CORNER_POINTS) * std::numbers::pi / 2;
            points.push_back(centers[quarter] +
                             sglVec3f{float(std::cos(angle)) * x, float(std::sin(angle)) * y, 0});
        }
}

} // namespace

float ReadSvgNumber(QStringView text, float unreadable) {
    return SvgScanner(text).ReadNumber().value_or(unreadable);
}

QSizeF ReadSvgSize(const QXmlStreamAttributes& drawing, const QSizeF& around) {
    SvgScanner box(drawing.value("viewBox"));
    box.ReadPoint();
    if (const std::optional<sglVec3f> size = box.ReadPoint()) return {size->x, size->y};
    const QXmlStreamAttributes own = ResolveSvgPercentages(drawing, around);
    return ReadSvgPlace(own, CLitVectorStyle().GetFontSize(), around);
}

float ReadSvgLength(QStringView text, float em, float unreadable) {
    const std::optional<float> number = SvgScanner(text).ReadNumber();
    const QStringView trimmed = text.trimmed();
    // A percentage needs a whole, which isn't known here.
    if (!number || trimmed.endsWith(u'%')) return unreadable;
    constexpr float INCH = 96;
    const std::pair<QStringView, float> units[] = {
        {u"mm", INCH / 25.4f}, {u"cm", INCH / 2.54f}, {u"in", INCH},  {u"pt", INCH / 72},
        {u"pc", INCH / 6},     {u"em", em},           {u"ex", em / 2}};
    const auto unit = std::ranges::find_if(
        units, [&](const auto& each) { return trimmed.endsWith(each.first, Qt::CaseInsensitive); });
    // A number without a listed unit is taken as pixels. "12pt" is 12 * 96 / 72 = 16.
    return *number * (unit == std::end(units) ? 1 : unit->second);
}

std::vector<float> ReadSvgLengths(const QString& list, float em) {
    static const QRegularExpression separators(QStringLiteral("[\\s,]+"));
    std::vector<float> lengths;
    for (const QString& text : list.split(separators, Qt::SkipEmptyParts))
        if (const float length = ReadSvgLength(text, em, NAN); !std::isnan(length))
            lengths.push_back(length);
    return lengths;
}

QSizeF ReadSvgPlace(const QXmlStreamAttributes& attributes, float em, const QSizeF& otherwise) {
    return {ReadSvgLength(attributes.value("width"), em, float(otherwise.width())),
            ReadSvgLength(attributes.value("height"), em, float(otherwise.height()))};
}

LitSvgFit FitSvgDrawing(const QXmlStreamAttributes& drawing, const QSizeF& place) {
    SvgScanner box(drawing.value("viewBox"));
    const std::optional<sglVec3f> corner = box.ReadPoint(), size = box.ReadPoint();
    if (!corner || !size || !(size->x > 0 && size->y > 0)) return {};
    const sglVec3f room =
        place.isEmpty() ? *size : sglVec3f{float(place.width()), float(place.height()), 0};
    const QStringView fit = drawing.value("preserveAspectRatio");
    const sglVec3f scale = GetFillingScale(*size, room, fit);
    const auto getShare = [&](QStringView least, QStringView most) {
        // The share of the spare room that lies before the drawing; half of it, which centres the
        // drawing, when the text names neither side.
        return fit.contains(least) ? 0 : fit.contains(most) ? 1 : 0.5f;
    };
    // In the drawing's units.
    const sglVec3f seen{room.x / scale.x, room.y / scale.y, 0};
    // A drawing of 10 by 10 in a place of 200 by 100 has scale 10 and sees 20 by 10 units, so the
    // view starts at x -5 and the drawing lies from 50 to 150. With "slice" the spare room is
    // negative, and the start moves into the drawing.
    const sglVec3f start = *corner - sglVec3f{(seen.x - size->x) * getShare(u"xMin", u"xMax"),
                                              (seen.y - size->y) * getShare(u"YMin", u"YMax"), 0};
    LitSvgFit result{MakeAffine(scale.x, 0, 0, scale.y, -start.x * scale.x, -start.y * scale.y)};
    result.m_page.SetFromCorners(start, start + seen);
    return result;
}

LitSvgTiles ReadSvgTiles(const QXmlStreamAttributes& pattern, const QSizeF& drawing,
                         const CLitBBox& shape) {
    // Without the attribute, numbers are shares of the shape's box, counted from its corner: a
    // width of 0.25 on a shape 200 wide makes tiles of 50.
    const bool isShare = pattern.value("patternUnits") != u"userSpaceOnUse";
    const sglVec3f whole = shape.GetSize();
    const sglVec3f unit = isShare ? whole : sglVec3f{1, 1, 0};
    const QXmlStreamAttributes own =
        ResolveSvgPercentages(pattern, isShare ? QSizeF(1, 1) : drawing);
    const QSizeF place = ReadSvgPlace(own, 0, {});
    const float width = float(place.width()) * unit.x, height = float(place.height()) * unit.y;
    sglVec3f corner{ReadSvgLength(own.value("x"), 0) * unit.x,
                    ReadSvgLength(own.value("y"), 0) * unit.y, 0};
    if (isShare) corner += shape.min;
    if (!(width > 0 && height > 0)) return {};
    sglMatrixf content = FitSvgDrawing(pattern, {width, height}).m_matrix;
    // A view box goes before the content units.
    if (!pattern.hasAttribute("viewBox") &&
        pattern.value("patternContentUnits") == u"objectBoundingBox")
        content = MakeAffine(whole.x, 0, 0, whole.y, 0, 0);
    // The first matrix takes the unit square to a tile's place on the shape, the second takes the
    // content into the unit square.
    return {ReadSvgTransform(pattern.value("patternTransform")).value_or(sglMatrixf()) *
                MakeAffine(width, 0, 0, height, corner.x, corner.y),
            MakeAffine(1 / width, 0, 0, 1 / height, 0, 0) * content, true};
}

QXmlStreamAttributes ResolveSvgPercentages(const QXmlStreamAttributes& attributes,
                                           const QSizeF& drawing) {
    const auto isPercentage = [](const QXmlStreamAttribute& attribute) {
        return attribute.value().trimmed().endsWith(u'%');
    };
    if (std::ranges::none_of(attributes, isPercentage)) return attributes;
    static const QSet<QStringView> across{u"x", u"x1", u"x2", u"cx", u"dx", u"rx", u"width"};
    static const QSet<QStringView> down{u"y", u"y1", u"y2", u"cy", u"dy", u"ry", u"height"};
    QXmlStreamAttributes resolved;
    for (const QXmlStreamAttribute& attribute : attributes) {
        const QStringView name = attribute.name();
        // A radius counts from the diagonal divided by the root of 2: for 300 by 400 that is 500 /
        // 1.414, about 354.
        const double whole =
            across.contains(name) ? drawing.width()
            : down.contains(name) ? drawing.height()
            : name == u"r" ? std::hypot(drawing.width(), drawing.height()) / std::numbers::sqrt2
                           : 0;
        // Attributes that aren't listed, and those whose side of the drawing is 0, keep their
        // percentages.
        if (whole > 0 && isPercentage(attribute))
            resolved.append(name.toString(),
                            QString::number(ReadSvgNumber(attribute.value()) * whole / 100));
        else
            resolved.append(attribute);
    }
    return resolved;
}

QStringView ReadSvgLink(const QXmlStreamAttributes& attributes) {
    // The view points into the attributes, which must outlive it.
    return attributes.value(attributes.hasAttribute("href") ? "href" : "xlink:href");
}

QString ReadSvgReference(const QXmlStreamAttributes& attributes) {
    const QStringView link = ReadSvgLink(attributes);
    return link.startsWith(u'#') ? link.mid(1).toString() : QString();
}

std::optional<sglMatrixf> ReadSvgTransform(QStringView text) {
    if (text.isEmpty()) return {};
    sglMatrixf matrix;
    for (const QStringView function : text.split(u')', Qt::SkipEmptyParts)) {
        const std::optional<sglMatrixf> step = ReadTransformStep(function);
        if (!step) return {};
        // The function written last is applied first: with "translate(10 0) scale(2)" an x of 3
        // becomes 6, then 16.
        matrix = matrix * *step;
    }
    return matrix;
}

void ReadSvgPathData(QStringView data, CLitVectorElementPath& path) {
    SvgPathReader(data, path).Read();
}

LitRef<CLitVectorElementPath> ReadSvgShape(QStringView name,
                                           const QXmlStreamAttributes& attributes) {
    const auto text = [&](const char* key) { return attributes.value(QLatin1String(key)); };
    const float em = CLitVectorStyle().GetFontSize();
    const auto number = [&](const char* key) { return ReadSvgLength(text(key), em); };
    const auto point = [&](const char* x, const char* y) {
        return sglVec3f{number(x), number(y), 0};
    };
    const auto path = LitMake<CLitVectorElementPath>();
    path->m_bClosed = name != u"path" && name != u"line" && name != u"polyline";
    if (name == u"path" && !text("d").isEmpty()) {
        ReadSvgPathData(text("d"), *path);
    } else if (name == u"rect") {
        const auto radius = [&](const char* key) -> std::optional<float> {
            // Tells a radius that isn't stated from one of 0, since AddRectangle replaces only the
            // former.
            if (!SvgScanner(text(key)).ReadNumber()) return {};
            return number(key);
        };
        AddRectangle(*path, point("x", "y"), point("width", "height"), radius("rx"), radius("ry"));
    } else if (name == u"circle") {
        path->AddSubpath() = MakeEllipsePoints(point("cx", "cy"), number("r"), number("r"));
    } else if (name == u"ellipse") {
        path->AddSubpath() = MakeEllipsePoints(point("cx", "cy"), number("rx"), number("ry"));
    } else if (name == u"line") {
        path->AddSubpath() = {point("x1", "y1"), point("x2", "y2")};
    } else if ((name == u"polyline" || name == u"polygon") && !text("points").isEmpty()) {
        CLitVectorElementPath::Subpath& points = path->AddSubpath();
        SvgScanner scanner(text("points"));
        while (const std::optional<sglVec3f> next = scanner.ReadPoint())
            points.push_back(*next);
    } else {
        return nullptr;
    }
    return path;
}

std::vector<LitSvgNode> ReadSvgNodes(QStringView name, const QXmlStreamAttributes& attributes) {
    const auto path = LitMake<CLitVectorElementPath>();
    if (name == u"path") return SvgPathReader(attributes.value("d"), *path).ReadNodes();
    std::vector<LitSvgNode> nodes;
    if (name != u"line" && name != u"polyline" && name != u"polygon") return nodes;
    const LitRef<CLitVectorElementPath> shape = ReadSvgShape(name, attributes);
    // A list without a readable pair gives an empty subpath, which has no first point to close it
    // with.
    if (!shape || shape->GetSubpaths().front().empty()) return nodes;
    std::vector<std::size_t> numbers(shape->GetSubpaths().front().size());
    std::iota(numbers.begin(), numbers.end(), 0);
    AppendNodes(shape->GetSubpaths().front(), std::move(numbers), shape->m_bClosed, nodes);
    return nodes;
}

sglMatrixf ReadSvgMarkerMatrix(const QXmlStreamAttributes& marker) {
    const sglMatrixf place = sglMatrixf::translation(
        {-ReadSvgNumber(marker.value("refX")), -ReadSvgNumber(marker.value("refY")), 0});
    SvgScanner box(marker.value("viewBox"));
    // Steps over the corner, which doesn't matter here: the reference point is what ends up at the
    // origin.
    box.ReadPoint();
    const std::optional<sglVec3f> size = box.ReadPoint();
    if (!size || !(size->x > 0 && size->y > 0)) return place;
    constexpr float DEFAULT_SIZE = 3;
    const sglVec3f room{ReadSvgNumber(marker.value("markerWidth"), DEFAULT_SIZE),
                        ReadSvgNumber(marker.value("markerHeight"), DEFAULT_SIZE), 0};
    const sglVec3f scale = GetFillingScale(*size, room, marker.value("preserveAspectRatio"));
    // The shift is in units of the view box, so it comes before the scale: with a refX of 5 and a
    // scale of 0.3, an x of 10 becomes 1.5.
    return MakeAffine(scale.x, 0, 0, scale.y, 0, 0) * place;
}
