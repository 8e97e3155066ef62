/*
 * Cuts the scene with an OpenGL clip plane and colours the surfaces right behind the cut. FitTo
 * measures the depths of the lens's actors and has to run before drawing; the lens's share then
 * picks a place between the nearest and the farthest. GetDirection chooses between the present
 * camera and the locked direction, and GetCutFrame turns that into a frame on the plane. Drawing,
 * picking and the red band all use this frame, so they agree on where the cut is.
 */
#include "engine/paper/lens/LitDigClipPlane.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/paper/lens/LitLensView.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

namespace {

/// Those before it belong to the document's cutting planes and to the ground.
constexpr GLenum LENS_CLIP_PLANE = GL_CLIP_PLANE0 + LitCutAway::SPARE_PLANE + 1;
/// Thickness of the red band, as a share of the way from the cut to the end.
constexpr double SECTION_BAND_SHARE = 0.003;

/// Calls `draw` with the scene's box in the coordinates of a frame, set up for translucent shapes.
template <class Draw>
void DrawInCutFrame(CLitRenderer& renderer, const CLitFrame& frame, Draw draw) {
    // The box is tested first, so that an empty scene returns before any matrix is set up. After
    // that, each push has to meet its pop below.
    CLitBBox box = renderer.GetSceneManager()->GetSceneBounds();
    if (box.isEmpty() || !renderer.SetupCameraProjection()) return;
    // In the frame's own coordinates the plane is z = 0, so `draw` can span the scene with a plain
    // rectangle in x and y.
    box.Transform(frame.GetInverseMatrix());
    CLitRenderer::ResetTextureUnits();
    frame.PushGLMatrix();
    glPushAttrib(GL_CURRENT_BIT | GL_LINE_BIT);
    renderer.BeginDepthTestedOverlay();
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    draw(box);
    // One pop restores the colour and line state pushed above; the other relies on
    // BeginDepthTestedOverlay having pushed its own.
    glPopAttrib();
    glPopAttrib();
    glPopMatrix();
    CLitRenderer::PopProjectionAndModelView();
}

} // namespace

// Special actors and those without depths in the view don't count. If none is left, `m_depths`
// stays empty and the camera's near and far distances serve instead.
void CLitDigClipPlane::FitTo(const LitLensView& view, const Actors& actors) {
    m_depths.reset();
    for (CLitActor* const actor : actors) {
        const auto depths =
            actor->IsSpecialActor() ? std::nullopt : view.GetDepths(actor->GetWorldBound());
        if (!depths) continue;
        if (!m_depths) m_depths = depths;
        m_depths = {std::min(m_depths->first, depths->first),
                    std::max(m_depths->second, depths->second)};
    }
    if (!m_depths) return;
    // So that the ends lie clear of the first and the last surface.
    auto& [near, far] = *m_depths;
    // Depths from 10 to 20 get a margin of 0.1 + 0.02 and become 9.88 to 20.12. The second term
    // keeps some room where near and far are equal, as with a flat part facing the camera.
    const double margin = 0.01 * (far - near) + 0.001 * std::abs(far);
    near -= margin;
    far += margin;
}

CLitDigClipPlane::Direction CLitDigClipPlane::GetPresentDirection(const CLitCamera& camera) const {
    const auto [near, far] = m_depths.value_or(std::pair(camera.GetNear(), camera.GetFar()));
    // Far comes before near, in the order of Direction's members. Both are doubles, so a swap
    // would compile unnoticed.
    return {camera.GetFrame(), far, near};
}

CLitDigClipPlane::Direction CLitDigClipPlane::GetDirection(const CLitCamera& camera) const {
    return HasLockedActors() ? m_locked : GetPresentDirection(camera);
}

CLitFrame CLitDigClipPlane::GetCutFrame(const CLitCamera& camera) const {
    const auto [eye, far, near] = GetDirection(camera);
    // The camera looks along its negative z axis. With near 9.88, far 20.12 and a share of 0.5,
    // the origin lies 15 in front of the eye.
    const sglVec3f origin = eye.PointToGlobal({0, 0, -float(near + GetShare() * (far - near))});
    // Seen from behind, the plane takes the other half away.
    const bool turned = camera.GetFrame().GetZAxis().dot(eye.GetZAxis()) < 0;
    // The eye's y axis goes in before its x axis, and y × x = -z, so the cut's z axis points ahead
    // of the eye. Negating x turns it round.
    return {origin, eye.GetYAxis(), turned ? -eye.GetXAxis() : eye.GetXAxis()};
}

// OpenGL takes the equation through the modelview matrix of this moment, so the camera has to be
// set up for world coordinates; afterwards the matrices may go. Kept is what gives zero or more:
// with normal (0, 0, -1) and origin (0, 0, -15), a point at z = -20 gives 5 and stays, one at z =
// -10 gives -5 and goes.
void CLitDigClipPlane::EnablePlane(CLitRenderer& renderer) const {
    if (!renderer.SetupCameraProjection()) return;
    const CLitFrame cut = GetCutFrame(*renderer.GetCamera());
    const sglVec3f normal = cut.GetZAxis();
    const double equation[] = {normal.x, normal.y, normal.z, -normal.dot(cut.GetOrigin())};
    glClipPlane(LENS_CLIP_PLANE, equation);
    glEnable(LENS_CLIP_PLANE);
    CLitRenderer::PopProjectionAndModelView();
}

void CLitDigClipPlane::Render(CLitRenderer& renderer, sglView& view, const Actors& actors) {
    const bool twoSided = renderer.IsTwoSided();
    // The cut lays the insides of parts open, and these would be missing if back faces were
    // culled.
    renderer.SetBackCulling(false);
    // The background isn't cut, and the ground is left out.
    renderer.m_drawBehind = [this, &renderer] {
        glDisable(LENS_CLIP_PLANE);
        renderer.DrawBackground(false);
        // Behind the parts, which keep their colours.
        if (CLitPreferences::GetInstance().GetShowDiggerCP()) DrawCutPlaneBox(renderer);
        // Comes last, so that neither the background nor the plane's box is clipped.
        EnablePlane(renderer);
    };
    DrawScene(renderer, view, actors);
    // The function refers to this object and the renderer, so it must not remain set after the
    // drawing.
    renderer.m_drawBehind = {};
    glDisable(LENS_CLIP_PLANE);
    renderer.SetBackCulling(!twoSided);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, twoSided);

    DrawSectionBand(renderer);
}

// Colours the surfaces between the cut and a plane just behind it.
void CLitDigClipPlane::DrawSectionBand(CLitRenderer& renderer) const {
    const Direction direction = GetDirection(*renderer.GetCamera());
    const double rest = (1 - GetShare()) * (direction.m_dFar - direction.m_dNear);
    DrawInCutFrame(renderer, GetCutFrame(*renderer.GetCamera()), [rest](const CLitBBox& box) {
        glTranslated(0, 0, rest * SECTION_BAND_SHARE);
        // Passes only where a surface already drawn is as near as this rectangle or nearer. What
        // lies before the cut is gone, so that leaves the thin layer between the two planes. The
        // scene must therefore be in the depth buffer before. For 9.88 to 20.12 at half depth, the
        // layer is 5.12 · 0.003, about 0.015 thick.
        glDepthFunc(GL_GEQUAL);
        glColor4ub(196, 0, 0, 196);
        glRectf(box.min.x, box.min.y, box.max.x, box.max.y);
    });
}

void CLitDigClipPlane::DrawCutPlaneBox(CLitRenderer& renderer) const {
    DrawInCutFrame(renderer, GetCutFrame(*renderer.GetCamera()), [](const CLitBBox& box) {
        glColor4ub(0, 255, 0, 32);
        glRectf(box.min.x, box.min.y, box.max.x, box.max.y);
        glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
        glLineWidth(ScreenToDrawnPixels(1));
        glColor4ub(0, 0, 0, 128);
        glRectf(box.min.x, box.min.y, box.max.x, box.max.y);
    });
}

// The plane stays enabled until EndPick, so that what has been cut away can't be picked. Both do
// nothing if the context can't be made current.
void CLitDigClipPlane::BeginPick(CLitRenderer& renderer) {
    if (const LitCurrentRC current(renderer.GetRC()); current) EnablePlane(renderer);
}

void CLitDigClipPlane::EndPick(CLitRenderer& renderer) {
    if (const LitCurrentRC current(renderer.GetRC()); current) glDisable(LENS_CLIP_PLANE);
}

void CLitDigClipPlane::GetModifiers(CLitModifierList& list, bool all) {
    static const auto s_properties = [] {
        constexpr LitPropertyLook STILL{.m_nOff = LIT_PROP_ANIMATABLE};
        using Distance = CLitPropNumerical<double>;
        // The properties work on the locked direction, not the present one. Their keys are those
        // under which a captured picture stores its camera frame and distances.
        const auto locked = [](CLitDigClipPlane& plane) { return &plane.m_locked; };
        LitPropertyTable<CLitDigClipPlane> table;
        table.AddField(MakePropertyPrototype<CLitPropFrame>(u"Panel2d.Digger.CameraFrame", STILL),
                       locked, &Direction::m_frame);
        table.AddField(MakePropertyPrototype<Distance>(u"Panel2d.Digger.Far", STILL), locked,
                       &Direction::m_dFar);
        table.AddField(MakePropertyPrototype<Distance>(u"Panel2d.Digger.Near", STILL), locked,
                       &Direction::m_dNear);
        return table;
    }();
    CLitDigRenderer::GetModifiers(list, all);
    s_properties.Append(*this, list, all);
}
