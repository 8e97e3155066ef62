/*
 * Holds what writers share: the page and output settings, a stack of line styles that follows the
 * nesting of groups, and the transform of points. Each group pushes one style and pops it at its
 * end, so calls of BeginGroup and EndGroup must pair up.
 */
#include "engine/vectorize/write/LitVectoWriter.h"

#include "engine/settings/profiles/LitVectorizeProperties.h"

#include <cassert>

bool CLitVectoWriter::Begin(const QString& path, const QSizeF& pageSize,
                            const CLitVectorizeProperties* settings) {
    m_path = path;
    m_pageSize = pageSize;
    // Without settings, dash size and hot spots stay as they were.
    if (!settings) return true;
    m_fDashSize = settings->GetVectorizeDashSize();
    m_bHotSpots = settings->GetVectorizeOutputHotSpotsFromBomId() ||
                  settings->GetVectorizeOutputHotSpots() ||
                  settings->GetVectorizeOutputHotSpotsCustom();
    return true;
}

void CLitVectoWriter::WritePolylines(const std::vector<Curve>& polylines,
                                     const CLitVectoLineStyle* style) {
    for (const Curve& polyline : polylines) {
        Contour points;
        for (const sglVec2f& point : polyline)
            points.push_back({point.x, point.y, 0});
        if (!points.empty()) WritePolyline(points, style);
    }
}

void CLitVectoWriter::BeginGroup(const CLitVectoGroupInfo& group) {
    PushLineStyle(group.m_lineStyle ? &*group.m_lineStyle : nullptr);
}

void CLitVectoWriter::EndGroup() { PopLineStyle(); }

void CLitVectoWriter::PushLineStyle(const CLitVectoLineStyle* style) {
    // Without a style the current one is pushed again, so that each pop has its push.
    m_lineStyles.push_back(style ? *style : GetCurrentLineStyle());
}

void CLitVectoWriter::PopLineStyle() {
    // The bottom style belongs to no group and must stay.
    assert(m_lineStyles.size() > 1);
    m_lineStyles.pop_back();
}

sglVec3f CLitVectoWriter::TransformPoint(const sglVec3f& point) const {
    // With origin 10, scale 2 and offset 5, a coordinate of 12 becomes (12 - 10) * 2 + 5 = 9.
    return TransformVector(point - m_transform.m_origin) + m_transform.m_offset;
}

sglVec3f CLitVectoWriter::TransformVector(const sglVec3f& vector) const {
    return vector * m_transform.m_fScale;
}
