/*
 * Drags labels, their anchors and the handles of their leaders with simulated mouse events and
 * checks where they end up and which part they belong to. Most of the work runs through one
 * helper, which cancels a drag, repeats it, undoes and redoes it and compares pictures of the
 * view. It leaves the drag done, so a test can check the result and start the next drag from
 * there. A label has to be selected before its drag, and tests that loop hide their label at the
 * end of a round.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropVect.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

// Holds two meshes, left and right of the middle. The tests drop at fixed pixels: (430, 210) lies
// on the right one, (170, 210) on the left one and (300, 350) on neither.
class LitTextDraggingTest : public TextFixture {
protected:
    void SetUp() override {
        TextFixture::SetUp();
        m_left = AddMesh("Left", -0.6f, 0);
        m_right = AddMesh("Right", 0.6f, 0);
    }

    /// Tries the drag with Escape, with Undo and with Redo, after which it is done.
    void DragBackAndForth(CLitText& text, const QPoint& from, const QPoint& to) {
        // Parks the mouse in a corner before taking the picture, so that pictures differ by the
        // drag and not by what the pointer is over. The label must still be the only thing
        // selected.
        const auto lookAtSelected = [&] {
            MoveTo({5, 5});
            EXPECT_EQ(GetSelected(), Objects{&text});
            return Look();
        };
        const QImage before = lookAtSelected();
        const std::int32_t alignment = text.GetCalloutAlignment();
        Press(from);
        MoveTo(to);
        EXPECT_FALSE(Look() == before);
        // Escape comes while the button is still down, so the release that follows must not finish
        // the drag after all.
        Type(Qt::Key_Escape);
        Release(to);
        // Selects the label again if Escape has dropped the selection, since the picture to
        // compare with was taken with it selected.
        Select(text);
        EXPECT_TRUE(lookAtSelected() == before) << "Escape";

        Drag(from, to);
        const QImage after = lookAtSelected();
        EXPECT_FALSE(after == before);
        GetHistory().Undo();
        EXPECT_TRUE(lookAtSelected() == before) << "Undo";
        EXPECT_EQ(text.GetCalloutAlignment(), alignment);
        GetHistory().Redo();
        EXPECT_TRUE(lookAtSelected() == after) << "Redo";
    }
    // Draws first so that the label's box is up to date, then clicks into its middle. A label that
    // is already the only selected object gets no further click.
    void Select(CLitText& text) {
        Look();
        if (GetSelected() != Objects{&text}) Click(GetBox(text).center().toPoint());
    }

    LitRef<CLitActorMesh> m_left, m_right;
};

// A free label keeps its alignment when dragged. One that a layout places at the top becomes free
// in 2D, or the layout would pull it back.
TEST_F(LitTextDraggingTest, TheLabelFollowsTheMouseAndLeavesItsLayout) {
    for (const int alignment : {LIT_ALIGN_FREE_3D, LIT_ALIGN_FREE_2D, LIT_ALIGN_TOP}) {
        SCOPED_TRACE(alignment);
        const auto text = AddText("Hinge", m_left.get(), {-0.6f, 0, 0});
        Look();
        text->SetCalloutAlignment(alignment);
        Select(*text);
        const QPoint middle = GetBox(*text).center().toPoint(), way{70, 40};
        DragBackAndForth(*text, middle, middle + way);
        // The centre was rounded to whole pixels to aim the mouse, which can cost half a pixel in
        // each direction.
        EXPECT_LE((GetBox(*text).center() - (middle + way)).manhattanLength(), 1.5);
        EXPECT_EQ(text->GetCalloutAlignment(),
                  alignment == LIT_ALIGN_TOP ? LIT_ALIGN_FREE_2D : alignment);
        // Hides this label and clicks beside everything, so the next round starts with nothing
        // selected and nothing in its way.
        GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
        Click({5, 5});
    }
}

// Follows one anchor through three drops: on another part, in empty space, where it has no owner,
// and on a ghosted part, which takes it like a normal one.
TEST_F(LitTextDraggingTest, TheAnchorGoesToThePartThatItIsDroppedOn) {
    const auto text = AddText("$(Actor.Name)", m_left.get(), {-0.6f, 0, 0});
    Select(*text);
    const QPointF corner = GetBox(*text).bottomLeft();
    const CLitAnchor* const anchor = text->FindAnchor(LIT_ANCHOR_TARGET);
    DragBackAndForth(*text, Seen(anchor), {430, 210});
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), "Right");
    EXPECT_LE((Seen(anchor) - QPoint(430, 210)).manhattanLength(), 2);
    // The text changes from "Left" to "Right" and so may change its width. A corner is compared
    // because the centre could shift even if the label stays put.
    EXPECT_LE((GetBox(*text).bottomLeft() - corner).manhattanLength(), 1);

    DragBackAndForth(*text, Seen(anchor), {300, 350});
    EXPECT_EQ(anchor->GetOwner(), nullptr);

    GetManager().SetActorVisibilityMode(m_left.get(), LIT_MODE_GHOSTED);
    DragBackAndForth(*text, Seen(anchor), {170, 210});
    EXPECT_EQ(anchor->GetOwner(), m_left.get());
    EXPECT_NEAR(anchor->GetWorldFrame().GetOrigin().z, 0, 1e-3);
}

// The anchor names a part that does not exist and perhaps the frame where it was. The user must be
// able to grab its end and drop it on a part in either case.
TEST_F(LitTextDraggingTest, ALabelWhosePartHasGoneIsPulledToAnother) {
    // Older documents don't say where the part was.
    for (const bool isPlaceKnown : {true, false}) {
        SCOPED_TRACE(isPlaceKnown);
        const auto text = AddText("Hinge", m_left.get(), {-0.6f, 0, 0});
        text->CaptureNeutralSet();
        CLitAnchor* const anchor = text->FindAnchor(LIT_ANCHOR_TARGET);
        // Taken while the part is still there. The drag has to start from this point after the
        // part is gone.
        const QPoint end = Seen(anchor);
        const auto part = LitMake<CLitHandle>();
        part->SetName("gone");
        const auto place = LitMake<CLitFrame>();
        place->SetOrigin({1, 0.5f, 0});
        // The origin counts from the part's frame, so the frame's origin is taken off to keep the
        // anchor in place. At (-0.6, 0, 0) with the frame at (1, 0.5, 0) it becomes (-1.6, -0.5,
        // 0).
        anchor->SetOrigin(anchor->GetWorldFrame().GetOrigin() - place->GetOrigin());
        anchor->SetOwnerHandle(part, isPlaceKnown ? place : nullptr);
        text->UpdateFromAnchors();
        Select(*text);
        DragBackAndForth(*text, end, {430, 210});
        EXPECT_EQ(anchor->GetOwner(), m_right.get());
        EXPECT_LE((Seen(anchor) - QPoint(430, 210)).manhattanLength(), 2);
        GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
        Click({5, 5});
    }
}

TEST_F(LitTextDraggingTest, BesideThePartsACuttingPlaneIsEmptySpace) {
    const auto text = AddText("Hinge", m_left.get(), {-0.6f, 0, 0});
    const auto plane = test::AddPlane(*m_core, {0, 0, -0.1f}, {0, 0, 1});
    Select(*text);
    constexpr QPoint between{300, 200};
    // Makes sure that the plane really is what lies under the mouse there. Without it the drop
    // would only show that empty space is empty.
    EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea(between)), plane.get());
    const CLitAnchor* const anchor = text->FindAnchor(LIT_ANCHOR_TARGET);
    Drag(Seen(anchor), between);
    EXPECT_LE((Seen(anchor) - between).manhattanLength(), 2);
    EXPECT_EQ(anchor->GetOwner(), nullptr);
}

// Unlike a plain text, which loses its part when dropped beside the parts, a callout stays
// attached to the one it had.
TEST_F(LitTextDraggingTest, ACalloutKeepsItsPartInEmptySpace) {
    const auto callout = AddText<CLitCallout>("1", m_left.get(), {-0.6f, 0, 0});
    Select(*callout);
    DragBackAndForth(*callout, Seen(callout->FindAnchor(LIT_ANCHOR_TARGET)), {300, 350});
    EXPECT_EQ(callout->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), m_left.get());
}

TEST_F(LitTextDraggingTest, HandlesShapeTheLeader) {
    const auto text = AddText("Hinge", m_left.get(), {-0.6f, 0, 0});
    Set<CLitPropEnum>(*text, u"Text.DrawAnchor", LIT_ATTACH_USER);
    // Sets the two bends of the leader well apart from each other, so that each can be grabbed by
    // itself.
    Set<CLitPropVect>(*text, u"Text.Position.Center", sglVec3f{-0.3f, 0, 0});
    Set<CLitPropVect>(*text, u"Text.Position.Middle", sglVec3f{-0.1f, 0, 0});
    Select(*text);
    for (const int id : {LIT_ANCHOR_ATTACH_CENTER, LIT_ANCHOR_ATTACH_MIDDLE}) {
        const QPoint from = Seen(text->FindAnchor(id)), to = from + QPoint(-15, -40);
        DragBackAndForth(*text, from, to);
        EXPECT_LE((Seen(text->FindAnchor(id)) - to).manhattanLength(), 2);
    }
}

// Choosing the user-shaped leader gives its bends a first place near the text. This happens once:
// a shape made by hand outlasts a change to another kind and back.
TEST_F(LitTextDraggingTest, TheHandlesOfALeaderBeginBesideTheText) {
    const auto text = AddText("Hinge", m_left.get(), {-0.6f, 0, 0});
    const auto choose = [&](LitAttachKind kind) {
        Change<CLitPropEnum>(*text, u"Text.DrawAnchor", std::uint32_t(kind));
        Look();
    };
    // A reference, so it shows the current position after each step; the values kept for
    // comparison are copies.
    const sglVec3f& center = text->GetDrawText()->m_positionCenter;
    const sglVec3f before = center;
    choose(LIT_ATTACH_USER);
    const QPoint way = Seen(text->FindAnchor(LIT_ANCHOR_ATTACH_CENTER)) -
                       Seen(text->FindAnchor(LIT_ANCHOR_ATTACH_MIDDLE));
    // The bends must be far enough apart to be grabbed one by one, yet still close together.
    EXPECT_GT(way.manhattanLength(), 10);
    EXPECT_LT(way.manhattanLength(), 60);
    const sglVec3f first = center;
    GetHistory().Undo();
    EXPECT_EQ(center, before);
    GetHistory().Redo();
    EXPECT_EQ(center, first);

    const sglVec3f shaped{-0.3f, 0.1f, 0};
    Change<CLitPropVect>(*text, u"Text.Position.Center", shaped);
    choose(LIT_ATTACH_LINE);
    choose(LIT_ATTACH_USER);
    EXPECT_EQ(center, shaped);
}

// At alpha 0 nothing is drawn even when the label is selected, and an anchor that nobody can see
// must not be dragged off its part by accident.
TEST_F(LitTextDraggingTest, ALabelThatHasFadedOutKeepsItsPart) {
    const auto text = AddText("Hinge", m_left.get(), {-0.6f, 0, 0});
    const CLitAnchor* const anchor = text->FindAnchor(LIT_ANCHOR_TARGET);
    Set<CLitPropUChar>(*text, u"Actor.Alpha", 0);
    const QImage without = Look();
    GetSelections().Select(text.get());
    EXPECT_EQ(CountDifferences(without, Look()), 0);
    Drag(Seen(anchor), Project({0.6f, 0, 0}).toPoint());
    EXPECT_EQ(anchor->GetOwner(), m_left.get());
}

// A leader is added by dragging from the second icon and removed by dropping its end back there. A
// label that had no leaders must start to draw them once one is added.
TEST_F(LitTextDraggingTest, LeadersArePulledOutOfTheIconAndDroppedIntoIt) {
    for (const int kind : {LIT_ATTACH_SIMPLE, LIT_ATTACH_NONE}) {
        SCOPED_TRACE(kind);
        const auto text = AddText<CLitTextMultiplePoints>("Both", m_left.get(), {-0.6f, 0, 0});
        text->GetDrawText()->m_nAttachKind = kind;
        text->ShowCrosshair();
        Select(*text);
        // Walks along the middle row of the label from the left until the icon is hit, then goes 4
        // pixels further in, so as not to aim at its very edge.
        std::optional<QPoint> icon;
        for (int x = 0; x < SIZE.width() && !icon; ++x)
            if (const QPoint point(x, int(GetBox(*text).center().y()));
                text->GetPointsDrawable()->IsOverSecondIcon(m_viewport.get(), point))
                icon = point + QPoint(4, 0);
        ASSERT_TRUE(icon);

        DragBackAndForth(*text, *icon, {430, 210});
        ASSERT_EQ(text->GetAnchorCount(), 2u);
        EXPECT_NE(text->GetDrawText()->m_nAttachKind, LIT_ATTACH_NONE);
        // The anchors are ordered by id, and the one just added has the highest.
        const CLitAnchor* const added = text->GetAnchorMap().rbegin()->second.get();
        EXPECT_EQ(added->GetOwner(), m_right.get());
        // What is shown may have it elsewhere than the animation.
        const std::int32_t id = CLitPropAnchor::GetIDOf(added->m_nId);
        // Gives the new anchor a key at time 0 and then applies a captured view, so that later
        // drags act on an anchor that both the animation and the view know. Dropping it into the
        // icon must remove it nevertheless.
        const auto track = LitMake<CLitTrack>(text->FindModifier(id, true));
        track->SetKeyMap(LitMake<CLitKeyMap>());
        track->GetKeyMap()->AddKeyValue(0, text->GetPropertyById(id));
        m_core->GetKeyframer()->AddTrack(track);
        const LitRef<CLitView> view =
            m_core->GetViewManager()->CaptureView(*m_viewport, "View", false);
        GetManager().GetViews().AddUnique(view);
        CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
        Select(*text);
        const QPoint place = Seen(added) + QPoint(10, 10);
        DragBackAndForth(*text, Seen(added), place);
        DragBackAndForth(*text, place, *icon);
        EXPECT_EQ(text->GetAnchorCount(), 1u);
        m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
        Click({5, 5});
    }
}

// The box of a note with twelve lines is large, but it must not catch clicks near the tip of its
// leader. Points 25 pixels from the tip still have to pick the part.
TEST_F(LitTextDraggingTest, ALongNoteLeavesThePartThatItPointsAtToTheMouse) {
    const auto text = AddText(QStringLiteral("Line\n").repeated(12), m_right.get(), {0.6f, 0, 0},
                              {-1.9f, -0.6f, 0});
    for (const int kind : {LIT_ATTACH_SIMPLE, LIT_ATTACH_NONE}) {
        text->GetDrawText()->m_nAttachKind = kind;
        Look();
        const QPoint tip = Seen(text->FindAnchor(LIT_ANCHOR_TARGET));
        for (const QPoint& way : {QPoint(25, 0), {0, 25}, {0, -25}})
            EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea(tip + way)), m_right.get())
                << kind;
    }
}

// The level of a link is saved to suit the part that the label has at rest. The pulled one rests
// on Left, directly under the root, so its level 2 becomes 1; the animated one rests on Plate
// inside Door and House and keeps 2.
TEST_F(LitTextDraggingTest, ASavedLabelIsLinkedToAGroupThatIsThere) {
    const auto house = AddGroup("House"), door = AddGroup("Door", house.get());
    house->SetDisplayName("House");
    const auto plate = AddMesh("Plate", 0, 0, door.get());
    // Pulled off the plate: for good, and for a moment of the animation.
    const auto pulled = AddText("", m_left.get(), {-0.6f, 0, 0}),
               animated = AddText("", plate.get(), {});
    for (const auto& text : {pulled, animated}) {
        text->SetLinkedPropertyName("Level 2");
        text->CaptureNeutralSet();
    }
    // From here on a drop belongs to time 1 and not to the state at rest.
    m_core->GetKeyframer()->SetTimePos(1, nullptr, true);
    Select(*animated);
    Look();
    Drag(Seen(animated->FindAnchor(LIT_ANCHOR_TARGET)), Project({0.6f, 0, 0}).toPoint());
    ASSERT_EQ(animated->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), m_right.get());

    SaveAtRestAndReopen();
    for (const auto& [name, level] :
         {std::pair(pulled->GetName(), 1u), {animated->GetName(), 2u}}) {
        auto* const text = dynamic_cast<CLitText*>(GetRoot().FindChild(name));
        ASSERT_TRUE(text);
        const auto stored = text->GetPropertyById(IdOf(u"Text.LinkedParentLevel"));
        EXPECT_EQ(dynamic_cast<const CLitPropEnum&>(*stored).GetValue(), level)
            << name.toStdString();
    }
}

} // namespace
