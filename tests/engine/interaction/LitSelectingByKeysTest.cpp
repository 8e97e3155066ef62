/*
 * Checks what keys do to highlighting, visibility, selection and the scene tree. Tab makes the
 * part under the pointer a passing ghost, so that the one behind it can be reached; K makes such
 * ghosts last, and moving away or recording a view drops them. Delete, the arrow keys and Escape
 * are checked for what they take, where they lead and what they leave in the history. Tests
 * highlight by moving the pointer, type a key, then compare the selection, the colors or the
 * parents.
 */
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/selection/LitBranches.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/interaction/SelectingFixture.h"

namespace {

class LitSelectingByKeysTest : public SelectingFixture {
protected:
    void StackThreePlates() {
        // From front to back, so that m_plates[0] is hit first and each Tab leads to the next
        // index.
        for (const float z : {0.0f, -1.0f, -2.0f})
            m_plates.push_back(AddPlate(0, 0, z));
        // Such ghosts leave their depth in the picture.
        GetManager().SetGhostAlpha(100);
        Show();
        MoveTo(Pixel(0, 0));
    }
    static CLitColor GetColorOf(const CLitActor& actor) {
        CLitMaterial material;
        return actor.GetMaterial(material).m_diffuse;
    }

    std::vector<LitRef<PlainPart>> m_plates;
};

TEST_F(LitSelectingByKeysTest, TabReachesWhatLiesBehind) {
    StackThreePlates();
    const CLitColor red = GetColorOf(*m_plates[0]);
    // The third Tab passes the last plate and leaves nothing highlighted; going back then starts
    // with that last plate.
    const std::pair<int, CLitActor*> keys[] = {{Qt::Key_Tab, m_plates[1].get()},
                                               {Qt::Key_Tab, m_plates[2].get()},
                                               {Qt::Key_Tab, nullptr},
                                               {Qt::Key_Backtab, m_plates[2].get()},
                                               {Qt::Key_Backtab, m_plates[1].get()}};
    for (const auto& entry : keys) {
        // On a keyboard Shift goes down before Backtab arrives; that press alone must not give up
        // the ghosts.
        if (entry.first == Qt::Key_Backtab) m_viewport->OnKeyDown(Qt::Key_Shift);
        Type(entry.first);
        EXPECT_EQ(GetSelections().GetHighlightedActor(), entry.second) << &entry - keys;
    }
    // After two steps back only the first plate is still a ghost.
    EXPECT_NE(GetColorOf(*m_plates[0]), red);
    EXPECT_EQ(GetColorOf(*m_plates[1]), red);
    // A little beside the last place but still on the plates: so small a move keeps the ghosts,
    // and the click takes what is highlighted.
    Click(Pixel(0, 0.05));
    EXPECT_EQ(GetSelected(), Objects{m_plates[1].get()});

    MoveTo(Pixel(1, 0));
    EXPECT_FALSE(GetSelections().HasGhosts()) << "over empty space";
    EXPECT_EQ(GetColorOf(*m_plates[0]), red);
}

TEST_F(LitSelectingByKeysTest, KMakesGhostsForGoodInOneStep) {
    StackThreePlates();
    const CLitColor red = GetColorOf(*m_plates[0]);
    // Two Tabs make the two front plates ghosts, and K turns both into lasting ones, which
    // HasGhosts no longer counts.
    for (const int key : {Qt::Key_Tab, Qt::Key_Tab, Qt::Key_K})
        Type(key);
    EXPECT_FALSE(GetSelections().HasGhosts());
    EXPECT_EQ(GetManager().GetVisibilityCount(LIT_MODE_GHOSTED), 2u);
    // Lasting ghosts are passed through even after the pointer has moved, so the last plate is
    // found at once.
    MoveTo(Pixel(0, 0.1));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), m_plates[2].get());

    // One undo has to bring back both plates.
    GetHistory().Undo();
    EXPECT_EQ(GetManager().GetVisibilityCount(LIT_MODE_GHOSTED), 0u);
    EXPECT_EQ(GetColorOf(*m_plates[0]), red);
    MoveTo(Pixel(0, 0));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), m_plates[0].get());
}

TEST_F(LitSelectingByKeysTest, ViewsAreRecordedWithoutGhosts) {
    StackThreePlates();
    const CLitColor red = GetColorOf(*m_plates[0]);
    const CLitViewManager& views = *m_core->GetViewManager();
    LitRef<CLitView> view;
    for (const double y : {0.0, 0.1}) {
        MoveTo(Pixel(0, y));
        Type(Qt::Key_Tab);
        // Makes sure there is a ghost to begin with; without it the check after recording would
        // prove nothing.
        ASSERT_NE(GetColorOf(*m_plates[0]), red);
        // The first round captures a new view, the second captures that one again, so both ways
        // are covered.
        view = view ? views.RecaptureView(*view, *m_viewport)
                    : views.CaptureView(*m_viewport, QStringLiteral("View"), false);
        ASSERT_TRUE(view);
        EXPECT_EQ(GetColorOf(*m_plates[0]), red);
    }
}

TEST_F(LitSelectingByKeysTest, NothingHoldsRemovedActors) {
    StackThreePlates();
    // The click, the Tab and the rows of the list each give the selection manager a reason to keep
    // hold of the plates that are removed next.
    Click(Pixel(0, 0));
    Type(Qt::Key_Tab);
    GetSelections().SetBomRowObjects({m_plates[0].get(), m_plates[1].get()});
    {
        // As a partial unload does it, outside the history.
        const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
        removal->RemoveActors({m_plates[0].get(), m_plates[1].get()});
        removal->Apply();
    }
    EXPECT_FALSE(GetSelections().HasGhosts());
    EXPECT_FALSE(GetSelections().GetActiveSensor());

    m_viewport->RedrawNow();
    Click(Pixel(0, 0.1));
    Type(Qt::Key_Tab);
    Type(Qt::Key_Delete);
    EXPECT_FALSE(m_plates[2]->GetParent());
    // The deletion can be undone, so its step holds the last plate; the history has to go before
    // the references are counted.
    GetHistory().ClearHistory();
    m_viewport->RedrawNow();
    // Adding 0 only reads the count, and the single reference left is the one in m_plates.
    for (const auto& plate : m_plates)
        EXPECT_EQ(plate->AddRef(0), 1) << qPrintable(plate->GetName());
}

TEST_F(LitSelectingByKeysTest, DeleteTakesAnAssemblyAsAWhole) {
    const auto group = AddGroup("Group");
    const auto plate = AddPlate(0, 0, 0, group.get());
    Show();
    Click(Pixel(0, 0), Qt::AltModifier);
    // The pointer is over the plate, but the group is selected, and Delete goes by the selection.
    MoveTo(Pixel(0, 0.1));
    Type(Qt::Key_Delete);
    EXPECT_FALSE(group->GetParent());
    EXPECT_FALSE(GetSelections().GetActiveSensor());
    GetHistory().Undo();
    EXPECT_EQ(GetSelected(), Objects{group.get()});
    MoveTo(Pixel(0, 0));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), plate.get());
}

TEST_F(LitSelectingByKeysTest, DeleteTakesAssembliesWhoseSeenPartsAreAllSelected) {
    // Plant holds Group, which holds the cover and Inner, and Inner holds the plate.
    const auto plant = AddGroup("Plant"), group = AddGroup("Group", plant.get()),
               inner = AddGroup("Inner", group.get());
    const auto plate = AddPlate(0, 0, 0, inner.get()), cover = AddPlate(1, 0, 0, group.get());
    AddPlate<PlainNote>(-1, 0);
    Show();
    // An assembly goes when it is selected itself or when several selected parts are all that is
    // seen of it, and then the highest such one goes: with plate and cover selected that is the
    // plant. A single selected part goes alone, although Inner has no other. If the cover has been
    // hidden since Group was selected, only Inner goes, so that the hidden part isn't lost.
    const struct {
        const char* m_name;
        std::function<void()> m_select;
        Objects m_gone;
    } cases[] = {
        {"an assembly", [&] { GetSelections().Select(group.get()); }, {group.get()}},
        {"one with a single part", [&] { GetSelections().Select(inner.get()); }, {inner.get()}},
        {"a single part", [&] { Click(Pixel(0, 0)); }, {plate.get()}},
        {"a single part and its label",
         [&] {
             Click(Pixel(0, 0));
             Click(Pixel(-1, 0), Qt::ControlModifier);
             MoveTo(Pixel(-1, 0));
         },
         {plate.get()}},
        {"all parts",
         [&] {
             Click(Pixel(0, 0));
             Click(Pixel(1, 0), Qt::ControlModifier);
             MoveTo(Pixel(1, 0));
         },
         {plant.get()}},
        {"one part hidden since",
         [&] {
             GetSelections().Select(group.get());
             GetManager().SetActorVisibilityMode(cover.get(), LIT_MODE_HIDDEN);
         },
         {inner.get()}},
    };
    for (const auto& [name, select, gone] : cases) {
        select();
        const Objects selected = GetSelected();
        // The second round shows that undo restores enough for the same Delete to do the same
        // again.
        for (int round = 0; round < 2; ++round) {
            Type(Qt::Key_Delete);
            Objects left;
            // What lies inside a removed assembly keeps its parent, so only the node that was
            // taken out itself shows up here.
            for (CLitKAssyGroup* const node : std::initializer_list<CLitKAssyGroup*>{
                     plant.get(), group.get(), inner.get(), plate.get(), cover.get()})
                if (!node->GetParent()) left.insert(node);
            EXPECT_EQ(left, gone) << name;
            GetHistory().Undo();
            EXPECT_EQ(GetSelected(), selected) << name;
        }
    }
}

TEST_F(LitSelectingByKeysTest, DeleteTakesWhatIsMissingInAnAssemblyWithItsParts) {
    const auto group = AddGroup("Group");
    const auto plate = AddPlate(0, 0, 0, group.get());
    const auto missing = AddGroup("Missing", group.get());
    const auto hidden = AddGroup("Hidden", group.get());
    // Both stand for content from a file that isn't there, and so have no parts that could be seen
    // or selected.
    for (const auto& product : {missing, hidden})
        product->SetInstance("gone.vrkXml", {}, false, true);
    // Noted as hidden, which is the only difference between the two and decides which of them
    // Delete may take.
    m_core->GetViewManager()->m_missingContent[hidden->GetIdent()] = LIT_MODE_HIDDEN;
    Show();
    LitValue<CLitSelection> parts;
    CollectBranchSelection(group.get(), *parts, false);
    GetSelections().Select(*parts);
    Type(Qt::Key_Delete);
    EXPECT_FALSE(plate->GetParent());
    EXPECT_FALSE(missing->GetParent());
    EXPECT_EQ(hidden->GetParent(), group.get()) << "as hidden parts stay";
    GetHistory().Undo();
    EXPECT_EQ(plate->GetParent(), group.get());
    EXPECT_EQ(missing->GetParent(), group.get());
}

TEST_F(LitSelectingByKeysTest, DeleteTakesASectionWhosePlaneIsTransparent) {
    AddPlate(0, 0);
    const auto plane = test::AddPlane(*m_core, {}, {1, 0, 0});
    Show();
    GetSelections().Select(plane.get());
    // Transparency isn't the same as being hidden: with an alpha of 0 the plane still counts as
    // selected and can be deleted.
    test::ChangeValue<CLitPropUChar>(*plane, u"Actor.Alpha", 0);
    Type(Qt::Key_Delete);
    EXPECT_FALSE(plane->GetParent());
}

TEST_F(LitSelectingByKeysTest, ArrowsWalkTheTreeByName) {
    const auto top = AddGroup("Top");
    const auto b = AddGroup("B", top.get()), a = AddGroup("A", top.get());
    const auto part = AddPlate(0, 0, 0, top.get());
    // The user sees other names than the document's.
    a->SetDisplayName("Part 10");
    b->SetDisplayName("Part 2");
    part->SetDisplayName("Part 11");
    const auto hidden = AddPlate(0, 0, 0, top.get());
    hidden->SetDisplayName("Part 1");
    Show();
    GetManager().SetActorVisibilityMode(hidden.get(), LIT_MODE_HIDDEN);
    GetSelections().Select(part.get());
    // Names are ordered by their numbers: Part 2, Part 10, Part 11, with the hidden Part 1 left
    // out. Right on a part without children stays, Left goes to the parent and Right to its first
    // child. Up from the first wraps round to the last, and Down from there to the first again.
    const std::pair<int, CLitModifiable*> keys[] = {
        {Qt::Key_Right, part.get()}, {Qt::Key_Left, top.get()}, {Qt::Key_Right, b.get()},
        {Qt::Key_Up, part.get()},    {Qt::Key_Down, b.get()},   {Qt::Key_Down, a.get()}};
    for (const auto& entry : keys) {
        Type(entry.first);
        EXPECT_EQ(GetSelected(), Objects{entry.second}) << &entry - keys;
    }
}

TEST_F(LitSelectingByKeysTest, EscapeLeavesTheSelectionThenTheModeAndKeepsWhatCanBeRedone) {
    const auto group = AddGroup("Group");
    AddPlate(0, 0, 0, group.get());
    Show();
    GetSelections().SetSelectionMode(true, true);
    m_viewport->OnKeyDown(Qt::Key_Control);
    Type(Qt::Key_A);
    m_viewport->OnKeyUp(Qt::Key_Control);
    EXPECT_EQ(GetSelected(), Objects{group.get()});
    Type(Qt::Key_Escape);
    // With nothing else selected, the viewport itself is the selection.
    EXPECT_EQ(GetSelected(), Objects{m_viewport.get()});
    EXPECT_TRUE(GetSelections().GetAssemblyMode());

    Click(Pixel(0, 0));
    // Leaves a step that can be redone. The Escape that follows only ends the mode and must not
    // record anything, as a new step would drop that one.
    GetHistory().Undo();
    Type(Qt::Key_Escape);
    EXPECT_FALSE(GetSelections().GetAssemblyMode());
    EXPECT_TRUE(GetHistory().CanRedo());
}

} // namespace
