#include "engine/scene/drawn/LitDrawHack.h"

#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/nodes/sglGeode.h"

#include <GL/gl.h>

namespace {

/// For good, or while the pointer reaches through it.
bool IsGhost(const CLitActor& actor) {
    const CLitVornic* const core = actor.GetVornic();
    const CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    return actor.GetVisibilityMode() == LIT_MODE_GHOSTED ||
           (selections && selections->IsGhosted(&actor));
}

/// Of 255, when the drawable belongs to a ghost of the model. These have colours of their own,
/// which stay as they are: documents keep them. Annotations that are ghosts draw themselves as
/// such.
std::uint8_t GetGhostOpacity(const sglDrawable& drawable) {
    CLitAssyGroup* const owner = drawable.getNumParents()
                                     ? CLitObjGlobalServer::FindObjectOfNode(drawable.getParent(0))
                                     : nullptr;
    const CLitActor* const actor = owner ? owner->AsActor() : nullptr;
    if (!actor || actor->IsSpecialActor() || !IsGhost(*actor)) return 255;
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitViewport* const viewport = dc.GetViewport();
    const bool isShown = viewport && viewport->GetManager() && dc.m_nPass == LIT_PASS_ORDINARY;
    return isShown ? viewport->GetManager()->GetGhostOpacity() : 255;
}

} // namespace

CLitDrawHack::CLitDrawHack() {
    setDrawFunction([](sglDrawable& drawable, const sglTexCoordList& texCoords) {
        auto& drawn = static_cast<CLitDrawHack&>(drawable);
        const std::uint8_t opacity = GetGhostOpacity(drawable);
        if (opacity == 255) return drawn.drawImpl(texCoords);
        glPushAttrib(GL_COLOR_BUFFER_BIT);
        glEnable(GL_BLEND);
        glBlendColor(0, 0, 0, float(opacity) / 255);
        glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
        drawn.drawImpl(texCoords);
        glPopAttrib();
    });
    // What they draw depends on the view.
    setDisplayListEnabled(false);
}
