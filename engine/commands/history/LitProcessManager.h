#pragma once

#include "Fennix/object/LitManager.h"

#include <vector>

/// A service of the document that puts work off until a viewport draws.
class CLitIProcessObject {
public:
    /// Does the work, or a part of it.
    virtual void Step() = 0;
    /// Other work of the document has been done.
    virtual void Notify() {}

    bool IsDone() const { return m_bDone; }
    void SetDone(bool on) { m_bDone = on; }

protected:
    ~CLitIProcessObject() = default;

private:
    bool m_bDone = true;
};

/// Has the services of a document do what they put off. They aren't owned, and one that was added
/// twice works twice.
class CLitProcessManager : public CLitManager {
public:
    /// These answer the place in the order; without the reference the process comes last.
    /// @{
    std::size_t AddFront(CLitIProcessObject* process);
    std::size_t AddBack(CLitIProcessObject* process);
    std::size_t InsertAfter(CLitIProcessObject* process, const CLitIProcessObject* reference);
    std::size_t InsertBefore(CLitIProcessObject* process, const CLitIProcessObject* reference);
    /// @}
    /// Every entry of it.
    void Remove(const CLitIProcessObject* process);

    bool AllDone() const;
    void StepPending();
    void NotifyAll();

private:
    std::size_t Insert(std::size_t place, CLitIProcessObject* process);
    std::size_t Find(const CLitIProcessObject* process) const;

    std::vector<CLitIProcessObject*> m_processes;
};
