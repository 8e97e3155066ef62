/*
 * Stores a property's keys in a map ordered by frame and answers lookups from that order. AddKey
 * is the gate for new keys, AddKeyValue included, and the first key decides which property is
 * accepted. Copies of keys and maps clone what they hold, so changing a copy leaves the source
 * alone.
 */
#include "engine/animation/LitKeyMap.h"

#include "engine/animation/LitInterpolator.h"

#include <iterator>

CLitKey::CLitKey(const CLitKey& other)
    : CLitObject(other),
      m_nTime(other.m_nTime),
      m_value(other.m_value ? LitClone(*other.m_value) : nullptr) {}

CLitKey::~CLitKey() = default;

std::size_t CLitKey::GetMemoryUsage() const {
    return m_value ? m_value->GetObjectSize() + m_value->GetMemoryUsage() : 0;
}

bool CLitKey::IsEqual(const CLitKey& other) const {
    // The negations compare only presence: one key with a value and one without are unequal, two
    // without are equal.
    if (m_nTime != other.m_nTime || !m_value != !other.m_value) return false;
    return !m_value || m_value->IsSameBase(*other.m_value);
}

CLitKeyMap::CLitKeyMap(const CLitKeyMap& other) : CLitObject(other) {
    for (const auto& [time, key] : other.m_keys)
        m_keys.emplace_hint(m_keys.end(), time, LitClone(*key));
}

CLitKeyMap::~CLitKeyMap() = default;

std::size_t CLitKeyMap::GetMemoryUsage() const {
    std::size_t size = 0;
    for (const auto& [time, key] : m_keys)
        size += 6 * sizeof(void*) + key->GetObjectSize() + key->GetMemoryUsage();
    return size;
}

bool CLitKeyMap::AddKey(const LitRef<CLitKey>& key) {
    if (!key || !key->GetValue() || key->GetTime() < 0) return false;
    if (!m_keys.empty() && key->GetPropertyId() != m_keys.begin()->second->GetPropertyId())
        return false;
    // The key is filed under its time at this moment; a later SetTime on it doesn't move the
    // entry.
    m_keys[key->GetTime()] = key;
    return true;
}

bool CLitKeyMap::AddKeyValue(std::int32_t time, const LitRef<CLitProperty>& value) {
    return value && AddKey(LitMake<CLitKey>(time, value));
}

bool CLitKeyMap::RemoveKey(std::int32_t time) { return m_keys.erase(time); }

CLitKey* CLitKeyMap::FindKey(std::int32_t time) const {
    const auto place = m_keys.find(time);
    return place == m_keys.end() ? nullptr : place->second.get();
}

CLitProperty* CLitKeyMap::GetValueAt(std::int32_t time) const {
    const CLitKey* const key = FindKey(time);
    return key ? key->GetValue() : nullptr;
}

// With keys at 10 and 20, 15 gives 10, 20 gives 20 and 5 gives 10. An empty map gives end(), which
// mustn't be dereferenced.
CLitKeyMap::Keys::const_iterator CLitKeyMap::FindPlaceAtOrBefore(std::int32_t time) const {
    const auto after = m_keys.upper_bound(time);
    return after == m_keys.begin() ? after : std::prev(after);
}

CLitKey* CLitKeyMap::FindKeyAtOrBefore(std::int32_t time) const {
    return m_keys.empty() ? nullptr : FindPlaceAtOrBefore(time)->second.get();
}

void CLitKeyMap::SetComparedFlags(bool on) {
    for (const auto& [time, key] : m_keys)
        key->m_bCompared = on;
}

LitRef<CLitInterpolator> CLitKeyMap::CreateInterpolator() const {
    if (m_keys.empty()) return {};
    // Relies on the first key still having the value that AddKey demanded.
    return m_keys.begin()->second->GetValue()->CreateInterpolator(LIT_INTERPOLATE_LINEAR);
}
