/*
 * Builds a cutting plane, decides which actors it cuts and draws it. Create hangs the drawable
 * into a geode, where GetDrawable finds it again at index 0. The colour lives in m_look, and
 * UpdateRenderStates passes it on to the drawable. DrawContent draws the rectangle first and then,
 * in the ordinary pass only, the cutting line, which it splits up by part when some parts aren't
 * drawn or other planes are limited to some actors.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"

#include "engine/actors/cutting/LitDrawCuttingPlane.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/LitNewId.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>

#include <GL/gl.h>

CLitCuttingPlane::CLitCuttingPlane(CLitVornic* core) : CLitActor(core) {
    m_bPickWithoutBound = true;
    m_bInEffectPasses = false;
    m_bSortByOpacity = false;
}

CLitCuttingPlane::~CLitCuttingPlane() = default;

LitRef<CLitCuttingPlane> CLitCuttingPlane::Create(CLitVornic& core) {
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = NewIdString().toStdString();
    record->m_bPersistent = false;
    const auto geode = sglMake<sglGeode>();
    geode->addGeometry(sglMake<CLitDrawCuttingPlane>().get());
    geode->setUserData(record);
    const auto plane = LitMake<CLitCuttingPlane>(&core);
    plane->SetGeode(geode.get());
    // Has to follow SetGeode, through which the drawable is found; before it, the colour would
    // reach m_look alone.
    plane->UpdateRenderStates(*plane->m_look);
    return plane;
}

CLitDrawCuttingPlane* CLitCuttingPlane::GetDrawable() const {
    const sglGeode* const geode = GetGeometryGeode();
    return geode ? dynamic_cast<CLitDrawCuttingPlane*>(geode->getGeometry(0)) : nullptr;
}

CLitSceneManager* CLitCuttingPlane::GetScene() const {
    return m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
}

CLitBBox CLitCuttingPlane::GetModelBox() const {
    const CLitViewportManager* const manager =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    CLitBBox box = manager ? manager->ComputeMeshBox() : CLitBBox();
    // A model without meshes is measured by its whole scene. A box that is still empty is returned
    // untransformed, so callers must expect one.
    if (box.isEmpty() && manager) box = manager->ComputeSceneBox();
    if (!box.isEmpty()) box.Transform(GetLocalFrame().GetInverseMatrix());
    return box;
}

bool CLitCuttingPlane::IsJudgedByAnchors(const CLitActor& actor) {
    return actor.HasKind(LIT_KIND_ANNOTATION | LIT_KIND_CALLOUT | LIT_KIND_PMI |
                         LIT_KIND_POLYLINE) &&
           !actor.HasKind(LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_LIGHT | LIT_KIND_GRID |
                          LIT_KIND_2D_OVERLAY);
}

bool CLitCuttingPlane::Cuts(const CLitActor& actor) const {
    // Grids are coordinate systems, too.
    constexpr std::uint32_t NEVER_CUT = LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_GROUND |
                                        LIT_KIND_COMPASS | LIT_KIND_2D_OVERLAY |
                                        LIT_KIND_CUTTING_PLANE;
    // The limit to actors is asked last, since it may resolve handles and climb the parents.
    return actor.GetVisibilityMode() != LIT_MODE_GHOSTED && !actor.HasKind(NEVER_CUT) &&
           !IsJudgedByAnchors(actor) && AffectsActor(&actor);
}

CLitMaterial& CLitCuttingPlane::GetMaterial(CLitMaterial& material, bool) const {
    return material = *m_look;
}

void CLitCuttingPlane::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    // Its alpha also decides in DrawContent whether the rectangle is drawn; 0 leaves the cutting
    // line alone.
    m_look->m_diffuse = material.m_diffuse;
    if (CLitDrawCuttingPlane* const drawable = GetDrawable())
        drawable->SetFillColor(material.m_diffuse);
}

void CLitCuttingPlane::DrawContent(CLitDC*) {
    // Covers depth, line and colour state, but not the switches of the clip planes, which are
    // restored by hand below. Each way out has to pop it.
    glPushAttrib(GL_DEPTH_BUFFER_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    CLitRenderer::SmoothLines();
    CLitDrawCuttingPlane* const drawable = GetDrawable();
    if (drawable && m_look->m_diffuse.m_nAlpha) drawable->draw({});
    // While the plane is selected, only its rectangle is drawn over the scene once more.
    if (CLitDC::GetCurrent().m_nPass != LIT_PASS_ORDINARY) return glPopAttrib();
    // The lens draws with some of the parts only.
    const auto isDrawn = [this](const LitPartSection& section) {
        return m_pVornic->GetSceneManager()->IsRegistered(section.m_part.get());
    };
    // The other planes cut the line where they cut its part.
    std::vector<std::pair<GLenum, const CLitCuttingPlane*>> limited;
    // GL's numbers follow the order of the list: its third entry is GL_CLIP_PLANE2. So the number
    // advances for entries that aren't collected, too.
    GLenum clipPlane = GL_CLIP_PLANE0;
    for (const LitIClipPlane* const clip : LitGetClipPlanes(*m_pVornic->GetViewportManager())) {
        const auto* const plane = dynamic_cast<const CLitCuttingPlane*>(clip);
        // A plane without limits can stay on for all parts; one that is off in GL must not be
        // turned on below.
        if (plane && plane->m_bLimited && glIsEnabled(clipPlane))
            limited.emplace_back(clipPlane, plane);
        ++clipPlane;
    }
    if (m_cuttingLine && limited.empty() && std::ranges::all_of(m_sections.Get(), isDrawn)) {
        m_cuttingLine->draw({});
    } else if (m_cuttingLine) {
        glColor4fv(m_cuttingLine->getColors().getColor(0).data());
        for (const LitPartSection& section : m_sections.Get()) {
            if (!isDrawn(section)) continue;
            // Each part gets a glBegin of its own, as GL allows no glEnable or glDisable between
            // glBegin and glEnd.
            for (const auto& [number, plane] : limited)
                plane->Cuts(*section.m_part) ? glEnable(number) : glDisable(number);
            glBegin(GL_LINES);
            for (const sglVec3f& end : section.m_ends)
                glVertex3fv(end.data());
            glEnd();
        }
        // All of these were on when collected, so turning them on restores the state, whatever the
        // last part left.
        for (const auto& [number, plane] : limited)
            glEnable(number);
    }
    glPopAttrib();
}
