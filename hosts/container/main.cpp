// An example of a program that shows other makers' controls: it knows nothing of the player but the
// name of its class.
//
//     container PAGE                   shows a page
//     container --register LIBRARY     makes a library's classes known; --unregister forgets them

#include "PageWindow.h"

#include "platform/EndSignals.h"

#include <QApplication>
#include <QTextStream>

namespace {

int fail(const QString& reason) {
    QTextStream(stderr) << reason << "\n";
    return 1;
}

int changeRegistration(const QString& library, bool registers) {
    const platform::Status status =
        registers ? platform::registerLibrary(library) : platform::unregisterLibrary(library);
    return platform::succeeded(status) ? 0 : fail(QString("Failed (%1).").arg(int(status)));
}

} // namespace

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    const QStringList arguments = QApplication::arguments().mid(1);
    if (arguments.size() == 2 && arguments[0].endsWith("register"))
        return changeRegistration(arguments[1], arguments[0] == "--register");
    if (arguments.size() != 1)
        return fail("container PAGE | --register LIBRARY | --unregister LIBRARY");

    PageWindow window(arguments[0]);
    if (const QString failure = window.open(); !failure.isEmpty()) return fail(failure);
    platform::keepWorkAtEnd();
    const int result = QApplication::exec();
    platform::whenDisplayGoes({});
    return hasScriptFailed() ? 1 : result;
}
