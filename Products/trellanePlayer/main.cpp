#include "engine/settings/LitDataPathSet.h"
#include "engine/settings/LitPreferences.h"
#include "engine/settings/LitVornicPreferences.h"
#include "Fennix/LitAppInfo.h"
#include "platform/Folders.h"
#include "platform/Texts.h"

#include <QApplication>
#include <QMainWindow>

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    CLitAppInfo& info = CLitAppInfo::Instance();
    info.SetBuildDate(QStringLiteral("Sep 19 2012"));
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER);
    info.SetVersion(QStringLiteral("6.11.0.2227"));

    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.Initialise(platform::programFolder());
    CLitVornicPreferences::GetInstance().LoadFromPreferencesKey();
    platform::setTextLanguage(preferences.GetLanguage());
    // Names the place where the program keeps what it remembers, and its message boxes.
    QApplication::setApplicationName(platform::text(57344));

    QMainWindow window;
    window.setWindowTitle(info.GetProductName() + QStringLiteral(" (64-bit)"));
    window.showMaximized();
    GetDataPathSet().LoadFile(preferences.GetDataPathFile(), false);
    return QApplication::exec();
}
