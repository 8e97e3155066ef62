/*
 * Finds the keys around a frame: the constructor settles on a single key where there is nothing to
 * blend, otherwise m_to is the later of two neighbours and the getters step from it.
 */
#include "engine/animation/LitKeyInterval.h"

LitKeyInterval::LitKeyInterval(const CLitKeyMap* keys, float time, bool fine) {
    if (!keys || keys->GetKeys().empty()) return;
    m_pKeys = &keys->GetKeys();
    m_to = m_pKeys->lower_bound(std::int32_t(time));
    // Time 10.5 is cut to 10, so a key at 10 is found though it lies earlier.
    if (m_to != m_pKeys->end() && float(m_to->first) < time) {
        if (fine)
            ++m_to;
        else
            m_pSingle = m_to->second.get();
    }
    if (m_to == m_pKeys->end())
        m_pSingle = m_pKeys->rbegin()->second.get();
    else if (m_to == m_pKeys->begin() || float(m_to->first) == time)
        m_pSingle = m_to->second.get();
}

const CLitKey& LitKeyInterval::GetBefore() const {
    const auto from = std::prev(m_to);
    return *(from == m_pKeys->begin() ? from : std::prev(from))->second;
}

const CLitKey& LitKeyInterval::GetAfter() const {
    const auto next = std::next(m_to);
    return *(next == m_pKeys->end() ? m_to : next)->second;
}

std::array<float, 4> LitKeyInterval::GetTimes() const {
    // Keys at 10 and 20 alone give 0, 10, 20, 30: a missing neighbour is mirrored.
    const auto from = float(GetFrom().GetTime()), to = float(GetTo().GetTime());
    const auto before = float(GetBefore().GetTime()), after = float(GetAfter().GetTime());
    return {before == from ? 2 * from - to : before, from, to, after == to ? 2 * to - from : after};
}
