#include "engine/document/scenemanager/LitOutlineThread.h"

#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"

#include <QDeadlineTimer>
#include <QProgressBar>
#include <QThread>

#include <chrono>

namespace {

constexpr int TEXT_OUTLINE_OF = 70850;
constexpr int PROGRESS_INTERVAL = 250; // ms
/// The outlines of ten thousand small parts take less.
constexpr std::chrono::milliseconds MOMENT{150};

} // namespace

CLitOutlineThread::CLitOutlineThread(const LitRef<CLitProgressBar>& progressBar,
                                     std::function<void()> onDone)
    : m_progressBar(progressBar),
      m_onDone(std::move(onDone)),
      m_messages([this](const platform::Message& message) { OnMessage(message); }) {}

CLitOutlineThread::~CLitOutlineThread() {
    m_bCancelled = true;
    if (m_thread) m_thread->wait();
    if (m_progressBar) m_progressBar->SetMessage(QString());
}

void CLitOutlineThread::AddActor(CLitActor* actor) {
    if (actor) m_actors.push_back({actor, actor->GetDisplayName()});
}

void CLitOutlineThread::Start(std::int32_t outlineMode) {
    m_bRunning = true;
    m_thread.reset(QThread::create([this, outlineMode] { Run(outlineMode); }));
    m_thread->start();
    // A thread that the system refuses would be waited for in vain.
    if (!m_thread->isRunning() && !m_thread->isFinished()) m_bRunning = false;
    // It keeps the priority of the others: an idle thread stands still while other programs keep
    // all processors busy, and with it whoever waits for its end.
    m_thread->wait(QDeadlineTimer(MOMENT));
}

void CLitOutlineThread::LeaveOut(const CLitActor& actor) const {
    std::unique_lock lock(m_mutex);
    m_leftOut.insert(&actor);
    m_outlineMade.wait(lock, [&] { return m_pOutlined != &actor; });
}

void CLitOutlineThread::Run(std::int32_t outlineMode) {
    QElapsedTimer sinceProgress;
    sinceProgress.start();
    for (std::size_t done = 1; done <= m_actors.size() && !m_bCancelled; ++done) {
        if (sinceProgress.elapsed() > PROGRESS_INTERVAL) {
            m_messages.post(PROGRESS, std::intptr_t(done));
            sinceProgress.restart();
        }
        CLitActor* const actor = m_actors[m_actors.size() - done].m_actor.get();
        {
            const std::lock_guard lock(m_mutex);
            if (m_leftOut.contains(actor)) continue;
            m_pOutlined = actor;
        }
        actor->BuildRepresentation(outlineMode);
        const std::lock_guard lock(m_mutex);
        m_pOutlined = nullptr;
        m_outlineMade.notify_all();
    }
    // Whoever finds it done has the message already.
    if (!m_bCancelled) m_messages.post(DONE);
    m_bRunning = false;
}

void CLitOutlineThread::OnMessage(const platform::Message& message) {
    if (message.number == DONE) {
        // The worker may be destroyed in the call.
        const std::function<void()> onDone = m_onDone;
        onDone();
    } else if (m_progressBar) {
        const std::size_t done = std::size_t(message.first);
        m_progressBar->SetMessage(
            GetProgressText(done, m_actors.size(), m_actors[m_actors.size() - done].m_name));
    }
}

QString CLitOutlineThread::GetProgressText(std::size_t part, std::size_t count,
                                           const QString& name) {
    return platform::text(TEXT_OUTLINE_OF, {QString::number(part), QString::number(count), name});
}
