#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/values/LitLink.h"

/// In the registry a link has two values with names of their own, whatever the property's name.
template <>
struct LitValueForm<CLitLink> : LitValueFormBase<CLitLink> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitLink& value);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitLink& value);
    static void SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                               const CLitLink& value);
    static bool LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                                 CLitLink& value);
    static std::size_t GetMemoryUsage(const CLitLink& link) {
        return 2 * std::size_t(link.m_strValue.size());
    }
};
