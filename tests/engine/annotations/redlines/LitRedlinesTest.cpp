/*
 * Places redline marks and related annotations in a scene, alone or owned by parts and panels, and
 * checks how they move, show, get picked and survive saving. Changes come in through properties,
 * commands or simulated drags between pixels. Results are read as world frames, as the rectangle
 * of red pixels in a photograph of the viewport, or from a twin in a reopened document. The tests
 * share the core, viewport and history of the fixture. After a location change, a pushed command
 * or an undo they fetch the scene root before reading world positions.
 */
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/selection/LitQuery.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "tests/engine/annotations/MarkFixture.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QRegularExpression>

class Redlines : public MarkFixture {
protected:
    // The points are local to the anchor at x = 0.5, so an unmoved stroke runs in the world from
    // (-0.5, -0.5) to (0.5, -0.5). The drags below rely on these numbers to hit the line.
    LitRef<CLitRedline> AddStroke(CLitKAssyGroup* owner = nullptr,
                                  CLitAssyGroup* parent = nullptr) {
        const auto stroke = AddMark<CLitRedline>({{0.5f, 0, 0}}, owner, parent);
        GetPolylineDrawable(*stroke)->SetPoints({{-1, -0.5f, 0}, {0, -0.5f, 0}});
        return stroke;
    }
    LitRef<CLitRLCircle> AddCircle() {
        const auto circle = AddMark<CLitRLCircle, CLitDrawRLCircle>({{0.2f, 0, 0}});
        // The sign of the radius is dropped: -0.5 here is read back as 0.5, which puts the right
        // rim at x = 0.2 + 0.5 = 0.7.
        Set<Real>(*circle, u"Actor.Radius", -0.5f);
        Set<CLitPropUChar>(*circle, u"Actor.Alpha", 255);
        return circle;
    }
    // Sets the frame through the location property. The scene root is then fetched for its effect
    // alone, its result being unused, so that callers can read frames or photograph right
    // afterwards.
    void MoveGroup(CLitKAssyGroup& group, const CLitFrame& frame) {
        CLitLocation location;
        location.SetFrame(frame, false);
        Set<CLitPropLocation>(group, u"Actor.Location", location);
        GetScene().GetSceneRoot();
    }
};

TEST_F(Redlines, AStrokeFollowsItsPartAndIsDraggedOnIt) {
    const auto part = AddPart(-1);
    const auto stroke = AddStroke(part.get());
    MoveGroup(*part, At(0.5f));
    // The left end is at 0.5 (anchor) - 1 (first point) + 0.5 (part) = 0, so the stroke has moved
    // by exactly the shift of its part.
    EXPECT_NEAR(FindRed(Photograph()).left(), Pixel({0, 0, 0}).x(), 2);

    // The drag shifts by (-0.5, 0.2). The stroke's world origin goes from x = 1 to 0.5, which is
    // (0, 0.2) in the frame of the part at 0.5. The anchor must keep that owner and store the
    // local value.
    ExpectUndoableDrag(*stroke, Pixel({0.5f, -0.5f, 0}), Pixel({0, -0.3f, 0}));
    EXPECT_EQ(stroke->FindAnchor(0)->GetOwner(), part.get());
    EXPECT_TRUE(AreNear({stroke->FindAnchor(0)->GetOrigin()}, {{0, 0.2f, 0}}, 0.02));
}

TEST_F(Redlines, MarksMoveOnceTogetherWithWhatCarriesThem) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->CLitObject::SetName("Group");
    GetRoot().AddChild(group.get());
    const auto part = AddPart(0);
    group->AddChild(part.get());
    const auto stroke = AddStroke(part.get());
    const auto arrow =
        AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{0, 0, 0}, {0, 1, 0}}, part.get());
    // The arrow now has one end on the part and one free. The first could receive the shift twice,
    // from the part and from the arrow, while the second gets it only through the arrow.
    arrow->FindAnchor(1)->SetOwner(nullptr);
    arrow->AddNeutralProperty(CLitPropAnchor::GetIDOf(1));
    // The third point is the tip, found by going the arrow's length along its local x axis. A
    // change of length or direction therefore shows up as well as a shift.
    const auto getPoints = [&] {
        return std::vector{stroke->GetWorldFrame().GetOrigin(), arrow->GetWorldFrame().GetOrigin(),
                           arrow->GetWorldFrame().PointToGlobal({arrow->GetLength(), 0, 0})};
    };
    const std::vector<sglVec3f> before = getPoints();
    std::vector<sglVec3f> after = before;
    for (sglVec3f& point : after)
        point.x += 0.25f;
    // Four rounds: the carrier is the part itself or the group above it, each unselected and
    // selected. Undo ends each round, so all start from the same positions.
    for (CLitKAssyGroup* const carrier : {static_cast<CLitKAssyGroup*>(part.get()), group.get()})
        for (const bool isSelected : {false, true}) {
            // The stroke stands before its carrier and the arrow after it, so the result may not
            // depend on whether a mark or its carrier is handled first.
            const std::vector<CLitKAssyGroup*> moved{stroke.get(), carrier, arrow.get()};
            LitValue<CLitSelection> selection;
            for (CLitKAssyGroup* const object : moved)
                if (isSelected) selection->Add(object);
            // An empty selection is set in the unselected rounds too, which clears what an earlier
            // round left selected.
            m_core->GetSelectionManager()->SetSelection(*selection);
            const auto command = LitMake<CLitCmdTransform>(m_core.get());
            command->SetFromWorldMatrix(moved, sglMatrixf::translation({0.25f, 0, 0}), {});
            GetHistory().PushCommand(command);
            GetScene().GetSceneRoot();
            EXPECT_TRUE(AreNear(getPoints(), after));
            GetHistory().Undo();
            GetScene().GetSceneRoot();
            EXPECT_TRUE(AreNear(getPoints(), before));
        }
}

TEST_F(Redlines, AMarkIsDraggedOverItsPartAlsoWhenBothAreSelected) {
    const auto part = AddPart(-1);
    Set<CLitPropPath>(*part, u"Texture.Map.Path", CLitTextureManager::GetMapPath("TexCheck.bmp"));
    // Stops here if the texture did not load, since the drag would then run over a plain part and
    // no longer test the textured case.
    ASSERT_TRUE(part->GetShownTexture());
    const auto stroke = AddStroke(part.get());
    LitValue<CLitSelection> selection;
    selection->Add(part.get());
    selection->Add(stroke.get());
    m_core->GetSelectionManager()->SetSelection(*selection);
    // Starts on the stroke and shifts by (0.5, 0.2), taking its origin from (0.5, 0) to (1, 0.2).
    // The part is selected too but has to stay at the origin.
    Drag(Pixel({0, -0.5f, 0}), Pixel({0.5f, -0.3f, 0}));
    EXPECT_TRUE(AreNear({stroke->GetWorldFrame().GetOrigin()}, {{1, 0.2f, 0}}, 0.02));
    EXPECT_TRUE(AreNear({part->GetWorldFrame().GetOrigin()}, {{}}));
    GetHistory().Undo();
    EXPECT_TRUE(AreNear({stroke->GetWorldFrame().GetOrigin()}, {{0.5f, 0, 0}}));
}

TEST_F(Redlines, AnArrowIsDraggedWholeTogetherWithThePanelThatAnEndLiesOn) {
    const auto panel = AddMark<CLitPanel, CLitDrawPanel>({});
    panel->OnPanelWidthChanged(0.5f);
    panel->OnPanelHeightChanged(0.5f);
    const auto part = AddPart(-1);
    // The ends lie on panel and part, on nothing and the panel, or both on the panel. In each case
    // the arrow must shift as a whole and only once, whatever carries its ends.
    for (const auto& [start, end] : std::vector<std::array<CLitKAssyGroup*, 2>>{
             {panel.get(), part.get()}, {nullptr, panel.get()}, {panel.get(), panel.get()}}) {
        const auto arrow =
            AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{0, 0.5f, 0}, {-1, 0.5f, 0}});
        arrow->FindAnchor(0)->SetOwner(start);
        arrow->FindAnchor(1)->SetOwner(end);
        arrow->UpdateFromAnchors();
        // Fetches the scene root before reading the anchors, so the same lambda serves after the
        // drag and after the undo.
        const auto getEnds = [&] {
            GetScene().GetSceneRoot();
            return std::vector{arrow->FindAnchor(0)->GetWorldFrame().GetOrigin(),
                               arrow->FindAnchor(1)->GetWorldFrame().GetOrigin()};
        };
        m_core->GetSelectionManager()->SelectAll();
        // The press lands on the panel, away from the arrow at y = 0.5, which moves because it is
        // selected. The shift is (0.3, -0.2), so the ends go from (0, 0.5) and (-1, 0.5) to (0.3,
        // 0.3) and (-0.7, 0.3).
        Drag(Pixel({0.1f, 0.1f, 0}), Pixel({0.4f, -0.1f, 0}));
        EXPECT_TRUE(AreNear(getEnds(), {{0.3f, 0.3f, 0}, {-0.7f, 0.3f, 0}}, 0.02));
        EXPECT_TRUE(AreNear({panel->GetWorldFrame().GetOrigin()}, {{0.3f, -0.2f, 0}}, 0.02));
        GetHistory().Undo();
        EXPECT_TRUE(AreNear(getEnds(), {{0, 0.5f, 0}, {-1, 0.5f, 0}}));
        // Without this, the next round's SelectAll would also pick up the arrow of this round.
        m_core->GetSceneManager()->RemoveActor(arrow.get());
    }
}

TEST_F(Redlines, MarksWaitUnseenUntilTheirPartIsLoaded) {
    const auto part = AddPart(-1);
    const auto stroke = AddStroke(part.get());
    const auto arrow = AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>(
        {{-0.5f, 0.5f, 0}, {0.5f, 0.5f, 0}}, part.get());
    // Painted red so that the rectangle of red pixels depends on the arrow as well as on the
    // stroke.
    arrow->SetMarkColor({255, 0, 0, 255});
    const QRect seen = FindRed(Photograph());

    // A handle without a target stands for a part that is not loaded. Both marks share it, so
    // setting its target once later brings both back.
    const auto owner = LitMake<CLitHandle>();
    for (CLitRedline* const mark : {stroke.get(), static_cast<CLitRedline*>(arrow.get())}) {
        mark->FindAnchor(0)->SetOwnerHandle(owner);
        // The anchors have changed owner, and the mark has to take that over before its bound is
        // read.
        mark->UpdateFromAnchors();
        EXPECT_TRUE(mark->GetWorldBound().isEmpty());
    }
    // The stroke runs from x = -0.5 to 0.5 at this height, so this is a pixel it would cover if it
    // were drawn.
    const QPoint middle = Pixel({0, -0.5f, 0});
    for (const std::int32_t mode : {LIT_RENDER_CUSTOM, LIT_RENDER_SILHOUETTE, LIT_RENDER_SMOOTH}) {
        m_viewport->GetRenderer().ApplyRenderMode(mode);
        const QImage before = Photograph();
        EXPECT_TRUE(FindRed(before).isNull()) << mode;
        // Selecting must not bring the waiting stroke into view either: the pixel keeps its colour
        // in each render mode. The selection is cleared again before the next mode takes its
        // reference photograph.
        m_core->GetSelectionManager()->Select(stroke.get());
        EXPECT_EQ(Photograph().pixelColor(middle), before.pixelColor(middle)) << mode;
        m_core->GetSelectionManager()->Select(nullptr);
    }

    // Once the target is set and the scene refreshed, the marks must cover the same rectangle as
    // before, and follow the part again: a shift of 0.5 is UNIT / 2 pixels.
    owner->SetTarget(part.get(), false);
    GetScene().RefreshScene();
    EXPECT_EQ(FindRed(Photograph()), seen);
    MoveGroup(*part, At(0.5f));
    EXPECT_NEAR(FindRed(Photograph()).left(), seen.left() + UNIT / 2, 2);
}

TEST_F(Redlines, AStrokeIsSavedWhereItStandsAlsoInAMovedGroup) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->CLitObject::SetName("Group");
    GetRoot().AddChild(group.get());
    // A shifted group turned by a right angle, so that a frame applied once too often or left out
    // cannot go unnoticed.
    MoveGroup(*group, CLitFrame({5, 0, 0}, {0, 1, 0}, {-1, 0, 0}));
    const auto stroke = AddStroke(nullptr, group.get());
    // This is where the stroke must stand in the world after reopening. Taken as local to the
    // group, (1, 2) would come out at (5 - 2, 1) = (3, 1), and turned.
    MoveGroup(*stroke, At(1, 2));
    Set<CLitPropColor>(*stroke, u"Actor.Color", CLitColor(1, 2, 3));

    const LitRef<CLitVornic> reopened = Reopen();
    const CLitRedline* const twin = FindTwin(*reopened, *stroke);
    ASSERT_TRUE(twin);
    EXPECT_TRUE(twin->GetWorldFrame().IsNearTol(At(1, 2), 1e-4));
    EXPECT_EQ(twin->GetMarkColor(), CLitColor(1, 2, 3));
    EXPECT_EQ(GetPolylineDrawable(*twin)->m_vPoints, GetPolylineDrawable(*stroke)->m_vPoints);
}

TEST_F(Redlines, ACircleIsResizedByItsRimAndMovedByItsCentre) {
    const auto circle = AddCircle();
    // Pressed on the rim at 0.2 + 0.5. The release point is 0.8 above the centre, so the radius
    // becomes 0.8 while the centre stays.
    ExpectUndoableDrag(*circle, Pixel({0.7f, 0, 0}), Pixel({0.2f, 0.8f, 0}));
    EXPECT_NEAR(circle->GetDrawable()->m_fRadius, 0.8, 0.02);
    // Pressed at the centre, the same gesture moves the circle and leaves the radius at 0.8, which
    // the reopened document below confirms.
    ExpectUndoableDrag(*circle, Pixel({0.2f, 0, 0}), Pixel({-0.5f, 0, 0}));
    EXPECT_TRUE(AreNear({circle->GetWorldFrame().GetOrigin()}, {{-0.5f, 0, 0}}, 0.02));
    EXPECT_EQ(Describe(*LitClone(*circle)), Describe(*circle));
    EXPECT_NEAR(FindTwin(*Reopen(), *circle)->GetDrawable()->m_fRadius, 0.8, 0.02);
}

TEST_F(Redlines, AGhostGetsItsOwnOpacityBack) {
    const auto circle = AddMark<CLitRLCircle, CLitDrawRLCircle>({{}});
    const auto stroke = AddStroke();
    for (CLitRedline* const mark : {static_cast<CLitRedline*>(circle.get()), stroke.get()}) {
        // Reads the opacity as a property. It must stay 200 while the mark is ghosted, although
        // the colour used for drawing has a lower alpha; otherwise the faded value could be taken
        // for the mark's own.
        const auto getOpacity = [mark] {
            const LitRef<CLitProperty> value = mark->GetPropertyById(IdOf(u"Actor.Alpha"));
            return int(dynamic_cast<CLitPropUChar&>(*value).GetValue());
        };
        mark->SetMarkColor({0, 0, 0, 200});
        // A ghost may return straight to shown or by way of hidden. Both routes must restore 200,
        // and the second round also shows that repeated ghosting does not fade the mark further.
        for (const std::int32_t next : {LIT_MODE_SHOWN, LIT_MODE_HIDDEN}) {
            GetManager().SetActorVisibilityMode(mark, LIT_MODE_GHOSTED);
            EXPECT_LT(mark->GetMarkColor().m_nAlpha, 200);
            EXPECT_EQ(getOpacity(), 200);
            GetManager().SetActorVisibilityMode(mark, next);
            GetManager().SetActorVisibilityMode(mark, LIT_MODE_SHOWN);
            EXPECT_EQ(mark->GetMarkColor().m_nAlpha, 200);
        }
    }
}

TEST_F(Redlines, MarksAndTextsCountForTheViewWhileTheyHaveAnyOpacity) {
    const auto stroke = AddStroke();
    // Placed far from the stroke, so that dropping either of the two makes the visible box clearly
    // smaller.
    const auto text = AddMark<CLitText, CLitDrawText>({{5, 0, 0}});
    for (CLitActor* const actor :
         {static_cast<CLitActor*>(stroke.get()), static_cast<CLitActor*>(text.get())}) {
        // Publishes the new opacity before measuring, so that the box is taken after the change
        // has been passed on.
        const auto measure = [&](int alpha) {
            Set<CLitPropUChar>(*actor, u"Actor.Alpha", std::uint8_t(alpha));
            GetRoot().PublishChanges();
            return GetManager().GetVisibleBox().GetDiagonal();
        };
        const float whole = measure(255);
        EXPECT_LT(measure(0), whole) << qPrintable(actor->GetName());
        // Besides checking that the box grows back, this restores full opacity, so the next actor
        // is measured against the complete scene.
        EXPECT_FLOAT_EQ(measure(255), whole) << qPrintable(actor->GetName());
    }
}

TEST_F(Redlines, ACircleThatIsSelectedWithOthersMovesWithThem) {
    const auto circle = AddCircle(), other = AddCircle();
    Set<Real>(*other, u"Actor.Radius", 0.9f);
    m_core->GetSelectionManager()->SelectAll();
    // The press is on the rim of the first circle, which would resize it if it were selected
    // alone. With both selected, the shift of (0.2, 0.1) takes both centres from (0.2, 0) to (0.4,
    // 0.1) and the radii stay.
    Drag(Pixel({0.7f, 0, 0}), Pixel({0.9f, 0.1f, 0}));
    for (const auto& [moved, radius] : {std::pair{circle, 0.5}, {other, 0.9}}) {
        EXPECT_NEAR(moved->GetDrawable()->m_fRadius, radius, 1e-4);
        EXPECT_TRUE(AreNear({moved->GetWorldFrame().GetOrigin()}, {{0.4f, 0.1f, 0}}, 0.02));
    }
}

TEST_F(Redlines, ACircleFacesTheViewerAndItsVectorOutlineLiesOnIt) {
    const auto circle = AddCircle();
    Set<CLitPropEnum>(*circle, u"Actor.Circle.Background", LIT_CIRCLE_FILLED);
    EXPECT_FALSE(ListKeys(*circle).contains("Actor.Thickness"));
    // This frame puts the circle's own plane edge-on to the view. A width of a full diameter, 2 *
    // 0.5 = one UNIT, plus the margin shows that it is drawn facing the viewer all the same.
    MoveGroup(*circle, CLitFrame({}, {0, 0, 1}, {0, 1, 0}));
    const QRect drawn = FindRed(Photograph());
    EXPECT_NEAR(drawn.width(), UNIT + 20, 4);

    std::vector<sglVec3f> outline;
    // The assertion also guards the call to front() below, which needs a filled outline.
    ASSERT_TRUE(circle->GetDrawable()->ProjectOutline({{0, {}}}, outline, circle->GetWorldFrame(),
                                                      &m_viewport->GetRenderer().GetDC()));
    EXPECT_NEAR(outline.front().x, drawn.right(), 2);
}

TEST_F(Redlines, OldDocumentsKeepStrokesAmongTheGeometryOfTheirParts) {
    const auto strips = sglMake<sglLineStripSet>();
    strips->setNumPrimitives(2);
    // The lengths divide the five vertices below into a line of three points and one of two, so
    // they have to add up to the number of vertices.
    strips->setStripLengths(MakeArray<std::uint32_t>({3, 2}));
    strips->setVertices(MakeArray<sglVec3f>({{}, {3, 0, 0}, {3, 4, 0}, {0, 1, 0}, {0, 2, 0}}));
    const auto geode = MakeGeode({strips});
    geode->setUserData(sglMake<CLitUserData>().get());
    const auto stroke = AddPart(0);
    stroke->SetGeode(geode.get());

    const QTemporaryDir folder;
    const QString path = folder.filePath("old.vrkXml");
    // Saves an ordinary mesh and then rewrites the text, which gives a document where a stroke
    // keeps its points in the geometry of a part.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    QString text = QString::fromUtf8(file.readAll());
    text.replace("CLitActorMesh", "CLitRedline");
    text.replace(QRegularExpression(" Version=\"[^\"]*\""), " Version=\"3.0\"");
    // The new class name is shorter than the old one, so without emptying the file the end of the
    // old text could remain behind the new.
    file.resize(0);
    file.write(text.toUtf8());
    file.close();

    // The geometry of parts may be left for later; that of strokes is needed at once.
    for (const bool later : {false, true}) {
        // Each round gets a fresh set, made before the document is opened, so that the loading
        // option applies to this round and nothing carries over from the last.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(later);
        const LitRef<CLitVornic> opened = OpenDocument(path);
        // Looked up by the identifier the mesh was saved with. The cast gives null if the object
        // was not loaded as a redline.
        const auto* const redline = dynamic_cast<CLitRedline*>(
            opened->GetObjGlobalServer()->FindModifiable(stroke->GetIdent()));
        ASSERT_TRUE(redline);
        EXPECT_TRUE(AreNear(GetPolylineDrawable(*redline)->m_vPoints,
                            {{}, {3, 0, 0}, {3, 4, 0}, {0, 1, 0}, {0, 2, 0}}, 0.01))
            << later;
        // The counts keep the break between the third and fourth point; without them the two lines
        // would run together into one.
        EXPECT_EQ(GetPolylineDrawable(*redline)->m_vStripCounts, (std::vector<std::int32_t>{3, 2}));
    }
}

TEST_F(Redlines, LinesOverAPartArePickedAndMeasuredAsTheyAreSeen) {
    // Stands in for a measuring tool: it keeps the actor and the point that a click in query mode
    // reports.
    struct Probe : CLitQuery {
        bool OnClickSurface(const LitPick& pick) override {
            m_actor = pick.m_pActor;
            m_point = pick.m_point;
            return true;
        }
        LitRef<CLitActor> m_actor;
        sglVec3f m_point;
    };
    const auto part = AddPart(0.5f);
    const auto probe = LitMake<Probe>();
    // Both lie behind the part. A circle has nothing to measure, so the part is; a curve is itself.
    const auto expectPick = [&](CLitActor& line, const sglVec3f& spot, const CLitActor* measured) {
        // Cleared first, so that finding the line in the selection proves that this click picked
        // it. A drag from a pixel to itself acts as a click.
        m_core->GetSelectionManager()->Select(nullptr);
        Drag(Pixel(spot), Pixel(spot));
        EXPECT_TRUE(m_core->GetSelectionManager()->GetSelection()->Contains(&line));

        probe->SetRepeatCount(-1);
        m_core->GetQueryManager()->PushQuery(probe);
        m_viewport->SetInteractionMode(LitViewportMode::LIT_QUERY);
        Drag(Pixel(spot), Pixel(spot));
        EXPECT_EQ(probe->m_actor.get(), measured);
        EXPECT_TRUE(AreNear({probe->m_point}, {spot}, 0.01));
        // Depth is held tighter than the position across the screen, which may be off by the
        // rounding to whole pixels. It tells a hit on the part from one on a line behind it.
        EXPECT_NEAR(probe->m_point.z, spot.z, 1e-4);
        // Leaves the query and returns to selecting, so that the next call can begin with an
        // ordinary click.
        m_viewport->OnKeyUp(Qt::Key_Escape);
        m_viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    };
    const auto circle = AddCircle();
    // The spot is (0.35, 0.35) from the centre, about 0.495 away and so on the rim of radius 0.5.
    // The click selects the circle, but the measured point has the part's depth of 0.5.
    expectPick(*circle, {0.55f, 0.35f, 0.5f}, part.get());
    // A mark dropped at the same spot lands on the part too, not on the circle seen there.
    EXPECT_EQ(PickDropTarget(*AddStroke(), Pixel({0.55f, 0.35f, 0})), part.get());
    m_core->GetSceneManager()->RemoveActor(circle.get());
    const auto curve = AddMark<CLitActorCurvePolyline>({{0, 0.6f, -1}, {1, 0.6f, -1}});
    expectPick(*curve, {0.2f, 0.6f, -1}, curve.get());
}
