#include "tests/support/RealInput.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QWidget>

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

bool sendInput(const QWidget& window, const QStringList& actions) {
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
    return QProcess::execute("xdotool", arguments) == 0;
}
