#pragma once

#include "engine/viewport/LitViewport.h"

#include <QObject>

/// Calls back as soon as the event that is being handled is over, and never from within a frame
/// that looks for waiting input: such events are held back then.
class CLitViewport::Scheduler : public QObject {
public:
    explicit Scheduler(std::function<void()> run) : m_run(std::move(run)) {}

    void Request();
    /// Gives the user half a second to go on.
    void RequestLater();

protected:
    bool event(QEvent* event) override;

private:
    std::function<void()> m_run;
    bool m_bRequested = false;
};
