#include "platform/EndSignals.h"

#include "platform/Timers.h"

#include <QGuiApplication>
#include <QSessionManager>
#include <QSocketNotifier>

#include <csignal>
#include <utility>

#include <sys/eventfd.h>

// The window system's own header defines names that clash with the toolkit's.
extern "C" void XSetIOErrorExitHandler(Display* display, void (*handler)(Display*, void*),
                                       void* data);

namespace platform {

static int s_request = -1;
static std::function<void()> s_rescue;
static QtMessageHandler s_usualMessages;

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

void whenDisplayGoes(std::function<void()> rescue) {
    s_rescue = std::move(rescue);
    if (s_usualMessages) return;
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11 || !x11->display()) return;
    // Whoever draws would end the process, also in the middle of the rescue.
    XSetIOErrorExitHandler(
        x11->display(), [](Display*, void*) {}, nullptr);
    // The toolkit tells nobody else.
    s_usualMessages = qInstallMessageHandler(
        [](QtMsgType type, const QMessageLogContext& context, const QString& text) {
            s_usualMessages(type, context, text);
            if (!text.startsWith(QLatin1String("The X11 connection broke"))) return;
            if (const auto rescue = std::exchange(s_rescue, {})) rescue();
        });
}

void keepWorkAtEnd() {
    const auto keep = [] {
        if (auto* const session = qApp->findChild<QSessionManager*>())
            emit qGuiApp->commitDataRequest(*session);
    };
    endOnSignals([keep] {
        keep();
        QCoreApplication::exit();
    });
    whenDisplayGoes(keep);
}

} // namespace platform
