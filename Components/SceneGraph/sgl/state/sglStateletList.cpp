#include "sgl/state/sglStateletList.h"

#include <functional>
#include <mutex>
#include <unordered_set>

namespace {

struct Hash {
    using is_transparent = void;
    std::size_t operator()(const sglStateletList::Statelets& statelets) const {
        std::size_t hash = statelets.size();
        for (const auto& statelet : statelets)
            hash = hash * 0x9E3779B97F4A7C15u + (std::hash<void*>()(statelet.get()) >> 4);
        return hash;
    }
    std::size_t operator()(const sglStateletList* list) const { return (*this)(list->get()); }
};

struct Equal {
    using is_transparent = void;
    bool operator()(const sglStateletList* a, const sglStateletList* b) const { return a == b; }
    bool operator()(const sglStateletList::Statelets& a, const sglStateletList* b) const {
        return a == b->get();
    }
    bool operator()(const sglStateletList* a, const sglStateletList::Statelets& b) const {
        return a->get() == b;
    }
};

struct Registry {
    /// Guards all of it: outlines are built on a thread of their own.
    std::mutex mutex;
    std::unordered_set<const sglStateletList*, Hash, Equal> lists;
    std::vector<unsigned> freeIndices;
    unsigned numIndices = 0;
    std::uint64_t lastSerial = 0;
};

Registry& registry() {
    // Never destroyed: process-wide drawables may go after it.
    static auto* instance = new Registry;
    return *instance;
}

} // namespace

sglStateletList::sglStateletList(Statelets statelets, unsigned index, std::uint64_t serial)
    : m_statelets(std::move(statelets)), m_index(index), m_serial(serial) {}

sglRef<const sglStateletList> sglStateletList::intern(Statelets statelets) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    if (const auto found = all.lists.find(statelets); found != all.lists.end()) return *found;

    unsigned index = all.numIndices;
    if (all.freeIndices.empty()) {
        ++all.numIndices;
    } else {
        index = all.freeIndices.back();
        all.freeIndices.pop_back();
    }
    const auto* list = new sglStateletList(std::move(statelets), index, ++all.lastSerial);
    all.lists.insert(list);
    return list;
}

void sglStateletList::release() const {
    // The last reference goes under the lock, so that nobody finds a list that is about to go.
    unsigned count = m_refCount.load(std::memory_order_relaxed);
    while (count > 1)
        if (m_refCount.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel)) return;

    Registry& all = registry();
    std::unique_lock lock(all.mutex);
    if (m_refCount.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    all.lists.erase(this);
    all.freeIndices.push_back(m_index);
    lock.unlock();
    // Its statelets go with it, and whatever they hold.
    delete this;
}
