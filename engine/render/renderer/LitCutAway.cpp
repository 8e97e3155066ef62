/*
 * Works out which parts of space the cutting planes leave visible, and answers questions about
 * actors, points and lines in it. The constructor takes over the enabled planes and prepares the
 * visible pieces for each combination of them; a bit in a mask, an index in the list and the
 * number of a clip plane all mean the same plane. Drawing looks up the planes that cut an actor,
 * then sets the clip planes for its pieces. Points are judged by their signed height over each
 * plane, which is negative in front of it.
 */
#include "engine/render/renderer/LitCutAway.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitFrame.h"
#include "engine/geometry/mesh/LitPlane.h"
#include "engine/geometry/outline/LitEdgeSet.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglGeoSet.h"

#include <QHashFunctions>

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>

#include <GL/gl.h>

namespace {

/// The outline also ends where it passes through the other planes, given by their normals.
std::vector<sglVec3f> ListSectionCorners(const CLitActor& part, const LitIClipPlane& plane,
                                         const std::vector<CLitAxis>& others) {
    CLitPlane cut(plane.GetClipFrame(), plane.GetCutFace(part));
    cut.SetGeometryFrame(part.GetWorldFrame());
    std::vector<sglVec3f> ends;
    for (const auto& drawable : part.GetDrawables())
        if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get()))
            cut.AppendSection(*set, ends);
    // The section comes as pairs of points, one pair for each segment: 0 and 1, 2 and 3. Only
    // welding makes neighbouring segments share an end; without it each end would look like a
    // corner.
    LitEdgeSet edges;
    CLitBBox box;
    for (std::uint32_t i = 0; i < ends.size(); i += 2) {
        edges.emplace_back(i, i + 1);
        box.ExtendBy(ends[i]);
    }
    constexpr double ROUNDING = 1e-5;
    WeldEdgeSet(ends, edges, ROUNDING * box.GetDiagonal());

    // A flat face is cut into several segments, whose directions cancel out where they meet.
    std::vector<sglVec3f> bends(ends.size()), corners;
    for (const auto& [from, to] : edges) {
        const sglVec3f way = (ends[to] - ends[from]).normalized();
        bends[from] += way;
        bends[to] -= way;
    }
    // About the angle in radians by which the outline turns, so bends below roughly half a degree
    // don't count. A right angle gives a length of 1.41, a loose end 1.
    constexpr float STRAIGHT = 0.01f;
    for (std::size_t i = 0; i < ends.size(); ++i)
        if (bends[i].length() > STRAIGHT) corners.push_back(ends[i]);
    for (const CLitAxis& other : others)
        for (const auto& [from, to] : edges) {
            const sglVec3f way = ends[to] - ends[from];
            // Heights over the other plane: from -2 with a rise of 8 the segment crosses it at a
            // quarter of its way. The test of the rise also keeps the division from zero.
            const float start = other.GetDirection().dot(ends[from] - other.GetOrigin());
            const float rise = other.GetDirection().dot(way);
            // Of what lies in the other plane, each point would do.
            if (std::abs(rise) > STRAIGHT * way.length() && (start < 0) != (start + rise < 0))
                corners.push_back(ends[from] - way * (start / rise));
        }
    return corners;
}

/// Of planes given by their normals.
std::optional<sglVec3f> FindCommonPoint(const std::array<CLitAxis, 3>& planes) {
    // Cramer's rule, with the origin of the first plane as zero, so that its own term drops out.
    // The volume is 1 or -1 for planes at right angles and nears 0 when they have no single common
    // point. Normals along x, y and z with origins (1, 0, 0), (0, 2, 0) and (0, 0, 3) give (1, 2,
    // 3).
    const sglVec3f &a = planes[0].GetDirection(), &b = planes[1].GetDirection(),
                   &c = planes[2].GetDirection(), &origin = planes[0].GetOrigin();
    constexpr float PARALLEL = 1e-3f;
    const float volume = a.dot(b.cross(c));
    if (std::abs(volume) < PARALLEL) return {};
    return origin + (c.cross(a) * b.dot(planes[1].GetOrigin() - origin) +
                     a.cross(b) * c.dot(planes[2].GetOrigin() - origin)) *
                        (1 / volume);
}

} // namespace

// Origins and normals are copied here, so planes that move later need a new object. Without a
// manager there are no planes, and everything is one opaque piece.
LitCutAway::LitCutAway(const CLitViewport& viewport) : m_viewport(viewport) {
    const CLitCamera* const camera = viewport.GetCamera();
    if (viewport.GetManager())
        for (const LitIClipPlane* const plane : LitGetClipPlanes(*viewport.GetManager())) {
            m_planes.push_back(
                {plane, plane->GetClipFrame().GetOrigin(), LitGetKeptNormal(*plane, camera)});
        }
    assert(m_planes.size() <= SPARE_PLANE);
    if (!m_planes.empty()) {
        m_nBackAlpha = m_planes.front().m_pPlane->GetBackAlpha();
        m_nFrontAlpha = m_planes.front().m_pPlane->GetFrontAlpha();
    }
    // The opacities have to be known by now. Two planes give the masks 0 to 3. The pieces don't
    // change afterwards, so pointers to them stay valid.
    for (Planes planes = 0; planes < Planes(1) << m_planes.size(); ++planes)
        m_pieces[planes] = MakePieces(planes);
}

std::vector<LitCutAway::Piece> LitCutAway::MakePieces(Planes planes) const {
    if (m_nBackAlpha == m_nFrontAlpha)
        return m_nBackAlpha ? std::vector{Piece{0, false, m_nBackAlpha}} : std::vector<Piece>();
    std::vector<Piece> pieces;
    if (m_nBackAlpha) pieces.push_back({planes, false, m_nBackAlpha});
    // The front space is split so that nothing is drawn twice: with three planes, into what lies
    // before the first, behind the first but before the second, and behind both but before the
    // third. The mask keeps the planes up to this one: 101 gives 001 and 101.
    if (m_nFrontAlpha)
        for (std::size_t i = 0; i < m_planes.size(); ++i)
            if (const Planes plane = 1u << i; planes & plane)
                pieces.push_back({planes & (2 * plane - 1), true, m_nFrontAlpha});
    return pieces;
}

LitCutAway::Planes LitCutAway::FindPlanes(const CLitActor& actor) const {
    Planes planes = 0;
    for (std::size_t i = 0; i < m_planes.size(); ++i)
        if (m_planes[i].m_pPlane->Cuts(actor)) planes |= 1u << i;
    return planes;
}

LitCutAway::Planes LitCutAway::FindFacePlanes(const CLitActor& actor) const {
    Planes planes = 0;
    for (std::size_t i = 0; i < m_planes.size(); ++i)
        if (LitIsCutAtFace(*m_planes[i].m_pPlane, actor, m_viewport.GetCamera())) planes |= 1u << i;
    return planes;
}

std::uint8_t LitCutAway::GetAlphaAt(const CLitActor& actor, const sglVec3f& point,
                                    const Plane* section) const {
    // A point on the outline of a section touches both spaces, so that plane itself isn't asked.
    std::uint8_t alpha = section ? GetGreatestAlpha() : m_nBackAlpha;
    for (const Plane& plane : m_planes) {
        if (&plane == section || !plane.m_pPlane->Cuts(actor)) continue;
        const sglVec3f way = point - plane.m_origin;
        const float height = plane.m_normal.dot(way);
        // Grows with the size of the coordinates, as the error of a float does: 0.002 for lengths
        // that add up to 1000.
        const float rounding = 2e-6f * (way.length() + plane.m_origin.length());
        const bool isCutAtFace = LitIsCutAtFace(*plane.m_pPlane, actor, m_viewport.GetCamera());
        // Being in front of one plane is enough for the front space. Where the actor has a face in
        // the plane, points within the rounding belong to the front, too.
        if (height < (isCutAtFace ? rounding : -rounding)) return m_nFrontAlpha;
        if (height <= rounding) alpha = GetGreatestAlpha();
    }
    return alpha;
}

std::optional<LitCutAway::Face> LitCutAway::FindFace(const CLitAxis& line) const {
    const sglVec3f& direction = line.GetDirection();
    std::optional<Face> nearest;
    for (const Plane& plane : m_planes) {
        // Seen edge on, it has no face.
        constexpr float EDGE_ON = 1e-5f;
        if (std::abs(plane.m_normal.dot(direction)) < EDGE_ON) continue;
        const sglVec3f point = plane.m_pPlane->GetClipFrame().IntersectAxisWithPlane(line, 2);
        const float distance = direction.dot(point - line.GetOrigin());
        // A point becomes the nearest only once it has passed the test of its part below, so a
        // closer one in empty space doesn't hide a face behind it.
        if (distance < 0 ||
            (nearest && distance >= direction.dot(nearest->m_point - line.GetOrigin())))
            continue;
        CLitActor* const part = plane.m_pPlane->FindCutPart(point);
        // The others cut the face as they cut its part.
        if (!part || std::ranges::any_of(m_planes, [&](const Plane& other) {
                return &other != &plane && other.m_normal.dot(point - other.m_origin) < 0 &&
                       other.m_pPlane->Cuts(*part);
            }))
            continue;
        // The normal is turned to point against the line, whichever side it comes from.
        nearest = {part, point,
                   plane.m_normal.dot(direction) > 0 ? -plane.m_normal : plane.m_normal};
    }
    return nearest;
}

std::vector<sglVec3f> LitCutAway::ListCorners(const CLitActor& part) const {
    std::vector<const Plane*> planes;
    for (const Plane& plane : m_planes)
        if (plane.m_pPlane->Cuts(part)) planes.push_back(&plane);
    std::vector<sglVec3f> corners;
    for (const Plane* const plane : planes) {
        std::vector<CLitAxis> others;
        for (const Plane* const other : planes)
            if (other != plane) others.emplace_back(other->m_origin, other->m_normal);
        // Corners in the fainter space are dropped. Where an outline passes through another plane,
        // both planes may yield the same point, so the list can hold it twice.
        std::ranges::copy_if(ListSectionCorners(part, *plane->m_pPlane, others),
                             std::back_inserter(corners), [&](const sglVec3f& corner) {
                                 return GetAlphaAt(part, corner, plane) == GetGreatestAlpha();
                             });
    }
    // Three cut faces meet within the material.
    if (planes.size() == 3) {
        const auto at = [&](int i) { return CLitAxis(planes[i]->m_origin, planes[i]->m_normal); };
        // This point lies on no outline, so the sections above can't yield it. It counts only if
        // the material there belongs to this part.
        const std::optional<sglVec3f> corner = FindCommonPoint({at(0), at(1), at(2)});
        if (corner && planes[0]->m_pPlane->FindCutPart(*corner) == &part)
            corners.push_back(*corner);
    }
    return corners;
}

std::uint8_t LitCutAway::GetGreatestAlpha() const { return std::max(m_nBackAlpha, m_nFrontAlpha); }

// The order of the planes matters, as each hash is the seed of the next.
std::size_t LitCutAway::GetFingerprint(std::size_t seed) const {
    seed = qHashMulti(seed, m_nBackAlpha, m_nFrontAlpha);
    for (const Plane& plane : m_planes)
        for (const sglVec3f& vector : {plane.m_origin, plane.m_normal})
            seed = qHashMulti(seed, vector.x, vector.y, vector.z);
    return seed;
}

sglVec4f LitCutAway::GetBound(const Piece& piece, std::size_t index) const {
    // True for the highest bit of the mask: 101 shifted by 2 is 1, shifted by 0 it is 5. Only this
    // plane is turned round for a front piece. The result is positive inside: a normal along z at
    // height 5 gives (0, 0, 1, -5), which is 3 at height 8.
    const bool isLast = piece.m_planes >> index == 1;
    const sglVec3f normal = m_planes[index].m_normal * (piece.m_bInFront && isLast ? -1.0f : 1.0f);
    return {normal.x, normal.y, normal.z, -normal.dot(m_planes[index].m_origin)};
}

std::vector<sglVec4f> LitCutAway::GetBounds(const Piece& piece) const {
    std::vector<sglVec4f> bounds;
    for (std::size_t i = 0; i < m_planes.size(); ++i)
        if (piece.m_planes >> i & 1) bounds.push_back(GetBound(piece, i));
    return bounds;
}

bool LitCutAway::HidesAll(CLitActor& actor) const {
    const Planes planes = FindPlanes(actor);
    if (!planes) return false;
    const CLitBBox& box = actor.GetWorldBound();
    // Errs towards visible: a piece is ruled out only when the whole box lies outside one of its
    // planes. Without pieces, everything is hidden.
    return std::ranges::none_of(m_pieces[planes], [&](const Piece& piece) {
        for (std::size_t i = 0; i < m_planes.size(); ++i)
            if (piece.m_planes >> i & 1 && box.testPlane(GetBound(piece, i)) == SGL_OUTSIDE)
                return false;
        return true;
    });
}

void LitCutAway::ClipTo(const Piece& piece, Planes facePlanes) const {
    // Otherwise a plane of the piece before would stay on: after 011, piece 001 would still be cut
    // by the second plane.
    CLitRenderer::DisableClipPlanes();
    for (unsigned i = 0; i < m_planes.size(); ++i) {
        if (!(piece.m_planes >> i & 1)) continue;
        const bool isLast = piece.m_planes >> i == 1;
        m_viewport.GetRenderer().EnableClipPlane(
            *m_planes[i].m_pPlane, i, piece.m_bInFront && isLast, !(facePlanes >> i & 1));
    }
}

// Spares setting the same planes again for actors in a row. It trusts its record, which starts
// with no planes set and which ClipTo doesn't update, so nothing else may change the clip planes
// in between.
void LitCutAway::ClipOnce(const Piece* piece, Planes facePlanes) {
    const bool isClipped = m_pClipped == piece && m_nFacePlanes == facePlanes;
    m_pClipped = piece;
    m_nFacePlanes = facePlanes;
    if (isClipped) return;
    piece ? ClipTo(*piece, facePlanes) : CLitRenderer::DisableClipPlanes();
}
