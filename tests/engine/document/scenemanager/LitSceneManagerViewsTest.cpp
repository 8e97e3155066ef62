/*
 * Checks what happens to view, camera and visibility once models are loaded, in a document that is
 * actually drawn. The fixture prepares one part and two captured views whose cameras differ in x,
 * so that a test can tell by the camera's x alone which view is in force. Loads go through a
 * reader that adds nothing, which leaves only the steps that the scene manager itself takes after
 * reading. From there the tests follow the start view through time changes, undo and redo, and
 * look at the views, render mode and agreement after a load. The last ones make pictures for
 * markers and check that the user's state survives them.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

// Returns an empty root and no branches, so a load runs through all its stages without changing
// the tree.
const LitModelReaderRegistrar s_viewsReader({"emptymodel"}, [](CLitSceneManager&, LitModelLoad&) {
    return std::make_unique<CLitDBRoot>();
});

/// A part, and the views "Left" and "Right" from x = -1 and 1.
class LitSceneManagerViewsTest : public ViewportFixture {
protected:
    // Far beyond the views at -1 and 1, so that a camera standing there can't be mistaken for one
    // that shows the parts.
    static constexpr float ASIDE = 1000;

    void SetUp() override {
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        ViewportFixture::SetUp();
        m_part = MakePart(MakeGeode({MakeLitTriangle()}));
        m_part->CaptureNeutralSet();
        GetRoot().PublishChanges();
        GetManager().AddActorToVisibilitySet(m_part.get());
        // Without smoothing the camera arrives at once, so its position can be read right after a
        // change.
        GetManager().SetCameraSmoothTime(0);
        Show();
        // The order gives the indexes used below: 0 is "Left" at x = -1 and 1 is "Right" at x = 1.
        // The camera then goes back to 0, a place that belongs to neither view.
        for (const auto& [name, x] : {std::pair("Left", -1.0f), std::pair("Right", 1.0f)}) {
            LookFrom(x);
            GetManager().GetViews().AddUnique(
                m_core->GetViewManager()->CaptureView(*m_viewport, name, false));
        }
        LookFrom(0);
    }

    void LookFrom(float x) {
        // Camera and target move by the same x, so the direction stays the same and only the place
        // differs.
        m_viewport->GetCamera()->SetFrame(At(x, 0, 10));
        m_viewport->GetCamera()->SetTargetPosition({x, 0, 0});
    }
    float GetCameraX() const { return m_viewport->GetCamera()->GetFrame().GetOrigin().x; }
    CLitView* GetView(std::size_t index) { return GetManager().GetViews()[index]; }
    void Load() {
        GetScene().QueueModel("a.emptymodel");
        GetScene().UpdateScene();
    }
    /// That is how the document starts.
    void LookAside() {
        // The camera actor's neutral set remembers x = 1000, while the viewport itself is put back
        // to 0. A load that simply returned to the neutral state would therefore end up beside the
        // parts.
        GetManager().AddActorToVisibilitySet(
            MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()})).get());
        LookFrom(ASIDE);
        GetManager().GetCameraActor()->CaptureFromViewport();
        GetManager().GetCameraActor()->CaptureNeutralSet();
        LookFrom(0);
    }
    /// From the modifier's own value at frame 0 to another at frame 10, where a marker stands.
    void Animate(const LitRef<CLitIModifier>& modifier, const LitRef<CLitProperty>& end) {
        // If the end equals the modifier's own value, the track exists but nothing moves. Some
        // tests need just that: a document with an animation whose values are known at any frame.
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(0, modifier->GetProperty());
        keys->AddKeyValue(10, end);
        const auto track = LitMake<CLitTrack>(modifier);
        track->SetKeyMap(keys);
        m_core->GetKeyframer()->AddTrack(track);
        m_core->GetKeyframer()->AddMarker(LitMake<CLitMarker>(10, "End"));
    }

    LitRef<PlainPart> m_part;
};

TEST_F(LitSceneManagerViewsTest, DocumentsOpenWithoutAViewUnlessTheyAskForOne) {
    Load();
    EXPECT_FALSE(m_core->GetCurrentView());
}

TEST_F(LitSceneManagerViewsTest, DocumentsDontOpenBesideTheirParts) {
    LookAside();
    Load();
    // The neutral camera stood at 1000, so any small x proves that it wasn't taken over.
    EXPECT_LT(GetCameraX(), 10);
}

TEST_F(LitSceneManagerViewsTest, TheFirstPartsAreSeenAlsoWhenTheyWereHiddenAsTheyWereLoaded) {
    GetManager().SetActorVisibilityMode(m_part.get(), LIT_MODE_HIDDEN);
    // Without a neutral set the camera has no start of its own to return to.
    GetManager().GetCameraActor()->SetNeutralSet(nullptr);
    Load();
    m_part->SetLocalFrame(At(ASIDE));
    const auto show = LitMake<CLitCmdChangeVisibility>(&GetManager());
    // The part is reported as loaded by this command, and the camera then has to turn to it. As
    // the part was moved to x = 1000 after the load, a camera beyond 500 shows that it followed.
    show->AddLoaded({m_part.get()});
    show->SetActorVisibility(m_part.get(), LIT_MODE_SHOWN);
    m_core->GetCommandManager()->PushCommand(show);
    EXPECT_GT(GetCameraX(), ASIDE / 2);
}

TEST_F(LitSceneManagerViewsTest, AnAnimatedCameraMayLeadToTheParts) {
    LookAside();
    const LitRef<CLitIModifier> eye =
        GetManager().GetCameraActor()->MakeAnchorModifier(CLitCameraActor::LIT_EYE, true);
    // Both keys hold the same eye position. It is the mere presence of a track that makes the
    // place aside count as intended, unlike in the test with no animation.
    Animate(eye, eye->GetProperty());
    Load();
    EXPECT_NEAR(GetCameraX(), ASIDE, 1e-2);
}

TEST_F(LitSceneManagerViewsTest, WhatJoinsADocumentThatNobodyHasPreparedIsSeenAtItsStart) {
    Load();
    CLitCameraActor& camera = *GetManager().GetCameraActor();
    const std::int32_t eye = CLitPropAnchor::GetIDOf(CLitCameraActor::LIT_EYE);
    // Reads the eye from the neutral set, which is where the camera starts and not where it is
    // now.
    const auto getStart = [&] {
        return static_cast<CLitPropAnchor*>(camera.GetNeutralProperty(eye))
            ->GetValue()
            .GetWorldFrame()
            .GetOrigin();
    };
    const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}));
    part->SetLocalFrame(At(ASIDE, 0, 0));
    GetManager().AddActorToVisibilitySet(part.get());
    // With captured views the document counts as prepared, and a load leaves the start where it
    // was. Once the views are cleared, the start moves to take in the new part at x = 1000. In
    // both rounds the camera that the user sees stays put.
    for (const bool isPrepared : {true, false}) {
        if (!isPrepared) GetManager().GetViews().Clear();
        camera.CaptureFromViewport();
        camera.CaptureNeutralSet();
        const sglVec3f former = getStart();
        const float seen = GetCameraX();
        Load();
        EXPECT_NEAR(GetCameraX(), seen, 1e-3);
        EXPECT_EQ(getStart().distance(former) < 1, isPrepared) << getStart();
    }
    // Parts lie around 0 and around 1000, so the start has to be far back in z to show them all.
    EXPECT_GT(getStart().z, ASIDE / 2);
}

TEST_F(LitSceneManagerViewsTest, TheStartViewIsTheNamedOneOrTheFirst) {
    m_core->SetStartViewName("Right");
    Load();
    EXPECT_NEAR(GetCameraX(), 1, 1e-4);
    // The start view belongs to opening the document and is no step that a user could undo.
    EXPECT_FALSE(m_core->GetCommandManager()->CanUndo());
    // A name that isn't found falls back on the first view, which moves the camera to -1.
    EXPECT_EQ(GetScene().ApplyStartView("Unknown"), GetView(0));

    // What is loaded later leaves the view alone.
    Load();
    // The start view's name is still "Right", so a second application would have moved the camera
    // to 1.
    EXPECT_NEAR(GetCameraX(), -1, 1e-4);
}

TEST_F(LitSceneManagerViewsTest, TheStartViewLastsUntilTheTimeMoves) {
    // Goes through the command history, as a change made by the user does.
    const auto show = [this](std::int32_t mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->SetActorVisibility(m_part.get(), mode);
        m_core->GetCommandManager()->PushCommand(command);
    };
    const LitRef<CLitIModifier> place = m_part->MakeLocationModifier();
    // Start and end are the same place, so the time can move while the part stays where it is.
    Animate(place, place->GetProperty());
    // The part is hidden only while the view is captured. "Empty" therefore hides it and stands at
    // x = -1, while the animation shows it at x = 0, so the two states differ in both respects.
    show(LIT_MODE_HIDDEN);
    LookFrom(-1);
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, "Empty", false));
    LookFrom(0);
    show(LIT_MODE_SHOWN);
    GetManager().GetCameraActor()->CaptureFromViewport();
    GetManager().GetCameraActor()->CaptureNeutralSet();
    m_core->SetStartViewName("Empty");
    Load();

    CLitCommandManager& history = *m_core->GetCommandManager();
    const LitRef<CLitKKeyframer> keyframer(m_core->GetKeyframer());
    const auto goTo = [&](std::int32_t frame) {
        const auto step = LitMake<CLitCmdChangeTimePos>(keyframer);
        step->SetFrame(frame);
        history.PushCommand(step);
    };
    // A null view stands for the state of the animation. The document stays in animation mode in
    // either case, even while the start view is shown.
    const auto expect = [&](CLitView* view) {
        EXPECT_EQ(m_core->GetCurrentView(), view);
        EXPECT_EQ(m_part->IsVisible(), !view);
        EXPECT_NEAR(GetCameraX(), view ? -1 : 0, 1e-4);
        EXPECT_TRUE(m_core->IsAnimationMode());
    };
    // Going to frame 0 while it is shown changes no time, yet it has to end the view as well.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"the frame that is shown already", [&] { goTo(0); }},
        {"a marker", [&] { goTo(10); }},
        {"playback", [&] { keyframer->Play(true); }}};
    for (const auto& [name, move] : ways) {
        SCOPED_TRACE(name);
        // Each way starts from frame 0, since the one before may have left the time elsewhere.
        keyframer->SetTimePos(0, nullptr, true);
        GetScene().ApplyStartView("Empty");
        expect(GetView(2));
        move();
        expect(nullptr);
        // Ways that leave no step in the history are done here. For the others, undo has to bring
        // back the view itself and not just the time.
        if (!history.CanUndo()) continue;
        history.Undo();
        expect(GetView(2));
        history.Redo();
        expect(nullptr);
        // A step left over would make CanUndo true for the next way, whether or not that way adds
        // one.
        history.ClearHistory();
    }

    // What is hidden for good meanwhile stays so.
    m_core->SetStartViewName("Left");
    GetScene().ApplyStartView("Left");
    // Unlike "Empty", this view shows the part, and the command hides it while the view is on.
    // Leaving the view by moving the time must not bring back the visibility from before it.
    show(LIT_MODE_HIDDEN);
    keyframer->SetTimePos(3, nullptr, true);
    EXPECT_FALSE(m_part->IsVisible());
}

TEST_F(LitSceneManagerViewsTest, AStartViewWithoutRenderModeGetsThatOfTheDefaults) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // The preferences are shared by the whole process, so the former mode is kept and put back for
    // the tests that follow.
    const auto former = defaults.GetRenderMode();
    defaults.SetRenderMode(LIT_RENDER_WIREFRAME);
    // The view now has no render mode to apply, so the one from the defaults has to take its
    // place.
    GetView(0)->m_bHasRenderMode = false;
    m_core->GetIOManager()->SetLaunchAction(1);
    Load();
    // Put back before the checks: the mode has to be taken over during the load and not looked up
    // later.
    defaults.SetRenderMode(former);

    EXPECT_EQ(GetManager().GetRenderMode(), LIT_RENDER_WIREFRAME);
    EXPECT_FALSE(m_core->GetCommandManager()->CanUndo());
    EXPECT_FALSE(m_viewport->HasTracks());
    m_core->GetKeyframer()->SetTimePos(3, nullptr, true);
    // Moving the time ends the start view, but the mode it came with stays.
    EXPECT_EQ(GetManager().GetRenderMode(), LIT_RENDER_WIREFRAME);
}

TEST_F(LitSceneManagerViewsTest, ListsHearOfLoadedViews) {
    struct Watch : CLitIObsViewportManager {
        void OnViewsChanged(CLitObject*, const CLitFList<CLitView>& views, bool) override {
            m_nViews = views.GetCount();
        }
        std::size_t m_nViews = 0;
    };
    const auto watch = LitMake<Watch>();
    GetManager().AddObserver(watch.get());
    // Set by hand, so that finding it false afterwards can only come from the load.
    GetManager().m_bThumbnailsValid = true;
    Load();
    GetManager().RemoveObserver(watch.get());
    // Both views were captured before the load, so the number stands for a list that was told anew
    // as a whole.
    EXPECT_EQ(watch->m_nViews, 2u);
    EXPECT_FALSE(GetManager().m_bThumbnailsValid);
    EXPECT_TRUE(
        GetManager().GetNeutralConfiguration()->StateContains(LIT_MODE_SHOWN, m_part.get()));
}

TEST_F(LitSceneManagerViewsTest, TheDocumentIsAtWorkWhileItsAgreementIsShown) {
    // Takes note, at the moment the agreement comes up, whether the viewport may draw and the
    // update is over. Asking in the midst of an update would leave the document blocked behind the
    // question.
    struct Asking : CLitSceneManager {
        bool ConfirmAgreement() override {
            m_bAtWork = GetVornic()->GetViewportManager()->CanDrawCurrent() && !IsUpdating();
            ++m_nShown;
            return true;
        }
        bool m_bAtWork = false;
        int m_nShown = 0;
    };
    const auto scene = LitMake<Asking>();
    m_core->SetSceneManager(scene);
    // The document is empty at the first load and gets its part before the second, which must not
    // ask again.
    GetRoot().RemoveChild(m_part.get());
    LitSignature& signature = m_core->GetIOManager()->m_record.m_signature;
    signature.m_bOn = true;
    signature.m_nMode = LitSignature::LIT_AGREEMENT_SHOW;
    Load();
    EXPECT_TRUE(scene->m_bAtWork);
    // What joins the document doesn't bring it up again.
    GetRoot().AddChild(m_part.get());
    Load();
    EXPECT_EQ(scene->m_nShown, 1);
}

TEST_F(LitSceneManagerViewsTest, WhatIsLoadedWhileAViewIsShownIsSeenInTheAnimation) {
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*GetView(0));
    // Made while a view is current, so the part isn't mentioned in that view. Going back to the
    // animation has to show it all the same.
    const LitRef<PlainPart> part = MakePart(MakeGeode({MakeLitTriangle()}));
    LitActorList taken;
    GetScene().TakeIn({part.get()}, taken);
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_TRUE(part->IsVisible());
}

TEST_F(LitSceneManagerViewsTest, PicturesOfMarkersLeaveViewAndHistoryAlone) {
    // Taken before the part moves, so it holds x = 0 for frame 0, while the modifier made after
    // the move gives x = 5 for frame 10.
    const LitRef<CLitIModifier> atRest = m_part->MakeLocationModifier();
    m_part->SetLocalFrame(At(5));
    Animate(atRest, m_part->MakeLocationModifier()->GetProperty());
    CLitUICommands commands(m_viewport.get(), m_core.get());
    m_core->SetMode(LitVornicMode::LIT_VIEW_MODE);
    GetManager().ApplyView(GetView(1));
    commands.SetRenderMode(LIT_RENDER_WIREFRAME);
    // Counted after the render mode was set, so that only steps added by making the pictures would
    // make a difference.
    const std::size_t steps = m_core->GetCommandManager()->GetHistory().size();

    m_core->GetKeyframer()->MakeMarkerThumbnails(true);
    EXPECT_TRUE(m_core->GetKeyframer()->FindMarker(10)->GetThumbnail());
    EXPECT_TRUE(m_core->GetKeyframer()->AreThumbnailsDone());
    EXPECT_FALSE(m_core->IsAnimationMode());
    EXPECT_EQ(m_core->GetCurrentView(), GetView(1));
    EXPECT_NEAR(GetCameraX(), 1, 1e-4);
    // The picture shows frame 10, where the part is at 5, so it has to be moved for it and put
    // back again.
    EXPECT_EQ(m_part->GetLocalFrame().GetOrigin().x, 0);
    EXPECT_EQ(GetManager().GetRenderMode(), LIT_RENDER_WIREFRAME);
    EXPECT_EQ(m_core->GetCommandManager()->GetHistory().size(), steps);

    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    // The view's camera at x = 1 goes with the view, and the one from before it returns.
    EXPECT_NEAR(GetCameraX(), 0, 1e-4);
}

TEST_F(LitSceneManagerViewsTest, PicturesOfMarkersTellOfTheirTimeWhicheverIsShown) {
    GetManager().GetCameraActor()->CaptureFromViewport();
    GetManager().GetCameraActor()->CaptureNeutralSet();
    const LitRef<CLitIModifier> atRest = m_part->MakeLocationModifier();
    m_part->SetLocalFrame(At(0.5f));
    Animate(atRest, m_part->MakeLocationModifier()->GetProperty());
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    std::vector<QImage> pictures;
    for (const float shown : {0.0f, 5.0f, 10.0f}) {
        // Without clearing both the picture and the mark that all are done, the one from the round
        // before could be compared with itself.
        keyframer.FindMarker(10)->SetThumbnail(nullptr);
        keyframer.SetThumbnailsDone(false);
        keyframer.SetTimePos(0, nullptr, true);
        // The state is kept at frame 0, before the time moves to the frame that is shown, so each
        // round starts its pictures from the same state.
        keyframer.KeepStateForThumbnails();
        keyframer.SetTimePos(shown, nullptr, true);
        keyframer.MakeMarkerThumbnails(true);
        pictures.push_back(keyframer.FindMarker(10)->GetThumbnail()->ToImage());
        // The first round sets the measure. Frames 5 and 10 have to give the same image, pixel for
        // pixel.
        EXPECT_TRUE(pictures.back() == pictures.front()) << shown;
    }
    // Nor do they follow the user to a detail.
    keyframer.DropMarkerThumbnails();
    LookFrom(0.3f);
    keyframer.MakeMarkerThumbnails(true);
    EXPECT_TRUE(keyframer.FindMarker(10)->GetThumbnail()->ToImage() == pictures.front());
}

TEST_F(LitSceneManagerViewsTest, PicturesOfMarkersLeaveAnAnimatedCameraWhereTheUserTurnedIt) {
    const auto anchorsFrom = [this](float x) {
        LookFrom(x);
        GetManager().GetCameraActor()->CaptureFromViewport();
        CLitModifierList anchors;
        GetManager().GetCameraActor()->AppendAnchorModifiers(anchors);
        return anchors;
    };
    // The end is captured first, so viewport and camera actor are left at x = 0, where the
    // animation starts. Both lists come from the same camera actor, so equal indexes belong to the
    // same anchor.
    const CLitModifierList last = anchorsFrom(5), first = anchorsFrom(0);
    for (std::size_t i = 0; i < first.size(); ++i)
        Animate(first[i], last[i]->GetProperty());
    // No key holds this place, so the camera can only be here afterwards if it was put back to
    // where the user left it.
    LookFrom(-2);
    m_core->GetKeyframer()->MakeMarkerThumbnails(true);
    EXPECT_NEAR(GetCameraX(), -2, 1e-4);
    m_core->GetKeyframer()->GoToEnd();
    // Going to the end is a real move in time, so the tracks take over the camera again and bring
    // it to their last key at 5.
    EXPECT_NEAR(GetCameraX(), 5, 1e-4);
}

} // namespace
