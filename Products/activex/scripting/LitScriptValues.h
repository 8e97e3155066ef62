#pragma once

#include "Fennix/object/LitRef.h"
#include "platform/Xml.h"

#include <cstdint>
#include <vector>

class CLitModifiable;
class CLitPropertySet;
class CLitVornic;

/// Scripts read and give values as people do, such as lengths of what stands in a scaled group
/// @{
/// Those that the target has already stay.
void AddSeenValues(const CLitModifiable& object, const CLitPropertySet& kept,
                   CLitPropertySet& target);
/// Turns what a script has given into what the object keeps.
void TakeRealLengths(const CLitModifiable& object, const CLitPropertySet& values);
/// @}

/// The values in a property set that a script has passed, for any number of objects. Of each object
/// only the properties that it names are looked at.
class LitScriptValues {
public:
    LitScriptValues(const CLitVornic& core, const platform::XmlDocument& document);

    /// As the object keeps them, for the properties that it has; may be empty.
    LitRef<CLitPropertySet> ReadFor(CLitModifiable& object) const;
    /// As the script has them, for the properties that at least one of the objects has.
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
