#include "platform/EndSignals.h"

#include "platform/Timers.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <csignal>
#include <utility>

#include <sys/eventfd.h>

namespace platform {

static int s_request = -1;

void endOnSignals(std::function<void()> end) {
    s_request = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
    auto* const notifier = new QSocketNotifier(s_request, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, [notifier, end = std::move(end)] {
        notifier->setEnabled(false);
        callLater(qApp, end);
    });

    struct sigaction action {};
    action.sa_handler = [](int) { eventfd_write(s_request, 1); };
    action.sa_flags = int(SA_RESETHAND) | SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        // Whoever started the program may want it to go on, as nohup does.
        struct sigaction former {};
        sigaction(signal, nullptr, &former);
        if (former.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
    }
}

} // namespace platform
