/*
 * Runs transfers on a pool of threads and hands each result back on the thread of the user
 * interface. Only that thread touches m_running, in Start and in the posted call, so the set needs
 * no lock.
 */
#include "gui/controls/transfers/LitBackgroundDownloads.h"

#include <QCoreApplication>
#include <QPointer>

CLitBackgroundDownloads& CLitBackgroundDownloads::Instance() {
    static QPointer<CLitBackgroundDownloads> s_instance;
    // The pointer turns null when the application deletes its child, so a later call doesn't use a
    // dead object.
    if (!s_instance) s_instance = new CLitBackgroundDownloads(QCoreApplication::instance());
    return *s_instance;
}

CLitBackgroundDownloads::CLitBackgroundDownloads(QObject* parent) : QObject(parent) {
    constexpr int MOST_SERVERS_ALLOW = 8;
    m_threads.setMaxThreadCount(MOST_SERVERS_ALLOW);
}

CLitBackgroundDownloads::~CLitBackgroundDownloads() {
    // Drops what hasn't begun, then cancels and waits for the rest, because the tasks use this
    // object. Results still queued for it are discarded, and their onEnd isn't called.
    m_threads.clear();
    for (const LitRef<CLitDataTransfer>& transfer : m_running)
        transfer->Cancel();
    m_threads.waitForDone();
}

void CLitBackgroundDownloads::Start(const LitRef<CLitDataTransfer>& transfer,
                                    const std::function<void(const QString&)>& onEnd) {
    m_running.insert(transfer);
    m_threads.start([this, transfer, onEnd] {
        transfer->Prepare();
        const LitProcessResult result = transfer->Run();
        const bool isHere =
            result == LitProcessResult::DONE || result == LitProcessResult::UP_TO_DATE;
        QMetaObject::invokeMethod(
            this,
            [this, transfer, onEnd, isHere] {
                m_running.erase(transfer);
                onEnd(isHere ? transfer->GetLocalPath() : QString());
            },
            Qt::QueuedConnection);
    });
}
