/*
 * Checks where column layouts come from and how they are kept: defaults looked up in two folders,
 * a layout saved and read again, cloning, and a profile and a manifest read from short XML texts.
 * The fixture points the shared preferences at two temporary folders during a test, so a document
 * made in it finds the layouts that the test has written there. Layout builds a file with one
 * column, and Describe turns a column list into the text that is compared.
 */
#include "engine/bom/LitColumnTreeList.h"

#include "engine/bom/LitBOMSet.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/bom/LitVRKManifest.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

/// Has the default layouts looked for in empty folders.
class LitColumnTreeListTest : public testing::Test {
protected:
    void SetUp() override {
        m_preferences.SetPathFolderUser(m_user.path());
        m_preferences.SetPathFolderBin(m_program.path());
    }
    // The preferences are a single shared object, so without this later tests would look for
    // layouts in folders that are deleted together with the fixture.
    void TearDown() override {
        m_preferences.SetPathFolderUser(m_formerUser);
        m_preferences.SetPathFolderBin(m_formerProgram);
    }

    static void Write(const QString& path, const QByteArray& text) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    // Gives no width, so a column read from this text is expected to have 100. The blank and the
    // XML comment stand between the elements to show that the reader gets past them.
    static QByteArray Layout(const QByteArray& key) {
        return "<L><ColumnTreeList.ColumnList> <!-- c --><ColumnTree><ColumnTree.Name Value='" +
               key + "'/></ColumnTree></ColumnTreeList.ColumnList></L>";
    }
    static std::string Describe(const CLitColumnTreeList& layout) {
        QStringList columns;
        for (const CLitColumnTreePropSet* column : layout.GetColumns())
            columns << QStringLiteral("%1:%2").arg(column->GetName()).arg(column->GetWidth());
        return columns.join(u' ').toStdString();
    }

    CLitPreferences& m_preferences = CLitPreferences::GetInstance();
    // Read while the fixture is constructed, hence before SetUp replaces the paths. Both need
    // m_preferences to be declared ahead of them, as members are initialised in that order.
    const QString m_formerUser = m_preferences.GetPathFolderUser();
    const QString m_formerProgram = m_preferences.GetPathFolderBin();
    QTemporaryDir m_user;
    QTemporaryDir m_program;
};

TEST_F(LitColumnTreeListTest, the_bom_starts_from_the_first_layout_that_has_columns) {
    // Makes a new document at each call, because the layout is looked up for a new document and
    // not when a file changes.
    const auto layout = [] { return Describe(*MakeDocument()->GetBOMManager()); };
    EXPECT_EQ(layout(), "Bom.Description:200 Actor.BomId:50 Bom.Quantity:50");
    Write(m_program.filePath("_BOMDefault.vrkTreeConfig"), Layout("Installed"));
    EXPECT_EQ(layout(), "Installed:100");
    // No columns, broken XML and an empty file: each leaves the layout of the program folder in
    // force.
    for (const char* useless : {"<L/>", "<L", ""}) {
        Write(m_user.filePath("_BOMDefault.vrkTreeConfig"), useless);
        EXPECT_EQ(layout(), "Installed:100") << useless;
    }
    // Both folders now hold a usable layout, and the user's one wins.
    Write(m_user.filePath("_BOMDefault.vrkTreeConfig"), Layout("Own"));
    EXPECT_EQ(layout(), "Own:100");
}

TEST_F(LitColumnTreeListTest, the_assembly_tree_starts_from_the_layout_that_the_user_saved) {
    const auto core = MakeDocument();
    CLitKDisplayDataManager& display = *core->GetDisplayDataManager();
    display.LoadFromXmlFile(Layout("Actor.Color"));
    display.SetColumnWidth(u"Actor.Color", 33);
    display.SetMultiColumn(true);
    // The first default file is the place where the next document finds the layout.
    ASSERT_TRUE(display.SaveToXmlFile(display.GetDefaultFiles().front()));

    const auto next = MakeDocument();
    EXPECT_EQ(Describe(*next->GetDisplayDataManager()), "Actor.Color:33");
    EXPECT_TRUE(next->GetDisplayDataManager()->GetMultiColumn());
}

TEST_F(LitColumnTreeListTest, a_copy_shares_no_column) {
    const auto layout = LitMake<CLitColumnTreeList>();
    layout->LoadFromXmlFile(Layout("Key"));
    const auto copy = LitClone(*layout);
    copy->SetColumnWidth(u"Key", 7);
    EXPECT_EQ(Describe(*copy), "Key:7");
    EXPECT_EQ(Describe(*layout), "Key:100");
}

TEST_F(LitColumnTreeListTest, a_bom_profile_keeps_the_defaults_that_its_file_lacks) {
    const QString path = m_user.filePath("a.vrkBOMSet");
    Write(path, "<CLitBOMSet><BOM.IndexPrefix Value='#'/></CLitBOMSet>");
    const auto core = MakeDocument();
    const auto profile = core->GetBOMManager()->LoadProfile(path, false)->Duplicate();
    const auto& settings = dynamic_cast<CLitBOMSet&>(*profile);
    // The prefix stands in the file, the mode does not, so the 1 below has to come from the
    // defaults and outlast Duplicate.
    EXPECT_EQ(settings.GetIndexPrefix(), "#");
    EXPECT_EQ(settings.GetGenMode(), 1);
}

TEST_F(LitColumnTreeListTest, a_manifest_matches_only_the_exact_checksum) {
    const QString document = m_user.filePath("document");
    Write(document, "123456789");
    const std::pair<const char*, bool> cases[] = {
        {"<CodeRef Value='3421780262'/>", true},
        {"<CodeRef Value='03421780262'/>", false},
        {"", false},
    };
    for (const auto& [content, matches] : cases) {
        // The second case has the same numeric value with a leading zero and must still fail, so a
        // comparison as numbers would not do. A manifest without a checksum matches nothing.
        const auto manifest = LitMake<CLitVRKManifest>();
        manifest->LoadFromXmlFile(QStringLiteral("<M>%1</M>").arg(content), true);
        EXPECT_EQ(manifest->Matches(document), matches) << content;
    }
}

} // namespace
