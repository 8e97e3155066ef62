// A small CAD program: it opens a STEP file, shows its tree and has the add-in write it as a
// document for the player, from the menus or, with a second path, at once.

#include "hosts/cad/CadWindow.h"
#include "hosts/cad/StepReader.h"
#include "platform/Prompts.h"

#include <QApplication>
#include <QFileInfo>
#include <QLibrary>
#include <QStandardPaths>

#include <cmath>
#include <cstdio>

/// Registering needs a place for what is common to all users, which only administrators can write
/// to: this program has one of its own, before those of the system. Returns what is missing; empty
/// when nothing is.
static QString registerAddIn(const QString& library) {
    const QByteArray own =
        QFile::encodeName(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation));
    const QByteArray others = qgetenv("XDG_CONFIG_DIRS");
    qputenv("XDG_CONFIG_DIRS", own + ':' + (others.isEmpty() ? "/etc/xdg" : others));
    const QFileInfo file(library);
    if (!file.exists()) return QStringLiteral("The add-in %1 is missing").arg(library);
    // It may need another one.
    QLibrary addIn(file.absoluteFilePath());
    if (!addIn.load()) return addIn.errorString();
    return platform::succeeded(platform::registerLibrary(library))
               ? QString()
               : library + QStringLiteral(" can't be registered");
}

/// From the front, the right and above, with z up.
static platform::cad::Transform isometricView() {
    const double a = std::sqrt(1.0 / 2), b = std::sqrt(1.0 / 3), c = std::sqrt(1.0 / 6);
    return {a, a, 0, -c, c, 2 * c, b, -b, b, 0, 0, 0, 1};
}

static int fail(const QString& reason) {
    std::fprintf(stderr, "%s\n", qPrintable(reason));
    return 1;
}

static int convert(platform::cad::Document& document, const QString& output) {
    CadApplication application(nullptr);
    application.setActiveDocument(&document);
    application.connectAddIns();
    application.call(QStringLiteral("SetFromConverter"), {1});
    const platform::Status status = application.call(QStringLiteral("WriteVrk"), {output}).status;
    const QString told = application.statusText();
    if (status == platform::Status::Ok) {
        if (!told.isEmpty()) std::printf("%s\n", qPrintable(told));
        return 0;
    }
    return fail(output + QStringLiteral(" wasn't written") +
                (told.isEmpty() ? told : QStringLiteral(": ") + told));
}

int main(int argc, char** argv) {
    QApplication program(argc, argv);
    QApplication::setApplicationName(QStringLiteral("cad"));
    QStringList arguments = QApplication::arguments().mid(1);
    // The add-in beside this program unless another is named.
    QString library =
        QApplication::applicationDirPath() + QStringLiteral("/libKavroBlockaraPlug-in.so");
    if (arguments.size() > 1 && arguments[0] == QStringLiteral("--add-in")) {
        library = arguments[1];
        arguments.remove(0, 2);
    }
    if (arguments.isEmpty())
        return fail(QStringLiteral("Usage: cad [--add-in LIBRARY] FILE.step [OUTPUT.vrk]"));
    const auto document = readStep(arguments[0]);
    if (!document) return fail(arguments[0] + QStringLiteral(" can't be read"));
    document->m_view.m_orientation = isometricView();
    const QString missing = registerAddIn(library);
    if (arguments.size() > 1)
        return missing.isEmpty() ? convert(*document, arguments[1]) : fail(missing);

    CadWindow window;
    window.application().connectAddIns();
    window.show(*document);
    if (!missing.isEmpty()) platform::tell(missing);
    return QApplication::exec();
}
