/*
 * Checks the map from objects to sets of properties: copying and merging, writing to XML and
 * reading back, and values kept under a name until an object of that name turns up. Most tests put
 * in a colour, take the map through such a step and ask RedOf which object has the value now. The
 * tree behind the server has two nodes called Bolt, so the tests can tell a full path from a name
 * that fits both. Named values reach their object only when ResolveHandles is called after it has
 * arrived.
 */
#include "tests/engine/scene/TreeFixture.h"

#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <gtest/gtest.h>

namespace {

// Looked up once, so that the properties made here and the searches in the sets use the same ID.
const std::int32_t s_nColor = CLitPropIDServer::Instance().GetID(u"Actor.Color");

LitRef<CLitPropColor> Color(std::uint8_t red) {
    const auto property = LitMake<CLitPropColor>(s_nColor);
    property->SetValue(CLitColor(red, 0, 0, 255));
    return property;
}

/// Makes colours for objects that aren't there.
struct Server : CLitObjGlobalServer {
    LitRef<CLitProperty> CreatePropertyForKey(const QString& name) override {
        return name == u"Actor.Color" ? LitMake<CLitPropColor>(s_nColor) : nullptr;
    }
};

/// A tree with the nodes X.Bolt and Y.Bolt.
class LitPropertyMapTest : public testing::Test {
protected:
    LitPropertyMapTest() { m_server->PushRoot(m_root.get()); }

    // Gives -1 if the object has no set or the set no colour; a real red lies between 0 and 255.
    int RedOf(CLitModifiable* object) const {
        const CLitPropertySet* const set = m_map->FindObjectSet(object);
        const auto* const color = set ? set->Find<CLitPropColor>(s_nColor) : nullptr;
        return color ? color->GetValue().m_nRed : -1;
    }

    void Read(const QString& text, std::uint32_t matches) {
        platform::XmlDocument document;
        // ASSERT leaves only this function, so after a failed parse the calling test goes on with
        // the map unread.
        ASSERT_TRUE(document.parse(text));
        m_map->ReadXml(document.documentElement(), m_server.get(), matches);
    }

    const LitRef<Server> m_server = LitMake<Server>();
    const LitRef<PlainRoot> m_root = LitMake<PlainRoot>(QStringLiteral("Root"));
    const LitRef<PlainGroup> m_x = AddGroup(*m_root, "X"), m_y = AddGroup(*m_root, "Y"),
                             m_xBolt = AddGroup(*m_x, "Bolt"), m_yBolt = AddGroup(*m_y, "Bolt");
    const LitRef<CLitPropertyMap> m_map = LitMake<CLitPropertyMap>();
};

} // namespace

TEST_F(LitPropertyMapTest, CopiesKeepTheirValuesAndMergedMapsShareThem) {
    m_map->SetProperty(m_x.get(), Color(1));
    // The clone gets values of its own, while the merged map shares the set. Changing red from 1
    // to 2 therefore shows only in the latter.
    const LitRef<CLitPropertyMap> copy = LitClone(*m_map), merged = LitMake<CLitPropertyMap>();
    merged->MergeFrom(*m_map);
    m_map->SetProperty(m_x.get(), Color(2));
    const auto red = [&](const CLitPropertyMap& map) {
        return int(map.FindObjectSet(m_x.get())->Find<CLitPropColor>(s_nColor)->GetValue().m_nRed);
    };
    EXPECT_EQ(red(*copy), 1);
    EXPECT_EQ(red(*merged), 2);

    // The property is found by its ID, not its value: Color(0) removes red 2. With its last
    // property the object's entry goes too.
    EXPECT_TRUE(m_map->RemoveProperty(m_x.get(), Color(0).get()));
    EXPECT_TRUE(m_map->IsEmpty());
    EXPECT_FALSE(m_map->RemoveProperty(m_x.get(), Color(0).get()));
}

TEST_F(LitPropertyMapTest, ValuesWaitForTheirObject) {
    m_map->SetProperty(m_xBolt.get(), Color(3));
    // From here on the values belong to the name X.Bolt instead of the object, so RedOf finds
    // nothing until the node returns.
    EXPECT_TRUE(m_map->RebindByName(m_xBolt.get(), m_server.get(), m_xBolt->GetIdent()));
    m_x->RemoveChild(m_xBolt.get());
    m_map->ResolveHandles();
    EXPECT_EQ(RedOf(m_xBolt.get()), -1);
    m_x->AddChild(m_xBolt.get());
    m_map->ResolveHandles();
    EXPECT_EQ(RedOf(m_xBolt.get()), 3);
}

TEST_F(LitPropertyMapTest, ComesBackFromXml) {
    m_map->SetProperty(m_xBolt.get(), Color(4));
    const auto later = LitMake<CLitPropertySet>();
    later->SetProperty(Color(5));
    // No node has this name yet, so the values are kept under a waiting handle. ToXmlText writes
    // such sets only if called with true.
    m_map->SetNamedObjectSet(m_server->GetHandle("Later").get(), later);
    const QString text = m_map->ToXmlText(true);
    EXPECT_FALSE(m_map->ToXmlText(false).contains("Later"));

    // Emptied, so that whatever is found afterwards comes from the text.
    m_map->RemoveAll();
    Read(text, LIT_MATCH_IDENTIFIER);
    EXPECT_EQ(RedOf(m_xBolt.get()), 4);
    // X.Bolt got its values while reading; only Later waits. ASSERT protects the access to the
    // first element.
    ASSERT_EQ(m_map->GetNamedSets().size(), 1u);
    // To be applied once the object is there.
    EXPECT_TRUE(m_map->GetNamedSets().begin()->second->FindProperty(s_nColor)->IsChanged());
    const auto object = AddGroup(*m_root, "Later");
    m_map->ResolveHandles();
    EXPECT_EQ(RedOf(object.get()), 5);
}

TEST_F(LitPropertyMapTest, FindsObjectsOfOtherDocuments) {
    const struct {
        const char* m_ident;
        // An identifier must be the whole path. A suffix must be whole names at the end of a path
        // and may fit several nodes. A unique suffix may drop leading names: Old.Y.Bolt comes down
        // to Y.Bolt, but Old.Bolt to Bolt, which two nodes have. A plain name takes the first
        // node.
        std::uint32_t m_matches;
        int m_xRed, m_yRed;
    } cases[] = {
        {"X.Bolt", LIT_MATCH_IDENTIFIER, 7, -1},
        {"Bolt", LIT_MATCH_IDENTIFIER, -1, -1},
        {"Bolt", LIT_MATCH_SUFFIX, 7, 7},
        {"olt", LIT_MATCH_SUFFIX, -1, -1},
        {"Old.Y.Bolt", LIT_MATCH_SUFFIX, -1, -1},
        {"Old.Y.Bolt", LIT_MATCH_UNIQUE_SUFFIX, -1, 7},
        {"Old.Bolt", LIT_MATCH_UNIQUE_SUFFIX, -1, -1},
        {"Bolt", LIT_MATCH_PLAIN_NAME, 7, -1},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << test.m_ident << " " << test.m_matches);
        m_map->RemoveAll();
        m_map->SetProperty(m_xBolt.get(), Color(7));
        // Written for X.Bolt and then renamed, the text looks as if it came from a document with
        // other paths.
        const QString text = m_map->ToXmlText(true).replace("X.Bolt", test.m_ident);
        m_map->RemoveAll();
        Read(text, test.m_matches);
        EXPECT_EQ(RedOf(m_xBolt.get()), test.m_xRed);
        EXPECT_EQ(RedOf(m_yBolt.get()), test.m_yRed);
        // Two misses add up to -2, and the values wait under their name. One hit gives 6, two give
        // 14, and nothing is left waiting.
        EXPECT_EQ(m_map->GetNamedSets().size(), test.m_xRed + test.m_yRed == -2 ? 1u : 0u);
    }
}

TEST_F(LitPropertyMapTest, ValuesOfObjectsThatArentThereAreKept) {
    const LitRef<CLitVornic> core = MakeDocument();
    const auto definition = LitMake<CLitMetaPropertyDef>(u"Meta.Cost");
    definition->SetType("float");
    core->GetPropertyManager()->AddDefinition(definition);
    // The definition says float, but only the first value is a plain number. Read as a float,
    // "SC-1" would be lost and "12 mm" would lose its unit. With no object there, each has to come
    // back as written, nested lines included.
    for (const char* const value :
         {R"(<Meta.Cost Value="2.5"/>)", R"(<Meta.Cost Value="SC-1"/>)",
          R"(<Meta.Cost Value="12 mm"/>)",
          R"(<Actor.ToolTip><Line Value="12 Nm"/><Line Value="secure"/></Actor.ToolTip>)"}) {
        platform::XmlDocument document;
        const QString text =
            QStringLiteral(R"(<CLitPropertyMap><CLitModifiable Ident="later.bolt">%1)"
                           R"(</CLitModifiable></CLitPropertyMap>)")
                .arg(value);
        ASSERT_TRUE(document.parse(text));
        const auto map = LitMake<CLitPropertyMap>();
        map->ReadXml(document.documentElement(), core->GetObjGlobalServer(), 0);
        EXPECT_EQ(map->ToXmlText(true), text);
    }
}
