/*
 * Builds two equal plates with a cut corner and two bores, measures them in batches, and makes a
 * view for each batch. After a batch, addShot takes its measurements from the surveyor with
 * HideNew, so the order of measuring and adding shots decides which view shows what. The
 * photographer takes the views at the end, starting with the groups that stood in the scene before
 * the plates. Sizes come from shared constants, which feed the mesh as well as the values written
 * on the labels.
 */
#include "engine/measurements/arcs/LitQuotationAngle.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/measurements/distances/LitDrawActorBBox.h"
#include "engine/measurements/distances/LitQuotationBetweenObjects.h"
#include "engine/measurements/distances/LitQuotationCircles.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationLines.h"
#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/measurements/values/LitQuotationGDT.h"
#include "engine/measurements/values/LitQuotationMultiplePoints.h"
#include "engine/measurements/values/LitQuotationProperty.h"
#include "samples/sample/Photographer.h"
#include "samples/sample/Surveyor.h"
#include "samples/sample/Workshop.h"
#include "samples/showcase/Showcase.h"

namespace {

// Sizes are measured from the plate's corner at (0, 0, 0): X along the length, Y along the depth,
// Z up. CHAMFER is what the cut takes off both sides of the far corner.
constexpr float PLATE_LENGTH = 140, PLATE_DEPTH = 80, PLATE_HEIGHT = 20, CHAMFER = 30;
// Both are radii, not diameters.
constexpr float LARGE_BORE = 16, SMALL_BORE = 9;
// The centres lie at the height of the top face, so they serve directly as points on it; the mesh
// uses their x and y alone.
constexpr sglVec3f LARGE_CENTER{35, 40, PLATE_HEIGHT}, SMALL_CENTER{95, 25, PLATE_HEIGHT};
constexpr sglVec3f ALONG{1, 0, 0}, ACROSS{0, 1, 0}, UPWARDS{0, 0, 1};
// The rectangle less the corner triangle and the two bores: 11200 - 450 - 337 × PI, about 9691.3.
// Labels are written from this value, so it must change together with the outline in
// AddMeasuredPlates.
constexpr float PLATE_AREA = PLATE_LENGTH * PLATE_DEPTH - CHAMFER * CHAMFER / 2 -
                             PI * (LARGE_BORE * LARGE_BORE + SMALL_BORE * SMALL_BORE);

/// One of the plates; points are given from its corner.
struct Plate {
    // Goes through the part's world frame, so the part must already stand in its place when a
    // point is asked for.
    sglVec3f At(const sglVec3f& point) const {
        return m_pPart->GetWorldFrame().PointToGlobal(point);
    }
    Surveyor::Place Point(const sglVec3f& point) const {
        return Surveyor::Point(m_pPart, At(point));
    }
    // The start is converted to world coordinates but the direction is passed on as it is, here
    // and in Face. That fits plates that are shifted and not turned, as AddMeasuredPlates places
    // them.
    Surveyor::Place Line(const sglVec3f& start, const sglVec3f& direction) const {
        return Surveyor::Line(m_pPart, At(start), direction);
    }
    Surveyor::Place Face(const sglVec3f& point, const sglVec3f& normal) const {
        return Surveyor::Face(m_pPart, At(point), normal);
    }

    // Not owned; a Plate must not outlive the part.
    CLitActor* m_pPart;
};

// Returns a callback for Surveyor::Add. The sizes are captured by value, since the callback runs
// after this function has returned, and they must be in the order of the places given to Add. The
// measurement's drawable has to be a CLitDrawQuotationBetween.
auto WithSizes(float first, float second) {
    return [=](CLitQuotation& measurement) {
        measurement.GetDrawableAs<CLitDrawQuotationBetween>()->m_sizes = {first, second};
    };
}

// Works for any measurement type with SetPreString and SetValue. The caption is kept as a pointer,
// so it has to outlive the callback, as the string literals passed here do.
auto WithValue(const char* caption, float value) {
    return [=](auto& measurement) {
        measurement.SetPreString(QLatin1String(caption));
        measurement.SetValue(value);
    };
}

void MeasureShape(Surveyor& surveyor, const Plate& plate) {
    constexpr float L = PLATE_LENGTH, D = PLATE_DEPTH, H = PLATE_HEIGHT;
    // The place holds a start and a direction but no end, so the callback supplies the length. The
    // tolerance, a plus-minus sign and 0.1, goes into the middle position.
    surveyor.Add<CLitQuotationLinear>("Length", {plate.Line({0, 0, 0}, ALONG)},
                                      plate.At({L / 2, -30, 0}), [](CLitQuotationLinear& length) {
                                          length.SetLength(L);
                                          length.SetSymbol(LIT_SYMBOL_MIDDLE,
                                                           LIT_SYMBOL_PLUS_MINUS);
                                          length.SetSymbolString(LIT_SYMBOL_MIDDLE, "0.1");
                                      });
    // Needs no callback: the two points are 80 apart and fix the distance themselves.
    surveyor.Add<CLitQuotationBetweenPoints>(
        "Depth", {plate.Point({0, 0, H}), plate.Point({0, D, H})}, plate.At({-30, D / 2, H}));
    // A face place gives the bore's centre and axis direction but not its size, so the callback
    // sets it. SetRadius gets 16 here too, although the label is for a diameter.
    surveyor.Add<CLitQuotationDiameter>("Large bore", {plate.Face(LARGE_CENTER, UPWARDS)},
                                        plate.At({35, 110, H}), [](CLitQuotationCircle& bore) {
                                            bore.SetRadius(LARGE_BORE);
                                            bore.SetPreSymbol(LIT_SYMBOL_DIAMETER);
                                        });
    surveyor.Add<CLitQuotationRadius>("Small bore", {plate.Face(SMALL_CENTER, UPWARDS)},
                                      plate.At({160, -15, H}), [](CLitQuotationCircle& bore) {
                                          bore.SetRadius(SMALL_BORE);
                                          bore.SetPreString("R =");
                                      });
    // The ends of the chamfer, (110, 80) and (140, 50), come first and the corner it cuts off,
    // (140, 80), last. That corner is a point in space, not on the plate.
    surveyor.Add<CLitQuotationAngle>("Chamfer",
                                     {plate.Point({L - CHAMFER, D, H}),
                                      plate.Point({L, D - CHAMFER, H}), plate.Point({L, D, H})},
                                     plate.At({L + 45, D - 25, H}));
}

void MeasureFeatures(Surveyor& surveyor, const Plate& plate) {
    constexpr float L = PLATE_LENGTH, D = PLATE_DEPTH, H = PLATE_HEIGHT;
    // The order, large then small, must match the radii passed to WithSizes. The label stands
    // above the middle between the centres: (35 + 95) / 2 = 65 and (40 + 25) / 2 = 32.5.
    const std::vector bores{plate.Face(LARGE_CENTER, UPWARDS), plate.Face(SMALL_CENTER, UPWARDS)};
    surveyor.Add<CLitQuotationBetweenAxis>("Between axes", bores, plate.At({65, 32.5f, H + 50}),
                                           WithSizes(LARGE_BORE, SMALL_BORE));
    // The two normals point out of the plate, down at the bottom and up at the top. Both points
    // share x and y, so they are exactly the thickness, 20, apart.
    surveyor.Add<CLitQuotationBetweenPlanes>(
        "Thickness", {plate.Face({L - 10, 10, 0}, -UPWARDS), plate.Face({L - 10, 10, H}, UPWARDS)},
        plate.At({L + 35, 10, H / 2}));
    // The edges stand upright at both ends of the front side, so the size of each is the plate's
    // height.
    surveyor.Add<CLitQuotationBetweenLines>(
        "Between edges", {plate.Line({0, 0, 0}, UPWARDS), plate.Line({L, 0, 0}, UPWARDS)},
        plate.At({L / 2, -30, 0}), WithSizes(H, H));
    // The back edge ends where the chamfer starts, so its size is 140 - 30 = 110; the point has
    // size 0. The centre lies 80 - 40 = 40 from the edge.
    surveyor.Add<CLitQuotationLinePoint>("Edge to bore",
                                         {plate.Line({0, D, H}, ALONG), plate.Point(LARGE_CENTER)},
                                         plate.At({-30, 60, H}), WithSizes(L - CHAMFER, 0));
}

void MeasureBores(Surveyor& surveyor, const Plate& plate) {
    constexpr float L = PLATE_LENGTH, D = PLATE_DEPTH, H = PLATE_HEIGHT;
    surveyor.Add<CLitQuotationBetweenCentres>(
        "Between centres", {plate.Face(LARGE_CENTER, UPWARDS), plate.Face(SMALL_CENTER, UPWARDS)},
        plate.At({52, -20, H}), WithSizes(LARGE_BORE, SMALL_BORE));
    // The end face reaches from y = 0 to 50, where the chamfer starts, so y = 25 lies on it. The
    // small bore's centre is 140 - 95 = 45 away.
    surveyor.Add<CLitQuotationPlanePoint>(
        "Face to bore", {plate.Face({L, 25, H / 2}, ALONG), plate.Point(SMALL_CENTER)},
        plate.At({118, 25, H + 35}));
    // Two opposite points of the large bore's edge, (19, 40) and (51, 40), and (35, 56) between
    // them, give a half circle about 50.3 long. The fourth entry is left at zero.
    const LitArcPoints arc{plate.At(LARGE_CENTER - ALONG * LARGE_BORE),
                           plate.At(LARGE_CENTER + ALONG * LARGE_BORE),
                           plate.At(LARGE_CENTER + ACROSS * LARGE_BORE), sglVec3f()};
    // The callback refers to arc, a local, so it must run before this function returns.
    surveyor.Add<CLitQuotationArc>("Arc", {Surveyor::Point(plate.m_pPart, arc[LIT_ARC_START])},
                                   plate.At({40, D + 15, H + 25}),
                                   [&](CLitQuotationArc& measurement) {
                                       measurement.FitArc(arc);
                                       measurement.SetPreString("Length =");
                                   });
    // Entry 1 of m_generics belongs to the second place, the upright line. It is marked as an edge
    // and given its length, the plate's height, which the place itself doesn't hold.
    surveyor.Add<CLitQuotationBetweenObjects>(
        "Between objects", {plate.Point({0, 0, 0}), plate.Line({0, D, 0}, UPWARDS)},
        plate.At({-30, D / 2, 0}), [](CLitQuotation& measurement) {
            measurement.GetDrawableAs<CLitDrawQuotationBetweenObjects>()->m_generics[1] = {
                CLitDrawGeneric::LIT_GENERIC_EDGE, H, {}};
        });
}

void LabelPlate(Surveyor& surveyor, const Plate& plate) {
    constexpr float L = PLATE_LENGTH, D = PLATE_DEPTH, H = PLATE_HEIGHT;
    surveyor.Add<CLitQuotationCoord>("Corner", {plate.Point({0, 0, H})}, plate.At({-75, 0, H}));
    surveyor.Add<CLitQuotationGDT>("Flatness", {plate.Point({20, 70, H})},
                                   plate.At({-30, D, H + 35}), [](CLitQuotation& tolerance) {
                                       constexpr std::int32_t FLATNESS = 2;
                                       tolerance.SetPreSymbol(FLATNESS);
                                       tolerance.SetPreString("|0.05|A");
                                   });
    // The value is worked out here and not by the measurement: about 9691.3 × 20 = 193826. The
    // point merely says where on the plate the label is attached.
    surveyor.Add<CLitQuotationVolume>("Volume", {plate.Point({70, 60, H})},
                                      plate.At({70, D, H + 45}),
                                      WithValue("Volume =", PLATE_AREA * H));
    surveyor.Add<CLitQuotationArea>("Area", {plate.Point({120, 40, H})},
                                    plate.At({L - 20, D, H + 15}), WithValue("Area =", PLATE_AREA));
    // Three points, and where the labels of their dimensions stand.
    surveyor.Add<CLitQuotationProjected>(
        "Chain",
        {plate.Point({0, 0, 0}), plate.Point({LARGE_CENTER.x, 0, 0}), plate.Point({L, 0, 0}),
         Surveyor::Point(nullptr, {0.5f, 0, -25}), Surveyor::Point(nullptr, {0.5f, 0, -25}),
         Surveyor::Point(nullptr, {})},
        plate.At({}));
}

void AddTotals(Surveyor& surveyor, CLitVornic& core, const Plate& first, const Plate& second) {
    constexpr float L = PLATE_LENGTH, D = PLATE_DEPTH, H = PLATE_HEIGHT;
    // Gives a point on each plate at the same y, 10 from the ends that face each other. With the
    // plates at x = 200 and 400 these are at x = 330 and 410.
    const auto onBoth = [&](float y) {
        return std::vector{first.Point({L - 10, y, H}), second.Point({10, y, H})};
    };
    // The sums are passed in as twice the value of one plate, which holds because both plates
    // share one shape.
    surveyor.Add<CLitQuotationVolumeMultiplePoints>(
        "Total volume", onBoth(45), first.At({L + 10, D, H + 70}),
        WithValue("Total volume =", 2 * PLATE_AREA * H));
    surveyor.Add<CLitQuotationAreaMultiplePoints>("Total area", onBoth(25),
                                                  first.At({L + 20, 30, H + 35}),
                                                  WithValue("Total area =", 2 * PLATE_AREA));
    surveyor.Add<CLitQuotationPipeLengthMultiplePoints>(
        "Total length", onBoth(0), first.At({L + 20, -40, 0}), WithValue("Total length =", 2 * L));
    surveyor.Add<CLitQuotationPipeLength>("Edge", {first.Point({L / 3, 0, 0})},
                                          first.At({0, -45, 0}), WithValue("Length =", L));

    // The box isn't made by Surveyor::Add, so it has to be entered by hand below to be among the
    // measurements. Two opposite corners of the second plate set its extent.
    const auto box = CreateMeasurement<CLitActorBBox>(&core);
    box->SetCorners(second.At({}), second.At({L, D, H}));
    box->GetDrawable()->m_bShowQuotation = box->GetDrawable()->m_bShowVolume = true;
    surveyor.Enter(*box, "Overall size");
}

} // namespace

// aside is a group with a view of its own; it is left out of the first view. It may be null, and
// then nothing is left out and that last view isn't made.
void AddMeasuredPlates(CLitVornic& core, Workshop& workshop, CLitKAssyGroup* aside) {
    constexpr Finish STEEL{0.62f, 0.66f, 0.72f, 0.5f};
    const auto bore = [](const sglVec3f& center, float radius) {
        return MakeCircle(radius, 72, {center.x, center.y});
    };
    // The outline runs counter-clockwise, with the chamfer from (140, 50) to (110, 80), and the
    // bores are cut as holes.
    const Mesh mesh =
        Extrude({{0, 0},
                 {PLATE_LENGTH, 0},
                 {PLATE_LENGTH, PLATE_DEPTH - CHAMFER},
                 {PLATE_LENGTH - CHAMFER, PLATE_DEPTH},
                 {0, PLATE_DEPTH}},
                {bore(LARGE_CENTER, LARGE_BORE), bore(SMALL_CENTER, SMALL_BORE)}, 0, PLATE_HEIGHT);
    const Workshop::Shape shape = workshop.MakeShape("Plate", mesh, STEEL, {"SC-3", "Steel"});
    // Collected before the plates' group is added, or the plates would appear in the first view as
    // well. Children that aren't groups are skipped.
    Photographer::Nodes before;
    for (CLitAssyNode& node : core.GetSceneManager()->GetAssyRoot()->GetChildren())
        if (CLitKAssyGroup* const child = node.AsKGroup(); child && child != aside)
            before.emplace_back(child);
    const auto group = workshop.AddGroup(*core.GetSceneManager()->GetAssyRoot(), "Measured plates");
    std::vector<Plate> plates;
    // The name uses the number of plates so far, so the plates become "Plate 1" and "Plate 2".
    for (const float x : {200.0f, 400.0f})
        plates.push_back({workshop
                              .AddPart(*group, QStringLiteral("Plate %1").arg(plates.size() + 1),
                                       shape, sglMatrixf::translation({x, -40, 0}))
                              .get()});
    LitActorList actors;
    // Takes in the group with both plates at once, before anything is measured on them.
    core.GetSceneManager()->TakeIn({group.get()}, actors);

    Surveyor surveyor(core);
    std::vector<Photographer::Shot> shots;
    // HideNew runs at the moment of the call, so this must follow directly after the measurements
    // that the view is to show.
    const auto addShot = [&](const char* name, const Photographer::Nodes& subject) {
        shots.push_back({.m_name = name,
                         .m_side = {0.25f, -1, 1.1f},
                         .m_subject = subject,
                         .m_shown = subject,
                         .m_notes = surveyor.HideNew()});
    };
    // A reference into the vector, which must not grow from here on.
    const Plate& plate = plates[0];
    MeasureShape(surveyor, plate);
    addShot("Lengths, bores and angles", {plate.m_pPart});
    MeasureFeatures(surveyor, plate);
    addShot("Axes, edges and faces", {plate.m_pPart});
    MeasureBores(surveyor, plate);
    addShot("Centres and arcs", {plate.m_pPart});
    LabelPlate(surveyor, plate);
    addShot("Values and chains", {plate.m_pPart});
    AddTotals(surveyor, core, plate, plates[1]);
    addShot("Totals", {group});
    if (aside) addShot("Shapes and tolerances", {aside});

    Photographer photographer(core);
    // The hot spot made in AddShapes links to a view by this name, so the two texts must change
    // together.
    Photographer::Shot first{.m_name = "Curves and marks", .m_side = {0.6f, -1, 0.7f}};
    first.m_subject = first.m_shown = before;
    photographer.Take(first);
    for (const Photographer::Shot& shot : shots)
        photographer.Take(shot);
    photographer.Finish();
}
