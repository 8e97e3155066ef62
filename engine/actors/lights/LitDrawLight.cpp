/*
 * Draws a light's symbol with immediate OpenGL calls, in the light's own frame: the source is the
 * origin and the target lies on the Z axis. drawImpl decides whether the symbol is due, DrawSymbol
 * picks the colours for the current pass and refreshes the icon scale, then the cone or arrow is
 * drawn and the icon last. The scale and the icon are kept in members because computeBound needs
 * them later, so the bound follows the most recent draw.
 */
#include "engine/actors/lights/LitDrawLight.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitDrawIcon.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <cmath>
#include <numbers>

#include <GL/gl.h>

namespace {

constexpr float LIGHT_ICON_SIDE = 32;
const CLitColor LIGHT_YELLOW(255, 255, 0, 255);

// Step 0 lies on the X axis; with radius 5 and 4 steps, step 1 gives (0, 5, z). A step equal to
// steps comes back to the start, which closes a fan.
sglVec3f OnLightCircle(float radius, int step, int steps, float z) {
    const float angle = 2 * std::numbers::pi_v<float> * float(step) / float(steps);
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

// A pass other than the highlight counts as selection here, so the caller must rule out the
// ordinary pass first. The viewport must have a manager, which DrawSymbol checks.
CLitColor GetLightOverlayColor(const CLitViewport& viewport, std::int32_t pass) {
    const CLitViewportPropSet& settings = *viewport.GetManager();
    if (pass == LIT_PASS_HIGHLIGHT) return settings.GetHighLightColor();
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    return selections && selections->IsAssemblyLevel() ? settings.GetSelectionAssyColor()
                                                       : settings.GetSelectionColor();
}

} // namespace

CLitDrawLight::CLitDrawLight() {
    // Without lighting the plain GL colours count, and the beam needs transparency to fade out.
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(),
                     SmoothLinesStatelet()});
}

CLitDrawLight::~CLitDrawLight() = default;

CLitDrawLight* CLitDrawLight::Clone() const {
    auto* const copy = new CLitDrawLight;
    copy->CopyFrom(*this);
    // The settings are a second base class and are assigned separately. The icon is not taken
    // along: the clone makes its own at its first draw.
    static_cast<LitLightSettings&>(*copy) = *this;
    return copy;
}

void CLitDrawLight::computeBound() {
    // Before the first draw there is no icon, and the reach is 1. Later an icon scale of 0.5 gives
    // 32 * 0.5 = 16.
    const float reach = std::max(m_icon ? LIGHT_ICON_SIDE * m_fIconScale : 0, 1.0f);
    CLitBBox box({-reach, -reach, -reach}, {reach, reach, reach});
    if (m_eType == LIT_LIGHT_SPOT) {
        // Two opposite corners of the square around the cone's rim are enough: length 10 and
        // radius 5 extend the box to (5, 5, 10).
        box.ExtendBy({-m_fConeRadius, -m_fConeRadius, m_fConeLength});
        box.ExtendBy({m_fConeRadius, m_fConeRadius, m_fConeLength});
    } else if (m_eType == LIT_LIGHT_DIRECTIONAL) {
        box.ExtendBy({0, 0, 5 * m_fIconScale});
    }
    m_bound = box;
    clearBoundDirty();
}

void CLitDrawLight::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitVornic* const core = dc.GetViewport() ? dc.GetViewport()->GetVornic() : nullptr;
    if (!core || !core->IsAuthoringMode() || dc.GetMode() != LitDrawMode::LIT_SCREEN) return;
    // While an animation runs, the symbol stays only if the light asks for it.
    const bool playing = core->GetKeyframer() && core->GetKeyframer()->IsRunning();
    if (!playing || m_bDisplayInAnimation) DrawSymbol();
}

void CLitDrawLight::DrawSymbol() {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitViewport* const viewport = dc.GetViewport();
    if (!viewport || !viewport->GetManager()) return;
    const bool highlighted = dc.m_nPass != LIT_PASS_ORDINARY;
    // The full opacity of 255 keeps a marked icon solid whatever alpha the user's colour has.
    const CLitColor tint = highlighted
                               ? WithOpacity(GetLightOverlayColor(*viewport, dc.m_nPass), 255)
                               : CLitColor(255, 255, 255, 255);
    // Must precede the drawing below, since the arrow is measured in this scale.
    m_fIconScale = CLitRenderer::GetMarkerScale();
    // Saves line width, stipple and colour for whatever is drawn next; no return may come between
    // this and glPopAttrib.
    glPushAttrib(GL_LINE_BIT | GL_CURRENT_BIT);
    glLineWidth(ScreenToDrawnPixels(1));
    SetGLColor(LIGHT_YELLOW);
    if (m_eType == LIT_LIGHT_SPOT)
        DrawSpot(highlighted ? tint : WithOpacity(m_diffuse, m_fIntensity * 255));
    if (m_eType == LIT_LIGHT_DIRECTIONAL) DrawDirectional(highlighted);
    SetGLColor(tint);
    DrawIcon(*viewport);
    glPopAttrib();
}

void CLitDrawLight::DrawDirectional(bool highlighted) const {
    // The arrow has a constant size, so a marked light also shows a dotted line over the real
    // distance to its target.
    if (highlighted) {
        const LitLineStipple dotted(0x1111);
        DrawVertices(GL_LINES, {{}, {0, 0, m_fConeLength}});
    }
    DrawVertices(GL_LINES, {{}, {0, 0, 30 * m_fIconScale}});
    glPushMatrix();
    glTranslatef(0, 0, 30 * m_fIconScale);
    DrawConeSide(5 * m_fIconScale, 0, 20 * m_fIconScale, 10);
    glPopMatrix();
}

void CLitDrawLight::DrawSpot(const CLitColor& beam) const {
    constexpr int RIM_STEPS = 64, BEAM_STEPS = 16;
    const float r = m_fConeRadius, z = m_fConeLength;
    {
        const LitLineStipple axis(0x1E4F);
        DrawVertices(GL_LINES, {{}, {0, 0, z}});
    }
    // A small cross marks the target, its arms a tenth of the radius long.
    DrawVertices(GL_LINES, {{r / 10, 0, z}, {-r / 10, 0, z}, {0, r / 10, z}, {0, -r / 10, z}});
    {
        const LitLineStipple sides(0x1010);
        for (int side = 0; side < 4; ++side)
            DrawVertices(GL_LINES, {{}, OnLightCircle(r, side, 4, z)});
    }
    glBegin(GL_LINE_LOOP);
    for (int i = 0; i < RIM_STEPS; ++i)
        glVertex3fv(OnLightCircle(r, i, RIM_STEPS, z).data());
    glEnd();
    // A light that is off keeps its outline but has no beam.
    if (!m_bOn) return;

    // It fades along a third of the cone at full intensity.
    glBegin(GL_TRIANGLE_FAN);
    SetGLColor(beam);
    glVertex3f(0, 0, 0);
    SetGLColor(WithOpacity(m_diffuse, 0));
    // Scaling the whole point keeps it on the cone: intensity 0.6 with length 10 and radius 5 ends
    // the beam at z = 2 with radius 1. The last step repeats the first to close the fan.
    for (int i = 0; i <= BEAM_STEPS; ++i)
        glVertex3fv((OnLightCircle(r, i, BEAM_STEPS, z) * (m_fIntensity / 3)).data());
    glEnd();
}

QString CLitDrawLight::GetIconName() const {
    // Indexed by the light's type, so the order must match LitLightKind.
    constexpr const char* NAMES[] = {"spot", "ampoule", "soleil"};
    return QLatin1String(NAMES[m_eType]) + QLatin1String(m_bOn ? ".bmp" : "_off.bmp");
}

void CLitDrawLight::DrawIcon(const CLitViewport& viewport) {
    // The exchange stores the new name and compares the old one, so the icon is made anew only
    // when the type or the switch changes.
    if (const QString name = GetIconName(); std::exchange(m_loadedIcon, name) != name) {
        CLitTextureManager* const textures = viewport.GetVornic()->GetTextureManager();
        m_icon = LitMake<CLitDrawIcon>();
        m_icon->m_fWidth = m_icon->m_fHeight = LIGHT_ICON_SIDE;
        if (textures)
            m_icon->SetTexture(textures->GetTexture(CLitTextureManager::GetMapPath(name), true),
                               false);
    }
    // A spot's icon points at the target.
    CLitMatRender view;
    view.Capture();
    // Taken at every draw, because the axis turns on the screen with the view. An aim straight up,
    // (0, 1), gives 90 degrees.
    const sglVec3f aim = view.GetProjectedFromOrigin({0, 0, m_fConeLength}, false);
    m_icon->m_bRotate = m_eType == LIT_LIGHT_SPOT;
    m_icon->m_fAngle = std::atan2(aim.y, aim.x) * 180 / std::numbers::pi_v<float>;
    m_icon->drawImpl({});
}
