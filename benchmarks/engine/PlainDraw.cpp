/*
 * Merges the triangles of all parts into one vertex buffer and one index buffer, with the parts'
 * offsets already added, so that a single glDrawElements shows them. The constructor uploads the
 * buffers and Draw uses them later, so the contexts of both must share their objects. Draw renders
 * into the viewport's scene buffer and waits for the result. The define has to come before the
 * first GL header, or the buffer functions wouldn't be declared.
 */
#define GL_GLEXT_PROTOTYPES
#include "benchmarks/engine/PlainDraw.h"

#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <vector>

#include <GL/glext.h>

namespace bench {
namespace {

// Uploaded as it lies in memory: Draw uses its size as the stride and the size of position as the
// offset of the normals, so a change here has to be matched there.
struct Vertex {
    sglVec3f position, normal;
};

} // namespace

PlainDraw::PlainDraw(const sglGroup& parts) {
    std::vector<Vertex> vertices;
    std::vector<std::uint32_t> indices;
    for (std::size_t i = 0; i < parts.getNumChildren(); ++i) {
        // Expects a transform, a geode below it and an indexed triangle set in that. The casts are
        // to references, so any other structure throws std::bad_cast.
        const auto& place = dynamic_cast<const sglTransform<float>&>(*parts.getChild(i));
        const auto& geode = dynamic_cast<const sglGeode&>(*place.getChild(0));
        const auto& set = dynamic_cast<const sglIndexedTriangleSet&>(*geode.getGeometry(0));
        const auto first = std::uint32_t(vertices.size());
        std::uint32_t count = 0;
        for (unsigned corner = 0; corner < 3 * set.getNumPrimitives(); ++corner) {
            const std::uint32_t index = (*set.getTopology().vertexIndices)[corner];
            // The number of vertices is derived from the largest index: if that is 501, 502
            // vertices are copied.
            count = std::max(count, index + 1);
            // Indices count from the part's own first vertex. With 502 vertices already gathered,
            // index 3 becomes 505.
            indices.push_back(first + index);
        }
        // Takes just the translation out of the matrix and leaves the normals as they are, so the
        // transforms of the parts must not rotate or scale.
        const sglVec3f offset = place.getMatrix().column(3);
        for (std::uint32_t vertex = 0; vertex < count; ++vertex)
            vertices.push_back({set.getVertices().getPoint<float>(vertex) + offset,
                                set.getNormals().getNormal(vertex)});
    }
    glGenBuffers(2, m_buffers);
    glBindBuffer(GL_ARRAY_BUFFER, m_buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, vertices.size() * sizeof(Vertex), vertices.data(),
                 GL_STATIC_DRAW);
    // While a buffer is bound, glVertexPointer takes its pointer as an offset into it, which would
    // break code that passes addresses in memory.
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size() * sizeof(std::uint32_t), indices.data(),
                 GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    m_nIndices = GLsizei(indices.size());
}

void PlainDraw::Draw(CLitViewport& viewport, const sglMaterial& material) const {
    CLitRC& rc = *viewport.GetRenderContext();
    const LitCurrentRC current(&rc);
    rc.PushFrameBuffer(rc.GetFrameBuffer(LIT_BUFFER_SCENE),
                       LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL);
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    CLitRenderer& renderer = viewport.GetRenderer();
    renderer.SetupCameraProjection();
    glPushMatrix();
    // OpenGL transforms a light's position by the model-view matrix of the moment. The identity
    // sets the lights in the camera's coordinates, and the pop then brings back the camera's
    // matrix for the parts.
    glLoadIdentity();
    GLenum number = GL_LIGHT0;
    for (const sglRef<sglLight>& light : renderer.GetLights()) {
        light->apply(number);
        glEnable(number++);
    }
    glPopMatrix();
    glEnable(GL_LIGHTING);
    glEnable(GL_DEPTH_TEST);
    // Two-sided lighting goes with culling turned off, since back faces can then be seen.
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, renderer.IsTwoSided());
    (renderer.IsTwoSided() ? glDisable : glEnable)(GL_CULL_FACE);
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, material.getAmbient().data());
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, material.getDiffuse().data());
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, material.getSpecular().data());
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, material.getShininess());

    // Saves the array pointers and also the buffer bindings, so the pop below undoes the two
    // binds.
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glBindBuffer(GL_ARRAY_BUFFER, m_buffers[0]);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_buffers[1]);
    glVertexPointer(3, GL_FLOAT, sizeof(Vertex), nullptr);
    glNormalPointer(GL_FLOAT, sizeof(Vertex), reinterpret_cast<void*>(sizeof(sglVec3f)));
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_NORMAL_ARRAY);
    glDrawElements(GL_TRIANGLES, m_nIndices, GL_UNSIGNED_INT, nullptr);
    glFinish();
    glPopClientAttrib();
    CLitRenderer::PopProjectionAndModelView();
    glPopAttrib();
    rc.PopFrameBuffer();
}

} // namespace bench
