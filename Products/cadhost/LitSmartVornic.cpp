/*
 * Sets up a document core that works without a window. The object server comes first, then an
 * offscreen viewport of fixed size, and last the scene, which is created while the viewport's
 * render context is current.
 */
#include "Products/cadhost/LitSmartVornic.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

bool CLitSmartVornic::PrepareHeadless() {
    // That of a former document.
    CLitDC::GetCurrent().SetViewport(nullptr);
    SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());

    constexpr int SIZE = 1024;
    const auto viewport = LitMake<CLitViewport>();
    viewport->SetOffscreen();
    GetViewportManager()->AddViewport(viewport.get());
    viewport->OnSize(SIZE, SIZE);

    CLitSceneManager* const scene = GetSceneManager();
    if (!scene) return false;
    // Stays current until the function returns, so the scene is created within it.
    const LitCurrentRC current(GetCurrentViewport()->GetRenderContext());
    // Also without OpenGL, it gets the readers of models ready.
    scene->LogOpenGLInfo();
    scene->CreateScene();
    // Asked last, so that a failed context still leaves a created scene behind.
    return bool(current);
}
