#include "hosts/reader/PlugIns.h"
#include "hosts/reader/ReaderWindow.h"

#include <QApplication>

#include <cstdio>

/// reader [FILE.pdf]: shows a PDF file, and in it the documents of the player.
int main(int argc, char* argv[]) {
    QApplication application(argc, argv);
    ReaderWindow window;
    const QString library =
        QApplication::applicationDirPath() + QStringLiteral("/libKavroPlayerReader.so");
    if (!PlugIns::instance().load(library))
        std::fprintf(stderr, "reader: %s can't be used\n", qPrintable(library));
    window.show();
    if (argc > 1) window.open(QString::fromLocal8Bit(argv[1]));
    const int result = QApplication::exec();
    window.closeDocument();
    PlugIns::instance().unload();
    return result;
}
