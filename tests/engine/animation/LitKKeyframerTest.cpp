/*
 * Runs the keyframer of a whole document, where changes to parts pass through commands and can
 * become keys. The fixture's Animate and MoveWithTime add tracks directly, outside the undo
 * history, while ChangeAlpha pushes a command as an edit would. Alphas writes a part's keys as
 * text, so that one comparison covers times and values. Playback runs in real time inside Play,
 * which returns when it has ended; timers and observers step in meanwhile.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "Fennix/property/LitPropIDServer.h"
#include "tests/engine/animation/Gauge.h"
#include "tests/engine/scene/ActorFixture.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QTimer>

#include <string>

namespace {

std::int32_t AlphaId() { return CLitPropIDServer::Instance().GetID(u"Actor.Alpha"); }

LitRef<CLitProperty> MakeAlpha(std::uint8_t alpha) {
    const auto property = LitMake<CLitPropUChar>(AlphaId());
    property->SetValue(alpha);
    return property;
}

// Counts how often the keyframer applies a time to the part, which shows whether a resting part
// costs anything during playback.
struct Part : CLitKAssyGroup {
    using CLitKAssyGroup::CLitKAssyGroup;
    void ApplyTimeChange(float from, float to) override {
        ++m_nApplied;
        CLitKAssyGroup::ApplyTimeChange(from, to);
    }
    int m_nApplied = 0;
};

class LitKKeyframerTest : public testing::Test {
protected:
    // Looping is shared by all keyframers, so it is switched off for each test and back on
    // afterwards. With it on, a plain Play would begin again at the end and not return.
    LitKKeyframerTest() { CLitKeyframer::SetLooping(false); }
    ~LitKKeyframerTest() override { CLitKeyframer::SetLooping(true); }

    LitRef<Part> AddPart(CLitAssyGroup* parent = nullptr) {
        const auto part = LitMake<Part>(m_core.get());
        (parent ? parent : m_core->GetSceneManager()->GetAssyRoot())->AddChild(part.get());
        return part;
    }
    void Animate(CLitModifiable& part, std::initializer_list<std::pair<int, int>> alphas) {
        const auto keys = LitMake<CLitKeyMap>();
        for (const auto& [time, alpha] : alphas)
            keys->AddKeyValue(time, MakeAlpha(std::uint8_t(alpha)));
        const auto track = LitMake<CLitTrack>(part.FindModifier(AlphaId(), true));
        track->SetKeyMap(keys);
        m_keyframer->AddTrack(track);
    }
    /// A millimetre a frame, for 20 frames.
    void MoveWithTime(CLitKAssyGroup& part) {
        const auto keys = LitMake<CLitKeyMap>();
        for (const int time : {0, 20}) {
            const auto place = LitMake<CLitPropLocation>(u"Actor.Location");
            CLitLocation location;
            location.Translate({float(time), 0, 0});
            place->SetValue(location);
            keys->AddKeyValue(time, place);
        }
        const auto track = LitMake<CLitTrack>(part.MakeLocationModifier());
        track->SetKeyMap(keys);
        m_keyframer->AddTrack(track);
    }
    /// "0:255 10:100"
    static std::string Alphas(const CLitModifiable& part) {
        std::string text;
        // A part without a track gives an empty text, which the tests read as not animated.
        const CLitTrack* const track = part.GetTrack(AlphaId());
        if (!track) return text;
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys()) {
            const auto* const value =
                dynamic_cast<CLitPropNumerical<std::uint8_t>*>(key->GetValue());
            text += (text.empty() ? "" : " ") + std::to_string(time) + ":" +
                    std::to_string(value->GetValue());
        }
        return text;
    }
    // The part itself isn't touched here. Pushing the command applies the value and, with
    // automatic keys on, sets a key at the current time.
    void ChangeAlpha(CLitModifiable& part, std::uint8_t alpha) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(&part, MakeAlpha(alpha));
        m_commands->PushCommand(command);
    }

    // Must stay ahead of the two pointers below, which are read from it while the members are
    // initialized.
    const LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    CLitKKeyframer* const m_keyframer = m_core->GetKeyframer();
    CLitCommandManager* const m_commands = m_core->GetCommandManager();
};

} // namespace

TEST_F(LitKKeyframerTest, changes_become_keys_that_are_undone_with_them) {
    const auto part = AddPart();
    m_keyframer->SetTimePos(20, nullptr, true);
    ChangeAlpha(*part, 100);
    // There is just the key at 20; no second one is set at 0 to keep the former value.
    EXPECT_EQ(Alphas(*part), "20:100");
    m_keyframer->SetTimePos(30, nullptr, true);
    ChangeAlpha(*part, 50);
    EXPECT_EQ(Alphas(*part), "20:100 30:50");
    m_keyframer->SetTimePos(25, nullptr, true);
    // Frame 25 is halfway between the keys, so 100 and 50 give 75.
    EXPECT_EQ(part->GetAlpha(), 75);

    EXPECT_TRUE(m_commands->Undo());
    EXPECT_EQ(Alphas(*part), "20:100");
    EXPECT_TRUE(m_commands->Undo());
    EXPECT_EQ(Alphas(*part), "");
    // Undoing the first key takes the whole track with it, and the part returns to 255 although
    // the time is still 25.
    EXPECT_FALSE(m_keyframer->IsAnimated(part.get()));
    EXPECT_EQ(part->GetAlpha(), 255);
    EXPECT_TRUE(m_commands->Redo());
    EXPECT_TRUE(m_commands->Redo());
    EXPECT_EQ(Alphas(*part), "20:100 30:50");
}

TEST_F(LitKKeyframerTest, playback_leaves_what_has_faded_out_where_its_keys_lead) {
    const auto part = AddPart();
    // The part is fully transparent from frame 5 on, but its place has to follow the keys up to
    // 20.
    Animate(*part, {{0, 255}, {5, 0}});
    MoveWithTime(*part);
    m_keyframer->Play();
    EXPECT_EQ(m_keyframer->GetTime(), 20);
    EXPECT_EQ(part->GetLocalFrame().GetOrigin(), (sglVec3f{20, 0, 0}));
}

TEST_F(LitKKeyframerTest, what_is_hidden_or_has_faded_out_moves_also_while_it_plays) {
    const auto hidden = LitMake<PlainPart>(m_core.get()), faded = LitMake<PlainPart>(m_core.get());
    for (const auto& part : {hidden, faded}) {
        m_core->GetSceneManager()->GetAssyRoot()->AddChild(part.get());
        MoveWithTime(*part);
    }
    hidden->SetVisibilityMode(LIT_INVISIBLE);
    Animate(*faded, {{0, 255}, {5, 0}});
    // Start returns at once, unlike Play, so the time can be set by hand while playback counts as
    // running.
    m_keyframer->Start();
    // Both times lie behind frame 5, where the second part has faded out.
    for (const int time : {8, 16}) {
        m_keyframer->SetTimePos(float(time), nullptr, true);
        for (const auto& part : {hidden, faded})
            EXPECT_EQ(part->GetLocalFrame().GetOrigin(), (sglVec3f{float(time), 0, 0}));
    }
    m_keyframer->Stop();
}

TEST_F(LitKKeyframerTest, starts_with_the_rate_of_new_documents) {
    EXPECT_EQ(m_keyframer->GetFPS(), 30u);
    CLitVornicPreferences::GetInstance().SetFps(25);
    EXPECT_EQ(LitMake<CLitVornic>()->GetKeyframer()->GetFPS(), 25u);
    // The preferences are one shared object; a rate left at 25 would reach the tests that follow.
    CLitVornicPreferences::GetInstance().SetFps(30);
}

TEST_F(LitKKeyframerTest, changes_without_keys_last_until_the_time_moves) {
    const auto part = AddPart(), fixed = AddPart();
    // Keeps this part from getting keys even while automatic keys are on.
    fixed->SetTracksInSync(false);
    ChangeAlpha(*fixed, 100);
    EXPECT_EQ(Alphas(*fixed), "") << "not to be keyed";

    m_keyframer->SetAutoKey(false);
    ChangeAlpha(*part, 100);
    EXPECT_EQ(Alphas(*part), "");
    EXPECT_EQ(part->GetAlpha(), 100);
    m_keyframer->SetTimePos(1, nullptr, true);
    // Without a key the change has nothing to hold it, so the next move of the time brings back
    // 255.
    EXPECT_EQ(part->GetAlpha(), 255);
}

TEST_F(LitKKeyframerTest, lets_go_of_parts_that_leave_the_scene) {
    const auto group = AddPart(), below = AddPart(group.get()), other = AddPart();
    for (const auto& part : {group, below, other})
        Animate(*part, {{0, 100}, {10, 200}});
    // Just the group is named as removed; the part below it has to be let go with it.
    m_keyframer->OnActorsRemoved(nullptr, {}, {group.get()});
    EXPECT_FALSE(m_keyframer->IsAnimated(group.get()));
    EXPECT_FALSE(m_keyframer->IsAnimated(below.get()));
    EXPECT_TRUE(m_keyframer->IsAnimated(other.get()));
    // Losing the track leaves the value of time 0 in place rather than going back to 255.
    EXPECT_EQ(below->GetAlpha(), 100);
}

TEST_F(LitKKeyframerTest, clearing_the_animation_is_undone_with_its_values) {
    const auto part = AddPart();
    Animate(*part, {{0, 100}, {10, 200}});
    // True takes the parts back to their values without animation and makes the step undoable.
    m_keyframer->ClearAllTracks(true);
    EXPECT_EQ(part->GetAlpha(), 255);
    EXPECT_TRUE(m_commands->Undo());
    EXPECT_EQ(part->GetAlpha(), 100);
}

TEST_F(LitKKeyframerTest, playback_costs_nothing_for_parts_that_rest) {
    const auto moving = AddPart(), early = AddPart(), late = AddPart();
    Animate(*moving, {{0, 0}, {60, 255}});
    // Between frames 10 and 40 this part rests behind its change, and the next one rests ahead of
    // its own.
    Animate(*early, {{0, 255}, {5, 100}, {60, 100}});
    Animate(*late, {{0, 100}, {50, 100}, {60, 200}});
    m_keyframer->SetFPS(200);
    m_keyframer->SetTimePos(10, nullptr, true);
    for (const auto& part : {moving, early, late})
        part->m_nApplied = 0;
    // The -1 begins at the current time, 10, and 40 is the last frame.
    m_keyframer->Play(false, false, -1, 40);
    EXPECT_GT(moving->m_nApplied, 5);
    // Once, when it begins.
    EXPECT_EQ(early->m_nApplied, 1);
    EXPECT_EQ(late->m_nApplied, 1);
    // Goes on from 40 to 60, where the late part does change: skipping it earlier must not make it
    // miss this.
    m_keyframer->Play();
    EXPECT_EQ(late->GetAlpha(), 200);
}

TEST_F(LitKKeyframerTest, time_stands_still_behind_a_dialog) {
    Animate(*AddPart(), {{0, 0}, {60, 255}});
    m_keyframer->SetFPS(200);
    // Fires in the event loop that Play runs, so the dialog opens in the middle of playback.
    QTimer::singleShot(0, [this] {
        const float time = m_keyframer->GetTime();
        QDialog dialog;
        // At 200 frames a second, 100 ms would carry the time 20 frames further if it didn't stand
        // still. The dialog as context drops the timer if the dialog goes first.
        QTimer::singleShot(100, &dialog, [&] {
            EXPECT_EQ(m_keyframer->GetTime(), time);
            QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
            // Escape has to close the dialog alone; the playback behind it still reaches 60.
            QCoreApplication::sendEvent(&dialog, &escape);
        });
        dialog.exec();
    });
    m_keyframer->Play();
    EXPECT_EQ(m_keyframer->GetTime(), 60);
}

TEST_F(LitKKeyframerTest, playback_goes_on_after_a_pause_as_it_was) {
    struct Pausing : CLitIObsKeyframer {
        void OnPlayTimeChanged(CLitObject*, float time) override {
            // Stop(true) pauses and leaves a stop frame to go on from. The range is 25 frames
            // wide, 125 ms at this rate, so that a picture falls into it.
            if (time > 10 && time < 35) m_pKeyframer->Stop(true);
        }
        CLitKKeyframer* m_pKeyframer;
    };
    Animate(*AddPart(), {{0, 0}, {60, 255}});
    m_keyframer->AddMarker(LitMake<CLitMarker>(40, QStringLiteral("M")));
    m_keyframer->SetFPS(200);
    const struct {
        bool stopsAtMarker;
        bool reverse;
        int from;
        int to;
        int end = -1;
    } cases[] = {{false, true, 60, 0},
                 {true, false, 0, 40},
                 {true, false, 0, 50, 50},
                 {false, false, 0, 60}};
    // Going on must keep the direction, the stop at markers and the given end. With 50 as its end,
    // playback passes the marker at 40 even when it stops at markers.
    for (const auto& [stopsAtMarker, reverse, from, to, end] : cases) {
        LitValue<Pausing> pausing;
        pausing->m_pKeyframer = m_keyframer;
        m_keyframer->AddObserver(&*pausing);
        m_keyframer->SetTimePos(float(from), nullptr, true);
        m_keyframer->Play(stopsAtMarker, reverse, -1, end);
        // Has to happen before going on, or the observer would pause it again inside the same
        // range.
        m_keyframer->RemoveObserver(&*pausing);
        EXPECT_TRUE(m_keyframer->HasStopFrame());
        m_keyframer->OnTimer(CLitKKeyframer::s_nAutoPlayTimer);
        // The timer just sets playback going again, so the test waits for the end itself.
        m_keyframer->WaitForEnd();
        EXPECT_EQ(m_keyframer->GetTime(), to);
    }
}

TEST_F(LitKKeyframerTest, objects_appear_little_by_little) {
    // The fade takes ten frames, from 15 to 25. It is cut short at frame 0, and begins one frame
    // behind an earlier key, as 21 follows 20. With a key at 24 no frame is left for the
    // transparent key, so the part gets just its final one.
    const struct {
        std::initializer_list<std::pair<int, int>> before;
        int time;
        const char* after;
    } cases[] = {{{}, 0, "0:255"},
                 {{}, 5, "0:0 5:255"},
                 {{}, 25, "0:0 15:0 25:255"},
                 {{{20, 255}}, 25, "20:255 21:0 25:255"},
                 {{{24, 255}}, 25, "24:255 25:255"}};
    for (const auto& [before, time, after] : cases) {
        const auto part = AddPart();
        if (before.size()) Animate(*part, before);
        const auto fade = LitMake<CLitCmdFade>(m_keyframer, false);
        fade->AddActor(time, part.get());
        m_commands->PushCommand(fade);
        EXPECT_EQ(Alphas(*part), after);
        m_commands->Undo();
        // A key such as 20:255 takes six characters, so the length shows that the keys from before
        // are back. This holds for at most one earlier key, since a second would add a space.
        EXPECT_EQ(Alphas(*part).size(), before.size() * 6);
    }
}
