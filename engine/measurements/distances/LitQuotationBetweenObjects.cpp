/*
 * Measures between two objects, each an edge, circle, point or plane as told by a document, and
 * gives a distance, an angle or the place where they meet. The loader fills the two descriptions,
 * FollowAnchors brings their scales up to date and puts the label in the middle, and WriteXml
 * stores them again. Painting and text use different geometry: the dimension is drawn between the
 * characteristic points, while the text is measured between the endless carriers. An object's
 * index is the same in m_generics, in m_frames and among the anchors, so these must stay in step.
 */
#include "engine/measurements/distances/LitQuotationBetweenObjects.h"

#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

#include <numbers>

namespace {

/// Objects meet within as many millimetres; lines and planes are parallel up to such a difference
/// of their angles or cosines.
constexpr float OBJECT_TOLERANCE = 1e-4f;
// The index is that in m_generics. Loading and saving both go through this table, so changing the
// order or the names breaks existing documents.
constexpr const char* GENERIC_ELEMENTS[] = {"Generic1", "Generic2"};

class CLitQuotationBetweenObjectsFactory
    : public CLitTextFactoryOf<CLitQuotationBetweenObjects, CLitDrawQuotationBetweenObjects> {
protected:
    // The result of ReadXml isn't looked at: an object without a type stays the point it is by
    // default.
    void Prepare(CLitActor& actor, const platform::XmlElement& element, CLitLoadContext&) override {
        auto& generics = static_cast<CLitQuotation&>(actor)
                             .GetDrawableAs<CLitDrawQuotationBetweenObjects>()
                             ->m_generics;
        for (std::size_t i = 0; i < generics.size(); ++i)
            generics[i].ReadXml(XmlSelectNode(element, GENERIC_ELEMENTS[i]));
    }
};

const LitFactoryRegistrar<CLitQuotationBetweenObjectsFactory> s_betweenObjectsRegistrar{
    "CLitQuotationBetweenObjects"};

} // namespace

// One object

sglVec3f CLitDrawGeneric::GetCharacteristicPoint(const CLitFrame& frame) const {
    // Sizes are in the anchor's coordinates, so the scale is applied here: length 10 at scale 2
    // has its middle at x = 10. An edge without a length falls back to its origin.
    const bool isEdge = m_nType == LIT_GENERIC_EDGE;
    return frame.PointToGlobal({isEdge ? m_fScale * m_length.value_or(0) / 2 : 0, 0, 0});
}

// Points and planes are finished at the test for an axis, and types outside the enum draw nothing
// at all. After it, the size that is present decides between line and circle, not the type.
void CLitDrawGeneric::Paint(LitMeasurePainter& painter, const CLitFrame& frame) const {
    if (m_nType == LIT_GENERIC_POINT) painter.Dot(frame.GetOrigin(), LIT_ATTACH_VERTEX, {});
    if (m_nType == LIT_GENERIC_PLANE) painter.PlaneSquare(frame);
    if (!HasAxis()) return;
    if (m_length)
        painter.Line(
            frame.GetOrigin(), frame.PointToGlobal({m_fScale * *m_length, 0, 0}),
            {.m_nAlpha = 196, .m_nHiddenAlpha = 196, .m_fWidth = 3, .m_nHiddenStipple = 0x0F0F});
    if (m_radius)
        LitCircleMarks{.m_frame = frame,
                       .m_fRadius = m_fScale * *m_radius,
                       .m_bCross = false,
                       .m_bAxis = true,
                       .m_bBold = true}
            .Paint(painter);
}

// Sizes are written without m_fScale, as ReadXml expects them, and only when they belong to the
// type. The scale isn't stored, since FollowAnchors takes it from the anchor.
void CLitDrawGeneric::WriteXml(const platform::XmlElement& element) const {
    XmlSetAttribute(element, "Type", m_nType);
    if (m_nType == LIT_GENERIC_CIRCLE && m_radius)
        XmlSetAttribute(XmlAppendElement(element, "CLitArc"), "Radius", FormatExact(*m_radius));
    if (m_nType == LIT_GENERIC_EDGE && m_length)
        XmlSetAttribute(XmlAppendElement(element, "CLitLine"), "Length", FormatExact(*m_length));
}

// The type is taken before the curves are read, so a size that can't be read leaves the new type
// together with the earlier size.
bool CLitDrawGeneric::ReadXml(const platform::XmlElement& element) {
    const QString type = XmlGetAttribute(element, "Type");
    if (type.isEmpty()) return false;
    m_nType = ParseInteger(type);
    // A curve that isn't there counts as success, because points and planes have none. One that is
    // there must have a finite size.
    const auto readCurve = [&](const char* name, const char* size, std::optional<float>& target) {
        const platform::XmlElement curve = XmlSelectNode(element, name);
        if (!curve) return true;
        const QString text = XmlGetAttribute(curve, size);
        const float value = ParseFloatAnyLocale(text);
        if (text.isEmpty() || !std::isfinite(value)) return false;
        // Clearing both keeps at most one size set. With an arc of radius 5 and a line of length 8
        // in one element, the line is read last, so only length 8 remains.
        m_length = m_radius = std::nullopt;
        target = value;
        return true;
    };
    return readCurve("CLitArc", "Radius", m_radius) && readCurve("CLitLine", "Length", m_length);
}

// The drawable

void CLitDrawQuotationBetweenObjects::CopyFrom(const CLitModifiable& source) {
    // A source of another class still passes its common part to the base; the objects here then
    // stay as they are.
    CLitDrawQuotationBetween::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationBetweenObjects*>(&source))
        m_generics = other->m_generics;
}

// Points and unknown types are reported as axes too, not just circles.
LitAnchored CLitDrawQuotationBetweenObjects::GetKind(std::size_t feature) const {
    const std::int32_t type = m_generics[feature].m_nType;
    return type == CLitDrawGeneric::LIT_GENERIC_EDGE    ? LitAnchored::LINE
           : type == CLitDrawGeneric::LIT_GENERIC_PLANE ? LitAnchored::PLANE
                                                        : LitAnchored::AXIS;
}

// Takes the frames as an argument because ChooseFrame asks about world frames before the
// measurement is placed, while GetDistance and the text use m_frames.
LitSpan CLitDrawQuotationBetweenObjects::Join(const Frames& frames) const {
    return {m_generics[0].GetCharacteristicPoint(frames[0]),
            m_generics[1].GetCharacteristicPoint(frames[1])};
}

CLitFrame CLitDrawQuotationBetweenObjects::ChooseFrame(const Frames& world) const {
    return Join(world).GetFrame();
}

// Works in the measurement's own frame, which ChooseFrame lays with x towards the second point:
// the feet are thus the origin and the distance along x.
void CLitDrawQuotationBetweenObjects::Paint(LitMeasurePainter& painter) const {
    constexpr LitMarkLook THIN{.m_color = {0, 0, 128},
                               .m_nAlpha = 128,
                               .m_fWidth = 1,
                               .m_output = LitMarkLook::DIMENSION_LINE,
                               .m_nOutputPattern = -1};
    LitMarkLook wide = THIN, dotted = THIN;
    wide.m_fWidth = 2;
    dotted.m_nStipple = LitMarkLook::DOTTED;
    dotted.m_nOutputPattern = LitMarkLook::OUTPUT_DOTTED;

    // The label's x is dropped, so the dimension line runs parallel to x through the label's
    // height and both side lines are square to it.
    const sglVec3f end{GetDistance(), 0, 0}, aside{0, GetTextPosition().y, GetTextPosition().z};
    // A slanted stroke that grows with the distance: at distance 100 with the label towards +y it
    // is (-2.5, 2.5, 0), drawn to both sides of the corner.
    const sglVec3f tick = (aside.normalized() - end.normalized()) * (0.025f * end.x);
    painter.Line(aside, end + aside, THIN);
    painter.Line({}, end, dotted);
    for (const sglVec3f& foot : {sglVec3f(), end}) {
        // The side lines reach a tenth past the dimension line: with the label 20 away they end at
        // 22.
        painter.Line(foot, foot + aside * 1.1f, wide);
        painter.Line(foot + aside + tick, foot + aside - tick, THIN);
        painter.Dot(foot, painter.m_nDotKind, LIT_COMPONENT_FOOT);
    }
    for (std::size_t i = 0; i < m_generics.size(); ++i)
        m_generics[i].Paint(painter, m_frames[i]);
}

// The order of the cases matters. Unknown types give an empty text first, then a plane takes over
// whatever the other object is, so that the later cases deal only with edges, circles and points.
QString CLitDrawQuotationBetweenObjects::FormatValue(const CLitUnitManager& units) const {
    for (const CLitDrawGeneric& generic : m_generics)
        if (generic.m_nType < 0 || generic.m_nType > CLitDrawGeneric::LIT_GENERIC_PLANE) return {};
    for (const std::size_t i : {0u, 1u})
        if (m_generics[i].m_nType == CLitDrawGeneric::LIT_GENERIC_PLANE)
            return FormatFromPlane(units, i);
    if (m_generics[0].HasAxis() && m_generics[1].HasAxis()) {
        // Axes that meet give the coordinates of the place instead of a length near 0. The limit
        // is in millimetres and must be converted to the document's unit before it is compared.
        const LitSpan span = MeasureBetweenAxes(GetAxis(0), GetAxis(1), OBJECT_TOLERANCE);
        return span.GetLength() <= FromMillimetres(GetVornic(), OBJECT_TOLERANCE)
                   ? FormatPlace(units, span.m_from)
                   : FormatMeasure(units, span);
    }
    // At most one object has an axis here, so 1 - i is the point: for a point and an edge, i = 1
    // measures from the edge's line to origin 0.
    for (const std::size_t i : {0u, 1u})
        if (m_generics[i].HasAxis())
            return FormatMeasure(units, MeasureToAxis(GetAxis(i), GetOrigin(1 - i)));
    return FormatMeasure(units, Join(m_frames));
}

// The sine is small near both 0 and pi, so planes count as parallel whichever way their normals
// face: pi - 0.0005 gives 0.0005, below the limit. The types are tested first, so the angle is
// only taken between planes.
bool CLitDrawQuotationBetweenObjects::IsAngle() const {
    constexpr double PARALLEL = 0.001;
    return std::ranges::all_of(m_generics,
                               [](const CLitDrawGeneric& generic) {
                                   return generic.m_nType == CLitDrawGeneric::LIT_GENERIC_PLANE;
                               }) &&
           std::sin(GetPlaneAngle().GetValue()) >= PARALLEL;
}

// Gives one of three texts: the angle of two planes, the distance from the plane, or the
// intersection with its angle. IsAngle must come first, because tilted planes have no axis and
// would otherwise end up as a distance.
QString CLitDrawQuotationBetweenObjects::FormatFromPlane(const CLitUnitManager& units,
                                                         std::size_t plane) const {
    constexpr int TEXT_ANGLE = 10008, TEXT_INTERSECTION = 11712;
    const std::size_t other = 1 - plane;
    const sglVec3f normal = m_frames[plane].GetZAxis();
    const CLitAxis axis = GetAxis(other);
    const LitSpan gap = MeasureToPlane(m_frames[plane], axis.GetOrigin());
    if (IsAngle()) return FormatMeasure(units, GetPlaneAngle());
    // The angle to the plane is what the angle to the normal lacks of a right angle: 60 degrees to
    // the normal gives 30, and 120 gives -30. The test below therefore takes the absolute value,
    // while the text keeps the sign.
    const double slope =
        std::numbers::pi / 2 - LitAngle{{}, normal, axis.GetDirection()}.GetValue();
    const bool crosses = std::abs(slope) > OBJECT_TOLERANCE;
    // An axis that crosses the plane goes on even if its origin is far away, since the endless
    // line meets the plane somewhere. One that runs parallel goes on only when it lies in the
    // plane.
    if (!m_generics[other].HasAxis() ||
        (!crosses && gap.GetLength() > FromMillimetres(GetVornic(), OBJECT_TOLERANCE)))
        return FormatMeasure(units, gap);
    // An axis within the plane has no single point of intersection, so its origin stands for the
    // place and the angle is shown as 0.
    const sglVec3f point =
        crosses ? m_frames[plane].IntersectAxisWithPlane(axis, 2) : axis.GetOrigin();
    // All four texts go into one call of arg, which replaces the places in one pass: a percent
    // sign in a translated text or value isn't taken for another place.
    return QStringLiteral("%1 = %2  -  %3 = %4")
        .arg(platform::text(TEXT_INTERSECTION), FormatPlace(units, point),
             platform::text(TEXT_ANGLE),
             units.GetAngleUnit().FormatValue(crosses ? slope : 0, true));
}

// The actor

void CLitQuotationBetweenObjects::FollowAnchors() {
    Drawable* const drawable = GetDrawableAs<Drawable>();
    if (!drawable) return;
    // The scales come before the rest because Join, and with it ChooseFrame and GetDistance,
    // depends on them. An object whose anchor isn't found keeps its last scale.
    for (std::int32_t i = 0; i < std::ssize(drawable->m_generics); ++i)
        if (const CLitAnchor* const anchor = FindAnchor(i))
            drawable->m_generics[i].m_fScale = anchor->GetWorldFrame().GetXAxis().length();
    CLitQuotationBetween::FollowAnchors();
    const sglVec3f position = drawable->GetTextPosition();
    // Done after the base has followed the anchors, since the distance comes from m_frames. At
    // distance 100 the label goes to x = 50; its height and side stay as they were.
    drawable->SetTextPosition({drawable->GetDistance() / 2, position.y, position.z});
}

// Built on the first call and then shared by all measurements of the class, so rows must take
// their values from the measurement they are given.
const CLitQuotation::Table& CLitQuotationBetweenObjects::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddLabel(table);
        LitQuotationRows::AddDimensionLine(table);
        LitQuotationRows::AddSide(table);
        return table;
    }();
    return s_table;
}

platform::XmlElement CLitQuotationBetweenObjects::WriteXml(const platform::XmlElement& parent,
                                                           CLitSaveContext* context) {
    const Drawable* const drawable = GetDrawableAs<Drawable>();
    const platform::XmlElement element =
        drawable ? CLitQuotationBetween::WriteXml(parent, context) : platform::XmlElement();
    // Nothing is added when there is no drawable, which holds the objects, or when the base wrote
    // no element. The caller gets the empty element back.
    if (!element) return element;
    XmlSetAttribute(element, "IdentGeom", GetName());
    for (std::size_t i = 0; i < drawable->m_generics.size(); ++i)
        drawable->m_generics[i].WriteXml(XmlAppendElement(element, GENERIC_ELEMENTS[i]));
    return element;
}
