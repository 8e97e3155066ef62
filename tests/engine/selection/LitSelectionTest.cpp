/*
 * Exercises selections of scene nodes: set operations, ordered and unordered membership, handles
 * for objects that are not in the tree, and the XML form. The fixture builds one small tree under
 * a server, and the tests compare members as a string of idents. The later tests go through a
 * manager, which works out what left and what entered since the selection before and tells its
 * observers, and which also holds the families.
 */
#include "tests/engine/scene/TreeFixture.h"

#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitSelectionManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

namespace {

/// A tree with the nodes A, B, C and C.A.
class LitSelectionTest : public testing::Test {
protected:
    // The display name is built from the node's own name, so A and C.A are both called "part A"
    // and a search by name is ambiguous, while their idents stay distinct.
    LitSelectionTest() {
        m_server->PushRoot(m_root.get());
        for (CLitAssyNode* node :
             std::initializer_list<CLitAssyNode*>{m_a.get(), m_b.get(), m_c.get(), m_ca.get()})
            node->SetDisplayName(QStringLiteral("part ") + node->GetName());
    }

    // Only an unordered selection is sorted, because its sequence carries no meaning; an ordered
    // one keeps its own so that a test can check it.
    static QString Names(const CLitSelection& selection) {
        QStringList names;
        for (const CLitModifiable* object : selection.GetList())
            names << object->GetIdent();
        if (!selection.IsOrdered()) names.sort();
        return names.join(u' ');
    }

    // Members are initialised in the order they are declared: the groups hang under m_root, and
    // m_ca under m_c, so those have to come first.
    const LitRef<CLitObjGlobalServer> m_server = LitMake<CLitObjGlobalServer>();
    const LitRef<PlainRoot> m_root = LitMake<PlainRoot>(QStringLiteral("Root"));
    const LitRef<PlainGroup> m_a = AddGroup(*m_root, "A"), m_b = AddGroup(*m_root, "B"),
                             m_c = AddGroup(*m_root, "C"), m_ca = AddGroup(*m_c, "A");
};

} // namespace

TEST_F(LitSelectionTest, AddsRemovesAndTogglesMany) {
    LitValue<CLitSelection> selection;
    // A is there twice, followed by a null; neither adds a member, so the selection below holds
    // just A and B.
    const CLitSelection::ObjectList ab{m_a.get(), m_b.get(), m_a.get(), nullptr},
        bc{m_b.get(), m_c.get()};
    *selection += ab;
    EXPECT_EQ(Names(*selection + bc), "A B C");
    EXPECT_EQ(Names(*selection - bc), "A");
    EXPECT_EQ(Names(*selection ^ bc), "A C");
    EXPECT_EQ(Names(*selection), "A B");
    EXPECT_FALSE(selection->Remove(m_c.get()));
    // With itself.
    *selection ^= *selection;
    EXPECT_TRUE(selection->IsEmpty());
}

TEST_F(LitSelectionTest, KeepsTheOrderInWhichObjectsCame) {
    LitValue<CLitSelection> selection(true);
    for (PlainGroup* object : {m_c.get(), m_a.get(), m_b.get()})
        selection->Add(object);
    EXPECT_EQ(Names(*selection), "C A B");
    // Toggling a member removes it, and toggling it again appends it at the end: C A B becomes A
    // B, then A B C.
    selection->Toggle(m_c.get());
    selection->Toggle(m_c.get());
    EXPECT_EQ(Names(*selection), "A B C");

    const LitValue<CLitSelection> copy(*selection);
    // A copy made this way drops the ordering, yet equals its source, so IsEqual does not compare
    // that flag.
    EXPECT_FALSE(copy->IsOrdered());
    EXPECT_TRUE(copy->IsEqual(*selection));
}

TEST_F(LitSelectionTest, AnObjectThatReturnsIsAMemberAgain) {
    LitValue<CLitSelection> selection;
    selection->Add(m_a.get());
    selection->Add(m_b.get());
    // With a server and an ident, Remove can leave a handle behind. C is no member, so the one
    // handle counted below is A's.
    EXPECT_FALSE(selection->Remove(m_c.get(), m_server.get(), "C"));
    EXPECT_TRUE(selection->Remove(m_a.get(), m_server.get(), "A"));
    m_root->RemoveChild(m_a.get());
    EXPECT_EQ(Names(*selection), "B");
    EXPECT_EQ(selection->GetHandles().size(), 1u);

    // Once A is back under its ident, its handle turns into a member again and is used up.
    m_root->AddChild(m_a.get());
    EXPECT_EQ(Names(*selection), "A B");
    EXPECT_TRUE(selection->GetHandles().empty());
}

TEST_F(LitSelectionTest, IsReadAsItWasWritten) {
    LitValue<CLitSelection> selection(true);
    selection->SetDisplayName("Bolts");
    selection->SetIdent("0a");
    for (CLitModifiable* object : std::initializer_list<CLitModifiable*>{m_ca.get(), m_b.get()})
        selection->Add(object);
    // No node has this ident, so it stays a handle and is written after the members. Names leaves
    // it out, as it lists objects.
    selection->AddHandle(m_server->GetHandle("Later"));
    EXPECT_EQ(selection->ToXmlText(true),
              "<CLitSelection Name=\"Bolts\" Ident=\"0a\">C.A#B#Later#</CLitSelection>");

    for (const bool full : {true, false}) {
        platform::XmlDocument document;
        ASSERT_TRUE(document.parse(selection->ToXmlText(full)));
        // Ordered, so that the sequence counts: Names would sort an unordered one to "B C.A".
        LitValue<CLitSelection> read(true);
        read->LoadXml(document.documentElement(), m_server.get(), false);
        EXPECT_EQ(Names(*read), "C.A B");
        EXPECT_EQ(read->GetName(), "Bolts");
    }
}

TEST_F(LitSelectionTest, ATextMeansOneObjectOrAllOfAName) {
    // The field first is expected without isAll, the field all with it. An ident that is found
    // decides alone; one that is not, such as Gone, falls back to the name, which A and C.A share.
    // An empty ident finds nothing, or with isAll each node below the root.
    const struct {
        QString members;
        const char *first, *all;
    } cases[] = {{R"(<CLitModifiable Name="part A"/>)", "A", "A C.A"},
                 {R"(<CLitModifiable Name="part A" Ident="C.A"/>)", "C.A", "C.A"},
                 {R"(<CLitModifiable Name="part A" Ident="Gone"/>)", "A", "A C.A"},
                 {"A#", "A", "A"},
                 {"C.A#", "C.A", "C.A"},
                 {"-1#", "Root", "Root"},
                 {"#", "", "A B C C.A"}};
    for (const auto& [members, first, all] : cases)
        for (const bool isAll : {false, true}) {
            platform::XmlDocument document;
            ASSERT_TRUE(document.parse("<CLitSelection>" + members + "</CLitSelection>"));
            LitValue<CLitSelection> read;
            read->LoadXml(document.documentElement(), m_server.get(), isAll);
            EXPECT_EQ(Names(*read), isAll ? all : first) << members.toStdString() << isAll;
        }
}

TEST_F(LitSelectionTest, OnlyPersistentOnesAreAlwaysWritten) {
    platform::XmlDocument document;
    const platform::XmlElement parent = document.root().appendElement("Parent");
    CLitSaveContext few;
    // With views switched off, a selection that is not persistent is skipped; without a context,
    // further down, the same one is written. The family writes nothing even then.
    few.m_bViews = false;
    LitValue<CLitSelection> selection;
    LitValue<CLitFamily> family;
    selection->SetPersistent(false);
    selection->SaveXml(parent, &few);
    family->SaveXml(parent, nullptr);
    EXPECT_FALSE(parent.firstChild());
    selection->SaveXml(parent, nullptr);
    EXPECT_TRUE(parent.firstChild());

    const auto list = LitMake<CLitFList<CLitSelection>>();
    // The list holds both clones, but only the selection appears in its text.
    list->AddUnique(LitClone(*selection));
    list->AddUnique(LitClone(*family));
    platform::XmlDocument written;
    list->WriteXml(written.root());
    EXPECT_EQ(written.toText(), "<Server Type=\"CLitList\">"
                                "<CLitSelection Name=\"\" Ident=\"-1\"></CLitSelection></Server>");
}

TEST_F(LitSelectionTest, ObserversHearWhatLeftAndWhatEntered) {
    struct Log : CLitIObsSelection {
        void OnSelectionChanged(CLitObject*, CLitSelection* all) override {
            m_log << "all " + Names(*all);
        }
        void OnObjectsDeselected(CLitObject*, CLitSelection* objects) override {
            m_log << "left " + Names(*objects);
        }
        void OnObjectsSelected(CLitObject*, CLitSelection* objects) override {
            m_log << "entered " + Names(*objects);
        }
        // Empties the log, so each expectation sees just the calls since the one before. A call
        // made for the unchanged selection would therefore show up in the next check.
        QStringList Take() { return std::exchange(m_log, {}); }
        QStringList m_log;
    };
    const auto manager = LitMake<CLitSelectionManager>();
    const auto log = LitMake<Log>();
    manager->AddObserver(log.get());
    LitValue<CLitSelection> selection;

    *selection += CLitSelection::ObjectList{m_a.get(), m_b.get()};
    EXPECT_TRUE(manager->SetSelection(*selection));
    EXPECT_EQ(log->Take(), QStringList({"all A B", "entered A B"}));
    EXPECT_FALSE(manager->SetSelection(*selection));
    *selection ^= CLitSelection::ObjectList{m_a.get(), m_c.get()};
    // A B toggled with A C leaves B C. The manager can see this difference only by keeping a state
    // of its own, since the test changes the same object in place.
    EXPECT_TRUE(manager->SetSelection(*selection));
    EXPECT_EQ(log->Take(), QStringList({"all B C", "left A", "entered C"}));
    selection->SetDisplayName("Other");
    // A new name alone counts as a change, but no object came or went, so just the first call is
    // made.
    EXPECT_TRUE(manager->SetSelection(*selection));
    EXPECT_EQ(log->Take(), QStringList("all B C"));
    selection->Clear();
    EXPECT_TRUE(manager->SetSelection(*selection));
    EXPECT_EQ(log->Take(), QStringList({"all ", "left B C"}));
}

TEST_F(LitSelectionTest, ADocumentHasAFamilyForEachKind) {
    const auto manager = LitMake<CLitSelectionManager>();
    QStringList names;
    std::set<QString> idents;
    for (const LitRef<CLitSelection>& group : manager->GetGroups()) {
        names << group->GetName();
        idents.insert(group->GetIdent());
    }
    EXPECT_EQ(names.join(u'|'),
              "Annotations|Cutting planes|Markups|Panels|Measurements|Paths|Intersection lines|"
              "Coordinate systems|Callouts|PMI|Lights|Cameras|Environment|Magnetic lines");
    // A set drops duplicates, so 14 entries mean that no two of the 14 groups share an ident.
    EXPECT_EQ(idents.size(), 14u);
    EXPECT_EQ(idents.begin()->size(), 16);
    EXPECT_EQ(manager->FindFamily(LIT_FAMILY_LIGHTS), manager->FindGroupByName("Lights"));
    EXPECT_EQ(manager->FindFamily(LIT_FAMILY_COUNT), nullptr);

    CLitFamily& lights = *manager->FindFamily(LIT_FAMILY_LIGHTS);
    lights.Add(m_a.get());
    const LitRef<CLitFamily> copy = LitClone(lights);
    EXPECT_EQ(copy->GetKind(), LIT_FAMILY_LIGHTS);
    EXPECT_TRUE(copy->IsEqual(lights));
}
