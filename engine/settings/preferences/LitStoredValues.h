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
        if (Contains(property) && key.value(property.GetName())) return;
        property.SaveToRegistry(key);
        m_values->SetProperty(LitClone(property));
    }

private:
    LitValue<CLitPropertySet> m_values;
};
