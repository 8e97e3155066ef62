#pragma once

#include "Fennix/forms/LitValueForm.h"

#include "sgl/sglVec.h"

/// A point's attributes "X", "Y" and "Z"; the reader keeps what the element lacks.
void WriteXmlPoint(const platform::XmlElement& element, const sglVec3f& point);
void ReadXmlPoint(const platform::XmlElement& element, sglVec3f& point);

template <>
struct LitValueForm<sglVec3f> : LitValueFormBase<sglVec3f> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const sglVec3f& value);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        sglVec3f& value);
};
