#include "Fennix/LitAppInfo.h"
#include "platform/Texts.h"

#include <QApplication>
#include <QMainWindow>

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    // Names the place where the program keeps what it remembers, and its message boxes.
    QApplication::setApplicationName(platform::text(57344));

    CLitAppInfo& info = CLitAppInfo::Instance();
    info.SetBuildDate(QStringLiteral("Sep 19 2012"));
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER);
    info.SetVersion(QStringLiteral("6.11.0.2227"));

    QMainWindow window;
    window.setWindowTitle(info.GetProductName() + QStringLiteral(" (64-bit)"));
    window.showMaximized();
    return QApplication::exec();
}
