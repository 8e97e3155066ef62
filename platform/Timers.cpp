#include "platform/Timers.h"

#include <QTimer>
#include <QTimerEvent>

#include <algorithm>

namespace platform {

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

} // namespace platform
