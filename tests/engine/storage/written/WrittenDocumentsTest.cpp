/*
 * Lets an external program write documents, opens them in the engine, saves them again and
 * compares what comes back. Each test first has the program fill the fixture's temporary folder,
 * then loops over the files found there. One test carries every document through two saved copies
 * and dumps the values beside them before the program judges the result, so the order write, save,
 * check matters. The other opens documents from various folders, including read-only ones, and
 * saves them elsewhere and in place.
 */
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropertySet.h"
#include "platform/Xml.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/engine/storage/written/DocumentWriter.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>

namespace {

/// What a program beside this file writes, and what it says of the copies.
class WrittenDocumentsTest : public testing::Test {
protected:
    // Errors and output arrive in one string, and a program that can't be started answers with its
    // error text. Comparing with "" therefore covers both.
    std::string Run(const char* command) const {
        return RunDocumentWriter(command, m_folder.path());
    }
    QString At(const QString& name) const { return m_folder.filePath(name); }

    /// In a viewport, as people see it.
    LitRef<CLitVornic> Show(const QString& name) const {
        // The viewport has to exist before values are written, because WriteValues reads the
        // navigator of the current one.
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetViewportManager()->SetCameraSmoothTime(0);
        core->GetViewportManager()->AddViewport(LitMake<CLitViewport>().get());
        core->GetIOManager()->OpenModel(At(name));
        core->GetSceneManager()->UpdateScene();
        // Some name pictures that nobody has written.
        const std::string errors = ErrorsOf(*core);
        // Other errors fail the test, but the document is still returned, so the remaining steps
        // run.
        EXPECT_TRUE(errors.empty() || errors.find("without these pictures") != std::string::npos)
            << errors;
        return core;
    }

    /// The present values of all objects by their identifiers, and where each view looks from.
    void WriteValues(const CLitVornic& core, const QString& name) const {
        // The order matters: applying a view and moving the time both change the document, so the
        // nodes and the opening view are written first and the animated values last.
        platform::XmlDocument document;
        const platform::XmlElement root = document.root().appendElement("Values");
        const auto write = [&](const QString& ident, const CLitModifiable& object) {
            platform::XmlElement element = root.appendElement("CLitModifiable");
            element.setAttribute("Ident", ident);
            object.CreatePropertySet()->WriteXml(element);
            return element;
        };
        // Visible actors are listed by identifier, ghosted ones apart and hidden ones nowhere.
        // With a and b shown and c ghosted, Living is "a#b#" and Ghostly is "c#".
        const auto writeView = [&](const QString& ident) {
            const platform::XmlElement element =
                write(ident, *core.GetViewportManager()->GetCurrentViewport()->GetNavigator());
            QString shown, ghostly;
            for (CLitAssyNode* const node : same::ListNodes(core))
                if (const CLitActor* const actor = node->AsActor(); actor && actor->IsVisible())
                    (actor->GetVisibilityMode() == LIT_MODE_GHOSTED ? ghostly : shown) +=
                        node->GetIdent() + '#';
            element.setAttribute("Living", shown);
            element.setAttribute("Ghostly", ghostly);
        };
        for (CLitAssyNode* const node : same::ListNodes(core))
            write(node->GetIdent(), *node);
        writeView("opening view");
        for (const std::int32_t kind : {CLitView::LIT_VIEW, CLitView::LIT_LAYER,
                                        CLitView::LIT_CAD_VIEW, CLitView::LIT_CAD_PMI_VIEW})
            for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews(kind)) {
                if (view->m_bBuiltIn) continue;
                core.GetViewportManager()->ApplyView(view.get());
                writeView("view " + view->GetName());
            }
        core.GetKeyframer()->SetTimePos(15, nullptr, true);
        for (const LitRef<CLitModifiable>& object : core.GetKeyframer()->GetAnimatedObjects())
            write(object->GetClassName() + " at 15", *object);
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(document.toText().toUtf8());
    }

    QTemporaryDir m_folder;
};

} // namespace

TEST_F(WrittenDocumentsTest, are_read_and_saved_as_they_are) {
    ASSERT_EQ(Run("write"), "");
    // The list is taken once, before the loop, so the copies that the loop saves as .vrkXml are
    // not visited themselves.
    for (const QString& file : QDir(m_folder.path()).entryList({"*.vrkXml"})) {
        SCOPED_TRACE(file.toStdString());
        const QString name = file.section(u'.', 0, 0);
        LitRef<CLitVornic> core = Show(file);
        // From one form to the next, so that each has to keep everything.
        for (const QString& next : {name + ".1.vrkXml", name + ".2.vrk"}) {
            // Saving comes before WriteValues, which leaves the last view and time 15 behind. For
            // a document "a", a.1.vrkXml.values describes the first document, a.2.vrk.values the
            // first copy, and a.values the second copy.
            EXPECT_TRUE(core->GetIOManager()->SaveByExtension({}, At(next), {}));
            WriteValues(*core, next + ".values");
            core = Show(next);
        }
        WriteValues(*core, name + ".values");
    }
    EXPECT_EQ(Run("check"), "");
}

TEST_F(WrittenDocumentsTest, open_wherever_people_and_tools_put_them) {
    ASSERT_EQ(Run("scatter"), "");
    QDirIterator files(m_folder.path(), {"Main.vrkXml", "*.vrk"}, QDir::Files,
                       QDirIterator::Subdirectories);
    // Serves the original and its copy alike, so both must show the same four parts and find the
    // same picture.
    const auto open = [](const QString& path) {
        LitRef<CLitVornic> core = MakeDocument();
        core->GetIOManager()->SetPassword("secret");
        core->GetIOManager()->OpenModel(path);
        core->GetSceneManager()->UpdateScene();
        EXPECT_EQ(ErrorsOf(*core), "");
        LitActorList parts;
        core->GetSceneManager()->GetAllActors(parts);
        // Actors that draw nothing themselves are not counted as parts.
        std::erase_if(parts, [](const CLitActor* part) { return part->GetDrawables().empty(); });
        EXPECT_EQ(parts.size(), 4u);
        EXPECT_NE(core->GetIOManager()->FindResourceFile("C:\\Pictures\\Maß 100%.png"), "");
        return core;
    };
    int count = 0;
    for (; files.hasNext(); ++count) {
        const QString path = files.next();
        SCOPED_TRACE(path.toStdString());
        // Where nothing can be written, they are saved elsewhere, with all that belongs to them.
        const QString folder = QFileInfo(path).path();
        const QFile::Permissions usual = QFile::permissions(folder);
        // Without the write permission no file can be created in the folder while the document is
        // opened and copied. The usual permissions must return before the save to the old path
        // below.
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::ExeOwner);
        const LitRef<CLitVornic> core = open(path);
        const QTemporaryDir other;
        const QString copy = other.filePath("copy.vrk");
        EXPECT_TRUE(core->GetIOManager()->SaveByExtension(path, copy, "secret"));
        EXPECT_EQ(ErrorsOf(*core), "");
        QFile::setPermissions(folder, usual);
        open(copy);

        // The files beside it are replaced under the names that they have.
        EXPECT_TRUE(core->GetIOManager()->SaveByExtension({}, path, "secret"));
        // Names are compared in lower case, so two files that differ only in case count as
        // duplicates. removeDuplicates answers how many it dropped.
        QStringList names = QFileInfo(path).dir().entryList(QDir::Files);
        for (QString& name : names)
            name = name.toLower();
        EXPECT_EQ(names.removeDuplicates(), 0);
    }
    // If the search found nothing, the loop would pass without testing anything.
    EXPECT_EQ(count, 14);
}
