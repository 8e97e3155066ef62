/*
 * Opens a freshly written sample for each test, changes it by commands, by moving the time or by
 * inserting and merging files, and checks what comes of it. The undo tests compare the edited
 * document with a second one opened from the same file, while the others look at counts, names,
 * places or camera frames. The fixture shares the path, the open document and the list of actors
 * found at the start. Where places or frames are read, the scene root is fetched after the time or
 * view was set, so that they belong to that moment.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdLoadOnDemand.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/samples/SampleDocument.h"

namespace {

/// The sample, opened from a package, and what happens to it.
class EditedSampleTest : public testing::Test {
protected:
    // A failed assertion here keeps the test body from running, so the tests can index m_actors
    // without asking whether it is filled. The list is taken once: parts that are inserted later
    // are not in it.
    void SetUp() override {
        ASSERT_TRUE(WriteSample(m_path));
        m_core = OpenDocument(m_path);
        m_core->GetSceneManager()->GetAllActors(m_actors);
        ASSERT_GT(m_actors.size(), 50u);
    }
    // The file is the reference, so a test that calls this must not have saved over m_path before.
    void ExpectUnchanged() {
        m_core->GetSceneManager()->GetSceneRoot();
        ExpectSameDocument(*OpenDocument(m_path), *m_core, 0);
    }
    // Looks at the actors of the start, whatever was inserted since, and counts those whose geode
    // is not null.
    std::size_t CountLoaded() const {
        return std::size_t(std::ranges::count_if(m_actors, &CLitActor::GetGeode));
    }

    // The order matters: m_path is made from m_folder, and as members go in reverse order, the
    // fixture lets go of the document before the folder is deleted.
    QTemporaryDir m_folder;
    QString m_path = m_folder.filePath("sample.vrk");
    LitRef<CLitVornic> m_core;
    LitActorList m_actors;
};

} // namespace

TEST_F(EditedSampleTest, removed_parts_come_back_as_they_were) {
    const auto remove = LitMake<CLitCmdChangeActors>(m_core.get());
    std::vector<CLitAssyNode*> parts;
    // Takes the actors 0, 2, 4 and so on, then the first child of the root, so one command has to
    // deal with nodes from different places in the tree.
    for (std::size_t i = 0; i < m_actors.size(); i += 2)
        parts.push_back(m_actors[i]);
    parts.push_back(m_core->GetSceneManager()->GetAssyRoot()->GetFirstChild());
    remove->RemoveActors(parts);
    m_core->GetCommandManager()->PushCommand(remove);
    m_core->GetCommandManager()->Undo();
    ExpectUnchanged();
    // The second round shows that Redo leaves behind what the next Undo needs, not just that the
    // first Undo works.
    m_core->GetCommandManager()->Redo();
    m_core->GetCommandManager()->Undo();
    ExpectUnchanged();
}

TEST_F(EditedSampleTest, moved_parts_come_back_as_they_were) {
    CLitAssyGroup* const root = m_core->GetSceneManager()->GetAssyRoot();
    LitValue<CLitSelection> selection;
    // Every third actor goes directly below the root in a single command, so Undo has to find the
    // former parent of each one again.
    for (std::size_t i = 0; i < m_actors.size(); i += 3)
        selection->Add(m_actors[i]);
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, root);
    m_core->GetCommandManager()->PushCommand(move);
    m_core->GetCommandManager()->Undo();
    ExpectUnchanged();
}

// As when pictures of the steps have just been made.
TEST_F(EditedSampleTest, distances_are_saved_as_they_are_at_rest_also_before_a_frame_is_drawn) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    // Goes to the end, brings the scene there, and returns to 0. The scene root is not fetched
    // after the return, so the save itself has to arrive at the distance at rest instead of
    // writing the one from the end.
    keyframer.SetTimePos(float(keyframer.GetLastKeyTime()), nullptr, true);
    m_core->GetSceneManager()->GetSceneRoot();
    keyframer.SetTimePos(0, nullptr, true);
    const QString path = m_folder.filePath("saved.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QString text = QString::fromUtf8(file.readAll());
    // Finds the measurement by its identifier, then the first text after it. Section 1 between
    // quotation marks is what stands within the first pair, here the number with its unit.
    const qsizetype measurement = text.indexOf(" Ident=\"Measurement1\"");
    const QString label = text.mid(text.indexOf("<Text.String", measurement));
    EXPECT_EQ(label.section(u'"', 1, 1).toStdString(), "250.50 mm");
}

TEST_F(EditedSampleTest, unloaded_parts_are_loaded_from_the_file) {
    CLitLoadOnDemandManager& loader = *m_core->GetLoadOnDemandManager();
    CLitKAssyRoot* const root = m_core->GetSceneManager()->GetAssyRoot();
    const std::size_t loaded = CountLoaded();
    // The actors stay in m_actors and only their geometry goes, which is why the same count can be
    // taken before, between and after.
    loader.UnloadGroups({root}, false);
    EXPECT_LT(CountLoaded(), loaded);
    const auto load = LitMake<CLitCmdLoadOnDemand>(&loader);
    load->AddGroupToLoad(root);
    // The count is compared right after the push, so the command has to have loaded everything by
    // the time PushCommand returns.
    m_core->GetCommandManager()->PushCommand(load);
    EXPECT_EQ(CountLoaded(), loaded);
}

TEST_F(EditedSampleTest, products_are_inserted_from_files) {
    CLitSceneManager& scene = *m_core->GetSceneManager();
    const std::size_t count = m_actors.size();
    // The document receives its own file as a product, so what comes in resembles parts that are
    // already there.
    CLitKAssyGroup* const product = scene.InsertProduct(m_path, nullptr, QString(), true);
    ASSERT_TRUE(product);
    std::vector<CLitActor*> inserted;
    product->CollectActors(inserted);
    // A loose bound: with 60 actors at the start, more than 30 have to come in.
    EXPECT_GT(inserted.size(), count / 2);
    EXPECT_TRUE(inserted.front()->GetGeode());
    EXPECT_FALSE(product->HasUnloadedContent());
}

TEST_F(EditedSampleTest, an_inserted_product_is_named_after_its_root_or_its_file) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("pump.vrk");
    // A root called "Root" counts as unnamed and the product takes the file's base name, "pump"
    // from pump.vrk; another name is kept. Both rounds write to the same path, the second over the
    // first.
    for (const auto& [root, name] :
         {std::pair("Root", "pump"), std::pair("Fuel pump", "Fuel pump")}) {
        const LitRef<CLitVornic> product = MakeDocument();
        CLitKAssyRoot& top = *product->GetSceneManager()->GetAssyRoot();
        top.SetDisplayName(root);
        top.AddNeutralProperty(IdOf(u"Actor.Name"));
        AddPart(*product, top, "P", "Part", 0);
        ASSERT_TRUE(product->GetIOManager()->SaveByExtension(QString(), path, QString()));
        const CLitKAssyGroup* const group =
            m_core->GetSceneManager()->InsertProduct(path, nullptr, QString(), true);
        ASSERT_TRUE(group);
        EXPECT_EQ(group->GetDisplayName().toStdString(), name);
    }
}

TEST_F(EditedSampleTest, documents_that_are_merged_twice_mean_their_own_objects) {
    // The first actor gets a text that refers to the second by identifier. If merging renamed the
    // objects but not the text, the copies would go on naming the original.
    const auto text = LitMake<CLitPropString>(u"Actor.ToolTip");
    text->SetValue(QStringLiteral("$(%1#Actor.Name)").arg(m_actors[1]->GetIdent()));
    m_actors.front()->SetNeutralValue(text.get());
    // Saved over the sample, so that the text is in the file that is merged.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension(m_path, m_path, QString()));
    // With the document that is already open this makes three copies of everything.
    for (int time = 0; time < 2; ++time) {
        m_core->GetIOManager()->OpenModel(m_path);
        m_core->GetSceneManager()->UpdateScene();
    }
    // What comes later is named apart.
    const auto copyOf = [](const QString& ident) {
        // Takes the first part of the identifier and what follows its tilde: "a~2.b" gives "2",
        // and "a.b" gives an empty text, which stands for the original.
        return ident.section(u'.', 0, 0).section(u'~', 1).toStdString();
    };
    LitActorList actors;
    m_core->GetSceneManager()->GetAllActors(actors);
    // References per copy: owners of anchors, members of groups and targets of texts, each under
    // the mark that copyOf returns.
    std::map<std::string, int> attached, grouped, named;
    for (CLitActor* const actor : actors) {
        const auto* const own =
            dynamic_cast<const CLitPropString*>(actor->GetNeutralProperty(text->GetID()));
        // Cuts the identifier out of the formula: "$(a~2.b#Actor.Name)" gives "a~2.b". Actors
        // without such a text give an empty one and are passed over.
        if (const QString target = own ? own->GetValue().section(u'(', 1).section(u'#', 0, 0) : "";
            !target.isEmpty()) {
            ++named[copyOf(target)];
            EXPECT_EQ(copyOf(target), copyOf(actor->GetIdent()));
        }
        std::vector<CLitAnchor*> anchors;
        actor->GetAnchors(anchors);
        for (const CLitAnchor* const anchor : anchors)
            if (const auto* const owner = dynamic_cast<const CLitActor*>(anchor->GetOwner())) {
                ++attached[copyOf(owner->GetIdent())];
                EXPECT_EQ(copyOf(owner->GetIdent()), copyOf(actor->GetIdent()))
                    << actor->GetDisplayName().toStdString();
            }
    }
    for (const LitRef<CLitSelection>& group : m_core->GetSelectionManager()->GetGroups())
        for (const auto& member : group->GetObjects())
            if (!group->IsFamily()) ++grouped[copyOf(member->GetIdent())];
    // Each kind of reference has to occur in all three copies and equally often. A reference that
    // slipped to another copy would raise one count and lower another.
    for (const auto& counts : {attached, grouped, named}) {
        EXPECT_EQ(counts.size(), 3u);
        for (const auto& [copy, count] : counts)
            EXPECT_EQ(count, counts.begin()->second) << copy;
    }
}

TEST_F(EditedSampleTest, the_animation_of_an_inserted_product_begins_at_the_present_time) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    // Fetches the scene root first, so that the world frames are those of the time that was set
    // last.
    const auto placesOf = [this](CLitAssyGroup& product) {
        m_core->GetSceneManager()->GetSceneRoot();
        std::vector<CLitActor*> parts;
        product.CollectActors(parts);
        std::vector<sglVec3f> places;
        for (const CLitActor* part : parts)
            places.push_back(part->GetWorldFrame().GetOrigin());
        return places;
    };
    CLitSceneManager& scene = *m_core->GetSceneManager();
    // The first insertion comes before the time is moved and gives the places to compare with. The
    // length is read after it, so it already covers that product.
    const auto atRest = placesOf(*scene.InsertProduct(m_path, nullptr, QString(), true));
    const std::int32_t length = keyframer.GetLastKeyTime();

    keyframer.SetTimePos(500, nullptr, true);
    CLitKAssyGroup* const product = scene.InsertProduct(m_path, nullptr, QString(), true);
    const auto places = placesOf(*product);
    // The loop uses one index for both lists, which needs equal sizes and the same order of parts
    // in both products.
    ASSERT_EQ(places.size(), atRest.size());
    for (std::size_t i = 0; i < places.size(); ++i)
        EXPECT_NEAR((places[i] - atRest[i]).length(), 0, 1e-3) << i;
    // The animation is shifted as a whole: with a length of 1200 the last key has to lie at 1700.
    EXPECT_EQ(keyframer.GetLastKeyTime(), 500 + length);
}

TEST_F(EditedSampleTest, a_copy_of_a_changed_product_moves_like_that_from_where_it_is_inserted) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    CLitSceneManager& scene = *m_core->GetSceneManager();
    // The time is set before the insertion because the present time decides where the product's
    // animation begins.
    const auto insertAt = [&](int time) {
        keyframer.SetTimePos(float(time), nullptr, true);
        CLitKAssyGroup* const product = scene.InsertProduct(m_path, nullptr, "motor", true);
        EXPECT_TRUE(product);
        return product;
    };
    // Leaves the keyframer at the given time and returns copies of the places, so results for
    // different times can be held side by side. The first part of each identifier is dropped:
    // "motor~1.axle.pin" becomes "axle.pin", and parts of different copies meet under one key.
    const auto placesAt = [&](CLitAssyGroup& product, int time) {
        keyframer.SetTimePos(float(time), nullptr, true);
        scene.GetSceneRoot();
        std::vector<CLitActor*> parts;
        product.CollectActors(parts);
        std::map<QString, sglVec3f> places;
        for (const CLitActor* part : parts)
            if (!part->IsSpecialActor())
                places[part->GetIdent().section(u'.', 1)] = part->GetWorldFrame().GetOrigin();
        return places;
    };
    constexpr int FIRST = 300;
    CLitKAssyGroup& first = *insertAt(FIRST);
    std::vector<CLitActor*> parts;
    first.CollectActors(parts);
    // From here on the first product differs from the one in the file.
    test::ChangeValue<CLitPropString>(*parts.front(), u"Actor.Name", QStringLiteral("Changed"));
    // Has to be read before further copies come in, as one inserted at 400 would move the last
    // key. With a last key at 1300 the length is 1000.
    const int length = keyframer.GetLastKeyTime() - FIRST;
    // Takes the time at which the first product's motion begins now. Copies are inserted at, after
    // and before FIRST and at 0, and each is compared at four moments of its own motion: with a
    // beginning of 300, a copy inserted at 100 is seen at 100 + moment and the first at 300 +
    // moment.
    const auto expectCopies = [&](int beginning) {
        for (const int time : {FIRST, 400, 100, 0}) {
            CLitKAssyGroup& copy = *insertAt(time);
            for (const int moment : {0, length / 3, length / 2, length}) {
                auto expected = placesAt(first, beginning + moment);
                const auto places = placesAt(copy, time + moment);
                EXPECT_GT(places.size(), 50u);
                for (const auto& [part, place] : places)
                    EXPECT_NEAR((place - expected[part]).length(), 0, 1e-2)
                        << qPrintable(part) << ", " << beginning << ", " << time << " + " << moment;
            }
        }
    };
    expectCopies(FIRST);

    // The same after the keys were moved.
    std::vector<CLitAssyNode*> nodes;
    first.CollectNodes(nodes);
    // Shifts the keys of all nodes of the first product by -300, so its motion begins at 0. Copies
    // made afterwards still have to begin where they are inserted.
    const auto move = LitMake<CLitCmdChangeKeys>(&keyframer);
    move->ShiftObjectTracks({nodes.begin(), nodes.end()}, -FIRST);
    m_core->GetCommandManager()->PushCommand(move);
    expectCopies(0);
}

TEST_F(EditedSampleTest, all_pictures_are_as_they_were_once_another_vertical_axis_was_tried) {
    // This test uses a document of its own, which has a viewport before the model is opened, and
    // takes only the file from the fixture.
    const LitRef<CLitVornic> core = MakeDocument();
    const auto viewport = LitMake<CLitViewport>();
    CLitViewportManager& manager = *core->GetViewportManager();
    manager.AddViewport(viewport.get());
    // Without smoothing the camera is at its goal at once, so see() doesn't read a frame from
    // halfway.
    manager.SetCameraSmoothTime(0);
    core->GetIOManager()->OpenModel(m_path);
    core->GetSceneManager()->UpdateScene();
    CLitUICommands commands(viewport.get(), core.get());
    const auto see = [&](int view) {
        commands.GoToView(view);
        core->GetSceneManager()->GetSceneRoot();
        return viewport->GetCamera()->GetFrame();
    };
    const int count = int(manager.GetViews().GetCount());
    std::vector<CLitFrame> former;
    // All frames are noted before the axis is touched for the first time.
    for (int view = 0; view < count; ++view)
        former.push_back(see(view));
    // Some show parts elsewhere.
    for (int shown = 0; shown < count; ++shown)
        for (const std::uint32_t axis : {0, 1, 2}) {
            // Each axis is tried once from each view: with 5 views and shown = 4 the axes 0, 1 and
            // 2 are set in the views 4, 0 and 1.
            see((shown + int(axis)) % count);
            const LitEditsSettings settings;
            const auto vertical = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
            vertical->SetValue(axis);
            const auto change = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
            change->GetMap().SetProperty(viewport.get(), vertical);
            core->GetCommandManager()->PushCommand(change);
        }
    // Nothing was undone and axis 2 was set last, so going to a view has to bring its frame back
    // by itself.
    for (int view = 0; view < count; ++view)
        EXPECT_TRUE(see(view).IsNearTol(former[std::size_t(view)], 0.1)) << view;
    // The manager was given a plain pointer, so the viewport is taken out before the local
    // references go.
    manager.RemoveViewport(viewport.get());
}
