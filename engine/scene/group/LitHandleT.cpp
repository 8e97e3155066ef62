#include "engine/scene/group/LitHandleT.h"

#include "engine/scene/tree/LitModifiable.h"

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
    while (target.m_pHandles)
        target.m_pHandles->Leave();
}

template class CLitHandleT<CLitModifiable>;

void ResolveHandles(CLitHandleSet& handles, CLitModifiableSet& objects, bool removeResolved) {
    for (auto next = handles.begin(); next != handles.end();) {
        CLitModifiable* const target = (*next)->GetTarget();
        if (target) objects.insert(target);
        next = target && removeResolved ? handles.erase(next) : std::next(next);
    }
}
