#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/values/LitLogFont.h"

/// The fields of the font, one by one.
template <>
struct LitValueForm<CLitLogFont> : LitValueFormBase<CLitLogFont> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitLogFont& value);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitLogFont& value);
    static std::size_t GetMemoryUsage(const CLitLogFont& font) {
        return 2 * std::size_t(font.m_Font.faceName.size());
    }
};
