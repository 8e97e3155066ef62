/*
 * Checks which changes to a shown view are reported as not yet taken into it: those of the user,
 * and not those made while a platform::Unattended object lives, which stand for a script. A test
 * shows one of the two captured views, changes the document by commands, and asks
 * LitFindUntakenChanges, which gives an updated view or null. LitFindUntakenWork is asked as well
 * where the user has refused changes before. Undo, redo and the undo limit come into play because
 * the answer must follow the state and not just the list of commands.
 */
#include "engine/views/LitUntakenChanges.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUnaskedChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Prompts.h"
#include "tests/engine/scene/drawn/EditedDocument.h"
#include "tests/sgl/SceneFixture.h"

#include <functional>

namespace {

using namespace edited;

/// Two views: one with a section, a measurement and the parts list, the other with none of them.
class LitUntakenChangesTest : public SceneFixture {
protected:
    // The order makes the two views. The section and the measurement get their neutral sets before
    // anything is captured; then view 0 is taken with all three objects shown, and view 1 after
    // the three have been hidden. The tests reach the views by these places.
    LitUntakenChangesTest() {
        Push<CLitCmdChangeActors>([this](auto& add) {
            for (CLitActor* const actor : {m_plane.get(), m_distance.get()})
                add.AddActor(actor, m_document.m_group.get());
        });
        for (CLitActor* const actor : {m_plane.get(), m_distance.get()})
            actor->CaptureNeutralSet();
        SetMode(*m_partsList, LIT_MODE_SHOWN);
        Capture();
        SetMode(*m_partsList, LIT_MODE_HIDDEN);
        SetMode(*m_plane, LIT_MODE_HIDDEN);
        SetMode(*m_distance, LIT_MODE_HIDDEN);
        Capture();
    }

    CLitVornic& GetCore() { return *m_document.m_core; }
    CLitUICommands GetCommands() { return {m_document.m_viewport.get(), &GetCore()}; }
    void Capture() {
        GetCore().GetViewportManager()->GetViews().AddUnique(
            GetCore().GetViewManager()->CaptureView(*m_document.m_viewport, "View", false));
    }
    void Show(std::size_t place) {
        GetCommands().ApplyView(*GetCore().GetViewportManager()->GetViews()[place]);
    }
    template <class Command, class Fill>
    void Push(const Fill& fill) {
        m_document.Push<Command>(fill);
    }
    void SetMode(CLitActor& actor, std::int32_t mode) {
        Push<CLitCmdChangeVisibility>([&](auto& show) { show.SetActorVisibility(&actor, mode); });
    }
    // The shift is added to where the object stands, so two moves carry it by 10 along x.
    void Move(CLitKAssyGroup& object) {
        Push<CLitCmdTransform>([&](auto& move) {
            move.SetFromWorldMatrix({&object}, sglMatrixf::translation({5, 0, 0}), {});
        });
    }

    // Must be declared before the actors below, whose initialisers already use its core.
    Document m_document;
    const LitRef<CLitActor> m_plane = CLitCuttingPlane::Create(GetCore());
    const LitRef<CLitActor> m_distance = CreateMeasurement<CLitQuotationBetweenPoints>(&GetCore());
    const LitRef<CLitActor> m_partsList{FindBomTable(&GetCore())};
};

} // namespace

TEST_F(LitUntakenChangesTest, AreThoseThatTheUserHasMadeAndNothingElseKeeps) {
    CLitActor &bolt = *m_document.m_bolt, &lamp = *m_document.m_lamp;
    // The script object lives until the lambda returns, so exactly this one command counts as a
    // script's.
    const auto work = [&](CLitActor& part, bool moves) {
        const platform::Unattended script([](const QString&) {});
        moves ? Move(part) : SetMode(part, LIT_MODE_HIDDEN);
    };
    // With room for three steps, five edits push whatever was done before out of the undo history.
    // The edits themselves colour a measurement and aren't to be reported: the rows with a script
    // run them too and expect nothing.
    const auto correctMuch = [&] {
        GetCore().GetCommandManager()->SetUndoLimit(3);
        for (const int red : {1, 2, 3, 4, 5})
            m_document.Change(*m_distance,
                              Make<CLitPropColor>(u"Actor.Color", CLitColor(red, 0, 0)));
    };
    const auto animate = [&] { GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE); };
    // Each row acts in the view at m_view and says whether something is to be found. What a script
    // does to a part after the user has undone the same thing must not be taken for his. "returned
    // to" undoes the change to view 1 and so comes back to the moved bolt, while "left" stays in
    // view 1 and finds nothing. A move in the animation belongs to no view, but the same move
    // after GoToView(0) does.
    const struct {
        const char* m_name;
        std::size_t m_view;
        std::function<void()> m_act;
        bool m_isFound;
    } cases[] = {
        {"nothing", 0, [] {}, false},
        {"hidden part", 0, [&] { SetMode(bolt, LIT_MODE_HIDDEN); }, true},
        {"moved part", 0, [&] { Move(bolt); }, true},
        {"moved and undone", 0, [&] { Move(bolt), m_document.Undo(), work(bolt, true); }, false},
        {"hidden and undone", 0,
         [&] { SetMode(bolt, LIT_MODE_HIDDEN), m_document.Undo(), work(bolt, false); }, false},
        {"hidden after a move, and undone", 0,
         [&] { Move(bolt), SetMode(bolt, LIT_MODE_HIDDEN), m_document.Undo(); }, true},
        {"undone and redone", 0, [&] { Move(bolt), m_document.Undo(), m_document.Redo(); }, true},
        {"before the view was shown anew", 0,
         [&] { SetMode(bolt, LIT_MODE_HIDDEN), Show(1), Show(0), work(bolt, false); }, false},
        {"before many edits", 0, [&] { Move(bolt), correctMuch(); }, true},
        {"returned to", 0, [&] { Move(bolt), Show(1), m_document.Undo(); }, true},
        {"moved in the animation", 0, [&] { animate(), Move(bolt); }, false},
        {"moved in a view over it", 0, [&] { animate(), GetCommands().GoToView(0), Move(bolt); },
         true},
        {"left", 0, [&] { Move(bolt), Show(1); }, false},
        {"hidden section", 0, [&] { SetMode(*m_plane, LIT_MODE_HIDDEN); }, true},
        {"shown section", 1, [&] { SetMode(*m_plane, LIT_MODE_SHOWN); }, true},
        {"hidden measurement", 0, [&] { SetMode(*m_distance, LIT_MODE_HIDDEN); }, true},
        {"shown measurement", 1, [&] { SetMode(*m_distance, LIT_MODE_SHOWN); }, true},
        {"hidden parts list", 0, [&] { SetMode(*m_partsList, LIT_MODE_HIDDEN); }, true},
        {"shown parts list", 1, [&] { SetMode(*m_partsList, LIT_MODE_SHOWN); }, true},
        {"all annotations hidden", 0, [&] { GetCommands().ToggleCollaboration(); }, false},
        {"moved measurement", 0, [&] { Move(*m_distance); }, false},
        {"hidden by a script", 0, [&] { work(lamp, false), correctMuch(); }, false},
        {"moved by a script", 0, [&] { work(lamp, true), correctMuch(); }, false},
    };
    for (const auto& [name, view, act, isFound] : cases) {
        Show(view);
        act();
        EXPECT_EQ(LitFindUntakenChanges(GetCore()) != nullptr, isFound) << name;
        // Going to the other view makes the next row's Show start from a fresh display, without
        // the changes of this row.
        Show(1 - view);
    }
}

TEST_F(LitUntakenChangesTest, TakeAlongWhatLiesInAMovedGroup) {
    for (const bool isHidden : {false, true}) {
        SCOPED_TRACE(isHidden);
        Show(0);
        if (isHidden) GetCommands().ToggleCollaboration();
        // Read anew in each round, because the first one leaves view 0 updated. If the section
        // starts at x, it is at x + 5 after the first round and has to be at x + 10 after the
        // second.
        const float before = m_plane->GetWorldFrame().GetOrigin().x;
        Move(*m_document.m_group);
        const LitRef<CLitView> updated = LitFindUntakenChanges(GetCore());
        ASSERT_TRUE(updated);
        Push<CLitCmdChangeListViews>(
            [&](auto& replace) { replace.ReplaceView(GetCore().GetCurrentView(), updated.get()); });
        // The other view takes the group back to 0, so the place found after Show(0) can only come
        // from the updated view.
        Show(1);
        EXPECT_NEAR(m_document.m_group->GetWorldFrame().GetOrigin().x, 0, 1e-4);
        Show(0);
        EXPECT_TRUE(m_plane->IsVisible());
        EXPECT_NEAR(m_plane->GetWorldFrame().GetOrigin().x, before + 5, 1e-4);
    }
}

TEST_F(LitUntakenChangesTest, LeaveOutWhatAScriptHasChanged) {
    CLitActor &bolt = *m_document.m_bolt, &lamp = *m_document.m_lamp, &twin = *m_document.m_twin;
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const auto background = Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE),
               foot = Make<CLitPropColor>(u"Viewport.BkFoot.Color", BLUE);
    Show(0);
    {
        // In this block the script touches the bolt, which the user moves afterwards, and the
        // viewport, whose other colour he changes. So the two have to be told apart within one
        // object, and not just between objects.
        const platform::Unattended script([](const QString&) {});
        SetMode(lamp, LIT_MODE_HIDDEN);
        m_document.Change(twin, color);
        m_document.Change(bolt, color);
        m_document.Change(*m_document.m_viewport, background);
    }
    Move(bolt);
    m_document.Change(*m_document.m_viewport, foot);
    const LitRef<CLitView> updated = LitFindUntakenChanges(GetCore());
    ASSERT_TRUE(updated);
    ASSERT_TRUE(updated->GetPropertyMap().FindObjectSet(&bolt));
    EXPECT_FALSE(updated->GetRecord(bolt, color->GetNameID()));
    EXPECT_TRUE(updated->StateContains(LIT_MODE_SHOWN, &lamp));
    EXPECT_FALSE(updated->GetPropertyMap().FindObjectSet(&twin));
    // Both values are the same blue. The view has a record for each, but only the foot colour,
    // which the user gave, may be blue in it; the background must still be what it was before the
    // script.
    for (const LitRef<CLitProperty>& value : {background, foot}) {
        const LitRef<CLitProperty> kept =
            updated->GetRecord(*m_document.m_viewport, value->GetNameID());
        EXPECT_EQ(ToText(*kept) == ToText(*value), value == foot);
    }
}

TEST_F(LitUntakenChangesTest, AreOnesOfTheUserWhateverAScriptDoesBetween) {
    const auto byScript = [](const std::function<void()>& act) {
        const platform::Unattended script([](const QString&) {});
        act();
    };
    const std::pair<CLitModifiable*, const char16_t*> targets[] = {
        {m_document.m_bolt.get(), u"Actor.Color"},
        {m_document.m_viewport.get(), u"Viewport.Bk.Color"}};
    for (const auto& [object, name] : targets) {
        // Structured bindings can't be captured by name before C++20, so the lambda gets
        // references of its own.
        const auto give = [&, &target = *object, &id = name](int red) {
            m_document.Change(target, Make<CLitPropColor>(id, CLitColor(red, 0, 0)));
        };
        const std::map<char, std::function<void()>> actions = {
            {'a', [&] { give(1); }},
            {'b', [&] { give(2); }},
            {'u', [&] { m_document.Undo(); }},
            {'p', [&] { byScript([&] { give(3); }); }},
            {'q', [&] { byScript([&] { give(4); }); }},
            {'o', [&] { byScript([&] { m_document.Undo(); }); }},
            {'A', [&] { byScript([&] { give(1); }); }}};
        // Which of his colours the view takes; 0 for none.
        const std::pair<const char*, int> cases[] = {
            {"pa", 1},  {"pao", 1}, {"apo", 1},  {"apA", 1},  {"abpou", 1},
            {"ap", 1},  {"abp", 2}, {"abpu", 1}, {"apqo", 1}, {"papq", 1},
            {"apu", 0}, {"pau", 0}, {"pauo", 0}, {"papu", 0}};
        // Each letter is one action, small ones a, b and u for the user. In "abpou" he gives 1 and
        // 2, the script gives 3 and undoes it, and his undo takes back the 2, which leaves 1. In
        // "apu" his undo reaches past the script's step to his own, so nothing is left. In "pao"
        // the script undoes his colour, yet the view still takes it.
        for (const auto& [steps, red] : cases) {
            SCOPED_TRACE(steps);
            Show(0);
            for (const char* step = steps; *step; ++step)
                actions.at (*step)();
            const LitRef<CLitView> updated = LitFindUntakenChanges(GetCore());
            EXPECT_EQ(updated != nullptr, red != 0);
            if (updated) {
                const LitRef<CLitProperty> kept =
                    updated->GetRecord(*object, CLitPropIDServer::Instance().GetID(name));
                ASSERT_TRUE(kept);
                EXPECT_EQ(ToText(*kept), ToText(*Make<CLitPropColor>(name, CLitColor(red, 0, 0))));
            }
            Show(1);
        }
    }
}

TEST_F(LitUntakenChangesTest, AreThoseSinceTheViewWasUpdated) {
    CLitActor& bolt = *m_document.m_bolt;
    const LitRef<CLitProperty> ofUser = Make<CLitPropColor>(u"Actor.Color", CLitColor(1, 0, 0)),
                               ofPage = Make<CLitPropColor>(u"Actor.Color", CLitColor(2, 0, 0));
    Show(0);
    m_document.Change(bolt, ofUser);
    {
        const platform::Unattended script([](const QString&) {});
        m_document.Change(bolt, ofPage);
    }
    CLitView& shown = *GetCore().GetCurrentView();
    // The new capture takes in the colour that is on the bolt now, the script's. Once it has
    // replaced the shown view, that colour is part of the view and no longer a change.
    const LitRef<CLitView> present =
        GetCore().GetViewManager()->RecaptureView(shown, *m_document.m_viewport);
    Push<CLitCmdChangeListViews>(
        [&](auto& replace) { replace.ReplaceView(&shown, present.get()); });
    EXPECT_FALSE(LitFindUntakenChanges(GetCore()));
    Move(bolt);
    const LitRef<CLitView> updated = LitFindUntakenChanges(GetCore());
    ASSERT_TRUE(updated);
    // The move alone is new, but the updated view keeps the script's colour, because the view it
    // is made from already has it.
    EXPECT_EQ(ToText(*updated->GetRecord(bolt, ofPage->GetNameID())), ToText(*ofPage));
}

TEST_F(LitUntakenChangesTest, AreLeftOutOnceTheUserHasSaidSo) {
    CLitActor &bolt = *m_document.m_bolt, &lamp = *m_document.m_lamp;
    const auto takes = [](const CLitView& view, CLitActor& part) {
        return view.GetPropertyMap().FindObjectSet(&part) != nullptr;
    };
    Show(0);
    Move(bolt);
    SetMode(*m_document.m_twin, LIT_MODE_HIDDEN);
    // Moved and undone before the refusal, so the lamp's move isn't among the refused changes but
    // can still be redone.
    Move(lamp);
    m_document.Undo();
    LitLeaveOutChanges(GetCore());
    EXPECT_FALSE(LitFindUntakenChanges(GetCore()));
    EXPECT_FALSE(LitFindUntakenWork(GetCore()));
    // Undo and redo of the hidden twin lead back to exactly what was refused, so nothing is found.
    // The next redo moves the lamp, and that is new.
    m_document.Undo();
    m_document.Redo();
    EXPECT_FALSE(LitFindUntakenChanges(GetCore()));
    m_document.Redo();
    const LitRef<CLitView> redone = LitFindUntakenWork(GetCore());
    ASSERT_TRUE(redone) << "the lamp was back in its place when he said so";
    EXPECT_TRUE(takes(*redone, lamp) && !takes(*redone, bolt));
    m_document.Undo();
    // A second move carries the bolt beyond the place that was refused, which makes it new work
    // until it is undone.
    Move(bolt);
    EXPECT_TRUE(LitFindUntakenWork(GetCore()));
    m_document.Undo();
    EXPECT_FALSE(LitFindUntakenChanges(GetCore()));

    Move(lamp);
    const LitRef<CLitView> asked = LitFindUntakenChanges(GetCore());
    ASSERT_TRUE(asked);
    EXPECT_TRUE(takes(*asked, bolt) && takes(*asked, lamp)) << "he can say no again";
    // Asking again offers the refused changes along with the new one. The work without them has
    // just the lamp, and the twin is still shown in it.
    const LitRef<CLitView> unasked = LitFindUntakenWork(GetCore());
    ASSERT_TRUE(unasked);
    EXPECT_FALSE(takes(*unasked, bolt));
    EXPECT_TRUE(takes(*unasked, lamp));
    EXPECT_TRUE(unasked->StateContains(LIT_MODE_SHOWN, m_document.m_twin.get()));

    LitUpdateViewsUnasked(GetCore(), {{GetCore().GetCurrentView(), unasked}});
    EXPECT_FALSE(LitFindUntakenChanges(GetCore()));
    // Back to where it was when he said so.
    Push<CLitCmdTransform>([&](auto& move) {
        move.SetFromWorldMatrix({&lamp}, sglMatrixf::translation({-5, 0, 0}), {});
    });
    // The view has now taken the lamp at 5, so its old place at 0, where it was at the refusal, is
    // a change against the view.
    EXPECT_TRUE(LitFindUntakenWork(GetCore()));
}
