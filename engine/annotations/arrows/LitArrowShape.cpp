/*
 * Turns the rungs and heads of an arrow into an outline, a triangle mesh, a geometry set and GL
 * drawing. Triangulate feeds both CreateGeoSet and Draw, while the border walks the rungs itself,
 * because a fading arrow has to stay open at its faded end. Each vertex carries its position along
 * the band, from which GetFade works out its opacity.
 */
#include "engine/annotations/arrows/LitArrowShape.h"

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/renderer/LitRenderer.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglMaterial.h"

#include <cassert>

#include <GL/gl.h>

// Runs around the start, along the right edge, around the end and back along the left one. Two
// rungs without heads give left 0, right 0, right 1, left 1.
std::vector<sglVec3f> LitArrowShape::GetOutline() const {
    assert(m_rungs.size() >= 2);
    std::vector<sglVec3f> outline{m_rungs.front().m_left};
    if (const auto& head = m_startHead)
        outline.insert(outline.end(), {head->m_leftBarb, head->m_tip, head->m_rightBarb});
    for (const Rung& rung : m_rungs)
        outline.push_back(rung.m_right);
    if (const auto& head = m_endHead)
        outline.insert(outline.end(), {head->m_rightBarb, head->m_tip, head->m_leftBarb});
    // Stops before rung 0, whose left end opened the outline.
    for (std::size_t i = m_rungs.size() - 1; i > 0; --i)
        outline.push_back(m_rungs[i].m_left);
    return outline;
}

LitArrowShape::Mesh LitArrowShape::Triangulate() const {
    assert(m_rungs.size() >= 2);
    Mesh mesh;
    const auto addVertex = [&](const sglVec3f& point, const Rung& rung) {
        mesh.m_vertices.push_back({point, rung.m_normal, rung.m_fAlong});
        return unsigned(mesh.m_vertices.size() - 1);
    };
    const auto addIndices = [&](std::initializer_list<unsigned> indices) {
        mesh.m_indices.insert(mesh.m_indices.end(), indices);
    };
    for (const Rung& rung : m_rungs) {
        const unsigned left = addVertex(rung.m_left, rung), right = addVertex(rung.m_right, rung);
        // Rungs take vertices in pairs, left even and right odd. The second one has left 2 and
        // right 3 and adds the triangles 0, 1, 3 and 3, 2, 0; the first has nothing to join.
        if (left > 0) addIndices({left - 2, right - 2, right, right, left, left - 2});
    }
    // `first` and `second` are the rung's ends, from left to right as one looks towards the tip.
    const auto addHead = [&](const Rung& rung, unsigned first, unsigned second, const Head& head) {
        // All corners of the head take the position of its rung, so the whole head has one
        // opacity.
        const unsigned firstBarb = addVertex(head.m_leftBarb, rung);
        const unsigned tip = addVertex(head.m_tip, rung);
        const unsigned secondBarb = addVertex(head.m_rightBarb, rung);
        addIndices({firstBarb, first, tip, first, second, tip, second, secondBarb, tip});
    };
    // Taken before a head adds its three vertices, while the last two still belong to the last
    // rung.
    const auto last = unsigned(mesh.m_vertices.size() - 2);
    // Looking towards the start tip swaps left and right, so ends and barbs are passed the other
    // way round and the triangles wind like those of the band.
    if (const auto& head = m_startHead)
        addHead(m_rungs.front(), 1, 0, {head->m_rightBarb, head->m_tip, head->m_leftBarb});
    if (m_endHead) addHead(m_rungs.back(), last, last + 1, *m_endHead);
    return mesh;
}

sglRef<sglGeoSet> LitArrowShape::CreateGeoSet() const {
    const Mesh mesh = Triangulate();
    const auto gather = [&](sglVec3f Vertex::*member) {
        return geoset::Fill<sglVec3f>(mesh.m_vertices.size(),
                                      [&](std::size_t i) { return mesh.m_vertices[i].*member; });
    };
    const sglRef<sglDataPtr> indices = geoset::Fill<unsigned>(
        mesh.m_indices.size(), [&](std::size_t i) { return mesh.m_indices[i]; });
    const auto set = sglMake<sglIndexedTriangleSet>();
    set->setNumPrimitives(unsigned(mesh.m_indices.size() / 3));
    set->setVertices(gather(&Vertex::m_point));
    set->setNormals(SGL_PER_VERTEX, gather(&Vertex::m_normal));
    set->setVertexIndices(indices);
    set->setNormalIndices(indices);
    const auto material = sglMake<sglMaterial>();
    CLitMaterial(CLitColor(0, 0, 255)).ApplyTo(*material);
    set->setStatelets(0, {NoCullingStatelet(), LightingStatelet(true),
                          sglMake<sglDepthTest>(GL_LESS), SmoothLinesStatelet(), material});
    return set;
}

// Fades only with exactly one head. With a tail opacity of 0.6, a vertex at 0.25 gets 0.7 if the
// head is at the end and 0.9 if it is at the start.
float LitArrowShape::GetFade(const Paint& paint, float along) const {
    if (!paint.m_tailOpacity || m_startHead.has_value() == m_endHead.has_value()) return 1;
    return std::lerp(*paint.m_tailOpacity, 1.0f, m_endHead ? along : 1 - along);
}

void LitArrowShape::Draw(const Paint& paint) const {
    const Mesh mesh = Triangulate();
    glBegin(GL_TRIANGLES);
    for (const unsigned index : mesh.m_indices) {
        const Vertex& vertex = mesh.m_vertices[index];
        ApplyColorGL(paint.m_fill, GetFade(paint, vertex.m_fAlong));
        glVertex3fv(vertex.m_point.data());
    }
    glEnd();
    if (paint.m_pBorder) DrawBorder(paint);
}

void LitArrowShape::DrawBorder(const Paint& paint) const {
    CLitRenderer::SmoothLines();
    CLitDrawLineStyle::ApplyStrokeGL(*paint.m_pBorder, paint.m_fOpacity);
    const CLitColor color =
        CLitDrawLineStyle::GetPassColor(paint.m_pBorder->m_color, paint.m_fOpacity);
    // One strip, from the end that has faded away if there is one: no line closes that end.
    const Rung &first = m_rungs.front(), &last = m_rungs.back();
    std::vector<std::pair<sglVec3f, float>> points;
    if (const auto& head = m_startHead)
        points = {{head->m_leftBarb, 0}, {head->m_tip, 0}, {head->m_rightBarb, 0}};
    for (const Rung& rung : m_rungs)
        points.emplace_back(rung.m_right, rung.m_fAlong);
    // Without an end head this is the index of the last rung's left end. With two rungs and a
    // start head it is 5, and the strip for an open end runs 5, 6, 0, 1, 2, 3, 4.
    const std::size_t afterRight = points.size();
    if (const auto& head = m_endHead)
        points.insert(points.end(),
                      {{head->m_rightBarb, 1}, {head->m_tip, 1}, {head->m_leftBarb, 1}});
    for (auto rung = m_rungs.rbegin(); rung != m_rungs.rend(); ++rung)
        points.emplace_back(rung->m_left, rung->m_fAlong);
    const bool openStart = GetFade(paint, first.m_fAlong) < 1;
    const bool openEnd = GetFade(paint, last.m_fAlong) < 1;

    glBegin(openStart || openEnd ? GL_LINE_STRIP : GL_LINE_LOOP);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto& [point, along] = points[(i + (openEnd ? afterRight : 0)) % points.size()];
        ApplyColorGL(color, GetFade(paint, along));
        glVertex3fv(point.data());
    }
    glEnd();
}
