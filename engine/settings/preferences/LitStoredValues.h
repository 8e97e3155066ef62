#pragma once

#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitPropertySet.h"

#include "platform/Registry.h"

/// Properties as this program last read them from the registry, or wrote them there. Other programs
/// write there, too: they lose nothing as long as only what was changed here is written.
class LitStoredValues {
public:
    void Assign(const CLitPropertySet& properties) { m_values->Assign(properties); }
    /// It hasn't been changed here.
    bool Contains(const CLitProperty& property) const {
        return property.IsEqual(m_values->FindProperty(property.GetID()));
    }
    /// Writes the property if it was changed, or isn't in the registry yet.
    void Save(const CLitProperty& property, const platform::RegistryKey& key) {
        // Some values, such as units, consist of several there, with names of their own.
        if (Contains(property) && key.exists() && LitClone(property)->LoadFromRegistry(key)) return;
        property.SaveToRegistry(key);
        m_values->SetProperty(LitClone(property));
    }

private:
    LitValue<CLitPropertySet> m_values;
};
