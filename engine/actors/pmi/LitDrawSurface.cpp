/*
 * Holds a filled area as groups of indexed triangles, stores it as base64 arrays and draws it
 * unlit. Geometry enters through SetData, which checks it and flattens the groups into m_corners,
 * three indices a triangle. drawImpl and Vectorize read that list without further range checks, so
 * m_corners has to be rebuilt whenever m_data changes. Points without groups are drawn as a line
 * strip and give Vectorize no edges.
 */
#include "engine/actors/pmi/LitDrawSurface.h"

#include "engine/actors/pmi/LitPmiFade.h"
#include "engine/annotations/lines/LitArrayXml.h"
#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/factories/LitDrawComponentFactory.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>
#include <numeric>

#include <GL/gl.h>

static const LitComponentRegistrar s_surfaceRegistrar("CLitDrawSurface",
                                                      [](CLitActor&) -> LitRef<CLitDrawComponent> {
                                                          return LitMake<CLitDrawSurface>();
                                                      });

// Group counts {3, 4} need at least two types and seven indices, and surplus ones are accepted.
// The sum is 64 bits wide so that it can't wrap: two counts of 2^31 would add up to 0 in 32 bits
// and pass. Empty data is consistent.
bool LitSurfaceData::IsConsistent() const {
    return m_vTypes.size() >= m_vTriangles.size() &&
           std::accumulate(m_vTriangles.begin(), m_vTriangles.end(), std::uint64_t(0)) <=
               m_vIndices.size() &&
           std::ranges::all_of(m_vIndices,
                               [this](std::uint32_t i) { return i < m_vPoints.size(); });
}

// Needs consistent data, as it walks the indices through a bare pointer. Indices a b c d give abc
// and bcd as a strip, abc and acd as a fan. Every second triangle of a strip is wound the other
// way, which doesn't show because culling and lighting are off.
std::vector<std::uint32_t> LitSurfaceData::Triangulate() const {
    std::vector<std::uint32_t> corners;
    const std::uint32_t* indices = m_vIndices.data();
    for (std::size_t group = 0; group < m_vTriangles.size(); ++group) {
        const std::uint32_t type = m_vTypes[group], count = m_vTriangles[group];
        const std::size_t step = type == LIT_SURFACE_TRIANGLES ? 3 : 1;
        // Adding to i avoids `count - 2`, which would wrap for a group of one index. Seven indices
        // of separate triangles give two triangles, and the seventh is ignored.
        for (std::size_t i = 0; type <= LIT_SURFACE_FAN && i + 2 < count; i += step)
            corners.insert(corners.end(), {indices[type == LIT_SURFACE_FAN ? 0 : i], indices[i + 1],
                                           indices[i + 2]});
        // Also done for groups that gave no triangles, or the next group would start at the wrong
        // index.
        indices += count;
    }
    return corners;
}

CLitDrawSurface::CLitDrawSurface() {
    // The colour depends on the pass and the direction of view at the moment of drawing; a display
    // list would freeze it.
    setDisplayListEnabled(false);
    setStatelets(
        0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(), OnTopStatelet()});
}

CLitDrawSurface* CLitDrawSurface::Clone() const {
    auto* const copy = new CLitDrawSurface;
    copy->SetData(m_data);
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawSurface::GetModifiers(CLitModifierList& list, bool all) {
    if (!all) return;
    list.push_back(MakeLocationModifier());
    list.push_back(MakeBillboardModifier());
}

void CLitDrawSurface::SetData(LitSurfaceData data) {
    // The check comes before Triangulate, which relies on it.
    m_data = data.IsConsistent() ? std::move(data) : LitSurfaceData();
    m_corners = m_data.Triangulate();
    setDirty(SGL_DIRTY_BOUND);
}

void CLitDrawSurface::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteXml(parent, context);
    WriteBase64Array(element, "points", m_data.m_vPoints);
    WriteBase64Array(element, "triangles", m_data.m_vTriangles);
    WriteBase64Array(element, "indices", m_data.m_vIndices);
    WriteBase64Array(element, "types", m_data.m_vTypes);
}

void CLitDrawSurface::ReadXml(const platform::XmlElement& element) {
    const auto readNumbers = [&element](const char* name, const char* oldPrefix) {
        return ReadBase64Array<std::uint32_t, CLitPropNumerical<std::uint32_t>>(
            element.child(name), QLatin1String(oldPrefix));
    };
    // The order follows the members of LitSurfaceData. The last three have the same type, so
    // swapping them would still compile.
    SetData({ReadBase64Array<sglVec3f, CLitPropVect>(element.child("points"), QStringLiteral("pt")),
             readNumbers("triangles", "tri"), readNumbers("indices", "id"),
             readNumbers("types", "typ")});
}

void CLitDrawSurface::computeBound() {
    CLitBBox box;
    // Uses the placement under the same condition as drawImpl, so that the bound encloses what is
    // drawn.
    for (const sglVec3f& point : m_data.m_vPoints)
        box.ExtendBy(m_bEnabled ? m_location.GetFrame().PointToGlobal(point) : point);
    m_bound = box;
    clearBoundDirty();
}

void CLitDrawSurface::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    if (!dc.GetViewport()) return;
    if (m_bEnabled) PushTransform();
    glPushAttrib(GL_ENABLE_BIT | GL_POLYGON_BIT);
    glEnable(GL_BLEND);
    // Arrow heads stay filled where parts are drawn as wires.
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    CLitColor color = m_color;
    // Follows PushTransform because the fade reads the current modelview matrix. The fade can go
    // below zero, hence the max before the cast. An alpha of 128 on a plane whose normal has a Z
    // of 0.9 towards the eye loses 1 - 0.9^4 = 0.344 and ends at 40.
    color.m_nAlpha = std::uint8_t(255 * std::max(FadePmiAlpha(float(color.m_nAlpha) / 255), 0.0f));
    ApplyColorGL(CLitDrawLineStyle::GetPassColor(color, 1));
    const auto addVertex = [](const sglVec3f& point) { glVertex3f(point.x, point.y, point.z); };
    if (m_data.m_vTriangles.empty()) {
        glBegin(GL_LINE_STRIP);
        std::ranges::for_each(m_data.m_vPoints, addVertex);
    } else {
        glBegin(GL_TRIANGLES);
        for (const std::uint32_t corner : m_corners)
            addVertex(m_data.m_vPoints[corner]);
    }
    glEnd();
    glPopAttrib();
    if (m_bEnabled) PopTransform();
}

void CLitDrawSurface::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    std::map<std::pair<std::uint32_t, std::uint32_t>, int> uses;
    // Pairs each corner with the next one of its triangle: corner 4 goes with 5, and 5 goes back
    // to 3. Sorting the two indices makes an edge the same from both sides. Edges match by index,
    // so triangles that meet at equal points with different indices keep their common edge in the
    // outline.
    for (std::size_t i = 0; i < m_corners.size(); ++i)
        ++uses[std::minmax(m_corners[i], m_corners[i - i % 3 + (i + 1) % 3])];
    const LitVectorView view(frame, dc);
    const auto toCamera = [&](std::uint32_t index) {
        const sglVec3f& point = m_data.m_vPoints[index];
        // A billboard has only its origin taken to the camera; the points are added unturned, so
        // it keeps facing the viewer.
        return sglVec3d(m_bBillboard ? view.ToCamera({}) + point : view.ToCamera(point));
    };
    auto& outline = segments[0];
    for (const auto& [edge, count] : uses)
        if (count == 1) outline.push_back({toCamera(edge.first), toCamera(edge.second)});
}
