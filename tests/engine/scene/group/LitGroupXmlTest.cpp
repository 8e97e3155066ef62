/*
 * Saves small trees of groups as XML and checks the elements and attributes that come out. The
 * save context decides what is written: visible things only, instances embedded or by reference,
 * and references seen from the new file or as they stand. Tests change the context between calls
 * of Save, which adds a fresh element to the document each time.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitSaveContext.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

namespace {

class LitGroupXml : public testing::Test {
protected:
    template <class Node>
    LitRef<Node> Add(CLitAssyGroup& parent, const QString& name) {
        const auto node = LitMake<Node>(m_core.get());
        node->SetName(name);
        parent.AddChild(node.get());
        return node;
    }
    platform::XmlElement Save(CLitKAssyGroup& group) {
        const auto parent = m_document.root().appendElement("Assembly");
        // The parent is returned and not the group's own element, so a group that was left out
        // shows as a missing child.
        group.SaveXML(parent, &m_context);
        return parent;
    }

    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    // Made from m_core, which must therefore be declared first.
    LitRef<CLitKAssyRoot> m_root = LitMake<CLitKAssyRoot>(m_core.get());
    platform::XmlDocument m_document;
    CLitSaveContext m_context;
};

} // namespace

TEST_F(LitGroupXml, writes_what_a_group_is_and_holds) {
    const auto group = Add<CLitKAssyGroup>(*m_root, "A"), inner = Add<CLitKAssyGroup>(*group, {});
    group->StoreNodeType(3);
    group->SetVisibilityState(LIT_INVISIBLE, false);
    const auto root = Save(*m_root).child("CLitAssyRoot");
    // The root was given no name here and is written as -1, while the inner group with its empty
    // name gets an empty Ident.
    EXPECT_EQ(root.attribute("Ident"), "-1");
    const auto element = root.child("CLitAssyGroup");
    EXPECT_EQ(element.attribute("Ident"), "A");
    EXPECT_EQ(element.attribute("NodeType"), "3");
    EXPECT_EQ(element.attribute("NeutralVisibility"), "0");
    EXPECT_EQ(element.child("CLitAssyGroup").attribute("Ident"), "");
}

TEST_F(LitGroupXml, leaves_out_groups_that_show_nothing) {
    const auto group = Add<CLitKAssyGroup>(*m_root, "Shown"),
               empty = Add<CLitKAssyGroup>(*m_root, "E");
    const auto inner = Add<CLitKAssyGroup>(*group, "Inner");
    const auto part = Add<CLitDummy>(*inner, "Part");
    m_context.m_bVisibleOnly = true;
    EXPECT_TRUE(group->HasShownDescendant());
    // The group isn't hidden itself; it is left out because nothing below it can be shown.
    EXPECT_FALSE(Save(*empty).child("CLitAssyGroup"));
    // Hiding the only part empties Inner and with it the group above, so neither is written.
    part->SetVisibilityMode(LIT_INVISIBLE);
    EXPECT_FALSE(Save(*group).child("CLitAssyGroup"));
}

TEST_F(LitGroupXml, instances_are_stored_by_their_reference_alone) {
    const auto product = Add<CLitKAssyGroup>(*m_root, "Wheel");
    Add<CLitKAssyGroup>(*product, "Rim");
    product->SetInstance("parts/wheel.vrk", "/work/car/parts/wheel.vrk", false, true);
    // With the context as it is made, the content is embedded: the rim is written and the
    // reference is not.
    auto element = Save(*product).child("CLitAssyGroup");
    EXPECT_EQ(element.attribute("IsInstanceOf"), "");
    EXPECT_TRUE(element.child("CLitAssyGroup"));

    // Without embedding it is the other way round: the reference is written and the rim is left to
    // the referenced file.
    m_context.m_bEmbed = false;
    element = Save(*product).child("CLitAssyGroup");
    EXPECT_EQ(element.attribute("IsInstanceOf"), "parts/wheel.vrk");
    EXPECT_FALSE(element.child("CLitAssyGroup"));
}

TEST_F(LitGroupXml, references_are_written_as_seen_from_the_new_file) {
    struct Case {
        const char* name;
        const char* reference;
        const char* resolved;
        // The first three describe the group; fromDocument goes into the context and tells if
        // references start from the old document.
        bool found, loaded, children, fromDocument;
        const char* written;
    };
    const Case cases[] = {
        {"relative", "parts/w.vrk", "/work/car/parts/w.vrk", false, true, true, true,
         "../car/parts/w.vrk"},
        {"absolute", "/lib/w.vrk", "/lib/w.vrk", false, true, true, true, "/lib/w.vrk"},
        {"in a data path", "w.vrk", "/lib/w.vrk", true, true, true, true, "w.vrk"},
        {"never resolved", "w.vrk", "", false, false, false, true, "w.vrk"},
        {"empty", "parts/w.vrk", "", false, true, false, true, "../car/parts/w.vrk"},
        {"empty, absolute", "/lib/w.vrk", "", false, true, false, true, "/lib/w.vrk"},
        {"empty, by data paths", "parts/w.vrk", "", false, true, false, false, "parts/w.vrk"}};
    m_context.m_bEmbed = false;
    m_context.m_bRelativeReferences = true;
    // The old document lies in /work/car and the new one in /work/new, so parts/w.vrk becomes
    // ../car/parts/w.vrk. Absolute references, and those found in a data path, stay as they are.
    m_context.m_path = "/work/new/car.vrk";
    m_context.m_referenceBase = "/work/car/car.vrk";
    for (const Case& c : cases) {
        const auto group = Add<CLitKAssyGroup>(*m_root, "G");
        // A loaded file can be empty, and then there is no resolved path either. Its reference is
        // still rewritten if it starts from the document, unlike one that was never loaded.
        if (c.children) Add<CLitKAssyGroup>(*group, "C");
        group->SetInstance(c.reference, c.resolved, c.found, c.loaded);
        m_context.m_bReferencesFromDocument = c.fromDocument;
        EXPECT_EQ(Save(*group).child("CLitAssyGroup").attribute("IsInstanceOf"), c.written)
            << c.name;
    }
}
