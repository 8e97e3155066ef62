/*
 * Runs the cad program that stands next to the test binary as a process of its own and looks at
 * the documents it writes. A test writes a STEP file with Open CASCADE into the fixture's
 * temporary folder, has Convert turn it into a document, and reads that back through OpenDocument.
 * Besides the exit code, Convert leaves the program's error output in a member, which holds the
 * text of the latest run only.
 */
#include "tests/engine/storage/DocumentFixture.h"

#include <QApplication>
#include <QProcess>
#include <QProcessEnvironment>

#include <BRepPrimAPI_MakeBox.hxx>
#include <STEPCAFControl_Writer.hxx>
#include <STEPControl_Writer.hxx>
#include <TDataStd_Name.hxx>
#include <TDocStd_Document.hxx>
#include <XCAFDoc_DocumentTool.hxx>
#include <XCAFDoc_ShapeTool.hxx>

namespace {

/// The program converts a model without a display.
class HostProgram : public testing::Test {
protected:
    // Gives the exit code, or -1 after a crash, so that a crash isn't taken for an orderly
    // failure, which the program reports with 1.
    int Convert(const QString& model, const QString& target, const QStringList& options = {}) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.remove("DISPLAY");
        environment.insert("QT_QPA_PLATFORM", "offscreen");
        // Puts the user's folders for settings and data inside the temporary one, so that a run
        // doesn't depend on what the user has there.
        for (const char* const place : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            environment.insert(place, folder.filePath(place));
        // What is common to all users can't be written to, not even by an administrator.
        environment.insert("XDG_CONFIG_DIRS", "/dev/null");
        QProcess program;
        program.setProcessEnvironment(environment);
        program.start(QApplication::applicationDirPath() + "/cad",
                      options + QStringList{model, target});
        // -1 waits without a limit; by default Qt would stop waiting after 30 seconds, even with
        // the conversion still running.
        program.waitForFinished(-1);
        errors = program.readAllStandardError();
        return program.exitStatus() == QProcess::NormalExit ? program.exitCode() : -1;
    }

    const QTemporaryDir folder;
    QByteArray errors;
};

TEST_F(HostProgram, ConvertsWithoutADisplay) {
    const QString model = folder.filePath("Block.step"), document = folder.filePath("Block.vrk");
    STEPControl_Writer writer;
    writer.Transfer(BRepPrimAPI_MakeBox(10, 20, 30).Shape(), STEPControl_AsIs);
    ASSERT_EQ(writer.Write(qPrintable(model)), IFSelect_RetDone);

    ASSERT_EQ(Convert(model, document), 0);
    // The target lies below a file instead of a folder, so it can't be created, whatever rights
    // the user has.
    EXPECT_EQ(Convert(model, model + "/below a file.vrk"), 1);
    const QString missing = folder.filePath("missing.so");
    // An add-in that can't be loaded ends the run with 1, and the message has to name it.
    EXPECT_EQ(Convert(model, document, {"--add-in", missing}), 1);
    EXPECT_TRUE(errors.contains(missing.toUtf8())) << errors.toStdString();

    // The failed run with the add-in had the same target, so this also shows that a usable
    // document is there after it.
    const LitRef<CLitVornic> core = OpenDocument(document);
    const LitActorList& parts = core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
    ASSERT_EQ(parts.size(), 1u);
    EXPECT_NEAR(parts[0]->GetWorldBound().GetSize().z, 30, 1e-2);
}

TEST_F(HostProgram, AssembliesAndInstancesKeepTheirNames) {
    const Handle(TDocStd_Document) model = new TDocStd_Document("XmlXCAF");
    const Handle(XCAFDoc_ShapeTool) shapes = XCAFDoc_DocumentTool::ShapeTool(model->Main());
    const TDF_Label top = shapes->NewShape();
    TDataStd_Name::Set(top, "Gearbox 3/4");
    const TDF_Label bearing = shapes->AddShape(BRepPrimAPI_MakeBox(1, 2, 3).Shape(), false);
    TDataStd_Name::Set(bearing, "Bearing");
    gp_Trsf place;
    for (const char* const name : {"Left bearing", "Bearing 1/4-20", ""}) {
        // The shift adds up, so the instances stand at x = 5, 10 and 15.
        place.SetTranslationPart(place.TranslationPart() + gp_XYZ(5, 0, 0));
        const TDF_Label instance = shapes->AddComponent(top, bearing, TopLoc_Location(place));
        // The third instance stays without a name of its own.
        if (*name) TDataStd_Name::Set(instance, name);
    }
    // The components were added one by one; this brings the assembly's shape up to date with them
    // before it is written.
    shapes->UpdateAssemblies();
    STEPCAFControl_Writer writer;
    writer.SetNameMode(true);
    const QString file = folder.filePath("x.step"), document = folder.filePath("x.vrk");
    ASSERT_TRUE(writer.Transfer(model));
    ASSERT_EQ(writer.Write(qPrintable(file)), IFSelect_RetDone);
    ASSERT_EQ(Convert(file, document), 0);

    const LitRef<CLitVornic> core = OpenDocument(document);
    std::vector<CLitModifiable*> objects;
    core->GetSceneManager()->CollectObjectList(objects);
    QStringList names;
    for (const CLitModifiable* const object : objects)
        names << object->GetDisplayName();
    // The slash in the assembly's name comes back as U+2215, a division slash, while the one in an
    // instance's name stays as it was.
    for (const char* const name : {"Gearbox 3\u22154", "Left bearing", "Bearing 1/4-20", "Bearing"})
        EXPECT_TRUE(names.contains(name)) << name << " of " << names.join(", ").toStdString();
    // Labels show the name of the body that they point at.
    for (const CLitActor* const part :
         core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        EXPECT_EQ(part->GetDisplayName(), "Bearing");
}

} // namespace
