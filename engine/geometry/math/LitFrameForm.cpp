/*
 * Stores frames and locations as XML elements and reads them back. A frame becomes child points
 * for its origin, axes and control points, and one without an Origin is read as the identity. A
 * location nests two such frames, Frame and Pivot, so both value forms rest on WriteXmlFrame and
 * ReadXmlFrame. Reader and writer have to agree on the element names and on when VZ is left out.
 */
#include "engine/geometry/math/LitFrameForm.h"

#include "Fennix/forms/LitVectorForm.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"
#include "platform/Xml.h"

namespace {

void writePoint(const platform::XmlElement& parent, const char* name, const sglVec3f& point) {
    WriteXmlPoint(parent.appendElement(name), point);
}

// `point` comes in as the value to fall back on when the child is missing.
sglVec3f readPoint(const platform::XmlElement& parent, const char* name, sglVec3f point = {}) {
    ReadXmlPoint(parent.child(name), point);
    return point;
}

} // namespace

void WriteXmlFrame(const platform::XmlElement& parent, const CLitFrame& frame,
                   const platform::XmlText& name) {
    const platform::XmlElement element = parent.appendElement(name);
    // The test has a tolerance, so a frame within 1e-7 of the identity is stored as exactly that.
    if (!frame.IsIdentity()) {
        writePoint(element, "Origin", frame.GetOrigin());
        writePoint(element, "VX", frame.GetXAxis());
        writePoint(element, "VY", frame.GetYAxis());
        // The third axis is written unless the others give just this frame.
        CLitFrame other;
        // This repeats what the reader does when VZ is missing. A frame scaled by 2 differs, since
        // the rebuilt axes have length 1, so its VZ is written and the scale survives.
        other.SetFromXAndYAxes(frame.GetOrigin(), frame.GetXAxis(), frame.GetYAxis());
        if (other.GetMatrix() != frame.GetMatrix()) writePoint(element, "VZ", frame.GetZAxis());
    }
    // Outside the identity test, as an identity frame can have control points too.
    if (frame.GetLeftCtrl()) writePoint(element, "LeftCtrl", *frame.GetLeftCtrl());
    if (frame.GetRightCtrl()) writePoint(element, "RightCtrl", *frame.GetRightCtrl());
}

// Control points that the element lacks stay as the frame had them, since SetIdentity doesn't
// touch them. A caller that wants none passes a new frame.
void ReadXmlFrame(const platform::XmlElement& element, CLitFrame& frame) {
    frame.SetIdentity();
    if (element.child("Origin")) {
        const sglVec3f origin = readPoint(element, "Origin");
        // Axes that a damaged file lacks are those of the identity.
        const sglVec3f x = readPoint(element, "VX", {1, 0, 0});
        const sglVec3f y = readPoint(element, "VY", {0, 1, 0});
        if (element.child("VZ")) {
            // With VZ present the three axes are taken as stored, including scale, skew and
            // mirroring, which SetFromXAndYAxes would remove.
            sglMatrixf matrix = sglMatrixf::translation(origin);
            matrix.setColumn(0, x);
            matrix.setColumn(1, y);
            matrix.setColumn(2, readPoint(element, "VZ"));
            frame.SetMatrix(matrix);
        } else {
            frame.SetFromXAndYAxes(origin, x, y);
        }
    }
    if (element.child("LeftCtrl")) {
        const sglVec3f point = readPoint(element, "LeftCtrl");
        frame.SetLeftCtrl(&point);
    }
    if (element.child("RightCtrl")) {
        const sglVec3f point = readPoint(element, "RightCtrl");
        frame.SetRightCtrl(&point);
    }
}

void LitValueForm<CLitFrame>::WriteXml(const CLitProperty& property,
                                       const platform::XmlElement& parent, const CLitFrame& frame) {
    WriteXmlFrame(parent, frame, property.GetXmlName().view());
}

bool LitValueForm<CLitFrame>::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                                      CLitFrame& frame) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    // A missing element leaves the frame as it was.
    if (!element) return false;
    ReadXmlFrame(element, frame);
    return true;
}

void LitValueForm<CLitLocation>::WriteXml(const CLitProperty& property,
                                          const platform::XmlElement& parent,
                                          const CLitLocation& location) {
    const platform::XmlElement element = parent.appendElement(property.GetXmlName().view());
    // The value to compare with is asked of a copy whose axes were set to 0, and the attribute is
    // written only where the two differ.
    CLitLocation plain = location;
    plain.SetMirroredAxes(0);
    if (location.GetMirroredAxes() != plain.GetMirroredAxes())
        XmlSetAttribute(element, "MirroredAxes", location.GetMirroredAxes());
    WriteXmlFrame(element, location.GetFrame(), "Frame");
    const CLitFrame* pivot = location.FindAttachedFrame();
    // Without an attached frame the pivot written is the frame itself with axes of length 1, so a
    // Pivot is there in either case.
    WriteXmlFrame(element, pivot ? *pivot : location.GetFrame().CopyWithoutScale(), "Pivot");
}

bool LitValueForm<CLitLocation>::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                                         CLitLocation& location) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;

    CLitFrame frame;
    ReadXmlFrame(element.child("Frame"), frame);
    location.SetFrame(frame, true);
    // The mask keeps the lowest three bits, so 13 is read as 5, and the value fits the narrow
    // type.
    location.SetMirroredAxes(std::uint8_t(XmlGetIntAttribute(element, "MirroredAxes") & 7));
    if (const platform::XmlElement pivot = element.child("Pivot")) {
        // Control points of the frame hold for a pivot that has none.
        ReadXmlFrame(pivot, frame);
        location.SetAttachedFrameCopy(frame);
    }
    // Older documents keep a second pivot, which replaces the first unless it is switched off.
    const platform::XmlElement endPivot = element.child("EndPivot");
    // Only an IsOk of exactly 0 switches it off.
    if (endPivot && endPivot.attribute("IsOk") != QLatin1String("0")) {
        // A new frame this time, so control points of Frame or Pivot don't carry over to this one.
        CLitFrame end;
        ReadXmlFrame(endPivot, end);
        location.SetAttachedFrameCopy(end);
    }
    return true;
}
