/*
 * Gets the depth picture in which label placement looks for room, either by reading back the
 * current target or by drawing the whole sheet into a buffer of its own. The drawing path saves
 * the GL state, draws the opaque actors with a camera fitted to the paper, drops those matrices,
 * adds the panels, and restores state and target before it reads the depth. Without a projection,
 * scene or buffer it returns an empty map.
 */
#include "engine/annotations/callouts/LitSceneDepth.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitWholePaper.h"
#include "sgl/draw/sglGeoDrawer.h"

#include <GL/gl.h>

namespace {

// Replaces the projection only. The modelview matrix keeps its contents and is selected again at
// the end, for the actors' world matrices that follow.
void LoadPaperCamera(const LitViewProjection& projection) {
    const CLitCamera& camera = *projection.GetViewport().GetCamera();
    const sglWindow shown = projection.GetFrustum(projection.GetPaperExtent());
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    (camera.IsPerspective() ? glFrustum : glOrtho)(shown.left, shown.right, shown.bottom, shown.top,
                                                   camera.GetNear(), camera.GetFar());
    glMatrixMode(GL_MODELVIEW);
}

// As in a frame, what can be seen through leaves no depth.
void DrawOpaqueParts(const CLitViewport& viewport, CLitSceneManager& scene) {
    LitCutAway cut(viewport);
    sglGeoDrawer drawer;
    for (CLitActor* const actor : scene.GetActors(LitActorCategory::LIT_VISIBLE)) {
        if (actor->IsSpecialActor() || actor->GetVisibilityMode() != LIT_LIVING ||
            actor->GetEffectiveAlpha() != 255)
            continue;
        cut.DrawSeen(*actor, [&] {
            actor->PushWorldMatrix();
            for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
                drawer.draw(*drawable, *drawable->getStateSet(0));
            // Flushed while the actor's matrix is still in place, so that nothing the drawer may
            // hold back is drawn with another one.
            drawer.flush();
            glPopMatrix();
        });
    }
    drawer.release();
}

void DrawPanels(CLitViewport& viewport, const CLitSceneManager& scene, const QSize& size) {
    const LitWholePaper whole(viewport);
    // The transform works from its last call to its first: sheet corner to zero, sheet to picture
    // size, then the shift. With a viewport 800 high and a picture 600 high the shift is 200, and
    // row 200 from the viewport's top is row 600 from the bottom, the picture's upper edge.
    const QRectF sheet = LitViewProjection::Of(&viewport)->GetPaperExtent();
    // The viewport's pixels are counted from its top, those of the picture from the bottom.
    WritePanelDepthMasks(scene,
                         QTransform::fromTranslate(0, viewport.GetSize().height() - size.height())
                             .scale(size.width() / sheet.width(), size.height() / sheet.height())
                             .translate(-sheet.x(), -sheet.y()));
}

} // namespace

LitDepthMap ReadSceneDepth(const CLitViewport& viewport) {
    if (CLitGLFrameBuffer* const buffer = viewport.GetRenderContext()->GetTopFrameBuffer())
        return {{buffer->GetWidth(), buffer->GetHeight()}, buffer->ReadDepthBuffer()};
    const QSize size = viewport.GetSize();
    // Filled with the far value, so that pixels the read doesn't deliver count as free.
    std::vector<float> depths(std::size_t(size.width()) * std::size_t(size.height()), 1);
    glReadPixels(0, 0, size.width(), size.height(), GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    return {size, std::move(depths)};
}

LitDepthMap RenderPaperDepth(CLitViewport& viewport, const QSize& size) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    CLitRenderer& renderer = viewport.GetRenderer();
    CLitRC& rc = *renderer.GetRC();
    CLitGLFrameBuffer buffer(rc);
    if (!projection || !renderer.GetSceneManager() ||
        !buffer.Create(size.width(), size.height(), LIT_ATTACH_DEPTH) ||
        !rc.PushFrameBuffer(&buffer, LIT_ATTACH_DEPTH))
        return {size, {}};

    // These groups hold the state set directly below: enabled tests, depth function, mask and
    // clear value, viewport and polygon mode. A further state change needs its group here.
    glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_VIEWPORT_BIT | GL_POLYGON_BIT |
                 GL_CURRENT_BIT);
    if (renderer.SetupCameraProjection()) {
        LoadPaperCamera(*projection);
        glViewport(0, 0, size.width(), size.height());
        // The scissor test, like the depth mask below, limits glClear, so both are set before it.
        for (const GLenum capability :
             {GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_CULL_FACE, GL_LIGHTING})
            glDisable(capability);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LESS);
        glDepthMask(GL_TRUE);
        // LitDepthMap takes exactly this value for a pixel where nothing is drawn.
        glClearDepth(1);
        glClear(GL_DEPTH_BUFFER_BIT);
        DrawOpaqueParts(viewport, *renderer.GetSceneManager());
        CLitRenderer::PopProjectionAndModelView();
        DrawPanels(viewport, *renderer.GetSceneManager(), size);
    }
    glPopAttrib();
    rc.PopFrameBuffer();
    return {size, buffer.ReadDepthBuffer()};
}
