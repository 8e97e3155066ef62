#include "Products/trellaneControl/LitCtrlThread.h"

#include "Fennix/services/LitDialogHelper.h"
#include "gui/player/LitPWEmbedFrameWnd.h"
#include "platform/Embedding.h"
#include "platform/Languages.h"
#include "Products/trellaneControl/TrellaneControlApp.h"

#include <QApplication>
#include <QEventLoop>
#include <QSocketNotifier>
#include <QTimer>

#include <atomic>
#include <cstdlib>
#include <utility>

#include <sys/eventfd.h>
#include <unistd.h>

namespace {

constexpr int BUSY_PERIOD = 10; // ms

/// Ends the thread's event loop, once the user has saved or given up what the host has closed.
void EndWhenAnswered() {
    if (CLitPWEmbedFrameWnd::IsOfferOpen())
        QTimer::singleShot(BUSY_PERIOD, qApp, &EndWhenAnswered);
    else
        // Unlike a request to quit, this asks no window: they would refuse, as an open dialog does.
        QCoreApplication::exit();
}

// Mostly the main one, which ends the process, also when others have made the players.
[[maybe_unused]] const bool s_bLoadingThreadIsWatched = (CLitCtrlThread::StopWithProcess(), true);

thread_local bool t_bHasStartedPlayers = false;

} // namespace

CLitCtrlThread& CLitCtrlThread::Instance() {
    // Goes with the process: at its end the toolkit's own objects may be gone already.
    static auto* const thread = new CLitCtrlThread;
    return *thread;
}

CLitCtrlThread::CLitCtrlThread() : m_nWakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

CLitCtrlThread::~CLitCtrlThread() = default;

bool CLitCtrlThread::Start() {
    if (m_bStarted) return true;
    if (QCoreApplication::instance()) {
        // A host without windows of its own can't show one of ours.
        if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return false;
        m_playerThread = std::this_thread::get_id();
        Enter();
        return m_bStarted = true;
    }
    std::promise<bool> started;
    std::future<bool> result = started.get_future();
    m_thread = std::thread([this, &started] { Run(started); });
    m_bStarted = result.get();
    if (!m_bStarted) m_thread.join();
    t_bHasStartedPlayers = m_bStarted;
    return m_bStarted;
}

void CLitCtrlThread::Enter() {
    m_notifier = std::make_unique<QSocketNotifier>(m_nWakeUp, QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [this] { RunWaiting(); });
    CtrellaneControlApp::InitInstance();
}

void CLitCtrlThread::Run(std::promise<bool>& started) {
    m_playerThread = std::this_thread::get_id();
    const std::unique_ptr<QApplication> application = platform::makeGuestApplication();
    if (!application) return started.set_value(false);
    Enter();
    platform::translateToolkit();
    started.set_value(true);
    QApplication::exec();

    std::deque<Waiting> late;
    {
        const std::lock_guard lock(m_mutex);
        m_bEnded = true;
        late.swap(m_waiting);
    }
    for (const Waiting& call : late)
        if (call.m_done) call.m_done(false);
    m_registry.DeleteAll();
    CLitPWEmbedFrameWnd::DeleteRetired();
    m_notifier.reset();
}

void CLitCtrlThread::StopWithProcess() {
    // When a thread ends the process, its own objects go first, and then what was registered last.
    // A thread that only ends itself leaves the players alone, if the main one is known: otherwise
    // that would end the process under them.
    static std::atomic<bool> isMainThreadWatched = false;
    struct Guard {
        Guard() {
            if (gettid() == getpid()) isMainThreadWatched = true;
        }
        ~Guard() {
            if (t_bHasStartedPlayers && !isMainThreadWatched)
                Instance().Stop();
            else
                std::atexit([] { Instance().Stop(); });
        }
    };
    static thread_local const Guard guard;
}

void CLitCtrlThread::Stop() {
    // A callback may end the process, too.
    if (!m_thread.joinable() || IsOwnThread()) return;
    Post([](CLitCtrlInterface& registry, const Done&) {
        registry.DeleteInstances();
        EndWhenAnswered();
    });
    m_thread.join();
}

bool CLitCtrlThread::Send(const Call& call, bool anyTime) {
    if (!m_bStarted || IsOwnThread()) return RunHere(call);
    StopWithProcess();
    const auto answer = std::make_shared<std::promise<bool>>();
    Push({call, [answer](bool result) { answer->set_value(result); }, anyTime});
    return answer->get_future().get();
}

void CLitCtrlThread::Post(const Call& call) {
    Push({call, [](bool) {}, true});
}

bool CLitCtrlThread::RunHere(const Call& call) {
    struct Answer {
        QEventLoop* m_pLoop = nullptr;
        std::optional<bool> m_result;
    };
    const auto answer = std::make_shared<Answer>();
    call(m_registry, [answer](bool result) {
        answer->m_result = result;
        if (answer->m_pLoop) answer->m_pLoop->quit();
    });
    if (!answer->m_result) {
        QEventLoop loop;
        answer->m_pLoop = &loop;
        loop.exec();
        answer->m_pLoop = nullptr;
    }
    return answer->m_result.value_or(false);
}

void CLitCtrlThread::Push(Waiting call) {
    {
        const std::lock_guard lock(m_mutex);
        if (!m_bEnded) {
            m_waiting.push_back(std::move(call));
            const std::uint64_t one = 1;
            if (write(m_nWakeUp, &one, sizeof one) == sizeof one) return;
            call = std::move(m_waiting.back());
            m_waiting.pop_back();
        }
    }
    call.m_done(false);
}

void CLitCtrlThread::RunWaiting() {
    std::uint64_t count = 0;
    if (read(m_nWakeUp, &count, sizeof count) < 0) count = 0;
    while (true) {
        Waiting next;
        {
            const std::lock_guard lock(m_mutex);
            if (m_waiting.empty()) return;
            // Work that shows its progress lets events through, but the document isn't whole.
            if (!m_waiting.front().m_bAnyTime && CLitDialogHelper::IsInputBlocked()) {
                QTimer::singleShot(BUSY_PERIOD, m_notifier.get(), [this] { RunWaiting(); });
                return;
            }
            next = std::move(m_waiting.front());
            m_waiting.pop_front();
        }
        next.m_call(m_registry, next.m_done);
    }
}
