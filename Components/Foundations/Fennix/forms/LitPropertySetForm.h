#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/object/LitRef.h"

class CLitPropertySet;

/// A set within a set: an element named after the property, which holds the set's members. It has
/// no registry form, and a property without a set writes and reads nothing.
template <>
struct LitValueForm<LitRef<CLitPropertySet>> : LitValueFormBase<LitRef<CLitPropertySet>> {
    using Set = LitRef<CLitPropertySet>;

    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const Set& set);
    /// With LIT_PROP_OWN_ELEMENT the members stand in the child named after the property, without
    /// it in the given element.
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent, Set& set);
    static bool LoadFromRegistry(CLitProperty&, const platform::RegistryKey&, Set&) {
        return false;
    }
};
