// A viewport's whole frame of a document of 10,000 parts, against one draw call over the same
// triangles in the same frame buffer.

#define GL_GLEXT_PROTOTYPES
#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/support/Bench.h"
#include "engine/actors/LitActorMesh.h"
#include "engine/document/LitSceneManager.h"
#include "engine/document/LitVornic.h"
#include "engine/render/LitGLFrameBuffer.h"
#include "engine/render/LitRC.h"
#include "engine/render/LitRenderer.h"
#include "engine/scene/LitKAssyRoot.h"
#include "engine/settings/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitNavigator.h"
#include "sgl/sglGeode.h"
#include "sgl/sglIndexedTriangleSet.h"
#include "sgl/sglLight.h"
#include "sgl/sglMaterial.h"
#include "sgl/sglTransform.h"

#include <QCoreApplication>
#include <QWindow>

#include <vector>

#include <GL/gl.h>
#include <GL/glext.h>

namespace {

constexpr int PARTS = 10000;
constexpr QSize SIZE(1280, 800);

struct Vertex {
    sglVec3f position, normal;
};

class Document {
public:
    Document() {
        // What a fresh installation chooses.
        CLitPreferences::GetInstance().SetHardwareSupportMSAA(8);
        m_core->SetSceneManager(LitMake<CLitSceneManager>());
        GetScene().CreateScene();
        m_window.setSurfaceType(QSurface::OpenGLSurface);
        m_window.resize(SIZE);
        m_viewport->SetRenderWindow(&m_window);
        m_core->GetViewportManager()->AddViewport(m_viewport.get());
        m_viewport->OnSize(SIZE.width(), SIZE.height());
        const LitCurrentRC current(m_viewport->GetRenderContext());
        GetScene().LogOpenGLInfo();
        AddParts();

        m_window.show();
        while (!m_window.isExposed())
            QCoreApplication::processEvents();
        LookAtAll();
        m_viewport->OnPaint();
        Upload();
    }

    void DrawFrame() {
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        const LitCurrentRC current(m_viewport->GetRenderContext());
        glFinish();
    }

    /// As the viewport does it, with one of the materials.
    void DrawAtOnce() {
        CLitRC& rc = *m_viewport->GetRenderContext();
        const LitCurrentRC current(&rc);
        rc.PushFrameBuffer(rc.GetFrameBuffer(LIT_BUFFER_SCENE),
                           LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL);
        glPushAttrib(GL_ALL_ATTRIB_BITS);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        CLitRenderer& renderer = m_viewport->GetRenderer();
        renderer.SetupCameraProjection();
        glPushMatrix();
        glLoadIdentity();
        GLenum number = GL_LIGHT0;
        for (const sglRef<sglLight>& light : renderer.GetLights()) {
            light->apply(number);
            glEnable(number++);
        }
        glPopMatrix();
        glEnable(GL_LIGHTING);
        glEnable(GL_DEPTH_TEST);
        glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, renderer.IsTwoSided());
        (renderer.IsTwoSided() ? glDisable : glEnable)(GL_CULL_FACE);
        glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, m_material->getAmbient().data());
        glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, m_material->getDiffuse().data());
        glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, m_material->getSpecular().data());
        glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, m_material->getShininess());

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

private:
    CLitSceneManager& GetScene() { return *m_core->GetSceneManager(); }

    void AddParts() {
        const sglRef<sglGroup> parts = bench::makeParts(PARTS, bench::MeshForm::Triangles);
        Collect(*parts);
        LitActorList actors;
        for (std::size_t i = 0; i < parts->getNumChildren(); ++i) {
            auto& place = dynamic_cast<sglTransform<float>&>(*parts->getChild(i));
            const auto part = LitMake<CLitActorMesh>(m_core.get());
            GetScene().GetAssyRoot()->AddChild(part.get());
            part->SetGeode(place.removeChildAt(0).get());
            part->SetLocalFrame(CLitFrame(place));
            actors.push_back(part.get());
        }
        m_material = actors.front()->GetFirstMaterial();
        GetScene().GetAssyRoot()->PublishChanges();
        GetScene().AddActors(actors);
        m_core->GetViewportManager()->AddActorsToVisibilitySets(actors);
    }

    /// From a corner, so that many parts hide others, as in any product.
    void LookAtAll() {
        const CLitBBox box = m_core->GetViewportManager()->ComputeSceneBox();
        const sglVec3f direction = sglVec3f{1, -2, 1}.normalized();
        CLitFrame frame;
        frame.SetFromXAndZAxes(box.GetCenter() + direction * box.GetDiagonal(),
                               sglVec3f{0, 0, 1}.cross(direction), direction);
        m_viewport->GetCamera()->SetFrame(frame);
        m_viewport->GetNavigator()->UpdateClipPlanes();
    }

    void Collect(const sglGroup& parts) {
        for (std::size_t i = 0; i < parts.getNumChildren(); ++i) {
            const auto& place = dynamic_cast<const sglTransform<float>&>(*parts.getChild(i));
            const auto& geode = dynamic_cast<const sglGeode&>(*place.getChild(0));
            const auto& set = dynamic_cast<const sglIndexedTriangleSet&>(*geode.getGeometry(0));
            const auto first = std::uint32_t(m_vertices.size());
            std::uint32_t count = 0;
            for (unsigned corner = 0; corner < 3 * set.getNumPrimitives(); ++corner) {
                const std::uint32_t index = (*set.getTopology().vertexIndices)[corner];
                count = std::max(count, index + 1);
                m_indices.push_back(first + index);
            }
            const sglVec3f offset = place.getMatrix().column(3);
            for (std::uint32_t vertex = 0; vertex < count; ++vertex)
                m_vertices.push_back({set.getVertices().getPoint<float>(vertex) + offset,
                                      set.getNormals().getNormal(vertex)});
        }
    }

    void Upload() {
        const LitCurrentRC current(m_viewport->GetRenderContext());
        glGenBuffers(2, m_buffers);
        glBindBuffer(GL_ARRAY_BUFFER, m_buffers[0]);
        glBufferData(GL_ARRAY_BUFFER, m_vertices.size() * sizeof(Vertex), m_vertices.data(),
                     GL_STATIC_DRAW);
        glBindBuffer(GL_ARRAY_BUFFER, 0);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_buffers[1]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, m_indices.size() * sizeof(std::uint32_t),
                     m_indices.data(), GL_STATIC_DRAW);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
        m_nIndices = GLsizei(m_indices.size());
        m_vertices = {};
        m_indices = {};
    }

    QWindow m_window;
    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
    sglRef<sglMaterial> m_material;
    std::vector<Vertex> m_vertices;
    std::vector<std::uint32_t> m_indices;
    GLuint m_buffers[2] = {};
    GLsizei m_nIndices = 0;
};

const bench::Benchmark viewFrame("view.frame", 1.25, [] {
    // Its window and context can't outlive the application, so it is left to the end of the
    // process.
    static Document* const document = new Document;
    return bench::Comparison{[] { document->DrawFrame(); }, [] { document->DrawAtOnce(); }};
});

} // namespace
