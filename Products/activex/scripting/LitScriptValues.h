#pragma once

#include "Fennix/object/LitRef.h"
#include "platform/Xml.h"

#include <cstdint>
#include <vector>

class CLitKAssyGroup;
class CLitModifiable;
class CLitProperty;
class CLitPropertyMap;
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

/// Where a part from CAD stands or how large it is, with what users have done to its solid. Null
/// for other properties, and unless the objects are these two.
LitRef<CLitProperty> FindPlaceOfWhole(const std::vector<CLitModifiable*>& objects, std::int32_t id);

/// The values in a property set that a script has passed, for any number of objects. Of each object
/// only the properties that it names are looked at. What CAD says of a solid that people click
/// stands at its part.
class LitScriptValues {
public:
    LitScriptValues(const CLitVornic& core, const platform::XmlElement& set);
    LitScriptValues(const CLitVornic& core, const platform::XmlDocument& document)
        : LitScriptValues(core, document.documentElement()) {}

    /// As the objects keep them, for the properties that each of them has.
    void ReadFor(const std::vector<CLitModifiable*>& objects, CLitPropertyMap& map) const;
    /// What the set changes of the solid's part. The script may name other solids of that part,
    /// too, with the values that it has read.
    void ReadChangesOfPart(const CLitModifiable& solid, CLitPropertyMap& map) const;
    /// As the script has them, for the properties that at least one of the objects has.
    template <class T>
    LitRef<CLitPropertySet> ReadForAny(const std::vector<T*>& objects) const {
        const LitRef<CLitPropertySet> values = MakeEmptySet();
        std::vector<std::int32_t> missing = m_ids;
        for (auto next = objects.begin(); next != objects.end() && !missing.empty(); ++next) {
            AddValues(**next, missing, *values);
            AddValuesOfPart(**next, missing, *values);
        }
        return values;
    }

private:
    static LitRef<CLitPropertySet> MakeEmptySet();
    /// Takes what it has found out of the ids.
    void AddValues(CLitModifiable& object, std::vector<std::int32_t>& ids,
                   CLitPropertySet& values) const;
    /// The same for the part of a solid, which is returned; null for none.
    CLitKAssyGroup* AddValuesOfPart(const CLitModifiable& solid, std::vector<std::int32_t>& ids,
                                    CLitPropertySet& values) const;

    const CLitVornic& m_core;
    platform::XmlDocument m_document;
    platform::XmlElement m_set;
    std::vector<std::int32_t> m_ids; // ascending
};
