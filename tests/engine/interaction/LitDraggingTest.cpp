/*
 * Drives a viewport with simulated mouse and key events and checks what dragging does to notes,
 * parts, linked units, handles, cutting planes, labels and gizmos. A test builds its scene, shows
 * it, presses on the pixel of a place in the scene, moves and releases, then compares frames or
 * the selection with what is expected. Undo often follows, to show that the drag was recorded as
 * one step and to restore the scene for the next case. For the gizmos a factory is put in that
 * makes ones which log the events they get.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/interaction/gizmos/LitGizmoFactory.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/interaction/SelectingFixture.h"

#include <GL/gl.h>

namespace {

class LitDraggingTest : public SelectingFixture {
protected:
    testing::AssertionResult IsAt(const CLitKAssyGroup& group, const sglVec3f& place) {
        // The result is dropped: the call is made for its effect, and the world frame is read only
        // after it.
        GetScene().GetSceneRoot();
        const sglVec3f origin = group.GetWorldFrame().GetOrigin();
        if (origin.equals(place, 1e-3)) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "at " << origin.x << ", " << origin.y;
    }
    /// What lies at a height of 0 is seen in the same place with perspective and without.
    void SetPerspective(bool on) {
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetPerspectiveMode(on);
        // The tangent of half the angle is 0.1, so at a distance of 10 from the eye half the
        // picture spans 10 * 0.1 = 1.
        camera.SetPerspective(
            {.fieldOfView = 2 * std::atan(0.1), .aspect = 2, .near = 1, .far = 20});
    }
};

TEST_F(LitDraggingTest, SelectedNotesMoveTogetherInOneStepAndPartsStay) {
    const auto first = AddPlate<PlainNote>(-1, 0), second = AddPlate<PlainNote>(0, 0);
    const auto part = AddPlate(1, 0);
    Show();
    GetSelections().SelectAll();
    Press(Pixel(-1, 0));
    MoveTo(Pixel(-1, -0.4));
    // Each move counts from the press and not from the last move: were they added, the notes would
    // now be at -0.4 + 0.2 = -0.2.
    MoveTo(Pixel(-1, 0.2));
    EXPECT_TRUE(IsAt(*second, {0, 0.2f, 0})) << "moves don't add up";
    Release(Pixel(-1, 0.6));
    EXPECT_TRUE(IsAt(*first, {0, 0.6f, 0}));
    EXPECT_TRUE(IsAt(*second, {0, 0.6f, 0}));
    EXPECT_TRUE(IsAt(*part, {}));
    // Pressing on something already selected keeps the whole selection, including the part that
    // doesn't move.
    EXPECT_EQ(GetSelected().size(), 3u);
    // A single undo has to bring both notes back, so they must share one step.
    GetHistory().Undo();
    EXPECT_TRUE(IsAt(*first, {}));
    EXPECT_TRUE(IsAt(*second, {}));
    EXPECT_EQ(GetSelected().size(), 3u);
}

TEST_F(LitDraggingTest, WhatHasBeenHiddenSinceIsNotDraggedAlong) {
    const auto seen = AddPlate<PlainNote>(-1, 0), hidden = AddPlate<PlainNote>(0, 0);
    Show();
    GetSelections().SelectAll();
    // Hidden after it was selected, so the drag can't rely on the selection alone and has to leave
    // out what is no longer seen.
    hidden->SetVisibilityMode(LIT_MODE_HIDDEN);
    m_viewport->RedrawNow();
    Press(Pixel(-1, 0));
    MoveTo(Pixel(-1, 0.4));
    Release(Pixel(-1, 0.6));
    EXPECT_TRUE(IsAt(*seen, {0, 0.6f, 0}));
    EXPECT_TRUE(IsAt(*hidden, {}));
}

TEST_F(LitDraggingTest, AnInterruptedDragLeavesNoTrace) {
    const auto note = AddPlate<PlainNote>(0, 0);
    Show();
    // Four ways to end a drag early: Escape, an undo, a release within 2 pixels of the press,
    // which counts as not having moved, and deleting what is dragged. The last one undoes the
    // deletion, so that the note is there for the check.
    const std::function<void()> interruptions[] = {
        [this] { Type(Qt::Key_Escape); }, [this] { GetHistory().Undo(); },
        [this] { MoveTo(Pixel(0, 0) + QPoint(2, 2)), Release(Pixel(0, 0) + QPoint(2, 2)); },
        [this] { Type(Qt::Key_Delete), GetHistory().Undo(); }};
    for (const auto& interrupt : interruptions) {
        SCOPED_TRACE(&interrupt - interruptions);
        m_viewport->RedrawNow();
        Press(Pixel(0, 0));
        MoveTo(Pixel(1, 0.4));
        ASSERT_TRUE(IsAt(*note, {1, 0.4f, 0}));
        interrupt();
        EXPECT_FALSE(GetSelections().IsInteracting());
        // The button still comes up after the interruption; this late release must not take the
        // drag up again and put the note at (1, 0.4).
        Release(Pixel(1, 0.4));
        EXPECT_TRUE(IsAt(*note, {}));
    }
}

TEST_F(LitDraggingTest, WhatIsDraggedStaysWhenTheReleaseGoesToAnotherWindow) {
    const auto note = AddPlate<PlainNote>(0, 0);
    Show();
    Press(Pixel(0, 0));
    MoveTo(Pixel(0.5, 0.2));
    for (const double x : {-1.0, 1.5}) {
        // A move without a button tells that the release went elsewhere. The first one ends the
        // drag where the button was last known to be down, and the second shows that the note no
        // longer follows the pointer.
        m_viewport->OnMouseMove({Pixel(x, -0.6), Qt::NoButton, {}});
        EXPECT_TRUE(IsAt(*note, {0.5f, 0.2f, 0}));
    }
    EXPECT_FALSE(GetSelections().IsInteracting());
    // The drag that ended this way is still a step of its own that can be undone.
    GetHistory().Undo();
    EXPECT_TRUE(IsAt(*note, {}));

    // Nobody has meant to drag it yet.
    m_viewport->RedrawNow();
    Press(Pixel(0, 0));
    m_viewport->OnMouseMove({Pixel(-1, 0.6), Qt::NoButton, {}});
    EXPECT_TRUE(IsAt(*note, {}));
}

TEST_F(LitDraggingTest, ADragGoesOnBesideWhatAScriptDoesByItself) {
    const auto note = AddPlate<PlainNote>(0, 0);
    const auto part = AddPlate(-1, 0);
    Show();
    // Both changes are pushed while the button is down: one to the transparency of another part,
    // the other to the current time. Unlike the undo or deletion by the user above, they must not
    // end the drag.
    const std::function<void()> changes[] = {
        [&] { test::ChangeValue<CLitPropUChar>(*part, u"Actor.Alpha", std::uint8_t(60)); },
        [&] {
            const auto time =
                LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(m_core->GetKeyframer()));
            time->SetFrame(50);
            time->Push();
        }};
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        m_viewport->RedrawNow();
        Press(Pixel(0, 0));
        MoveTo(Pixel(0.5, 0.2));
        {
            // Lives only as long as the braces, so the change counts as a script's while the
            // release after it is the user's again.
            const platform::Unattended script([](const QString&) {});
            change();
        }
        Release(Pixel(1, 0.4));
        EXPECT_TRUE(IsAt(*note, {1, 0.4f, 0}));
        // The drag is recorded when it ends, after the script's change, so one undo takes back the
        // drag and not that change.
        GetHistory().Undo();
        EXPECT_TRUE(IsAt(*note, {}));
    }
}

TEST_F(LitDraggingTest, AJointTurnsOnlyInFreeDragging) {
    const auto door = AddPart({MakeLitTriangle()});
    const auto pivot = LitMake<CLitPropEnum>(u"KinematicLink.Type");
    pivot->SetValue(1);
    door->SetLinkType(pivot.get());
    Show();
    const auto getAxis = [&] {
        // The comma makes the call to the scene come first, so that the axis is read after it.
        return GetScene().GetSceneRoot(), door->GetWorldFrame().GetXAxis();
    };
    // Both points are equally far from the origin, and a quarter turn leads from the first to the
    // second: (0.6, 0.2) becomes (-0.2, 0.6). Outside free dragging this path must not turn the
    // door.
    Drag(Pixel(0.6, 0.2), Pixel(-0.2, 0.6));
    EXPECT_TRUE(getAxis().equals({1, 0, 0}, 1e-4));

    GetSelections().SetDragMode(LitDragMode::LIT_FREE);
    m_core->GetKinematicManager()->StartFreeDragging();
    Press(Pixel(0.6, 0.2));
    MoveTo(Pixel(0.3, 0.56));
    m_viewport->CatchUp();
    // The way from (0.6, 0.2) to (0.3, 0.56) is a turn of about 43 degrees, which gives the axis a
    // y of about 0.69.
    EXPECT_GT(getAxis().y, 0.5) << "on the way";
    Release(Pixel(-0.2, 0.6));
    // After the whole quarter turn the x axis points along y. The tolerance is wider than above
    // because the pointer only reaches whole pixels.
    EXPECT_TRUE(getAxis().equals({0, 1, 0}, 0.05));
    GetHistory().Undo();
    EXPECT_TRUE(getAxis().equals({1, 0, 0}, 1e-4));
}

// The link belongs to the outer unit, while the plate that is seized lies one group deeper, in a
// group without a link. The drag has to find the linked unit above it and take along everything
// inside, the note too.
TEST_F(LitDraggingTest, ALinkedUnitFollowsWhereverItIsSeizedAndHoweverItIsSelected) {
    const auto unit = AddGroup(QStringLiteral("Unit"));
    const auto inner = AddGroup(QStringLiteral("Inner"), unit.get());
    const auto seized = AddPlate(-1, 0, 0, inner.get()), other = AddPlate(0, 0, 0, unit.get());
    const auto note = AddPlate<PlainNote>(0, -1, 0, unit.get());
    const auto outside = AddPlate(1, 0);
    const auto slide = LitMake<CLitPropEnum>(u"KinematicLink.Type");
    slide->SetValue(3);
    unit->SetLinkType(slide.get());
    const auto axis = LitMake<CLitPropEnum>(u"KinematicLink.Axis");
    axis->SetValue(1);
    unit->SetLinkAxis(axis.get());
    Show();
    GetSelections().SetDragMode(LitDragMode::LIT_FREE);
    m_core->GetKinematicManager()->StartFreeDragging();

    // Each case gives the mode, what is selected before the drag and how far the unit should go.
    // The way is the same 0.6 whether nothing, the plate, the inner group or the unit is selected.
    // Only when a part outside the unit is selected along with the plate does the unit stay.
    const struct {
        bool m_bAssemblies;
        std::vector<CLitModifiable*> m_selected;
        float m_fMoved;
    } cases[] = {{false, {}, 0.6f},
                 {false, {seized.get()}, 0.6f},
                 {false, {unit.get()}, 0.6f},
                 {false, {seized.get(), outside.get()}, 0},
                 {true, {}, 0.6f},
                 {true, {inner.get()}, 0.6f},
                 {true, {unit.get()}, 0.6f}};
    for (const auto& [assemblies, selected, moved] : cases) {
        SCOPED_TRACE(&selected - &cases[0].m_selected);
        GetSelections().SetSelectionMode(assemblies, false);
        LitValue<CLitSelection> selection;
        for (CLitModifiable* const object : selected)
            selection->Add(object);
        GetSelections().Select(*selection);
        m_viewport->RedrawNow();
        // The press lands on the same plate in each case; only the mode and the selection differ.
        Drag(Pixel(-1, 0), Pixel(-1, 0.6));
        EXPECT_TRUE(IsAt(*other, {0, moved, 0}));
        EXPECT_TRUE(IsAt(*note, {0, moved, 0}));
        EXPECT_TRUE(IsAt(*outside, {}));
        // Undone only where the unit has moved, so that the next case finds it in its old place.
        if (moved > 0) GetHistory().Undo();
        EXPECT_TRUE(IsAt(*other, {}));
    }
}

TEST_F(LitDraggingTest, AHandleOfTheSelectedObjectIsDraggedThroughWhatHidesIt) {
    // Lets its own anchor follow the hand during the drag, and notes at the end where that anchor
    // is and where the moved one was dropped.
    struct Handled : PlainNote {
        using PlainNote::PlainNote;
        void OnAnchorDrag(CLitAnchor* moved) override { *FindAnchor(1) = *moved; }
        void OnAnchorDragEnd(CLitAnchor* moved) override {
            // By now the own anchor has to be back at its old place, although OnAnchorDrag has
            // been overwriting it; a command made here could otherwise not restore that place on
            // undo.
            m_before = FindAnchor(1)->GetOrigin();
            m_dropped = moved->GetOrigin();
        }
        std::optional<sglVec3f> m_before, m_dropped;
    };
    const auto note = AddPlate<Handled>(-1, 0);
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nId = 1;
    anchor->m_bDraggable = true;
    anchor->SetOrigin({1, 0, 0});
    note->AddAnchor(anchor.get());
    // Lies at a height of 1, between the viewer and the handle, at the very place where the handle
    // is seen.
    AddPlate(1, 0, 1);
    Show();
    Click(Pixel(-1, 0));
    // Hits the handle and not the plate before it, so the selection stays with the note.
    Click(Pixel(1, 0));
    EXPECT_FALSE(note->m_dropped) << "a click moves nothing";
    EXPECT_EQ(GetSelected(), Objects{note.get()});

    Drag(Pixel(1, 0), Pixel(0, 0.6));
    ASSERT_TRUE(note->m_dropped);
    EXPECT_TRUE(note->m_dropped->equals({0, 0.6f, 0}, 1e-3));
    EXPECT_TRUE(note->m_before->equals({1, 0, 0}, 1e-6)) << "its command captures the old place";
}

TEST_F(LitDraggingTest, WhoseHandleIsDraggedIsSelectedUnlessItCapturesTheSelection) {
    // Its kind can be changed between drags, since the kind decides whether dragging a handle
    // selects the owner. The end of a drag pushes a property change, so that there is a step to
    // look at and undo.
    struct Handled : PlainNote {
        using PlainNote::PlainNote;
        std::uint32_t GetKinds() const override { return m_nKind; }
        void OnAnchorDragEnd(CLitAnchor*) override {
            ChangeProperty(LitMake<CLitPropString>(u"Actor.Name"), true);
        }
        std::uint32_t m_nKind = LIT_KIND_ANNOTATION;
    };
    const auto other = AddPlate<PlainNote>(-1, 0);
    const auto note = AddPlate<Handled>(1, 0);
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nId = 1;
    anchor->m_bDraggable = true;
    anchor->SetOrigin({1, 0, 0});
    note->AddAnchor(anchor.get());
    Show();
    Click(Pixel(-1, 0));
    Press(Pixel(1, 0));
    MoveTo(Pixel(1, 0.6));
    // The handle can be seized although its owner is not selected: the click before went to the
    // other note.
    ASSERT_TRUE(GetSelections().GetDraggedAnchor());
    Type(Qt::Key_Escape);
    Release(Pixel(1, 0.6));
    EXPECT_EQ(GetSelected(), Objects{other.get()}) << "a drag given up";

    note->m_nKind = LIT_KIND_2D_AREA;
    m_viewport->RedrawNow();
    Drag(Pixel(1, 0), Pixel(1, 0.6));
    // With this kind the drag is carried out, but the selection stays with the other note.
    EXPECT_EQ(GetSelected(), Objects{other.get()});
    note->m_nKind = LIT_KIND_ANNOTATION;
    m_viewport->RedrawNow();
    Drag(Pixel(1, 0), Pixel(1, 0.6));
    EXPECT_EQ(GetSelected(), Objects{note.get()});
    // The property change has to be the newest step. Were the selecting recorded as a step after
    // it, the first undo would only take back the selection.
    const CLitCommand* const drag = GetHistory().GetNewestStep();
    EXPECT_TRUE(dynamic_cast<const CLitCmdChangePropertyMap*>(drag)) << "one undo moves it back";
    GetHistory().Undo();
    // The same undo also returns the selection to what it was before the drag.
    EXPECT_EQ(GetSelected(), Objects{other.get()});

    Click(Pixel(1, 0), Qt::ControlModifier);
    // The owner is already selected here along with the other note, so dragging its handle must
    // not narrow the selection to it.
    Drag(Pixel(1, 0), Pixel(1, 0.6));
    EXPECT_EQ(GetSelected(), (Objects{other.get(), note.get()}));
}

TEST_F(LitDraggingTest, ACuttingPlaneThatFacesTheViewerFollowsTheHandAndStaysInTheModel) {
    AddPlate(-1, -0.6f, -1);
    AddPlate(1, 0.6f, 1);
    Show();
    const auto plane = test::AddPlane(*m_core, {}, {0, 0, 1});
    // A plane seen from the front has no visible way along its normal, so moving the hand down by
    // 0.4 brings it 0.4 closer and moving up sends it away. In the third case 1.5 upwards would
    // lead to -1.5, but the plates end at -1. By the edge the plane turns: a way of 0.41 at a
    // distance of 0.87 is about 0.47 radians, whose sine and cosine are near the 0.46 and 0.89
    // expected. Moving along the edge turns nothing.
    const struct {
        QPoint m_from, m_to;
        sglVec3f m_origin, m_normal;
    } cases[] = {{Pixel(0, 0), Pixel(0.6, -0.4), {0, 0, 0.4f}, {0, 0, 1}},
                 {Pixel(0, 0), Pixel(0.6, 0.4), {0, 0, -0.4f}, {0, 0, 1}},
                 {Pixel(0, -0.6), Pixel(0, 0.9), {0, 0, -1}, {0, 0, 1}},
                 // By an edge that is 0.87 from the middle.
                 {Pixel(0, 0.87), Pixel(0, 0.46), {}, {0, 0.46f, 0.89f}},
                 {Pixel(0, 0.87), Pixel(0.4, 0.87), {}, {0, 0, 1}}};
    for (const bool perspective : {false, true}) {
        SetPerspective(perspective);
        for (const auto& [from, to, origin, normal] : cases) {
            SCOPED_TRACE(testing::Message() << perspective << ' ' << &from - &cases[0].m_from);
            m_viewport->RedrawNow();
            Drag(from, to);
            const CLitFrame& frame = plane->GetLocalFrame();
            // The tolerances leave room for the pointer being placed on whole pixels.
            EXPECT_LT(frame.GetOrigin().distance(origin), 0.03f) << frame.GetOrigin();
            EXPECT_LT(frame.GetZAxis().distance(normal), 0.05f) << frame.GetZAxis();
            // Put back directly, so that each case starts from the origin facing the viewer.
            plane->SetLocalFrame({});
        }
    }
}

TEST_F(LitDraggingTest, ACuttingPlaneThatLooksLikeALineSlidesAcrossIt) {
    AddPlate(-1, -0.6f, -1);
    AddPlate(1, 0.6f, 1);
    Show();
    const auto plane = test::AddPlane(*m_core, {}, {0, 1, 0});
    for (const bool perspective : {false, true}) {
        SetPerspective(perspective);
        m_viewport->RedrawNow();
        // Seen from its side, the plane can only slide along its normal: of the way (0.5, 0.4) the
        // 0.4 counts and the sideways part is dropped.
        Drag(Pixel(0, 0), Pixel(0.5, 0.4));
        const sglVec3f origin = plane->GetLocalFrame().GetOrigin();
        EXPECT_TRUE(origin.equals({0, 0.4f, 0}, 0.01)) << perspective << ": " << origin;
        GetHistory().Undo();
    }
}

TEST_F(LitDraggingTest, ALabelAndItsAnchorAreDraggedAndUndone) {
    const auto plate = AddPlate<CLitActorMesh>(1.5f, -0.5f);
    Show();
    const auto label =
        CLitTextMultiplePoints::CreatePastedLabel(m_viewport.get(), Pixel(-1, 0), "Note", "Label");
    label->SetName(QStringLiteral("Label"));
    GetRoot().AddChild(label.get());
    LitActorList taken;
    GetScene().TakeIn({label.get()}, taken);
    const auto isLabelAt = [&](const QPoint& point) {
        // Drawn anew before picking, because the label may have moved since the last picture.
        m_viewport->RedrawNow();
        return GetSelections().PickAt(GetSelections().GetPickArea(point)) == label.get();
    };
    // The grip lies 14 pixels to the right of the label's own point, which is a handle of its own.
    // Pixels count downwards, so the way leads up and to the right.
    const QPoint grip = Pixel(-1, 0) + QPoint(14, 0), way(30, -30);
    ASSERT_TRUE(isLabelAt(grip));
    Drag(grip, grip + way);
    EXPECT_EQ(GetSelected(), Objects{label.get()});
    EXPECT_TRUE(isLabelAt(grip + way));
    EXPECT_FALSE(isLabelAt(grip));

    // Looks for the second icon by stepping right from the grip pixel by pixel; the width of the
    // viewport ends the search if there is none.
    QPoint icon = grip + way;
    while (icon.x() < m_viewport->GetSize().width() &&
           !label->GetPointsDrawable()->IsOverSecondIcon(m_viewport.get(), icon))
        icon += QPoint(1, 0);
    // The first leader is that of the label's own point.
    for (const QPoint& handle : {Pixel(-1, 0), icon + QPoint(4, 0)}) {
        EXPECT_EQ(label->GetDrawText()->m_nAttachKind, LIT_ATTACH_NONE);
        Drag(handle, Pixel(1.5, -0.5));
        // Dropping on the plate attaches the anchor that is already there and adds none, whichever
        // handle was used.
        EXPECT_EQ(label->GetAnchorCount(), 1u);
        EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), plate.get());
        EXPECT_EQ(label->GetDrawText()->m_nAttachKind, LIT_ATTACH_MODEL);
        // Only the anchor goes to the plate; the text stays where the first drag has put it.
        EXPECT_TRUE(isLabelAt(grip + way));
        GetHistory().Undo();
        EXPECT_FALSE(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner());
    }
    // The attachments have been undone in the loop, so this takes back the move of the label
    // itself.
    GetHistory().Undo();
    EXPECT_TRUE(isLabelAt(grip));
}

/// A square at the origin, behind the scene, that notes what it is sent.
struct NotingGizmo : CLitGizmo {
    NotingGizmo(CLitKSelectionManager* manager, QString& log) : CLitGizmo(manager), m_log(log) {}
    void UpdateScreenScale(CLitDC*) override {}
    bool IsRotation() const override { return false; }
    bool IsDragging() const override { return false; }
    void OnMouseButton(const LitMouse&) override { m_log += 'B'; }
    void OnMouseMove(const LitMouse&) override { m_log += 'm'; }
    void DrawContent(CLitDC*) override {
        glBegin(GL_TRIANGLE_FAN);
        for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
            glVertex3f(0.1f * float(x), 0.1f * float(y), -0.5f);
        glEnd();
    }
    void ComputeBound() override {}
    void GetModifiers(CLitModifierList&, bool) override {}
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override {}
    // Refers to the factory's log, so that gizmos made one after another write into the same text;
    // the factory has to outlive them.
    QString& m_log;
};

// Stands in for the real factory: a selection or an axis gets a noting gizmo, and the axis asked
// for is kept for the test to look at.
struct NotingGizmoFactory : CLitGizmoFactory {
    using CLitGizmoFactory::CLitGizmoFactory;
    std::vector<LitRef<CLitGizmo>>
    CreateForSelection(const std::vector<CLitKAssyGroup*>& groups) override {
        if (groups.empty()) return {};
        return {LitMake<NotingGizmo>(m_pSelectionManager, m_log)};
    }
    LitRef<CLitGizmo> CreateForAxis(const CLitAxis& axis) override {
        m_axis = axis;
        return LitMake<NotingGizmo>(m_pSelectionManager, m_log);
    }
    LitRef<CLitGizmo> CreateForCurve(CLitKAssyGroup&, const CLitCurve&) override { return {}; }
    QString m_log;
    std::optional<CLitAxis> m_axis;
};

TEST_F(LitDraggingTest, AClickedGizmoFollowsThePointerUntilTheNextPressOrEscape) {
    const auto plate = AddPlate(0, 0);
    AddPlate(1, 0, -1);
    const auto factory = LitMake<NotingGizmoFactory>(&GetSelections());
    GetSelections().SetConstraintServer(factory.get());
    Show();
    Click(Pixel(0, 0));
    m_viewport->RedrawNow();
    // The square reaches 0.1 from the origin, so this is inside it, yet the plate at height 0 lies
    // before the square at -0.5. The gizmo has to win all the same.
    MoveTo(Pixel(0, 0.02));
    ASSERT_TRUE(GetSelections().GetActiveGizmo()) << "before the part that hides it";

    Click(Pixel(0, 0));
    m_viewport->RedrawNow();
    Click(Pixel(1, 0));
    // The click that takes the gizmo gives the first B, the way to (1, 0) the m, and the ending
    // click the second B. The exchange also empties the log for the next part.
    EXPECT_EQ(std::exchange(factory->m_log, {}), "BmB");
    EXPECT_FALSE(GetSelections().GetManipulator());
    EXPECT_EQ(GetSelected(), Objects{plate.get()}) << "the ending click selects nothing";

    Click(Pixel(0, 0));
    Type(Qt::Key_Escape);
    MoveTo(Pixel(1, 0));
    // After Escape the move no longer reaches the gizmo, so only the click that took it is noted.
    EXPECT_EQ(std::exchange(factory->m_log, {}), "B");
    EXPECT_EQ(GetSelected(), Objects{plate.get()});

    // Held for long, it is let go with the button.
    for (const std::uint32_t held : {100, 900}) {
        // The events are sent straight to the viewport because their times matter: down at 5, up
        // at 105 or 905.
        m_viewport->OnLButtonDown({Pixel(0, 0), Qt::LeftButton, {}, 5});
        ASSERT_TRUE(GetSelections().GetManipulator());
        m_viewport->OnMouseMove({Pixel(1, 0), Qt::LeftButton, {}, 5 + held});
        m_viewport->OnLButtonUp({Pixel(1, 0), Qt::NoButton, {}, 5 + held});
        EXPECT_EQ(GetSelections().GetManipulator() != nullptr, held == 100) << held;
        // After the short press the gizmo still follows the pointer and has to be dropped before
        // the next round; after the long one it is already gone.
        if (held == 100) Type(Qt::Key_Escape);
    }

    Press(Pixel(1, 0.02), Qt::AltModifier);
    ASSERT_TRUE(factory->m_axis) << "Alt takes the surface's normal";
    // The axis starts on the surface under the pointer, here on the plate at a height of -1.
    EXPECT_TRUE(factory->m_axis->GetOrigin().equals({1, 0.02f, -1}, 1e-3));
    EXPECT_TRUE(GetSelections().GetManipulator());
    // Taken out before the local reference to the factory ends.
    GetSelections().SetConstraintServer(nullptr);
}

} // namespace
