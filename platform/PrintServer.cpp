/*
 * Asks the CUPS library, looked up at run time rather than linked, for its last status; without
 * the library the job counts as taken.
 */
#include "platform/PrintServer.h"

#include <QLibrary>

namespace platform {

bool hasServerTakenJob() {
    constexpr int INTERFACE_VERSION = 2, FIRST_FAILURE = 0x100;
    static const auto getLastStatus = reinterpret_cast<int (*)()>(
        QLibrary::resolve(QStringLiteral("cups"), INTERFACE_VERSION, "cupsLastError"));
    if (!getLastStatus) return true;
    const int status = getLastStatus();
    return status >= 0 && status < FIRST_FAILURE;
}

} // namespace platform
