#include "hosts/reader/PlugIns.h"
#include "hosts/reader/ReaderWindow.h"
#include "platform/EndSignals.h"

#include <QApplication>

#include <cstdio>

/// reader [--plug-in LIBRARY] [FILE.pdf]: shows a PDF file, and in it the documents of the player.
/// The plug-in is the one beside this program unless another is named.
int main(int argc, char* argv[]) {
    QApplication application(argc, argv);
    QStringList arguments = QApplication::arguments().mid(1);
    QString library =
        QApplication::applicationDirPath() + QStringLiteral("/libKavroPlayerReader.so");
    if (arguments.size() > 1 && arguments[0] == QStringLiteral("--plug-in")) {
        library = arguments[1];
        arguments.remove(0, 2);
    }
    ReaderWindow window;
    if (!PlugIns::instance().load(library))
        std::fprintf(stderr, "reader: %s can't be used\n", qPrintable(library));
    window.show();
    if (!arguments.isEmpty()) window.open(arguments[0]);
    platform::keepWorkAtEnd();
    const int result = QApplication::exec();
    platform::whenDisplayGoes({});
    window.closeDocument();
    PlugIns::instance().unload();
    return result;
}
