#pragma once

#include "engine/scene/actor/LitActor.h"
#include "platform/Messages.h"

#include <QElapsedTimer>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

class CLitProgressBar;
class QThread;

/// Makes the outlines of parts in the background, on all processors, while the document is shown.
/// The parts stay alive until the worker is destroyed, on the user-interface thread.
class CLitOutlineThread {
public:
    /// When all outlines are made, `onDone` is called on the user-interface thread. The progress
    /// bar may be null.
    CLitOutlineThread(const LitRef<CLitProgressBar>& progressBar, std::function<void()> onDone);
    /// Waits for the outlines that are being made.
    ~CLitOutlineThread();

    /// Before the start. What was added last is outlined first.
    void AddActor(CLitActor* actor);
    bool HasActors() const { return !m_actors.empty(); }
    void Start(std::int32_t outlineMode);
    bool IsRunning() const { return m_bRunning; }
    /// From 0 to 1.
    double GetProgress() const;
    /// Returns when the outlines are made, or when the time is over.
    void Wait(std::chrono::milliseconds atMost) const;
    /// Returns when nothing of the actor is read here any more, so that its geometry can be
    /// changed. An outline that it lacks is missed, and made, after the others.
    void LeaveOut(const CLitActor& actor) const;

    /// What a progress bar says while a part is outlined; parts count from 1.
    static QString GetProgressText(std::size_t part, std::size_t count, const QString& name);

private:
    struct Entry {
        LitRef<CLitActor> m_actor;
        QString m_name;
    };
    enum Message { PROGRESS, DONE };

    void Run(std::int32_t outlineMode);
    /// Ends the one before, if any. Null when there is none left.
    CLitActor* BeginNext(const CLitActor* before);
    void OnMessage(const platform::Message& message);

    std::vector<Entry> m_actors;
    const LitRef<CLitProgressBar> m_progressBar;
    const std::function<void()> m_onDone;
    platform::Messages m_messages;
    std::vector<std::unique_ptr<QThread>> m_threads;
    std::atomic<bool> m_bCancelled = false;
    std::atomic<bool> m_bRunning = false;

    /// Guards all below.
    mutable std::mutex m_mutex;
    mutable std::condition_variable m_outlineMade;
    mutable std::set<const CLitActor*> m_leftOut;
    /// One for each thread.
    std::set<const CLitActor*> m_outlined;
    std::size_t m_nBegun = 0;
    QElapsedTimer m_sinceProgress;
};
