#pragma once

#include "engine/viewport/LitViewport.h"

#include <QObject>
#include <QTimer>

/// Calls back as soon as the event that is being handled is over, and never from within a frame
/// that looks for waiting input: such events are held back then.
class CLitViewport::Scheduler : public QObject {
public:
    explicit Scheduler(std::function<void()> run) : m_run(std::move(run)) {
        m_timer.setSingleShot(true);
        m_timer.callOnTimeout(this, &Scheduler::Request);
    }

    void Request();
    /// So long after the last call.
    void RequestLater(int milliseconds) { m_timer.start(milliseconds); }

protected:
    bool event(QEvent* event) override;

private:
    std::function<void()> m_run;
    QTimer m_timer;
    bool m_bRequested = false;
};
