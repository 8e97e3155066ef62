#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/viewport/LitDC.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <algorithm>

#include <GL/gl.h>

namespace {

// Draws in selection mode; true when something was hit.
template <class Function>
bool IsHit(Function draw) {
    glDisable(GL_LINE_SMOOTH);
    glRenderMode(GL_SELECT);
    glInitNames();
    glPushName(1);
    draw();
    return glRenderMode(GL_RENDER) > 0;
}

} // namespace

void CLitActor::DrawContent(CLitDC* dc) {
    const LitDrawMode mode = CLitDC::GetCurrent().GetMode();
    // Highlights show the edges that are hidden, too.
    const bool outlined = mode != LitDrawMode::LIT_SCREEN || dc->m_nHiddenEdges;
    const bool filled = mode != LitDrawMode::LIT_VECTORIZE && dc->m_nHiddenEdges != 2;
    if (outlined) glPushAttrib(GL_CURRENT_BIT);
    CLitMaterial material;
    if (filled && (dc->m_nPass || GetMaterial(material).m_diffuse.m_nAlpha))
        for (const auto& drawable : m_drawables)
            drawable->draw({});
    if (outlined && !NeedsRepresentation(m_nOutlineMode))
        for (const auto& line : SelectOutline(m_nOutlineMode))
            line->draw({});
    if (outlined) glPopAttrib();
}

double CLitActor::PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) {
    // What is fainter is hard to see, and in the way of what lies behind it.
    constexpr std::uint8_t FAINTEST = 8;
    CLitMaterial material;
    if (!buffer || GetMaterial(material).m_diffuse.m_nAlpha < FAINTEST) return -1.0;
    const bool whole = !ray || m_drawables.size() < 2;
    const bool hit = IsHit([&] {
        if (whole) return DrawContent(dc);
        for (const auto& drawable : m_drawables)
            if (m_bPickWithoutBound || CLitBBox(drawable->getBound())
                                           .IntersectsLine(ray->GetOrigin(), ray->GetDirection()))
                drawable->draw({});
    });
    // The record's second word is its least depth: 0 where the near plane cuts it, which is a hit.
    return hit ? std::max(buffer[1], 1u) / 2147483647.0 : -1.0;
}

bool CLitActor::HitTest(CLitDC*, const CLitAxis*) {
    return std::any_of(m_drawables.begin(), m_drawables.end(),
                       [](const auto& drawable) { return IsHit([&] { drawable->draw({}); }); });
}

// What lies below has a size of its own; it counts where the actor itself draws nothing.
void CLitActor::ComputeBound() {
    CLitKAssyGroup::ComputeBound();
    if (const CLitBBox own = GetDrawablesBound(); !own.isEmpty()) m_bound = own;
}

void CLitActor::CollectBound(CLitBBox& bound) {
    CLitKAssyGroup::CollectBound(bound);
    if (IsOfProduct(*this)) bound.Merge(GetWorldDrawablesBound());
}

CLitBBox CLitActor::GetDrawablesBound() const {
    CLitBBox bound;
    for (const auto& drawable : m_drawables)
        bound.Merge(drawable->getBound());
    return bound;
}

CLitBBox CLitActor::GetWorldDrawablesBound() const {
    CLitBBox bound = GetDrawablesBound();
    if (!bound.isEmpty()) bound.Transform(GetWorldFrame().GetMatrix());
    return bound;
}
