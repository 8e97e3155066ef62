/*
 * Links uncounted handles into a list that starts at their target, so that ReleaseHandlesOf can
 * empty them all. Counted handles hold a reference instead and stay out of the list. The free
 * functions turn handles into the objects they stand for.
 */
#include "engine/scene/group/LitHandleT.h"

#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"

#include <algorithm>
#include <utility>

template <class T>
CLitHandleT<T>::~CLitHandleT() {
    Leave();
}

template <class T>
void CLitHandleT<T>::SetTarget(T* target, bool counted) {
    // The former target may go with its last reference, and this handle's name with it.
    const LitRef<T> former = std::move(m_counted);
    Leave();
    m_pTarget = target;
    if (!target) return;
    if (counted) {
        m_counted = target;
        return;
    }
    m_pNext = target->m_pHandles;
    if (m_pNext) m_pNext->m_ppPrevious = &m_pNext;
    // Points to whichever pointer leads here, the target's head or the previous handle's m_pNext,
    // so Leave needs no search and no special case for the first handle.
    m_ppPrevious = &target->m_pHandles;
    target->m_pHandles = this;
}

template <class T>
void CLitHandleT<T>::Leave() {
    m_pTarget = nullptr;
    if (!m_ppPrevious) return;
    *m_ppPrevious = m_pNext;
    if (m_pNext) m_pNext->m_ppPrevious = m_ppPrevious;
    m_pNext = nullptr;
    m_ppPrevious = nullptr;
}

template <class T>
void CLitHandleT<T>::ReleaseHandlesOf(T& target) {
    // Leave makes the next handle the head, which ends the loop.
    while (target.m_pHandles)
        target.m_pHandles->Leave();
}

template class CLitHandleT<CLitModifiable>;

std::vector<CLitModifiable*> LitListTargets(const CLitHandle& handle) {
    std::vector<CLitModifiable*> bodies;
    CLitModifiable* const target = handle.GetTarget();
    if (!target) return bodies;
    auto* const node = dynamic_cast<CLitAssyNode*>(target);
    const CLitAssyRoot* const root = node ? node->GetAssyRoot() : nullptr;
    if (root && root->GetServer() && !handle.GetName().isEmpty())
        root->GetServer()->CollectModifiables(handle.GetName(), bodies);
    // Namesakes count only if the target is among them: for target C, a find of A and B yields
    // just C.
    return std::ranges::count(bodies, target) ? bodies : std::vector{target};
}

void ResolveHandles(CLitHandleSet& handles, CLitModifiableSet& objects, bool removeResolved) {
    for (auto next = handles.begin(); next != handles.end();) {
        const std::vector<CLitModifiable*> targets = LitListTargets(**next);
        objects.insert(targets.begin(), targets.end());
        // A handle without targets stays in the set, even with removeResolved.
        next = !targets.empty() && removeResolved ? handles.erase(next) : std::next(next);
    }
}
