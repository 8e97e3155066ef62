#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/values/LitUnit.h"

/// In the registry a unit has five values named after its kind, whatever the property's name. Only
/// lengths, angles, areas and volumes are kept there.
template <>
struct LitValueForm<CLitUnit> : LitValueFormBase<CLitUnit> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitUnit& value);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitUnit& value);
    static void SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                               const CLitUnit& value);
    static bool LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                                 CLitUnit& value);
};
