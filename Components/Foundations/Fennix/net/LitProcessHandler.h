#pragma once

#include "Fennix/net/LitProgressHandler.h"
#include "Fennix/object/LitRef.h"

#include <atomic>

enum class LitProcessResult {
    DONE = 0,
    BAD_ADDRESS = 2,
    /// There was nothing to do: the local file is the one to use.
    UP_TO_DATE = 3,
    FILE_ERROR = 4,
    CANCELLED = 5,
    NETWORK_ERROR = 7
};

/// Long work that is prepared on any thread and then run once on a worker thread.
class CLitProcessHandler : public virtual CLitObject {
public:
    explicit CLitProcessHandler(const LitRef<CLitProgressHandler>& progress = {})
        : m_progress(progress) {}

    virtual LitProcessResult Prepare() { return LitProcessResult::DONE; }
    virtual LitProcessResult Run() { return LitProcessResult::DONE; }

    /// Not while the process runs.
    void SetProgressHandler(const LitRef<CLitProgressHandler>& progress) { m_progress = progress; }

    /// From any thread; the process stops at its next step.
    void Cancel() { m_bCancelled = true; }
    bool IsCancelled() const { return m_bCancelled; }

protected:
    /// May be null.
    LitRef<CLitProgressHandler> m_progress;

private:
    std::atomic<bool> m_bCancelled = false;
};
