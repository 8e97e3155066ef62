#pragma once

#include <QBasicTimer>
#include <QObject>

#include <functional>
#include <map>

class QWidget;

namespace platform {

/// Numbered timers of a window or a panel. They tick on the thread they live on until stopped; an
/// owner that goes takes its timers with it.
class Timers : public QObject {
public:
    explicit Timers(std::function<void(int number)> onTick);

    /// A timer that already runs starts again with the new period.
    void start(int number, int milliseconds);
    bool stop(int number);
    void stopAll();
    bool isRunning(int number) const;

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    std::function<void(int)> m_onTick;
    std::map<int, QBasicTimer> m_timers;
};

/// Calls back once from the event loop, unless `owner` goes before. Unlike a queued call it never
/// comes in the middle of work that asks for waiting input.
void callLater(QObject* owner, std::function<void()> call);

/// The same for what a pane shows, but never after the user's next click or key in it. On a busy
/// machine these come together with the click that has changed what the pane is to show.
void refreshLater(QWidget* pane, std::function<void()> refresh);

} // namespace platform
