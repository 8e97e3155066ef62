/*
 * Finds tree nodes by name in a hash table with linear probing, where a slot holds the first node
 * of a name. Further nodes of that name follow through m_pNextNamesake in the order they were
 * added, and the first one's m_pPreviousNamesake is the last. FindSlot compares with the first
 * node's GetPathName, so a node has to be removed under its old name before it takes a new one.
 */
#include "engine/scene/tree/LitNodeNames.h"

#include "engine/scene/tree/LitAssyNode.h"

#include <QHash>

#include <utility>

std::size_t LitNodeNames::Hash(QStringView name) { return qHash(name, 0); }

// The name's slot, or the free one where it belongs.
std::size_t LitNodeNames::FindSlot(QStringView name, std::size_t hash) const {
    const std::size_t mask = m_slots.size() - 1;
    std::size_t at = hash & mask;
    while (const CLitAssyNode* first = m_slots[at].m_pFirst) {
        if (m_slots[at].m_nHash == hash && first->GetPathName() == name) break;
        at = (at + 1) & mask;
    }
    return at;
}

CLitAssyNode* LitNodeNames::Find(QStringView name) const {
    return m_slots.empty() ? nullptr : m_slots[FindSlot(name, Hash(name))].m_pFirst;
}

void LitNodeNames::Add(CLitAssyNode* node, QStringView name) {
    // FindSlot stops only at a match or a free slot, so half of them stay free: with 16 slots, the
    // ninth name makes 18 > 16 and doubles the table first.
    if (2 * (m_nCount + 1) > m_slots.size()) Grow();
    const std::size_t hash = Hash(name);
    Slot& slot = m_slots[FindSlot(name, hash)];
    node->m_pNextNamesake = nullptr;
    if (slot.m_pFirst) {
        CLitAssyNode* const last = slot.m_pFirst->m_pPreviousNamesake;
        last->m_pNextNamesake = node;
        node->m_pPreviousNamesake = last;
        slot.m_pFirst->m_pPreviousNamesake = node;
    } else {
        // A single node is its own last one.
        node->m_pPreviousNamesake = node;
        slot = {node, hash};
        ++m_nCount;
    }
}

void LitNodeNames::Remove(CLitAssyNode* node, QStringView name) {
    if (m_slots.empty()) return;
    std::size_t at = FindSlot(name, Hash(name));
    CLitAssyNode* const first = m_slots[at].m_pFirst;
    if (!first) return;
    CLitAssyNode* const next = node->m_pNextNamesake;
    CLitAssyNode* const previous = node->m_pPreviousNamesake;
    node->m_pNextNamesake = node->m_pPreviousNamesake = nullptr;
    if (node != first) {
        previous->m_pNextNamesake = next;
        (next ? next : first)->m_pPreviousNamesake = previous;
        return;
    }
    if (next) {
        next->m_pPreviousNamesake = previous;
        m_slots[at].m_pFirst = next;
        return;
    }
    // Moves up what was put behind this slot because it was taken.
    const std::size_t mask = m_slots.size() - 1;
    for (std::size_t other = (at + 1) & mask; m_slots[other].m_pFirst; other = (other + 1) & mask) {
        const std::size_t home = m_slots[other].m_nHash & mask;
        // An entry stays if its home lies behind the gap. With the gap at 3, one at 5 with home 4
        // stays (1 < 2), while one with home 3 moves up (2 < 2 fails).
        if (((other - home) & mask) < ((other - at) & mask)) continue;
        m_slots[at] = m_slots[other];
        at = other;
    }
    m_slots[at] = {};
    --m_nCount;
}

void LitNodeNames::Clear() {
    m_slots = {};
    m_nCount = 0;
}

void LitNodeNames::Grow() {
    std::vector<Slot> old = std::exchange(m_slots, {});
    m_slots.resize(old.empty() ? 16 : 2 * old.size());
    const std::size_t mask = m_slots.size() - 1;
    for (const Slot& slot : old) {
        if (!slot.m_pFirst) continue;
        // The old names all differ, so the first free slot will do without comparing.
        std::size_t at = slot.m_nHash & mask;
        while (m_slots[at].m_pFirst)
            at = (at + 1) & mask;
        m_slots[at] = slot;
    }
}
