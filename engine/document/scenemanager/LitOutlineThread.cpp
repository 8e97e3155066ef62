/*
 * Builds the representations of a list of actors on several threads. The workers share one counter
 * under the mutex: each calls BeginNext, which ends its former actor and hands out the next, until
 * none is left or the work is cancelled. Progress and the end are posted as messages, which
 * OnMessage turns into text and the callback. AddActor belongs before Start, since the workers
 * read the list.
 */
#include "engine/document/scenemanager/LitOutlineThread.h"

#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"

#include <QDeadlineTimer>
#include <QProgressBar>
#include <QThread>

#include <algorithm>

namespace {

constexpr int TEXT_OUTLINE_OF = 70850;
constexpr int PROGRESS_INTERVAL = 250; // ms

} // namespace

CLitOutlineThread::CLitOutlineThread(const LitRef<CLitProgressBar>& progressBar,
                                     std::function<void()> onDone)
    : m_progressBar(progressBar),
      m_onDone(std::move(onDone)),
      m_messages([this](const platform::Message& message) { OnMessage(message); }) {}

CLitOutlineThread::~CLitOutlineThread() {
    // Set before the waiting, so that each worker stops after the actor it has in hand.
    m_bCancelled = true;
    for (const auto& thread : m_threads)
        thread->wait();
    if (m_progressBar) m_progressBar->SetMessage(QString());
}

void CLitOutlineThread::AddActor(CLitActor* actor) {
    if (actor) m_actors.push_back({actor, actor->GetDisplayName()});
}

void CLitOutlineThread::Start(std::int32_t outlineMode) {
    // Set before any worker starts, since the last one to finish clears it.
    m_bRunning = true;
    m_sinceProgress.start();
    // They keep the priority of the others: an idle thread stands still while other programs keep
    // all processors busy, and with it whoever waits for its end.
    const auto count = std::min(m_actors.size(), std::size_t(QThread::idealThreadCount()));
    for (std::size_t i = 0; i < count; ++i) {
        std::unique_ptr<QThread> thread(QThread::create([this, outlineMode] { Run(outlineMode); }));
        thread->start();
        // One that the system refuses would be waited for in vain.
        if (thread->isRunning() || thread->isFinished()) m_threads.push_back(std::move(thread));
    }
    // Without actors or threads no worker could clear the flag, and no DONE is posted.
    if (m_threads.empty()) m_bRunning = false;
}

void CLitOutlineThread::Wait(std::chrono::milliseconds atMost) const {
    // One deadline for all threads: with 100 ms, if the first takes 70, the others share the
    // remaining 30.
    const QDeadlineTimer end(atMost);
    for (const auto& thread : m_threads)
        thread->wait(end);
}

double CLitOutlineThread::GetProgress() const {
    const std::lock_guard lock(m_mutex);
    return double(m_nBegun) / double(m_actors.size());
}

void CLitOutlineThread::LeaveOut(const CLitActor& actor) const {
    std::unique_lock lock(m_mutex);
    m_leftOut.insert(&actor);
    // Once this returns, no worker is building the actor or will begin it; one that was in hand is
    // finished first.
    m_outlineMade.wait(lock, [&] { return !m_outlined.contains(&actor); });
}

void CLitOutlineThread::Run(std::int32_t outlineMode) {
    CLitActor* actor = nullptr;
    while ((actor = BeginNext(actor)))
        actor->BuildRepresentation(outlineMode);
}

CLitActor* CLitOutlineThread::BeginNext(const CLitActor* before) {
    const std::lock_guard lock(m_mutex);
    // Null on a worker's first call, which erases nothing. Otherwise the actor is finished, and
    // LeaveOut may be waiting for it.
    if (m_outlined.erase(before)) m_outlineMade.notify_all();
    while (m_nBegun < m_actors.size() && !m_bCancelled) {
        ++m_nBegun;
        // From the back: of 5 actors, the first to begin has index 4 and the last index 0.
        CLitActor* const actor = m_actors[m_actors.size() - m_nBegun].m_actor.get();
        // Actors left out still count as begun, so progress reaches the full count.
        if (m_leftOut.contains(actor)) continue;
        if (m_sinceProgress.hasExpired(PROGRESS_INTERVAL)) {
            m_messages.post(PROGRESS, std::intptr_t(m_nBegun));
            m_sinceProgress.restart();
        }
        m_outlined.insert(actor);
        return actor;
    }
    // Whoever finds it done has the message already.
    if (m_outlined.empty() && m_bRunning) {
        if (!m_bCancelled) m_messages.post(DONE);
        m_bRunning = false;
    }
    return nullptr;
}

void CLitOutlineThread::OnMessage(const platform::Message& message) {
    if (message.number == DONE) {
        // The worker may be destroyed in the call.
        const std::function<void()> onDone = m_onDone;
        onDone();
    } else if (m_progressBar) {
        // The count also gives the actor, by the same rule as in BeginNext: 2 of 5 is index 3. The
        // stored name spares asking an actor that a worker may be building.
        const std::size_t done = std::size_t(message.first);
        m_progressBar->SetMessage(
            GetProgressText(done, m_actors.size(), m_actors[m_actors.size() - done].m_name));
    }
}

QString CLitOutlineThread::GetProgressText(std::size_t part, std::size_t count,
                                           const QString& name) {
    return platform::text(TEXT_OUTLINE_OF, {QString::number(part), QString::number(count), name});
}
