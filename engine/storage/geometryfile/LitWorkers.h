#pragma once

#include <QThreadPool>

#include <functional>
#include <future>
#include <memory>

/// Threads for one piece of work. Tasks start in the order of their coming; those that haven't
/// started are dropped with the object, which waits for the others. Work that is done sooner than
/// threads start needs none: each task is then done when it comes.
class LitWorkers {
public:
    explicit LitWorkers(bool withThreads = true) : m_bWithThreads(withThreads) {}
    ~LitWorkers() {
        m_pool.clear();
        m_pool.waitForDone();
    }
    LitWorkers(const LitWorkers&) = delete;
    LitWorkers& operator=(const LitWorkers&) = delete;

    int GetCount() const { return m_pool.maxThreadCount(); }

    template <class F>
    std::future<std::invoke_result_t<F>> Run(F function) {
        using Task = std::packaged_task<std::invoke_result_t<F>()>;
        auto task = std::make_shared<Task>(std::move(function));
        auto result = task->get_future();
        if (m_bWithThreads)
            m_pool.start([task] { (*task)(); });
        else
            (*task)();
        return result;
    }

private:
    const bool m_bWithThreads;
    QThreadPool m_pool;
};

template <class T>
bool IsReady(const std::future<T>& future) {
    return future.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}
