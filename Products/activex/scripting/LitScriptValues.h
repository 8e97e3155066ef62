#pragma once

#include "Fennix/object/LitRef.h"
#include "platform/Xml.h"

#include <cstdint>
#include <vector>

class CLitModifiable;
class CLitPropertySet;
class CLitVornic;

/// The values in a property set that a script has passed, for any number of objects. Of each object
/// only the properties that it names are looked at.
class LitScriptValues {
public:
    LitScriptValues(const CLitVornic& core, const platform::XmlDocument& document);

    /// For the properties that the object has; may be empty.
    LitRef<CLitPropertySet> ReadFor(CLitModifiable& object) const;
    /// The same for the properties that at least one of the objects has.
    template <class T>
    LitRef<CLitPropertySet> ReadForAny(const std::vector<T*>& objects) const {
        const LitRef<CLitPropertySet> values = MakeEmptySet();
        std::vector<std::int32_t> missing = m_ids;
        for (auto next = objects.begin(); next != objects.end() && !missing.empty(); ++next)
            AddValues(**next, missing, *values);
        return values;
    }

private:
    static LitRef<CLitPropertySet> MakeEmptySet();
    /// Takes what it has found out of the ids.
    void AddValues(CLitModifiable& object, std::vector<std::int32_t>& ids,
                   CLitPropertySet& values) const;

    const CLitVornic& m_core;
    platform::XmlDocument m_document;
    std::vector<std::int32_t> m_ids; // ascending
};
