/*
 * Checks how the scene manager keeps the assembly tree, the registered actors and the drawn scene
 * graph in step. The tree decides what belongs to the document, while registration decides what is
 * drawn, so most checks compare lists taken from the tree with a count of the geodes reachable
 * from the scene root. Further tests cover nested actor sets, lookup by path, handing the tree to
 * another manager, and queued models with the news that observers get about them. The last one
 * makes sure that a core releases its actors while its managers can still be reached.
 */
#include "engine/document/scenemanager/LitSceneManager.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "tests/support/GlFixture.h"

#include <gtest/gtest.h>

namespace {

/// An actor of some special kind.
struct SpecialActor : CLitActor {
    // The kinds are combined bits, so one actor can be a light and an annotation at once. They are
    // set after the base class is constructed, so its constructor can't see them.
    SpecialActor(CLitVornic* core, std::uint32_t kinds) : CLitActor(core), m_nKinds(kinds) {}
    std::uint32_t GetKinds() const override { return m_nKinds; }
    std::uint32_t m_nKinds;
};

// Writes the news into one string, so that a single comparison checks order, number and content:
// an update that loads two actors reads "begin end2 ". Added and removed actors are left out on
// purpose of the string, and only updates and changes of the active CS appear in it.
struct SceneWatch : CLitIObsSceneManager {
    void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override {}
    void OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>&,
                         const std::set<CLitKAssyGroup*>&) override {}
    void OnUpdateBegin(CLitObject*) override { m_news += "begin "; }
    void OnUpdateEnd(CLitObject*, const std::vector<CLitActor*>& loaded) override {
        m_news += "end" + std::to_string(loaded.size()) + ' ';
    }
    void OnActiveCSChanged(CLitObject*, CLitCS*) override { m_news += "cs "; }
    std::string m_news;
};

class LitSceneManagerTest : public GlFixture {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        m_scene->CreateScene();
    }

    // Does both steps that a drawn part needs: it joins the tree and is registered with the scene.
    // The local reference ends here, so the returned pointer relies on the tree to keep the actor
    // alive. Further arguments go to the actor's constructor after the core.
    template <class Actor = CLitActor, class... Arguments>
    Actor* Add(CLitAssyGroup* parent, const QString& name, Arguments... arguments) {
        const LitRef<Actor> actor = LitMake<Actor>(m_core.get(), arguments...);
        actor->SetName(name);
        actor->SetGeode(sglMake<sglGeode>().get());
        parent->AddChild(actor.get());
        m_scene->AddActor(actor.get());
        return actor.get();
    }
    // Groups only join the tree; they have no geometry of their own to register.
    CLitKAssyGroup* AddGroup(CLitAssyGroup* parent, const QString& name) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(name);
        parent->AddChild(group.get());
        return group.get();
    }
    LitActorList Get(LitActorCategory category) { return m_scene->GetActors(category); }
    /// Geodes that are drawn.
    static int CountShown(const sglNode& node) {
        // Counts by paths and not by nodes: a geode below two parents counts twice, so an actor
        // that was put into the graph twice would be noticed.
        if (dynamic_cast<const sglGeode*>(&node)) return 1;
        int count = 0;
        if (const auto* group = dynamic_cast<const sglGroup*>(&node))
            for (std::size_t i = 0; i < group->getNumChildren(); ++i)
                count += CountShown(*group->getChild(i));
        return count;
    }
    int CountShown() { return CountShown(*m_scene->GetSceneRoot()); }

    // The order matters: members are initialised as they are declared, and the scene comes from
    // the core, the root from the scene. Only the core is held by a reference; the other two are
    // plain pointers.
    const LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    CLitSceneManager* const m_scene = m_core->GetSceneManager();
    CLitKAssyRoot* const m_root = m_scene->GetAssyRoot();
};

TEST_F(LitSceneManagerTest, HiddenActorsStayInTheDocument) {
    CLitActor* const part = Add(m_root, "part");
    CLitActor* const other = Add(m_root, "other");
    EXPECT_EQ(CountShown(), 2);

    EXPECT_TRUE(m_scene->RemoveActor(part));
    // The second removal finds nothing registered and reports so, without touching the tree.
    EXPECT_FALSE(m_scene->RemoveActor(part));
    EXPECT_FALSE(m_scene->IsRegistered(part));
    EXPECT_EQ(CountShown(), 1);
    // The list follows the tree, so the removed part is still in it and keeps its place before the
    // other.
    EXPECT_EQ(Get(LitActorCategory::LIT_ALL), (LitActorList{part, other}));

    m_scene->AddActor(part);
    // Adding twice must not draw the part twice; the count would be 3 then.
    m_scene->AddActor(part);
    EXPECT_EQ(CountShown(), 2);
}

TEST_F(LitSceneManagerTest, HidingAndShowingLeavesNoNodesBehind) {
    LitActorList parts;
    for (int i = 0; i < 500; ++i)
        parts.push_back(Add(m_root, QString::number(i)));
    for (int round = 0; round < 10; ++round) {
        for (CLitActor* part : parts)
            m_scene->RemoveActor(part);
        m_scene->AddActors(parts);
    }
    EXPECT_EQ(CountShown(), 500);
    // Ten rounds add 5000 times in all. The limit allows two nodes for each of the 500 parts, so
    // nodes left behind in every round would soon exceed it.
    EXPECT_LE(m_scene->GetGeometriesNode()->getNumChildren(), 1000u);
}

TEST_F(LitSceneManagerTest, ListsFollowTheTree) {
    CLitKAssyGroup* const group = AddGroup(m_root, "group");
    CLitActor* const part = Add(group, "part");
    auto* const light = Add<SpecialActor>(group, "light", LIT_KIND_LIGHT | LIT_KIND_ANNOTATION);
    auto* const ground = Add<SpecialActor>(m_root, "ground", std::uint32_t(LIT_KIND_GROUND));
    // An actor can be in several lists. The light is special, invertible and a visible
    // collaboration at once, while the ground is special only, and the plain part counts as
    // geometry and is invertible. The order is that of the tree, not that of the kinds.
    EXPECT_EQ(Get(LitActorCategory::LIT_GEOMETRY), LitActorList{part});
    EXPECT_EQ(Get(LitActorCategory::LIT_SPECIAL), (LitActorList{light, ground}));
    EXPECT_EQ(Get(LitActorCategory::LIT_INVERTIBLE), (LitActorList{part, light}));
    EXPECT_EQ(Get(LitActorCategory::LIT_VISIBLE_COLLABORATIONS), LitActorList{light});
    EXPECT_EQ(m_scene->GetLights(), LitActorList{light});

    CLitActor* const late = Add(group, "late");
    EXPECT_EQ(Get(LitActorCategory::LIT_GEOMETRY), (LitActorList{part, late}));
    // Taking the actor out of its group may drop the last other reference, yet it is still needed
    // for RemoveActor below.
    const LitRef<CLitActor> removed = late;
    group->RemoveChild(late);
    m_scene->RemoveActor(late);
    EXPECT_EQ(Get(LitActorCategory::LIT_GEOMETRY), LitActorList{part});

    std::vector<CLitKAssyGroup*> groups;
    m_scene->ListAssyGroups(groups);
    // Actors are assembly groups too, so they are listed along with real groups, each parent
    // before its children.
    EXPECT_EQ(groups, (std::vector<CLitKAssyGroup*>{m_root, group, part, light, ground}));
}

TEST_F(LitSceneManagerTest, NestedActorSetsLeaveNoTrace) {
    LitActorList parts;
    for (int i = 0; i < 5; ++i)
        parts.push_back(Add(m_root, QString::number(i)));
    auto* const text = Add<SpecialActor>(m_root, "text", std::uint32_t(LIT_KIND_ANNOTATION));
    const auto preview = LitMake<CLitActor>(m_core.get());
    preview->SetGeode(sglMake<sglGeode>().get());
    SceneWatch watch;
    m_scene->AddObserver(&watch);
    // The parent node in the graph is remembered to prove that the text returns to the very same
    // place, not just to some place where it is drawn.
    const sglNode* const place = text->GetGeode()->getParent(0);

    // Six geodes are drawn at first. The outer set drops two and leaves 4, the next one starts
    // from none and adds four, and the innermost takes one away and adds two, which gives 5. Each
    // pop must bring back the state before its push: 4, again 4 for the outer set, and 6 at last.
    // Changes made between a pop and the next one, as with the text alone, are undone as well.
    m_scene->PushActorSet();
    m_scene->RemoveActor(parts[0], true);
    m_scene->RemoveActor(text);
    EXPECT_EQ(CountShown(), 4);
    m_scene->PushActorSet();
    m_scene->RemoveAllActors();
    EXPECT_EQ(CountShown(), 0);
    m_scene->AddActors({parts[0], parts[1], text, preview.get()});
    EXPECT_EQ(CountShown(), 4);
    m_scene->PushActorSet();
    m_scene->RemoveActor(parts[1]);
    m_scene->AddActor(parts[2]);
    m_scene->AddActor(parts[3]);
    EXPECT_EQ(CountShown(), 5);
    m_scene->PopActorSet();
    EXPECT_EQ(CountShown(), 4);
    m_scene->RemoveAllActors();
    m_scene->AddActor(text);
    EXPECT_EQ(CountShown(), 1);
    m_scene->PopActorSet();
    EXPECT_EQ(CountShown(), 4);
    // The outer set is back, in which the text had been removed, although the set just left had it
    // registered.
    EXPECT_FALSE(m_scene->IsRegistered(text));
    m_scene->PopActorSet();

    EXPECT_EQ(CountShown(), 6);
    EXPECT_TRUE(m_scene->IsRegistered(text));
    EXPECT_FALSE(m_scene->IsRegistered(preview.get()));
    EXPECT_EQ(text->GetGeode()->getParent(0), place);
    // The preview was never in the tree and joined only within a set, so no graph node may hold on
    // to its geode afterwards.
    EXPECT_EQ(preview->GetGeode()->getNumParents(), 0u);
    // Switching sets isn't an update of the document, so observers hear of no begin, end or CS
    // change.
    EXPECT_EQ(watch.m_news, "");
    // The watch lives on the stack, so it has to be taken off before the test ends.
    m_scene->RemoveObserver(&watch);
}

TEST_F(LitSceneManagerTest, PathsLeadToNodes) {
    CLitKAssyGroup* const group = AddGroup(m_root, "a");
    CLitActor* const part = Add(AddGroup(group, "b"), "c");
    // An empty path and "-1" mean the root, and empty components are skipped, so ".a..b.c" is
    // "a.b.c". A path that goes on below an actor stops at the actor, as "a.b.c.d" does at c, but
    // an unknown name below a group finds nothing. Names are looked up from the root downwards, so
    // "b" alone fails.
    const struct {
        const char* path;
        CLitAssyNode* node;
    } cases[] = {
        {"", m_root},      {"-1", m_root}, {"a", group},     {".a..b.c", part},
        {"a.b.c.d", part}, {"b", nullptr}, {"a.x", nullptr},
    };
    for (const auto& [path, node] : cases)
        EXPECT_EQ(m_scene->FindNodeByPath(path), node) << path;
}

TEST_F(LitSceneManagerTest, AReplacementTakesOverTheTree) {
    Add(m_root, "part");
    // The core lets go of its former manager when the next one is set, so references keep it and
    // the root alive for the comparisons.
    const LitRef<CLitSceneManager> former = m_scene;
    const LitRef<CLitKAssyRoot> root = m_root;
    const auto next = LitMake<CLitSceneManager>();
    m_core->SetSceneManager(next);
    EXPECT_EQ(next->GetAssyRoot(), root.get());
    EXPECT_EQ(next->GetVornic(), m_core.get());
    EXPECT_EQ(former->GetVornic(), nullptr);
}

int s_nReads = 0;
const LitModelReaderRegistrar s_reader({"testmodel"},
                                       [](CLitSceneManager& scene, LitModelLoad& load) {
                                           // Counted before the failure, so reads that throw are
                                           // counted too.
                                           ++s_nReads;
                                           if (load.m_model.m_path.startsWith("bad"))
                                               throw std::runtime_error("damaged");
                                           const auto part = LitMake<CLitActor>(scene.GetVornic());
                                           part->SetName(load.m_model.m_path);
                                           scene.GetAssyRoot()->AddChild(part.get());
                                           load.m_branches.push_back(part.get());
                                           return std::make_unique<CLitDBRoot>();
                                       });

TEST_F(LitSceneManagerTest, UpdatesLoadQueuedModelsBetweenTheirNews) {
    SceneWatch watch;
    m_scene->AddObserver(&watch);
    s_nReads = 0;
    // Four entries, two reads: the repeated path is read once, "TestModel" matches the reader
    // despite its capitals, and no reader is registered for the last extension.
    for (const char* path : {"one.testmodel", "two.TestModel", "one.testmodel", "three.unknown"})
        m_scene->QueueModel(path);
    m_scene->UpdateScene();
    EXPECT_EQ(s_nReads, 2);
    EXPECT_EQ(m_root->GetChildCount(), 2);
    EXPECT_TRUE(m_scene->IsSceneReady());
    m_scene->UpdateScene();
    // The second update had an empty queue and still tells both its begin and its end, with no
    // actors loaded.
    EXPECT_EQ(watch.m_news, "begin end2 begin end0 ");

    // The end is told whatever happens.
    watch.m_news.clear();
    m_scene->QueueModel("bad.testmodel");
    EXPECT_THROW(m_scene->UpdateScene(), std::runtime_error);
    EXPECT_EQ(watch.m_news, "begin end0 ");
    // The failure must also reset the updating state, or the manager would seem busy from then on.
    EXPECT_FALSE(m_scene->IsUpdating());
    m_scene->RemoveObserver(&watch);
}

TEST_F(LitSceneManagerTest, CoresEndWithoutLeavingActorsBehind) {
    // Counts its living instances through a counter outside, which can still be read after the
    // core and all its actors are gone.
    struct Witness : CLitActor {
        Witness(CLitVornic* core, int* count) : CLitActor(core), m_pCount(count) { ++*count; }
        ~Witness() override {
            // Everything that an actor may ask for is still there.
            EXPECT_TRUE(GetVornic()->GetSceneManager());
            EXPECT_TRUE(GetVornic()->GetUnitManager());
            --*m_pCount;
        }
        int* m_pCount;
    };
    int count = 0;
    {
        const auto core = LitMake<CLitVornic>();
        // Locals end in reverse order, so this reference goes before the core does. The actor then
        // lives by the tree alone, and it is the end of the core that destroys it.
        const LitRef<Witness> actor = LitMake<Witness>(core.get(), &count);
        core->GetSceneManager()->GetAssyRoot()->AddChild(actor.get());
        core->GetSceneManager()->AddActor(actor.get());
        core->GetSceneManager()->BuildDefaultView();
        EXPECT_EQ(count, 1);
    }
    EXPECT_EQ(count, 0);
}

} // namespace
