/*
 * Checks which settings a note offers for each kind of leader, and that leaders come and go in
 * single undo steps. LeaderNote is a small mark that hands the end or abort of an anchor drag to
 * its m_leaders, while PlainLeader is a drawable without properties of its own. The last test
 * follows a leader from the mouse drag through undo and redo to its removal, together with the
 * track and the view record that depend on it.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/leaders/LitDrawModifierAttach.h"
#include "engine/annotations/leaders/LitModifierAttach.h"
#include "engine/annotations/text/LitAddMultipleAttach.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitView.h"
#include "tests/engine/annotations/MarkFixture.h"

namespace {

// Offers no modifiers, so the lists compared below hold only what the note itself appends.
struct PlainLeader : CLitDrawModifierAttach {
    PlainLeader* Clone() const override { return new PlainLeader; }
    void GetModifiers(CLitModifierList&, bool) override {}
    void computeBound() override {}
};

/// Has a leader's settings and any number of anchors.
struct LeaderNote : CLitPub, CLitModifierAttach {
    using CLitPub::CLitPub;
    // There must be at least one drawable, as front is called without a check; the tests pass
    // PlainLeader to AddMark for this. A drawable of another type gives null.
    CLitDrawModifierAttach* GetAttachDrawable() const override {
        return dynamic_cast<PlainLeader*>(GetDrawables().front().get());
    }
    void GetModifiers(CLitModifierList& list, bool all) override {
        AppendAttachModifiers(list, all);
        AppendAnchorModifiers(list);
    }
    // The provisional anchor of the drag is given up first, then its place is added for good. In
    // the other order both would exist for a moment.
    void OnAnchorDragEnd(CLitAnchor* anchor) override {
        m_leaders.CancelAdding();
        m_leaders.AddAttachPoint(*anchor);
    }
    void AbortAnchorDrag() override { m_leaders.CancelAdding(); }

    CLitAddMultipleAttach m_leaders{*this};
};

using AttachProperties = MarkFixture;

} // namespace

TEST_F(AttachProperties, FollowTheKindOfLeader) {
    const auto note = AddMark<LeaderNote, PlainLeader>({});
    // The expected names lack the prefix "Text.Attach.", which is removed from the joined list.
    // Each begins with a blank because it follows "Text.DrawAnchor". One note runs through the
    // kinds in turn, so settings left over from the kind before would show up too.
    const std::pair<LitAttachKind, const char*> cases[] = {
        {LIT_ATTACH_NONE, ""},
        {LIT_ATTACH_TOOLTIP, " Line.Color"},
        {LIT_ATTACH_ARC_TOOLTIP, " Line.Width Line.Curvature Line.Color"},
        {LIT_ATTACH_LINE,
         " ActorCurve.Extremity.End Line.Width Line.Type Line.Color Attach.Border"},
        {LIT_ATTACH_USER, " ActorCurve.Extremity.End Line.Width Line.Type Line.Color "
                          "Text.Position.Center Text.Position.Middle"}};
    for (const auto& [kind, keys] : cases) {
        Set<CLitPropEnum>(*note, u"Text.DrawAnchor", kind);
        EXPECT_EQ(ListKeys(*note).join(' ').remove("Text.Attach.").toStdString(),
                  std::string("Text.DrawAnchor") + keys);
    }
}

TEST_F(AttachProperties, KeepOpacityAndRefuseUnknownPatterns) {
    const auto note = AddMark<LeaderNote, PlainLeader>({});
    Set<CLitPropColor>(*note, u"Attach.Border.Color", CLitColor(1, 2, 3));
    Set<CLitPropEnum>(*note, u"Attach.Border.Type", 99u);
    // The colour was set without an opacity, and the stroke keeps its own 128. The unknown pattern
    // 99 leaves 0.
    EXPECT_EQ(note->GetAttachLine()->m_pBorderStroke->m_color, CLitColor(1, 2, 3, 128));
    EXPECT_EQ(note->GetAttachLine()->m_pBorderStroke->m_nPattern, 0);
}

TEST_F(AttachProperties, AddingALeaderIsOneStepAndSoIsRemovingItWithItsKeys) {
    const auto note = AddMark<LeaderNote, PlainLeader>({{0, 0, 0}});
    // Anchor 0 is there from the start, so the added leader gets number 1.
    const std::int32_t property = CLitPropAnchor::GetIDOf(1);
    Photograph();
    // The second press comes while the first anchor is still pending and must not add another: one
    // anchor plus one pending makes two.
    for (int press = 0; press < 2; ++press)
        note->m_leaders.BeginAdding(LitMake<CLitAnchor3D>(), Pixel({}));
    EXPECT_EQ(note->GetAnchorCount(), 2u);
    m_core->GetSelectionManager()->CancelInteraction();
    EXPECT_FALSE(note->FindAnchor(1));

    m_core->GetSelectionManager()->Select(note.get());
    Pull(Pixel({}), Pixel({}));
    note->m_leaders.BeginAdding(LitMake<CLitAnchor3D>(), Pixel({}));
    Release(Pixel({1, 0, 0}));
    ASSERT_TRUE(note->FindAnchor(1) && note->HasNeutralProperty(property));
    // The mouse moves in whole pixels, hence the tolerance.
    EXPECT_TRUE(AreNear({note->FindAnchor(1)->GetOrigin()}, {{1, 0, 0}}, 0.02));
    // A single undo has to take back both the anchor and its stored value.
    GetHistory().Undo();
    EXPECT_FALSE(note->FindAnchor(1) || note->HasNeutralProperty(property));
    GetHistory().Redo();

    // Gives the leader a key at 10 and a record in a view, so that its removal has something to
    // clean up elsewhere.
    const auto track = LitMake<CLitTrack>(note->FindModifier(property, true));
    track->SetKeyMap(LitMake<CLitKeyMap>());
    track->GetKeyMap()->AddKeyValue(10, note->GetPropertyById(property));
    m_core->GetKeyframer()->AddTracks({track});
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    view->SetRecord(*note, property, note->GetPropertyById(property));
    // Asking for anchor 0 has no effect, as the check below shows; only the added leader can be
    // removed.
    note->m_leaders.RemoveAttachPoint(0);
    note->m_leaders.RemoveAttachPoint(1);
    EXPECT_TRUE(note->FindAnchor(0));
    EXPECT_FALSE(note->FindAnchor(1) || note->GetTrack(property) ||
                 view->GetRecord(*note, property));
    // One undo must bring back the anchor, its track and its record together.
    GetHistory().Undo();
    EXPECT_TRUE(note->FindAnchor(1) && note->GetTrack(property) &&
                view->GetRecord(*note, property));
}
