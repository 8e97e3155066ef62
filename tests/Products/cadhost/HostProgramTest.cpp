#include "tests/engine/storage/DocumentFixture.h"

#include <QApplication>
#include <QProcess>
#include <QProcessEnvironment>

#include <BRepPrimAPI_MakeBox.hxx>
#include <STEPControl_Writer.hxx>

namespace {

TEST(HostProgram, ConvertsWithoutADisplay) {
    const QTemporaryDir folder;
    const QString model = folder.filePath("Block.step"), document = folder.filePath("Block.vrk");
    STEPControl_Writer writer;
    writer.Transfer(BRepPrimAPI_MakeBox(10, 20, 30).Shape(), STEPControl_AsIs);
    ASSERT_EQ(writer.Write(qPrintable(model)), IFSelect_RetDone);

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.remove("DISPLAY");
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    for (const char* const place : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CONFIG_DIRS"})
        environment.insert(place, folder.filePath(place));
    const auto convert = [&](const QString& target) {
        QProcess program;
        program.setProcessEnvironment(environment);
        program.start(QApplication::applicationDirPath() + "/cad", {model, target});
        program.waitForFinished(-1);
        return program.exitStatus() == QProcess::NormalExit ? program.exitCode() : -1;
    };
    ASSERT_EQ(convert(document), 0);
    EXPECT_EQ(convert(model + "/below a file.vrk"), 1);

    const LitRef<CLitVornic> core = OpenDocument(document);
    const LitActorList& parts = core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
    ASSERT_EQ(parts.size(), 1u);
    EXPECT_NEAR(parts[0]->GetWorldBound().GetSize().z, 30, 1e-2);
}

} // namespace
