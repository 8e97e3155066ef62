#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/values/LitColor.h"

/// Red, green and blue; alpha has a property of its own.
template <>
struct LitValueForm<CLitColor> : LitValueFormBase<CLitColor> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitColor& value);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitColor& value);
    static void SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                               const CLitColor& value);
    static bool LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                                 CLitColor& value);
};
