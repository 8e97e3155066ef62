/*
 * Checks polylines and paths drawn in the scene: their points, look, length, dragging, copies,
 * saved documents and vector output. Most tests make a curve through AddMark or AddStairs, change
 * it by undoable properties or by mouse moves in the window, and compare world points or the text
 * of Describe before and after. What is worked out while drawing, such as measured lengths and
 * animated paths, is read only after a redraw or a call that brings the scene up to date. Many
 * cases undo their change at once, so that the next one starts from the same curve.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/values/LitQuotationProperty.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitCamera.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/annotations/MarkFixture.h"

#include <QRegularExpression>

class Curves : public MarkFixture {
protected:
    using Polyline = CLitActorCurvePolyline;
    using Points = std::vector<sglVec3f>;

    // The polyline keeps its points in the curve's own frame. Comparing them in the world lets a
    // test ignore whether a drag changed the frame or the points.
    static Points GetWorldPoints(const Polyline& curve) {
        Points points = curve.GetPolyline()->m_vPoints;
        for (sglVec3f& point : points)
            point = curve.GetWorldFrame().PointToGlobal(point);
        return points;
    }
    /// The copy of a curve has its own anchors.
    static std::string DescribeWithoutOwners(const Polyline& curve) {
        // Cuts out the attribute with its value, so that the rest of both descriptions can be
        // compared word for word.
        static const QRegularExpression owner(" AttachId=\"[^\"]*\"");
        return QString::fromStdString(Describe(curve)).remove(owner).toStdString();
    }
    // Lower step, riser and upper step, each one unit long. The riser stands at x = 0 and the
    // anchors are numbered 0 to 3 from the left.
    LitRef<Polyline> AddStairs() {
        return AddMark<Polyline>({{-1, -0.5f, 0}, {0, -0.5f, 0}, {0, 0.5f, 0}, {1, 0.5f, 0}});
    }
};

TEST_F(Curves, CopiesAndSavedDocumentsKeepOrderAndLook) {
    const auto curve = AddStairs();
    // Swaps both ends, so that anchor numbers and places in the line differ. A copy that went by
    // numbers would get other points.
    curve->SetAnchorOrder({3, 1, 2, 0});
    for (const QStringView key : {u"ActorCurve.Smooth", u"ActorCurve.Fill", u"ActorCurve.Border",
                                  u"ActorCurve.UseHiddenStyle"})
        Set<CLitProp<bool>>(*curve, key, true);
    Set<CLitProp<bool>>(*curve, u"Text.StayOnTop", false);
    Set<CLitPropEnum>(*curve, u"ActorCurve.Line.Type.Interface", 8u);
    // Choices 2 and 4 are set and 1 and 3 left as they are, so the list of shapes has to close up
    // to 4, 7.
    Set<CLitPropEnum>(*curve, u"ActorCurve.Motif.Choice.2", 4u);
    Set<CLitPropEnum>(*curve, u"ActorCurve.Motif.Choice.4", 7u);
    Set<CLitPropEnum>(*curve, u"ActorCurve.BackLine.Type.Interface", 7u);
    Set<CLitPropString>(*curve, u"Actor.CurveLine.BackStipplingMotif", "3 1");

    const LitRef<CLitVornic> reopened = Reopen();
    const LitRef<Polyline> copy = LitClone(*curve);
    // The copy in memory and the one read from the saved document have to pass the same checks.
    for (const Polyline* twin : {copy.get(), FindTwin(*reopened, *curve)}) {
        ASSERT_TRUE(twin);
        EXPECT_EQ(twin->GetPolyline()->m_vPoints, curve->GetPolyline()->m_vPoints);
        EXPECT_EQ(twin->GetPolyline()->m_motifs.m_vShapes, (std::vector{4, 7}));
        EXPECT_EQ(DescribeWithoutOwners(*twin), DescribeWithoutOwners(*curve));
    }
}

TEST_F(Curves, TheRouteOfACopiedAssemblyRunsBetweenItsOwnPoints) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetName("Pump");
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
    const auto curve = AddStairs();
    group->AddChild(curve.get());
    for (const auto& [id, anchor] : curve->GetAnchorMap()) {
        // Ties each anchor to the curve itself, so that the reference leads from inside the group
        // to inside the group.
        anchor->SetOwner(curve.get(), false);
        curve->AddNeutralProperty(CLitPropAnchor::GetIDOf(id));
    }
    const LitRef<CLitVornic> reopened = Reopen();

    CLitSceneManager& scene = *reopened->GetSceneManager();
    // Copies made between these two calls belong together, and the owners are looked at only after
    // EndClone. They have to lead to the copied route, not back to the original.
    scene.BeginClone();
    const auto copy = LitClone(*scene.FindNodeByPath("Pump"));
    scene.EndClone();
    auto* const route = dynamic_cast<Polyline*>(copy->AsGroup()->FindChild(curve->GetName()));
    ASSERT_TRUE(route);
    EXPECT_EQ(route->GetAnchorMap().size(), 4u);
    for (const auto& [id, anchor] : route->GetAnchorMap())
        EXPECT_EQ(anchor->GetOwner(), route);
}

TEST_F(Curves, ChoosingALineTypeIsOneStepAndChangesWhatIsOffered) {
    const auto curve = AddStairs();
    const std::string before = Describe(*curve);
    // One undo has to return to this count, which shows that choosing the type took a single step
    // although it changes several settings.
    const std::size_t steps = GetHistory().GetDoneCount();
    Set<CLitPropEnum>(*curve, u"ActorCurve.Line.Type.Interface", 8u);
    // A line of motifs has a motif size but no line width, and the back line loses its colour as
    // well.
    EXPECT_TRUE(ListKeys(*curve).contains("ActorCurve.Motif.Size"));
    EXPECT_FALSE(ListKeys(*curve).contains("ActorCurve.Line.Width"));
    EXPECT_FALSE(ListKeys(*curve).contains("ActorCurve.BackLine.Color"));
    GetHistory().Undo();
    EXPECT_EQ(GetHistory().GetDoneCount(), steps);
    EXPECT_EQ(Describe(*curve), before);
    // Undoing has to leave no trace in the saved document either.
    EXPECT_EQ(Describe(*FindTwin(*Reopen(), *curve)), before);
}

TEST_F(Curves, TheLengthIsThatOfTheDrawnLineInTheWorld) {
    const auto curve = AddMark<Polyline>({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}, {0, 4, 0}});
    CLitFrame doubled;
    // Makes the curve twice as large in the world, while its own points stay as they are.
    doubled.SetFromXAndYAxes({}, {2, 0, 0}, {0, 2, 0}, false);
    curve->SetLocalFrame(doubled);
    // The line is 3 + 4 + 3 = 10 long in its own frame, hence 20 in the world.
    EXPECT_FLOAT_EQ(curve->GetCurveLength(), 20);
    sglVec3f middle;
    ASSERT_TRUE(curve->GetCurveMidPoint(middle));
    // Half of 10 leads 3 along the first side and 2 up the second, to (3, 2), which the frame
    // turns into (6, 4). The middle comes back in the curve's frame.
    EXPECT_EQ(curve->GetWorldFrame().PointToGlobal(middle), (sglVec3f{6, 4, 0}));
    // Two strips of two points each drop the side between them. What is left is 3 + 3 = 6, doubled
    // 12.
    curve->GetPolyline()->m_vStripCounts = {2, 2};
    EXPECT_FLOAT_EQ(curve->GetCurveLength(), 12);
}

TEST_F(Curves, AMeasuredLengthFollowsTheShapeOfTheLine) {
    const auto curve = AddMark<Polyline>({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}});
    const auto& label = *Surveyor(*m_core).Add<CLitQuotationPipeLength>(
        "Length", {Surveyor::Point(curve.get(), {})}, {0, 1, 0});
    // The label takes up a new length while drawing, so each reading needs a redraw first.
    const auto read = [&] {
        m_viewport->RedrawNow();
        return label.GetTextString();
    };
    EXPECT_EQ(read(), "7.00 mm");
    // The open line is 3 + 4 = 7 long. Closing it adds the slanted side of 5, and filling closes
    // it as well. Smoothing makes it bulge a little beyond 7.
    for (const auto& [key, length] : {std::pair(u"ActorCurve.Close", "12.00 mm"),
                                      {u"ActorCurve.Fill", "12.00 mm"},
                                      {u"ActorCurve.Smooth", "7.15 mm"}}) {
        Set<CLitProp<bool>>(*curve, key, true);
        EXPECT_EQ(read(), length);
        GetHistory().Undo();
        EXPECT_EQ(read(), "7.00 mm");
    }
}

TEST_F(Curves, HandlesBodyAndSegmentsAreDraggedInOneStep) {
    const auto curve = AddStairs();
    // Pulls the last handle, so only the last point may follow.
    ExpectUndoableDrag(*curve, Pixel({1, 0.5f, 0}), Pixel({1.5f, 0.8f, 0}));
    EXPECT_TRUE(AreNear({GetWorldPoints(*curve).back()}, {{1.5f, 0.8f, 0}}, 0.02));
    GetHistory().Undo();

    // Near the lower end of the riser: that end slides along the lower step.
    ExpectUndoableDrag(*curve, Pixel({0, -0.2f, 0}), Pixel({0.4f, 0, 0}), Qt::AltModifier);
    // The pointer moves by (0.4, 0.2), but only the 0.4 along the lower step counts. The last
    // point shifts by the same amount, so the riser stays upright and the upper step keeps its
    // length of 1.
    EXPECT_TRUE(AreNear(GetWorldPoints(*curve),
                        {{-1, -0.5f, 0}, {0.4f, -0.5f, 0}, {0.4f, 0.5f, 0}, {1.4f, 0.5f, 0}},
                        0.02));
    GetHistory().Undo();

    const std::string before = Describe(*curve);
    // Alt is held only at the start. As it is missing at the move and the release, the curve has
    // to be back where it was.
    Pull(Pixel({0, -0.2f, 0}), Pixel({0.4f, 0, 0}), Qt::AltModifier);
    MoveTo(Pixel({0.4f, 0, 0}));
    Release(Pixel({0.4f, 0, 0}));
    EXPECT_EQ(Describe(*curve), before) << "released without Alt";

    // Without Alt, a press on the middle of the riser takes hold of the whole curve.
    ExpectUndoableDrag(*curve, Pixel({0, 0, 0}), Pixel({0.3f, 0.2f, 0}));
}

TEST_F(Curves, HandlesStayOnTheLineWhateverTheDocumentAttachesThemTo) {
    const auto part = AddPart(-1);
    // Shifted and turned by a quarter, so that coordinates mistaken for those of the part would
    // land visibly elsewhere.
    part->SetLocalFrame(CLitFrame({0.5f, 0.3f, 0}, {0, 1, 0}, {-1, 0, 0}));
    for (CLitActor* const owner : std::initializer_list<CLitActor*>{nullptr, part.get()}) {
        const auto curve = AddStairs();
        for (const auto& [id, anchor] : curve->GetAnchorMap()) {
            // Works on a copy, so that the live anchor changes only through the reset to the
            // neutral value below.
            const LitRef<CLitAnchor> stored = LitClone(*anchor);
            stored->SetOwner(owner);
            curve->SetNeutralValue(LitMake<CLitPropAnchor>(*stored).get());
            curve->ResetToNeutral(CLitPropAnchor::GetIDOf(id));
        }
        // Saved as they came, and no view takes them for moved.
        const auto expectAttached = [&] {
            for (const auto& [id, anchor] : curve->GetAnchorMap()) {
                const std::int32_t key = CLitPropAnchor::GetIDOf(id);
                const auto present = curve->GetPropertyById(key);
                const auto getOwner = [](const CLitProperty* value) {
                    return dynamic_cast<const CLitPropAnchor&>(*value).GetValue().GetOwnerHandle();
                };
                const LitRef<CLitHandle> kept = getOwner(curve->GetNeutralProperty(key));
                // An anchor without owner may have no handle at all, which counts as no owner.
                EXPECT_EQ(kept ? kept->GetTarget() : nullptr, owner);
                // The value in use and the neutral one have to share the same handle.
                EXPECT_EQ(getOwner(present.get()), kept);
            }
        };
        expectAttached();
        m_core->GetSelectionManager()->Select(curve.get());
        // Takes the upper step by its middle and moves the whole curve by (0.1, -0.3), which
        // brings its end from (1, 0.5) to (1.1, 0.2).
        Drag(Pixel({0.5f, 0.5f, 0}), Pixel({0.6f, 0.2f, 0}));
        m_viewport->RedrawNow();
        const sglVec3f end{1.1f, 0.2f, 0}, dropped{1.5f, -0.4f, 0};
        EXPECT_TRUE(AreNear({GetWorldPoints(*curve).back()}, {end}, 0.02));
        // This time the end handle itself is pulled, from where the curve now shows it. If handles
        // and line had parted, the press would miss.
        Drag(Pixel(end), Pixel(dropped));
        EXPECT_TRUE(AreNear({GetWorldPoints(*curve).back()}, {dropped}, 0.02));
        expectAttached();
        // The curve of the next round begins in the same place, so this one must not catch its
        // mouse presses.
        GetManager().SetActorVisibilityMode(curve.get(), LIT_MODE_HIDDEN);
    }
}

TEST_F(Curves, KeepTheirPointsWhenThePartThatTheyAreAttachedToIsDeleted) {
    const LitRef<CLitVornic> document = m_core; // outlives its part and curve
    const auto part = AddPart(-1);
    part->SetLocalFrame(CLitFrame({0.5f, 0.3f, 0}, {0, 1, 0}, {-1, 0, 0}));
    const auto curve = AddMark<Polyline>({{-1, 0, 0}, {1, 0, 0}}, part.get());
    const Points points = curve->GetPolyline()->m_vPoints;
    m_core->GetSelectionManager()->Select(curve.get());
    const auto keepView = [this](const QString& name) {
        GetManager().GetViews().AddUnique(
            m_core->GetViewManager()->CaptureView(*m_viewport, name, false));
    };
    keepView("At rest");
    const auto back = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
    // Keeps the second anchor as it is before the drag. Pushed later as a command, it puts the
    // line back without undoing, so the view called Moved stays.
    back->GetMap().SetProperty(curve.get(), curve->GetPropertyById(CLitPropAnchor::GetIDOf(1)));
    Drag(Pixel({1, 0, 0}), Pixel({1.5f, -0.4f, 0}));
    const Points moved = curve->GetPolyline()->m_vPoints;
    ASSERT_NE(moved, points);
    keepView("Moved");
    GetHistory().PushCommand(back);

    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({part.get()});
    // Saved while the part is deleted. The other document is saved after the undo, with the part
    // in it, and both have to show the same points.
    const LitRef<CLitVornic> without = Reopen();
    GetHistory().Undo();
    EXPECT_EQ(curve->GetPolyline()->m_vPoints, points);
    const LitRef<CLitVornic> with = Reopen();
    for (const LitRef<CLitVornic>& reopened : {without, with}) {
        auto* const twin = FindTwin(*reopened, *curve);
        ASSERT_TRUE(twin);
        EXPECT_EQ(twin->GetPolyline()->m_vPoints, points);
        const auto* const kept =
            dynamic_cast<CLitPropAnchor*>(twin->GetNeutralProperty(CLitPropAnchor::GetIDOf(0)));
        ASSERT_TRUE(kept);
        // Without the part both sides are expected to be null. With it the anchor has to belong to
        // the reopened part, not to the one in the old document.
        EXPECT_EQ(kept->GetValue().GetOwner(), FindTwin(*reopened, *part));
        SwitchTo(reopened);
        ASSERT_EQ(GetManager().GetViews().GetCount(), 2u);
        // The second view is the one taken after the drag. It has to restore the moved points even
        // where the part is missing.
        GetManager().ApplyView(*std::next(GetManager().GetViews().begin()));
        EXPECT_TRUE(AreNear(twin->GetPolyline()->m_vPoints, moved));
    }
}

TEST_F(Curves, TheBodyStaysUnderThePointerAlsoBeforeADistantPart) {
    // Lies 4 units behind the line but under the same pixels.
    AddPart(-4)->SetLocalFrame(At(-0.25f, -0.25f));
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    const auto curve = AddMark<Polyline>({{-1, 0, 0}, {1, 0, 0}});
    const auto getMiddle = [&] {
        m_viewport->RedrawNow();
        const sglVec2f seen =
            LitViewProjection::Of(m_viewport.get())->Project(curve->GetWorldFrame().GetOrigin());
        return QPointF(seen.x, seen.y).toPoint();
    };
    const QPoint press = getMiddle(), way(60, 20);
    sglVec3f behind;
    ASSERT_TRUE(m_viewport->ReadPointAtPixel(press, behind));
    // The depth read at the pressed pixel is that of the part. In perspective a pixel covers more
    // there, so a drag reckoned at that depth would carry the nearer line ahead of the pointer.
    EXPECT_NEAR(behind.z, -4, 0.1);
    Drag(press, press + way);
    // Rounding to whole pixels may cost up to 2.
    EXPECT_LE((getMiddle() - press - way).manhattanLength(), 2);
}

TEST_F(Curves, AGhostFadesAndGetsItsOwnOpacityBack) {
    const auto curve = AddStairs();
    Set<CLitPropUChar>(*curve, u"Actor.Alpha", 200);
    const std::string before = Describe(*curve);
    GetManager().SetActorVisibilityMode(curve.get(), LIT_MODE_GHOSTED);
    // Ghosting lowers only the opacity used for drawing. The description, which is compared next,
    // keeps the 200 that was set.
    EXPECT_LT(curve->GetPolyline()->m_nOpacity, 100);
    EXPECT_EQ(Describe(*curve), before);
    GetManager().SetActorVisibilityMode(curve.get(), LIT_MODE_SHOWN);
    EXPECT_EQ(curve->GetPolyline()->m_nOpacity, 200);
}

TEST_F(Curves, ATranslucentLineHasNoDotsAtItsPoints) {
    Points points;
    for (int i = 0; i <= 30; ++i)
        points.emplace_back(-1.5f + 0.1f * float(i), 0.3f * std::sin(0.3f * float(i)), 0);
    const auto curve = AddMark<Polyline>(points);
    Set<CLitPropColor>(*curve, u"ActorCurve.Line.Color", CLitColor(255, 0, 0));
    Set<Real>(*curve, u"ActorCurve.Line.Width", 4.0f);
    Set<CLitPropUChar>(*curve, u"Actor.Alpha", 128);
    const QImage image = Photograph();
    // Red less blue tells how much red ink a pixel has got, whatever grey lies under it.
    const auto getDepth = [&image](const sglVec3f& point) {
        const QColor color = image.pixelColor(Pixel(point));
        return color.red() - color.blue();
    };
    // Where two pieces overlap, half-transparent red would be laid on twice and cover about three
    // quarters instead of half. A point of the line may therefore be no redder than the middle of
    // the next piece, with 10 to spare.
    for (std::size_t i = 5; i < 25; ++i)
        EXPECT_LT(getDepth(points[i]), getDepth((points[i] + points[i + 1]) / 2) + 10) << i;
}

TEST_F(Curves, AThickLineHasNoNotchesAtItsCorners) {
    const Points corners{{-1, -0.5f, 0}, {1, -0.5f, 0}, {1, 0.5f, 0}, {-1, 0.5f, 0}};
    const auto curve = AddMark<Polyline>(corners);
    Set<CLitPropColor>(*curve, u"ActorCurve.Line.Color", CLitColor(255, 0, 0));
    Set<Real>(*curve, u"ActorCurve.Line.Width", 12.0f);
    // Both shapes close the line, so the first point has to be a proper corner like the others.
    for (const QStringView shape : {u"ActorCurve.Close", u"ActorCurve.Fill"}) {
        Set<CLitProp<bool>>(*curve, shape, true);
        const QImage image = Photograph();
        for (const sglVec3f& corner : corners) {
            constexpr float OUTWARDS = 0.02f;
            // A short way outwards along the diagonal, which two plain butted ends would leave
            // bare.
            const sglVec3f way(std::copysign(OUTWARDS, corner.x), std::copysign(OUTWARDS, corner.y),
                               0);
            EXPECT_TRUE(IsReddish(image.pixelColor(Pixel(corner + way)))) << corner.x << corner.y;
        }
        GetHistory().Undo();
    }
}

TEST_F(Curves, ASmoothLineIsFoundWhereItBulges) {
    const auto curve = AddMark<Polyline>({{-1, -0.5f, 0}, {1, -0.5f, 0}, {1, 0.5f, 0}});
    // With straight sides the bound ends at the corners.
    ASSERT_FLOAT_EQ(curve->GetWorldBound().max.x, 1);
    Set<CLitProp<bool>>(*curve, u"ActorCurve.Close", true);
    Set<CLitProp<bool>>(*curve, u"ActorCurve.Smooth", true);
    // The bound has to take in the drawn bulge, which goes beyond the points, or the line could
    // not be found there.
    EXPECT_GT(curve->GetWorldBound().max.x, 1.05f);
}

TEST_F(Curves, WithAltAHandleKeepsToItsSegment) {
    const auto curve = AddStairs();
    m_core->GetSelectionManager()->Select(curve.get());
    // Begins without Alt, so the end first leaves its segment. Pressing Alt on the way has to
    // bring it back to the height of the upper step.
    Pull(Pixel({1, 0.5f, 0}), Pixel({1.2f, 0.6f, 0}));
    MoveTo(Pixel({1.5f, 0.8f, 0}), Qt::AltModifier);
    Release(Pixel({1.5f, 0.8f, 0}), Qt::AltModifier);
    EXPECT_TRUE(AreNear({GetWorldPoints(*curve).back()}, {{1.5f, 0.5f, 0}}, 0.02));
}

TEST_F(Curves, ACornerOfAFilledCurveStaysInItsPlane) {
    // All corners lie in the plane z = y + 0.5. The second list has a further point on the first
    // edge, so its first three points lie in one line and define no plane.
    for (Points corners :
         {Points{{-1, -0.5f, 0}, {1, -0.5f, 0}, {1, 0.5f, 1}, {-1, 0.5f, 1}},
          Points{{-1, -0.5f, 0}, {0, -0.5f, 0}, {1, -0.5f, 0}, {1, 0.5f, 1}, {-1, 0.5f, 1}}}) {
        const auto area = AddMark<Polyline>(corners);
        Set<CLitProp<bool>>(*area, u"ActorCurve.Fill", true);
        ExpectUndoableDrag(*area, Pixel({1, 0.5f, 1}), Pixel({1.4f, 0.8f, 1.3f}));
        // In both lists the pulled corner is the last but one. At y = 0.8 the plane gives z = 1.3,
        // so the corner may go exactly where the pointer is.
        corners.end()[-2] = {1.4f, 0.8f, 1.3f};
        EXPECT_TRUE(AreNear(GetWorldPoints(*area), corners, 0.02));
    }
}

TEST_F(Curves, AFilledCurveThatBeginsAlongAnEdgeKeepsItsCorners) {
    // The first three points lie along (0.1, 0.2, 0.3), so the plane has to come from later ones.
    // Far from the origin, rounding makes them seem slightly bent, and a plane taken from that
    // bend would be wrong.
    for (const sglVec3f& place : {sglVec3f(), sglVec3f{100.1f, 70.3f, 20.7f}}) {
        const auto area = AddMark<Polyline>(
            {place, place + sglVec3f{0.1f, 0.2f, 0.3f}, place + sglVec3f{0.3f, 0.6f, 0.9f},
             place + sglVec3f{1.3f, 0.6f, 0.9f}, place + sglVec3f{1, 0, 0}});
        Set<CLitProp<bool>>(*area, u"ActorCurve.Fill", true);
        const CLitDrawPolyline& line = *area->GetPolyline();
        // The drawn outline has to pass through the given points and not be pressed into another
        // plane.
        EXPECT_TRUE(AreNear(line.BuildStrips()[0], line.m_vPoints, 1e-4)) << place.x;
    }
}

TEST_F(Curves, VectorOutputGetsLineEndsAndMotifs) {
    const auto curve = AddMark<Polyline>({{-1, 0, 0}, {1, 0, 0}});
    Set<CLitPropEnum>(*curve, u"ActorCurve.Extremity.End", LIT_END_BOLD_ARROW);
    Set<Real>(*curve, u"ActorCurve.Extremity.Size", 21.0f);
    Set<CLitPropEnum>(*curve, u"ActorCurve.Line.Type.Interface", 8u);
    Set<CLitPropEnum>(*curve, u"ActorCurve.Motif.Choice.1", LIT_END_SQUARE);
    Set<Real>(*curve, u"ActorCurve.Motif.Size", 49.0f);
    // Drawing comes first, as the sizes below are worked out for what the window shows.
    Photograph();
    std::vector<FramedComponent> framed;
    curve->GetFramedComponents(framed);
    std::vector<std::int32_t> numbers;
    for (const FramedComponent& component : framed)
        numbers.push_back(component.m_nNumber);
    ASSERT_EQ(numbers, (std::vector{1, 3, -1, -1, -1, -1, -1}));

    // A tenth of the sheet's height is a tenth of what the window shows.
    CLitDrawComponent::Segments segments;
    framed[1].m_pComponent->Vectorize(segments, framed[1].m_frame,
                                      &m_viewport->GetRenderer().GetDC());
    Points corners;
    // The outline is closed, so the starts of its pieces name each corner once.
    for (const auto& [start, end] : segments[0])
        corners.emplace_back(start);
    // The arrow has its tip at the end of the curve in (1, 0) and a base 0.2 behind it, 0.2 wide.
    EXPECT_TRUE(AreNear(corners, {{0.8f, -0.1f, -10}, {0.8f, 0.1f, -10}, {1, 0, -10}}, 0.005));
}

TEST_F(Curves, PathsRunAlongTheAxes) {
    struct Case {
        LitPathMode m_nMode;
        int m_nOrder;
        Points m_points;
    };
    // The middle point (9, 9, 9) lies off any sensible way, so it shows at once whether a mode
    // makes use of it.
    const auto path = AddMark<CLitActorCurvePolylinePath>({{0, 0, 0}, {9, 9, 9}, {4, 2, 0}});
    // The path's X axis is the world's Y axis.
    path->SetLocalFrame(CLitFrame({}, {0, 1, 0}, {-1, 0, 0}));
    // Order 0 along the path's own axes goes half of x, all of y, then the rest of x. Order 9
    // begins with half of y. The world's X axis is the path's Y axis reversed, so order 0 in the
    // world begins with y as well.
    for (const Case& c :
         {Case{LIT_PATH_LOCAL_AXES, 0, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {4, 2, 0}}},
          {LIT_PATH_LOCAL_AXES, 9, {{0, 0, 0}, {0, 1, 0}, {4, 1, 0}, {4, 2, 0}}},
          {LIT_PATH_WORLD_AXES, 0, {{0, 0, 0}, {0, 1, 0}, {4, 1, 0}, {4, 2, 0}}},
          {LIT_PATH_FREE, 0, {{0, 0, 0}, {9, 9, 9}, {4, 2, 0}}}}) {
        path->SetModeAndOrder(c.m_nMode, c.m_nOrder);
        EXPECT_TRUE(AreNear(path->GetPolyline()->m_vPoints, c.m_points));
        EXPECT_TRUE(AreNear(LitClone(*path)->GetPolyline()->m_vPoints, c.m_points));
        // The middle handle has an effect only on a free path and is hidden otherwise.
        EXPECT_EQ(path->FindAnchor(1)->m_bVisible, c.m_nMode == LIT_PATH_FREE);
    }
}

TEST_F(Curves, AnAssociativePathGrowsWithTheAnimation) {
    const auto part = AddPart(0);
    const auto keys = LitMake<CLitKeyMap>();
    // The part goes one unit to the right in the first ten and one unit up in the next ten.
    for (const auto& [time, place] : {std::pair{0, At(0)}, {10, At(1)}, {20, At(1, 1)}}) {
        CLitLocation location;
        location.SetFrame(place, false);
        const auto value = LitMake<CLitPropLocation>(u"Actor.Location");
        value->SetValue(location);
        keys->AddKeyValue(time, value);
    }
    const auto track = LitMake<CLitTrack>(part->MakeLocationModifier());
    track->SetKeyMap(keys);
    m_core->GetKeyframer()->AddTracks({track});
    const auto path = AddMark<CLitActorCurvePolylinePathAssociative>({{0, 0, 2}}, part.get());
    // At the start nothing has been travelled yet.
    EXPECT_TRUE(GetWorldPoints(*path).empty());

    m_core->GetKeyframer()->SetTimePos(15, nullptr, true);
    // Called for its effect: it brings the scene and with it the path up to date.
    GetScene().GetSceneRoot();
    const Points points = GetWorldPoints(*path);
    // Each stretch of ten has 15 steps. The first gives 16 points with its start, the half of the
    // second gives 7 whole steps out of 7.5, and the last point is where the part stands now,
    // halfway up at (1, 0.5).
    ASSERT_EQ(points.size(), 16u + 7 + 1);
    EXPECT_TRUE(AreNear({points.front(), points.back()}, {{0, 0, 2}, {1, 0.5f, 2}}));
    Set<CLitProp<bool>>(*path, u"ActorCurvePath.Full", true);
    // The full way does not depend on the time: 2 * 15 + 1 = 31 points.
    EXPECT_EQ(GetWorldPoints(*path).size(), 31u);
    EXPECT_EQ(GetWorldPoints(*LitClone(*path)), GetWorldPoints(*path));

    // Views show the same wherever the animation stands, and may leave the part there.
    for (const bool full : {true, false}) {
        Set<CLitProp<bool>>(*path, u"ActorCurvePath.Full", full);
        m_core->SetMode(LitVornicMode::LIT_VIEW_MODE);
        // A view has no present time, so a path that is not full shows nothing there.
        EXPECT_EQ(GetWorldPoints(*path).size(), full ? 31u : 0u);
        // Places the part at the origin and then where it stands. Neither may change the path in a
        // view.
        for (const CLitLocation& place : {CLitLocation(), part->GetLocalLocation()}) {
            const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
            location->SetValue(place);
            part->SetLocation(location.get());
            GetScene().GetSceneRoot();
            EXPECT_EQ(GetWorldPoints(*path).size(), full ? 31u : 0u);
        }
        m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        // Back in the animation, the time is still 15 and the 24 points return.
        EXPECT_EQ(GetWorldPoints(*path).size(), full ? 31u : 24u);
    }

    // The way changes also while the part stays.
    m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
    Set<CLitProp<bool>>(*path, u"ActorCurvePath.Full", true);
    m_viewport->RedrawNow();
    const Points straight = GetWorldPoints(*path);
    // Only the interpolation between the keys changes, neither the keys nor the place of the part.
    // The path still has to notice.
    Set<CLitPropEnum>(*part, u"Actor.Interpolator.Location", 4u);
    m_viewport->RedrawNow();
    EXPECT_NE(GetWorldPoints(*path), straight);
    GetHistory().Undo();
    m_viewport->RedrawNow();
    EXPECT_EQ(GetWorldPoints(*path), straight);
    const auto places = LitMake<CLitPropertyMap>();
    places->SetProperty(part.get(), part->GetPropertyById(IdOf(u"Actor.Location")));
    const auto back = LitMake<CLitCmdMoveKeys>(m_core->GetKeyframer());
    // A further key at 30 adds a third stretch of ten, which makes 3 * 15 + 1 = 46 points.
    back->SetKeys(30, *places);
    GetHistory().PushCommand(back);
    m_viewport->RedrawNow();
    EXPECT_EQ(GetWorldPoints(*path).size(), 46u);
}
