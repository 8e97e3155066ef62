/*
 * Provides the services' behaviour for a program without a user interface, and owns the one
 * installed instance. SetInstance counts installations, and null takes one back.
 */
#include "Fennix/services/FennixGUIServices.h"

#include <QCoreApplication>

namespace {

std::unique_ptr<CFennixGUIServices> g_services;
int g_installed = 0;

} // namespace

bool CFennixGUIServices::DownloadToLocal(const CLitURI& source, CLitURI& destination) {
    if (source.GetKind() == LIT_URI_URL) return false;
    destination = source;
    return true;
}

void CFennixGUIServices::FetchLater(const CLitURI&,
                                    const std::function<void(const QString&)>& onEnd) {
    // Queued, so that onEnd runs from the event loop and not within this call. The lambda holds
    // its own copy, as the caller's function may be gone by then.
    QMetaObject::invokeMethod(
        QCoreApplication::instance(), [onEnd] { onEnd({}); }, Qt::QueuedConnection);
}

void CFennixGUIServices::MessageBox(const QString&, const QString&) {}

void CFennixGUIServices::MessageBoxById(int, const QString&) {}

CFennixGUIServices* CFennixGUIServices::Instance() { return g_services.get(); }

void CFennixGUIServices::SetInstance(std::unique_ptr<CFennixGUIServices> services) {
    if (services) {
        g_services = std::move(services);
        ++g_installed;
    } else if (--g_installed <= 0) {
        g_services.reset();
        // A null without an installation brings the count to -1; back at 0, the next installation
        // counts as 1 again.
        g_installed = 0;
    }
}
