/*
 * Gives CLitProp its XML and memory hooks for CLitFrameTex, and declares the instantiation extern
 * so that including files link to a single copy instead of each making one.
 */
#pragma once

#include "engine/geometry/math/LitFrameTex.h"
#include "Fennix/property/LitProp.h"

template <>
struct LitValueForm<CLitFrameTex> : LitValueFormBase<CLitFrameTex> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitFrameTex& frame);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitFrameTex& frame);
    static std::size_t GetMemoryUsage(const CLitFrameTex& frame) { return frame.GetMemoryUsage(); }
};

extern template class CLitProp<CLitFrameTex>;
