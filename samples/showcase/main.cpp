/*
 * Builds the showcase without a display and saves it to the path on the command line. It returns 0
 * on success, 1 if saving fails and 2 for a wrong number of arguments.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/storage/io/LitIOManager.h"
#include "samples/showcase/Showcase.h"

#include <QApplication>
#include <QTemporaryDir>

#include <cstdio>

/// Writes the second sample document: a simple block with one annotation of every kind.
int main(int argc, char* argv[]) {
    // Qt reads this variable when the application is constructed, so it must be set before.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc != 2) {
        std::fputs("usage: showcase FILE.vrk\n", stderr);
        return 2;
    }

    const auto core = LitMake<CLitVornic>();
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    // The folder is deleted when main returns, so the pictures are still there during the save.
    const QTemporaryDir pictures;
    MakeShowcase(*core, pictures.path());
    const QString path = QString::fromLocal8Bit(argv[1]);
    if (core->GetIOManager()->SaveByExtension(QString(), path, QString())) return 0;
    std::fprintf(stderr, "showcase: %s couldn't be written\n", argv[1]);
    return 1;
}
