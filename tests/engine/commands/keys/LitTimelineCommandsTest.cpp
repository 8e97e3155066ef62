/*
 * Runs marker and time commands against the keyframer of a whole document core and checks that
 * undo and redo restore what they changed. The fixture sets markers at 10, 30 and 50 and hands out
 * commands bound to that keyframer; they take effect when pushed to the core's command manager.
 * The time tests first put the keyframer where a command is to start from.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandInstanceFactory.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeMarkers.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "platform/Xml.h"
#include "tests/engine/animation/Gauge.h"

#include <gtest/gtest.h>

namespace {

class LitTimelineCommandsTest : public testing::Test {
protected:
    void SetUp() override {
        for (const int time : {10, 30, 50})
            GetKeyframer().AddMarker(LitMake<CLitMarker>(time, QString::number(time)));
    }
    CLitKKeyframer& GetKeyframer() { return *m_core->GetKeyframer(); }
    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }
    template <class Command>
    LitRef<Command> Make() {
        return LitMake<Command>(LitRef<CLitKeyframer>(&GetKeyframer()));
    }
    std::string GetLabels() {
        std::string labels;
        for (const auto& [time, marker] : GetKeyframer().GetMarkers())
            labels += std::to_string(time) + '=' + marker->GetLabel().toStdString() + ' ';
        return labels;
    }

    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
};

TEST_F(LitTimelineCommandsTest, MarkersGoAndChangeTheirNames) {
    const std::string before = GetLabels();
    const auto remove = Make<CLitCmdChangeMarkers>();
    // Both ends belong to the range, so the marker at 30 goes as well.
    remove->RemoveMarkers(10, 30);
    GetHistory().PushCommand(remove);
    EXPECT_EQ(GetLabels(), "50=50 ");
    GetHistory().Undo();
    EXPECT_EQ(GetLabels(), before);

    const auto rename = Make<CLitCmdChangeMarkers>();
    rename->RenameMarker(GetKeyframer().FindMarker(30), QStringLiteral("half"));
    GetHistory().PushCommand(rename);
    EXPECT_EQ(GetLabels(), "10=10 30=half 50=50 ");
    GetHistory().Undo();
    EXPECT_EQ(GetLabels(), before);
    GetHistory().Redo();
    EXPECT_EQ(GetLabels(), "10=10 30=half 50=50 ");
}

TEST_F(LitTimelineCommandsTest, TimeGoesToMarkersAndBack) {
    const struct {
        // With no marker before it, time goes to 0; past the last marker, the next one is 60
        // itself. A fraction is cut off first, so 30.9 counts as 30 and its previous marker is 10,
        // not 30.
        float m_time;
        int m_previous, m_next;
    } cases[] = {{0, 0, 10}, {30, 10, 50}, {30.9f, 10, 50}, {60, 50, 60}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.m_time);
        GetKeyframer().SetTimePos(c.m_time, nullptr, true);
        const auto command = Make<CLitCmdChangeTimePos>();
        command->SetToPreviousMarker();
        EXPECT_EQ(command->GetFrame(), c.m_previous);
        // Starts from the keyframer's time, not from the frame just chosen: at 30 the previous
        // marker is 10, yet the next is 50.
        command->SetToNextMarker();
        EXPECT_EQ(command->GetFrame(), c.m_next);
        GetHistory().PushCommand(command);
        EXPECT_EQ(GetKeyframer().GetTime(), c.m_next);
        GetHistory().Undo();
        EXPECT_EQ(GetKeyframer().GetTime(), int(c.m_time));
        const auto stay = Make<CLitCmdChangeTimePos>();
        stay->SetFrame(int(c.m_time));
        // Going to the frame where time already stands leaves no step. Had it been recorded, the
        // step undone above could no longer be redone.
        stay->Push();
        EXPECT_FALSE(GetHistory().CanUndo());
        EXPECT_TRUE(GetHistory().CanRedo());
    }
}

TEST_F(LitTimelineCommandsTest, GoingElsewhereIsNoPause) {
    const auto gauge = LitMake<Gauge>();
    GetKeyframer().AddTrack(gauge->MakeTrack({{0, 1}, {3000, 2}}));
    bool left = false;
    // Fires while Play is still running, which works because Play handles events until playback
    // ends. The last key at 3000 keeps it busy beyond the 50 milliseconds.
    QTimer::singleShot(50, [&] {
        const auto command = Make<CLitCmdChangeTimePos>();
        command->SetFrame(0);
        GetHistory().PushCommand(command);
        left = true;
    });
    GetKeyframer().Play();
    EXPECT_TRUE(left);
    EXPECT_EQ(GetKeyframer().GetTime(), 0);
    EXPECT_FALSE(GetKeyframer().HasStopFrame());
}

TEST_F(LitTimelineCommandsTest, TimeGoesToTheKeyBefore) {
    const auto gauge = LitMake<Gauge>();
    gauge->SetTrack(gauge->MakeTrack({{0, 1}, {20, 2}, {40, 3}}));
    const std::set<std::int32_t> others{-1};
    const auto command = Make<CLitCmdChangeTimePos>();
    // The key must lie strictly before the time: 40 gives 20, while 41 gives 40. At the first key
    // it stays at 0.
    for (const auto& [time, key] : {std::pair(40.0f, 20), {41.0f, 40}, {20.0f, 0}, {0.0f, 0}}) {
        GetKeyframer().SetTimePos(time, nullptr, true);
        EXPECT_EQ(command->SetToPreviousKey({gauge}), key) << time;
        EXPECT_EQ(command->SetToPreviousKey({gauge}, &others), 0) << time;
    }
}

TEST_F(LitTimelineCommandsTest, TimeChangesAreMadeByName) {
    platform::XmlDocument document;
    const auto command = Make<CLitCmdChangeTimePos>();
    command->SetFrame(42);
    command->SaveXml(document.root());
    const LitRef<CLitCommand> read =
        m_core->GetFluxManager()->GetCommandFactory()->Create(document.documentElement().name());
    ASSERT_TRUE(read);
    read->LoadXml(document.documentElement(), nullptr);
    EXPECT_TRUE(read->Apply());
    EXPECT_EQ(GetKeyframer().GetTime(), 42);
}

} // namespace
