/*
 * Saves documents from one Shown, opens them in a second one, and compares what its viewport
 * shows. The tests tell apart the values captured in a camera actor, the later position of the
 * viewport's own camera, and what a view or an animation key adds to the document. Without views
 * and keys the document opens where the viewport was left; with them it opens at the captured
 * values. A test therefore captures first, moves the camera afterwards and then saves. Views, the
 * order of viewports and the different file kinds are checked the same way.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

/// A document in a viewport without a window.
struct Shown {
    Shown() { m_core->GetViewportManager()->AddViewport(m_viewport.get()); }
    // Runs before the members are destroyed, so both the manager and the viewport still exist when
    // they are separated.
    ~Shown() { m_core->GetViewportManager()->RemoveViewport(m_viewport.get()); }
    void Open(const QString& path) {
        m_core->GetIOManager()->OpenModel(path);
        // Brings the scene up to date after loading, before a test looks at the viewport.
        m_core->GetSceneManager()->UpdateScene();
    }
    CLitCamera& GetCamera() { return *m_viewport->GetCamera(); }

    LitRef<CLitVornic> m_core = MakeDocument();
    LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
};

TEST(LitViewportFactoryTest, DocumentsOpenThroughTheirCamera) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("seen.vrk"));
    Shown saved;
    saved.m_core->GetSceneManager()->CreateScene();
    saved.GetCamera().SetPerspectiveMode(false);
    saved.GetCamera().SetOrthoSize(12);
    // The axes make the camera look along -x from (1, 2, 3), so the target set next is straight
    // ahead at a distance of 6.
    saved.GetCamera().SetFrame(CLitFrame({1, 2, 3}, {0, 1, 0}, {0, 0, 1}));
    saved.GetCamera().SetTargetPosition({-5, 2, 3});
    CLitCameraActor& camera = *saved.m_core->GetViewportManager()->GetCameraActor();
    // The order matters: the actor first takes over the viewport's camera, and then its present
    // values become its neutral ones. The other way round, the neutral set would keep the values
    // from before.
    camera.CaptureFromViewport();
    camera.CaptureNeutralSet();
    ASSERT_TRUE(saved.m_core->GetSceneManager()->SavePackage({}, path, {}));

    Shown opened;
    opened.Open(path);
    EXPECT_EQ(ErrorsOf(*opened.m_core), "");
    EXPECT_EQ(opened.m_viewport->GetName(), saved.m_viewport->GetName());
    EXPECT_FALSE(opened.GetCamera().IsPerspective());
    EXPECT_EQ(opened.GetCamera().GetOrthoSize(), 12);
    const CLitFrame& frame = opened.GetCamera().GetFrame();
    EXPECT_TRUE(frame.IsNearTol(saved.GetCamera().GetFrame(), 1e-5)) << frame.GetOrigin();

    // What is opened into it later leaves the user's view alone.
    opened.GetCamera().SetOrthoSize(3);
    opened.Open(path);
    EXPECT_EQ(opened.GetCamera().GetOrthoSize(), 3);
}

TEST(LitViewportFactoryTest, DocumentsOpenThroughTheCameraThatTheirViewportFollows) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("second.vrk"));
    const auto getX = [](const CLitCameraActor& camera) {
        return camera.FindAnchor(CLitCameraActor::LIT_EYE)->GetWorldFrame().GetOrigin().x;
    };
    // Both rounds have two cameras, captured at x = 10 and x = 20, and a viewport that is moved to
    // 30 at the end. They differ in whether the document also has a view.
    for (const bool isLeftToUser : {false, true}) {
        Shown saved;
        CLitVornic& core = *saved.m_core;
        core.GetSceneManager()->CreateScene();
        AddPart(core, *core.GetSceneManager()->GetAssyRoot(), "part", "Part", 1);
        const auto second = LitMake<CLitCameraActor>(&core);
        second->SetName("CameraActorId1");
        second->CreateDefaultAnchors();
        core.GetSceneManager()->GetAssyRoot()->AddChild(second.get());
        core.GetObjGlobalServer()->RegisterObject({}, second.get());
        TakeInEverything(core);
        const auto look = [&saved](float x) {
            // Lives until the lambda returns and so spans both changes to the camera.
            const CLitNavigator::Move move(*saved.m_viewport->GetNavigator());
            saved.GetCamera().SetFrame(CLitFrame({x, 0, 0}, {0, 1, 0}, {0, 0, 1}));
            saved.GetCamera().SetTargetPosition({0, 0, 0});
        };
        CLitCameraActor* const cameras[] = {core.GetViewportManager()->GetCameraActor(),
                                            second.get()};
        for (CLitCameraActor* const camera : cameras) {
            look(camera == second ? 20 : 10);
            camera->CaptureFromViewport();
            camera->CaptureNeutralSet();
        }
        // Index 1 is the camera added above; the check of the name after opening relies on it. The
        // number is set as the present and as the neutral value of the viewport.
        const auto number = LitMake<CLitPropEnum>(u"Viewport.CameraToSeeInterface");
        number->SetValue(1);
        saved.m_viewport->SetCameraActorIndex(number.get());
        saved.m_viewport->SetNeutralValue(number.get());
        if (!isLeftToUser)
            core.GetViewportManager()->GetViews().AddUnique(
                core.GetViewManager()->CaptureView(*saved.m_viewport, "View", false));
        look(30);
        ASSERT_TRUE(core.GetSceneManager()->SavePackage({}, path, {}));

        Shown opened;
        opened.Open(path);
        // Without a view the last position of 30 wins, and the followed camera actor takes it on
        // as well. With a view it is the 20 captured in the second camera. The first camera keeps
        // its 10 in both rounds.
        const float seen = isLeftToUser ? 30 : 20;
        EXPECT_NEAR(opened.GetCamera().GetFrame().GetOrigin().x, seen, 1e-3);
        EXPECT_NEAR(getX(*opened.m_core->GetViewportManager()->GetCameraActor()), 10, 1e-3);
        ASSERT_EQ(opened.m_viewport->GetCameraActor()->GetName(), "CameraActorId1");
        // Moves the viewport away from its camera actor. A tour that begins and ends must leave
        // both alone: the actor at the value it was opened with, the viewport at 40.
        opened.GetCamera().SetFrame(CLitFrame({40, 0, 0}, {0, 1, 0}, {0, 0, 1}));
        { const LitViewTour tour(*opened.m_core); }
        EXPECT_NEAR(getX(*opened.m_viewport->GetCameraActor()), seen, 1e-3);
        EXPECT_NEAR(opened.GetCamera().GetFrame().GetOrigin().x, 40, 1e-3);
    }
}

TEST(LitViewportFactoryTest, DocumentsWithoutViewsAndAnimationOpenAsTheUserHasLeftThem) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("left.vrk"));
    enum Content { PARTS, VIEW, CAMERA_KEY };
    for (const Content content : {PARTS, VIEW, CAMERA_KEY}) {
        Shown saved;
        saved.m_core->GetSceneManager()->CreateScene();
        CLitViewportManager& viewports = *saved.m_core->GetViewportManager();
        CLitCameraActor& camera = *viewports.GetCameraActor();
        saved.GetCamera().SetPerspectiveMode(false);
        saved.GetCamera().SetOrthoSize(12);
        camera.CaptureFromViewport();
        camera.CaptureNeutralSet();
        if (content == VIEW)
            viewports.GetViews().AddUnique(
                saved.m_core->GetViewManager()->CaptureView(*saved.m_viewport, "View", false));
        if (content == CAMERA_KEY) {
            // One key at time 0 with the present eye position is enough to make the document count
            // as animated, although nothing moves.
            const std::int32_t eye = CLitPropAnchor::GetIDOf(CLitCameraActor::LIT_EYE);
            const auto track = LitMake<CLitTrack>(camera.FindModifier(eye, true));
            const auto keys = LitMake<CLitKeyMap>();
            keys->AddKeyValue(0, camera.GetPropertyById(eye));
            track->SetKeyMap(keys);
            camera.SetTrack(track);
        }
        // The second pass replaces the first, so the viewport is left at size 30, while the camera
        // actor was captured at 12.
        for (const double size : {20, 30}) {
            const CLitNavigator::Move move(*saved.m_viewport->GetNavigator());
            saved.GetCamera().SetOrthoSize(size);
            saved.GetCamera().SetFrame(CLitFrame({1, 2, 3}, {0, 1, 0}, {0, 0, 1}));
            saved.GetCamera().SetTargetPosition({-5, 2, 3});
        }
        // Saving must not change the document that is being saved, even when the file gets the
        // viewport's last position. The neutral set is cloned, because comparing it with itself
        // would prove nothing.
        const LitRef<CLitPropertySet> present = camera.CreatePropertySet();
        const LitRef<CLitPropertySet> rest = LitClone(*camera.GetNeutralSet());
        ASSERT_TRUE(saved.m_core->GetSceneManager()->SavePackage({}, path, {}));
        EXPECT_TRUE(camera.CreatePropertySet()->IsEqual(*present));
        EXPECT_TRUE(camera.GetNeutralSet()->IsEqual(*rest));

        Shown opened;
        opened.Open(path);
        EXPECT_EQ(opened.GetCamera().GetOrthoSize(), content == PARTS ? 30 : 12);
        const CLitFrame& frame = opened.GetCamera().GetFrame();
        // The frame follows the same rule as the size: it matches the last position for plain
        // parts and differs from it when there is a view or a key.
        EXPECT_EQ(frame.IsNearTol(saved.GetCamera().GetFrame(), 1e-5), content == PARTS)
            << frame.GetOrigin();
    }
}

TEST(LitViewportFactoryTest, DocumentsWithSeveralViewportsOpenAsTheFirstWas) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("several.vrk"));
    // They are written in the order of their names.
    for (const std::array<const char*, 2> names : {std::array{"a", "b"}, std::array{"b", "a"}}) {
        // In the second round the viewport that was added first has the later name and so comes
        // second in the file.
        Shown saved;
        saved.m_core->GetSceneManager()->CreateScene();
        const auto second = LitMake<CLitViewport>();
        saved.m_core->GetViewportManager()->AddViewport(second.get());
        int number = 0;
        for (CLitViewport* const viewport : {saved.m_viewport.get(), second.get()}) {
            CLitAObjGlobalServer& server = *saved.m_core->GetObjGlobalServer();
            // The viewport leaves the server before its name changes and is registered again
            // afterwards, so that it is not kept under the old name.
            server.UnregisterObject({}, viewport);
            viewport->SetName(names[number]);
            server.RegisterObject({}, viewport);
            const auto vertical = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
            // The first viewport gets 0 and the second 1, which shows after opening whose settings
            // were used.
            vertical->SetValue(number++);
            viewport->SetNeutralValue(vertical.get());
        }
        ASSERT_TRUE(saved.m_core->GetSceneManager()->SavePackage({}, path, {}));
        // The destructor of Shown removes just its own viewport, so the one added here is taken
        // out by hand.
        saved.m_core->GetViewportManager()->RemoveViewport(second.get());

        Shown opened;
        opened.Open(path);
        // The order of adding decides, not that of the names: the value 0 and the first name are
        // expected in both rounds.
        EXPECT_EQ(opened.m_viewport->GetNavigator()->GetVerticalMode(), 0) << names[0];
        EXPECT_EQ(opened.m_viewport->GetName(), names[0]);
    }
}

// Adds a view that stands for the start of an animation: it captures the present state, takes the
// given name and is marked as built in. The tests recognise it after loading by that mark and
// name.
LitRef<CLitView> AddAnimationView(const Shown& shown, const QString& ident) {
    CLitViewportManager& viewports = *shown.m_core->GetViewportManager();
    const LitRef<CLitView> view = shown.m_core->GetViewManager()->CaptureView(
        *shown.m_viewport, "VRK layer animation", false);
    view->SetName(ident);
    view->m_bBuiltIn = true;
    viewports.GetViews().AddUnique(view);
    return view;
}

TEST(LitViewportFactoryTest, FilesOfEveryKindKeepWhatTheAnimationBeginsWith) {
    const QTemporaryDir folder;
    // Makes a new document for each file, so nothing is carried over from one to the next. The
    // name "without" stands for a document that gets no animation view.
    const auto save = [&folder](const QString& name, const QString& extension) {
        Shown saved;
        saved.m_core->GetSceneManager()->CreateScene();
        AddPart(*saved.m_core, *saved.m_core->GetSceneManager()->GetAssyRoot(), "part", "Part", 1);
        TakeInEverything(*saved.m_core);
        if (name != "without") AddAnimationView(saved, name);
        const QString path = folder.filePath(name + extension);
        EXPECT_TRUE(saved.m_core->GetIOManager()->SaveByExtension({}, path, {}));
        return path;
    };
    // Saving as .vrkXml also leaves a .vrkSce file of the same name, and those are opened further
    // down.
    save("other", ".vrkXml");
    save("without", ".vrkXml");
    for (const char* const extension : {".vrk", ".vrkXml", ".vrkProj"}) {
        SCOPED_TRACE(extension);
        Shown opened;
        opened.Open(save("first", extension));
        // A reference to the manager's own list, so it shows the views of whichever file was
        // opened last.
        CLitFList<CLitView>& views = opened.m_core->GetViewportManager()->GetViews();
        ASSERT_EQ(views.GetCount(), 1u);
        EXPECT_TRUE(views[0]->m_bBuiltIn);
        EXPECT_EQ(views[0]->GetName(), "first");
        CLitKAssyGroup* const part = dynamic_cast<CLitKAssyGroup*>(
            opened.m_core->GetObjGlobalServer()->FindModifiable("part"));
        // The state of the loaded view has to refer to the part in the opened document, which is
        // why the part is looked up there by its identifier.
        EXPECT_TRUE(views[0]->StateContains(LIT_MODE_SHOWN, part));

        // Another animation has its own.
        opened.Open(folder.filePath("other.vrkSce"));
        // Opening a scene into the same document replaces the view instead of adding to it: the
        // count stays at 1, and the file without a view leaves the list empty.
        ASSERT_EQ(views.GetCount(), 1u);
        EXPECT_EQ(views[0]->GetName(), "other");
        opened.Open(folder.filePath("without.vrkSce"));
        EXPECT_TRUE(views.IsEmpty());
    }
}

} // namespace
