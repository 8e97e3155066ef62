/*
 * Drives a keyframer without a document, with a Gauge whose level shows which time reached it and
 * a Listener that records what is told. News about time, tracks, markers and rate is collected as
 * text and emptied by Take, while played pictures and the beginnings and ends of playback are kept
 * apart. Play runs an event loop until playback is over, so the tests act through timers and the
 * listener's callbacks. Start returns at once, and WaitForEnd has to follow where its end matters.
 */
#include "engine/animation/LitKeyframer.h"
#include "Fennix/forms/LitXml.h"
#include "tests/engine/animation/Gauge.h"
#include "tests/support/RealInput.h"

#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStringList>
#include <QTimer>
#include <QWindow>

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

namespace {

/// What the timeline says, in words.
class Listener : public CLitIObsKeyframer {
public:
    void OnTimeChanged(CLitObject*, float time) override { m_news << Text("time", time); }
    void OnPlayTimeChanged(CLitObject*, float time) override {
        // Recorded before the callback runs, which may stop or restart playback from here.
        m_played.push_back(time);
        if (m_onPicture) m_onPicture(time);
    }
    void OnTracksChanged(CLitObject*, const std::vector<CLitTrack*>& tracks) override {
        m_news << Text("tracks", float(tracks.size()));
    }
    void OnMarkerChanged(CLitObject*, const CLitMarker* marker) override {
        m_news << "marker " + (marker ? marker->GetLabel() : "none");
    }
    void OnPlayMarkerChanged(CLitObject*, const CLitMarker* marker) override {
        m_news << "playing " + (marker ? marker->GetLabel() : "none");
    }
    void OnPlayBegin(CLitObject*, float) override {
        ++m_nBegun;
        if (m_onBegin) m_onBegin();
    }
    void OnPlayEnd(CLitObject*, float) override {
        ++m_nEnded;
        if (m_onEnd) m_onEnd();
    }
    void OnFpsChanged(CLitObject*, std::uint32_t rate) override {
        m_news << Text("rate", float(rate));
    }

    // Empties the list as it reads it, so each comparison covers just what was told since the last
    // one.
    QString Take() { return std::exchange(m_news, {}).join(u", "); }

    std::vector<float> m_played;
    std::function<void(float)> m_onPicture;
    std::function<void()> m_onBegin;
    std::function<void()> m_onEnd;
    int m_nBegun = 0;
    int m_nEnded = 0;

private:
    static QString Text(const char* what, float number) {
        return QString::fromLatin1("%1 %2").arg(QLatin1String(what)).arg(double(number));
    }

    QStringList m_news;
};

class LitKeyframerTest : public testing::Test {
protected:
    // The looping switch is shared by all keyframers. The tests need it off, or Play would begin
    // again instead of returning.
    LitKeyframerTest() {
        CLitKeyframer::SetLooping(false);
        m_keyframer->AddObserver(m_listener.get());
    }
    ~LitKeyframerTest() override { CLitKeyframer::SetLooping(true); }

    void AddMarkers(std::initializer_list<std::pair<int, const char*>> markers) {
        for (const auto& [time, label] : markers)
            m_keyframer->AddMarker(LitMake<CLitMarker>(time, QString::fromLatin1(label)));
    }
    /// An animation of that length, and pictures 10 frames apart at most.
    void Animate(int length, std::uint32_t framesPerSecond = 600) {
        // Each key's level equals its time, so the gauge's level can be compared directly with the
        // time.
        m_keyframer->AddTrack(m_gauge->MakeTrack({{0, 0}, {length, float(length)}}));
        m_keyframer->SetFPS(framesPerSecond);
        m_keyframer->SetInterFramesMax(10);
        // Drops the news of the track and the rate, so that the tests begin with an empty list.
        m_listener->Take();
    }
    void SetTime(float time) { m_keyframer->SetTimePos(time, nullptr, true); }

    const LitRef<CLitKeyframer> m_keyframer = LitMake<CLitKeyframer>();
    const LitRef<Listener> m_listener = LitMake<Listener>();
    const LitRef<Gauge> m_gauge = LitMake<Gauge>();
};

} // namespace

TEST_F(LitKeyframerTest, moves_the_time_and_says_so) {
    AddMarkers({{10, "A"}, {30, "B"}});
    Animate(60);
    SetTime(0);
    EXPECT_EQ(m_listener->Take(), "") << "it was 0 already";
    SetTime(12);
    EXPECT_EQ(m_gauge->m_fLevel, 12);
    // A marker holds from its own time until the next one, so at 12 the current marker is the one
    // at 10.
    EXPECT_EQ(m_listener->Take(), "time 12, marker A");
    SetTime(5);
    EXPECT_EQ(m_listener->Take(), "time 5, marker none");
    SetTime(6);
    // No marker news comes, because there was none at 5 either.
    EXPECT_EQ(m_listener->Take(), "time 6");
    // With false the time moves alone and the objects keep their state; the gauge stays at 6.
    m_keyframer->SetTimePos(40, nullptr, false);
    EXPECT_EQ(m_gauge->m_fLevel, 6);
    m_keyframer->GoToEnd();
    EXPECT_EQ(m_gauge->m_fLevel, 60);

    m_gauge->SetAnimated(false);
    SetTime(7);
    EXPECT_EQ(m_gauge->m_fLevel, 60);
}

TEST_F(LitKeyframerTest, finds_markers) {
    EXPECT_FALSE(m_keyframer->FindMarkerByReference("next"));
    // The second marker at 10 replaces the first, so "old" is no longer found below.
    AddMarkers({{10, "old"}, {30, "B"}, {10, "A"}});
    // Next and previous wrap around at the ends. The time is cut to whole frames: 10.5 counts as
    // 10, where A is the current marker, and the one before it is B. The prefix works with the
    // words, in either spelling, but not with a label. The times of 3e9 don't fit into 32 bits and
    // must still be ordered rightly.
    const struct {
        float time;
        const char *reference, *label;
    } cases[] = {{20.7f, "next", "B"},     {20.7f, "ref:next", "B"},
                 {20.7f, "Ref:next", "B"}, {20.7f, "previous", "A"},
                 {20.7f, "NEXT", nullptr}, {5, "previous", "B"},
                 {35, "next", "A"},        {3e9f, "previous", "B"},
                 {3e9f, "next", "A"},      {-3e9f, "previous", "B"},
                 {10.5f, "previous", "B"}, {0, "first", "A"},
                 {0, "last", "B"},         {0, "A", "A"},
                 {0, "ref:A", nullptr},    {0, "old", nullptr}};
    for (const auto& [time, reference, label] : cases) {
        SetTime(time);
        const CLitMarker* const marker = m_keyframer->FindMarkerByReference(reference);
        EXPECT_EQ(marker ? marker->GetLabel() : QString(), QString(label))
            << reference << " at " << time;
    }

    const int before[][2] = {{9, 0}, {10, 10}, {29, 10}, {1000, 30}};
    for (const auto& [time, found] : before) {
        const CLitMarker* const marker = m_keyframer->GetMarkerAtOrBefore(time);
        // Zero stands for no marker, which is clear as none is set there.
        EXPECT_EQ(marker ? marker->GetTime() : 0, found);
    }
    // These times don't wrap around: where no marker lies on that side, the answer is the current
    // whole frame, as 5.5 gives 5 and 40.5 gives 40.
    const int neighbours[][3] = {{5, 5, 10}, {10, 10, 30}, {30, 10, 30}, {40, 30, 40}};
    for (const auto& [time, previous, next] : neighbours) {
        SetTime(float(time) + 0.5f);
        EXPECT_EQ(m_keyframer->GetPreviousMarkerTime(), previous) << time;
        EXPECT_EQ(m_keyframer->GetNextMarkerTime(), next) << time;
    }
}

TEST_F(LitKeyframerTest, animates_objects_while_they_have_tracks) {
    m_gauge->m_fLevel = 3;
    SetTime(10);
    m_keyframer->AddTrack(m_gauge->MakeTrack({{0, 0}, {20, 20}}));
    // A new track is applied at the current time at once, without waiting for the next move.
    EXPECT_EQ(m_gauge->m_fLevel, 10);
    EXPECT_EQ(m_keyframer->GetLastKeyTime(), 20);
    const auto other = LitMake<Gauge>();
    m_keyframer->AddTrack(other->MakeTrack({{5, 1}, {8, 2}}));
    EXPECT_EQ(m_keyframer->GetFirstKeyTime(), 0);

    // A track without keys takes the former one away.
    m_keyframer->AddTrack(m_gauge->MakeTrack({}));
    // The level from before the first track was remembered and comes back when the track goes.
    EXPECT_EQ(m_gauge->m_fLevel, 3);
    EXPECT_FALSE(m_keyframer->IsAnimated(m_gauge.get()));
    EXPECT_EQ(m_keyframer->GetFirstKeyTime(), 5);

    m_listener->Take();
    m_keyframer->ClearAllTracks(false);
    EXPECT_EQ(m_listener->Take(), "tracks 0");
    // Its last key is at 8, so at time 10 it had the level 2, and clearing with false leaves that
    // alone.
    EXPECT_EQ(other->m_fLevel, 2) << "keeps its value";
    EXPECT_FALSE(other->HasTracks());
    EXPECT_EQ(m_keyframer->GetLastKeyTime(), 0);
}

TEST_F(LitKeyframerTest, puts_back_what_was_changed_by_hand) {
    // The neutral level is what a touched object falls back to; this gauge has no track that could
    // set it.
    m_gauge->AddNeutralProperty(Gauge::MakeLevel(0)->GetID());
    m_gauge->m_fLevel = 50;
    m_keyframer->TouchObject(m_gauge.get());
    // Saves the touched objects but leaves them in force, so the next move still puts the gauge
    // back.
    m_keyframer->PushTouchedObjects();
    SetTime(1);
    EXPECT_EQ(m_gauge->m_fLevel, 0);

    m_gauge->m_fLevel = 50;
    SetTime(2);
    EXPECT_EQ(m_gauge->m_fLevel, 50) << "no longer touched";
    // Brings back the saved set, so a move resets the gauge once more although it wasn't touched
    // again.
    m_keyframer->PopTouchedObjects();
    SetTime(3);
    EXPECT_EQ(m_gauge->m_fLevel, 0);
}

TEST_F(LitKeyframerTest, is_written_and_read) {
    m_keyframer->SetFPS(24);
    m_keyframer->SetInterFramesMax(7);
    // They are added out of order, and one label has characters that XML must escape.
    AddMarkers({{30, "second <2>"}, {10, "first"}});
    const platform::XmlDocument document;
    m_keyframer->WriteXml(document.root());

    const platform::XmlElement section = document.documentElement();
    EXPECT_EQ(section.attribute("Type"), "CLitKeyframer");
    const auto read = LitMake<CLitKeyframer>();
    EXPECT_TRUE(read->ReadXml(section));
    EXPECT_EQ(read->GetFPS(), 24u);
    EXPECT_EQ(read->GetInterFramesMax(), 7);
    ASSERT_EQ(read->GetMarkers().size(), 2u);
    EXPECT_EQ(read->FindMarker(30)->GetLabel(), "second <2>");

    section.child("Markers").remove();
    section.child("Play").removeAttribute("FPS");
    EXPECT_FALSE(read->ReadXml(section));
    // Without the attribute the rate becomes 1 and doesn't stay at the 24 read before.
    EXPECT_EQ(read->GetFPS(), 1u);
}

TEST_F(LitKeyframerTest, plays_to_the_end) {
    m_keyframer->Play();
    EXPECT_EQ(m_listener->m_played.size(), 0u) << "there is nothing to play";
    AddMarkers({{10, "A"}, {30, "B"}});
    Animate(60);
    m_keyframer->Play();
    EXPECT_FALSE(m_keyframer->IsRunning());
    EXPECT_EQ(m_keyframer->GetTime(), 60);
    EXPECT_EQ(m_gauge->m_fLevel, 60);
    // While playing, markers are told through their own call and no time news appears.
    EXPECT_EQ(m_listener->Take(), "playing A, playing B");
    // Sixty frames in steps of at most 10 need at least six pictures.
    ASSERT_GT(m_listener->m_played.size(), 5u);
    for (std::size_t i = 1; i < m_listener->m_played.size(); ++i) {
        EXPECT_GT(m_listener->m_played[i], m_listener->m_played[i - 1]);
        // The small surplus leaves room for rounding of the float times.
        EXPECT_LE(m_listener->m_played[i], m_listener->m_played[i - 1] + 10.001f);
    }

    m_keyframer->Play(false, true);
    EXPECT_EQ(m_keyframer->GetTime(), 0);
}

TEST_F(LitKeyframerTest, a_slow_picture_delays_the_animation) {
    Animate(60, 1000);
    m_listener->m_onPicture = [](float) {
        // In 12 ms the clock runs 12 frames ahead at this rate, more than the 10 a picture may
        // advance. The animation therefore falls behind the clock instead of leaping.
        std::this_thread::sleep_for(std::chrono::milliseconds(12));
    };
    m_keyframer->Play();
    EXPECT_GE(m_listener->m_played.size(), 6u);
    EXPECT_EQ(m_keyframer->GetTime(), 60);
}

TEST_F(LitKeyframerTest, stops_at_markers) {
    AddMarkers({{10, "A"}, {20, "B"}});
    // A given range is played even without tracks, unlike the plain Play of the test before.
    m_keyframer->Play(true, false, 0, 10);
    EXPECT_EQ(m_keyframer->GetTime(), 10) << "Nothing moves yet";
    Animate(60);
    // The marker where playback begins doesn't stop it: backwards from 20 it reaches 10, and from
    // 10 it reaches 0. Where no marker is left ahead, it goes to the end of the animation.
    const struct {
        float from;
        bool reverse;
        float to;
    } cases[] = {
        {12, false, 20}, {20.5f, false, 60}, {45, true, 20}, {20, true, 10}, {10, true, 0}};
    for (const auto& [from, reverse, to] : cases) {
        SetTime(from);
        m_keyframer->Play(true, reverse);
        EXPECT_EQ(m_keyframer->GetTime(), to) << "from " << from;
    }
    AddMarkers({{70, "behind the last key"}});
    // A marker behind the last key extends the way: playback reaches 70, even from 60 where the
    // animation itself is over.
    for (const float from : {50.0f, 60.0f}) {
        SetTime(from);
        m_keyframer->Play(true);
        EXPECT_EQ(m_keyframer->GetTime(), 70) << "from " << from;
    }
}

TEST_F(LitKeyframerTest, begins_again_when_looping) {
    CLitKeyframer::SetLooping(true);
    Animate(30);
    for (const bool reverse : {false, true}) {
        SetTime(15);
        float former = 15;
        int turns = 0;
        m_listener->m_onPicture = [&](float time) {
            EXPECT_GE(time, 10);
            // A step against the direction of playback means that it has begun again.
            if (reverse ? time > former : time < former) ++turns;
            former = time;
            if (turns == 2) m_keyframer->StopAndRewind();
        };
        m_keyframer->Play(false, reverse, 10, 30);
        EXPECT_EQ(turns, 2);
        // Rewinding leads back to the time from before Play, not to the beginning of the range at
        // 10.
        EXPECT_EQ(m_keyframer->GetTime(), 15);
    }
}

TEST_F(LitKeyframerTest, keeps_going_from_where_the_time_is_moved_to) {
    Animate(300, 300);
    QTimer::singleShot(50, [&] { m_keyframer->SetTimePos(280, nullptr, true); });
    m_keyframer->Play();
    EXPECT_EQ(m_keyframer->GetTime(), 300);
    // Playing the 300 frames in steps of at most 10 would take 30 pictures or more, so fewer prove
    // the leap to 280.
    EXPECT_LT(m_listener->m_played.size(), 30u);
}

TEST_F(LitKeyframerTest, ends_when_the_user_interrupts) {
    enum { GOES_ON, STOPS, PAUSES };
    // Escape ends playback for good, while an ordinary key pauses it and leaves a stop frame.
    // Space, a modifier on its own and combinations with Alt let it go on.
    const struct {
        int key;
        Qt::KeyboardModifiers modifiers;
        int outcome;
    } cases[] = {{Qt::Key_Escape, Qt::NoModifier, STOPS},
                 {Qt::Key_F4, Qt::AltModifier, GOES_ON},
                 {Qt::Key_A, Qt::NoModifier, PAUSES},
                 {Qt::Key_Shift, Qt::ControlModifier | Qt::AltModifier, GOES_ON},
                 {Qt::Key_Space, Qt::NoModifier, GOES_ON},
                 {Qt::Key_X, Qt::AltModifier, GOES_ON}};
    Animate(60, 600);
    QWindow window;
    for (const auto& [key, modifiers, outcome] : cases) {
        SetTime(0);
        bool pressed = false;
        m_listener->m_onPicture = [&, key = key, modifiers = modifiers](float time) {
            // The time is tested first, so early pictures don't use up the one key press of each
            // case.
            if (time < 20 || std::exchange(pressed, true)) return;
            // The user's keys arrive between two pictures.
            QTimer::singleShot(0, [&window, key, modifiers] {
                QKeyEvent press(QEvent::KeyPress, key, modifiers);
                QCoreApplication::sendEvent(&window, &press);
            });
        };
        m_keyframer->Play();
        const float time = m_keyframer->GetTime();
        EXPECT_EQ(time == 60, outcome == GOES_ON) << key;
        // Wherever playback is interrupted, the time ends on a whole frame.
        EXPECT_EQ(time, std::floor(time));
        EXPECT_EQ(m_keyframer->HasStopFrame(), outcome == PAUSES) << key;
        EXPECT_FALSE(m_keyframer->IsRunning());
    }
}

TEST_F(LitKeyframerTest, everything_can_be_used_while_slow_pictures_are_played) {
    // A looping animation doesn't end by itself, so Play returns here just because of what the
    // user does.
    CLitKeyframer::SetLooping(true);
    Animate(1000, 30);
    QLineEdit edit;
    edit.resize(200, 40);
    ASSERT_TRUE(showActive(edit));
    m_keyframer->SetClickTest([&](const QPoint& position, bool pressed) {
        return pressed && edit.frameGeometry().contains(position);
    });
    // One picture takes a tenth of a second, and sends what the user does next.
    std::vector<QStringList> actions{{"key s"}, {"at 20,20", "click 3"}, {"at 20,20", "click 1"}};
    m_listener->m_onPicture = [&](float) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        if (actions.empty()) return;
        // Sent after the pause of 100 ms, so the input is waiting when the picture is done.
        sendInput(edit, actions.front());
        actions.erase(actions.begin());
    };
    // A context menu opened by button 3 would take the input that follows.
    edit.setContextMenuPolicy(Qt::PreventContextMenu);
    m_keyframer->Play();
    EXPECT_EQ(edit.text(), "s");
    EXPECT_TRUE(actions.empty());
    EXPECT_TRUE(m_keyframer->HasStopFrame());
    // Three pictures send the input; a few more may pass before the pause takes effect, but it
    // must not wait for many.
    EXPECT_LT(m_listener->m_played.size(), 8u);

    actions = {{"key Escape"}};
    m_keyframer->Play();
    // Escape leaves no stop frame, so the earlier pause is forgotten too.
    EXPECT_FALSE(m_keyframer->HasStopFrame());
    EXPECT_LT(m_listener->m_played.size(), 12u);
}

TEST_F(LitKeyframerTest, an_object_can_pause_at_its_key) {
    struct Pausing : Gauge {
        void ApplyTimeChange(float from, float to) override {
            Gauge::ApplyTimeChange(from, to);
            // A picture may already be past 15 when the pause is asked for. Once resumed from 15,
            // this condition no longer holds, so it doesn't pause again.
            if (from >= 0 && from < 15 && to >= 15) m_pTimeline->PauseAt(15);
            // Backwards the pause is ordered early, at 50, for a frame that still lies ahead.
            if (from > 50 && to <= 50) m_pTimeline->PauseAt(15);
        }
        CLitKeyframer* m_pTimeline;
    };
    Animate(60);
    const auto pausing = LitMake<Pausing>();
    pausing->m_pTimeline = m_keyframer.get();
    m_keyframer->AddTrack(pausing->MakeTrack({{0, 0}, {60, 60}}));
    m_keyframer->Play();
    EXPECT_EQ(m_keyframer->GetTime(), 15);
    EXPECT_EQ(m_keyframer->GetStopFrame(), 15);
    // Both objects have to be brought to 15, also one that had no part in the pause.
    EXPECT_EQ(m_gauge->m_fLevel, 15);
    EXPECT_EQ(pausing->m_fLevel, 15);
    m_keyframer->Play();
    EXPECT_EQ(m_keyframer->GetTime(), 60);

    // Backwards it gets there without a leap.
    m_listener->m_played.clear();
    m_keyframer->Play(false, true);
    EXPECT_EQ(m_keyframer->GetTime(), 15);
    EXPECT_EQ(m_keyframer->GetStopFrame(), 15);
    // Pictures between 15 and 45 show that playback ran on to the frame and didn't jump there when
    // asked.
    EXPECT_TRUE(std::ranges::any_of(m_listener->m_played,
                                    [](float time) { return time > 15 && time < 45; }));
    m_keyframer->Play(false, true);
    EXPECT_EQ(m_keyframer->GetTime(), 0);
}

TEST_F(LitKeyframerTest, playback_can_be_started_again_while_it_stops) {
    Animate(60);
    // After 50 ms about 30 of the 60 frames have passed, so playback is stopped in the middle,
    // from inside its own event loop.
    QTimer::singleShot(50, [&] {
        m_keyframer->StopAndRewind();
        EXPECT_EQ(m_keyframer->GetTime(), 0);
        m_keyframer->Play(false, false, -1, 20);
        EXPECT_EQ(m_keyframer->GetTime(), 20);
    });
    m_keyframer->Play();
    // The outer Play returns after the inner one and must not carry the time on to its own end at
    // 60.
    EXPECT_EQ(m_keyframer->GetTime(), 20);
    EXPECT_FALSE(m_keyframer->IsRunning());
}

TEST_F(LitKeyframerTest, what_was_asked_for_last_plays_on_a_page_that_repeats_a_show) {
    Animate(60);
    const auto play = [&](float from, int to) {
        // The old playback is stopped before the time is set, so that it can't move the time again
        // before the new one starts.
        m_keyframer->Stop();
        SetTime(from);
        m_keyframer->Start(false, false, -1, to);
    };
    int rounds = 0;
    m_listener->m_onEnd = [&] {
        // The second end finishes the test; another start here would repeat the show without end.
        if (++rounds == 2) return;
        EXPECT_EQ(m_keyframer->GetTime(), 50);
        play(20, 30);
        play(0, 10);
    };
    play(0, 10);
    play(40, 50);
    while (m_listener->m_nEnded < m_listener->m_nBegun)
        m_keyframer->WaitForEnd();
    EXPECT_EQ(m_keyframer->GetTime(), 10);
    // Six calls would be too many to tell: a start replaced before its end was told adds no
    // beginning or end of its own, so just the ways to 50 and to 10 count.
    EXPECT_EQ(m_listener->m_nBegun, 2);
    EXPECT_EQ(m_listener->m_nEnded, 2);
}

TEST_F(LitKeyframerTest, playback_can_be_started_while_its_beginning_is_told) {
    Animate(60);
    // If this inner start told a beginning too, the callback would call itself without end. Its
    // range replaces that of the outer Play.
    m_listener->m_onBegin = [&] { m_keyframer->Start(false, false, -1, 20); };
    m_keyframer->Play();
    EXPECT_EQ(m_keyframer->GetTime(), 20);
    EXPECT_EQ(m_listener->m_nBegun, 1);
    EXPECT_EQ(m_listener->m_nEnded, 1);
}

TEST_F(LitKeyframerTest, nobody_hears_of_its_end_behind_a_dialog) {
    Animate(60);
    QTimer::singleShot(0, [&] {
        m_keyframer->Stop();
        QDialog dialog;
        QTimer::singleShot(50, &dialog, [&] {
            // Playback has stopped already, but its end is held back while the dialog is open and
            // told once it has closed.
            EXPECT_EQ(m_listener->m_nEnded, 0);
            dialog.reject();
        });
        dialog.exec();
    });
    m_keyframer->Play();
    EXPECT_EQ(m_listener->m_nEnded, 1);
}

TEST_F(LitKeyframerTest, a_show_that_repeats_itself_when_a_picture_comes_goes_no_deeper) {
    Animate(60);
    int rounds = 0, depth = 0, deepest = 0;
    m_listener->m_onPicture = [&](float time) {
        // Early pictures are skipped without being counted, and after five rounds the show is left
        // to run out.
        if (time < 5 || ++rounds > 5) return;
        deepest = std::max(deepest, ++depth);
        m_keyframer->Stop();
        SetTime(0);
        m_keyframer->Start(false, false, -1, 10);
        // Waiting inside a picture must not play further pictures that come back here, or each
        // round would lie on top of the former one on the stack.
        m_keyframer->WaitForEnd();
        --depth;
    };
    m_keyframer->Play();
    // The last start may outlive Play, so the rest is waited for before the counts are read.
    while (m_keyframer->HasPlayback())
        m_keyframer->WaitForEnd();
    EXPECT_GT(rounds, 5);
    EXPECT_EQ(deepest, 1);
}

TEST_F(LitKeyframerTest, ends_while_another_document_plays_that_was_started_later) {
    Animate(60);
    const auto other = LitMake<CLitKeyframer>();
    const auto gauge = LitMake<Gauge>();
    other->AddTrack(gauge->MakeTrack({{0, 0}, {200, 1}}));
    bool endsFirst = false;
    m_listener->m_onEnd = [&] {
        // The other playback was started inside this one's event loop and still runs, so this end
        // must be told without waiting for it.
        endsFirst = other->IsRunning();
        // Lets the inner Play return; the outer one can't return before it, as it lies below it on
        // the stack.
        other->Stop();
    };
    QTimer::singleShot(0, [&other] { other->Play(); });
    m_keyframer->Play();
    EXPECT_TRUE(endsFirst);
}
