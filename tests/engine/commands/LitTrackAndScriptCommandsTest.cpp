/*
 * Runs commands on tracks, views, layouts and the camera against a small document and compares its
 * state before and after. Most tests push a command to the history, which carries it out, and then
 * call Undo() to see the earlier state return. The opacity helpers work as a pair: one writes keys
 * through a command, the other reads them back as a plain map that can be compared. The XML and
 * camera tests use the commands directly, without the history.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/commands/views/LitCmdsOfScripts.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Xml.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

class LitTrackAndScriptCommandsTest : public ViewportFixture {
protected:
    /// Frame and opacity.
    using Keys = std::map<int, int>;

    void PushKeys(CLitActor& part, const Keys& keys) {
        const LitRef<CLitTrack> track = CLitCmdChangeTracks::GetOrCopyTrack(part, m_nAlpha);
        // A fresh key map replaces what the track had, so the part ends up with just the given
        // keys and none from an earlier call.
        track->SetKeyMap(LitMake<CLitKeyMap>());
        for (const auto& [frame, alpha] : keys) {
            const auto value = LitMake<CLitPropUChar>(u"Actor.Alpha");
            value->SetValue(std::uint8_t(alpha));
            track->GetKeyMap()->AddKeyValue(frame, value);
        }
        const auto command = LitMake<CLitCmdChangeTracks>(m_core->GetKeyframer());
        command->AddTrack(track);
        GetHistory().PushCommand(command);
    }
    Keys GetKeys(const CLitActor& part) const {
        Keys keys;
        // A part without a track gives an empty map. That is why the states before the first push
        // and after the removal can both be written as {}.
        if (const CLitTrack* const track = part.GetTrack(m_nAlpha))
            for (const auto& [frame, key] : track->GetKeyMap()->GetKeys())
                keys[frame] = dynamic_cast<CLitPropUChar&>(*key->GetValue()).GetValue();
        return keys;
    }
    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }

    const std::int32_t m_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
};

TEST_F(LitTrackAndScriptCommandsTest, TracksAreSetShiftedRemovedAndUndone) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    // The state after each command, starting with the untouched part. Shifting {0, 10, 30} by -15
    // gives -15, -5 and 15: the keys before frame 0 are dropped, but the last of them leaves its
    // value 20 at frame 0, hence {{0, 20}, {15, 30}}. Shifting that by 25 gives frames 25 and 40.
    const std::vector<Keys> states{
        {}, {{0, 10}, {10, 20}, {30, 30}}, {{0, 20}, {15, 30}}, {{25, 20}, {40, 30}}, {}};
    PushKeys(*part, states[1]);
    // The push alone makes the part show the key of frame 0; no time is set here.
    EXPECT_EQ(part->GetAlpha(), 10);
    // The offset 0 stands for the removal of the track, not for a shift by nothing.
    for (const int offset : {-15, 25, 0}) {
        const auto command = LitMake<CLitCmdChangeKeys>(m_core->GetKeyframer());
        if (offset)
            command->ShiftObjectTracks({part}, offset);
        else
            command->RemovePropertyTracks({part}, m_nAlpha);
        GetHistory().PushCommand(command);
    }
    // Goes from the newest state to the oldest, with one Undo() between two comparisons. Four
    // commands make five states, so the last Undo() comes when these commands are already taken
    // back.
    for (auto state = states.rbegin(); state != states.rend(); ++state) {
        EXPECT_EQ(GetKeys(*part), *state) << state - states.rbegin();
        GetHistory().Undo();
    }
    // With its track gone the part is opaque again and doesn't keep the 10 that the first key gave
    // it.
    EXPECT_EQ(part->GetAlpha(), 255);
}

TEST_F(LitTrackAndScriptCommandsTest, KeysAndViewsForgetADeletedCamera) {
    const auto camera = LitMake<CLitCameraActor>(m_core.get());
    // The number at the end of the name ties this camera to the value 2 of the viewport property
    // used below.
    camera->SetName(CLitCameraActor::NAME.toString() + '2');
    GetRoot().AddChild(camera.get());
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Viewport.CameraToSeeInterface");
    const LitRef<CLitTrack> track = CLitCmdChangeTracks::GetOrCopyTrack(*m_viewport, id);
    track->SetKeyMap(LitMake<CLitKeyMap>());
    // Gives the keys 0 at frame 0 and 2 at frame 20. Only the second one refers to the camera, so
    // only that one may vanish with it.
    for (const std::uint32_t number : {0u, 2u}) {
        const auto value = LitMake<CLitPropEnum>(id);
        value->SetValue(number);
        track->GetKeyMap()->AddKeyValue(std::int32_t(10 * number), value);
    }
    m_core->GetKeyframer()->AddTrack(track);
    m_core->GetKeyframer()->SetTimePos(20, nullptr, true);

    const auto through = LitMake<CLitPropEnum>(id);
    through->SetValue(2);
    const LitRef<CLitView> view = m_core->GetViewManager()->CaptureView(*m_viewport, "View", false);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    m_core->SetMode(LitVornicMode::LIT_VIEW_MODE);
    // Needs a record for the property in the given view: the result of GetRecord() is dereferenced
    // unchecked, and the cast to a reference throws if the type differs.
    const auto getCamera = [&](const CLitView& keeper) {
        return dynamic_cast<const CLitPropEnum&>(*keeper.GetRecord(*m_viewport, id)).GetValue();
    };
    // Both a saved view and the view of the animation refer to the camera, so the deletion has to
    // reach either of them.
    for (CLitView* const keeper : {view.get(), m_core->GetViewOfAnimation()})
        keeper->SetRecord(*m_viewport, id, through);
    // What is shown now has nothing to do with the animation.
    const auto own = LitMake<CLitPropEnum>(id);
    own->SetValue(0);
    m_viewport->FindModifier(id, true)->Apply(own.get());

    // With 0 expected the camera is gone: no key at frame 20 and 0 in both views. With 2 expected
    // everything refers to it again. The viewport itself has to show 0 in both cases, as neither
    // the deletion nor its undo may touch what was set by hand.
    const auto expectCamera = [&](std::uint32_t expected) {
        EXPECT_EQ(m_viewport->GetTrack(id)->GetKeyMap()->HasKey(20), expected == 2);
        EXPECT_EQ(getCamera(*view), expected);
        EXPECT_EQ(getCamera(*m_core->GetViewOfAnimation()), expected);
        const LitRef<CLitProperty> shown = m_viewport->GetPropertyById(id);
        EXPECT_EQ(dynamic_cast<const CLitPropEnum&>(*shown).GetValue(), 0u);
    };
    CLitUICommands(nullptr, m_core.get()).DeleteActors({camera.get()});
    expectCamera(0);
    GetHistory().Undo();
    expectCamera(2);
}

TEST_F(LitTrackAndScriptCommandsTest, TheFactoryMakesCommandsThatReadAndWriteTheirXml) {
    CLitKCommandInstanceFactory factory;
    factory.SetVornic(m_core.get());
    // The name of the root element selects the command. The text written after loading must equal
    // the source, which for the message includes escaping the < again.
    for (const char* text : {"<CLitCmdChangeDocument FileIdent=\"a1\"/>",
                             "<CLitCmdChangeLayoutDisplay LayoutDisplay=\"3\"/>",
                             "<CLitCmdDisplayMessage>a &lt; b</CLitCmdDisplayMessage>"}) {
        platform::XmlDocument source;
        ASSERT_TRUE(source.parse(QString(text)));
        const LitRef<CLitCommand> command = factory.Create(source.documentElement().name());
        ASSERT_TRUE(command) << text;
        command->LoadXml(source.documentElement(), nullptr);
        platform::XmlDocument copy;
        command->SaveXml(copy.root());
        EXPECT_EQ(copy.toText(), source.toText());
    }
}

TEST_F(LitTrackAndScriptCommandsTest, ALayoutIsUndoneToWhatItWasWhenItWasPushed) {
    // The command takes over layout 2 when it is made, and the layout changes to 1 before the
    // push. Undo must therefore lead to 1: the value to go back to is read at the push, not at
    // construction.
    GetManager().m_nLayout = 2;
    const auto command = LitMake<CLitCmdChangeLayoutDisplay>(&GetManager());
    GetManager().m_nLayout = 1;
    GetHistory().PushCommand(command);
    EXPECT_EQ(GetManager().m_nLayout, 2);
    GetHistory().Undo();
    EXPECT_EQ(GetManager().m_nLayout, 1);
}

TEST_F(LitTrackAndScriptCommandsTest, ACameraCommandNeedsANavigatorAndDeselects) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    m_core->GetSelectionManager()->Select(part.get());
    const auto command = LitMake<CLitCmdChangeCamera>(&GetManager());
    // Nothing is in the command's map yet, so there is no navigator to act on and Apply() reports
    // failure.
    EXPECT_FALSE(command->Apply());
    const auto speed = LitMake<CLitPropNumerical<float>>(u"Navigator.Fly.Speed");
    speed->SetValue(7);
    command->GetMap().SetProperty(m_viewport->GetNavigator(), speed);
    EXPECT_TRUE(command->Apply());
    EXPECT_EQ(m_viewport->GetNavigator()->GetFlySpeed(), 7);
    // The part was selected before the first Apply(); the successful one has cleared the
    // selection.
    EXPECT_TRUE(m_core->GetSelectionManager()->GetSelection()->IsEmpty());
}

} // namespace
