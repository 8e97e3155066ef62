/*
 * Checks that measurements attached to a part show the right numbers however the part and its
 * three enclosing groups are placed. Place writes one matrix into each scene node and keeps the
 * same matrices in m_placement; W sends points of the plate through them. MeasureAll hands such
 * world points to the surveyor, while ExpectAll works out the lengths, angles and coordinates
 * again from W and compares them with the numbers that Read finds in the labels. The expected
 * values depend on m_placement alone, so they can still be checked once the part is deleted or the
 * document reopened, provided that the nodes are moved through Place.
 */
#include "engine/measurements/arcs/LitQuotationAngle.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationBetweenObjects.h"
#include "engine/measurements/distances/LitQuotationCircles.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationLines.h"
#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/views/LitUICommands.h"
#include "tests/engine/measurements/MeasurementFixture.h"

#include <QRegularExpression>

#include <numbers>

namespace {

sglMatrixf Turned(float angle) { return CLitFrame::MakeRotationXYZ({angle, angle / 2, -angle}); }
// The factors lie on the diagonal. An odd number of negative ones mirrors, which Normal has to
// allow for.
sglMatrixf Scaled(float x, float y, float z) {
    return {{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}};
}
sglMatrixf Moved(float x, float y, float z) { return sglMatrixf::translation({x, y, z}); }

/// Of a part and of the three groups that it lies in, from the inside out.
struct Placement {
    const char* name;
    // Index 0 is applied first. The order must match m_nodes, since Place pairs the two by index.
    std::array<sglMatrixf, 4> matrices;

    // GoogleTest finds this through the argument's type and prints the name of the placement in
    // its messages instead of the raw bytes of the matrices.
    friend void PrintTo(const Placement& placement, std::ostream* out) { *out << placement.name; }
};
// Stretching outside a turn, as in "turned and stretched", also skews: the images of the part's
// axes are no longer perpendicular. Stretching the part itself, as in "stretched", changes lengths
// but keeps those axes at right angles. An empty entry stands for a node that changes nothing.
const Placement PLACEMENTS[] = {
    {"moved", {Moved(0.5f, 0.2f, 1), Moved(-1, 0, 0), Moved(0, 0.3f, 0), Moved(0, 0, 0.2f)}},
    {"turned", {Turned(0.7f), Moved(0.3f, 0, 0), Turned(-0.4f), Turned(2)}},
    {"mirrored", {Scaled(-1, 1, 1), Moved(0.3f, 0, 0), Turned(0.5f), {}}},
    {"mirrored group", {Turned(0.3f), {}, Scaled(1, 1, -1), Moved(0.1f, 0.2f, 0.3f)}},
    {"scaled", {Scaled(2, 2, 2), Turned(1), Scaled(0.7f, 0.7f, 0.7f), Moved(0.4f, 0, 0)}},
    {"stretched", {Scaled(1, 2, 0.5f), Moved(0.3f, 0, 0), {}, Turned(0.8f)}},
    {"turned and stretched", {Turned(0.6f), Scaled(1, 3, 1), Moved(0.2f, 0, 0), Turned(0.3f)}},
    {"everything",
     {Scaled(1, 2, 1), Turned(0.6f), Scaled(-1, 1, 1.5f), Turned(0.9f) * Moved(0.1f, 0, 0.4f)}}};

// From 0 to 180, with no need for unit vectors. Using atan2 keeps the result precise near 0 and
// 180, where an arc cosine loses digits. For (1, 0, 0) and (1, 1, 0) both arguments are 1, which
// gives 45.
double Degrees(const sglVec3d& a, const sglVec3d& b) {
    return std::atan2(a.cross(b).length(), a.dot(b)) * 180 / std::numbers::pi;
}
// The way must start on the line, and the direction must not be zero. From A to D across AB at
// rest, the cross product has length 0.4 * 0.4 = 0.16, and 0.16 / 0.4 gives 0.4.
double ToLine(const sglVec3d& way, const sglVec3d& direction) {
    return way.cross(direction).length() / direction.length();
}
/// What is left of a vector across a direction.
sglVec3d Across(const sglVec3d& v, const sglVec3d& direction) {
    // Dividing by the squared length lets the direction have any length but zero.
    return v - direction * (v.dot(direction) / direction.dot(direction));
}

// At rest the plate is a square with sides of 0.4 and E lies 0.3 above it, so values can be
// checked by hand: A to E is the root of 0.25² + 0.3² + 0.3², about 0.4924.
class LitMeasuredValuesTest : public MeasurementFixture,
                              public testing::WithParamInterface<Placement> {
protected:
    using Numbers = std::vector<double>;

    // Corners of the plate, and a point above it.
    static constexpr sglVec3f A{-0.2f, -0.2f, 0}, B{0.2f, -0.2f, 0}, C{0.2f, 0.2f, 0},
        D{-0.2f, 0.2f, 0}, E{0.05f, 0.1f, 0.3f};

    void SetUp() override {
        MeasurementFixture::SetUp();
        CLitAssyGroup* parent = nullptr;
        for (const char* const name : {"Outer", "Middle", "Inner"}) {
            // Each new group goes to the front, and the part before them all, so the list ends up
            // as part, Inner, Middle, Outer.
            m_nodes.insert(m_nodes.begin(), AddGroup(name, parent));
            parent = m_nodes.front().get();
        }
        m_part = AddMesh("Part", 0, 0, parent);
        m_nodes.insert(m_nodes.begin(), m_part);
        CLitUnit length = m_core->GetUnitManager()->GetLengthUnit(),
                 angle = m_core->GetUnitManager()->GetAngleUnit();
        // These are local copies, so they take effect only once they are set again below. The
        // tolerances in ExpectAll count on five decimals in the labels.
        length.m_nPrecision = angle.m_nPrecision = 5;
        m_core->GetUnitManager()->SetLengthUnit(length);
        m_core->GetUnitManager()->SetAngleUnit(angle);
    }

    void Place(const Placement& placement) {
        // Kept before the nodes change, so that W and the scene describe the same placement from
        // here on.
        m_placement = placement.matrices;
        for (std::size_t i = 0; i < m_nodes.size(); ++i) {
            CLitFrame frame;
            frame.SetMatrix(m_placement[i]);
            CLitLocation location = m_nodes[i]->GetLocalLocation();
            location.SetFrame(frame, true);
            Change<CLitPropLocation>(*m_nodes[i], u"Actor.Location", location);
        }
        Look();
    }
    /// Where a point of the part lies in the world.
    sglVec3d W(const sglVec3f& point) const {
        // In double throughout, because floats near 3000 lie about 0.00024 apart, far more than
        // the fifth decimal that the labels show.
        sglVec3d p(point);
        for (const sglMatrixf& m : m_placement) {
            const sglVec3d q = p;
            // The matrices are stored by columns, with the translation in elements 12 to 14. All
            // three coordinates must be read from the copy q, as p is overwritten on the way.
            for (int i = 0; i < 3; ++i)
                p[i] = double(m[i]) * q.x + double(m[4 + i]) * q.y + double(m[8 + i]) * q.z +
                       double(m[12 + i]);
        }
        return p;
    }
    Surveyor::Place At(const sglVec3f& point) {
        return Surveyor::Point(m_part.get(), sglVec3f(W(point)));
    }
    Surveyor::Place Line(const sglVec3f& from, const sglVec3f& to) {
        return Surveyor::Line(m_part.get(), sglVec3f(W(from)), sglVec3f(W(to) - W(from)));
    }
    // The direction is carried along as the difference of two points, unlike a plane's normal,
    // which has to be taken from the moved plane.
    Surveyor::Place Axis(const sglVec3f& from, const sglVec3f& to) {
        return Surveyor::Face(m_part.get(), sglVec3f(W(from)), sglVec3f(W(to) - W(from)));
    }
    /// Of the plane through three points. The front of a mirrored part stays its front.
    sglVec3d Normal(const sglVec3f& point, const sglVec3f& second, const sglVec3f& third) const {
        // The cross product of moved edges turns over when the part is mirrored, and so does the
        // sign of the volume spanned by the moved axes. With x negated, the edges AB and AD give
        // -z, the volume is -1, and the result is +z again. The three points must not lie on one
        // line.
        const sglVec3d origin = W({});
        const double volume = (W(X) - origin).cross(W(Y) - origin).dot(W(Z) - origin);
        return (W(second) - W(point)).cross(W(third) - W(point)).normalized() *
               std::copysign(1, volume);
    }
    Surveyor::Place Plane(const sglVec3f& point, const sglVec3f& second, const sglVec3f& third) {
        return Surveyor::Face(m_part.get(), sglVec3f(W(point)),
                              sglVec3f(Normal(point, second, third)));
    }

    // The names are the keys by which ExpectAll finds the measurements again, so both lists have
    // to change together. Points come from W, so this works at rest as well as after Place.
    void MeasureAll() {
        const sglVec3f label(W(C));
        m_surveyor->Add<CLitQuotationBetweenPoints>("points", {At(A), At(E)}, label);
        m_surveyor->Add<CLitQuotationAngle>("angle", {At(A), At(B), At(E)}, label);
        m_surveyor->Add<CLitQuotationBetweenLines>("lines", {Line(A, B), Line(D, C)}, label);
        m_surveyor->Add<CLitQuotationLinePoint>("line-point", {Line(A, B), At(E)}, label);
        m_surveyor->Add<CLitQuotationBetweenAxis>("axes", {Axis(A, A + Z), Axis(E, E + Z)}, label);
        m_surveyor->Add<CLitQuotationBetweenCentres>("centres", {Axis(A, A + Z), Axis(E, E + X)},
                                                     label);
        m_surveyor->Add<CLitQuotationBetweenPlanes>(
            "planes", {Plane(A, B, D), Plane(E, E + X, E + Y)}, label);
        m_surveyor->Add<CLitQuotationBetweenPlanes>("planes meet", {Plane(A, B, C), Plane(E, B, C)},
                                                    label);
        m_surveyor->Add<CLitQuotationPlanePoint>("plane-point", {Plane(A, B, D), At(E)}, label);
        m_surveyor->Add<CLitQuotationCoord>("coordinates", {At(E)}, label);
        // The last two places belong to no actor and are given in world coordinates, so they do
        // not pass through W.
        m_surveyor->Add<CLitQuotationProjected>(
            "chain",
            {At(A), At(E), Surveyor::Point(nullptr, {0.5f, 0, 0.1f}), Surveyor::Point(nullptr, {})},
            label);
        m_surveyor->Add<CLitQuotationLinear>(
            "length", {Line(A, B)}, label,
            [&](CLitQuotationLinear& length) { length.SetLength(float((W(B) - W(A)).length())); });
        // What meets shows an angle, or where.
        m_surveyor->Add<CLitQuotationBetweenLines>("lines meet", {Line(A, B), Line(A, E)}, label);
        m_surveyor->Add<CLitQuotationLinePoint>("on the line", {Line(A, B), At((A + B) / 2)},
                                                label);
        // Both axes run through E, so the label is expected to show that point and not a distance.
        m_surveyor->Add<CLitQuotationBetweenAxis>("axes meet", {Axis(A, E), Axis(B, E)}, label);
        constexpr auto POINT = CLitDrawGeneric::LIT_GENERIC_POINT,
                       EDGE = CLitDrawGeneric::LIT_GENERIC_EDGE,
                       CIRCLE = CLitDrawGeneric::LIT_GENERIC_CIRCLE,
                       PLANE = CLitDrawGeneric::LIT_GENERIC_PLANE;
        AddObjects("edge, edge", {EDGE, EDGE}, {Line(A, B), Line(D, C)});
        AddObjects("edge, point", {EDGE, POINT}, {Line(A, B), At(E)});
        AddObjects("circle, point", {CIRCLE, POINT}, {Axis(A, A + Z), At(E)});
        AddObjects("plane, plane", {PLANE, PLANE}, {Plane(A, B, D), Plane(E, E + X, E + Y)});
        AddObjects("planes cross", {PLANE, PLANE}, {Plane(A, B, D), Plane(A, B, E)});
        AddObjects("plane, edge", {PLANE, EDGE}, {Plane(A, B, D), Line(E, B)});
        AddObjects("point, point", {POINT, POINT}, {At(A), At(E)});
        Look();
    }
    // Types and places go by the same index. The types are set in the callback while the
    // measurement is being added, and there are two of them, so there may be no more than two
    // generics.
    void AddObjects(const char* name, const std::array<CLitDrawGeneric::Type, 2>& types,
                    const std::vector<Surveyor::Place>& places) {
        m_surveyor->Add<CLitQuotationBetweenObjects>(
            name, places, sglVec3f(W(C)), [&](CLitQuotation& objects) {
                auto& generics =
                    objects.GetDrawableAs<CLitDrawQuotationBetweenObjects>()->m_generics;
                for (std::size_t i = 0; i < generics.size(); ++i)
                    generics[i].m_nType = types[i];
            });
    }

    void ExpectAll() {
        const sglVec3d a = W(A), b = W(B), c = W(C), d = W(D), e = W(E);
        // The direction of the part's z axis after placing. A stretched or skewed part can tilt it
        // away from the normal, so axes are checked against this and planes against the normal.
        const sglVec3d normal = Normal(A, B, D), up = W(A + Z) - a;
        const double toLine = ToLine(d - a, b - a), toPlane = std::abs((e - a).dot(normal));
        // Angles between planes take care of sides. "planes meet" compares the halves towards A
        // and E, seen along BC: at rest (-0.4, 0, 0) and (-0.15, 0, 0.3), about 63.43 degrees.
        // "planes cross" turns one normal round, so normals 45 degrees apart give 135. "plane,
        // edge" expects the crossing point and then a signed angle, about -41.81 at rest, since
        // the edge from E to B runs against the normal.
        const std::vector<std::pair<const char*, Numbers>> expected = {
            {"points", {(e - a).length()}},
            {"angle", {Degrees(b - a, e - a)}},
            {"lines", {toLine}},
            {"line-point", {ToLine(e - a, b - a)}},
            {"axes", {ToLine(e - a, up)}},
            {"centres", {(e - a).length()}},
            {"planes", {toPlane}},
            {"planes meet", {Degrees(Across(a - b, c - b), Across(e - b, c - b))}},
            {"plane-point", {toPlane}},
            {"coordinates", Coordinates(e)},
            {"chain", {std::hypot(e.x - a.x, e.y - a.y)}},
            {"length", {(b - a).length()}},
            {"on the line", Coordinates((a + b) / 2)},
            {"axes meet", Coordinates(e)},
            {"edge, edge", {toLine}},
            {"edge, point", {ToLine(e - a, b - a)}},
            {"circle, point", {ToLine(e - a, up)}},
            {"plane, plane", {toPlane}},
            {"planes cross", {Degrees(normal, -Normal(A, B, E))}},
            {"plane, edge", {b.x, b.y, b.z, 90 - Degrees(normal, b - e)}},
            {"point, point", {(e - a).length()}}};
        // Lines that cross have two angles; the place of the label chooses.
        const Numbers crossing = Read("lines meet");
        ASSERT_EQ(crossing.size(), 1u);
        // Comparing the distance from 90 accepts either angle. At rest they are about 59.49 and
        // 120.51, both 30.51 away from 90.
        EXPECT_NEAR(std::abs(90 - crossing[0]), std::abs(90 - Degrees(b - a, e - a)), 2e-3);
        for (const auto& [name, numbers] : expected) {
            const Numbers shown = Read(name);
            // Must hold before the loop indexes both lists. A name that is not found reads as an
            // empty list and fails here.
            ASSERT_EQ(shown.size(), numbers.size()) << name;
            for (std::size_t i = 0; i < numbers.size(); ++i)
                EXPECT_NEAR(shown[i], numbers[i], 2e-5 + 2e-5 * std::abs(numbers[i])) << name;
        }
    }
    static Numbers Coordinates(const sglVec3d& point) { return {point.x, point.y, point.z}; }
    /// The numbers in a label.
    Numbers Read(const char* name) {
        auto* const measurement = Find<CLitQuotation>(name);
        if (!measurement) return {};
        // A chain has a text for each dimension, and the first is the one checked. For other
        // drawables this is null and the measurement's own text is used.
        auto* const chain = measurement->GetDrawableAs<CLitDrawQuotationProjected>();
        const QString text =
            chain ? chain->UpdateDimension(0)->m_shown : measurement->GetTextString();
        // Only numbers with a decimal point count, so whole numbers in a label are skipped. The
        // sign matters for coordinates and for the angle of an edge to a plane.
        static const QRegularExpression s_number("-?\\d+\\.\\d+");
        Numbers numbers;
        for (const QRegularExpressionMatch& match : s_number.globalMatch(text))
            numbers.push_back(match.captured().toDouble());
        return numbers;
    }

    LitRef<CLitActorMesh> m_part;
    /// The part and its groups, from the inside out.
    std::vector<LitRef<CLitKAssyGroup>> m_nodes;
    // Runs parallel to m_nodes. Until the first Place it holds default matrices, with which W must
    // return points unchanged.
    std::array<sglMatrixf, 4> m_placement;
};

} // namespace

// Measures at rest and moves afterwards, so the labels have to be brought up to date by the change
// of placement.
TEST_P(LitMeasuredValuesTest, FollowThePart) {
    MeasureAll();
    ExpectAll();
    Place(GetParam());
    ExpectAll();
    // What was measured stays where the part is at rest.
    for (const LitRef<CLitKAssyGroup>& node : m_nodes)
        node->CaptureNeutralSet();
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({m_part.get()});
    Look();
    ExpectAll();
    // Brings the part back, which Place needs for the next step.
    GetHistory().Undo();
    Look();
    // Where the world's coordinates are far coarser than what is shown.
    constexpr sglVec3f FAR_AWAY{3000, 2000, 500};
    Placement far = GetParam();
    // Multiplied from the left, so the shift comes after everything else and the shape of the part
    // is unaffected.
    far.matrices.back() = sglMatrixf::translation(FAR_AWAY) * far.matrices.back();
    Place(far);
    // Two of the chain's places are not on the part, so the measurement is moved by the same
    // amount.
    Move(*Find<CLitQuotation>("chain"), FAR_AWAY);
    ExpectAll();
}

// The reverse order of FollowThePart: the nodes are already placed when the measurements are made,
// so they start from world points of a turned, mirrored or stretched part.
TEST_P(LitMeasuredValuesTest, AreTakenOfThePartAndSaved) {
    Place(GetParam());
    MeasureAll();
    ExpectAll();
    SaveAndReopen();
    ExpectAll();
}

TEST_P(LitMeasuredValuesTest, CirclesFollowThePartUnlessItMakesThemEllipses) {
    constexpr float RADIUS = 0.2f;
    const Surveyor::Place circle{m_part.get(), CLitFrame(A, X, Y)};
    // Two opposite ends and a point halfway between them: a half circle, whose length is pi times
    // the radius.
    const LitArcPoints half{A + X * RADIUS, A - X * RADIUS, A + Y * RADIUS, {}};
    const auto setRadius = [](CLitQuotationCircle& measurement) { measurement.SetRadius(RADIUS); };
    m_surveyor->Add<CLitQuotationDiameter>("diameter", {circle}, C, setRadius);
    m_surveyor->Add<CLitQuotationRadius>("radius", {circle}, C, setRadius);
    m_surveyor->Add<CLitQuotationArc>(
        "arc", {{m_part.get(), LitMeasuredArc::Fit(half)->m_frame}}, C,
        [&](CLitQuotationArc& measurement) { measurement.FitArc(half); });
    // The measurements above were made at rest, so they could use the part's own coordinates
    // without W.
    Place(GetParam());
    const auto expectAll = [&] {
        const sglVec3d x = W(A + X) - W(A), y = W(A + Y) - W(A);
        // A circle stays one only if the images of X and Y are equally long and perpendicular.
        // "stretched" makes them 1 and 2 long, so no number may be shown; "scaled" makes both 2 *
        // 0.7 = 1.4, and the diameter of 0.4 must read 0.56.
        const bool isRound = std::abs(x.length() - y.length()) < 1e-4 && std::abs(x.dot(y)) < 1e-4;
        for (const auto& [name, length] : {std::pair{"diameter", 2 * RADIUS},
                                           {"radius", RADIUS},
                                           {"arc", std::numbers::pi_v<float> * RADIUS}}) {
            const Numbers shown = Read(name);
            ASSERT_EQ(shown.size(), isRound) << name;
            for (const double number : shown)
                EXPECT_NEAR(number, length * x.length(), 5e-5) << name;
        }
    };
    expectAll();
    SaveAndReopen();
    expectAll();
    // The other half of a circle is just as long, so the same numbers are expected.
    Find<CLitQuotationArc>("arc")->SetComplementary();
    expectAll();
}

TEST_P(LitMeasuredValuesTest, DrawnEdgesAndArcsStayOnThePart) {
    // As far from the plate's centre as its corners are, so B, top and A lie on one circle around
    // the origin. The arc covers 270 degrees, with top in its middle.
    const sglVec3f top{0, 0.2f * std::numbers::sqrt2_v<float>, 0};
    const LitArcPoints points{B, A, top, {}};
    const Surveyor::Place start{m_part.get(), LitMeasuredArc::Fit(points)->m_frame};
    const auto* const arc = m_surveyor->Add<CLitQuotationArc>(
        "arc", {start}, C, [&](CLitQuotationArc& measurement) { measurement.FitArc(points); });
    AddObjects("edges", {CLitDrawGeneric::LIT_GENERIC_EDGE, CLitDrawGeneric::LIT_GENERIC_EDGE},
               {Line(A, B), Line(D, C)});
    const CLitQuotation& edges = *Find<CLitQuotation>("edges");
    auto& drawable = *edges.GetDrawableAs<CLitDrawQuotationBetweenObjects>();
    // AddObjects sets only the types. The length is that of the plate's sides, which puts the
    // middle of each drawn edge at x = 0.
    drawable.m_generics[0].m_length = drawable.m_generics[1].m_length = 0.4f;
    Place(GetParam());

    // The drawn point is in the measurement's own frame and the place in the part's, so both are
    // taken to the world before they are compared.
    const auto expectAt = [&](const CLitActor& measurement, const sglVec3f& drawn,
                              const sglVec3f& place) {
        EXPECT_LT(measurement.GetWorldFrame().PointToGlobal(drawn).distance(sglVec3f(W(place))),
                  1e-4);
    };
    for (const std::size_t i : {0u, 1u})
        expectAt(edges, drawable.m_generics[i].GetCharacteristicPoint(drawable.m_frames[i]),
                 {0, i ? 0.2f : -0.2f, 0});
    const auto& bow = *arc->GetDrawableAs<CLitDrawQuotationArc>();
    // The arc is checked only where it has a scale, which its points need before they match the
    // part's size.
    if (bow.m_scale)
        expectAt(*arc, bow.GetArc()->GetPoint(bow.GetArc()->m_fSweep / 2) * *bow.m_scale, top);
}

INSTANTIATE_TEST_SUITE_P(Placements, LitMeasuredValuesTest, testing::ValuesIn(PLACEMENTS),
                         [](const auto& placement) {
                             // GoogleTest allows no spaces in these names, so "mirrored group"
                             // becomes "mirroredgroup". The names must still differ from one
                             // another afterwards.
                             return QString(placement.param.name).remove(u' ').toStdString();
                         });
