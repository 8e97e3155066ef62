#pragma once

#include "Products/trellaneControl/LitCtrlInterface.h"

#include <deque>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <thread>

class QSocketNotifier;

/// The way of the host's calls to the thread of the players: that of the host's own Qt application,
/// or else one that the first player starts and that stays until the process ends, because the
/// toolkit can't begin a second time.
class CLitCtrlThread {
public:
    using Done = CLitCtrlInterface::Done;
    /// Calls `done` once, now or later.
    using Call = std::function<void(CLitCtrlInterface& registry, Done done)>;

    static CLitCtrlThread& Instance();
    CLitCtrlThread();
    ~CLitCtrlThread();
    CLitCtrlThread(const CLitCtrlThread&) = delete;
    CLitCtrlThread& operator=(const CLitCtrlThread&) = delete;

    /// When there is to be a player. False when the process can't have one.
    bool Start();

    /// The end of the process destroys the engine's objects: the players must be gone before. For
    /// each thread that may end it.
    static void StopWithProcess();

    /// Returns the call's answer. What may come `anyTime` doesn't wait for a document that is being
    /// read.
    bool Send(const Call& call, bool anyTime = false);
    bool IsOwnThread() const { return std::this_thread::get_id() == m_playerThread; }
    /// Returns at once.
    void Post(const Call& call);

private:
    struct Waiting {
        Call m_call;
        Done m_done;
        bool m_bAnyTime;
    };

    /// Prepares the engine on the thread of the players, which is the present one.
    void Enter();
    void Run(std::promise<bool>& started);
    void Stop();
    bool RunHere(const Call& call);
    void Push(Waiting call);
    void RunWaiting();

    CLitCtrlInterface m_registry;
    bool m_bStarted = false;
    std::thread m_thread;
    std::thread::id m_playerThread;

    // Wakes the thread of the players. Not a queued call of the toolkit: those come also while the
    // engine only looks whether the user has done something.
    const int m_nWakeUp;
    std::unique_ptr<QSocketNotifier> m_notifier;
    /// Guards the calls that wait, and whether there may be more.
    std::mutex m_mutex;
    std::deque<Waiting> m_waiting;
    bool m_bEnded = false;
};
