/*
 * Checks how definitions of properties named Meta.* travel between XML, objects and files. Two
 * sample texts are parsed, written back and compared as whole strings, and the properties made
 * from them are examined for type, limits and flags. The manager tests go through a fixture:
 * read() feeds it a section, write() returns what it would store in a document, and an observer
 * notes what it reports. Definitions that name a file of their own are stored there, and several
 * tests cover when that file may be touched.
 */
#include "Fennix/meta/LitMetaPropertyManager.h"

#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Xml.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using platform::XmlDocument;

namespace {

const QString cost = R"(<Meta Name="Meta.Cost" Type="Float" Unit="Length" DefaultLabel="Cost")"
                     R"( Mergeable="1" AnimAble="0" VizAble="1" ReadOnly="1" VizOrder="3")"
                     R"( VizGroup="28" Bounded="1" MinValue="0.500000" MaxValue="2.250000">)"
                     R"(<Localizations><Localization Lang="fra"><Label Value="Prix"/>)"
                     R"(</Localization></Localizations></Meta>)";
const QString grade = R"(<Meta Name="Meta.Grade" Type="enum" DefaultLabel="Grade" Mergeable="0")"
                      R"( AnimAble="1" VizAble="0" VizGroup="27"><Data><Entries>)"
                      R"(<Entry ID="a" DefaultLabel="First"/>)"
                      R"(<Entry ID="b" DefaultLabel="Second"><Localizations FRA="Seconde"/>)"
                      R"(</Entry></Entries></Data></Meta>)";

LitRef<CLitMetaPropertyDef> parsed(const QString& meta) {
    XmlDocument document;
    EXPECT_TRUE(document.parse(meta));
    auto definition = LitMake<CLitMetaPropertyDef>(u"Meta");
    EXPECT_TRUE(definition->ReadXml(document.documentElement()));
    return definition;
}

QString written(const CLitMetaPropertyDef& definition) {
    XmlDocument document;
    definition.WriteXml(document.root());
    return document.toText();
}

// Keeps the news in order of arrival, so that one comparison checks both content and sequence.
class Observer : public CLitIObsMetaProperties {
public:
    void OnDefinitionAdded(CLitObject*, CLitMetaPropertyDef* definition) override {
        m_news << "+" + definition->GetName();
    }
    void OnDefinitionRemoved(CLitObject*, CLitMetaPropertyDef* definition) override {
        m_news << "-" + definition->GetName();
    }
    QStringList m_news;
};

TEST(LitMetaPropertyDefTest, ComesBackFromXml) {
    for (const QString& meta : {cost, grade}) {
        EXPECT_EQ(written(*parsed(meta)), meta);
        EXPECT_EQ(written(*LitClone(*parsed(meta))), meta);
    }
    const auto definition = parsed(cost);
    // Languages are compared without regard to case, so "FRA" finds the label stored under "fra"
    // and "Fra" counts as already taken. A language without a label gets the default one.
    EXPECT_EQ(definition->GetLabel("FRA"), "Prix");
    EXPECT_EQ(definition->GetLabel("DEU"), "Cost");
    EXPECT_FALSE(definition->AddLocalizedLabel("Fra", "Coût"));
}

TEST(LitMetaPropertyDefTest, FillsInWhatIsMissing) {
    // VizOrder is 4, yet the order comes out as 0xFFFF for this definition, which is not VizAble.
    // A missing label falls back to the name.
    const auto definition = parsed(R"(<Meta Name="Meta.X" Type="int" VizOrder="4" VizAble="0"/>)");
    EXPECT_EQ(definition->GetDefaultLabel(), "Meta.X");
    EXPECT_EQ(definition->GetOrder(), 0xFFFF);
    EXPECT_EQ(definition->GetGroup(), 27);
    EXPECT_EQ(definition->GetUnit(), "None");
    EXPECT_EQ(definition->GetMaximum(), 100);
}

// The prefix includes the dot, which "Metal" lacks, and must stand at the very start; case does
// not matter.
TEST(LitMetaPropertyDefTest, NamesBeginWithMeta) {
    EXPECT_TRUE(IsMetaPropertyName(u"mEtA.x"));
    EXPECT_FALSE(IsMetaPropertyName(u"Metal"));
    EXPECT_FALSE(IsMetaPropertyName(u"Actor.Meta."));
}

TEST(LitMetaPropertyDefTest, MakesThePropertyOfItsType) {
    const auto property = parsed(cost)->CreateProperty();
    const auto* number = dynamic_cast<CLitPropNumerical<float>*>(property.get());
    ASSERT_TRUE(number);
    EXPECT_EQ(number->GetName(), "Meta.Cost");
    EXPECT_EQ(number->GetLabel(), "Cost");
    EXPECT_EQ(number->GetUnitType(), 0);
    EXPECT_EQ(number->GetMaximum(), 2.25f);
    EXPECT_TRUE(number->IsLimited() && number->IsChanged() && !number->IsAnimatable());

    // -3000000000 lies below what 32 bits hold and is clamped to -2147483648. 2147483647 must
    // arrive exactly, which rules out a detour through float, where it would become 2147483648.
    const auto whole = parsed("<Meta Name='Meta.N' Type='int' Bounded='1' MinValue='-3000000000' "
                              "MaxValue='2147483647'/>")
                           ->CreateProperty();
    const auto& count = dynamic_cast<const CLitPropNumerical<std::int32_t>&>(*whole);
    EXPECT_EQ(count.GetMinimum(), INT32_MIN);
    EXPECT_EQ(count.GetMaximum(), INT32_MAX);

    const auto choice = parsed(grade)->CreateProperty();
    const auto* keys = dynamic_cast<CLitPropEnumString*>(choice.get());
    ASSERT_TRUE(keys);
    EXPECT_EQ(keys->GetItems().size(), 2);
    EXPECT_EQ(keys->GetItems()["b"].text, "Second");

    // Type names are accepted in either case; an unknown one yields null instead of a property of
    // some default type.
    for (const char* type : {"bool", "INT", "uint", "long", "ulong", "double", "time", "date",
                             "string", "color", "link", "path"})
        EXPECT_TRUE(parsed(QString("<Meta Name='Meta.T' Type='%1'/>").arg(type))->CreateProperty());
    EXPECT_FALSE(parsed("<Meta Name='Meta.T' Type='matrix'/>")->CreateProperty());
}

// A value that the defined type would lose or change turns the property into a CLitPropString. As
// int, 3.0 stays a number, but 3.7 would lose its fraction, 0815 its leading zero, and 3000000000
// exceeds 2147483647. For uint, -1294967296 passes because it is 3000000000 - 4294967296, the same
// 32 bits. 1e99 overflows float but not double, and a decimal comma is accepted for float.
TEST(LitMetaPropertyDefTest, KeepsWhatItsTypeCannotHoldAsText) {
    const struct {
        const char *type, *value;
        bool isText;
    } cases[] = {{"int", "3.7", true},          {"int", "3.0", false},
                 {"int", "-3", false},          {"int", "3000000000", true},
                 {"uint", "3000000000", false}, {"uint", "-1294967296", false},
                 {"ulong", "5000000000", true}, {"long", "1e3", true},
                 {"long", "1,000", true},       {"float", "1e99", true},
                 {"double", "1e99", false},     {"float", "3,7", false},
                 {"double", "n/a", true},       {"string", "3.7", true},
                 {"float", "", true},           {"int", "", true},
                 {"int", "0815", true},         {"float", "0.5", false},
                 {"bool", "M8", true},          {"bool", "1", false},
                 {"date", "soon", true},        {"color", "red", true}};
    for (const auto& [type, value, isText] : cases) {
        XmlDocument object;
        ASSERT_TRUE(object.parse(QString("<Actor><Meta.T Value='%1'/></Actor>").arg(value)));
        const auto property = LitFitToValue(
            parsed(QString("<Meta Name='Meta.T' Type='%1'/>").arg(type))->CreateProperty(),
            object.documentElement().firstChild());
        EXPECT_EQ(bool(dynamic_cast<CLitPropString*>(property.get())), isText)
            << type << ' ' << value;
    }
}

class LitMetaPropertyManagerTest : public ::testing::Test {
protected:
    // The manager gets the observer's bare address, so the destructor has to take it back before
    // the members go.
    LitMetaPropertyManagerTest() { m_manager->AddObserver(&m_observer); }
    ~LitMetaPropertyManagerTest() override { m_manager->RemoveObserver(&m_observer); }

    QString write(const QString& documentPath = {}) const {
        XmlDocument document;
        m_manager->WriteDefinitionsXml(document.root(), documentPath);
        return document.toText();
    }
    bool read(const QString& section, const QString& filePath = {}) {
        XmlDocument document;
        EXPECT_TRUE(document.parse(section));
        return m_manager->ReadDefinitionsXml(document.documentElement(), filePath);
    }
    static QString section(const QString& definitions, const QString& fileName = {}) {
        const QString file = fileName.isEmpty() ? QString() : " FileName=\"" + fileName + '"';
        return "<Server Type=\"PropertyDefinitions\"" + file + "><MetaProperties>" + definitions +
               "</MetaProperties></Server>";
    }

    Observer m_observer;
    const LitRef<CLitMetaPropertyManager> m_manager = LitMake<CLitMetaPropertyManager>();
};

// Adding a name again succeeds and is reported as another addition, without a removal in between.
// Null and a name in different case are refused and leave no news.
TEST_F(LitMetaPropertyManagerTest, TellsItsObservers) {
    EXPECT_TRUE(m_manager->AddDefinition(parsed(cost)));
    EXPECT_TRUE(m_manager->AddDefinition(parsed(cost)));
    EXPECT_FALSE(m_manager->AddDefinition(nullptr));
    EXPECT_TRUE(m_manager->FindDefinition("Meta.Cost"));
    EXPECT_FALSE(m_manager->RemoveDefinition("Meta.cost"));
    EXPECT_TRUE(m_manager->RemoveDefinition("Meta.Cost"));
    EXPECT_EQ(m_observer.m_news, (QStringList{"+Meta.Cost", "+Meta.Cost", "-Meta.Cost"}));
}

TEST_F(LitMetaPropertyManagerTest, DefinitionsStandInTheDocument) {
    // An empty MetaProperties element is written in its short form, so the expected text is folded
    // the same way.
    EXPECT_EQ(write(), section("").replace("></MetaProperties>", "/>"));
    EXPECT_TRUE(read(section(grade + cost)));
    // Read as grade, cost but written as cost, grade: the order of the input is not kept.
    EXPECT_EQ(write("/tmp/a.vrkXml"), section(cost + grade));
    m_manager->SetEnabled(false);
    EXPECT_FALSE(read(section(cost)));
    EXPECT_EQ(write(), "");
}

TEST_F(LitMetaPropertyManagerTest, DefinitionsStayInTheirFile) {
    QTemporaryDir folder;
    const QString file = folder.filePath("sub/defs.xml");
    const QString document = folder.filePath("a.vrkXml");
    QDir(folder.path()).mkdir("sub");
    EXPECT_TRUE(read(section(cost, "sub/defs.xml"), file));
    // Without a document path the definitions go into the document itself. With one, the document
    // holds just a relative reference, and the definitions go to the file.
    EXPECT_EQ(write(), section(cost));
    const QString named = R"(<Server Type="PropertyDefinitions" FileName="./sub/defs.xml"/>)";
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(write(document), named);
    XmlDocument saved;
    EXPECT_TRUE(saved.load(file));
    EXPECT_EQ(saved.toText(), "<MetaProperties>" + cost + "</MetaProperties>");

    // Once the folder is renamed the file cannot be saved. The document then carries the
    // definitions beside the reference, so they are not lost, and the user is told once.
    QDir(folder.path()).rename("sub", "gone");
    ScriptedPrompts prompts;
    EXPECT_EQ(write(document), named + section(cost));
    EXPECT_EQ(prompts.texts, QStringList("Erreur saving external meta-property file"));
}

TEST_F(LitMetaPropertyManagerTest, OnlyEditsChangeAFileThatOthersUse) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("defs.xml"), document = folder.filePath("a.vrkXml");
    const auto share = [&file](const QString& definitions) {
        const QString text = "<MetaProperties>" + definitions + "</MetaProperties>";
        XmlDocument shared;
        EXPECT_TRUE(shared.parse(text) && shared.save(file));
    };
    const auto getShared = [&file] {
        XmlDocument shared;
        EXPECT_TRUE(shared.load(file));
        return shared.toText().remove("<MetaProperties>").remove("</MetaProperties>");
    };
    // size is a second definition; price keeps the name Meta.Cost and differs from cost only in
    // its label.
    const QString size = QString(cost).replace("Meta.Cost", "Meta.Size");
    const QString price = QString(cost).replace("\"Cost\"", "\"Price\"");
    share(cost);
    EXPECT_TRUE(read(section(cost, "defs.xml"), file));
    XmlDocument subAssembly;
    EXPECT_TRUE(subAssembly.parse(section(price + grade, "others.xml")));
    CLitMetaPropertyManager::Definitions others;
    // Meta.Cost is known already, and a different label alone is not reported in others.
    // Meta.Grade is new and does not come from defs.xml, so it is later written into the document.
    EXPECT_TRUE(m_manager->AddDefinitionsXml(subAssembly.documentElement(), others));
    EXPECT_TRUE(others.empty()) << "only the label differs";
    share(cost + size); // somebody else
    const QString named = R"(<Server Type="PropertyDefinitions" FileName="./defs.xml"/>)";
    // Nothing was edited here, so the file keeps the Meta.Size that was added from outside.
    EXPECT_EQ(write(document), named + section(grade));
    EXPECT_EQ(getShared(), cost + size);

    // An edit is merged into the file as it now stands: the new Meta.Cost replaces the old one,
    // and the foreign Meta.Size remains.
    m_manager->AddDefinition(parsed(price));
    write(document);
    EXPECT_EQ(getShared(), size + price);
    m_manager->RemoveDefinition("Meta.Cost");
    write(document);
    EXPECT_EQ(getShared(), size);
}

TEST_F(LitMetaPropertyManagerTest, ADocumentCannotOverwriteOtherFiles) {
    QTemporaryDir folder;
    QFile other(folder.filePath("settings"));
    ASSERT_TRUE(other.open(QIODevice::ReadWrite));
    other.write("mine");
    // The four bytes must be on disk before the size is compared below.
    other.flush();
    // From doc/a.vrkXml the name ../settings leads exactly to this file; it must keep its content,
    // and the definitions go into the document instead.
    EXPECT_TRUE(read(section(cost, "../settings"), other.fileName()));
    EXPECT_EQ(write(folder.filePath("doc/a.vrkXml")), section(cost));
    EXPECT_EQ(QFileInfo(other.fileName()).size(), 4);
}

TEST_F(LitMetaPropertyManagerTest, CollectsTheDefinedPropertiesOfAnObject) {
    EXPECT_TRUE(read(section(cost + grade)));
    XmlDocument document;
    // Four elements yield two properties: Meta.Other has no definition, and the two spellings of
    // Meta.Grade do not give two. Crypted marks just the property it stands on.
    ASSERT_TRUE(
        document.parse(QString("<Actor><Meta.Cost Value='1'/><meta.Grade Value='a'/>"
                               "<Meta.Grade Crypted='1' Value='a'/><Meta.Other/></Actor>")));
    const auto properties = LitMake<CLitPropertySet>();
    m_manager->CollectObjectMetaProperties(document.documentElement(), *properties);
    EXPECT_EQ(properties->GetCount(), 2u);
    EXPECT_TRUE(properties->FindPropertyByName(u"Meta.Grade")->GetFlags() & LIT_PROP_ENCRYPTED);
    EXPECT_FALSE(properties->FindPropertyByName(u"Meta.Cost")->GetFlags() & LIT_PROP_ENCRYPTED);
}

} // namespace
