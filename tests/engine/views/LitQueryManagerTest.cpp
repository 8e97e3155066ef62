/*
 * Sends mouse and key events through a viewport and checks which offers the active tool of the
 * query manager gets, in which order, and when the tool ends. NotedTool writes down the clicks it
 * is offered and takes the kind it was told to take, while NotedNews adds one letter for each
 * message of the manager. A test begins a tool with Start, sends clicks or keys, and then compares
 * these two strings. The playback test has the keyframer pause for a tool and resume after it.
 */
#include "engine/views/LitQueryManager.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/interaction/LitQueryInsertLinkedText.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/interaction/PointerPreferences.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QCursor>
#include <QScopeGuard>
#include <QTimer>

namespace {

/// Notes what it is offered, and takes what it is told to take.
struct NotedTool : CLitQuery {
    bool OnClick(const LitPick&) override { return Note("pixel"); }
    // The offer is noted before the world point is looked at, so it stands in m_offered even when
    // the pick has no such point and the click is refused.
    bool OnClickWorldPoint(const LitPick& pick) override {
        return Note("point") && pick.m_worldPoint;
    }
    bool OnClickSurface(const LitPick& pick) override {
        m_pick = pick.m_point;
        m_normal = pick.m_hit.m_vNormal;
        m_actor = pick.m_pActor;
        return Note("surface");
    }
    bool OnClickAxis(const LitPick&) override { return Note("axis"); }
    bool OnClickSelection(CLitSelection&, CLitDC&) override { return Note("object"); }
    void OnClickOther(const LitPick&) override { Note("other"); }
    Preview OnHoverSurface(const LitPick& pick) override {
        ++m_nHovers;
        return pick.m_pActor;
    }
    void Reset() override { Note("reset"); }

    // Answers true for the one kind in m_taken, and a false answer makes the manager try the next
    // kind. With m_taken "point", a click on a part first gives "pixel" and false, then "pixel
    // point" and true.
    bool Note(const std::string& what) {
        m_offered += m_offered.empty() ? what : " " + what;
        if (what != m_taken) return false;
        // Marks the step as finished. The repeat count of the tool goes by such steps.
        m_bStepDone = true;
        return true;
    }

    std::string m_taken;
    std::string m_offered;
    sglVec3f m_pick, m_normal;
    LitRef<CLitActor> m_actor;
    int m_nHovers = 0;
};

struct NotedNews : CLitIObsQueries {
    void OnQueryStarted(CLitObject*, CLitQuery*) override { m_news += 's'; }
    void OnQueryDone(CLitObject*, CLitQuery*) override { m_news += 'd'; }
    void OnNoActiveQuery(CLitObject*) override { m_news += 'n'; }
    std::string m_news;
};

class LitQueryManagerTest : public ViewportFixture {
protected:
    void SetUp() override {
        ViewportFixture::SetUp();
        m_part = MakePart(MakeGeode({MakeLitTriangle(1)}));
        GetRoot().PublishChanges();
        const auto deeper = MakePart(MakeGeode({MakeLitTriangle(-2)}));
        // The second part is what a click finds once m_part is hidden; the ghost test counts on
        // it.
        GetManager().AddActorsToVisibilitySets({m_part.get(), deeper.get()});
        Show();
        m_viewport->RedrawNow();
        GetQueries().AddObserver(&*m_news);
    }
    void TearDown() override {
        // The observer is taken off while m_core, through which the manager is reached, is still
        // there.
        GetQueries().RemoveObserver(&*m_news);
        ViewportFixture::TearDown();
    }

    CLitQueryManager& GetQueries() { return *m_core->GetQueryManager(); }
    // A count of 1 ends the tool with its first step, and -1 keeps it until something else ends
    // it. The reference that is returned keeps the tool readable after the manager has let go of
    // it.
    LitRef<NotedTool> Start(const std::string& taken, std::int32_t count = 1) {
        const auto tool = LitMake<NotedTool>();
        tool->m_taken = taken;
        tool->SetRepeatCount(count);
        GetQueries().PushQuery(tool);
        m_viewport->SetInteractionMode(LitViewportMode::LIT_QUERY);
        return tool;
    }
    void Click(int x, int y) {
        m_viewport->OnLButtonDown({{x, y}, Qt::LeftButton, Qt::NoModifier});
        m_viewport->OnLButtonUp({{x, y}, Qt::NoButton, Qt::NoModifier});
    }

    LitRef<PlainPart> m_part;
    LitValue<NotedNews> m_news;

private:
    const PointerPreferences m_preferences;
};

} // namespace

TEST_F(LitQueryManagerTest, ToolsAreOfferedMoreAndMore) {
    // The tool takes only the last word of each row, so the words before it are the offers it
    // refused. At (20, 40) there is no part, and so the point, surface, axis and object offers are
    // left out.
    const struct {
        const char* taken;
        QPoint pixel;
        const char* offered;
    } cases[] = {{"pixel", {110, 40}, "pixel"},
                 {"point", {110, 40}, "pixel point"},
                 {"surface", {110, 40}, "pixel point surface"},
                 {"other", {110, 40}, "pixel point surface axis object other"},
                 {"other", {20, 40}, "pixel other"}};
    for (const auto& c : cases) {
        const auto tool = Start(c.taken);
        Click(c.pixel.x(), c.pixel.y());
        EXPECT_EQ(tool->m_offered, c.offered) << c.taken;
        EXPECT_FALSE(GetQueries().HasActiveQuery()) << c.taken;
    }
}

TEST_F(LitQueryManagerTest, SurfacesAreHitWhereTheMouseIs) {
    const auto tool = Start("surface", -1);
    Click(110, 40);
    EXPECT_EQ(tool->m_actor, m_part);
    EXPECT_NEAR(tool->m_pick.x, 0.2, 0.03);
    EXPECT_NEAR(tool->m_pick.y, 0.2, 0.03);
    EXPECT_NEAR(tool->m_normal.z, 1, 1e-4);
    // The preview is shown, and the next picture doesn't have it.
    m_viewport->OnMouseMove({{112, 40}, Qt::NoButton, Qt::NoModifier});
    EXPECT_EQ(tool->m_nHovers, 1);
    EXPECT_TRUE(GetQueries().HasActiveQuery());
}

TEST_F(LitQueryManagerTest, AGhostIsMeantOnlyWhereNoPartStandsInIt) {
    const auto ghost = MakePart(MakeGeode({MakeLitTriangle(1), MakeLitTriangle(1.2f)}));
    GetRoot().PublishChanges();
    GetManager().AddActorsToVisibilitySets({ghost.get()});
    GetManager().SetActorVisibilityMode(ghost.get(), LIT_MODE_GHOSTED);
    m_viewport->RedrawNow();
    const auto tool = Start("surface", -1);
    Click(110, 40);
    EXPECT_EQ(tool->m_actor, m_part);
    // The first click met m_part. Round one hides it and the click falls on the deeper part; round
    // two hides that, and only then is the ghost taken, although it was there all the time.
    for (int i = 0; i < 2; ++i) {
        EXPECT_NE(tool->m_actor, ghost);
        GetManager().SetActorVisibilityMode(tool->m_actor.get(), LIT_MODE_HIDDEN);
        m_viewport->RedrawNow();
        Click(110, 40);
    }
    EXPECT_EQ(tool->m_actor, ghost);
}

TEST_F(LitQueryManagerTest, ToolsEndAsOftenAsTheyAreDone) {
    // The start gives "s" and the first step "d". The second step gives "d" again, and as it was
    // the last one, the end of the tool adds "dn": "sdddn". The endless tool adds "s", and the one
    // that replaces it "dn" for the old and "s" for itself.
    Start("pixel", 2);
    Click(110, 40);
    EXPECT_EQ(m_news->m_news, "sd");
    Click(110, 40);
    EXPECT_EQ(m_news->m_news, "sdddn");
    const auto tool = Start("pixel", -1);
    Start("nothing");
    EXPECT_EQ(m_news->m_news, "sdddnsdns");
    const auto last = GetQueries().GetActiveQuery();
    // Escape makes the manager drop the tool, and this reference keeps it alive for the look at
    // its notes.
    const LitRef<CLitQuery> held(last);
    m_viewport->OnKeyUp(Qt::Key_Escape);
    EXPECT_FALSE(GetQueries().HasActiveQuery());
    EXPECT_EQ(static_cast<NotedTool*>(last)->m_offered, "reset");
}

TEST_F(LitQueryManagerTest, ToolsGoOnWhenNavigationIsLeft) {
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // Navigation is left by choosing the same mode a second time, or by turning on the digger.
    // Either way the tool from before must be active again.
    const std::function<void()> ways[] = {
        [&] { commands.SetNavigationMode(LIT_NAVIGATION_ROTATE); },
        [&] { commands.ToggleDigger(); }};
    const auto tool = Start("pixel", -1);
    for (const auto& leave : ways) {
        commands.SetNavigationMode(LIT_NAVIGATION_ROTATE);
        leave();
        EXPECT_EQ(m_viewport->GetInteractionMode(), LitViewportMode::LIT_QUERY) << &leave - ways;
        EXPECT_EQ(GetQueries().GetActiveQuery(), tool.get()) << &leave - ways;
    }
}

TEST_F(LitQueryManagerTest, TabLooksBehindPartsAndShiftTabBringsThemBack) {
    Start("pixel", -1);
    // A key event has no position, so the real cursor has to be over the part that Tab is to look
    // behind.
    QCursor::setPos(m_window.mapToGlobal(QPoint(110, 40)));
    CLitKSelectionManager& selections = *m_core->GetSelectionManager();
    m_viewport->OnKeyDown(Qt::Key_Tab);
    EXPECT_TRUE(selections.IsGhosted(m_part.get()));
    m_viewport->OnKeyDown(Qt::Key_Shift);
    // Qt reports Tab with Shift held as a key of its own, Backtab.
    m_viewport->OnKeyDown(Qt::Key_Backtab);
    EXPECT_FALSE(selections.HasGhosts());
}

TEST_F(LitQueryManagerTest, ObjectsForALinkedTextAreSelectedAlsoAfterTheViewWasMoved) {
    GetQueries().PushQuery(LitMake<CLitQueryInsertLinkedText>());
    CLitKSelectionManager& selections = *m_core->GetSelectionManager();
    const LitMouse start{{110, 40}, Qt::RightButton, {}};
    // -1 clicks without touching the view, 0 presses and releases the right button on the spot,
    // and 4 drags it by four pixels in between.
    for (const int way : {-1, 0, 4}) {
        if (way >= 0) {
            m_viewport->OnRButtonDown(start);
            if (way > 0) m_viewport->OnMouseMove({{110 + way, 40}, Qt::RightButton, {}});
            m_viewport->OnRButtonUp({{110 + way, 40}, Qt::NoButton, {}});
        }
        // Emptied each time, or the part selected in the round before would satisfy the check.
        selections.Select(nullptr);
        Click(110, 40);
        EXPECT_TRUE(selections.GetSelection()->Contains(m_part.get())) << way;
    }
    // What a click would take is marked.
    m_viewport->OnMouseMove({{20, 40}, Qt::NoButton, {}});
    EXPECT_FALSE(selections.GetHighlightedActor());
    m_viewport->OnMouseMove({{110, 40}, Qt::NoButton, {}});
    EXPECT_EQ(selections.GetHighlightedActor(), m_part.get());
    EXPECT_TRUE(GetQueries().HasActiveQuery());
}

TEST_F(LitQueryManagerTest, PlaybackPausesUntilTheToolIsDone) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    CLitKeyframer::SetLooping(false);
    // Looping is a static setting, so it is put back however the test ends, or later tests would
    // play without it.
    const auto restore = qScopeGuard([] { CLitKeyframer::SetLooping(true); });
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    const auto keys = LitMake<CLitKeyMap>();
    for (const std::uint8_t time : {0, 60}) {
        const auto alpha = LitMake<CLitPropUChar>(id);
        alpha->SetValue(std::uint8_t(255 - time));
        keys->AddKeyValue(time, alpha);
    }
    const auto track = LitMake<CLitTrack>(m_part->FindModifier(id, true));
    track->SetKeyMap(keys);
    keyframer.AddTrack(track);
    keyframer.SetFPS(200);

    LitRef<NotedTool> tool;
    // The timer fires from the event loop that Play keeps turning, so the tool starts in the
    // middle of playback. Play then returns, with nothing armed as long as the tool is active.
    QTimer::singleShot(0, [&] {
        tool = Start("pixel", -1);
        EXPECT_FALSE(keyframer.IsRunning());
    });
    keyframer.Play();
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
    // Whoever plays all the same can still click.
    QTimer::singleShot(0, [&] { Click(110, 40); });
    keyframer.Play();
    EXPECT_EQ(tool->m_offered, "pixel");
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
    GetQueries().EndActiveQuery();
    EXPECT_TRUE(keyframer.IsAutoPlayArmed());
    // A key that begins a tool has paused it before.
    Start("pixel", -1);
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
    // After Stop there is no playback left to resume, so the end of the tool must not arm it.
    keyframer.Stop();
    GetQueries().EndActiveQuery();
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
}
