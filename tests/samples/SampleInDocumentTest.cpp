/*
 * These tests check that a document whose groups stand for the sample file holds the sample's
 * content once per group, and keeps it through saving, editing, undoing, moving and late loading.
 * The suite writes the sample once into a temporary folder. A test then writes a small outer
 * document beside it, opens it and usually compares it with the sample or with a saved and
 * reopened copy. Whether a group still refers to the product file or has content of its own is
 * read from its instance path. All tests share the folder, so they may overwrite the outer files
 * but must leave the sample's files as they are.
 */
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/samples/SampleDocument.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace {

constexpr float ROUNDING = 0.002f;

// Puts the group in front of each ident, since that is how the sample's nodes are addressed inside
// an outer document: "Text1" below "left" becomes "left.Text1". An empty set stays empty, so a
// view state without idents is expected to have none in the outer document either.
std::set<QString> Below(const QString& group, const std::set<QString>& idents) {
    std::set<QString> below;
    for (const QString& ident : idents)
        below.insert(group + u'.' + ident);
    return below;
}

/// The sample as a file, and documents that consist of it.
class SampleInDocumentTest : public testing::Test {
protected:
    // Runs once before the first test. Both formats are saved from the same document, so a test
    // can swap one file for the other and expect the same content.
    static void SetUpTestSuite() {
        const LitRef<CLitVornic> core = MakeSample();
        s_folder = std::make_unique<QTemporaryDir>();
        for (const char* name : {"motor.vrk", "motor.vrkXml"})
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, s_folder->filePath(name), {}));
    }
    // Destroying the QTemporaryDir also deletes the folder with everything that the tests saved in
    // it.
    static void TearDownTestSuite() { s_folder.reset(); }

    static QString At(const QString& name) { return s_folder->filePath(name); }
    /// A document with groups that stand for the file.
    static QString WriteOuter(const QByteArray& file, std::initializer_list<const char*> groups) {
        // The groups are written without children, so whatever is found below them after opening
        // has come from the file they name. No groups at all gives an empty root.
        QByteArray tree;
        for (const char* const group : groups)
            tree += QByteArray("<CLitAssyGroup Ident=\"") + group + "\" IsInstanceOf=\"" + file +
                    "\"/>";
        // Each call truncates and replaces the same outer.vrkXml. The QFile is closed when the
        // function returns, so the text is on disk before the caller opens the path.
        QFile outer(At("outer.vrkXml"));
        EXPECT_TRUE(outer.open(QIODevice::WriteOnly));
        outer.write("<DocumentVRK Version=\"6.11\"><Server Type=\"CLitServerModifiable\">"
                    "<CLitAssyRoot Ident=\"-1\">" +
                    tree + "</CLitAssyRoot></Server></DocumentVRK>");
        return outer.fileName();
    }
    // The extension in the name picks the format. The document passed in stays open and unchanged
    // by the reopening, so a test can compare it with the result or go on editing it.
    static LitRef<CLitVornic> SaveAndOpen(const CLitVornic& core, const QString& name) {
        EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, At(name), {}));
        const LitRef<CLitVornic> again = OpenDocument(At(name));
        EXPECT_EQ(ErrorsOf(*again), "");
        return again;
    }
    /// Without the content of its groups.
    static LitRef<CLitVornic> OpenLater(const QString& path) {
        // The preference belongs to a singleton and would affect the tests that follow, so it is
        // set back to true right after opening. The check below needs a group named "left" in the
        // document.
        CLitVornicPreferences::GetInstance().SetLoadProduct(false);
        const LitRef<CLitVornic> core = OpenDocument(path);
        CLitVornicPreferences::GetInstance().SetLoadProduct(true);
        EXPECT_FALSE(Find(*core, "left")->AsGroup()->HasChildren());
        return core;
    }
    static CLitAssyNode* Find(const CLitVornic& core, const QString& path) {
        return core.GetSceneManager()->FindNodeByPath(path);
    }
    /// The first part below a group.
    static CLitActor* FindPart(const CLitVornic& core, const QString& group) {
        // Special actors are passed over. The result is null if the group holds nothing else, for
        // example because its content has not been loaded yet.
        LitActorList actors;
        Find(core, group)->AsGroup()->CollectActors(actors);
        const auto part = std::ranges::find_if_not(actors, &CLitActor::IsSpecialActor);
        return part == actors.end() ? nullptr : *part;
    }
    /// Something that animation can hold, and something that it can't.
    static void Edit(CLitVornic& core, CLitActor* part) {
        // Both properties go into one command, so a single Undo takes back the whole edit. The
        // tests that count their undo steps rely on this.
        const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        const auto set = [&](const QString& name, const QString& value) {
            const auto text = LitMake<CLitPropString>(name);
            text->SetValue(value);
            text->SetChanged(true);
            command->GetMap().SetProperty(part, text);
        };
        set("Actor.Name", "Mine");
        set("Actor.BomId", "47");
        core.GetCommandManager()->PushCommand(command);
    }
    /// One that shows parts of the group.
    static CLitView* FindView(const CLitVornic& core, const QString& group) {
        // The idents are sorted, and only the smallest one is looked at, which is enough as long
        // as a view shows parts of a single group. The dot keeps "left" from matching a group such
        // as "left2". Views that show nothing are skipped.
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
            const std::set<QString> shown = same::ListIdents(view->GetActorState(LIT_MODE_SHOWN));
            if (!shown.empty() && shown.begin()->startsWith(group + u'.')) return view.get();
        }
        return nullptr;
    }
    // True while the group still names a product file. Once its content has become the document's
    // own, the path is empty.
    static bool IsReference(const CLitVornic& core, const QString& group) {
        return !Find(core, group)->AsGroup()->GetInstanceOfPath().isEmpty();
    }

    static inline std::unique_ptr<QTemporaryDir> s_folder;
};

/// Views, groups and hot spots of the sample, as they are in a group that stands for it.
void ExpectContent(const CLitVornic& sample, const CLitVornic& outer,
                   std::initializer_list<QString> groups) {
    // Expects the outer views group by group, in the order of the groups given, and within each
    // group in the sample's order. With three views and two groups, the fourth outer view must
    // match the sample's first one below the second group. The size is asserted first because the
    // iterator is advanced without a check of its own.
    const std::vector<const CLitView*> views = same::ListViews(sample);
    const std::vector<const CLitView*> outerViews = same::ListViews(outer);
    ASSERT_EQ(outerViews.size(), views.size() * groups.size());
    // Display names repeat from group to group, but the internal names must differ across the
    // whole outer document. An insert that finds its name already there fails the test.
    std::set<QString> names;
    auto next = outerViews.begin();
    for (const QString& group : groups)
        for (const CLitView* const view : views) {
            SCOPED_TRACE((group + u' ' + view->GetDisplayName()).toStdString());
            EXPECT_EQ((*next)->GetDisplayName(), view->GetDisplayName());
            EXPECT_TRUE(names.insert((*next)->GetName()).second);
            for (int state = 0; state < CLitView::STATE_COUNT; ++state) {
                EXPECT_EQ(same::ListIdents((*next)->GetActorState(state)),
                          Below(group, same::ListIdents(view->GetActorState(state))));
                EXPECT_TRUE((*next)->GetActorState(state).m_handles.empty());
            }
            // Only the number of object sets is compared here, not what is in them.
            EXPECT_EQ((*next)->GetPropertyMap().GetObjectSets().size(),
                      view->GetPropertyMap().GetObjectSets().size());
            EXPECT_TRUE((*next)->GetPropertyMap().GetNamedSets().empty());
            ++next;
        }

    // Multisets, because two selections may have the same members and must then be found twice.
    // The order of the selections does not matter. Families are left out on both sides.
    std::multiset<std::set<QString>> expected, found;
    for (const LitRef<CLitSelection>& selection : sample.GetSelectionManager()->GetGroups())
        for (const QString& group : groups)
            if (!selection->IsFamily())
                expected.insert(Below(group, same::ListMembers(*selection)));
    for (const LitRef<CLitSelection>& selection : outer.GetSelectionManager()->GetGroups())
        if (!selection->IsFamily()) found.insert(same::ListMembers(*selection));
    // Without this, a sample that has lost its groups would match an outer document without any.
    EXPECT_FALSE(expected.empty());
    EXPECT_EQ(found, expected);
}

/// Each hot spot leads to a view of its own sub-assembly.
void ExpectOwnLinks(const CLitVornic& core) {
    for (const LitRef<CLitSelection>& selection : core.GetSelectionManager()->GetGroups()) {
        const auto* const hotSpot = dynamic_cast<const CLitSelectionHotSpot*>(selection.get());
        if (!hotSpot) continue;
        const auto property = hotSpot->GetPropertyById(IdOf(u"Link"));
        const auto* const link = dynamic_cast<const CLitProp<CLitLink>*>(property.get());
        ASSERT_TRUE(link);
        const QString target = link->GetValue().m_strValue.section("://", 1);
        const CLitView* const view = core.GetViewportManager()->FindViewByReference(target);
        ASSERT_TRUE(view) << qPrintable(target);
        // The first section of an ident is the group: "left.Text1" gives "left". A hot spot below
        // "left" that led to the view of "right" would be caught here, although the view itself
        // exists.
        const QString group = (*hotSpot->GetObjects().begin())->GetIdent().section(u'.', 0, 0);
        const auto shown = same::ListIdents(view->GetActorState(LIT_MODE_SHOWN));
        ASSERT_FALSE(shown.empty());
        EXPECT_EQ(shown.begin()->section(u'.', 0, 0), group);
    }
}

} // namespace

// The sample is named without a folder, so it has to be found beside the outer document. Both
// formats are measured against the same opened sample.
TEST_F(SampleInDocumentTest, brings_its_views_groups_and_hot_spots) {
    const LitRef<CLitVornic> sample = OpenDocument(At("motor.vrk"));
    for (const char* const file : {"motor.vrkXml", "motor.vrk"}) {
        SCOPED_TRACE(file);
        const LitRef<CLitVornic> outer = OpenDocument(WriteOuter(file, {"left", "right"}));
        EXPECT_EQ(ErrorsOf(*outer), "");
        ExpectContent(*sample, *outer, {"left", "right"});
        ExpectOwnLinks(*outer);
    }
}

// Starts from an empty root and inserts the same file twice under the same name. The idents that
// the groups get are not known beforehand, so they are read from the tree, whose order is also the
// order expected of the views.
TEST_F(SampleInDocumentTest, brings_them_each_time_that_it_is_inserted) {
    const LitRef<CLitVornic> sample = OpenDocument(At("motor.vrk"));
    const LitRef<CLitVornic> outer = OpenDocument(WriteOuter("motor.vrkXml", {}));
    for (int i = 0; i < 2; ++i)
        ASSERT_TRUE(
            outer->GetSceneManager()->InsertProduct(At("motor.vrk"), nullptr, "motor", true));
    std::vector<QString> groups;
    for (const CLitAssyNode& node : outer->GetSceneManager()->GetAssyRoot()->GetChildren())
        if (!node.IsActor()) groups.push_back(node.GetIdent());
    ASSERT_EQ(groups.size(), 2u);
    ExpectContent(*sample, *outer, {groups[0], groups[1]});
}

TEST_F(SampleInDocumentTest, comes_back_from_every_format) {
    const LitRef<CLitVornic> outer = OpenDocument(WriteOuter("motor.vrkXml", {"left", "right"}));
    // Unchanged, it stays a document of its own.
    const LitRef<CLitVornic> unchanged = SaveAndOpen(*outer, "unchanged.vrkXml");
    EXPECT_TRUE(IsReference(*unchanged, "left"));
    ExpectSameDocument(*outer, *unchanged, ROUNDING);

    // A changed name and BOM id can be kept beside the reference, so the group remains one.
    // Removing an actor cannot, so "left" takes over its content while "right", which was not
    // touched, still refers to the file.
    CLitActor* const part = FindPart(*outer, "left");
    ASSERT_TRUE(part);
    Edit(*outer, part);
    EXPECT_TRUE(IsReference(*outer, "left"));
    ExpectSameDocument(*outer, *SaveAndOpen(*outer, "changed.vrkXml"), ROUNDING);
    const auto removal = LitMake<CLitCmdChangeActors>(outer.get());
    removal->RemoveActor(Find(*outer, "left.Text1"));
    outer->GetCommandManager()->PushCommand(removal);
    EXPECT_FALSE(IsReference(*outer, "left"));
    EXPECT_TRUE(IsReference(*outer, "right"));
    // The same edited document is saved in each format, so a loss in one cannot carry over to the
    // next.
    for (const char* const name : {"edited.vrk", "edited.vrkXml", "edited.vrkProj"}) {
        SCOPED_TRACE(name);
        ExpectSameDocument(*outer, *SaveAndOpen(*outer, name), ROUNDING);
    }
    // The first Undo brings back the removed text, the second takes back the edit of the part.
    // After that the group must be a reference again and match the copy saved before any change.
    outer->GetCommandManager()->Undo();
    outer->GetCommandManager()->Undo();
    EXPECT_TRUE(IsReference(*outer, "left"));
    ExpectSameDocument(*unchanged, *SaveAndOpen(*outer, "undone.vrkXml"), ROUNDING);
}

TEST_F(SampleInDocumentTest, is_linked_again_when_it_comes_back_in_a_package) {
    const QString path = WriteOuter("motor.vrkXml", {"left", "right"});
    // The package goes into a subfolder, while the document saved from it later lands beside the
    // sample again, where the products can be linked.
    QDir(s_folder->path()).mkdir("sent");
    LitRef<CLitVornic> core = OpenDocument(path);
    Edit(*core, FindPart(*core, "left"));
    core = SaveAndOpen(*core, "sent/outer.vrk");
    // In the package the groups carry their content themselves.
    EXPECT_FALSE(IsReference(*core, "left"));
    // Somebody goes on with it, and somebody else.
    Edit(*core, FindPart(*core, "right"));
    // A second round through the package, with an edit in the other group, shows that the way back
    // to the product survives more than one save.
    core = SaveAndOpen(*core, "sent/outer.vrk");
    LitRef<CLitVornic> again = SaveAndOpen(*core, "outer.vrkXml");
    for (const char* const group : {"left", "right"})
        EXPECT_TRUE(IsReference(*again, group)) << group;
    ExpectSameDocument(*core, *again, ROUNDING);
    EXPECT_EQ(FindPart(*again, "right")->GetBomId(), "47");
    // With both groups linked, the geometry stays in the product's file. A missing file has size 0
    // and passes as well.
    EXPECT_LT(QFileInfo(At("outer.vrkGeom")).size(), 1000) << "that of the product";

    // What was deleted in one of them is in no file but the document's own.
    core = OpenDocument(At("sent/outer.vrk"));
    const auto removal = LitMake<CLitCmdChangeActors>(core.get());
    removal->RemoveActor(Find(*core, "left.Text1"));
    core->GetCommandManager()->PushCommand(removal);
    again = SaveAndOpen(*core, "outer.vrkXml");
    EXPECT_FALSE(IsReference(*again, "left"));
    EXPECT_TRUE(IsReference(*again, "right"));
    ExpectSameDocument(*core, *again, ROUNDING);
    // Removed and undone before saving, the text is there again, so nothing keeps the group from
    // being linked.
    core = OpenDocument(At("sent/outer.vrk"));
    const auto taken = LitMake<CLitCmdChangeActors>(core.get());
    taken->RemoveActor(Find(*core, "left.Text1"));
    core->GetCommandManager()->PushCommand(taken);
    core->GetCommandManager()->Undo();
    EXPECT_TRUE(IsReference(*SaveAndOpen(*core, "outer.vrkXml"), "left"));
    // Links know the views of the other one by the names that they had beside it.
    const auto whole = LitMake<CLitCmdChangeActors>(core.get());
    whole->RemoveActor(Find(*core, "left"));
    core->GetCommandManager()->PushCommand(whole);
    ExpectSameDocument(*core, *SaveAndOpen(*core, "outer.vrkXml"), ROUNDING);

    // Nor are its views, once they are changed, also after it was linked again.
    core = OpenDocument(At("sent/outer.vrk"));
    // The document is opened once for both passes, so in the second one the views of both groups
    // are changed. Each save goes into a separate document and leaves this one as it was.
    for (const char* const group : {"left", "right"}) {
        CLitView* const view = FindView(*core, group);
        ASSERT_TRUE(view);
        view->SetDisplayName("Mine");
        // The display name is set directly and not by a command, so the edit is reported here by
        // the name of the view.
        LitNoteEdited(core.get(), view->GetName());
        again = SaveAndOpen(*core, "outer.vrkXml");
        EXPECT_FALSE(IsReference(*again, group));
        ExpectSameDocument(*core, *again, ROUNDING);
    }
    EXPECT_EQ(same::ListViews(*again).size(), same::ListViews(*core).size());
}

// The reference holds a full path this time. The document ends up two folders below the sample,
// where the bare file name would lead nowhere, and must still name the same file.
TEST_F(SampleInDocumentTest, is_found_by_its_full_path_when_the_document_comes_back_elsewhere) {
    for (const char* const folder : {"sent", "other/folder"})
        QDir(s_folder->path()).mkpath(folder);
    LitRef<CLitVornic> core = OpenDocument(WriteOuter(At("motor.vrkXml").toUtf8(), {"left"}));
    core = SaveAndOpen(*core, "sent/outer.vrk");
    const LitRef<CLitVornic> again = SaveAndOpen(*core, "other/folder/outer.vrkXml");
    EXPECT_EQ(Find(*again, "left")->AsGroup()->GetInstanceOfPath(), At("motor.vrkXml"));
    ExpectSameDocument(*core, *again, ROUNDING);
}

TEST_F(SampleInDocumentTest, is_the_same_when_it_is_loaded_later) {
    const QString path = WriteOuter("motor.vrkXml", {"left", "right"});
    const LitRef<CLitVornic> whole = OpenDocument(path);
    const LitRef<CLitVornic> late = OpenLater(path);
    // Loading from the root takes in both groups at once. The scene root is then fetched for its
    // effect alone, to have the document up to date before it is compared.
    late->GetLoadOnDemandManager()->LoadGroups({late->GetSceneManager()->GetAssyRoot()});
    late->GetSceneManager()->GetSceneRoot();
    ExpectSameDocument(*whole, *late, ROUNDING);
}

// The groups are loaded one at a time and in another order than they have in the tree. The views
// must still come out as left, middle, right.
TEST_F(SampleInDocumentTest, has_its_views_in_the_order_of_the_tree_however_it_is_loaded) {
    const LitRef<CLitVornic> sample = OpenDocument(At("motor.vrk"));
    const LitRef<CLitVornic> late =
        OpenLater(WriteOuter("motor.vrkXml", {"left", "middle", "right"}));
    for (const char* const group : {"right", "left", "middle"})
        late->GetLoadOnDemandManager()->LoadGroups({Find(*late, group)->AsKGroup()});
    ExpectContent(*sample, *late, {"left", "middle", "right"});
}

TEST_F(SampleInDocumentTest, has_the_views_behind_it_there_also_when_it_is_loaded_later) {
    LitRef<CLitVornic> core = OpenDocument(WriteOuter("motor.vrkXml", {"left", "right"}));
    const auto addView = [&](const char* name, std::size_t place) {
        const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
        view->SetName(name);
        core->GetViewportManager()->GetViews().InsertUnique(view, place);
    };
    const auto listNames = [&] {
        QStringList names;
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            if (view->IsListed()) names << view->GetName();
        return names;
    };
    // The views are inserted from back to front so that no insertion shifts a later place. With
    // four views, two per group, "last" and then "behind right" go to 4, "behind left" to 2 and
    // "first" to 0. This gives first, two of left, behind left, two of right, behind right, last.
    const std::size_t count = core->GetViewportManager()->GetViews().GetCount();
    for (const char* const name : {"last", "behind right"})
        addView(name, count);
    addView("behind left", count / 2);
    addView("first", 0);
    const QStringList names = listNames();
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("own.vrkXml"), {}));
    // Only the document's own views are at hand now, and the save that follows has to keep their
    // places relative to groups that are not loaded. Loading "right" before "left" afterwards
    // makes sure that the order does not come from the loading.
    core = OpenLater(At("own.vrkXml"));
    // Nor does a save without the products forget it.
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("own.vrkXml"), {}));
    core = OpenLater(At("own.vrkXml"));
    for (const char* const group : {"right", "left"})
        core->GetLoadOnDemandManager()->LoadGroups({Find(*core, group)->AsKGroup()});
    EXPECT_EQ(listNames(), names);
}

// Only the second group is edited, so an untouched reference stands before a changed one. Both
// ways of saving must bring them back in that order.
TEST_F(SampleInDocumentTest, keeps_its_order_when_the_later_one_of_two_is_edited) {
    const LitRef<CLitVornic> outer = OpenDocument(WriteOuter("motor.vrkXml", {"left", "right"}));
    Edit(*outer, FindPart(*outer, "right"));
    for (const char* const name : {"later.vrkXml", "later.vrkProj"}) {
        SCOPED_TRACE(name);
        ExpectSameDocument(*outer, *SaveAndOpen(*outer, name), ROUNDING);
    }
}
