#pragma once

#include "Fennix/property/LitPropertySet.h"

#include <map>

/// Merges the properties of many objects, one object after the other: what all objects of a kind
/// have, for every kind. Where values differ, the property isn't marked changed.
class LitCommonProperties {
public:
    /// Keeps and changes the first set of a kind, not its properties.
    void Add(std::uint32_t kind, const LitRef<CLitPropertySet>& properties) {
        const auto [place, first] = m_kinds.try_emplace(kind, properties);
        if (!first) place->second->IntersectWith(*properties);
    }
    void AddTo(CLitPropertySet& target) const {
        for (const auto& [kind, properties] : m_kinds)
            target.CombineWith(*properties);
    }

private:
    std::map<std::uint32_t, LitRef<CLitPropertySet>> m_kinds;
};
