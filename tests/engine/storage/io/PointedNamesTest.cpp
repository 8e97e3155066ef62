/*
 * Checks that dotted names lead to the right product when one name begins another, such as 4711
 * and 4711.02, where 4711.02 could also be read as 02 inside 4711. SetUp saves a product with one
 * part, gear; WriteProducts then links it under the names given and adds a view that shows one of
 * them. The tests open such a document and look which product was loaded, or merge a second one
 * into it and look which part the view and the animation have taken.
 */
#include "engine/commands/edit/LitCmdLoadOnDemand.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QScopeGuard>

namespace {

/// Documents with products that are named by article numbers, and a view of one.
class PointedNamesTest : public testing::Test {
protected:
    void SetUp() override {
        const LitRef<CLitVornic> gear = MakeDocument();
        gear->GetSceneManager()->CreateScene();
        AddPart(*gear, *gear->GetSceneManager()->GetAssyRoot(), "gear", "Gear", 5);
        TakeInEverything(*gear);
        ASSERT_TRUE(gear->GetIOManager()->SaveByExtension({}, At("gear.vrkXml"), {}));
    }
    QString At(const QString& name) const { return m_folder.filePath(name); }
    void Write(const char* name, const QByteArray& text) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    void WriteProducts(const char* name, const QByteArrayList& products,
                       const QByteArray& shown) const {
        QByteArray groups;
        for (const QByteArray& product : products)
            groups += "<CLitAssyGroup Ident='" + product + "' IsInstanceOf='gear.vrkXml'/>";
        Write(name,
              "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>" +
                  groups + "</CLitAssyRoot></Server><Server Type='CLitList'>" +
                  "<CLitView Type='1' Ident='v'><Living>" + shown +
                  "#</Living></CLitView></Server></DocumentVRK>");
    }
    static CLitAssyNode* Find(const CLitVornic& core, const QString& path) {
        return core.GetSceneManager()->FindNodeByPath(path);
    }

    QTemporaryDir m_folder;
};

} // namespace

TEST_F(PointedNamesTest, a_view_loads_the_product_that_it_shows) {
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    // The preference belongs to a shared instance, so the guard turns it on again even when the
    // test ends early. With it off, the parts of a product are absent until the command below
    // loads them.
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    for (const char* const shown : {"4711.02", "4711.02.gear", "4711", "4711.gear"}) {
        SCOPED_TRACE(shown);
        WriteProducts("a.vrkXml", {"4711", "4711.02"}, shown);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        const auto show = LitMake<CLitCmdLoadOnDemand>(core->GetLoadOnDemandManager());
        show->SetView(core->GetViewportManager()->FindViewByReference("v"));
        show->Apply();
        // 4711.02.gear stands for the second product and 4711.gear for the first; the other one
        // must stay unloaded.
        const bool isSecond = QByteArray(shown).startsWith("4711.02");
        EXPECT_EQ(Find(*core, "4711.02.gear") != nullptr, isSecond);
        EXPECT_EQ(Find(*core, "4711.gear") != nullptr, !isSecond);
    }
}

TEST_F(PointedNamesTest, what_a_merged_document_says_of_its_products_holds_for_these) {
    WriteProducts("merged.vrkXml", {"4711", "4711.02"}, "4711.02.gear");
    Write("merged.vrkSce", scenario::File({}, scenario::Moves("4711.02.gear", {{0, 0}, {50, 10}})));
    for (const QByteArrayList& present : {QByteArrayList{"4711"}, {"4711", "4711.02"}}) {
        WriteProducts("a.vrkXml", present, "4711");
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        core->GetIOManager()->OpenModel(At("merged.vrkXml"));
        core->GetSceneManager()->UpdateScene();
        std::vector<CLitActor*> parts;
        core->GetSceneManager()->GetAssyRoot()->CollectActors(parts);
        std::erase_if(parts, [](const CLitActor* part) { return part->GetName() != u"gear"; });
        // Two parts come from the merged document: one product present gives 3, two give 4.
        ASSERT_EQ(parts.size(), std::size_t(present.size()) + 2);
        // The view that came with the merged document is the last.
        auto& views = core->GetViewportManager()->GetViews();
        CLitView& view = *views[views.GetCount() - 1];
        for (CLitActor* const part : parts) {
            // The part meant is the last collected, from 4711.02 of the merged document. When the
            // open one has a 4711.02 of its own, that must get neither the visibility nor the
            // tracks.
            const bool isMeant = part == parts.back();
            EXPECT_EQ(view.StateContains(LIT_MODE_SHOWN, part), isMeant) << present.size();
            EXPECT_EQ(part->HasTracks(), isMeant) << present.size();
        }
    }
}
