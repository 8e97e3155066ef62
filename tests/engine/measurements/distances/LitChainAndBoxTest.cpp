/*
 * Checks chains of dimensions, measurement labels and measuring boxes against a live document and
 * viewport, by reading displayed strings, stored geometry and pixel differences between pictures.
 * The tests share the core, viewport and surveyor of the base fixture, and two helpers here put a
 * chain or a box of known size into the document. A typical test makes its objects, changes them
 * through a property, a command or the mouse, and then reads the result back, often again after an
 * undo, a time change or a reopening. Picture tests depend on order: the picture to compare with
 * has to be taken before the change.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/callouts/LitCallout.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/measurements/distances/LitDrawActorBBox.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/measurements/tools/LitQueryActorBBox.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/measurements/MeasurementFixture.h"

namespace {

// GoogleTest builds a new instance for every test, so the names "Chain" and "Box" can be used
// again and no test sees the objects of another.
class LitChainAndBoxTest : public MeasurementFixture {
protected:
    /// Upright in the window: its heights run along the world's y axis.
    CLitQuotationProjected& AddChain() {
        // One point serves for all three trailing anchors, so they start at the same place.
        const Surveyor::Place settings = Surveyor::Point(nullptr, {0.5f, 0, 0.6f});
        // The first two measured points lie 0.3 apart in x and 0.4 in z, which gives 0.50 in the
        // plane by Pythagoras. Many expected strings below rest on these offsets, so changing them
        // means changing those strings too.
        return *m_surveyor->Add<CLitQuotationProjected>(
            "Chain",
            {OnLeft(), Surveyor::Point(m_left.get(), LEFT + sglVec3f{0.3f, 0, 0.4f}), OnRight(),
             settings, settings, settings},
            {}, [](CLitQuotationProjected& chain) {
                // The axes X and -Z give the chain's plane the normal X × -Z = Y. The x and z
                // offsets between the points therefore lie within the plane, and the local z of a
                // label is its height.
                chain.SetLocalFrame({{}, X, -Z});
            });
    }
    // The box measures 1.1 by 1.3 by 1.5 with its middle at (-0.45, -0.05, -0.25). Tests below
    // click and project points that are worked out from these corners.
    CLitActorBBox& AddBox() {
        const auto box = CreateMeasurement<CLitActorBBox>(m_core.get());
        box->SetCorners({-1, -0.7f, -1}, {0.1f, 0.6f, 0.5f});
        box->GetDrawable()->m_bShowQuotation = box->GetDrawable()->m_bShowVolume = true;
        m_surveyor->Enter(*box, "Box");
        return *box;
    }
};

// Between the first two points the distance is 0.50 in the plane, 0.30 along x and 0.40 along z.
// Along x the second dimension adds 0.90, so the whole chain spans 1.20.
TEST_F(LitChainAndBoxTest, AChainMeasuresInItsPlaneOrAlongAnAxis) {
    CLitQuotationProjected& chain = AddChain();
    const auto shown = [&](std::size_t index) {
        // An index without a dimension yields null, which becomes an empty string here. A test can
        // so expect "" for a dimension that is not there.
        const CLitDrawDimension* const dimension = chain.GetDrawable()->UpdateDimension(index);
        return dimension ? dimension->m_shown : QString();
    };
    EXPECT_EQ(shown(0), "0.50 mm");
    // Three measured points make two dimensions, with indices 0 and 1, so index 2 has none.
    EXPECT_EQ(shown(2), "");
    Change<CLitPropEnum>(chain, u"Projection.Axis", CLitQuotationProjected::X_AXIS);
    EXPECT_EQ(shown(0), "0.30 mm");
    EXPECT_EQ(shown(1), "0.90 mm");
    Change<CLitPropEnum>(chain, u"Projection.Axis", CLitQuotationProjected::Z_AXIS);
    EXPECT_EQ(shown(0), "0.40 mm");
    EXPECT_EQ(chain.GetProjectionAxis(), CLitQuotationProjected::Z_AXIS);
    // Each axis change is a step of its own in the history. Two undos go from z over x back to no
    // axis, and with it to 0.50.
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(shown(0), "0.50 mm");

    // Taking one anchor away and updating has to drop the second dimension, not leave its old
    // value standing.
    chain.RemoveAnchor(chain.FindAnchor(5));
    chain.UpdateFromAnchors();
    Look();
    EXPECT_EQ(shown(1), "");
}

TEST_F(LitChainAndBoxTest, AChainMeasuresAlongItsAxisAtAllTimes) {
    CLitQuotationProjected& chain = AddChain();
    CLitKeyframer& keyframer = *m_core->GetKeyframer();
    // The axis is changed at time 50, not at the start, so the checks at 0 and 25 show whether the
    // change also reaches the times before it. A value that held only from 50 on would show 0.50
    // there.
    keyframer.SetTimePos(50, nullptr, true);
    Change<CLitPropEnum>(chain, u"Projection.Axis", CLitQuotationProjected::Z_AXIS);
    for (const float time : {0, 25, 50}) {
        keyframer.SetTimePos(time, nullptr, true);
        EXPECT_EQ(chain.GetDrawable()->UpdateDimension(0)->m_shown, "0.40 mm") << time;
    }
}

TEST_F(LitChainAndBoxTest, AChainMeasuresAlongItsAxisInAllViews) {
    CLitQuotationProjected& chain = AddChain();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    std::vector<LitRef<CLitView>> views;
    for (const char* const name : {"Edited", "Other"}) {
        // Both views are captured before the axis is touched, so neither was taken with the axis
        // that the loop sets later.
        views.push_back(m_core->GetViewManager()->CaptureView(*m_viewport, name, false));
        m_core->GetViewportManager()->GetViews().AddUnique(views.back());
    }
    using Axis = CLitQuotationProjected::Axis;
    // The first element spells out the pair type and the bare braces after it take the same one.
    // The second round goes back to no axis, which shows that clearing the axis reaches the other
    // view as well as setting it.
    for (const auto& [axis, shown] :
         {std::pair(Axis::Z_AXIS, "0.40 mm"), {Axis::NO_AXIS, "0.50 mm"}}) {
        commands.ApplyView(*views[0]);
        Change<CLitPropEnum>(chain, u"Projection.Axis", axis);
        // The change is made in the first view and read in the second. If each view kept its own
        // axis, the second would still show the value from before the change.
        commands.ApplyView(*views[1]);
        EXPECT_EQ(chain.GetDrawable()->UpdateDimension(0)->m_shown, shown);
    }
}

TEST_F(LitChainAndBoxTest, AChainStillMeasuresBetweenThePartsThatAreThere) {
    CLitQuotationProjected& chain = AddChain();
    // The new handle is given a name but no part, so the anchor's owner cannot be found.
    const auto gone = LitMake<CLitHandle>();
    gone->SetName("gone");
    // Anchor 2 is the far end of the second dimension only. Losing it must therefore cost
    // dimension 1 and leave dimension 0 at 0.50.
    chain.FindAnchor(2)->SetOwnerHandle(gone);
    chain.GetDrawable()->m_stations.clear(); // as when the document has just been opened
    chain.UpdateFromAnchors();
    const CLitDrawDimension* const first = chain.GetDrawable()->UpdateDimension(0);
    // An assertion rather than an expectation, because the next line dereferences the pointer and
    // the test has to stop on null.
    ASSERT_TRUE(first);
    EXPECT_EQ(first->m_shown, "0.50 mm");
    EXPECT_FALSE(chain.GetDrawable()->UpdateDimension(1));
}

TEST_F(LitChainAndBoxTest, AChainThatIsTurnedStaysSoInTheDocument) {
    CLitQuotationProjected& chain = AddChain();
    Change<CLitPropEnum>(chain, u"Projection.Axis", CLitQuotationProjected::X_AXIS);
    CLitFrame turned;
    // The axes (0.8, 0.6) and (-0.6, 0.8) are a 3-4-5 turn of about 36.9 degrees around z. After
    // it the measuring direction is no longer a world axis, which is why the chain has to change
    // to USER_AXIS.
    turned.SetFromXAndYAxes({}, {0.8f, 0.6f, 0}, {-0.6f, 0.8f, 0});
    const auto command = LitMake<CLitCmdTransform>(m_core.get());
    command->SetFromWorldMatrix({&chain}, turned.GetMatrix(), {});
    GetHistory().PushCommand(command);
    // Kept before the undo and the reopening, since the reopened chain has to show exactly this
    // string.
    const QString shown = chain.GetDrawable()->UpdateDimension(0)->m_shown;
    // Reads the neutral value of the property, which is checked next to the axis that the chain
    // itself reports. The cast to a reference throws if the property has another type.
    const auto getRest = [&chain] {
        return dynamic_cast<const CLitPropEnum&>(
                   *chain.GetNeutralProperty(IdOf(u"Projection.Axis")))
            .GetValue();
    };
    // A single undo restores the axis and a single redo changes it again, so the change of axis
    // has to belong to the transform command and not be a second history step.
    GetHistory().Undo();
    EXPECT_EQ(getRest(), CLitQuotationProjected::X_AXIS);
    EXPECT_EQ(chain.GetProjectionAxis(), CLitQuotationProjected::X_AXIS);
    GetHistory().Redo();
    EXPECT_EQ(getRest(), CLitQuotationProjected::USER_AXIS);
    SaveAtRestAndReopen();
    // The chain is looked up again by name, because the earlier reference belongs to the document
    // as it was before reopening.
    auto& opened = *Find<CLitQuotationProjected>("Chain");
    EXPECT_EQ(opened.GetProjectionAxis(), CLitQuotationProjected::USER_AXIS);
    EXPECT_EQ(opened.GetDrawable()->UpdateDimension(0)->m_shown, shown);
}

// The plane keeps the side its normal points to. At z = 0.5 the marked points are cut away and at
// z = -0.5 they are kept, and each label has to follow its point.
TEST_F(LitChainAndBoxTest, LabelsGoWithThePointsThatAPlaneCutsAway) {
    const auto chain = [this] { return &AddChain(); };
    const auto coordinates = [this] {
        return m_surveyor->Add<CLitQuotationCoord>("Coordinates", {OnLeft()}, Y,
                                                   [](CLitQuotation& made) {
                                                       const auto system = LitMake<CLitAnchor3D>();
                                                       system->m_nId = 1003;
                                                       // The origin of the coordinate system lies at z = 1,
                                                       // on the kept side, while the measured point is cut
                                                       // away. The label must go by the measured point.
                                                       system->SetOrigin(Z);
                                                       made.AddAnchor(system.get());
                                                   });
    };
    const auto shapedLeader = [this] {
        const LitRef<CLitText> text = AddText("Label", m_left.get(), {}, Z);
        Set<CLitPropEnum>(*text, u"Text.DrawAnchor", LIT_ATTACH_USER);
        return text.get();
    };
    const auto callout = [this] {
        return AddText<CLitCallout>("Callout", m_left.get(), {}, Z).get();
    };
    // The list holds functions, not actors, so each label is made only when its turn comes and the
    // plane is already in place.
    const std::initializer_list<std::function<CLitActor*()>> cases{chain, coordinates, shapedLeader,
                                                                   callout};
    const auto plane = test::AddPlane(*m_core, Z * 0.5f, Z);
    for (const auto& add : cases) {
        const CLitActor& label = *add();
        EXPECT_TRUE(IsHiddenByCuttingPlanes(label, *m_viewport))
            << label.GetDisplayName().toStdString();
        plane->SetLocalFrame({Z * -0.5f, X, Y});
        EXPECT_FALSE(IsHiddenByCuttingPlanes(label, *m_viewport))
            << label.GetDisplayName().toStdString();
        // Back to the cutting position, since the next label is expected to be hidden as soon as
        // it is made.
        plane->SetLocalFrame({Z * 0.5f, X, Y});
    }
}

TEST_F(LitChainAndBoxTest, ADistanceStaysWhileEitherOfItsPartsDoes) {
    const auto plane = test::AddPlane(*m_core, Z, Z);
    // Both orders of the ends are tried, so that a check which looks at the first or the last end
    // alone fails in one of the rounds.
    for (const auto& ends : {std::vector{OnLeft(), OnRight()}, {OnRight(), OnLeft()}}) {
        const CLitActor* const distance =
            m_surveyor->Add<CLitQuotationBetweenPoints>("Distance", ends, Y);
        for (const auto& [parts, hidden] : {std::pair(std::vector<CLitActor*>{m_left.get()}, false),
                                            {{m_right.get()}, false},
                                            {{m_left.get(), m_right.get()}, true}}) {
            // The plane cuts only the parts in this list. With one part listed the other end still
            // stands and the distance is shown; it goes only when both are listed.
            plane->SetActors(parts);
            EXPECT_EQ(IsHiddenByCuttingPlanes(*distance, *m_viewport), hidden);
        }
    }
}

TEST_F(LitChainAndBoxTest, ACalloutStaysWhileAnyOfItsPartDoes) {
    // Callout and text point at the same place, 0.1 to the cut side of the plane through the
    // middle of the part. The text goes with its point, while the callout stays because the other
    // half of the part remains.
    const LitRef<CLitCallout> callout = AddText<CLitCallout>("1", m_left.get(), LEFT - X * 0.1f);
    const LitRef<CLitText> label = AddText("Edge", m_left.get(), LEFT - X * 0.1f);
    const auto plane = test::AddPlane(*m_core, LEFT, X);
    EXPECT_FALSE(IsHiddenByCuttingPlanes(*callout, *m_viewport));
    EXPECT_TRUE(IsHiddenByCuttingPlanes(*label, *m_viewport));
    // One unit further along x, with the same normal Y × Z = X, the plane leaves nothing of the
    // part, so the callout goes too.
    plane->SetLocalFrame({LEFT + X, Y, Z});
    EXPECT_TRUE(IsHiddenByCuttingPlanes(*callout, *m_viewport));
}

TEST_F(LitChainAndBoxTest, ACalloutGoesWithASlimPartThatLiesAskew) {
    const LitRef<CLitCallout> callout = AddText<CLitCallout>("1", m_left.get(), LEFT);
    const sglVec3f normal = (X + Z).normalized(), along = (X - Z).normalized();
    // The part's own normal becomes along × Y, which is the same direction as the plane's normal.
    // The part then lies parallel to the plane but at 45 degrees to the world axes.
    m_left->SetLocalFrame({{}, along, Y});
    const sglVec3f middle = m_left->GetWorldBound().GetCenter();
    // The plane passes only 0.05 beyond the middle, which is enough to cut a slim part away
    // entirely. Its world-aligned box reaches across the plane, so a test of that box alone would
    // wrongly keep the callout.
    const auto plane = test::AddPlane(*m_core, middle + normal * 0.05f, normal);
    EXPECT_TRUE(IsHiddenByCuttingPlanes(*callout, *m_viewport));
    plane->SetLocalFrame({middle - normal * 0.05f, along, Y});
    EXPECT_FALSE(IsHiddenByCuttingPlanes(*callout, *m_viewport));
}

// The line runs from x = 0 to 0.5 and the circle from -0.5 to 0.5. A plane at 0.3 leaves some of
// both, and one at 0.7 leaves nothing.
TEST_F(LitChainAndBoxTest, AMeasuredEdgeCountsAsFarAsItReaches) {
    const std::initializer_list<CLitActor*> measurements{
        m_surveyor->Add<CLitQuotationLinear>(
            "Length", {Surveyor::Line(nullptr, {}, X)}, Y,
            [](CLitQuotationLinear& length) { length.SetLength(0.5f); }),
        m_surveyor->Add<CLitQuotationDiameter>(
            "Diameter", {Surveyor::Face(nullptr, {}, Z)}, Y,
            [](CLitQuotationDiameter& diameter) { diameter.SetRadius(0.5f); })};
    const auto plane = test::AddPlane(*m_core, X * 0.3f, X);
    for (const CLitActor* const measurement : measurements)
        EXPECT_FALSE(IsHiddenByCuttingPlanes(*measurement, *m_viewport))
            << measurement->GetDisplayName().toStdString();
    plane->SetLocalFrame({X * 0.7f, Y, Z});
    for (const CLitActor* const measurement : measurements)
        EXPECT_TRUE(IsHiddenByCuttingPlanes(*measurement, *m_viewport))
            << measurement->GetDisplayName().toStdString();

    // Of a slice, also where neither end of the edge lies in it.
    const auto opposite = test::AddPlane(*m_core, X * 0.3f, -X);
    // The opposite plane keeps what lies below 0.3, so starting at 0.2 or 0.29 leaves a slice that
    // both edges cross without an end of the line in it. From 0.31 on the two kept sides no longer
    // overlap and nothing remains.
    for (const auto& [from, hidden] : {std::pair(0.2f, false), {0.29f, false}, {0.31f, true}}) {
        plane->SetLocalFrame({X * from, Y, Z});
        for (const CLitActor* const measurement : measurements)
            EXPECT_EQ(IsHiddenByCuttingPlanes(*measurement, *m_viewport), hidden)
                << measurement->GetDisplayName().toStdString() << ' ' << from;
    }
}

TEST_F(LitChainAndBoxTest, ABoxAppearsInTheAnimationWhenItWasMade) {
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    const QImage empty = Look();
    // The time is set before the box is made, as it decides when the box appears.
    m_core->GetKeyframer()->SetTimePos(50, nullptr, true);
    CLitQueryActorBBox::AddBox(*m_core, {{{-1, -0.7f, -1}, {0.1f, 0.6f, 0.5f}}});
    const QImage full = Look();
    EXPECT_GT(CountDifferences(full, empty), 1000);
    // At 0 the picture equals the empty one and at 50 the full one. At 45 it differs from both, so
    // the box has to be partly faded in by then.
    for (const float time : {0, 45, 50}) {
        m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
        EXPECT_EQ(CountDifferences(Look(), empty) > 0, time > 0) << time;
        EXPECT_EQ(CountDifferences(Look(), full) > 0, time < 50) << time;
    }
}

TEST_F(LitChainAndBoxTest, ASectionLeavesTheNumbersOfABoxWhole) {
    CLitActorBBox& box = AddBox();
    // With the quotations off, the volume is the only number left, and switching it makes the only
    // difference between the two pictures.
    box.GetDrawable()->m_bShowQuotation = false;
    const sglVec3f middle = box.GetWorldBound().GetCenter();
    test::AddPlane(*m_core, middle, X);
    const auto lookAtCutHalf = [&](bool hasNumber) {
        box.GetDrawable()->m_bShowVolume = hasNumber;
        // The section keeps the side towards +x, so the strip compared lies on the cut side: it
        // ends 4 pixels left of the plane and begins 20 pixels before that. Pixels that change
        // there belong to the half of the number that a cut would have taken.
        const QPoint cut = Project(middle).toPoint() - QPoint(4, 0);
        return Look().copy(QRect(cut - QPoint(20, 10), cut + QPoint(0, 10)));
    };
    EXPECT_GT(CountDifferences(lookAtCutHalf(true), lookAtCutHalf(false)), 20);
}

TEST_F(LitChainAndBoxTest, ADimensionOfAChainIsDraggedInOneStep) {
    CLitQuotationProjected& chain = AddChain();
    // Labels are stored in the chain's frame, so they pass through the world before they are
    // projected to window pixels.
    const auto labelOf = [&](std::size_t index) {
        return Project(chain.GetWorldFrame().PointToGlobal(
                           chain.GetDrawable()->GetDimension(index)->m_label))
            .toPoint();
    };
    Look();
    const QPoint first = labelOf(0), second = labelOf(1), way{40, -30};
    Press(second);
    MoveTo(second + way);
    EXPECT_EQ(labelOf(1), second + way);
    // Escape during the drag puts the label back at once, and the release that follows must not
    // move it again.
    Type(Qt::Key_Escape);
    Release(second + way);
    EXPECT_EQ(labelOf(1), second);
    Drag(second, second + way);
    EXPECT_EQ(labelOf(1), second + way);
    EXPECT_EQ(labelOf(0), first);
    // One undo takes back the whole drag. It also shows that the abandoned drag left no step of
    // its own that this undo would have hit instead.
    GetHistory().Undo();
    EXPECT_EQ(labelOf(1), second);
}

TEST_F(LitChainAndBoxTest, ADimensionThatIsSeenFromAboveKeepsItsHeight) {
    CLitQuotationProjected& chain = AddChain();
    const auto getLabel = [&] { return chain.GetDrawable()->GetDimension(0)->m_label; };
    // The camera looks down almost along the chain's height, tilted by 0.05, or about 3 degrees. A
    // height so foreshortened would change about 20 times as much as the mouse seems to move, so
    // the drag must leave the height alone and shift the label within the plane.
    m_viewport->GetCamera()->SetFrame({{0, 10, 0.5f}, {1, 0, 0}, {0, 0.05f, -1}});
    Look();
    const sglVec3f before = getLabel();
    const QPoint label = Project(chain.GetWorldFrame().PointToGlobal(before)).toPoint();
    Drag(label, label + QPoint(20, -60));
    EXPECT_NE(getLabel(), before);
    EXPECT_NEAR(getLabel().z, before.z, 1e-5);
    EXPECT_LT(getLabel().distance(before), 0.35f);
}

TEST_F(LitChainAndBoxTest, ACornerLandsOnAPartOrSlidesAlongAnEdge) {
    CLitActorBBox& box = AddBox();
    const sglVec3f before = box.GetDrawable()->m_corners[1];
    const auto isAt = [&](const sglVec3f& place) {
        return box.GetDrawable()->m_corners[1].equals(place, 0.01f);
    };
    Look();
    // A point on the top edge, since a click inside the outline would go through the faces. The
    // corner is dragged only after the box is selected.
    Click(Project({-0.2f, 0.6f, 0}).toPoint());
    ASSERT_EQ(GetSelected(), Objects{&box});
    const QPoint corner = Project(before).toPoint(), part = Project(RIGHT).toPoint();
    Drag(corner, part);
    EXPECT_TRUE(isAt(RIGHT));
    GetHistory().Undo();
    EXPECT_TRUE(isAt(before));

    Look();
    Press(corner);
    MoveTo(part, Qt::AltModifier);
    // With Alt the corner takes only the x of the place under the mouse and keeps its own y and z.
    // Without it, as above, it lands on the part itself.
    EXPECT_TRUE(isAt({RIGHT.x, before.y, before.z}));
    // Index 0 is the x axis, the one the corner is sliding along.
    EXPECT_EQ(box.GetDrawable()->m_axisMark, 0);
    Type(Qt::Key_Escape);
    Release(part);
    EXPECT_TRUE(isAt(before));
    EXPECT_FALSE(box.GetDrawable()->m_axisMark);
}

TEST_F(LitChainAndBoxTest, WhatIsInABoxIsClickedThroughItsFaces) {
    CLitActorBBox& box = AddBox();
    // The corners are the same but with their z values exchanged, so the first no longer holds the
    // smallest coordinates. Picking has to work for either order.
    box.SetCorners({-1, -0.7f, 0.5f}, {0.1f, 0.6f, -1});
    Look();
    const QPoint part = Project(LEFT).toPoint(), edge = Project({-0.2f, 0.6f, 0}).toPoint();
    // The middle of the lower edge is at x = (-1 + 0.1) / 2 = -0.45, and its number stands about
    // 13 pixels below it.
    const QPoint number = Project({-0.45f, -0.7f, 0}).toPoint() + QPoint(0, 13);
    for (const auto& [point, hit] :
         {std::pair<QPoint, CLitActor*>(part, m_left.get()), {edge, &box}, {number, &box}}) {
        Click(point);
        EXPECT_EQ(GetSelected(), Objects{hit}) << point.x() << ' ' << point.y();
    }
}

TEST_F(LitChainAndBoxTest, ABoxFadesAsAGhostAndGetsItsOwnOpacityBack) {
    CLitActorBBox& box = AddBox();
    // An opacity other than full, so that a return to full opacity would show up as a difference
    // in the last comparison.
    Change<CLitPropUChar>(box, u"Actor.Alpha", 200);
    const QImage picture = Look();
    // The first round goes straight from ghosted to shown and the second passes through hidden.
    // Both have to end in exactly the first picture.
    for (const std::int32_t next : {LIT_MODE_SHOWN, LIT_MODE_HIDDEN}) {
        GetManager().SetActorVisibilityMode(&box, LIT_MODE_GHOSTED);
        EXPECT_GT(CountDifferences(Look(), picture), 1000);
        GetManager().SetActorVisibilityMode(&box, next);
        GetManager().SetActorVisibilityMode(&box, LIT_MODE_SHOWN);
        EXPECT_EQ(CountDifferences(Look(), picture), 0);
    }
}

TEST_F(LitChainAndBoxTest, WhatIsPulledOntoASlopeLiesOnIt) {
    const LitRef<CLitActorMesh> slope = AddMesh("Slope", 0, 0);
    // The slope's normal is (0.6, 0, -0.8) × Y = (0.8, 0, 0.6), so the height of a point above it
    // is 0.8x + 0.6z.
    slope->SetLocalFrame({{}, {0.6f, 0, -0.8f}, Y});
    const auto getHeight = [&](const sglVec3f& point) {
        return slope->GetWorldFrame().PointToLocal(point).z;
    };
    auto& label = *m_surveyor->Add<CLitQuotationCoord>("Coordinates", {OnLeft()}, {0, 0.7f, 0});
    CLitActorBBox& box = AddBox();
    box.SetCorners({-1.2f, -0.8f, -1}, {-0.9f, -0.5f, 0});
    CLitAnchor& end = *label.FindAnchor(LIT_ANCHOR_TARGET);
    end.m_bDraggable = true;
    const auto pull = [&](CLitActor& mark, const sglVec3f& from, const sglVec3f& to) {
        GetSelections().Select(&mark);
        Look();
        Drag(Project(from).toPoint(), Project(to).toPoint());
    };
    // The target itself lies off the slope, at a height of 0.8 × 0.05 = 0.04. An end that merely
    // kept z = 0 would miss the tolerance, so it has to take its depth from the surface under the
    // mouse.
    pull(label, end.GetWorldFrame().GetOrigin(), {0.05f, 0.1f, 0});
    EXPECT_EQ(end.GetOwner(), slope.get());
    EXPECT_NEAR(getHeight(end.GetWorldFrame().GetOrigin()), 0, 1e-5);
    pull(box, box.GetDrawable()->m_corners[1], {-0.05f, 0.1f, 0});
    EXPECT_NEAR(getHeight(box.GetDrawable()->m_corners[1]), 0, 1e-5);
}

TEST_F(LitChainAndBoxTest, AClickOnTheHandleOfABoxThatIsKeptOutOfTheSelectionGoesToThePartBehind) {
    CLitActorBBox& box = AddBox();
    // The second corner stands 0.1 in front of the right part, so one click position meets both
    // the handle and the part behind it.
    box.SetCorners(LEFT + Z * 0.1f, RIGHT + Z * 0.1f);
    Look();
    GetSelections().Select(&box);
    const QPoint corner = Project(RIGHT).toPoint();
    Click(corner);
    EXPECT_EQ(GetSelected(), Objects{&box});
    // From here on the box may not be selected. Its handle is still under the mouse but must not
    // swallow the click.
    GetSelections().SetCollaborationFilter(false);
    Click(corner);
    EXPECT_EQ(GetSelected(), Objects{m_right.get()});
}

TEST_F(LitChainAndBoxTest, ABoxInATurnedGroupHoldsWhatItHeld) {
    const auto group = AddGroup("Group");
    CLitActorBBox& box = AddBox();
    group->AddChild(&box);
    const auto getBox = [&box] {
        return CLitBBox(box.GetDrawable()->m_corners[0], box.GetDrawable()->m_corners[1]);
    };
    const CLitBBox first = getBox();
    // The axes lie at 45 degrees to the world's, so odd steps leave the box askew and even ones
    // bring it square again.
    const sglMatrixf turn = CLitFrame({}, {1, 1, 0}, {-1, 1, 0}).GetMatrix();
    sglMatrixf place;
    for (int step = 1; step <= 8; ++step) {
        const auto command = LitMake<CLitCmdTransform>(m_core.get());
        command->SetFromWorldMatrix({group.get()}, turn, {});
        GetHistory().PushCommand(command);
        m_core->GetSceneManager()->GetAssyRoot()->PublishChanges();
        // The newest turn goes on the left, so place holds all the turns so far.
        place = turn * place;
        CLitBBox held = first;
        // The first box is transformed once by the whole turn. Boxing the last result again at
        // each step would swell it: 1.1 by 1.3 turned by 45 degrees needs (1.1 + 1.3) / √2 = 1.70
        // a side, and boxing that again gives 2.40, where a quarter turn needs only 1.3 by 1.1.
        held.Transform(place);
        const CLitBBox found = getBox();
        EXPECT_TRUE(found.min.equals(held.min, 1e-3) && found.max.equals(held.max, 1e-3)) << step;
    }
}

TEST_F(LitChainAndBoxTest, TheValuesOfABoxStandAsFarFromItInImagesAsInTheWindow) {
    constexpr double SCALE = 1.8;
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(std::int32_t(SCALE * SIZE.width()));
    const auto capture = [&] {
        const LitImageRequest request{&*settings, 24, LitImageExtent::LIT_WINDOW};
        return m_viewport->CaptureImage(request)->ToImage();
    };
    // Gives the smallest rectangle around all changed pixels. Both images must have the same size,
    // as they are read at the same positions; the empty rectangle at the start adds nothing to the
    // union.
    const auto findChange = [](const QImage& before, const QImage& after) {
        QRect changed;
        for (int y = 0; y < after.height(); ++y)
            for (int x = 0; x < after.width(); ++x)
                if (after.pixel(x, y) != before.pixel(x, y)) changed |= QRect(x, y, 1, 1);
        return changed;
    };
    // Both bare pictures are taken before the box exists, one for each size, so that only the box
    // and its values count as changes.
    const QImage bare = Look(), bareImage = capture();
    AddBox();
    const QRect seen = findChange(bare, Look()), saved = findChange(bareImage, capture());
    // The image is 1.8 times as wide as the window, so a value 90 pixels from its left has to
    // appear about 50 pixels from the window's. Values set at a fixed number of pixels from the
    // box would stand too close to it in the image.
    EXPECT_NEAR(seen.left(), saved.left() / SCALE, 3);
    EXPECT_NEAR(seen.bottom(), saved.bottom() / SCALE, 3);
}

TEST_F(LitChainAndBoxTest, ABoxLooksTheSameAsACopyAndAfterReopening) {
    const QImage bare = Look();
    CLitActorBBox& box = AddBox();
    // A colour set on purpose, so that a box reopened with its default colour would not match the
    // picture.
    Change<CLitPropColor>(box, u"ActorBBox.Color", CLitColor(0, 90, 200));
    const QImage picture = Look();
    // Makes sure that the box is visible at all; otherwise the last comparison could succeed on
    // two empty pictures.
    EXPECT_FALSE(picture == bare);
    const LitRef<CLitActorBBox> copy = LitClone(box);
    EXPECT_EQ(copy->GetDrawable()->m_corners, box.GetDrawable()->m_corners);
    EXPECT_TRUE(copy->GetDrawable()->m_bShowVolume);
    SaveAndReopen();
    EXPECT_TRUE(Look() == picture);
}

} // namespace
