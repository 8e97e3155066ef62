/*
 * Builds a gear motor document in memory and saves it to the first file named on the command line;
 * a second name also gets a manual, written from the path of the saved document. One core object
 * goes through all steps: scene and environment first, then the model, its animation and its
 * views, and saving last.
 */
#include "engine/actors/ground/LitActorGround.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/services/LitAppInfo.h"
#include "samples/sample/GearMotor.h"
#include "samples/sample/Manual.h"
#include "samples/sample/Values.h"

#include <QApplication>

#include <cstdio>

/// Writes the sample document: a planetary gear motor that comes apart. Given a second file, also a
/// manual that shows it.
int main(int argc, char* argv[]) {
    // Must come before QApplication is built, which reads it to choose its platform; offscreen
    // lets the program run without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc != 2 && argc != 3) {
        std::fputs("usage: sample FILE.vrk [FILE.pdf]\n", stderr);
        return 2;
    }
    CLitAppInfo& info = CLitAppInfo::Instance();
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER);

    const auto core = LitMake<CLitVornic>();
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    core->GetSceneManager()->CreateScene();
    LitSetUpDocument(*core);
    SetValue<CLitProp<bool>>(*core->GetSceneManager()->GetEnvironmentActor(),
                             u"Viewport.Render.GroundShadows", true);
    const GearMotor motor = BuildGearMotor(*core);
    AnimateGearMotor(*core, motor);
    AddViews(*core, motor);
    const QString path = QString::fromLocal8Bit(argv[1]);
    if (!core->GetIOManager()->SaveByExtension(QString(), path, QString())) {
        std::fprintf(stderr, "sample: %s couldn't be written\n", argv[1]);
        return 1;
    }
    // With one file the left side is true and WriteManual isn't called. With two, the document is
    // already on disk by now.
    if (argc == 2 || WriteManual(path, QString::fromLocal8Bit(argv[2]))) return 0;
    std::fprintf(stderr, "sample: %s couldn't be written\n", argv[2]);
    return 1;
}
