/*
 * Checks that a package carries the pictures its document refers to, and that they survive a chain
 * of saves. The test writes six small files into one folder, refers to them from a view, the logo,
 * the signature and the ground, saves a package into a second folder and deletes the originals.
 * Each further step opens the result of the step before, saves it under the next name and reads
 * the files back through the references of the saved document.
 */
#include "engine/document/scenemanager/LitIEnvironment.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QDir>
#include <QFile>

TEST(ViewPicturesTest, pictures_of_views_logo_and_signature_go_along_with_the_document) {
    const QTemporaryDir author, reader;
    const QStringList names{"sky.png",  "floor.png",  "compass.vrkGeom",
                            "logo.png", "author.png", "grass.png"};
    // Each file holds its own name, so a reference that leads to the wrong picture shows up in the
    // content.
    const auto write = [&author](const QString& name) {
        QFile file(author.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write("of " + name.toUtf8());
        return file.fileName();
    };
    const LitRef<CLitVornic> made = MakeDocument();
    made->GetSceneManager()->CreateScene();
    AddPart(*made, *made->GetSceneManager()->GetAssyRoot(), "plate", "Plate", 1);
    TakeInEverything(*made);
    const auto view = LitMake<CLitView>(made.get(), CLitView::LIT_VIEW);
    // Starts from a copy of the set the view already has, because the viewport is recorded twice
    // and a new set would drop the background image when the ground texture comes in.
    const auto record = [&](CLitView::Part part, QStringView key, const QString& name) {
        const auto path = LitMake<CLitPropPath>(key);
        path->SetValue(write(name));
        const auto set = view->GetSet(part) ? LitMake<CLitPropertySet>(*view->GetSet(part))
                                            : LitMake<CLitPropertySet>();
        set->SetProperty(path);
        view->SetSet(part, *set);
    };
    record(CLitView::LIT_VIEWPORT, u"Viewport.Bk.Image.Path", names[0]);
    record(CLitView::LIT_VIEWPORT, u"Viewport.Rennder.GroundTexture", names[1]);
    record(CLitView::LIT_NAVIGATOR, u"Navigator.Compass.GeomPath", names[2]);
    made->GetViewportManager()->GetViews().AddUnique(view);
    made->GetViewportManager()->SetBkLogoPath(write(names[3]));
    made->GetIOManager()->SetSignature(true, write(names[4]), "Confidential", 0, 0);
    // At rest the ground has another one than in the view.
    const auto ground = LitMake<CLitPropPath>(u"Viewport.Rennder.GroundTexture");
    ground->SetValue(write(names[5]));
    auto& environment = dynamic_cast<CLitModifiable&>(
        *made->GetSceneManager()->GetEnvironment()->GetGroundObject());
    environment.SetNeutralValue(ground.get());
    const QString package = reader.filePath("a.vrk");
    ASSERT_TRUE(made->GetIOManager()->SaveByExtension({}, package, {}));
    for (const QString& name : names)
        QFile::remove(author.filePath(name));

    // From here on only the document itself has them.
    QDir(reader.path()).mkdir("folder");
    QString opened = package;
    // The steps are a save over the opened file, one under a new name, one as vrkXml in another
    // folder and one back into a package.
    for (const char* const next : {"a.vrk", "b.vrk", "folder/c.vrkXml", "d.vrk"}) {
        SCOPED_TRACE(next);
        const LitRef<CLitVornic> core = OpenDocument(opened);
        const QString path = reader.filePath(next);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension(opened, path, {}));
        EXPECT_EQ(ErrorsOf(*core), "");
        opened = path;
        const LitRef<CLitVornic> saved = OpenDocument(opened);
        std::vector<QString> references;
        saved->GetSceneManager()->CollectFileReferences(references);
        for (const QString& name : names) {
            // Compared by the end, since saving may change the folder part of a reference.
            const auto reference = std::ranges::find_if(
                references, [&](const QString& text) { return text.endsWith(name); });
            ASSERT_NE(reference, references.end()) << name.toStdString();
            QFile file(saved->GetIOManager()->FindResourceFile(*reference));
            EXPECT_TRUE(file.open(QFile::ReadOnly)) << reference->toStdString();
            EXPECT_EQ(file.readAll(), "of " + name.toUtf8());
        }
        EXPECT_FALSE(saved->GetIOManager()->m_record.m_bSignatureModified);
    }
}
