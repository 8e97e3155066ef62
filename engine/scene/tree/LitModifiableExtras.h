#pragma once

#include "engine/scene/tree/LitModifiable.h"

#include <cstdint>
#include <map>
#include <vector>

struct CLitModifiable::Extras {
    struct HostValue {
        LitRef<CLitProperty> m_value;
        /// In whose place it stands.
        LitRef<CLitProperty> m_neutral;
    };

    CLitTrackMap m_tracks;
    CLitPropertyIdMap m_metaProperties;
    CLitPropertyIdMap m_labelProperties;
    std::map<std::int32_t, HostValue> m_hostValues;
    QString m_style;
};

/// An object's modifiers by property id: one by one or from a list made at the first request,
/// whichever costs less.
class CLitModifiable::ModifierFinder {
public:
    explicit ModifierFinder(CLitModifiable& owner) : m_owner(owner) {}

    /// Null when the object has no such property.
    CLitIModifier* Find(std::int32_t id);
    void Add(const LitRef<CLitIModifier>& modifier);
    /// Hands out all that were found, in the order of their ids.
    void MoveTo(CLitModifierList& list);

private:
    struct Entry {
        std::int32_t m_nID;
        LitRef<CLitIModifier> m_modifier;
    };

    CLitModifiable& m_owner;
    // In the order of their ids, which nearly always is that in which they are looked up.
    std::vector<Entry> m_entries;
    bool m_bAllKnown = false;
};
