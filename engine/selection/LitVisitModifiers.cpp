#include "engine/selection/LitVisitModifiers.h"

#include "Fennix/property/LitPropIDServer.h"

#include <typeindex>
#include <unordered_map>
#include <utility>

namespace {

/// Where the objects of one class list their properties.
class ListedPlaces {
public:
    std::vector<std::int32_t> Sort(CLitModifiable& object, std::vector<std::int32_t> ids) {
        // Many objects in a row are asked for the same.
        if (ids == m_lastIds) return m_lastSorted;
        std::vector<std::int32_t> sorted = ids;
        // May come back here.
        std::ranges::stable_sort(sorted, {}, [&](std::int32_t id) { return Get(object, id); });
        m_lastIds = std::move(ids);
        m_lastSorted = sorted;
        return sorted;
    }

private:
    std::int32_t Get(CLitModifiable& object, std::int32_t id) {
        const std::int32_t key = GetKey(id);
        if (const auto found = m_places.find(key); found != m_places.end()) return found->second;
        // Not every object of the class has all of them.
        CLitModifierList list;
        object.GetModifiers(list, true);
        for (const LitRef<CLitIModifier>& modifier : list)
            if (modifier) Add(GetKey(modifier->GetPropertyID()));
        return Add(key);
    }
    /// Anchors are listed together, however many an object has.
    static std::int32_t GetKey(std::int32_t id) {
        return CLitPropIDServer::Instance().GetAnchorIndex(id) ? 0 : id;
    }
    std::int32_t Add(std::int32_t key) {
        return m_places.emplace(key, std::int32_t(m_places.size())).first->second;
    }

    std::unordered_map<std::int32_t, std::int32_t> m_places;
    std::vector<std::int32_t> m_lastIds, m_lastSorted;
};

} // namespace

std::vector<std::int32_t> LitSortAsListed(CLitModifiable& object, std::vector<std::int32_t> ids) {
    static std::unordered_map<std::type_index, ListedPlaces> s_classes;
    if (ids.size() < 2) return ids;
    return s_classes[typeid(object)].Sort(object, std::move(ids));
}
