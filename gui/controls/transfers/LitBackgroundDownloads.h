#pragma once

#include "Fennix/net/LitDataTransfer.h"

#include <QObject>
#include <QThreadPool>

#include <functional>
#include <set>

/// Runs downloads while the program goes on. User-interface thread only.
class CLitBackgroundDownloads : public QObject {
public:
    /// Goes with the application, whatever then still runs.
    static CLitBackgroundDownloads& Instance();

    /// Calls back from the event loop, with the copy; an empty path when there is none.
    void Start(const LitRef<CLitDataTransfer>& transfer,
               const std::function<void(const QString& localFile)>& onEnd);

private:
    explicit CLitBackgroundDownloads(QObject* parent);
    ~CLitBackgroundDownloads() override;

    /// These mostly wait.
    QThreadPool m_threads;
    std::set<LitRef<CLitDataTransfer>> m_running;
};
