/*
 * Draws a flat panel in the scene and derives its placement, bounds and sizes. A draw first brings
 * the sizes up to date, then builds the page matrix from them, moves the resize handle to the top
 * right corner and ends in DrawBody or, outside the ordinary pass, in the highlight. The size that
 * governs is turned into the other by the length of a pixel at the actor's origin. The highlight's
 * mask is kept between draws until InvalidateMaskTexture drops it.
 */
#include "engine/paper/panels/LitDrawPanelBase.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/panels/LitPanelBase.h"
#include "engine/paper/widgets/Lit2dWidget.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <cmath>

#include <GL/gl.h>

void CLitDrawPanelBase::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDrawPanelBase*>(&source)) {
        LitPanelData::operator=(*other);
        m_pPanel = other->m_pPanel;
    }
    InvalidateMaskTexture();
    CLitDrawComponent::CopyFrom(source);
}

// Geometry

sglMatrixf CLitDrawPanelBase::GetPageMatrix(const CLitViewport* viewport) const {
    // Maps page y to height - y, so the actor's origin is the bottom left corner: at height 2,
    // page (0, 0) goes to (0, 2). The panel's frame is applied after this flip.
    sglMatrixf flip = sglMatrixf::translation({0, float(m_worldSize.height()), 0});
    flip.setColumn(1, {0, -1, 0});
    return m_pPanel ? m_pPanel->ComputePanelFrame(viewport).GetMatrix() * flip : flip;
}

QPolygonF CLitDrawPanelBase::GetOutline() const {
    return CLitDraw2dWidget::GetCorners(GetPageRect());
}

void CLitDrawPanelBase::computeBound() {
    const QRectF extent = GetExtent();
    const auto thickness = float(std::hypot(extent.width(), extent.height()) / 100);
    // Without a viewport the frame isn't turned, but a turn about the origin keeps a corner's
    // distance. A billboard's corner at (3, 4) thus gives a box from -5 to 5 on the three axes. A
    // fixed panel of that size gets a depth of 0.05 either way, so its box isn't flat.
    const sglMatrixf page = GetPageMatrix(nullptr);
    CLitBBox bound(true);
    for (const QPointF& corner : CLitDraw2dWidget::GetCorners(extent)) {
        const sglVec3f point = CLitFrame::TransformPoint(page, ToVector(corner));
        const bool turns = m_nBillboardMode != LIT_BILLBOARD_NONE;
        const sglVec3f center = turns ? sglVec3f{0, 0, 0} : point;
        const sglVec3f reach =
            turns ? sglVec3f{1, 1, 1} * point.length() : sglVec3f{0, 0, thickness};
        bound.ExtendBy(center - reach);
        bound.ExtendBy(center + reach);
    }
    m_bound = bound;
    clearBoundDirty();
}

float CLitDrawPanelBase::GetPixelLength(const CLitViewport* viewport) const {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!projection || !m_pPanel) return 0;
    const CLitFrame& place = m_pPanel->GetWorldFrame();
    const float scale = place.GetXAxis().length();
    if (scale == 0 || !projection->IsInFront(place.GetOrigin())) return 0;
    // From world units to the actor's by the scale of its X axis, then from device pixels to those
    // of an ordinary screen.
    return projection->GetPixelLength(place.GetOrigin()) / scale *
           float(viewport->GetPixelRatio() * viewport->GetHighResLineScale());
}

void CLitDrawPanelBase::UpdateSizes(const CLitViewport* viewport) {
    const float pixel = GetPixelLength(viewport);
    // Very near, a pixel has no length to divide by.
    if (!(pixel > 0) || qFuzzyIsNull(double(pixel))) return;
    // A pixel length of 0.5 and a world size of 100 by 50 give 200 by 100 pixels. In the other
    // direction the panel is told only of a world size that differs, so an unchanged view doesn't
    // dirty the bounds at each draw.
    if (!IsSizedInPixels()) {
        m_pixelSize = m_worldSize / pixel;
    } else if (m_worldSize != m_pixelSize * pixel) {
        m_worldSize = m_pixelSize * pixel;
        m_pPanel->OnExtentChanged();
    }
}

void CLitDrawPanelBase::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    if (GetContentAspect() == 0) return;
    const sglMatrixf page = GetPageMatrix(dc ? dc->GetViewport() : nullptr);
    std::vector<sglVec3f> points;
    for (const QPointF& point : GetOutline())
        points.push_back(CLitFrame::TransformPoint(page, ToVector(point)));
    LitVectorView(frame, dc).AppendStrip(segments[0], points, true);
}

// Drawing

float CLitDrawPanelBase::GetOpacity() const {
    CLitMaterial material;
    return m_pPanel ? float(m_pPanel->GetMaterial(material).m_diffuse.m_nAlpha) / 255 : 1;
}

void CLitDrawPanelBase::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitViewport* const viewport = dc.GetViewport();
    if (!viewport || !m_pPanel) return;
    UpdateSizes(viewport);
    // Has to follow UpdateSizes, because the matrix uses the height.
    const sglMatrixf page = GetPageMatrix(viewport);
    m_pPanel->PlaceHandle(CLitFrame::TransformPoint(page, ToVector(GetExtent().topRight())));

    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT |
                 GL_LINE_BIT | GL_POINT_BIT | GL_POLYGON_BIT | GL_TEXTURE_BIT);
    glPushMatrix();
    glMultMatrixf(page.data());
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    dc.m_nPass == LIT_PASS_ORDINARY ? DrawBody(GetOpacity()) : DrawHighlight(dc);
    glPopMatrix();
    glPopAttrib();
}

void CLitDrawPanelBase::UpdateMaskTexture() {
    constexpr int LONGER_SIDE = 128;
    // Set before the work, so a null mask counts as made too.
    if (std::exchange(m_bMaskValid, true)) return;
    LitValue<CLitRasterSurfaceBase> reduced;
    if (const LitRef<CLitRasterSurfaceBase> mask = CreateMaskSurface())
        reduced->DownscaleFrom(*mask, LONGER_SIDE);
    m_mask.SetImage(reduced->ToImage({255, 255, 255}).get());
}

void CLitDrawPanelBase::DrawHighlight(const CLitDC& dc) {
    const bool selected = dc.m_nPass == LIT_PASS_SELECTION;
    const bool pulses = selected && LitIsPulsing(*m_pPanel);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_TEXTURE_2D);
    if (!pulses) CLitDraw2dWidget::DrawOutline(dc, GetExtent());

    CLitColor tint = pulses ? m_pPanel->GetPulseColor() : CLitDraw2dWidget::GetPassColor(dc);
    // Pulsing fills the shape in full colour; otherwise a selection tints it at about a quarter
    // and the other passes at about half.
    tint.m_nAlpha = pulses ? 255 : selected ? 63 : 127;
    UpdateMaskTexture();
    ApplyColorGL(tint);
    m_mask.Draw(GetExtent());
}
