#pragma once

#include "engine/scene/actor/LitActor.h"
#include "platform/Messages.h"

#include <QElapsedTimer>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

class CLitProgressBar;
class QThread;

/// Makes the outlines of parts in the background, one after the other, while the document is shown.
/// The parts stay alive until the worker is destroyed, on the user-interface thread.
class CLitOutlineThread {
public:
    /// When all outlines are made, `onDone` is called on the user-interface thread. The progress
    /// bar may be null.
    CLitOutlineThread(const LitRef<CLitProgressBar>& progressBar, std::function<void()> onDone);
    /// Waits for the outline that is being made.
    ~CLitOutlineThread();

    /// Before the start. What was added last is outlined first.
    void AddActor(CLitActor* actor);
    bool HasActors() const { return !m_actors.empty(); }
    /// Returns when the outlines are made, or a moment later: quick ones are in the picture that is
    /// asked for next, instead of in a second one.
    void Start(std::int32_t outlineMode);
    bool IsRunning() const { return m_bRunning; }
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
    void OnMessage(const platform::Message& message);

    std::vector<Entry> m_actors;
    const LitRef<CLitProgressBar> m_progressBar;
    const std::function<void()> m_onDone;
    platform::Messages m_messages;
    std::unique_ptr<QThread> m_thread;
    std::atomic<bool> m_bCancelled = false;
    std::atomic<bool> m_bRunning = false;

    /// Guards the actors below.
    mutable std::mutex m_mutex;
    mutable std::condition_variable m_outlineMade;
    mutable std::set<const CLitActor*> m_leftOut;
    const CLitActor* m_pOutlined = nullptr;
};
