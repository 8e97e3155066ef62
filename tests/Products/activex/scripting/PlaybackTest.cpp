/*
 * Plays a sample document through script calls and checks positions, reported events, visible
 * parts, markers, views, zoom and mouse modes. Play returns when playback has ended, so whatever
 * ends an endless one must run inside it: the handler for events or a timer. The fixture switches
 * looping off to let playback end by itself, and tests of endless playback switch it on again.
 * Handlers refer to local variables of a test, so they are cleared as soon as Play is back.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "tests/Products/activex/scripting/ScriptedDocument.h"

#include <QTimer>

#include <cmath>

namespace {

class ScriptedPlayback : public ScriptedDocument {
protected:
    void SetUp() override {
        ScriptedDocument::SetUp();
        OpenSample();
        // Looping is a static setting that outlives the document, so TearDown has to switch it on
        // again for other tests.
        CLitKeyframer::SetLooping(false);
        GetCore().GetKeyframer()->SetFPS(1000);
        GetCore().GetKeyframer()->SetInterFramesMax(30);
        m_nEnd = GetCore().GetKeyframer()->GetLastKeyTime();
    }
    void TearDown() override {
        CLitKeyframer::SetLooping(true);
        ScriptedDocument::TearDown();
    }
    int GetPos() { return Get("Pos").toInt(); }
    /// Which parts are to be seen, and where, in hundredths.
    std::vector<long> SeeParts() {
        // Four numbers are stored for each mesh, in the order of the scene. Rounding to hundredths
        // lets two results be compared for equality: 1.234 and 1.2341 both become 123.
        std::vector<long> seen;
        LitActorList parts;
        GetCore().GetSceneManager()->GetAllActors(parts);
        // Changes that are still pending have to reach the world frames before these are read.
        GetCore().GetSceneManager()->GetAssyRoot()->PublishChanges();
        for (CLitActor* const part : parts) {
            if (!part->IsMesh()) continue;
            const sglVec3f place = part->GetWorldFrame().GetOrigin();
            for (const float number : {float(part->GetVisibilityMode()), place.x, place.y, place.z})
                seen.push_back(std::lround(number * 100));
        }
        return seen;
    }

    int m_nEnd = 0;
};

} // namespace

TEST_F(ScriptedPlayback, play_returns_at_the_end) {
    // Starting three before the end keeps the playback short.
    Put("Pos", m_nEnd - 3);
    EXPECT_TRUE(m_api.m_bModified);
    EXPECT_EQ(m_api.Heard("ChangePos"),
              QStringList{QStringLiteral("ChangePos %1").arg(m_nEnd - 3)});
    Call("Play");
    // The position is read without waiting, which works because Play doesn't return before the
    // end.
    EXPECT_EQ(GetPos(), m_nEnd);
    EXPECT_EQ(m_api.Heard("PlayBegin").size(), 1);
    EXPECT_EQ(m_api.Heard("PlayEnd").size(), 1);
}

TEST_F(ScriptedPlayback, events_end_an_endless_playback) {
    CLitKeyframer::SetLooping(true);
    const struct {
        const char* m_command;
        // Stop goes back to where playback began. Pause, and Play called during playback, leave
        // the position where it was reached.
        bool m_bReturns;
    } cases[] = {{"Stop", true}, {"Pause", false}, {"Play", false}};
    for (const auto& [command, returns] : cases) {
        SCOPED_TRACE(command);
        Put("Pos", m_nEnd - 3);
        int heard = 0;
        // Past the end and on from the start.
        m_api.m_handler = [&](const QString& event) {
            const QString time = event.section(u' ', 1);
            // The time is tested before the counter is raised, so late times near the end don't
            // count. The command is given at the second early time, while the outer Play is still
            // running.
            if (event.startsWith("PlayChangePos ") && time.toFloat() < 100 && ++heard == 2)
                Call(command);
        };
        Call("Play");
        m_api.m_handler = {};
        EXPECT_GE(heard, 2);
        EXPECT_EQ(GetPos() == m_nEnd - 3, returns);
        EXPECT_FALSE(GetCore().GetKeyframer()->IsRunning());
    }
}

TEST_F(ScriptedPlayback, a_timer_ends_an_endless_playback) {
    CLitKeyframer::SetLooping(true);
    Put("Pos", 5);
    // The timer can fire because Play handles events while it runs. Stop then returns to 5, where
    // playback began.
    QTimer::singleShot(20, [this] { Call("Stop"); });
    Call("Play");
    EXPECT_EQ(GetPos(), 5);
}

TEST_F(ScriptedPlayback, a_document_that_plays_at_once_is_seen) {
    // The script object lets go of the old document before another is opened, and is then attached
    // to the new one and told to observe it.
    m_api.SetVornic(nullptr);
    ASSERT_TRUE(m_frame.Open(m_user.path("sample.vrk")));
    m_api.SetVornic(m_frame.GetVornic());
    m_api.ObserveCore(true);
    ASSERT_FALSE(GetViewport().WasPainted());
    bool seen = false;
    m_api.m_handler = [&](const QString& event) {
        // Playback is paused at the first event after a painting. Looping is off, so if nothing
        // were painted, Play would still end and "seen" would stay false.
        if (!event.startsWith("PlayChangePos ") || !GetViewport().WasPainted()) return;
        seen = true;
        Call("Pause");
    };
    Call("Play");
    m_api.m_handler = {};
    EXPECT_TRUE(seen);
}

TEST_F(ScriptedPlayback, markers_are_found_by_label_and_by_place) {
    const CLitMarkerMap& markers = GetCore().GetKeyframer()->GetMarkers();
    // With more than two markers the second isn't the last, so the cases below can tell them
    // apart.
    ASSERT_GT(markers.size(), 2u);
    const int first = markers.begin()->first, second = std::next(markers.begin())->first;
    const int last = markers.rbegin()->first;
    const QString label = std::next(markers.begin())->second->GetLabel();
    const struct {
        QString m_name;
        int m_nFrom;
        int m_nTo;
    } cases[] = {{"first", last, first},  {"ref:last", 0, last},   {label, 0, second},
                 {"next", last, first},   {"next", first, second}, {"previous", first, last},
                 {label.toUpper(), 7, 7}, {"Next", 7, 7},          {"", 7, 7}};
    for (const auto& [name, from, to] : cases) {
        SCOPED_TRACE(name.toStdString() + " from " + std::to_string(from));
        Put("Pos", from);
        EXPECT_EQ(Call("GoToMarker", name).toBool(), from != to);
        EXPECT_EQ(GetPos(), to);
    }
    Put("Pos", 0);
    Call("GoToMarker", label);
    Call("Undo");
    EXPECT_EQ(GetPos(), 0);
    Call("Redo");
    EXPECT_EQ(GetPos(), second);

    EXPECT_TRUE(Call("PlayMarkerSequence", "first").toBool());
    // The sequence that starts at the first marker ends at the second.
    EXPECT_EQ(GetPos(), second);
    EXPECT_FALSE(Call("PlayMarkerSequence", "nowhere").toBool());
}

TEST_F(ScriptedPlayback, a_sequence_that_nobody_sees_can_be_stopped) {
    m_frame.hide();
    for (const char* const command : {"Stop", "Pause"}) {
        SCOPED_TRACE(command);
        // Events of the round before would otherwise satisfy the wait for PlayEnd at once.
        m_api.m_events.clear();
        ASSERT_TRUE(Call("PlayMarkerSequence", "first").toBool());
        Call(command);
        ASSERT_TRUE(Call("PlayMarkerSequence", "next").toBool());
        EXPECT_TRUE(waitFor([&] { return !m_api.Heard("PlayEnd").isEmpty(); }));
        EXPECT_EQ(m_api.Heard("PlayEnd").first(), QStringLiteral("PlayEnd %1").arg(GetPos()));
    }
}

TEST_F(ScriptedPlayback, after_an_undo_and_in_place_of_a_view_the_time_is_shown) {
    Call("TranslateInWCS", Call("GetAllActors", 1), 30, 0, 0);
    m_api.m_handler = [this](const QString& event) {
        if (event.startsWith("PlayChangePos ") && GetPos() > m_nEnd / 2) Call("Pause");
    };
    Call("Play");
    m_api.m_handler = {};
    const int frame = GetPos();
    Call("Undo");
    const std::vector<long> undone = SeeParts();
    Put("Pos", 0);
    // The two times must look different, or the equality after returning to the frame would prove
    // nothing.
    EXPECT_NE(SeeParts(), undone);
    Put("Pos", frame);
    EXPECT_EQ(SeeParts(), undone);

    ASSERT_TRUE(Call("GoToView", "Inside").toBool());
    EXPECT_NE(SeeParts(), undone);
    // Setting the time must leave the view and show the animation again, although the same time
    // was set before.
    Put("Pos", frame);
    EXPECT_TRUE(GetCore().IsAnimationMode());
    EXPECT_EQ(SeeParts(), undone);
}

TEST_F(ScriptedPlayback, zooming_changes_the_angle_of_view_and_can_be_undone) {
    const auto getAngle = [this] { return GetViewport().GetNavigator()->GetView().m_dFieldOfView; };
    Call("ZoomFitAll");
    const double fitted = getAngle();
    EXPECT_EQ(Call("ZoomIn").toInt(), 1);
    const double near = getAngle();
    // If the fitted angle were 40, zooming in must bring it below 36. Zooming out must then widen
    // it by more than a tenth, and one undo takes back just that last zoom.
    EXPECT_LT(near, 0.9 * fitted);
    EXPECT_EQ(Call("ZoomOut").toInt(), 1);
    EXPECT_GT(getAngle(), 1.1 * near);
    Call("Undo");
    EXPECT_FLOAT_EQ(getAngle(), near);
}

TEST_F(ScriptedPlayback, mouse_navigation_is_switched_on_and_off) {
    const CLitNavigator& navigator = *GetViewport().GetNavigator();
    const struct {
        int m_nType;
        int m_nMode;
    } cases[] = {{1, LIT_NAVIGATION_ROTATE},
                 {2, LIT_NAVIGATION_PAN},
                 {3, LIT_NAVIGATION_ZOOM},
                 {4, LIT_NAVIGATION_FLY}};
    for (const auto& [type, mode] : cases) {
        SCOPED_TRACE(type);
        EXPECT_TRUE(Call("SetMouseNavigationMode", type).toBool());
        EXPECT_EQ(GetViewport().GetInteractionMode(), LitViewportMode::LIT_NAVIGATE);
        EXPECT_EQ(navigator.GetMode(), mode);
        // The same type given twice switches navigation off and selection on again. Unknown types
        // such as 7 and -1 are refused.
        EXPECT_TRUE(Call("SetMouseNavigationMode", type).toBool());
        EXPECT_EQ(GetViewport().GetInteractionMode(), LitViewportMode::LIT_SELECT);
    }
    EXPECT_FALSE(Call("SetMouseNavigationMode", 7).toBool());
    EXPECT_FALSE(Call("SetMouseNavigationMode", -1).toBool());
}
