/*
 * Stores a polyline's points and strip counts as Base64 arrays in its XML element and reads them
 * back, points first, because the counts are checked against them.
 */
#include "engine/annotations/lines/LitArrayXml.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

void CLitDrawPolyline::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteXml(parent, context);
    WriteBase64Array(element, "points", m_vPoints);
    WriteIndices(element);
}

void CLitDrawPolyline::WriteIndices(const platform::XmlElement& element) const {
    WriteBase64Array(element, "indices", m_vStripCounts);
}

void CLitDrawPolyline::ReadXml(const platform::XmlElement& element) {
    SetPoints(
        ReadBase64Array<sglVec3f, CLitPropVect>(element.child("points"), QStringLiteral("pt")));
    ReadIndices(element);
}

void CLitDrawPolyline::ReadIndices(const platform::XmlElement& element) {
    m_vStripCounts = ReadBase64Array<std::int32_t, CLitPropNumerical<std::uint32_t>>(
        element.child("indices"), QStringLiteral("id"));
    std::size_t total = 0;
    for (const std::int32_t count : m_vStripCounts)
        total += std::size_t(std::max(count, 0));
    // Strips may not use more points than there are: counts of 3 and 4 with 6 points add up to 7,
    // so all counts are dropped. A negative count adds nothing to the sum.
    if (total > m_vPoints.size()) m_vStripCounts.clear();
}
