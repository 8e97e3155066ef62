#pragma once

#include "engine/geometry/math/LitLocation.h"
#include "Fennix/forms/LitValueForm.h"

namespace platform {
class XmlText;
}

/// Appends the frame as an element of that name: its origin and axes unless it is the identity, and
/// its control points.
void WriteXmlFrame(const platform::XmlElement& parent, const CLitFrame& frame,
                   const platform::XmlText& name);
/// Reads what WriteXmlFrame wrote from the frame's own element. Control points that it lacks stay.
void ReadXmlFrame(const platform::XmlElement& element, CLitFrame& frame);

template <>
struct LitValueForm<CLitFrame> : LitValueFormBase<CLitFrame> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitFrame& frame);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitFrame& frame);
    static std::size_t GetMemoryUsage(const CLitFrame& frame) { return frame.GetMemoryUsage(); }
};

template <>
struct LitValueForm<CLitLocation> : LitValueFormBase<CLitLocation> {
    /// The pivot is always written; a location without one gets it with the next reading.
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitLocation& location);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitLocation& location);
    static bool IsNear(const CLitLocation& a, const CLitLocation& b, double tolerance) {
        return a.IsNearTol(b, tolerance);
    }
    static std::size_t GetMemoryUsage(const CLitLocation& location) {
        return location.GetMemoryUsage();
    }
};
