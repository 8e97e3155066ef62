#pragma once

#include "engine/animation/LitKeyMap.h"

/// Where a time lies among the keys of a map, which must outlive it.
class LitKeyInterval {
public:
    /// With `fine`, times within the first frame after a key already lie between that key and the
    /// next one; without it they count as the key's.
    LitKeyInterval(const CLitKeyMap* keys, float time, bool fine = true);

    /// False when the time lies on a key or outside of all.
    bool IsBetween() const { return !m_pSingle && m_pKeys; }
    /// The value there, when the time doesn't lie between two keys; null without keys.
    CLitProperty* GetSingleValue() const { return m_pSingle ? m_pSingle->GetValue() : nullptr; }

    /// These are for times between two keys.
    /// @{
    const CLitKey& GetFrom() const { return *std::prev(m_to)->second; }
    const CLitKey& GetTo() const { return *m_to->second; }
    /// The keys before and after them; at the ends the nearer of the two.
    /// @{
    const CLitKey& GetBefore() const;
    const CLitKey& GetAfter() const;
    /// @}
    /// Times of all four; a missing key mirrors the interval.
    std::array<float, 4> GetTimes() const;
    /// @}

private:
    const CLitKeyMap::Keys* m_pKeys = nullptr;
    const CLitKey* m_pSingle = nullptr;
    CLitKeyMap::Keys::const_iterator m_to;
};
