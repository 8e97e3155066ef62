/*
 * Draws a point as a screen-sized marker by handing its look to the line-end code. The look is
 * turned into a marker anew for each drawing, with colors adjusted to the current pass, and
 * staying on top is kept as a depth-test statelet on the node.
 */
#include "engine/actors/shapes/LitDrawPoint.h"

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/viewport/LitDC.h"

#include <GL/gl.h>

CLitDrawPoint::CLitDrawPoint() {
    setDisplayListEnabled(false);
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(),
                     SmoothLinesStatelet()});
}

CLitDrawPoint* CLitDrawPoint::Clone() const {
    auto* const copy = new CLitDrawPoint;
    copy->CopyFrom(*this);
    copy->LitPointLook::operator=(*this);
    // Goes through the setter, so that the copy gets the matching depth-test statelet as well.
    copy->SetStayOnTop(IsStayOnTop());
    return copy;
}

void CLitDrawPoint::SetStayOnTop(bool on) {
    CLitDrawComponent::SetStayOnTop(on);
    if (on)
        ReplaceStatelet(*this, OnTopStatelet());
    else
        RemoveStatelets(*this, sglStateletType::DepthTest);
}

LitLineEnd CLitDrawPoint::GetMarker() const {
    LitLineEnd marker;
    marker.SetShape(m_eStyle == SQUARE ? LIT_END_SQUARE : m_eStyle);
    marker.m_fSize = m_fSize;
    marker.m_bOwnColors = true;
    marker.m_fillColor = m_color;
    marker.m_bBorder = m_bBorder;
    marker.m_borderColor = m_borderColor;
    marker.m_fBorderWidth = m_fBorderWidth;
    return marker;
}

void CLitDrawPoint::computeBound() {
    m_bound = CLitBBox(sglVec3f(), sglVec3f()); // its size is in pixels
    clearBoundDirty();
}

void CLitDrawPoint::drawImpl(const sglTexCoordList&) {
    // Without a current viewport nothing is drawn.
    if (!CLitDC::GetCurrent().GetViewport()) return;
    LitLineEnd marker = GetMarker();
    marker.m_fillColor = CLitDrawLineStyle::GetPassColor(m_color, 1);
    // The border fades with the point: alphas of 128 and 128 give 64.
    marker.m_borderColor.m_nAlpha = std::uint8_t(m_color.m_nAlpha * m_borderColor.m_nAlpha / 255);
    // Keeps the marker filled whatever polygon mode is active, and restores that mode afterwards.
    glPushAttrib(GL_POLYGON_BIT);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    marker.Draw();
    glPopAttrib();
}
