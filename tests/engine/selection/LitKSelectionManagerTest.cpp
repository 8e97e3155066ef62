/*
 * Checks the selection manager together with the undo history, both taken from the same core.
 * Selections, deletions and changes to groups go into that history, so the tests undo and redo
 * them and compare what is selected, which sets hold an actor and whether steps are left. The
 * fixture builds a small tree of nested assemblies with parts, plus a note and a compass whose
 * kinds are set by hand. The expected results follow from that tree: which parts lie below which
 * group, and which group is empty.
 */
#include "engine/selection/LitKSelectionManager.h"
#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitPropEnum.h"
#include "tests/engine/scene/ActorFixture.h"

namespace {

// Kinds are given at construction, so a test can combine any bits without a class for each.
struct ActorOfKinds : PlainPart {
    ActorOfKinds(CLitVornic* core, std::uint32_t kinds) : PlainPart(core), m_nKinds(kinds) {}
    std::uint32_t GetKinds() const override { return m_nKinds; }
    const std::uint32_t m_nKinds;
};

/// Root { motor { rotor { shaft }, cover, empty }, note, compass }
class LitKSelectionManagerTest : public ActorFixture {
protected:
    using Members = CLitSelection::ObjectList;

    void SetUp() override {
        ActorFixture::SetUp();
        // Parents come first, since each node is added to one that must already exist.
        m_motor = AddNode(LitMake<CLitKAssyGroup>(m_core.get()), GetRoot());
        m_rotor = AddNode(LitMake<CLitKAssyGroup>(m_core.get()), *m_motor);
        m_empty = AddNode(LitMake<CLitKAssyGroup>(m_core.get()), *m_motor);
        m_shaft = MakePart(MakeGeode({MakeTriangle()}), m_rotor).get();
        m_cover = MakePart(MakeGeode({MakeTriangle()}), m_motor).get();
        m_note = AddSpecial(LIT_KIND_ANNOTATION);
        m_compass = AddSpecial(LIT_KIND_COMPASS);
    }
    template <class T>
    T* AddNode(const LitRef<T>& node, CLitAssyGroup& parent) {
        // The parent's reference keeps the node alive; the one passed in ends with the caller's
        // statement.
        parent.AddChild(node.get());
        return node.get();
    }
    // Being in the tree isn't enough. The scene has to know the actor, and its observers have to
    // be told, before the selection manager can sort it into a family.
    CLitActor* AddSpecial(std::uint32_t kinds) {
        CLitActor* const actor = AddNode(LitMake<ActorOfKinds>(m_core.get(), kinds), GetRoot());
        GetScene().AddActor(actor);
        GetScene().Send(&CLitIObsSceneManager::OnActorsAdded, &GetScene(), LitActorList{actor});
        return actor;
    }
    static LitRef<CLitSelection> MakeSet(const Members& members) {
        const auto selection = LitMake<CLitSelection>();
        *selection += members;
        return selection;
    }
    // The expected members go through a selection of their own, so both sides have the form that
    // GetObjects gives.
    bool IsSelected(const Members& members) {
        return GetSelections().GetSelection()->GetObjects() == MakeSet(members)->GetObjects();
    }
    CLitKSelectionManager& GetSelections() { return *m_core->GetSelectionManager(); }
    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }

    // Not owned here. Tests still use these pointers after a deletion, while the history can bring
    // the actor back.
    CLitKAssyGroup *m_motor, *m_rotor, *m_empty;
    CLitActor *m_shaft, *m_cover, *m_note, *m_compass;
};

TEST_F(LitKSelectionManagerTest, WhatIsRequestedIsConvertedOnceToTheMode) {
    // In part mode an assembly stands for the parts below it at any depth: motor gives shaft,
    // through rotor, and cover. An empty assembly or the compass stays only if nothing else is
    // requested.
    const struct {
        // In assembly mode a part gives way to its group. Shaft and cover give rotor and motor,
        // and motor alone remains because it contains rotor. Shaft with rotor gives rotor, not
        // motor: a group that was requested isn't raised again.
        bool assemblies;
        Members requested, selected;
    } cases[] = {
        {false, {m_motor}, {m_shaft, m_cover}}, {false, {m_empty}, {m_empty}},
        {false, {m_empty, m_shaft}, {m_shaft}}, {false, {m_compass}, {m_compass}},
        {false, {m_compass, m_note}, {m_note}}, {true, {m_shaft}, {m_rotor}},
        {true, {m_shaft, m_cover}, {m_motor}},  {true, {m_note}, {m_note}},
        {true, {m_shaft, m_rotor}, {m_rotor}},
    };
    for (const auto& entry : cases) {
        SCOPED_TRACE(&entry - cases);
        // With false the change of mode isn't recorded, so each undo below steps back by one
        // selection.
        GetSelections().SetSelectionMode(entry.assemblies, false);
        EXPECT_TRUE(GetSelections().Select(*MakeSet(entry.requested)));
        EXPECT_TRUE(IsSelected(entry.selected));
    }
    // Nine selections take eight undos to get back to the first; i runs from 7 down to 0. The mode
    // stays at assemblies meanwhile, so an undo must restore members as they were: converting
    // {shaft, cover} again would give motor.
    for (std::size_t i = std::size(cases) - 1; i-- > 0;) {
        GetHistory().Undo();
        EXPECT_TRUE(IsSelected(cases[i].selected)) << "undone to " << i;
    }
}

TEST_F(LitKSelectionManagerTest, TheSelectionFollowsARecordedChangeOfMode) {
    GetSelections().SetSelectionMode(true, true);
    // Motor covers rotor and all the parts below. The note, which can be selected by itself in
    // this mode, is left out.
    GetSelections().SelectAll();
    EXPECT_TRUE(IsSelected({m_motor}));
    EXPECT_TRUE(GetSelections().IsAssemblyLevel());
    EXPECT_EQ(GetSelections().CollectSelectedParts(), (std::set{m_shaft, m_cover}));
    // Changing the mode converts the current selection as well: motor becomes its two parts.
    GetSelections().SetSelectionMode(false, true);
    EXPECT_TRUE(IsSelected({m_shaft, m_cover}));
    EXPECT_FALSE(GetSelections().IsAssemblyLevel());
}

TEST_F(LitKSelectionManagerTest, SelectingAllLeavesOutWhatNobodySeesSelected) {
    // Each of these is an annotation like m_note, which does get selected, so it is the further
    // kinds that exclude them.
    AddSpecial(LIT_KIND_ANNOTATION | LIT_KIND_LIGHT);
    AddSpecial(LIT_KIND_ANNOTATION | LIT_KIND_MAGNET_LINE);
    AddSpecial(LIT_KIND_ANNOTATION | LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_GRID);
    GetSelections().SelectAll();
    EXPECT_TRUE(IsSelected({m_shaft, m_cover, m_note}));
}

TEST_F(LitKSelectionManagerTest, TheTreeFilterAndTheQueriesLeaveOutWhatTheyMust) {
    const auto command = LitMake<CLitKCmdChangeSelection>(&GetSelections());
    // Exact leaves the request unconverted, so rotor stays beside its own shaft. The tree filter
    // then removes the note.
    command->SetExact(true);
    command->SetTreeFilter(true);
    command->SetSelection(*MakeSet({m_rotor, m_shaft, m_cover, m_note}));
    command->Apply();
    EXPECT_TRUE(IsSelected({m_rotor, m_shaft, m_cover}));
    // Shaft is left out because rotor above it is selected; motor isn't, so cover counts as top
    // level.
    EXPECT_EQ(GetSelections().GetTopLevelSelectedActors(), LitActorList{m_cover});

    LitActorList all{m_note, m_shaft, m_cover};
    // Removes the note, which isn't selected, and cover, which is the one named as exception.
    GetSelections().KeepSelectedIn(all, m_cover);
    EXPECT_EQ(all, LitActorList{m_shaft});
    const LitActorList others = GetSelections().CollectUnselectedActors();
    EXPECT_EQ(std::ranges::count(others, m_note), 1);
    // Shaft is selected; the compass isn't, yet it is never offered. A sum of zero means neither
    // is listed.
    EXPECT_EQ(std::ranges::count(others, m_compass) + std::ranges::count(others, m_shaft), 0);
}

TEST_F(LitKSelectionManagerTest, NewActorsJoinTheFamilyOfTheirKindWithoutAStep) {
    // A more special kind beats the annotation bit, as with measurements and lights; a 2D overlay
    // stays with the annotations.
    const std::pair<std::uint32_t, LitFamilyKind> cases[] = {
        {LIT_KIND_ANNOTATION | LIT_KIND_MEASUREMENT, LIT_FAMILY_MEASUREMENTS},
        {LIT_KIND_ANNOTATION | LIT_KIND_LIGHT, LIT_FAMILY_LIGHTS},
        {LIT_KIND_ANNOTATION | LIT_KIND_2D_OVERLAY, LIT_FAMILY_ANNOTATIONS},
        {LIT_KIND_CUTTING_LINE, LIT_FAMILY_CUTTING_PLANES},
        {LIT_KIND_PMI, LIT_FAMILY_PMI}};
    for (const auto& [kinds, family] : cases)
        EXPECT_TRUE(GetSelections().FindFamily(family)->Contains(AddSpecial(kinds))) << family;
    EXPECT_FALSE(GetHistory().CanUndo());
}

TEST_F(LitKSelectionManagerTest, ADeletedActorLeavesAllItsSetsAndOneUndoBringsAllBack) {
    // Losing the note empties alone, which must then leave the groups. The set called empty had no
    // members before and has to stay.
    const auto alone = MakeSet({m_note}), shared = MakeSet({m_note, m_shaft}), empty = MakeSet({});
    CLitFList<CLitSelection>& groups = GetSelections().GetGroups();
    groups.AddUnique(empty);
    groups.AddUnique(alone);
    groups.AddUnique(shared);
    // Kept to compare the order too: undo must put alone back between the other two.
    const std::vector before(groups.begin(), groups.end());
    const CLitFamily& family = *GetSelections().FindFamily(LIT_FAMILY_ANNOTATIONS);
    CLitUICommands(nullptr, m_core.get()).DeleteActors({m_note});
    // The first round checks the deletion, the second its redo.
    for (int round = 0; round < 2; ++round) {
        EXPECT_FALSE(shared->Contains(m_note) || family.Contains(m_note));
        EXPECT_FALSE(groups.Contains(alone.get()));
        EXPECT_TRUE(groups.Contains(empty.get()));
        GetHistory().Undo();
        // The actor, its sets, the family and the group list all came back in one step.
        EXPECT_FALSE(GetHistory().CanUndo());
        EXPECT_TRUE(alone->Contains(m_note) && shared->Contains(m_note) && family.Contains(m_note));
        EXPECT_EQ(std::vector(groups.begin(), groups.end()), before);
        GetHistory().Redo();
    }
}

TEST_F(LitKSelectionManagerTest, ADeletedPartThatBlinksDoesSoAgainWhenItIsBack) {
    const auto pulse = LitMake<CLitPropEnum>(u"Actor.Pulse");
    pulse->SetValue(3);
    m_shaft->SetPulse(pulse.get());
    CLitUICommands(nullptr, m_core.get()).DeleteActors({m_shaft});
    EXPECT_EQ(GetSelections().GetPulsingActors().GetPeriod(), 0);
    GetHistory().Undo();
    EXPECT_EQ(GetSelections().GetPulsingActors().GetPeriod(), 800);

    // The animation has gone on, and all are still.
    GetSelections().OnPlayBegin(nullptr, 0);
    // The actor is still when it is deleted this time, so undo must bring it back still, whatever
    // its pulse property says.
    CLitUICommands(nullptr, m_core.get()).DeleteActors({m_shaft});
    GetHistory().Undo();
    EXPECT_EQ(GetSelections().GetPulsingActors().GetPeriod(), 0);
}

TEST_F(LitKSelectionManagerTest, UndoReversesOnlyWhatHasChanged) {
    const auto set = MakeSet({m_shaft});
    set->SetDisplayName("Old");
    GetSelections().GetGroups().AddUnique(set);
    const auto join = LitMake<CLitKCmdChangeModifiableSelection>(m_core.get());
    // Shaft is a member already, so this adds nothing. An undo that removed both members would
    // lose it; only cover may go.
    join->AddMember(m_shaft, set.get());
    join->AddMember(m_cover, set.get());
    GetHistory().PushCommand(join);
    const auto rename = LitMake<CLitCmdChangeSelectionGroups>(&GetSelections());
    rename->RenameGroup(set.get(), "New");
    GetHistory().PushCommand(rename);
    EXPECT_FALSE(GetSelections().FindGroupByName("Old"));
    EXPECT_EQ(GetSelections().FindGroupByName("New"), set.get()) << "documents refer to it";
    EXPECT_EQ(set->GetCount(), 2u);

    // The rename was pushed last and goes first, then the joining.
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(GetSelections().FindGroupByName("Old"), set.get());
    EXPECT_EQ(set->GetList(), Members{m_shaft});
}

TEST_F(LitKSelectionManagerTest, WhatWasUndoneCanBeRedoneAfterAnotherSelection) {
    // A deleted actor has no parent but still exists, as the history needs it for undo.
    const auto isGone = [this](const CLitActor* actor) { return !actor->GetParent(); };
    GetSelections().Select(m_shaft);
    CLitUICommands(nullptr, m_core.get()).DeleteActors({m_shaft});
    GetSelections().Select(m_cover);
    CLitUICommands(nullptr, m_core.get()).DeleteActors({m_cover});
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_TRUE(isGone(m_shaft) && !isGone(m_cover));
    // Two steps are undone at this point: selecting cover and deleting it. A new selection must
    // not discard them.
    GetSelections().Select(m_note);
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_TRUE(IsSelected({m_shaft}));
    // Done are now selecting shaft and selecting nothing. Still to be redone are deleting shaft,
    // selecting the note, selecting cover and deleting cover.
    GetSelections().Select(nullptr);

    while (GetHistory().CanRedo())
        GetHistory().Redo();
    EXPECT_TRUE(isGone(m_shaft) && isGone(m_cover));
    // Undoing the deletion of cover shows {cover}, undoing its selection {note}, undoing that of
    // the note nothing. Taking back the deletion of shaft returns to the empty selection made
    // before the redo, then come {shaft} and the empty start.
    for (const Members& selected :
         std::initializer_list<Members>{{m_cover}, {m_note}, {}, {}, {m_shaft}, {}}) {
        GetHistory().Undo();
        EXPECT_TRUE(IsSelected(selected));
    }
    EXPECT_FALSE(GetHistory().CanUndo() || isGone(m_shaft) || isGone(m_cover));
}

TEST_F(LitKSelectionManagerTest, ARemovedHotSpotIsNoLongerSelected) {
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(m_core.get());
    hotSpot->Add(m_shaft);
    GetSelections().GetGroups().AddUnique(hotSpot);
    GetSelections().Select(hotSpot.get(), true);
    // Checked with ASSERT, since otherwise the empty selection at the end would prove nothing.
    ASSERT_TRUE(IsSelected({hotSpot.get()}));
    const auto removal = LitMake<CLitCmdChangeSelectionGroups>(&GetSelections());
    removal->RemoveGroup(hotSpot.get());
    GetHistory().PushCommand(removal);
    EXPECT_TRUE(IsSelected({}));
}

TEST_F(LitKSelectionManagerTest, DefaultNamesGoOnFromTheHighestNumber) {
    // "Arrow 7 (copy)" counts as 7 and the later 3 doesn't lower it. "Arrow9" lacks the space and
    // "An Arrow 12" starts otherwise. The last is the largest 32-bit int, which has no successor,
    // so it is ignored.
    for (const char* name :
         {"Arrow 7 (copy)", "Arrow 3", "Arrow9", "An Arrow 12", "Arrow 2147483647"})
        GetSelections().NoteArrowName(name);
    EXPECT_EQ(GetSelections().GetLastArrowNumber(), 7);
}

} // namespace
