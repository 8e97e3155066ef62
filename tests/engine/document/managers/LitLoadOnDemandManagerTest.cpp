/*
 * Exercises the manager that reads model files and geometry only when they are asked for. A small
 * reader puts one part below the group being read, and a small loader gives geometry back to parts
 * whose reference is "housing". Both are registered, so the manager finds them by itself, and
 * static variables tell the tests what they did. The tests cover groups that stand for files,
 * parts that are unloaded and come back, showing an unloaded part by a command, the document's
 * switch and the path filters.
 */
#include "engine/document/managers/LitLoadOnDemandManager.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "tests/engine/scene/ActorFixture.h"

namespace {

// Not an owner: it is good only as long as the tree keeps the part alive.
CLitActor* s_loadedPart = nullptr;
// Registered during static initialisation, before any test runs. The extension is that of
// "sub.testassembly", the file the group in the first test stands for.
const LitModelReaderRegistrar s_reader({"testassembly"},
                                       [](CLitSceneManager& scene, LitModelLoad& load) {
                                           const auto part = LitMake<PlainPart>(scene.GetVornic());
                                           part->SetName("part");
                                           // The load names the parent, so the part ends up below
                                           // the group and not directly below the root.
                                           load.m_pParent->AddChild(part.get());
                                           part->SetGeode(sglMake<sglGeode>().get());
                                           load.m_branches.push_back(part.get());
                                           s_loadedPart = part.get();
                                           return std::make_unique<CLitDBRoot>();
                                       });

int s_nGeometries = 0;
// Actors with another reference are passed over and stay out of the completed list, which lets a
// test have a part that nobody loads.
void LoadHousings(const LitActorList& actors, LitActorList& completed) {
    for (CLitActor* actor : actors) {
        if (actor->GetExternalReference() != "housing") continue;
        ++s_nGeometries;
        actor->SetGeode(sglMake<sglGeode>().get());
        actor->SetUpdateEnabled(true);
        completed.push_back(actor);
    }
}

class LitLoadOnDemandManagerTest : public ActorFixture {
protected:
    CLitLoadOnDemandManager& GetManager() { return *m_core->GetLoadOnDemandManager(); }

    LitGeometryLoaderRegistrar m_loader{&LoadHousings};
};

TEST_F(LitLoadOnDemandManagerTest, ReadsTheFilesThatGroupsStandFor) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetName("sub");
    GetRoot().AddChild(group.get());
    group->SetInstance("sub.testassembly", "/sub.testassembly", true, false);

    EXPECT_TRUE(GetManager().LoadGroups({&GetRoot()}));
    ASSERT_EQ(group->GetChildCount(), 1);
    EXPECT_TRUE(GetScene().IsRegistered(s_loadedPart));
    EXPECT_FALSE(GetRoot().HasUnloadedContent());
    // The group has its content by now, so a second pass finds nothing to read.
    EXPECT_FALSE(GetManager().LoadGroups({&GetRoot()}));
}

TEST_F(LitLoadOnDemandManagerTest, UnloadedPartsComeBackAsTheSameObjects) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}, "housing"));
    const auto strange = MakePart(MakeGeode({MakeTriangle()}, "strange"));
    // The counter is static and outlives a single test, so it starts anew here.
    s_nGeometries = 0;
    GetManager().UnloadGroups({&GetRoot()}, true);
    EXPECT_FALSE(part->GetGeode());
    EXPECT_FALSE(part->IsUpdateEnabled());
    EXPECT_FALSE(GetScene().IsRegistered(part.get()));
    EXPECT_EQ(part->GetParent(), &GetRoot());

    // One of the two parts being served is enough for true. The second call gets false because the
    // part is back already, and the count of 1 shows that the loader didn't give it geometry
    // twice.
    EXPECT_TRUE(GetManager().LoadForActors({part.get(), strange.get()}));
    EXPECT_FALSE(GetManager().LoadForActors({part.get()}));
    EXPECT_EQ(s_nGeometries, 1);
    EXPECT_TRUE(part->GetGeode());
    EXPECT_TRUE(part->IsUpdateEnabled());
    EXPECT_TRUE(GetScene().IsRegistered(part.get()));
    EXPECT_FALSE(strange->IsUpdateEnabled());
    EXPECT_FALSE(GetManager().IsLoading());
}

TEST_F(LitLoadOnDemandManagerTest, ShowingAPartThatIsLoadedForItLeavesTheOthersAsTheyRest) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}, "housing"));
    const auto other = MakePart(MakeGeode({MakeTriangle()}, "strange"));
    CLitViewportManager& viewports = *m_core->GetViewportManager();
    m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    m_core->GetObjGlobalServer()->PushRoot(&GetRoot());
    // Only this part loses its geometry; the other one is merely hidden below.
    GetManager().UnloadGroups({part.get()}, false);
    // As by a view that is seen just now.
    viewports.SetActorsVisibilityMode({part.get(), other.get()}, LIT_MODE_HIDDEN);
    const auto show = LitMake<CLitCmdChangeVisibility>(&viewports);
    show->SetActorVisibility(part.get(), LIT_MODE_SHOWN);
    m_core->GetCommandManager()->PushCommand(show);
    EXPECT_TRUE(part->GetGeode() && part->IsVisible());
    EXPECT_FALSE(other->IsVisible());
    // Hidden by its mode alone: loading the first part for the command must neither show this one
    // nor change its state.
    EXPECT_EQ(other->GetVisibilityState(), LIT_LIVING);
}

TEST_F(LitLoadOnDemandManagerTest, FollowsTheSwitchOfItsDocument) {
    m_core->SetDocumentPath("a.vrkXml");
    for (const bool on : {false, true}) {
        m_core->GetProjectOptions().SetLoadOnVisibility(on);
        EXPECT_EQ(GetManager().IsOn(), on);
    }
}

TEST_F(LitLoadOnDemandManagerTest, FiltersLetThroughWhatIsNeeded) {
    CLitLoadOnDemandManager& manager = GetManager();
    EXPECT_TRUE(manager.IsPathNeeded("a.b"));
    manager.m_prefixPaths = {"a"};
    manager.m_neededPaths = {"a.b"};
    // Paths match by whole components: "a.b.c.d" lies below the needed "a.b", but "a.bc" only
    // shares its first letters. "a" passes as a prefix path, which doesn't extend to its other
    // child "a.c".
    const std::pair<const char*, bool> cases[] = {{"a", true},       {"a.b", true},
                                                  {"a.b.c.d", true}, {"a.bc", false},
                                                  {"a.c", false},    {"b", false}};
    for (const auto& [path, needed] : cases)
        EXPECT_EQ(manager.IsPathNeeded(path), needed) << path;
}

} // namespace
