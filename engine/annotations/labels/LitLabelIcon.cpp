/*
 * Pairs a texture with a drawable that paints it, and places the picture beside a label's text.
 * SetTexture makes or drops both together, and copying goes through it, so two icons share a
 * texture but not a drawable. GetArea gives a rectangle in the label's coordinates; the drawing
 * methods take it and do nothing for a null one.
 */
#include "engine/annotations/labels/LitLabelIcon.h"

#include "engine/annotations/labels/LitLabelLayout.h"
#include "engine/annotations/labels/LitPixelGrid.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/drawn/LitDrawIcon.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <GL/gl.h>

LitLabelIcon::LitLabelIcon() = default;

LitLabelIcon::LitLabelIcon(const LitLabelIcon& other) { SetTexture(other.GetTexture()); }

LitLabelIcon& LitLabelIcon::operator=(const LitLabelIcon& other) {
    SetTexture(other.GetTexture());
    return *this;
}

LitLabelIcon::~LitLabelIcon() = default;

void LitLabelIcon::SetTexture(const LitRef<CLitTexture>& texture) {
    m_texture = texture;
    m_drawable = texture ? LitMake<CLitDrawIcon>() : nullptr;
    if (!m_drawable) return;
    m_drawable->SetTexture(texture, false);
    m_drawable->m_bScreenConstant = false;
}

QRectF LitLabelIcon::GetArea(const LitLabelLayout& layout, bool left, float width) const {
    const CLitImage* const image = m_drawable ? m_drawable->GetTextureImage() : nullptr;
    if (!image || image->GetWidth() == 0) return {};
    // The centre stands one width plus the margin away from the text: at width 10 and margin 2 a
    // left icon reaches from -17 to -7.
    const float distance = width + layout.GetMargin();
    QRectF area(0, 0, width, double(width) * image->GetHeight() / image->GetWidth());
    area.moveCenter({left ? -distance : layout.m_fWidth + distance, 0.35 * width});
    return area;
}

void LitLabelIcon::DrawPicture(const QRectF& area, float alpha) const {
    // GetArea gives a null area when there is no drawable, so this must come before m_drawable is
    // used.
    if (area.isNull()) return;
    const std::optional<LitPixelGrid> grid = LitPixelGrid::Find(float(area.width()), false);
    // Without a grid, as in a tilted view, nothing can be ruled out and the picture is drawn.
    if (grid && !grid->ShowsAround(area, 1)) return;
    // The drawable enlarges itself in the tiles of a large image; the area is enlarged already.
    const float enlargement = ScreenToDrawnPixels(1) / CLitDC::GetCurrent().GetPixelRatio();
    m_drawable->m_fWidth = float(area.width()) / enlargement;
    m_drawable->m_fHeight = float(area.height()) / enlargement;
    m_drawable->m_nAlpha = std::uint8_t(alpha * 255);
    glPushMatrix();
    glTranslated(area.center().x(), area.center().y(), 0);
    m_drawable->draw({});
    glPopMatrix();
}

void LitLabelIcon::DrawOutline(const QRectF& area, float lineWidth) {
    if (area.isNull()) return;
    // The stipple and the line width stay changed after the call.
    glDisable(GL_LINE_STIPPLE);
    glLineWidth(ScreenToDrawnPixels(lineWidth));
    glBegin(GL_LINE_LOOP);
    for (const QPointF& corner :
         {area.topLeft(), area.topRight(), area.bottomRight(), area.bottomLeft()})
        glVertex2d(corner.x(), corner.y());
    glEnd();
}
