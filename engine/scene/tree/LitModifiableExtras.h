#pragma once

#include "engine/scene/tree/LitModifiable.h"

#include <unordered_map>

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

private:
    CLitModifiable& m_owner;
    std::unordered_map<std::int32_t, LitRef<CLitIModifier>> m_modifiers;
    bool m_bAllKnown = false;
};
