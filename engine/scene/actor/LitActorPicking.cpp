#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/viewport/LitDC.h"
#include "sgl/base/sglPolytope.h"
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

/// What OpenGL's matrices show, in the coordinates that it draws in.
sglPolytope<double> ReadShownVolume() {
    sglMatrix<double> projection, view;
    glGetDoublev(GL_PROJECTION_MATRIX, projection.data());
    glGetDoublev(GL_MODELVIEW_MATRIX, view.data());
    const sglMatrix<double> clip = projection * view;
    sglPolytope<double> volume;
    volume.count = sglPolytope<double>::MAX_PLANES;
    for (int plane = 0; plane < volume.count; ++plane)
        for (int column = 0; column < 4; ++column)
            volume.planes[plane][column] =
                clip[4 * column + 3] + (plane % 2 ? -1 : 1) * clip[4 * column + plane / 2];
    return volume;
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
        // The ray alone would miss lines, whose bounds are as thin as they are.
        const sglPolytope<double> volume = ReadShownVolume();
        for (const auto& drawable : m_drawables)
            if (unsigned planes = volume.allPlanes();
                m_bPickWithoutBound || drawable->getBound().testPolytope(volume, planes))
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
