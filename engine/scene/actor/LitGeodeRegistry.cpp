/*
 * Keeps a strong reference to each registered geode in a map by address, and threads the records
 * that share an identifier into a doubly linked chain in order of arrival. An emptied chain is
 * erased, so that an entry in m_chains means that the identifier is in use. The public methods
 * take the one mutex that all registries share; Link, Unlink and Walk expect it to be held
 * already. Visitors run under that lock and must not call the registry's public methods, as one
 * thread can't lock a std::mutex twice.
 */
#include "engine/scene/actor/LitGeodeRegistry.h"

#include "engine/scene/tree/LitAssyGroup.h"
#include "sgl/base/LitUserData.h"

#include <vector>

namespace {

CLitUserData* GetUserData(const sglGeode& geode) {
    return dynamic_cast<CLitUserData*>(geode.getUserData());
}

// Null when there is no owner, or when it is going: its last reference went already.
LitRef<CLitAssyGroup> HoldUser(const sglGeode& geode) {
    auto* const user = static_cast<CLitAssyGroup*>(geode.getOwner());
    if (!user) return {};
    // A result of 1 means that the count had been 0. The trial reference is given back after held
    // has taken its own, so that the count can't fall to 0 in between.
    const bool alive = user->AddRef(1) > 1;
    LitRef<CLitAssyGroup> held(alive ? user : nullptr);
    user->ReleaseRef(1);
    return held;
}

} // namespace

void LitGeodeRegistry::Link(Record& record, const std::string& identifier) {
    record.m_identifier = identifier;
    Chain& chain = m_chains[identifier];
    // The record goes to the end, which gives visitors the order of arrival. Chains may keep its
    // address, because unordered_map doesn't move its elements when it rehashes.
    record.m_pNext = nullptr;
    record.m_pPrevious = chain.m_pLast;
    (chain.m_pLast ? chain.m_pLast->m_pNext : chain.m_pFirst) = &record;
    chain.m_pLast = &record;
}

// The record must be linked, and under its present m_identifier, since that leads to the chain.
void LitGeodeRegistry::Unlink(Record& record) {
    const auto place = m_chains.find(record.m_identifier);
    Chain& chain = place->second;
    (record.m_pPrevious ? record.m_pPrevious->m_pNext : chain.m_pFirst) = record.m_pNext;
    (record.m_pNext ? record.m_pNext->m_pPrevious : chain.m_pLast) = record.m_pPrevious;
    if (!chain.m_pFirst) m_chains.erase(place);
}

bool LitGeodeRegistry::Register(sglGeode* geode, const QString& sourceFile) {
    const std::lock_guard lock(s_mutex);
    const CLitUserData* const data = geode ? GetUserData(*geode) : nullptr;
    if (!data || data->m_strIdent == "-1") return false;
    const auto [place, added] = m_records.try_emplace(geode);
    // A geode that is already known counts as a success, but keeps its first source file.
    if (!added) return true;
    place->second.m_geode = geode;
    place->second.m_sourceFile = sourceFile;
    Link(place->second, data->m_strIdent);
    return true;
}

bool LitGeodeRegistry::Unregister(const sglGeode* geode) {
    sglRef<sglGeode> held;
    const std::lock_guard lock(s_mutex);
    const auto place = m_records.find(geode);
    if (place == m_records.end()) return false;
    // Keeps the geode beyond the erase. As held was declared before the lock, it is destroyed
    // after it, and the geode may go with the mutex free.
    held = place->second.m_geode;
    Unlink(place->second);
    m_records.erase(place);
    return true;
}

std::optional<QString> LitGeodeRegistry::FindFile(const sglGeode* geode) const {
    const std::lock_guard lock(s_mutex);
    const auto place = m_records.find(geode);
    return place == m_records.end() ? std::nullopt : std::optional(place->second.m_sourceFile);
}

void LitGeodeRegistry::Rename(sglGeode* geode, const std::string& identifier) {
    const std::lock_guard lock(s_mutex);
    const auto place = m_records.find(geode);
    CLitUserData* const data = geode ? GetUserData(*geode) : nullptr;
    if (place == m_records.end() || !data) return;
    // Unlinking has to come first, as it finds the chain by the old identifier. Linking anew puts
    // the geode last among those of the new one.
    Unlink(place->second);
    data->m_strIdent = identifier;
    Link(place->second, identifier);
}

bool LitGeodeRegistry::Contains(const std::string& identifier) const {
    const std::lock_guard lock(s_mutex);
    return m_chains.count(identifier);
}

void LitGeodeRegistry::Purge() {
    // Geodes go when the lock is off: with them may go what asks the registry.
    std::vector<sglRef<sglGeode>> unused;
    const std::lock_guard lock(s_mutex);
    for (auto next = m_records.begin(); next != m_records.end();) {
        Record& record = next->second;
        // A count of 1 is the record's own reference, so nobody else holds the geode.
        if (record.m_geode->getRefCount() > 1) {
            ++next;
            continue;
        }
        unused.push_back(record.m_geode);
        Unlink(record);
        next = m_records.erase(next);
    }
}

template <class Function>
void LitGeodeRegistry::Walk(const std::string& identifier, const QString* sourceFile,
                            const Function& function) const {
    const auto place = m_chains.find(identifier);
    if (place == m_chains.end()) return;
    for (const Record* record = place->second.m_pFirst; record; record = record->m_pNext)
        if ((!sourceFile || record->m_sourceFile == *sourceFile) && function(*record->m_geode))
            return;
}

void LitGeodeRegistry::Visit(const std::string& identifier, const QString* sourceFile,
                             const std::function<bool(sglGeode&)>& function) const {
    const std::lock_guard lock(s_mutex);
    Walk(identifier, sourceFile, function);
}

void LitGeodeRegistry::VisitUsers(
    const std::string& identifier, const QString* sourceFile,
    const std::function<bool(const LitRef<CLitAssyGroup>&)>& function) const {
    // A reference that turns out to be the last one is dropped when the lock is off.
    std::vector<LitRef<CLitAssyGroup>> passed;
    const std::lock_guard lock(s_mutex);
    Walk(identifier, sourceFile, [&](sglGeode& geode) {
        LitRef<CLitAssyGroup> user = HoldUser(geode);
        // Without a living owner the geode is passed over, and false lets the walk go on.
        if (!user) return false;
        passed.push_back(user);
        return function(user);
    });
}

void LitGeodeRegistry::VisitUsers(
    const sglGeode& geode,
    const std::function<bool(const LitRef<CLitAssyGroup>&)>& function) const {
    std::string identifier;
    std::optional<QString> sourceFile;
    {
        // Copies both under the lock and lets go of it before the other overload locks the same
        // mutex.
        const std::lock_guard lock(s_mutex);
        const auto place = m_records.find(&geode);
        if (place != m_records.end()) {
            identifier = place->second.m_identifier;
            sourceFile = place->second.m_sourceFile;
        } else if (const CLitUserData* data = GetUserData(geode)) {
            identifier = data->m_strIdent;
        }
    }
    VisitUsers(identifier, sourceFile ? &*sourceFile : nullptr, function);
}
