/*
 * Keeps an ordered list of plain pointers to processes and has those with pending work do it,
 * front to back. The public ways to add all come down to Insert with a place, which Find supplies
 * where a reference is given. Walking the list skips null entries.
 */
#include "engine/commands/history/LitProcessManager.h"

#include <algorithm>

std::size_t CLitProcessManager::Insert(std::size_t place, CLitIProcessObject* process) {
    m_processes.insert(m_processes.begin() + std::ptrdiff_t(place), process);
    return place;
}

// An absent process yields the list's size, and one that was added twice yields its first place.
std::size_t CLitProcessManager::Find(const CLitIProcessObject* process) const {
    return std::size_t(std::find(m_processes.begin(), m_processes.end(), process) -
                       m_processes.begin());
}

std::size_t CLitProcessManager::AddFront(CLitIProcessObject* process) { return Insert(0, process); }

std::size_t CLitProcessManager::AddBack(CLitIProcessObject* process) {
    return Insert(m_processes.size(), process);
}

std::size_t CLitProcessManager::InsertAfter(CLitIProcessObject* process,
                                            const CLitIProcessObject* reference) {
    // For an absent reference in a list of 3, Find gives 3 and the sum 4, one past the last valid
    // place, so it is cut back to 3.
    return Insert(std::min(Find(reference) + 1, m_processes.size()), process);
}

std::size_t CLitProcessManager::InsertBefore(CLitIProcessObject* process,
                                             const CLitIProcessObject* reference) {
    return Insert(Find(reference), process);
}

void CLitProcessManager::Remove(const CLitIProcessObject* process) {
    if (process) std::erase(m_processes, process);
}

bool CLitProcessManager::AllDone() const {
    return std::all_of(m_processes.begin(), m_processes.end(),
                       [](const auto* process) { return !process || process->IsDone(); });
}

void CLitProcessManager::StepPending() {
    // A step may add or remove processes.
    for (std::size_t i = 0; i < m_processes.size(); ++i)
        if (m_processes[i] && !m_processes[i]->IsDone()) m_processes[i]->Step();
}

void CLitProcessManager::NotifyAll() {
    for (std::size_t i = 0; i < m_processes.size(); ++i)
        if (m_processes[i]) m_processes[i]->Notify();
}
