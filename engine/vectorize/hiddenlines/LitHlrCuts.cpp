/*
 * Turns the viewport's visible cutting planes into half-spaces in camera space and works out what
 * they leave of an actor. The constructor does the heavy work: it collects the planes, prepares
 * the regions for each combination of them and, on request, clips the outlines in each plane by
 * the others. The getters then only pick results by bit masks or by the address of an actor.
 */
#include "engine/vectorize/hiddenlines/LitHlrCuts.h"

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/vectorize/hiddenlines/LitHlrView.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglLineStripSet.h"

void AppendLineStripSegments(const sglLineStripSet& strips, const sglMatrixd& matrix,
                             HlrSegments& segments) {
    ReadPolylines(strips).ForEach([&](std::span<const sglVec3f> points) {
        for (std::size_t i = 1; i < points.size(); ++i)
            segments.push_back(
                {TransformPoint4x4d(matrix, points[i - 1]), TransformPoint4x4d(matrix, points[i])});
    });
}

HlrCuts::HlrCuts(const CLitViewport& viewport, const HlrView& view, bool withSections)
    : m_pCamera(viewport.GetCamera()) {
    FindPlanes(viewport, view);
    if (m_planes.empty()) return;
    // Two planes give 4 masks of each kind and so 16 entries. Masks are paired freely, since the
    // two are found independently for an actor, and `at` in GetUncut needs the key to be there.
    const unsigned end = 1u << m_planes.size();
    for (unsigned planes = 0; planes < end; ++planes)
        for (unsigned facePlanes = 0; facePlanes < end; ++facePlanes)
            m_uncut[{planes, facePlanes}] = BuildRegions(planes, facePlanes);
    if (withSections)
        for (const HlrCuttingPlane& plane : m_planes)
            BuildSections(plane, view);
}

void HlrCuts::FindPlanes(const CLitViewport& viewport, const HlrView& view) {
    const std::vector<LitIClipPlane*> planes = LitGetClipPlanes(*viewport.GetManager());
    if (planes.empty()) return;
    // The front space is what lies in front of any plane.
    m_bUnionOfPlanes = planes.front()->GetBackAlpha() < planes.front()->GetFrontAlpha();
    m_bShowBothSides = planes.front()->GetBackAlpha() == planes.front()->GetFrontAlpha();

    const sglMatrixd& toCamera = view.GetWorldToCamera();
    for (const LitIClipPlane* const clip : planes) {
        const auto* const plane = dynamic_cast<const CLitCuttingPlane*>(clip);
        if (!plane || !plane->IsVisible()) continue;
        const CLitFrame frame = plane->GetClipFrame();
        sglVec3d normal = TransformVec4(sglVec3d(frame.GetZAxis()), 0.0, toCamera).xyz();
        // The kept side of a plane that faces the camera is the one away from the eye, as z grows
        // towards it; with a union the opposite side is taken.
        if ((plane->FacesCamera() && normal.z > 0) != m_bUnionOfPlanes) normal = -normal;
        m_planes.push_back({plane,
                            {normal, -normal.dot(TransformPoint4x4d(toCamera, frame.GetOrigin()))},
                            LitGetClipMargin(frame.GetOrigin(), m_pCamera)});
    }
}

std::vector<HlrRegion> HlrCuts::BuildRegions(unsigned planes, unsigned facePlanes) const {
    std::vector<HlrRegion> regions;
    HlrRegion before;
    for (std::size_t i = 0; i < m_planes.size(); ++i) {
        if (!(planes >> i & 1)) continue;
        HlrHalfSpace kept = m_planes[i].m_kept;
        const bool keepsFaces = m_bUnionOfPlanes == bool(facePlanes >> i & 1);
        // A positive margin moves the boundary outwards, so that faces in the plane survive; a
        // negative one drops them.
        kept.m_dOffset += keepsFaces ? m_planes[i].m_dMargin : -m_planes[i].m_dMargin;
        // Each region leaves out what earlier planes keep, so that they don't overlap: planes 0
        // and 1 give {0} and {not 0, 1}. An intersection needs just one region with both.
        if (m_bUnionOfPlanes) regions.emplace_back(before).push_back(kept);
        before.push_back(m_bUnionOfPlanes ? kept.Mirrored() : kept);
    }
    if (!m_bUnionOfPlanes && planes) regions.push_back(before);
    return regions;
}

void HlrCuts::BuildSections(const HlrCuttingPlane& plane, const HlrView& view) {
    for (const auto& [object, strips] : plane.m_pPlane->BuildSectionOutlines(false, true)) {
        const auto* const actor = dynamic_cast<const CLitActor*>(object);
        // A mask of 0 leaves the outline unclipped, as for objects that are no actors.
        const unsigned planes = actor ? FindPlanesOf(*actor) : 0;
        HlrRegion others;
        // With a union, a section shows only where no other plane keeps the space around it.
        for (std::size_t i = 0; i < m_planes.size(); ++i)
            if (const HlrCuttingPlane& other = m_planes[i]; &other != &plane && planes >> i & 1)
                others.push_back(m_bUnionOfPlanes ? other.m_kept.Mirrored() : other.m_kept);
        HlrSegments segments;
        AppendLineStripSegments(*strips, view.GetWorldToCamera(), segments);
        std::ranges::copy(ClipSegments(segments, others), std::back_inserter(m_sections[object]));
    }
}

unsigned HlrCuts::FindPlanesOf(const CLitActor& actor) const {
    unsigned planes = 0;
    for (std::size_t i = 0; i < m_planes.size(); ++i)
        if (!m_bShowBothSides && m_planes[i].m_pPlane->AffectsActor(&actor)) planes |= 1u << i;
    return planes;
}

unsigned HlrCuts::FindFacePlanesOf(const CLitActor& actor) const {
    unsigned planes = 0;
    for (std::size_t i = 0; i < m_planes.size(); ++i)
        if (LitIsCutAtFace(*m_planes[i].m_pPlane, actor, m_pCamera)) planes |= 1u << i;
    return planes;
}

std::span<const HlrRegion> HlrCuts::GetUncut(const CLitActor& actor) const {
    // Ghosts stay whole, as in the 3D view.
    if (actor.GetVisibilityMode() == LIT_MODE_GHOSTED) return {};
    const unsigned planes = FindPlanesOf(actor);
    if (!planes) return {};
    // The span points into m_uncut and holds as long as this object.
    return m_uncut.at({planes, FindFacePlanesOf(actor)});
}

HlrSegments HlrCuts::GetSections(const CLitActor& actor) const {
    const auto found = m_sections.find(&actor);
    return found == m_sections.end() ? HlrSegments() : found->second;
}
