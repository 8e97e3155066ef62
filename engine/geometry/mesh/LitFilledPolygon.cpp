/*
 * Fills planar outlines by having the GLU tessellator cut them into triangles, which are then
 * drawn from a plain vertex array. TessellateContours passes a Tessellation as polygon data, and
 * the callbacks collect the corners in it until the polygon ends. DrawFilledPolygon keeps the
 * outline together with its triangles, so that an unchanged outline is only drawn again.
 */
#include "engine/geometry/mesh/LitFilledPolygon.h"

#include <GL/glu.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <memory>

namespace {

/// What the tessellator's callbacks share while one polygon is filled.
struct Tessellation {
    /// Input and intersection points; the tessellator keeps their addresses until the end.
    std::deque<sglVec3d> points;
    std::vector<sglVec3f> triangles;

    static void OnVertex(void* point, void* self) {
        static_cast<Tessellation*>(self)->triangles.push_back(
            sglVec3f(*static_cast<const sglVec3d*>(point)));
    }
    static void OnCombine(GLdouble at[3], void* [4], GLfloat[4], void** point, void* self) {
        auto& points = static_cast<Tessellation*>(self)->points;
        *point = &points.emplace_back(sglVec3d{at[0], at[1], at[2]});
    }
    /// With this callback installed the tessellator emits plain triangles, no fans or strips.
    static void OnEdgeFlag(GLboolean) {}
};

bool IsFiniteContour(const LitContour& contour) {
    return std::all_of(contour.begin(), contour.end(), [](const sglVec3f& point) {
        return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
    });
}

} // namespace

std::vector<sglVec3f> TessellateContours(const std::vector<LitContour>& contours,
                                         LitFillRule rule) {
    const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> owner(gluNewTess(),
                                                                         &gluDeleteTess);
    GLUtesselator* const tessellator = owner.get();
    if (!tessellator) return {};
    const auto listen = [tessellator](GLenum event, auto* callback) {
        // GLU takes every callback as an untyped function pointer, so nothing checks that its
        // parameters fit the event. The DATA events pass the Tessellation as last argument.
        gluTessCallback(tessellator, event, reinterpret_cast<void (*)()>(callback));
    };
    listen(GLU_TESS_VERTEX_DATA, &Tessellation::OnVertex);
    listen(GLU_TESS_COMBINE_DATA, &Tessellation::OnCombine);
    listen(GLU_TESS_EDGE_FLAG, &Tessellation::OnEdgeFlag);
    gluTessProperty(tessellator, GLU_TESS_WINDING_RULE,
                    rule == LitFillRule::LIT_ODD ? GLU_TESS_WINDING_ODD : GLU_TESS_WINDING_NONZERO);

    Tessellation work;
    gluTessBeginPolygon(tessellator, &work);
    for (const LitContour& contour : contours) {
        if (!IsFiniteContour(contour)) continue;
        gluTessBeginContour(tessellator);
        for (const sglVec3f& point : contour) {
            // A deque leaves its elements in place when it grows at the end; in a vector, later
            // points or those from OnCombine would invalidate the addresses already handed over.
            sglVec3d& kept = work.points.emplace_back(sglVec3d(point));
            gluTessVertex(tessellator, &kept.x, &kept);
        }
        gluTessEndContour(tessellator);
    }
    gluTessEndPolygon(tessellator);
    // A member of a local is not moved on return by itself; without this the triangles would be
    // copied.
    return std::move(work.triangles);
}

void DrawFilledContours(const std::vector<sglVec3f>& triangles) {
    if (triangles.empty()) return;
    // glInterleavedArrays changes which client arrays are enabled and where they point; the pop
    // restores the caller's setup.
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glInterleavedArrays(GL_V3F, 0, triangles.data());
    glDrawArrays(GL_TRIANGLES, 0, GLsizei(triangles.size()));
    glPopClientAttrib();
}

void DrawFilledPolygon(const std::vector<LitContour>& contours, LitFilledPolygon& last) {
    // Uses the default even-odd rule.
    if (contours != last.m_contours) last = {contours, TessellateContours(contours)};
    DrawFilledContours(last.m_triangles);
}
