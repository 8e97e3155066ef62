/*
 * Runs the player from start to end, with the crash reporter in place before the player is made
 * and the rescue of unsaved work only while the event loop runs.
 */
#include "platform/EndSignals.h"
#include "platform/Memory.h"
#include "platform/MessageBus.h"
#include "Products/trellanePlayer/crash/CrashReporter.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"

#include <QApplication>

#include <optional>

int main(int argc, char** argv) {
    // A document is shown at once.
    argc > 1 ? platform::reserveLargePages() : platform::takeMemoryInLargePieces();
    std::optional<platform::NoNewMessageBus> noNewBus(std::in_place);
    QApplication application(argc, argv);
    noNewBus.reset();
    // Comes before any set-up, since a process started for the message has to show it and end.
    if (ShowCrashMessage(QApplication::arguments().mid(1))) return 0;
    InstallCrashReporter();
    CtrellanePlayerApp player;
    if (!player.InitInstance(QApplication::arguments().mid(1))) {
        player.ExitInstance();
        return 1;
    }
    // Now the user's folder is there, and the log.
    InstallCrashReporter();
    SetCrashRescue([&player] { return player.GetMainFrame()->KeepUnsavedWork(); });
    platform::endOnSignals([&player] {
        player.GetMainFrame()->KeepUnsavedWork();
        QApplication::exit();
    });
    platform::whenDisplayGoes([&player] { player.GetMainFrame()->KeepUnsavedWork(); });
    const int result = QApplication::exec();
    // The callbacks use the player and its main frame, so they are taken back before ExitInstance
    // and before the player is destroyed.
    SetCrashRescue({});
    platform::whenDisplayGoes({});
    player.ExitInstance();
    return result;
}
