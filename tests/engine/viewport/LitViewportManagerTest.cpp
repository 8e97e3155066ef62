/*
 * Checks how the viewport manager files actors by visibility mode, measures boxes around them,
 * limits the cutting planes, makes names and hands keys from one viewport to another. AddPart and
 * AddSpecial place an actor, publish the change and then register the actor with the manager. A
 * test then switches modes through the manager and compares sets, boxes or materials. Frames and
 * opacities that change later are published again before a box is measured. The handover of
 * viewports is followed through an observer and the keyframer.
 */
#include "engine/viewport/LitViewportManager.h"

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/scene/ActorFixture.h"

namespace {

// Reports the kind bits it was made with, so that a plain triangle can pass for a light or a
// compass.
struct SpecialPart : PlainPart {
    SpecialPart(CLitVornic* core, std::uint32_t kinds) : PlainPart(core), m_nKinds(kinds) {}
    std::uint32_t GetKinds() const override { return m_nKinds; }
    std::uint32_t m_nKinds;
};

class LitViewportManagerTest : public ActorFixture {
protected:
    CLitViewportManager& GetManager() { return *m_core->GetViewportManager(); }

    /// A triangle with its right angle at (x, 0, 0).
    LitRef<PlainPart> AddPart(float x) {
        const auto part = MakePart(MakeGeode({MakeTriangle()}));
        // The triangle reaches one unit to the right, so a part placed at 10 ends at x = 11; the
        // box tests count on this.
        part->SetLocalFrame(At(x));
        GetRoot().PublishChanges();
        GetManager().AddActorToVisibilitySet(part.get());
        return part;
    }
    // Does the same for an actor class of the test's choice. The caller names only Actor; the
    // other arguments are deduced and follow the core into the constructor.
    template <class Actor, class... Arguments>
    LitRef<Actor> AddSpecial(float x, Arguments... arguments) {
        const auto actor = LitMake<Actor>(m_core.get(), arguments...);
        actor->SetGeode(MakeGeode({MakeTriangle()}).get());
        GetRoot().AddChild(actor.get());
        actor->SetLocalFrame(At(x));
        GetRoot().PublishChanges();
        GetManager().AddActorToVisibilitySet(actor.get());
        return actor;
    }
};

TEST_F(LitViewportManagerTest, FilesActorsByWhatIsShownOfThem) {
    const auto a = AddPart(0), b = AddPart(1), c = AddPart(2);
    using List = std::vector<CLitActor*>;
    CLitViewportManager& manager = GetManager();
    manager.SetActorsVisibilityMode({a.get(), b.get()}, LIT_MODE_HIDDEN);
    // The call before has hidden b, which must leave that set as it enters the ghosted one.
    manager.SetActorVisibilityMode(b.get(), LIT_MODE_GHOSTED);

    EXPECT_EQ(manager.GetVisibilitySet(LIT_MODE_SHOWN), List{c.get()});
    EXPECT_EQ(manager.GetVisibilitySet(LIT_MODE_HIDDEN), List{a.get()});
    EXPECT_EQ(manager.GetVisibilitySet(LIT_MODE_GHOSTED), List{b.get()});
    List displayed;
    // The order counts: shown actors come first, then ghosted ones. Hidden ones are left out, here
    // and in the scene's registration.
    manager.CollectDisplayedActors(displayed);
    EXPECT_EQ(displayed, (List{c.get(), b.get()}));
    EXPECT_FALSE(GetScene().IsRegistered(a.get()));
    EXPECT_TRUE(GetScene().IsRegistered(b.get()));

    manager.RemoveActorsFromVisibilitySets({a.get(), b.get()});
    EXPECT_EQ(manager.GetVisibilityCount(LIT_MODE_HIDDEN), 0u);
    EXPECT_EQ(manager.GetVisibilityCount(LIT_MODE_GHOSTED), 0u);
}

TEST_F(LitViewportManagerTest, GhostsGetTheirLookBack) {
    const auto part = AddPart(0);
    CLitMaterial red(CLitColor(200, 10, 10, 255));
    part->SetOwnColor(red.m_diffuse, true);
    part->UpdateRenderStates(red);
    for (const std::int32_t next : {LIT_MODE_SHOWN, LIT_MODE_HIDDEN}) {
        GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_GHOSTED);
        // A bluish, translucent look put on while the part is a ghost. It must not survive,
        // whether the part is shown or hidden next.
        part->UpdateRenderStates(CLitMaterial(CLitColor(0, 0, 250, 50)));
        GetManager().SetActorVisibilityMode(part.get(), next);
        GetRoot().PublishChanges();
        CLitMaterial material;
        EXPECT_EQ(part->GetMaterial(material).m_diffuse, red.m_diffuse) << next;
        GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_SHOWN);
    }
}

TEST_F(LitViewportManagerTest, MeasuresWhatIsShown) {
    const auto near = AddPart(0), far = AddPart(10);
    // The kind decides which box counts an actor. The light, ending at 101, is in the visible box
    // but not in the scene box; the compass, ending at 1001, is in neither.
    const auto light = AddSpecial<SpecialPart>(100, std::uint32_t(LIT_KIND_LIGHT));
    const auto plane = AddSpecial<SpecialPart>(1000, std::uint32_t(LIT_KIND_COMPASS));
    CLitViewportManager& manager = GetManager();
    EXPECT_FLOAT_EQ(manager.ComputeSceneBox().max.x, 11);
    EXPECT_FLOAT_EQ(manager.GetVisibleBox().max.x, 101);

    far->SetLocalFrame(At(20));
    GetRoot().PublishChanges();
    EXPECT_FLOAT_EQ(manager.ComputeSceneBox().max.x, 21);
    // A ghost drops out of the scene box but stays in the visible one. The first then ends with
    // near at 1, the second with far at 20 + 1 = 21, as the light is hidden.
    manager.SetActorVisibilityMode(far.get(), LIT_MODE_GHOSTED);
    manager.SetActorVisibilityMode(light.get(), LIT_MODE_HIDDEN);
    EXPECT_FLOAT_EQ(manager.ComputeSceneBox().max.x, 1);
    EXPECT_FLOAT_EQ(manager.GetVisibleBox().max.x, 21);

    manager.SetActorVisibilityMode(far.get(), LIT_MODE_SHOWN);
    const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
    // The part stays in shown mode; an opacity of 0 alone takes it out of the box. The way up and
    // back shows that neither answer sticks.
    for (const int alpha : {0, 255, 0}) {
        opacity->SetValue(std::uint8_t(alpha));
        far->SetAlpha(opacity.get());
        GetRoot().PublishChanges();
        EXPECT_FLOAT_EQ(manager.ComputeSceneBox().max.x, alpha ? 21 : 1) << alpha;
    }
}

// The ground lies under what is seen, not under where a part waits for its turn.
TEST_F(LitViewportManagerTest, PartsThatAnAnimationHasFadedOutDoNotCount) {
    AddSpecial<CLitActorMesh>(0);
    const auto cover = AddSpecial<CLitActorMesh>(10);
    const auto keys = LitMake<CLitKeyMap>();
    const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
    for (const int time : {0, 1000}) {
        opacity->SetValue(std::uint8_t(time ? 0 : 255));
        keys->AddKeyValue(time, LitClone(*opacity));
    }
    // The track only has to exist. The keyframer's time is not moved here; the loop below sets the
    // opacity by hand, and without the cover the box ends at 1 instead of 11.
    const auto track = LitMake<CLitTrack>(cover->FindModifier(opacity->GetID(), true));
    track->SetKeyMap(keys);
    m_core->GetKeyframer()->AddTrack(track);
    for (const int alpha : {255, 0, 255}) {
        opacity->SetValue(std::uint8_t(alpha));
        cover->SetAlpha(opacity.get());
        GetRoot().PublishChanges();
        EXPECT_FLOAT_EQ(GetManager().ComputeMeshBox().max.x, alpha ? 11 : 1) << alpha;
        EXPECT_FLOAT_EQ(GetManager().ComputeSceneBox().max.x, alpha ? 11 : 1) << alpha;
    }
}

TEST_F(LitViewportManagerTest, HasRoomForThreeCuttingPlanes) {
    CLitViewportManager& manager = GetManager();
    std::vector<LitRef<CLitCuttingPlane>> planes;
    for (int i = 0; i < 4; ++i) {
        planes.push_back(AddSpecial<CLitCuttingPlane>(0));
        planes.back()->SetVisibilityMode(LIT_MODE_HIDDEN);
        const auto enabled = LitMake<CLitProp<bool>>(u"CuttingPlane.Enable");
        enabled->SetValue(i == 1);
        planes.back()->SetEnable(enabled.get());
    }
    manager.SetActorVisibilityMode(planes[0].get(), LIT_MODE_SHOWN);
    // A plane that is the only one shown is the active one, even if it is not enabled.
    EXPECT_EQ(manager.GetActiveCuttingPlane(), planes[0].get());
    EXPECT_FALSE(manager.IsAnyCuttingPlaneEnabled());
    manager.SetActorsVisibilityMode({planes[1].get(), planes[2].get()}, LIT_MODE_SHOWN);
    EXPECT_EQ(manager.GetCuttingPlanes().size(), 3u);
    EXPECT_EQ(manager.GetActiveCuttingPlane(), nullptr);
    EXPECT_TRUE(manager.IsAnyCuttingPlaneEnabled());

    // There is no room for a fourth: the other three leave the set, and the newcomer, now alone,
    // becomes active.
    manager.SetActorVisibilityMode(planes[3].get(), LIT_MODE_SHOWN);
    ASSERT_EQ(manager.GetCuttingPlanes().size(), 1u);
    EXPECT_EQ(manager.GetActiveCuttingPlane(), planes[3].get());
    EXPECT_EQ(planes[0]->GetVisibilityMode(), LIT_MODE_HIDDEN);
}

TEST_F(LitViewportManagerTest, StartsWithTheDefaultsOfNewDocuments) {
    const std::uint8_t alpha = CLitVornicPreferences::GetInstance().GetGhostAlpha();
    // The manager takes this value when its core is made and keeps it, so the preference can be
    // put back before the check.
    CLitVornicPreferences::GetInstance().SetGhostAlpha(77);
    const auto core = LitMake<CLitVornic>();
    CLitVornicPreferences::GetInstance().SetGhostAlpha(alpha);
    const CLitViewportManager& manager = *core->GetViewportManager();
    EXPECT_EQ(manager.GetGhostAlpha(), 77);
    EXPECT_EQ(manager.GetRenderMode(), 0);
    EXPECT_TRUE(manager.GetViews().IsEmpty());
    EXPECT_EQ(manager.GetDefaultConfiguration(),
              manager.FindConfigurationByName(QStringLiteral("Neutral visibility")));
    // Needed because the comparison above would also hold for two nulls.
    EXPECT_NE(manager.GetDefaultConfiguration(), nullptr);
}

TEST_F(LitViewportManagerTest, NumbersNewViewsAfterThoseThatAreThere) {
    using Word = CLitViewportManager::NameWord;
    // Only the word followed by a number counts, so the highest is 12. "View" and "View x" have no
    // number, and the last two names begin with other words.
    for (const char* name : {"View 7", "View 12", "View", "View x", "Layer 30", "Preview 40"})
        GetManager().NoteName(Word::LIT_VIEW, name);
    EXPECT_EQ(GetManager().MakeName(Word::LIT_VIEW), QStringLiteral("View 13"));
    EXPECT_EQ(GetManager().MakeName(Word::LIT_VIEW), QStringLiteral("View 14"));
    // Each word has its own count, and "Layer 30" was noted under the view word.
    EXPECT_EQ(GetManager().MakeName(Word::LIT_LAYER), QStringLiteral("Layer 1"));
}

struct ViewportWatch : CLitIObsViewportManager {
    void OnCurrentViewportChanged(CLitObject*, CLitViewport* viewport) override {
        m_current.push_back(viewport);
    }
    std::vector<CLitViewport*> m_current;
};

TEST_F(LitViewportManagerTest, ViewportsTakeOverFromEachOther) {
    CLitViewportManager& manager = GetManager();
    const auto watch = LitMake<ViewportWatch>();
    manager.CLitDispatcher<CLitIObsViewportManager>::AddObserver(watch.get());
    const auto first = LitMake<CLitViewport>();
    auto second = LitMake<CLitViewport>();
    EXPECT_TRUE(manager.AddViewport(first.get()));
    EXPECT_FALSE(manager.AddViewport(first.get()));
    EXPECT_TRUE(manager.AddViewport(second.get()));
    manager.SetPointerViewport(second.get());
    EXPECT_EQ(manager.GetMainViewport(), first.get());
    EXPECT_TRUE(manager.IsAnimationViewport(first.get()));

    // The camera's keys move whichever viewport is there.
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Fov");
    const auto animate = [&](CLitViewport& viewport) {
        CLitNavigator& navigator = *viewport.GetNavigator();
        const auto keys = LitMake<CLitKeyMap>();
        for (const auto& [time, angle] : {std::pair(0, 0.5f), {10, 1.0f}}) {
            const auto value = LitMake<CLitPropNumerical<float>>(id);
            value->SetValue(angle);
            keys->AddKeyValue(time, value);
        }
        const auto track = LitMake<CLitTrack>(navigator.FindModifier(id, true));
        track->SetKeyMap(keys);
        m_core->GetKeyframer()->AddTrack(track);
    };
    animate(*first);
    // The tracks move to the viewport that is left. At time 10 the second key, 1.0, must therefore
    // reach that one's camera.
    EXPECT_TRUE(manager.RemoveViewport(first.get()));
    EXPECT_FALSE(first->GetNavigator()->HasTracks());
    EXPECT_TRUE(second->GetNavigator()->GetTrack(id));
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    EXPECT_NEAR(second->GetCamera()->GetFieldOfView(), 1, 1e-5);

    EXPECT_TRUE(manager.RemoveViewport(second.get()));
    EXPECT_EQ(manager.GetPointerViewport(), nullptr);
    // Null stands for no viewport left. Neither adding the second viewport nor giving it the
    // pointer made it current; removing the first did.
    EXPECT_EQ(watch->m_current, (std::vector<CLitViewport*>{first.get(), second.get(), nullptr}));
    watch->m_current.clear();
    // The keys outlive the viewport.
    second.reset();
    EXPECT_TRUE(manager.AddViewport(first.get()));
    // This viewport gave its track away above and gets it back when it is the only one there.
    EXPECT_TRUE(first->GetNavigator()->GetTrack(id));
    EXPECT_TRUE(manager.RemoveViewport(first.get()));
    EXPECT_EQ(watch->m_current, (std::vector<CLitViewport*>{first.get(), nullptr}));
    manager.CLitDispatcher<CLitIObsViewportManager>::RemoveObserver(watch.get());
}

TEST_F(LitViewportManagerTest, TellsTheObjectServerOfTheDocumentsCamera) {
    m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    CLitCameraActor* const camera = GetManager().GetCameraActor();
    // Without this, two nulls would compare equal below.
    ASSERT_NE(camera, nullptr);
    EXPECT_EQ(m_core->GetObjGlobalServer()->FindModifiable(QStringLiteral("CameraActorId")),
              camera);
}

} // namespace
