/*
 * Stores a CLitFrameTex property as one element named after the property, with the projection mode
 * as its attribute and the frame in a child element, and holds the one explicit instantiation of
 * CLitProp for this type.
 */
#include "engine/geometry/math/LitPropFrameTex.h"

#include "engine/geometry/math/LitFrameForm.h"
#include "Fennix/forms/LitXml.h"

void LitValueForm<CLitFrameTex>::WriteXml(const CLitProperty& property,
                                          const platform::XmlElement& parent,
                                          const CLitFrameTex& frame) {
    const platform::XmlElement element = XmlAppendElement(parent, property.GetXmlName().view());
    XmlSetAttribute(element, "ProjectionMode", frame.GetProjectionMode());
    WriteXmlFrame(element, frame, "Frame");
}

bool LitValueForm<CLitFrameTex>::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                                         CLitFrameTex& frame) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    const platform::XmlElement frameElement = element.child("Frame");
    // Leaves before anything is written, so without a Frame child the caller's frame keeps both
    // its placement and its projection mode.
    if (!frameElement) return false;
    ReadXmlFrame(frameElement, frame);
    frame.SetProjectionMode(XmlGetIntAttribute(element, "ProjectionMode"));
    return true;
}

template class CLitProp<CLitFrameTex>;
