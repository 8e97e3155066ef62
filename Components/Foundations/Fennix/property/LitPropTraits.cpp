/*
 * Keeps one pool of distinct traits that properties address by index. A change passes through
 * Share, which compares with the current entry, then with the entry this one last changed into,
 * and only then hashes. Entries are never altered or removed, so an index stays valid and equal
 * traits have equal indices.
 */
#include "Fennix/property/LitPropTraits.h"

#include <deque>
#include <functional>
#include <unordered_map>

namespace {

struct Hash {
    // Has to cover nothing beyond what operator== compares, or equal traits could be stored twice.
    std::size_t operator()(const LitPropTraits& t) const {
        std::size_t hash = 0;
        const auto mix = [&hash](std::size_t value) {
            hash = (hash ^ value) * 0x9E3779B97F4A7C15u;
        };
        mix(std::size_t(t.m_nLabelId));
        mix(std::size_t(t.m_nGroup));
        // Order takes bits 0 to 15, the limit flag bit 16, the plain unit bits 17 to 20 and the
        // unit type those from 21 up. A plain unit above 15 would overlap the type.
        mix(t.m_nOrder | std::size_t(t.m_bLimited) << 16 | std::size_t(t.m_plainUnit) << 17 |
            std::size_t(t.m_nUnitType) << 21);
        mix(std::hash<double>()(t.m_dMinimum));
        mix(std::hash<double>()(t.m_dMaximum));
        return hash;
    }
};

struct Entry {
    LitPropTraits m_traits;
    // What these traits were last changed into.
    std::uint32_t m_nNext = LitPropTraits::s_nDefault;
};

struct Pool {
    // The entries stay where they are.
    std::deque<Entry> m_entries{Entry()};
    // Starts with the default traits at 0, matching the first entry and s_nDefault.
    std::unordered_map<LitPropTraits, std::uint32_t, Hash> m_indices{{LitPropTraits(), 0}};
};

Pool& GetPool() {
    static Pool* pool = new Pool; // outlives every property
    return *pool;
}

} // namespace

const LitPropTraits& LitPropTraits::Get(std::uint32_t index) {
    return GetPool().m_entries[index].m_traits;
}

// If the default first gets order 3, entry 1 is made and becomes the default's next. The following
// property that makes this change gets 1 without hashing.
std::uint32_t LitPropTraits::Share(const LitPropTraits& traits, std::uint32_t previous) {
    Pool& pool = GetPool();
    Entry& from = pool.m_entries[previous];
    if (from.m_traits == traits) return previous;
    if (pool.m_entries[from.m_nNext].m_traits == traits) return from.m_nNext;

    // The size before the push is the new entry's index, so the map and the deque must grow
    // together.
    const auto [found, added] =
        pool.m_indices.try_emplace(traits, std::uint32_t(pool.m_entries.size()));
    if (added) pool.m_entries.push_back({traits});
    // `from` is still valid here, because push_back on a deque doesn't move its elements.
    from.m_nNext = found->second;
    return found->second;
}
