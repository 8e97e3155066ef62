#include "engine/selection/LitVisitModifiers.h"

#include "Fennix/property/LitPropIDServer.h"

#include <map>
#include <typeindex>
#include <unordered_map>
#include <utility>

namespace {

/// Where the objects of one class list their properties.
class ListedPlaces {
public:
    std::vector<std::int32_t> Sort(CLitModifiable& object, std::vector<std::int32_t> ids) {
        // Many objects in a row are asked for the same few lists.
        if (const auto known = m_sorted.find(ids); known != m_sorted.end()) return known->second;
        std::vector<std::int32_t> sorted = ids;
        std::ranges::stable_sort(sorted, {}, [&](std::int32_t id) { return Get(object, id); });
        constexpr std::size_t KEPT_LISTS = 16;
        if (m_sorted.size() >= KEPT_LISTS) m_sorted.clear();
        m_sorted.emplace(std::move(ids), sorted);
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
    std::map<std::vector<std::int32_t>, std::vector<std::int32_t>> m_sorted;
};

} // namespace

std::vector<std::int32_t> LitSortAsListed(CLitModifiable& object, std::vector<std::int32_t> ids) {
    static std::unordered_map<std::type_index, ListedPlaces> s_classes;
    if (ids.size() < 2) return ids;
    return s_classes[typeid(object)].Sort(object, std::move(ids));
}
