#include "tests/support/RealInput.h"

#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QWidget>
#include <QWindow>

#include <cstring>

bool waitFor(const std::function<bool()>& condition) {
    QElapsedTimer timer;
    timer.start();
    while (!condition()) {
        if (timer.elapsed() > 60'000) return false; // however busy the machine is
        runEvents(5);
    }
    return true;
}

void runEvents(int milliseconds) {
    QElapsedTimer timer;
    for (timer.start(); timer.elapsed() < milliseconds;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
}

bool showActive(QWidget& window) {
    window.show();
    return waitFor([&] {
        if (window.isActiveWindow()) return true;
        window.activateWindow(); // a window manager that is busy placing it may overhear the first
        runEvents(20);
        return false;
    });
}

namespace {

/// Sees when the program has read all that the X server told it before a window got an icon name.
class Mark : QAbstractNativeEventFilter {
public:
    Mark() {
        m_window.create();
        QCoreApplication::instance()->installNativeEventFilter(this);
    }
    QStringList getCommand() const {
        return {"set_window", "--icon-name", "mark", QString::number(m_window.winId())};
    }
    bool isSeen() const { return m_isSeen; }

private:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        // As the X protocol has it.
        constexpr std::uint8_t PROPERTY_NOTIFY = 28;
        constexpr std::uint32_t WM_ICON_NAME = 37;
        struct {
            std::uint8_t type, unused;
            std::uint16_t sequence;
            std::uint32_t window, property;
        } event;
        std::memcpy(&event, message, sizeof event);
        m_isSeen |= (event.type & 0x7f) == PROPERTY_NOTIFY && event.window == m_window.winId() &&
                    event.property == WM_ICON_NAME;
        return false;
    }

    QWindow m_window;
    bool m_isSeen = false;
};

} // namespace

bool sendAndHandle(const QStringList& arguments) {
    const Mark mark;
    // One after the other: what is typed may be anything.
    if (QProcess::execute("xdotool", arguments) != 0 ||
        QProcess::execute("xdotool", mark.getCommand()) != 0)
        return false;
    const bool handled = waitFor([&] { return mark.isSeen(); });
    runEvents(30); // what follows from it
    return handled;
}

QStringList toCommands(const QWidget& window, const QStringList& actions) {
    QStringList arguments;
    for (const QString& action : actions) {
        if (action.startsWith("at ")) {
            const QStringList place = action.mid(3).split(',');
            arguments += {"mousemove", "--window", QString::number(window.winId()), place.value(0),
                          place.value(1)};
        } else {
            arguments += action.split(' ');
        }
    }
    return arguments;
}

bool sendInput(const QWidget& window, const QStringList& actions) {
    return QProcess::execute("xdotool", toCommands(window, actions)) == 0;
}
