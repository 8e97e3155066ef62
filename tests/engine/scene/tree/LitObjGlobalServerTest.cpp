/*
 * Checks how CLitObjGlobalServer finds things: objects by dotted path, last name, end of path or
 * display name, objects that turn up later through handles, and geometry nodes by identifier and
 * file. The fixture pushes an empty root before the test body runs, so groups added to m_root are
 * found without being registered. What stands in no tree, such as a Viewport, has to be registered
 * by hand. Several tests change the tree or a name and ask again, so the answers must follow such
 * changes.
 */
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"
#include "tests/engine/scene/TreeFixture.h"

#include <gtest/gtest.h>

namespace {

// The least a modifiable needs to exist outside a tree: it offers no modifiers and writes no XML.
class Viewport : public CLitModifiable {
public:
    explicit Viewport(const QString& name) { SetName(name); }
    Viewport* Clone() const override { return new Viewport(GetName()); }
    void GetModifiers(CLitModifierList&, bool) override {}
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override {}
};

class LitObjGlobalServer : public testing::Test {
protected:
    LitObjGlobalServer() { m_server->PushRoot(m_root.get()); }

    // Identifiers are joined in the order found, so one comparison checks both the hits and their
    // order.
    QString Collect(const QString& text) const {
        std::vector<CLitModifiable*> found;
        m_server->CollectByName(text, found);
        QStringList idents;
        for (const CLitModifiable* object : found)
            idents << object->GetIdent();
        return idents.join(u' ');
    }

    // Declared before the server, so that the server is destroyed first and the root outlives it.
    LitRef<PlainRoot> m_root = LitMake<PlainRoot>();
    LitRef<CLitObjGlobalServer> m_server = LitMake<CLitObjGlobalServer>();
};

sglRef<sglGeode> MakeGeode(const std::string& identifier) {
    const auto geode = sglMake<sglGeode>();
    const auto data = sglMake<CLitUserData>();
    data->m_strIdent = identifier;
    geode->setUserData(data);
    return geode;
}

} // namespace

TEST_F(LitObjGlobalServer, finds_nodes_by_path_by_name_and_by_the_end_of_the_path) {
    const auto a = AddGroup(*m_root, "A"), b = AddGroup(*m_root, "B");
    const auto first = AddGroup(*AddGroup(*a, "W"), "R"),
               second = AddGroup(*AddGroup(*b, "W"), "R");
    const auto viewport = LitMake<Viewport>("view");
    EXPECT_TRUE(m_server->RegisterObject(QString(), viewport.get()));

    EXPECT_EQ(m_server->FindModifiable("A.W.R"), first.get());
    EXPECT_EQ(m_server->FindModifiable("B.W.R"), second.get());
    EXPECT_EQ(m_server->FindModifiable("-1"), m_root.get());
    EXPECT_EQ(m_server->FindModifiable("view"), viewport.get());
    // A whole path is needed: missing first names, names beyond the last node, stray dots and the
    // root's "-1" as a prefix all fail.
    for (const QString text : {"", "R", "W.R", "C.W.R", "A.W.R.X", ".A", "A.", "-1.A"})
        EXPECT_EQ(m_server->FindModifiable(text), nullptr) << text.toStdString();
    // Unlike FindModifiable, this takes the last name alone; of the two nodes called R it gives
    // the one below A.
    EXPECT_EQ(m_server->FindObject("R"), first.get());

    // The text must match whole names at the end of a path, so "W.R" fits both nodes and "A.W.R"
    // only one.
    EXPECT_EQ(Collect("W.R"), "A.W.R B.W.R");
    EXPECT_EQ(Collect("R"), "A.W.R B.W.R");
    EXPECT_EQ(Collect("A.W.R"), "A.W.R");
    EXPECT_EQ(Collect(".R"), "");
    EXPECT_EQ(Collect("view"), "view");
    // Registered objects come before the nodes of the tree, which follow depth first; the root
    // itself isn't listed.
    EXPECT_EQ(Collect(""), "view A A.W A.W.R B B.W B.W.R");

    // No path ends in X.W.R, but what is left without the X, W.R, ends two of them. Only when A is
    // gone does it point to a single node.
    EXPECT_EQ(m_server->FindBySuffix("X.W.R"), nullptr) << "two end like it";
    m_root->RemoveChild(a.get());
    EXPECT_EQ(m_server->FindBySuffix("X.W.R"), second.get());
    EXPECT_EQ(m_server->FindModifiable("A.W.R"), nullptr);
    EXPECT_EQ(m_server->FindObject("R"), second.get());
    // A new name must reach both ways of searching: the path becomes B.W.S, and R is no longer
    // found.
    second->SetName("S");
    EXPECT_EQ(m_server->FindModifiable("B.W.S"), second.get());
    EXPECT_EQ(m_server->FindObject("R"), nullptr);
}

TEST_F(LitObjGlobalServer, keeps_what_no_tree_holds) {
    const auto viewport = LitMake<Viewport>("view"), other = LitMake<Viewport>("other");
    const auto node = AddGroup(*m_root, "node");
    EXPECT_FALSE(m_server->RegisterObject("x", nullptr));
    // Without a name given, the object's own name is used; here that is empty too, so there is
    // nothing to register it under.
    EXPECT_FALSE(m_server->RegisterObject(QString(), LitMake<Viewport>(QString()).get()));
    EXPECT_TRUE(m_server->RegisterObject("x", viewport.get()));
    // A node of the tree is accepted but not entered, as it is found anyway. The registry still
    // counts only the viewport.
    EXPECT_TRUE(m_server->RegisterObject(QString(), node.get()));
    EXPECT_EQ(m_server->GetRegistry().GetCount(), 1u);
    // Name and object must both fit: "x" belongs to viewport, so asking with other changes
    // nothing.
    EXPECT_FALSE(m_server->UnregisterObject("x", other.get()));
    EXPECT_TRUE(m_server->RegisterObject("x", other.get())) << "takes the place of the first";
    EXPECT_EQ(Collect("x"), "other");
    EXPECT_TRUE(m_server->UnregisterObject("x", other.get()));
    EXPECT_EQ(m_server->FindModifiable("x"), nullptr);
    // Adding zero only reads the count. The one reference left is the one held here, so the server
    // has let go.
    EXPECT_EQ(other->AddRef(0), 1);
}

TEST_F(LitObjGlobalServer, finds_objects_by_what_is_shown_of_them) {
    const auto first = AddGroup(*m_root, "a"), second = AddGroup(*m_root, "b");
    first->SetDisplayName("Bolt");
    second->SetDisplayName("Bolt");
    EXPECT_EQ(m_server->FindByDisplayName("Bolt"), first.get());
    std::vector<CLitModifiable*> found;
    m_server->CollectByDisplayName("Bolt", found);
    EXPECT_EQ(found, (std::vector<CLitModifiable*>{first.get(), second.get()}));
    // The node moves from one display name to the other, which leaves second as the only "Bolt".
    first->SetDisplayName("Nut");
    EXPECT_EQ(m_server->FindByDisplayName("Bolt"), second.get());
    m_root->RemoveChild(second.get());
    EXPECT_EQ(m_server->FindByDisplayName("Bolt"), nullptr);
    EXPECT_EQ(m_server->FindByDisplayName("Nut"), first.get());
}

TEST_F(LitObjGlobalServer, handles_wait_for_their_objects) {
    auto group = AddGroup(*m_root, "group"), part = AddGroup(*group, "part");
    const auto byPath = m_server->GetHandle("group.part"), byName = m_server->GetHandle("part");
    const auto byNewName = m_server->GetHandle("group.renamed");
    // As long as a handle waits, asking for the same name gives the same handle.
    EXPECT_EQ(m_server->GetHandle("group.part"), byPath);
    EXPECT_EQ(byPath->GetTarget(), nullptr) << "who drops an object must not get it back at once";

    // Both nodes existed when the handles were made, so only this return to the tree gives them
    // their target, by path and by plain name alike.
    group->RemoveChild(part.get());
    group->AddChild(part.get());
    EXPECT_EQ(byPath->GetTarget(), part.get());
    EXPECT_EQ(byName->GetTarget(), part.get());
    EXPECT_NE(m_server->GetHandle("group.part"), byPath) << "that one is given away";
    // Renaming counts as an arrival too: the path group.renamed now exists.
    part->SetName("renamed");
    EXPECT_EQ(byNewName->GetTarget(), part.get());

    const auto viewport = LitMake<Viewport>("view");
    const auto waiting = m_server->GetHandle("main");
    m_server->RegisterObject("main", viewport.get());
    EXPECT_EQ(waiting->GetTarget(), viewport.get());

    // The handle must not keep the part alive or point to a dead one: after the last reference
    // here is dropped, it gives null.
    group->RemoveChild(part.get());
    m_root->PublishChanges();
    part.reset();
    EXPECT_EQ(byPath->GetTarget(), nullptr);
}

TEST_F(LitObjGlobalServer, looks_in_the_root_that_was_pushed_last) {
    const auto other = LitMake<PlainRoot>();
    const auto node = AddGroup(*other, "node");
    // This makes the root known by name; its nodes are looked up once it is pushed.
    m_server->RegisterRoot("product", other.get());
    CLitAssyRoot* found = nullptr;
    EXPECT_TRUE(m_server->ContainsName("product", &found));
    EXPECT_EQ(found, other.get());
    EXPECT_EQ(m_server->GetRoot("product"), other.get());
    EXPECT_EQ(m_server->GetRoot("none"), nullptr);
    m_server->PushRoot(other.get());
    EXPECT_EQ(m_server->FindModifiable("node"), node.get());
    m_server->PopRoot();
    EXPECT_EQ(m_server->FindModifiable("node"), nullptr);
    // This takes away the fixture's root as well. Searching without a current root gives null.
    m_server->PopRoot();
    EXPECT_EQ(m_server->GetCurrentRoot(), nullptr);
    EXPECT_EQ(m_server->FindModifiable("node"), nullptr);
    // A root may outlive the server.
    m_server.reset();
    // If the root still reported to the server, this would call a destroyed object.
    AddGroup(*other, "late");
}

TEST_F(LitObjGlobalServer, a_root_below_another_leaves_its_nodes_to_it) {
    const auto inner = LitMake<PlainRoot>();
    const auto node = AddGroup(*inner, "node");
    m_root->AddChild(inner.get());
    // While inner hangs below m_root, its nodes are listed there and no longer in inner itself;
    // removing it turns that round.
    EXPECT_EQ(m_server->FindObject("node"), node.get());
    EXPECT_EQ(inner->FindByName(u"node"), nullptr);
    m_root->RemoveChild(inner.get());
    EXPECT_EQ(m_server->FindObject("node"), nullptr);
    EXPECT_EQ(inner->FindByName(u"node"), node.get());
}

TEST_F(LitObjGlobalServer, knows_who_shows_a_geometry) {
    // All three share an identifier. Only the file given at registration tells foreign from the
    // others.
    const auto bolt = MakeGeode("bolt"), copy = MakeGeode("bolt"), foreign = MakeGeode("bolt");
    const auto user = AddGroup(*m_root, "user"), second = AddGroup(*m_root, "second");
    CLitObjGlobalServer::SetObjectOfNode(bolt.get(), user.get());
    CLitObjGlobalServer::SetObjectOfNode(foreign.get(), second.get());
    const QString own, file = "other.vrkGeom";
    EXPECT_TRUE(m_server->RegisterGeode(bolt.get()));
    EXPECT_TRUE(m_server->RegisterGeode(copy.get()));
    // Registering twice succeeds, but copy is listed once below.
    EXPECT_TRUE(m_server->RegisterGeode(copy.get()));
    EXPECT_TRUE(m_server->RegisterGeode(foreign.get(), file));
    EXPECT_FALSE(m_server->RegisterGeode(MakeGeode("-1").get()));
    EXPECT_FALSE(m_server->RegisterGeode(sglMake<sglGeode>().get()));

    std::vector<sglRef<sglGeode>> geodes;
    m_server->FindGeometryNodes("bolt", geodes, &own);
    EXPECT_EQ(geodes, (std::vector<sglRef<sglGeode>>{bolt, copy}));
    EXPECT_EQ(m_server->FindGeometryNode("bolt", &file), foreign);
    EXPECT_FALSE(m_server->IsGeometryUnshared("bolt"));
    EXPECT_FALSE(m_server->IsGeometryUnshared("nut"));
    std::vector<LitRef<CLitAssyGroup>> users;
    // No object was set for copy. The user is found through bolt, which has the same identifier
    // and file; second shows the geode of another file.
    m_server->CollectGeometryUsers(copy.get(), users);
    EXPECT_EQ(users, (std::vector<LitRef<CLitAssyGroup>>{user.get()})) << "of the same file";

    m_server->ReregisterGeode(foreign.get(), "nut");
    // Two geodes, bolt and copy, still have this identifier, so it isn't their number that counts.
    // What has gone is foreign, with its other file and object.
    EXPECT_TRUE(m_server->IsGeometryUnshared("bolt"));
    EXPECT_TRUE(m_server->IsGeometryRegistered("nut"));
    // These references would also keep geodes from being purged.
    geodes.clear();
    m_server->PurgeGeometry();
    EXPECT_TRUE(m_server->UnregisterGeode(copy.get())) << "somebody held it";
    EXPECT_FALSE(m_server->UnregisterGeode(copy.get()));
    sglRef<sglGeode> loose = MakeGeode("loose");
    m_server->RegisterGeode(loose.get());
    // Now nobody outside the server holds the geode, so the purge drops it, whereas copy survived
    // the purge above.
    loose.reset();
    m_server->PurgeGeometry();
    EXPECT_FALSE(m_server->IsGeometryRegistered("loose"));
}
