/*
 * Holds the sizes and style that arrows have in common, draws them and exports them as vector
 * strips or occluding geometry. GetSizes turns the stored sizes into lengths for a given pixel
 * size, BuildShape makes a shape of them, and that shape is then painted, outlined or turned into
 * triangles. The old-version and auto-size flags decide whether the head follows the thickness.
 */
#include "engine/annotations/arrows/LitDrawRLArrow.h"

#include "engine/annotations/lines/LitVectorView.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "sgl/geosets/sglGeoSet.h"

#include <GL/gl.h>

CLitDrawRLArrow::CLitDrawRLArrow() {
    m_style->m_bBorder = true;
    m_style->m_pBorderStroke->m_fWidth = 0.5f;
    m_style->m_pBorderStroke->m_color = {0, 0, 0, 255};
    m_style->m_pLineStroke->m_fWidth = 0;
    SetStayOnTop(true);
    setStatelets(
        0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(), OnTopStatelet()});
}

void CLitDrawRLArrow::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDrawRLArrow*>(&source)) {
        LitArrowData::operator=(*other);
        setStatelets(0, GetStatelets(*other));
        setDirty(SGL_DIRTY_BOUND);
    }
    CLitDrawComponent::CopyFrom(source);
}

void CLitDrawRLArrow::SetThickness(float thickness) {
    m_dThickness = thickness;
    // An old-style head follows each change, an auto-sized one only the first thickness that isn't
    // 0, as the flag is cleared next. A thickness of 3 gives a half width of 3 and a length of 6.
    if (!m_bOldVersion && !(m_bAutoSize && thickness != 0)) return;
    m_bAutoSize = false;
    m_fHeadHalfWidth = thickness;
    m_fHeadLength = 2 * thickness;
}

bool CLitDrawRLArrow::ScaleSizes(float factor) {
    if (!(factor > 0) || !std::isfinite(factor)) return false;
    m_fHeadLength *= factor;
    m_fHeadHalfWidth *= factor;
    // Comes last, because it may set the head from the new thickness. An old-style arrow of
    // thickness 2 scaled by 10 gets a half width of 20 here; scaling the head afterwards would
    // make it 200.
    SetThickness(float(m_dThickness) * factor);
    return true;
}

void CLitDrawRLArrow::LeaveOldStyle() {
    if (!m_bOldVersion) return;
    // Needs the old-version flag still set, so that the head sizes shown so far are stored.
    SetThickness(float(m_dThickness));
    m_fHeadBack = 0;
    m_bOldVersion = false;
}

// The pixel length counts only for absolute sizing. Otherwise a head is at least as wide as the
// band and no shorter than half its width: with a width of 4, a stored length of 1 becomes 2.
CLitDrawRLArrow::Sizes CLitDrawRLArrow::GetSizes(float pixel) const {
    const bool inPixels = m_nAspectRatio == LIT_SIZING_ABSOLUTE && pixel > 0;
    const float width = float(m_dThickness) * (inPixels ? pixel * GetAbsoluteShare() : 1);
    if (inPixels || m_bOldVersion) return {width, 2 * width, width, 0};
    const float headLength = std::fmax(width / 2, m_fHeadLength);
    return {width, headLength, std::fmax(width / 2, m_fHeadHalfWidth), headLength * m_fHeadBack};
}

CLitDrawRLArrow::Sizes CLitDrawRLArrow::GetModelSizes() const {
    return m_nAspectRatio == LIT_SIZING_ABSOLUTE ? Sizes{} : GetSizes(0);
}

LitArrowShape::Head CLitDrawRLArrow::MakeHead(const LitArrowShape::Rung& rung, const sglVec3f& left,
                                              const sglVec3f& direction, float reach,
                                              const Sizes& sizes) {
    // Tip and barbs are measured from the middle of the rung. A reach of 8 and a back of 2 make a
    // head 10 long.
    const sglVec3f base = (rung.m_left + rung.m_right) / 2;
    const sglVec3f barbs = base - direction * sizes.m_fBack, spread = left * sizes.m_fHeadHalfWidth;
    return {barbs + spread, base + direction * reach, barbs - spread};
}

std::vector<sglVec3f> CLitDrawRLArrow::BuildOutline(float pixel) const {
    return BuildShape(GetSizes(pixel), {}).GetOutline();
}

CLitColor CLitDrawRLArrow::GetHighlightColor(const CLitColor& highlight) const {
    return CLitColor(highlight.GetColorRef(), m_fillColor.m_nAlpha);
}

void CLitDrawRLArrow::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitViewport* const viewport = dc.GetViewport();
    const bool highlighted = viewport && dc.m_nPass == LIT_PASS_HIGHLIGHT;
    CLitColor color = m_fillColor;
    if (highlighted) {
        color =
            GetHighlightColor(CLitViewportPropSet::Of(viewport->GetVornic()).GetHighLightColor());
        color.m_nAlpha = std::uint8_t(color.m_nAlpha * 0.9);
    }
    // Background opacity thins the fill but not the border: an alpha of 200 and an opacity of 128
    // give a fill alpha of 100, while the border keeps 200/255.
    LitArrowShape::Paint paint{
        CLitColor(color.GetColorRef(), std::uint8_t(color.m_nAlpha * m_nBgOpacity / 255)),
        m_style->m_bBorder ? &*m_style->m_pBorderStroke : nullptr, float(color.m_nAlpha) / 255,
        std::nullopt};
    if (m_bGradient) paint.m_tailOpacity = highlighted ? 0.6f : 0.0f;
    CLitFrame eye;
    m_fScreenScale =
        ComputeScreenScaleFactor(eye, {}) * eye.GetXAxis().length() * ScreenToDrawnPixels(1);

    // The pop at the end restores what is set below; the lighting bit also covers the shade model.
    glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_POLYGON_BIT | GL_LINE_BIT | GL_POINT_BIT |
                 GL_CURRENT_BIT | GL_LIGHTING_BIT);
    if (IsStayOnTop()) glDisable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_TRUE);
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glShadeModel(GL_SMOOTH);
    glEnable(GL_BLEND);
    if (dc.m_nPass == LIT_PASS_ORDINARY) {
        // Behind its border, and behind its highlight.
        glEnable(GL_POLYGON_OFFSET_FILL);
        glPolygonOffset(1, 1);
    }
    BuildShape(GetSizes(m_fScreenScale), eye).Draw(paint);
    DrawGuides(color.m_nAlpha);
    glPopAttrib();
}

// Gives vector output and the hidden-line pass the same shape. Without a viewport the pixel ratio
// counts as 1.
LitArrowShape CLitDrawRLArrow::BuildShapeFor(const CLitFrame& frame,
                                             const CLitViewport* viewport) const {
    const LitVectorView view(frame, viewport);
    const float ratio = viewport ? float(viewport->GetPixelRatio()) : 1;
    return BuildShape(GetSizes(view.GetPixelLength({}) * ratio), view.GetEye());
}

void CLitDrawRLArrow::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    const LitVectorView view(frame, dc);
    view.AppendStrip(segments[0], BuildShapeFor(frame, view.GetViewport()).GetOutline(), true);
}

sglRef<sglGeoSet> CLitDrawRLArrow::CreateGeoSet(CLitViewport* viewport, const CLitFrame& frame,
                                                bool) {
    return m_geoSet = BuildShapeFor(frame, viewport).CreateGeoSet();
}
