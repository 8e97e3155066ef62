/*
 * Checks commands that remove, add, move and load parts of the assembly tree, mostly by pushing
 * them to the history and then undoing and redoing them. The tests turn the whole tree into one
 * text and compare it before and after, or follow world positions over several frames to show that
 * a move changes the parent but not the place in space. The fixture also listens for tree changes
 * and collects the keys of warnings. The tests for loading on demand build on it and add a
 * geometry loader and a model reader that makes nested files in memory.
 */
#include "tests/engine/scene/ActorFixture.h"
#include "tests/engine/scene/TreeFixture.h"

#include "engine/actors/shapes/LitActorPoint.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdLoadOnDemand.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Xml.h"
#include "tests/support/ScriptedPrompts.h"

#include <cmath>

namespace {

// Takes the place of the message boxes and notes their keys in the order they come. The list
// belongs to the fixture and is held by reference, so it has to outlive this object.
struct Warnings : CFennixGUIServices {
    explicit Warnings(QStringList& keys) : m_keys(keys) {}
    void MessageBoxById(int textId, const QString& key) override {
        EXPECT_EQ(textId, 11515);
        m_keys << key;
    }
    QStringList& m_keys;
};

// Counts the notices, but keeps only the groups of the latest one.
struct TreeNews : CLitIObsAssy {
    void OnAssyChanged(CLitObject*, const std::set<CLitAssyGroup*>& groups) override {
        ++m_nCount;
        m_groups = groups;
    }
    int m_nCount = 0;
    std::set<CLitAssyGroup*> m_groups;
};

/// Counts how often somebody looks what a part is.
struct WatchedPart : PlainPart {
    using PlainPart::PlainPart;
    CLitActor* AsActor() override {
        ++s_nLooks;
        return this;
    }
    // Shared by all watched parts, so it has to be set to 0 before each step that is measured.
    static inline std::size_t s_nLooks = 0;
};

class LitAssemblyCommandsTest : public ActorFixture {
protected:
    void SetUp() override {
        ActorFixture::SetUp();
        // Ident lookups and the loading of commands from XML below go through this server, so it
        // is set before a test begins.
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        static_cast<CLitAssyRoot&>(GetRoot()).AddObserver(&*m_news);
        CFennixGUIServices::SetInstance(std::make_unique<Warnings>(m_warnings));
    }
    void TearDown() override {
        // The service writes into m_warnings, so it is taken away before the fixture and its list
        // are gone. The observer is taken off the root for the same reason.
        CFennixGUIServices::SetInstance(nullptr);
        static_cast<CLitAssyRoot&>(GetRoot()).RemoveObserver(&*m_news);
    }

    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }
    CLitSelection& GetSelection() { return *m_core->GetSelectionManager()->GetSelection(); }
    void Select(std::initializer_list<CLitModifiable*> objects) {
        LitValue<CLitSelection> selection;
        for (CLitModifiable* const object : objects)
            selection->Add(object);
        m_core->GetSelectionManager()->SetSelection(*selection);
    }
    // Without a parent the group goes below the root. The place is relative to the parent.
    LitRef<CLitKAssyGroup> MakeGroup(const char* name, CLitAssyGroup* parent = nullptr,
                                     const CLitFrame& place = {}) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(name);
        group->SetDisplayName(name);
        (parent ? parent : &GetRoot())->AddChild(group.get());
        group->SetLocalFrame(place);
        return group;
    }
    LitRef<PlainPart> MakeNamed(const char* name, CLitAssyGroup* parent = nullptr) {
        const LitRef<PlainPart> part = MakePart(MakeGeode({MakeTriangle()}, name), parent);
        part->SetName(name);
        part->SetDisplayName(name);
        return part;
    }
    /// From x = 0 to x = 10.
    void Animate(CLitKAssyGroup& group, std::int32_t first = 0, std::int32_t last = 10) {
        const auto track = LitMake<CLitTrack>(group.MakeLocationModifier());
        const auto keys = LitMake<CLitKeyMap>();
        // The key at last gets x = 10 and the other one x = 0. With 30 and 40 the group is at x =
        // 5 at frame 35.
        for (const std::int32_t time : {first, last}) {
            CLitLocation location;
            location.SetFrame(At(time == last ? 10 : 0), false);
            const auto value = LitMake<CLitPropLocation>(track->GetPropertyId());
            value->SetValue(location);
            keys->AddKeyValue(time, value);
        }
        track->SetKeyMap(keys);
        // The track goes straight to the keyframer and not through the history, so Undo() in a
        // test takes back only the commands under test.
        m_core->GetKeyframer()->AddTracks({track});
    }
    /// Names, places and looks of the tree, what is in the scene and selected.
    std::string Describe() {
        // World frames are read below, so pending changes have to be published first.
        GetRoot().PublishChanges();
        QStringList lines;
        std::vector<CLitAssyNode*> nodes;
        GetRoot().CollectNodes(nodes);
        // Each node gives one line and the lines are joined in the order of CollectNodes(), so two
        // texts are equal only if that order is the same too. AsKGroup() is used unchecked: the
        // nodes of the tree have to be such groups.
        for (CLitAssyNode* const node : nodes) {
            const sglVec3f place = node->AsKGroup()->GetWorldFrame().GetOrigin();
            lines << QStringLiteral("%1 '%2' %3 %4 %5 neutral %6 tracks %7 scene %8 selected %9")
                         .arg(node->GetIdent(), node->GetDisplayName())
                         .arg(place.x)
                         .arg(place.y)
                         .arg(place.z)
                         .arg(node->GetNeutralSet() ? node->GetNeutralSet()->GetCount() : 0)
                         .arg(node->GetTracks().size())
                         .arg(GetScene().IsRegistered(node->AsActor()))
                         .arg(GetSelection().Contains(node));
        }
        return lines.join(u'\n').toStdString();
    }

    LitValue<TreeNews> m_news;
    QStringList m_warnings;
};

TEST_F(LitAssemblyCommandsTest, WhatWasRemovedComesBackExactly) {
    const auto a = MakeGroup("A", nullptr, At(1));
    const auto b = MakeGroup("B", nullptr, At(2));
    const auto c = MakeGroup("C");
    const auto b1 = MakeNamed("B1", b.get()), b2 = MakeNamed("B2", b.get());
    const auto c1 = MakeNamed("C1", c.get()), c2 = MakeNamed("C2", c.get());
    const auto c3 = MakeNamed("C3", c.get());
    // B2 is hidden and out of the scene before it is removed. Undo must leave it so, and not put
    // each part that comes back into the scene.
    b2->SetVisibilityMode(LIT_MODE_HIDDEN);
    GetScene().RemoveActor(b2.get());
    Animate(*b1);
    Select({b1.get(), c3.get(), b.get()});
    const std::string before = Describe();

    const auto remove = LitMake<CLitCmdChangeActors>(m_core.get());
    // The list isn't in the order of the tree and holds both B and its child B2, which would go
    // with B anyway.
    remove->RemoveActors({c2.get(), b.get(), b2.get(), c1.get()});
    GetHistory().PushCommand(remove);
    const std::string after = Describe();
    EXPECT_EQ(ChildNames(GetRoot()), "A C");
    EXPECT_EQ(ChildNames(*c), "C3");
    // B1 wasn't named in the list, but it lies in B and so leaves the selection, the scene and the
    // animation as well. Of the three selected objects only C3 is left.
    EXPECT_EQ(GetSelection().GetObjects(), (CLitSelection::ObjectSet{c3}));
    EXPECT_FALSE(GetScene().IsRegistered(b1.get()));
    EXPECT_TRUE(m_core->GetKeyframer()->GetAnimatedObjects().empty());
    // One push gives one notice, however many actors it removes. The groups are those that lost a
    // child and are still in the tree: the root lost B, and C lost two parts. B itself isn't among
    // them.
    EXPECT_EQ(m_news->m_nCount, 1);
    EXPECT_EQ(m_news->m_groups, (std::set<CLitAssyGroup*>{&GetRoot(), c.get()}));

    // The second round shows that undo and redo leave the command fit to be run again.
    for (int round = 0; round < 2; ++round) {
        GetHistory().Undo();
        EXPECT_EQ(Describe(), before);
        EXPECT_EQ(m_core->GetKeyframer()->GetAnimatedObjects().size(), 1u);
        GetHistory().Redo();
        EXPECT_EQ(Describe(), after);
    }
}

// A search through the siblings for each part would make the work grow with the square of their
// number. The test finds this by counting calls, not by taking the time.
TEST_F(LitAssemblyCommandsTest, TenThousandPartsGoAndComeBackWithoutASearchForEach) {
    const auto group = MakeGroup("G");
    std::vector<CLitAssyNode*> parts;
    const auto geode = MakeGeode({MakeTriangle()});
    for (int i = 0; i < 10000; ++i)
        parts.push_back(
            MakePart<WatchedPart>(MakeGeode({geode->getGeometry(0)}), group.get()).get());
    GetRoot().PublishChanges();
    LitValue<CLitSelection> selection;
    *selection += CLitSelection::ObjectList(parts.begin(), parts.end());
    m_core->GetSelectionManager()->SetSelection(*selection);
    const QString before = ChildNames(*group);

    // The limit for 10000 parts is 1000000 looks, or fewer than 100 for each part. Looking through
    // half of the siblings for each one would need about 50 million.
    const auto expectFew = [&](const char* step, const auto& run) {
        WatchedPart::s_nLooks = 0;
        run();
        EXPECT_LT(WatchedPart::s_nLooks, 100 * parts.size()) << step;
    };
    const auto remove = LitMake<CLitCmdChangeActors>(m_core.get());
    // Listing is measured apart from the push, since either of them could hold the search.
    expectFew("list", [&] { remove->RemoveActors(parts); });
    expectFew("remove", [&] { GetHistory().PushCommand(remove); });
    EXPECT_FALSE(group->HasChildren());
    expectFew("undo", [&] { GetHistory().Undo(); });
    EXPECT_EQ(ChildNames(*group), before);
    EXPECT_EQ(GetSelection().GetCount(), parts.size());
    expectFew("redo", [&] { GetHistory().Redo(); });
}

TEST_F(LitAssemblyCommandsTest, DeletingHidesWhatHasToStay) {
    const auto part = MakeNamed("P"), other = MakeNamed("Q");
    const auto camera = LitMake<CLitCameraActor>(m_core.get());
    camera->SetName("C");
    GetRoot().AddChild(camera.get());
    GetScene().AddActor(camera.get());
    // The test rests on this: a camera that could be removed would not have to be hidden.
    ASSERT_FALSE(camera->CanRemove());
    Select({part.get(), other.get()});
    const std::string before = Describe();
    // One call treats its actors differently: the part leaves the tree, while the camera stays in
    // it and becomes invisible.
    CLitUICommands(nullptr, m_core.get()).DeleteActors({part.get(), camera.get()});
    EXPECT_EQ(ChildNames(GetRoot()), "Q C");
    EXPECT_FALSE(camera->IsVisible());
    EXPECT_EQ(GetSelection().GetObjects(), (CLitSelection::ObjectSet{other}));
    GetHistory().Undo();
    EXPECT_EQ(Describe(), before);
    // A single Undo() has taken back both the removal and the hiding, so they were one step in the
    // history.
    EXPECT_FALSE(GetHistory().CanUndo());
}

TEST_F(LitAssemblyCommandsTest, TheTopOfTheTreeStaysWithAllThatItHolds) {
    MakeNamed("P", MakeGroup("G").get());
    const std::string before = Describe();
    // The root is refused on both ways, through the user interface command and directly. The first
    // must not leave an empty step in the history either.
    CLitUICommands(nullptr, m_core.get()).DeleteActors({&GetRoot()});
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    EXPECT_EQ(command->RemoveActor(&GetRoot()), CLitCmdChangeActors::LIT_REFUSED);
    EXPECT_FALSE(GetHistory().CanUndo());
    EXPECT_EQ(Describe(), before);
}

TEST_F(LitAssemblyCommandsTest, NewActorsGetNamesAndAPlace) {
    const auto group = MakeGroup("G");
    // Both parts start outside the tree. The first has an empty display name and gets one from the
    // command, which its geode takes over too; the second comes with its own.
    const auto first = LitMake<PlainPart>(m_core.get()), second = LitMake<PlainPart>(m_core.get());
    const sglRef<sglGeode> geode = sglMake<sglGeode>();
    first->SetGeode(geode.get());
    first->SetDisplayName("");
    second->SetDisplayName("bolt");
    const auto add = LitMake<CLitCmdChangeActors>(m_core.get());
    EXPECT_EQ(add->AddActor(first.get()), CLitCmdChangeActors::LIT_DONE);
    EXPECT_EQ(add->AddActor(second.get(), group.get()), CLitCmdChangeActors::LIT_DONE);
    // A null actor is refused, and the two that were added before stay in the command.
    EXPECT_EQ(add->AddActor(nullptr), CLitCmdChangeActors::LIT_REFUSED);
    GetHistory().PushCommand(add);

    // No parent was given for the first part, so it goes below the root.
    EXPECT_EQ(first->GetParent(), &GetRoot());
    EXPECT_EQ(second->GetParent(), group.get());
    EXPECT_EQ(first->GetName().size(), 16);
    EXPECT_TRUE(first->GetDisplayName().startsWith("vrk "));
    EXPECT_EQ(geode->getName(), first->GetDisplayName().toStdString());
    EXPECT_NE(first->GetGeometryId(), "-1");
    EXPECT_TRUE(GetScene().IsRegistered(first.get()) && GetScene().IsRegistered(second.get()));
    // Kept so that the redo can be compared with it: the part must come back under the same name
    // and not get another new one. It also has to come after G again.
    const QString name = first->GetName();

    GetHistory().Undo();
    // Undo takes the parts out of the tree and the scene; the objects live on because the test
    // holds references to them.
    EXPECT_FALSE(first->GetParent() || second->GetParent());
    EXPECT_FALSE(GetScene().IsRegistered(first.get()) || GetScene().IsRegistered(second.get()));
    GetHistory().Redo();
    EXPECT_EQ(ChildNames(GetRoot()), "G " + name);
    EXPECT_TRUE(GetScene().IsRegistered(first.get()));
}

TEST_F(LitAssemblyCommandsTest, NothingChangesInBranchesThatAreNotLoaded) {
    const auto group = MakeGroup("G");
    // This is a std::initializer_list, which has no index operator, hence begin() and std::next()
    // below.
    const auto parts = {MakeNamed("P1", group.get()), MakeNamed("P2", group.get())};
    const auto other = MakeGroup("H");
    // From here on G counts as a branch that isn't fully loaded, although its two parts are there.
    group->SetInstance("g.vrk", "/g.vrk", true, false);
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActors({parts.begin()->get(), std::next(parts.begin())->get()});
    command->AddActors({parts.begin()->get(), std::next(parts.begin())->get()});
    // Refused actors leave no trace in the command, neither from the removal nor from the
    // addition.
    EXPECT_TRUE(command->IsEmpty());
    LitValue<CLitSelection> selection;
    for (const auto& part : parts)
        selection->Add(part.get());
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, other.get());
    // The move was refused too, so pushing it must leave the tree as it is.
    GetHistory().PushCommand(move);
    EXPECT_EQ(ChildNames(*group), "P1 P2");
    // One warning for each call and not for each part, in the order of the calls. The push adds
    // none.
    EXPECT_EQ(m_warnings,
              QStringList({"BranchNotFullyLoadedRemoveActors", "BranchNotFullyLoadedAddActors",
                           "BranchNotFullyLoadedMoveActors"}));
}

TEST_F(LitAssemblyCommandsTest, RightsKeepPartsWhereTheyAre) {
    const auto group = MakeGroup("G");
    MakeNamed("P", group.get());
    LitDocumentRecord& record = m_core->GetIOManager()->m_record;
    // The rights take effect together with the player kind set below. The same command refuses the
    // group under one right and accepts it under the other.
    record.m_bHasRights = true;
    record.m_nRights = LIT_RIGHT_KEEP_ACTORS;
    CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER);
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    EXPECT_EQ(command->RemoveActor(group.get()), CLitCmdChangeActors::LIT_REFUSED);
    record.m_nRights = LIT_RIGHT_SAVE;
    // LIT_DONE means only that the command has taken the removal on. It is never pushed, so the
    // tree stays as it is.
    EXPECT_EQ(command->RemoveActor(group.get()), CLitCmdChangeActors::LIT_DONE);
    // CLitAppInfo is one object for the whole process, so the kind is put back for the tests that
    // follow.
    CLitAppInfo::Instance().SetKind(0);
}

TEST_F(LitAssemblyCommandsTest, MovedPartsStayWhereTheyAreInSpace) {
    const auto a = MakeGroup("A", nullptr, At(100));
    // A turn about z with cosine 0.6 and sine 0.8, together with a shift. P is at (101, 2, 3) in
    // the world, which is (96, -4, -4) from this origin and so (54.4, -79.2, -4) along the axes of
    // B. A move that only subtracted the origins would fail.
    CLitFrame turned({5, 6, 7}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0});
    const auto b = MakeGroup("B", nullptr, turned);
    const auto still = MakeNamed("P", a.get()), moving = MakeNamed("Q", a.get());
    // B already holds a P, so the P that moves in has to take a new name, while Q can keep its
    // own.
    const auto namesake = MakeNamed("P", b.get());
    const auto last = MakeNamed("R", a.get());
    still->SetLocalFrame(At(1, 2, 3));
    Animate(*moving);
    // Gives the world positions at the start, middle and end of the animation. Time is set back to
    // 0 afterwards, so that texts from Describe() are taken at the same frame.
    const auto placesOf = [&](CLitKAssyGroup& part) {
        std::vector<sglVec3f> places;
        for (const float time : {0.0f, 5.0f, 10.0f}) {
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
            GetRoot().PublishChanges();
            places.push_back(part.GetWorldFrame().GetOrigin());
        }
        m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
        return places;
    };
    const auto stillPlaces = placesOf(*still), movingPlaces = placesOf(*moving);
    const std::string before = Describe();

    LitValue<CLitSelection> selection;
    selection->Add(moving.get());
    selection->Add(still.get());
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, b.get());
    GetHistory().PushCommand(move);
    ASSERT_EQ(b->GetChildCount(), 3);
    EXPECT_EQ(ChildNames(*a), "R");
    // Two of a name would be one to documents.
    EXPECT_EQ(still->GetName().size(), 16);
    EXPECT_EQ(moving->GetName(), "Q");
    // Q was put into the selection first, yet P follows the namesake directly: the parts keep the
    // order they had in A.
    EXPECT_EQ(namesake->GetNext(), still.get());
    // After a move the places come from frames that were calculated anew, so they are compared
    // with a small tolerance. After an undo they have to be equal, as the old frames are put back.
    const auto expectNear = [](const auto& places, const auto& expected) {
        for (std::size_t i = 0; i < places.size(); ++i)
            EXPECT_LT((places[i] - expected[i]).length(), 1e-4f);
    };
    expectNear(placesOf(*still), stillPlaces);
    expectNear(placesOf(*moving), movingPlaces);

    GetHistory().Undo();
    EXPECT_EQ(Describe(), before);
    EXPECT_EQ(still->GetLocalFrame(), At(1, 2, 3));
    EXPECT_EQ(placesOf(*moving), movingPlaces);
    GetHistory().Redo();
    expectNear(placesOf(*moving), movingPlaces);

    // Three moves that are refused: a group into itself, the root into a group below it, and R
    // into A, where it already is.
    const auto wrong = LitMake<CLitCmdChangeAssy>();
    EXPECT_FALSE(wrong->SetParent(b.get(), b.get()));
    EXPECT_FALSE(wrong->SetParent(&GetRoot(), b.get()));
    EXPECT_FALSE(wrong->SetParent(last.get(), a.get()));
}

TEST_F(LitAssemblyCommandsTest, AMovedPartGoesOnAsBeforeAndThenWithItsNewGroup) {
    const auto early = MakeGroup("Early"), late = MakeGroup("Late"), still = MakeGroup("Still");
    Animate(*early, 10, 20);
    Animate(*late, 30, 40);
    // World x of a part is its own x plus that of its group. Early goes from 0 to 10 in the frames
    // 10 to 20, Late in 30 to 40. "Both" keeps the 10 from Early and then gains from Late: 10 + 5
    // = 15 at frame 35. "Joins with a way" is on its own way until frame 50, so Late doesn't carry
    // it: it stays at 7 at frame 35, not 7 + 5. The new group carries a part only once the
    // movement it had before is over.
    const struct {
        const char* m_name;
        CLitAssyGroup *m_from, *m_to;
        /// First and last frame of its own way
        std::vector<std::int32_t> m_way;
        /// At the frames 10, 15, 20, 30, 35 and 50; as before if there is nothing after
        std::vector<float> m_before, m_after;
    } cases[] = {
        {"Leaves", early.get(), still.get(), {}, {0, 5, 10, 10, 10, 10}, {}},
        {"Joins", still.get(), late.get(), {}, {0, 0, 0, 0, 0, 0}, {0, 0, 0, 0, 5, 10}},
        {"Both", early.get(), late.get(), {}, {0, 5, 10, 10, 10, 10}, {0, 5, 10, 10, 15, 20}},
        {"Leaves with a way", early.get(), still.get(), {30, 40}, {0, 5, 10, 10, 15, 20}, {}},
        {"Joins with a way", still.get(), late.get(), {0, 50}, {2, 3, 4, 6, 7, 10}, {}},
        {"Joins before its way", still.get(), late.get(), {40, 50}, {0, 0, 0, 0, 0, 10}, {}},
    };
    std::vector<LitRef<PlainPart>> parts;
    for (const auto& part : cases) {
        parts.push_back(MakeNamed(part.m_name, part.m_from));
        // An empty way means that the part has no track of its own and moves only with its group.
        if (!part.m_way.empty()) Animate(*parts.back(), part.m_way[0], part.m_way[1]);
    }
    const auto expectMoved = [&](bool isMoved) {
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const auto& [name, from, to, way, before, after] = cases[i];
            std::vector<float> places;
            for (const float time : {10, 15, 20, 30, 35, 50}) {
                m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
                GetRoot().PublishChanges();
                // Rounded to two decimals, so that the lists can be compared for equality despite
                // small errors from interpolation.
                places.push_back(std::round(100 * parts[i]->GetWorldFrame().GetOrigin().x) / 100);
            }
            EXPECT_EQ(places, isMoved && !after.empty() ? after : before) << name;
        }
        m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
    };
    expectMoved(false);
    const std::string before = Describe();
    // One command for each target, so there are two steps in the history and two calls of Undo()
    // and Redo() below.
    for (CLitAssyGroup* const target : {still.get(), late.get()}) {
        LitValue<CLitSelection> selection;
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (cases[i].m_to == target) selection->Add(parts[i].get());
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        move->MoveActors(*selection, target);
        GetHistory().PushCommand(move);
    }
    expectMoved(true);
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(Describe(), before);
    expectMoved(false);
    GetHistory().Redo();
    GetHistory().Redo();
    expectMoved(true);
}

// A part that leaves a turning group has to follow an arc. Keys only at the two ends would take it
// from (100, 0) to (0, 100) in a straight line, which at the middle is just 70.7 from the centre.
TEST_F(LitAssemblyCommandsTest, APartOfATurningGroupGoesOnInItsCircle) {
    const auto wheel = MakeGroup("Wheel"), still = MakeGroup("Still");
    const auto slow = wheel->MakeTimeFunctionModifier();
    auto& function = dynamic_cast<CLitPropEnum&>(*slow->GetProperty());
    // The value 1 makes the movement start and end slowly, so the moved part has to match the
    // uneven speed of the wheel as well as its path.
    function.SetValue(1);
    wheel->SetTimeFunction(&function);
    const auto track = LitMake<CLitTrack>(wheel->MakeLocationModifier());
    track->SetKeyMap(LitMake<CLitKeyMap>());
    for (const auto& [time, axis] : {std::pair(0, sglVec3f(1, 0, 0)), {60, {0, 1, 0}}}) {
        CLitLocation location;
        // The second axis is the first one turned by a quarter: (1, 0, 0) gives (0, 1, 0), and (0,
        // 1, 0) gives (-1, 0, 0). From frame 0 to 60 the wheel thus turns by 90 degrees.
        location.SetFrame(CLitFrame({0, 0, 0}, axis, {-axis.y, axis.x, 0}), false);
        const auto value = LitMake<CLitPropLocation>(track->GetPropertyId());
        value->SetValue(location);
        track->GetKeyMap()->AddKeyValue(time, value);
    }
    m_core->GetKeyframer()->AddTracks({track});
    // Q starts at the same place and stays on the wheel, so it shows where P should be at each
    // frame.
    const auto part = MakeNamed("P", wheel.get()), mark = MakeNamed("Q", wheel.get());
    part->SetLocalFrame(At(100));
    mark->SetLocalFrame(At(100));
    LitValue<CLitSelection> selection;
    selection->Add(part.get());
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, still.get());
    GetHistory().PushCommand(move);
    for (int time = 0; time <= 60; time += 5) {
        m_core->GetKeyframer()->SetTimePos(float(time), nullptr, true);
        GetRoot().PublishChanges();
        const sglVec3f place = part->GetWorldFrame().GetOrigin();
        // At a radius of 100 a distance of 6 is an angle of about 3.4 degrees. The length is held
        // more tightly, to 1, so the part can't leave the circle.
        EXPECT_NEAR(place.distance(mark->GetWorldFrame().GetOrigin()), 0, 6) << time;
        EXPECT_NEAR(place.length(), 100, 1) << time;
    }
}

TEST_F(LitAssemblyCommandsTest, ACopyStartsAndEndsSlowlyWithoutItsSource) {
    const auto source = MakeGroup("A");
    Animate(*source);
    // The source is animated before it is cloned, so the copy moves too, but it must have a time
    // function of its own.
    const LitRef<CLitKAssyGroup> copy = LitClone(*source);
    GetRoot().AddChild(copy.get());
    const LitRef<CLitIModifier> function = copy->MakeTimeFunctionModifier();
    const LitRef<CLitProperty> slow = function->GetProperty();
    dynamic_cast<CLitPropEnum&>(*slow).SetValue(1);
    function->Apply(slow.get());
    m_core->GetKeyframer()->SetTimePos(2, nullptr, true);
    // At frame 2 of 10 the source is still at x = 2, as with even speed. The copy lags behind it,
    // so the change reached the copy alone.
    EXPECT_NEAR(source->GetLocalFrame().GetOrigin().x, 2, 1e-4);
    EXPECT_LT(copy->GetLocalFrame().GetOrigin().x, 1);
}

TEST_F(LitAssemblyCommandsTest, MovedPointsStayWhereTheyAreInSpace) {
    const auto a = MakeGroup("A", nullptr, At(100)), b = MakeGroup("B", nullptr, At(5));
    const auto point = LitMake<CLitActorPoint>(m_core.get());
    a->AddChild(point.get());
    point->SetLocalFrame(At(1, 2, 3));
    LitValue<CLitSelection> selection;
    selection->Add(point.get());
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, b.get());
    GetHistory().PushCommand(move);
    // Without the move the check of the world position would pass for the wrong reason, since the
    // point would still be in A.
    ASSERT_EQ(point->GetParent(), b.get());
    GetRoot().PublishChanges();
    // The point was at 100 + 1 in x and has to stay there, which makes its place in B 101 - 5 =
    // 96.
    EXPECT_EQ(point->GetWorldFrame().GetOrigin(), (sglVec3f{101, 2, 3}));
    GetHistory().Undo();
    EXPECT_EQ(point->GetLocalFrame(), At(1, 2, 3));
}

// A has three places at once: x = 0 at rest, 10 at the current frame and 50 in the view. The part
// lies 1 further in each of them, and the move to B has to keep all three: 1, 11 and 51.
TEST_F(LitAssemblyCommandsTest, MovedPartsStayWhereTheyAreAlsoWhileTheirGroupIsSeenElsewhere) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    // B is shifted by 7 in y, so the part's places within B need y = -7. The expected y of 0 fails
    // if one of them isn't converted.
    const auto a = MakeGroup("A"), b = MakeGroup("B", nullptr, At(0, 7, 0));
    const auto part = MakeNamed("P", a.get());
    part->SetLocalFrame(At(1));
    a->AddNeutralProperty(id);
    Animate(*a);
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    CLitLocation apart;
    apart.SetFrame(At(50), false);
    const auto record = LitMake<CLitPropLocation>(id);
    record->SetValue(apart);
    view->SetRecord(*a, id, record);
    // The move is made while A is away from its rest, so the place at rest can't simply be taken
    // from what is shown now.
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);

    LitValue<CLitSelection> selection;
    selection->Add(part.get());
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, b.get());
    GetHistory().PushCommand(move);
    const auto expectPlace = [&](const char* where, const sglVec3f& place, float x) {
        EXPECT_LT((place - sglVec3f(x, 0, 0)).length(), 1e-4f) << where;
    };
    GetRoot().PublishChanges();
    expectPlace("now", part->GetWorldFrame().GetOrigin(), 11);
    expectPlace("at rest", part->GetWorldFrameAtRest().GetOrigin(), 1);
    // The view had a record for A only. The move has to give the part one of its own, because it
    // no longer follows A there.
    const LitRef<CLitProperty> kept = view->GetRecord(*part, id);
    const auto* const inView = dynamic_cast<const CLitPropLocation*>(kept.get());
    ASSERT_TRUE(inView);
    expectPlace("in the view", part->PointToWorld(inView->GetValue().GetFrame().GetOrigin()), 51);
    m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
    GetRoot().PublishChanges();
    // At frame 0 the part is back at 0 + 1, so it still goes the way that A gave it before.
    expectPlace("at the start", part->GetWorldFrame().GetOrigin(), 1);

    GetHistory().Undo();
    // Undo also takes away the record that the move put into the view.
    EXPECT_FALSE(view->GetRecord(*part, id));
    EXPECT_EQ(ChildNames(*a), "P");
}

TEST_F(LitAssemblyCommandsTest, WhatBelongsToADeletedPartStaysWhereThePartIsAtRest) {
    const auto group = MakeGroup("G");
    const auto part = MakeNamed("P", group.get());
    part->SetLocalFrame(At(1));
    // Gives the group a place at rest, x = 0, that differs from x = 10 at the end of its
    // animation.
    group->AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Location"));
    Animate(*group);
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->SetOwner(part.get());
    const auto label = MakeNamed("L");
    label->AddAnchor(anchor.get());
    // Expects 11 while the part is in the tree at frame 10, and 1, its place at rest, once it is
    // deleted.
    const auto expectAt = [&](float x) {
        GetRoot().PublishChanges();
        EXPECT_EQ(anchor->GetWorldFrame().GetOrigin(), sglVec3f(x, 0, 0));
    };
    CLitSceneManager& scene = *m_core->GetSceneManager();
    // The part is deleted once by itself and once along with its group; the anchor must behave
    // alike in both cases.
    for (CLitAssyNode* const deleted :
         {static_cast<CLitAssyNode*>(part.get()), static_cast<CLitAssyNode*>(group.get())}) {
        // A script may choose the time and delete the part before that has been placed.
        for (const float time : {0.f, 10.f})
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
        const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
        removal->RemoveActor(deleted);
        GetHistory().PushCommand(removal);
        expectAt(1);
        // Taking the label out of the scene and putting it back must not bring the anchor to the
        // animated place.
        scene.RemoveActor(label.get());
        scene.AddActor(label.get());
        expectAt(1);
        GetHistory().Undo();
        expectAt(11);
    }
}

TEST_F(LitAssemblyCommandsTest, CommandsAreMadeByName) {
    const auto* const factory = m_core->GetFluxManager()->GetCommandFactory();
    const auto part = MakeNamed("P", MakeGroup("G").get());
    const auto remove = LitMake<CLitCmdChangeActors>(m_core.get());
    remove->RemoveActors({part.get()});
    const platform::XmlDocument document;
    GetHistory().PushCommand(remove);
    // Saved after the push and before the undo. The undo puts the part back into the tree, so that
    // the command that is read has something to remove.
    remove->SaveXml(document.root());
    GetHistory().Undo();
    const LitRef<CLitCommand> read = factory->Create("CLitCmdChangeActors");
    ASSERT_TRUE(read);
    read->LoadXml(document.documentElement(), m_core->GetObjGlobalServer());
    // The command that was read is never pushed: LoadXml() alone has already taken the part out.
    EXPECT_FALSE(part->GetParent());
    EXPECT_TRUE(factory->Create("CLitCmdTransform"));
}

// Load on demand

class LitCmdLoadOnDemandTest : public LitAssemblyCommandsTest {
protected:
    // Gives each actor an empty geode at once and reports it as completed, so a test can tell
    // loaded from unloaded parts by GetGeode().
    static void LoadGeometry(const LitActorList& actors, LitActorList& completed) {
        for (CLitActor* const actor : actors) {
            actor->SetGeode(sglMake<sglGeode>().get());
            completed.push_back(actor);
        }
    }
    CLitLoadOnDemandManager& GetLoader() { return *m_core->GetLoadOnDemandManager(); }

    LitGeometryLoaderRegistrar m_loader{&LoadGeometry};
};

/// A file holds a part and another file.
const LitModelReaderRegistrar s_reader(
    {"nested"}, [](CLitSceneManager& scene, LitModelLoad& load) -> std::unique_ptr<CLitDBRoot> {
        // A null result tells the caller that the file could not be read. Other paths give the
        // same content, a part P and a group G.
        if (load.m_model.m_path == "/missing.nested") return nullptr;
        const auto part = LitMake<PlainPart>(scene.GetVornic());
        part->SetName("P");
        part->SetGeode(sglMake<sglGeode>().get());
        const auto group = LitMake<CLitKAssyGroup>(scene.GetVornic());
        group->SetName("G");
        for (CLitKAssyGroup* const node : {static_cast<CLitKAssyGroup*>(part.get()), group.get()}) {
            // The path is the parent's ident and the node's name, such as A.P or A.G. Nodes whose
            // path isn't needed are left out of both the tree and the list of branches.
            const QString path = load.m_pParent->GetIdent() + u'.' + node->GetName();
            if (!scene.GetVornic()->GetLoadOnDemandManager()->IsPathNeeded(path)) continue;
            load.m_pParent->AddChild(node);
            load.m_branches.push_back(node);
        }
        // G is itself an instance of a file that isn't loaded yet. Files thus nest without end,
        // and reading stops only because G is left unread until something asks for what it holds.
        group->SetInstance("b.nested", "/b.nested", true, false);
        return std::make_unique<CLitDBRoot>();
    });

TEST_F(LitCmdLoadOnDemandTest, UndoUnloadsWhatWasNotThere) {
    const auto group = MakeGroup("A");
    const auto there = MakeNamed("P1", group.get()), missing = MakeNamed("P2", group.get());
    // Only P2 is unloaded, so the command finds one part of the group with geometry and one
    // without.
    GetLoader().UnloadGroups({missing.get()}, false);
    EXPECT_FALSE(missing->GetGeode());
    const auto load = LitMake<CLitCmdLoadOnDemand>(&GetLoader());
    load->AddGroupsToLoad({group});
    GetHistory().PushCommand(load);
    EXPECT_TRUE(missing->GetGeode());
    GetHistory().Undo();
    // P1 had its geometry before the command ran, so undo must not unload it.
    EXPECT_TRUE(there->GetGeode());
    EXPECT_FALSE(missing->GetGeode());
    GetHistory().Redo();
    EXPECT_TRUE(missing->GetGeode());
    // Without a loader Apply() reports failure.
    EXPECT_FALSE(LitMake<CLitCmdLoadOnDemand>(nullptr)->Apply());
}

TEST_F(LitCmdLoadOnDemandTest, AViewPutsUnloadedPartsBackIntoTheScene) {
    const auto part = MakeNamed("P", &GetRoot());
    GetLoader().UnloadGroups({part.get()}, false);
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    view->AddToState(LIT_MODE_SHOWN, part.get());
    const auto load = LitMake<CLitCmdLoadOnDemand>(&GetLoader());
    // No groups are added to the command; what to load comes from the view alone.
    load->SetView(view);
    EXPECT_TRUE(load->Apply());
    EXPECT_TRUE(part->GetGeode());
    EXPECT_TRUE(GetScene().IsRegistered(part.get()));
}

TEST_F(LitCmdLoadOnDemandTest, AViewBringsWhatItShows) {
    const auto shown = MakeGroup("A"), other = MakeGroup("B");
    // A and B are instances of the same file, so loading for A could easily fill B as well.
    for (const auto& group : {shown, other})
        group->SetInstance("a.nested", "/a.nested", true, false);
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    // Names a part two files down, before it exists. Reading a.nested for A gives A.P and A.G, and
    // only reading b.nested for A.G gives A.G.P.
    view->AddHandleToState(LIT_MODE_SHOWN, m_core->GetObjGlobalServer()->GetHandle("A.G.P"));
    const auto load = LitMake<CLitCmdLoadOnDemand>(&GetLoader());
    load->SetView(view);
    EXPECT_TRUE(load->Apply());
    CLitModifiable* const part = m_core->GetObjGlobalServer()->FindModifiable("A.G.P");
    ASSERT_TRUE(part);
    // The handle made from the path has to stand for the part that was loaded later.
    EXPECT_TRUE(view->StateContains(LIT_MODE_SHOWN, dynamic_cast<CLitKAssyGroup*>(part)));
    // A file isn't read again for the next view.
    EXPECT_TRUE(m_core->GetObjGlobalServer()->FindModifiable("A.P"));
    // Neither the other instance nor what lies deeper.
    EXPECT_FALSE(other->HasChildren());
    EXPECT_FALSE(m_core->GetObjGlobalServer()->FindModifiable("A.G.G.P"));
    // The paths guide this one load only. If they were left behind, the next load would skip nodes
    // that aren't on them.
    EXPECT_TRUE(GetLoader().m_neededPaths.empty() && GetLoader().m_prefixPaths.empty());
    EXPECT_TRUE(GetLoader().m_bShowLoaded);
}

TEST_F(LitCmdLoadOnDemandTest, ProductsAreInsertedAndCopied) {
    {
        ScriptedPrompts prompts;
        // With only a path given, the call shows one prompt and inserts nothing.
        EXPECT_FALSE(GetScene().InsertProduct("/a.nested"));
        EXPECT_EQ(prompts.texts.size(), 1);
    }
    EXPECT_FALSE(GetScene().InsertProduct("/missing.nested", nullptr, "X", true));
    // A file that can't be read leaves no empty group in the tree.
    EXPECT_FALSE(GetRoot().HasChildren());

    CLitKAssyGroup* const product = GetScene().InsertProduct("/a.nested", nullptr, "X", true);
    ASSERT_TRUE(product);
    // The display name comes from the file name without its ending, while the X that was passed
    // becomes the name, as the ident below shows.
    EXPECT_EQ(product->GetDisplayName(), "a");
    EXPECT_EQ(product->GetInstanceOfPath(), "/a.nested");
    ASSERT_TRUE(product->FindChild(u"P"));
    EXPECT_TRUE(GetScene().IsRegistered(product->FindChild(u"P")->AsActor()));

    const auto group = MakeGroup("H");
    CLitKAssyGroup* const copy = GetScene().InsertProduct("/a.nested", group.get(), "X", true);
    ASSERT_TRUE(copy);
    // The name X is in use below the root, but it may be used again here because the ident
    // includes the parent.
    EXPECT_EQ(copy->GetIdent(), "H.X");
    // The second product has a P of its own and doesn't share the one of the first.
    EXPECT_TRUE(copy->FindChild(u"P") && copy->FindChild(u"P") != product->FindChild(u"P"));
}

} // namespace
