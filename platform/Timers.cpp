#include "platform/Timers.h"

#include <QApplication>
#include <QMouseEvent>
#include <QTimer>
#include <QTimerEvent>
#include <QWidget>

#include <algorithm>
#include <utility>

namespace platform {
namespace {

/// Sees the user's clicks and keys before any window does.
class Refresh : public QObject {
public:
    Refresh(QWidget* pane, std::function<void()> refresh)
        : QObject(pane), m_pane(*pane), m_refresh(std::move(refresh)) {
        qApp->installEventFilter(this);
        callLater(this, [this] { run(); });
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (isForPane(*receiver, *event)) run();
        return false;
    }

private:
    bool isForPane(const QObject& receiver, const QEvent& event) const {
        switch (event.type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick: {
            // A window finds the widget below the pointer only afterwards.
            const QPointF point = static_cast<const QMouseEvent&>(event).globalPosition();
            return receiver.isWindowType() && m_pane.isVisible() &&
                   m_pane.rect().contains(m_pane.mapFromGlobal(point.toPoint()));
        }
        case QEvent::ShortcutOverride: // comes before the key itself
        case QEvent::KeyPress: {
            const QWidget* const focus = QApplication::focusWidget();
            return focus == &m_pane || m_pane.isAncestorOf(focus);
        }
        default:
            return false;
        }
    }
    void run() {
        if (!m_refresh) return;
        qApp->removeEventFilter(this);
        deleteLater();
        std::exchange(m_refresh, nullptr)();
    }

    QWidget& m_pane;
    std::function<void()> m_refresh;
};

} // namespace

Timers::Timers(std::function<void(int number)> onTick) : m_onTick(std::move(onTick)) {}

void Timers::start(int number, int milliseconds) {
    // Coarse timers may be a twentieth late: nobody sees that of a second, everybody in a motion.
    const Qt::TimerType type = milliseconds < 200 ? Qt::PreciseTimer : Qt::CoarseTimer;
    m_timers[number].start(std::max(milliseconds, 1), type, this);
}

bool Timers::stop(int number) { return m_timers.erase(number) > 0; }

void Timers::stopAll() { m_timers.clear(); }

bool Timers::isRunning(int number) const { return m_timers.count(number) > 0; }

void Timers::timerEvent(QTimerEvent* event) {
    for (const auto& [number, timer] : m_timers)
        if (timer.timerId() == event->timerId()) {
            // By value: the handler may stop this timer or delete this object.
            const auto onTick = m_onTick;
            const int ticked = number;
            onTick(ticked);
            return;
        }
}

void callLater(QObject* owner, std::function<void()> call) {
    // Without a delay the toolkit makes a queued call of it.
    QTimer::singleShot(1, Qt::PreciseTimer, owner, std::move(call));
}

void refreshLater(QWidget* pane, std::function<void()> refresh) {
    new Refresh(pane, std::move(refresh)); // goes when it has run, or with the pane
}

} // namespace platform
