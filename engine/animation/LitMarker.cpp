/*
 * Writes a marker's frame and label as attributes of one child element and reads them back under
 * the same names; the thumbnail isn't stored.
 */
#include "engine/animation/LitMarker.h"

#include "Fennix/forms/LitXml.h"

void CLitMarker::WriteXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, GetClassName());
    XmlSetAttribute(element, "Pos", m_nTime);
    XmlSetAttribute(element, "Label", m_label);
}

void CLitMarker::ReadXml(const platform::XmlElement& element) {
    m_nTime = XmlGetIntAttribute(element, "Pos");
    m_label = XmlGetAttribute(element, "Label");
}
