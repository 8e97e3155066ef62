/*
 * Tells what a viewport draws inside a rectangle, with OpenGL's selection mode for drawn things
 * and plane arithmetic for boxes. The constructor narrows the projection to the rectangle, reads
 * the planes of that view back from OpenGL and turns off state that would disturb picking; the
 * destructor undoes this. Depth and hit queries go through one helper, which repeats the test for
 * each piece that the cutting planes leave of an actor. The queries share one record buffer and a
 * global pick area, so passes have to follow one another.
 */
#include "engine/interaction/picking/LitPickPass.h"

#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <algorithm>
#include <cassert>
#include <limits>

#include <GL/gl.h>

namespace {

QPoint GetMiddle(const QRect& area) {
    return {area.x() + area.width() / 2, area.y() + area.height() / 2};
}

bool IsHiddenAnnotation(const CLitSensor& sensor, const CLitViewport& viewport) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&sensor);
    return actor && IsHiddenByCuttingPlanes(*actor, viewport);
}

} // namespace

LitPickPass::LitPickPass(CLitViewport& viewport, const QRect& area)
    : m_viewport(viewport),
      m_context(viewport.GetRenderContext()),
      m_dc(viewport.GetRenderer().GetDC()),
      m_ray(viewport.GetPickAxis(GetMiddle(area))),
      m_cut(viewport) {
    // An empty pick matrix would leave the whole view.
    if (!m_context || area.isEmpty() || !viewport.GetManager()) return;
    const QPoint end = area.topLeft() + QPoint(area.width(), area.height());
    m_bActive = viewport.GetRenderer().SetupNavigatorProjection(GL_SELECT, area.topLeft(), end);
    if (!m_bActive) return;
    assert(!CLitRenderer::GetPickArea() && "OpenGL has one selection buffer: passes don't nest");
    CLitRenderer::SetPickArea(area);
    CLitRenderer::SetPickPoint(GetMiddle(area));
    // Needs the narrowed projection that has just been set up. FindCutFace in turn needs these
    // planes to compute its depths.
    ReadFrustum();
    FindCutFace(area);

    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT);
    glDisable(GL_CULL_FACE);
    glDisable(GL_LIGHTING);
    CLitRenderer::DisableClipPlanes();
    glSelectBuffer(GLsizei(m_records.size()), m_records.data());
}

LitPickPass::~LitPickPass() {
    // An inactive pass has pushed nothing. The context and device context are members, so they are
    // destroyed only after this body has made its OpenGL calls.
    if (!m_bActive) return;
    glPopAttrib();
    CLitRenderer::PopProjectionAndModelView();
    CLitRenderer::SetPickArea({});
}

// Takes the planes from the rows of the combined matrix, which is stored by columns. A point is
// inside while -w <= x <= w, so plane 0 is w + x and plane 1 is w - x; plane 3 is odd and 3 / 2 is
// 1, which gives w - y. There is no far plane.
void LitPickPass::ReadFrustum() {
    sglMatrix<double> projection, view;
    glGetDoublev(GL_PROJECTION_MATRIX, projection.data());
    glGetDoublev(GL_MODELVIEW_MATRIX, view.data());
    const sglMatrix<double> clip = projection * view;
    for (int plane = 0; plane < int(m_frustum.size()); ++plane)
        for (int column = 0; column < 4; ++column)
            m_frustum[plane][column] =
                clip[4 * column + 3] + (plane % 2 ? -1 : 1) * clip[4 * column + plane / 2];
}

// The faces of all parts lie in one plane: the one under the middle is as near as any in the area.
void LitPickPass::FindCutFace(const QRect& area) {
    const auto face = m_cut.HidesAnything() ? m_cut.FindFace(m_ray) : std::nullopt;
    if (!face) return;
    m_pCutPart = face->m_pPart;
    m_dFaceDepth = GetDepthOf(sglVec3d(face->m_point));
    for (const QPoint& corner : {QPoint(0, 0), QPoint(area.width(), 0), QPoint(0, area.height()),
                                 QPoint(area.width(), area.height())}) {
        // Meets the ray of the corner with the plane of the face. With the origin at z = 10, the
        // direction -z and a face at z = 4 with normal +z, slope is -1 and way is -6 / -1 = 6. The
        // depth of a plane changes evenly across the view, so its least value lies at a corner.
        const CLitAxis ray = m_viewport.GetPickAxis(area.topLeft() + corner);
        const float slope = face->m_normal.dot(ray.GetDirection());
        const float way = face->m_normal.dot(face->m_point - ray.GetOrigin()) / slope;
        const double depth =
            way > 0 ? GetDepthOf(sglVec3d(ray.GetOrigin() + ray.GetDirection() * way)) : 0;
        if (depth > 0) m_dFaceDepth = std::min(m_dFaceDepth, depth);
    }
}

// Compares the distance of the box's center from each plane with the reach of the box along the
// normal. For the plane x = 0 and a box from x = -1 to 3 the distance is 1 and the reach 2, so the
// box is partly inside.
LitPickPass::Overlap LitPickPass::Classify(const sglVec3f& min, const sglVec3f& max) const {
    const sglVec3f center = (min + max) * 0.5f, half = (max - min) * 0.5f;
    Overlap overlap = Overlap::LIT_INSIDE;
    for (const auto& [a, b, c, d] : m_frustum) {
        const double distance = a * center.x + b * center.y + c * center.z + d;
        const double reach = std::abs(a) * half.x + std::abs(b) * half.y + std::abs(c) * half.z;
        if (distance < -reach) return Overlap::LIT_OUTSIDE;
        if (!(distance >= reach)) overlap = Overlap::LIT_PARTLY;
    }
    return overlap;
}

double LitPickPass::GetHeight(int plane, const sglVec3d& point) const {
    const auto& [a, b, c, d] = m_frustum[plane];
    return a * point.x + b * point.y + c * point.z + d;
}

// Left and right add up to 2w and near is w + z, which makes 1 + z / w: 0 on the near plane, 2 on
// the far one. With w = 10 and z = 5 it is 2 * 15 / 20 = 1.5.
double LitPickPass::GetDepthOf(const sglVec3d& point) const {
    const double width = GetHeight(0, point) + GetHeight(1, point);
    return width > 0 ? 2 * GetHeight(4, point) / width : 0; // behind the eye
}

// Where the ray through the middle of the rectangle enters the box, grown by as much as the
// rectangle reaches to the sides of the ray.
double LitPickPass::GetLeastDepth(CLitBBox box) const {
    const sglVec3d origin(m_ray.GetOrigin()), way(sglVec3d(m_ray.GetDirection()).normalized());
    const double middle = way.dot(sglVec3d(box.GetCenter()) - origin);
    // The far end of the sphere around the box. In a perspective view the rectangle is widest
    // there, so the reach measured here is enough for the nearer parts too.
    const sglVec3d end = origin + way * (middle + box.GetDiagonal() / 2);
    const auto getReach = [&](int plane) {
        const auto& [a, b, c, d] = m_frustum[plane];
        return GetHeight(plane, end) / sglVec3d{a, b, c}.length();
    };
    box.Inflate(2 * std::max({getReach(0), getReach(2), 0.0}));
    // For a ray from the origin along -z and a box from z = -6 to -4, low is 6 and high is 4: the
    // ray enters at 4 and leaves at 6. Entering one pair of sides after leaving another means a
    // miss.
    double entry = -std::numeric_limits<double>::infinity(), exit = -entry;
    for (int i = 0; i < 3; ++i) {
        const double low = (box.min[i] - origin[i]) / way[i];
        const double high = (box.max[i] - origin[i]) / way[i];
        entry = std::max(entry, std::min(low, high));
        exit = std::min(exit, std::max(low, high));
    }
    return entry <= exit ? GetDepthOf(origin + way * entry)
                         : std::numeric_limits<double>::infinity();
}

// Cutting planes

template <class Find>
double LitPickPass::FindNearest(const CLitActor* cutAs, Find find) const {
    CLitRenderer::DisableClipPlanes();
    if (!cutAs || !IsCut(*cutAs)) return find();
    double nearest = -1;
    // OpenGL's clip planes keep only what is on the inner side of all of them, so the rest of a
    // cut actor is tested piece by piece and the nearest hit wins.
    for (const LitCutAway::Piece& piece : m_cut.GetPieces(m_cut.FindPlanes(*cutAs))) {
        m_cut.ClipTo(piece, m_cut.FindFacePlanes(*cutAs));
        const double depth = find();
        if (depth >= 0 && (nearest < 0 || depth < nearest)) nearest = depth;
    }
    return nearest;
}

bool LitPickPass::IsCut(const CLitActor& actor) const {
    return m_cut.HidesAnything() && m_cut.Cuts(actor);
}

bool LitPickPass::IsCutAway(const CLitActor& actor, const sglVec3f& point) const {
    return m_cut.Cuts(actor) && !m_cut.GetAlphaAt(actor, point);
}

// Gizmos, texts and the planes themselves are drawn whole.
const CLitActor* LitPickPass::GetClippedActor(const CLitSensor& sensor) const {
    const auto* const actor =
        m_cut.HidesAnything() ? dynamic_cast<const CLitActor*>(&sensor) : nullptr;
    return actor && !actor->IsTextActor() && !actor->IsCuttingPlane() ? actor : nullptr;
}

// Tests

double LitPickPass::GetDepth(CLitSensor& sensor) {
    assert(m_bActive);
    if (IsHiddenAnnotation(sensor, m_viewport)) return -1.0;
    const double depth = FindNearest(GetClippedActor(sensor), [&] {
        return sensor.PickDepthInFrame(&CLitDC::GetCurrent(), m_records.data(), &m_ray);
    });
    if (m_pCutPart != &sensor) return depth;
    return depth < 0 ? m_dFaceDepth : std::min(depth, m_dFaceDepth);
}

bool LitPickPass::Hits(CLitSensor& sensor) {
    assert(m_bActive);
    if (IsHiddenAnnotation(sensor, m_viewport)) return false;
    return FindNearest(GetClippedActor(sensor), [&] {
               return sensor.HitTestInFrame(&CLitDC::GetCurrent(), nullptr) ? 0.0 : -1.0;
           }) == 0;
}

double LitPickPass::GetDepth(const std::function<void(CLitDC*)>& draw, const CLitActor* cutAs) {
    assert(m_bActive);
    glDisable(GL_LINE_SMOOTH);
    // With a single name on the stack, and as long as draw leaves the stack alone, everything
    // drawn ends up in one record. Its depths run from 0 to 2^32 - 1, and the division brings them
    // to the range of 0 to 2 that GetDepthOf uses.
    return FindNearest(cutAs, [&] {
        glRenderMode(GL_SELECT);
        glInitNames();
        glPushName(1);
        draw(&CLitDC::GetCurrent());
        // The record's second word is its least depth.
        return glRenderMode(GL_RENDER) > 0 ? m_records[1] / 2147483647.0 : -1.0;
    });
}
