/*
 * Builds a document of generated parts in a real OpenGL window and draws it in two ways, through
 * the viewport or with one plain call. The constructor sets the order: the scene must exist before
 * the viewport shows it, the render context is made current before the parts are added, and the
 * window must be exposed before the first paint. AddParts fills the scene and also leaves behind
 * the plain drawing and the material that DrawAtOnce uses, and LookAtAll then places the camera by
 * the finished scene.
 */
#include "benchmarks/engine/ShownDocument.h"

#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/PlainDraw.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <QCoreApplication>
#include <QWindow>

#include <GL/gl.h>

namespace bench {

ShownDocument::ShownDocument(int parts, int layers) {
    constexpr QSize SIZE(1280, 800);
    // What a fresh installation chooses.
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetHardwareSupportMSAA(8);
    preferences.SetMouseSensitivity(4);
    m_core->SetSceneManager(LitMake<CLitSceneManager>());
    m_core->GetSceneManager()->CreateScene();
    m_window.setSurfaceType(QSurface::OpenGLSurface);
    m_window.resize(SIZE);
    m_viewport->SetRenderWindow(&m_window);
    m_core->GetViewportManager()->AddViewport(m_viewport.get());
    m_viewport->OnSize(SIZE.width(), SIZE.height());
    const LitCurrentRC current(m_viewport->GetRenderContext());
    m_core->GetSceneManager()->LogOpenGLInfo();
    AddParts(parts, layers);
    m_window.show();
    // The platform reports exposure through an event, so events have to be handled here or the
    // loop would never end.
    while (!m_window.isExposed())
        QCoreApplication::processEvents();
    LookAtAll();
    m_viewport->OnPaint();
}

ShownDocument::~ShownDocument() = default;

void ShownDocument::DrawFrame() {
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    const LitCurrentRC current(m_viewport->GetRenderContext());
    // Waits for the graphics card, so that a timed frame holds the drawing itself and not just the
    // queueing of its commands.
    glFinish();
}

void ShownDocument::DrawAtOnce() {
    const LitCurrentRC current(m_viewport->GetRenderContext());
    const CLitRenderer& renderer = m_viewport->GetRenderer();
    renderer.SetupCameraProjection();
    renderer.EnableCuttingClipPlanes(false);
    CLitRenderer::PopProjectionAndModelView();
    m_plain->Draw(*m_viewport, *m_material);
    CLitRenderer::DisableClipPlanes();
}

void ShownDocument::AddParts(int count, int layers) {
    CLitSceneManager& scene = *m_core->GetSceneManager();
    const sglRef<sglGroup> parts = makeParts(count, MeshForm::Triangles);
    // Taken while each transform still holds its geode, since the loop below removes them.
    m_plain = std::make_unique<PlainDraw>(*parts);
    LitActorList actors;
    const auto add = [&](sglNode* geode, const CLitFrame& place) {
        const auto part = LitMake<CLitActorMesh>(m_core.get());
        scene.GetAssyRoot()->AddChild(part.get());
        part->SetGeode(geode);
        part->SetLocalFrame(place);
        actors.push_back(part.get());
    };
    for (std::size_t i = 0; i < parts->getNumChildren(); ++i) {
        auto& place = dynamic_cast<sglTransform<float>&>(*parts->getChild(i));
        add(place.removeChildAt(0).get(), CLitFrame(place));
    }
    // Only the first layer is in actors yet. If it is 20 deep, depth is 21, so layer 2 is moved by
    // 42 along y, away from the eye.
    const float depth = 1.05f * GetActorsWorldBox(actors).GetSize().y;
    for (int layer = 1; layer < layers; ++layer)
        for (std::size_t i = 0; i < std::size_t(count); ++i) {
            // add appends to actors during this loop, but i stays below count and so always picks
            // a part of the first layer.
            const auto geode = sglMake<sglGeode>();
            CLitActor::CopyGeometry(*geode, actors[i]->GetDrawables());
            CLitFrame place = actors[i]->GetLocalFrame();
            place.Translate({0, float(layer) * depth, 0});
            add(geode.get(), place);
        }
    m_material = actors.front()->GetFirstMaterial();
    scene.GetAssyRoot()->PublishChanges();
    scene.AddActors(actors);
    m_core->GetViewportManager()->AddActorsToVisibilitySets(actors);
}

void ShownDocument::LookAtAll() {
    const CLitBBox box = m_core->GetViewportManager()->ComputeSceneBox();
    // Points from the scene to the eye, which stands one box diagonal from the centre. The cross
    // product with z is proportional to (2, 1, 0); having no z part, it keeps the horizon level.
    const sglVec3f direction = sglVec3f{1, -2, 1}.normalized();
    CLitFrame frame;
    frame.SetFromXAndZAxes(box.GetCenter() + direction * box.GetDiagonal(),
                           sglVec3f{0, 0, 1}.cross(direction), direction);
    m_viewport->GetCamera()->SetFrame(frame);
    m_viewport->GetNavigator()->UpdateClipPlanes();
}

} // namespace bench
