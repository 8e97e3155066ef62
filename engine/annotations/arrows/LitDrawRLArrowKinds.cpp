/*
 * Each kind of arrow is reduced here to a row of rungs, pairs of points across the band, which run
 * from its start to its end with a share rising from 0 to 1. A head, where there is one, sits on
 * the first or the last rung and is given that rung, a direction and the distance to its tip. The
 * base class asks for the shape with the sizes to draw, while the bounds take the model sizes,
 * which are none for arrows measured in pixels. Guides are dashed lines laid over the finished
 * arrow.
 */
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"

#include "engine/annotations/arrows/LitRLArrow.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>
#include <numbers>

#include <GL/gl.h>

namespace {

/// Dashed, in sizes of an ordinary screen.
void DrawArrowGuide(const std::vector<sglVec3f>& points, const CLitColor& color, float width,
                    int factor, std::uint16_t pattern) {
    ApplyColorGL(color);
    CLitRenderer::SmoothLines();
    glLineWidth(ScreenToDrawnPixels(width));
    glEnable(GL_LINE_STIPPLE);
    // The repeat factor is converted like the width, so dashes keep their proportion to the line:
    // if sizes double, factor 2 becomes 4. The line state set here is left for the caller to
    // restore.
    glLineStipple(qRound(ScreenToDrawnPixels(float(factor))), pattern);
    glBegin(GL_LINE_STRIP);
    for (const sglVec3f& point : points)
        glVertex3fv(point.data());
    glEnd();
}

} // namespace

// Straight arrows

LitArrowShape CLitDrawRLArrowLinear::BuildShape(const Sizes& sizes, const CLitFrame& eye) const {
    // Both the width direction and the normal come from the viewer's frame, so a shape built for
    // one eye doesn't fit another.
    const CLitFrame ribbon = LitLineEnd::Orient(eye, false);
    const sglVec3f along{1, 0, 0}, left = ribbon.GetYAxis();
    // The band stops short of the tip by this much. With a head length of 80 and barbs reaching
    // back 20, the first rung lies at x = 60 and the tip on the origin, so heads don't lengthen
    // the arrow.
    const float reach = sizes.m_fHeadLength - sizes.m_fBack;
    const auto rungAt = [&](float x, float share) {
        const sglVec3f half = left * (sizes.m_fWidth / 2);
        return LitArrowShape::Rung{along * x + half, along * x - half, share, ribbon.GetZAxis()};
    };
    LitArrowShape shape;
    shape.m_rungs = {rungAt(HasStartHead() ? reach : 0, 0),
                     rungAt(m_fLength - (HasEndHead() ? reach : 0), 1)};
    if (HasStartHead())
        shape.m_startHead = MakeHead(shape.m_rungs.front(), left, -along, reach, sizes);
    if (HasEndHead()) shape.m_endHead = MakeHead(shape.m_rungs.back(), left, along, reach, sizes);
    return shape;
}

void CLitDrawRLArrowLinear::computeBound() {
    // The ribbon may be turned any way about X, so the head's half width counts in Y as well as in
    // Z. Sized in pixels, the box shrinks to the line from the origin to the length.
    const float half = GetModelSizes().m_fHeadHalfWidth;
    m_bound = CLitBBox({0, -half, -half}, {m_fLength, half, half});
    clearBoundDirty();
}

bool CLitDrawRLArrowLinear::IsSelectedAlone(const CLitViewport* viewport) const {
    const CLitKSelectionManager* const selections =
        viewport ? viewport->GetSelectionManager() : nullptr;
    // A missing viewport, manager or single selection ends in a null arrow and so in false.
    // Comparing the drawable itself keeps a clone from passing for the selected one.
    const auto* const arrow = dynamic_cast<const CLitRLArrow*>(
        selections ? selections->GetSingleSelectedGroup() : nullptr);
    return arrow && arrow->GetArrowDrawable() == this;
}

void CLitDrawRLArrowLinear::drawImpl(const sglTexCoordList& texCoords) {
    const CLitDC& dc = CLitDC::GetCurrent();
    if (dc.m_nPass != LIT_PASS_SELECTION || !IsSelectedAlone(dc.GetViewport()))
        CLitDrawRLArrow::drawImpl(texCoords);
}

void CLitDrawRLArrowLinear::DrawGuides(std::uint8_t alpha) const {
    if (!m_guideAxis) return;
    const sglVec3f& origin = m_guideAxis->GetOrigin();
    DrawArrowGuide({origin, origin + m_guideAxis->GetDirection() * m_fLength},
                   CLitColor(m_style->m_pLineStroke->m_color.GetColorRef(), alpha), 2, 1, 0xCCCC);
}

// Corner arrows

LitArrowShape CLitDrawRLArrowCorner::BuildShape(const Sizes& sizes, const CLitFrame&) const {
    const float half = sizes.m_fWidth / 2, reach = sizes.m_fHeadLength - sizes.m_fBack;
    // The barbs of a head end where the leg's length does, so the band goes on by the part they
    // reach back. For a leg of 100 with head length 80 and back 20, the band ends at 120 and the
    // tip lies at 180.
    const float top = m_fLength2 + (HasStartHead() ? sizes.m_fBack : 0);
    const float right = m_fLength + (HasEndHead() ? sizes.m_fBack : 0);
    const float total = m_fLength + m_fLength2;
    LitArrowShape shape;
    // The middle rung is the mitre from the inner to the outer corner. The first point of each
    // rung is on the inner side of the bend; swapping one pair would twist the band. Its share
    // follows the leg lengths: with 30 on Y and 10 on X it is 0.75, and two empty legs give 0
    // instead of a division by zero.
    shape.m_rungs = {{{half, top, 0}, {-half, top, 0}, 0},
                     {{half, half, 0}, {-half, -half, 0}, total > 0 ? m_fLength2 / total : 0},
                     {{right, half, 0}, {right, -half, 0}, 1}};
    if (HasStartHead())
        shape.m_startHead = MakeHead(shape.m_rungs.front(), {1, 0, 0}, {0, 1, 0}, reach, sizes);
    if (HasEndHead())
        shape.m_endHead = MakeHead(shape.m_rungs.back(), {0, 1, 0}, {1, 0, 0}, reach, sizes);
    return shape;
}

void CLitDrawRLArrowCorner::computeBound() {
    const Sizes sizes = GetModelSizes();
    const float half = sizes.m_fWidth / 2, head = sizes.m_fHeadLength;
    m_bound = CLitBBox({-half, -half, 0}, {m_fLength + head, m_fLength2 + head, 0});
    clearBoundDirty();
}

// Circular arrows

void CLitDrawRLArrowCircular::SetAngle(float degrees) {
    // NaN and infinity leave the old angle in place. Otherwise 400 becomes 40 and -30 becomes 330,
    // while exactly 360 stays a full circle.
    if (!std::isfinite(degrees)) return;
    if (degrees > 360) degrees -= 360;
    m_fAngle = degrees < 0 ? degrees + 360 : degrees;
}

void CLitDrawRLArrowCircular::SetStep(std::uint32_t steps) {
    // GetRadial and the shares of the rungs divide by this count, so 0 is raised to 1.
    m_nStep = std::clamp(steps, 1u, 360u);
}

sglVec3f CLitDrawRLArrowCircular::GetRadial(std::uint32_t step) const {
    // A negative angle that was written to the field directly is swept from -360 up to it: -90
    // covers the same 270 degrees as an angle of 270.
    const double first = m_fAngle < 0 ? -360 : 0;
    const double angle = (first + (m_fAngle - first) * step / m_nStep) * std::numbers::pi / 180;
    return {float(std::cos(angle)), float(std::sin(angle)), 0};
}

LitArrowShape CLitDrawRLArrowCircular::BuildShape(const Sizes& sizes, const CLitFrame&) const {
    const sglVec3f axis{0, 0, 1};
    const auto leftAt = [&](std::uint32_t step) { return m_bFlat ? GetRadial(step) : -axis; };
    LitArrowShape shape;
    for (std::uint32_t i = 0; i <= m_nStep; ++i) {
        // The arrow's start is where the sweep ends, so the steps are walked backwards: with 30
        // steps, rung 0 takes step 30 and the last rung step 0.
        const std::uint32_t step = m_nStep - i;
        const sglVec3f radial = GetRadial(step), half = leftAt(step) * (sizes.m_fWidth / 2);
        shape.m_rungs.push_back({radial * m_fLength + half, radial * m_fLength - half,
                                 float(i) / float(m_nStep), m_bFlat ? axis : radial});
    }
    // Here the barbs reach back without shortening the head.
    if (HasStartHead())
        shape.m_startHead = MakeHead(shape.m_rungs.front(), leftAt(m_nStep),
                                     axis.cross(GetRadial(m_nStep)), sizes.m_fHeadLength, sizes);
    // At step 0 the radial is X, and its cross product with Z is -Y: the tip points clockwise,
    // away from the band. The start head uses the opposite order of factors for the same reason.
    if (HasEndHead())
        shape.m_endHead = MakeHead(shape.m_rungs.back(), leftAt(0), GetRadial(0).cross(axis),
                                   sizes.m_fHeadLength, sizes);
    return shape;
}

void CLitDrawRLArrowCircular::computeBound() {
    const Sizes sizes = GetModelSizes();
    const float head = sizes.m_fHeadHalfWidth;
    // The arc may end anywhere around: as far out as the tip or the barbs of a head.
    const float radius = std::max(std::hypot(m_fLength, sizes.m_fHeadLength),
                                  std::hypot(m_fLength + (m_bFlat ? head : 0), sizes.m_fBack));
    // A standing band has its width along Z, so there the head's half width sets the height.
    const sglVec3f corner{radius, radius, m_bFlat ? sizes.m_fWidth : head};
    m_bound = CLitBBox(-corner, corner);
    clearBoundDirty();
}

void CLitDrawRLArrowCircular::DrawGuides(std::uint8_t alpha) const {
    const auto draw = [alpha](const std::vector<sglVec3f>& points) {
        DrawArrowGuide(points, {255, 0, 0, alpha}, 1.5f, 2, 0x1E4F);
    };
    if (m_bShowAxisVertices) draw({{0, 0, 2 * m_fLength}, {0, 0, -2 * m_fLength}});
    // The radials have length 1, so scaling them by the former radius repeats the arc with the
    // present sweep and steps.
    if (!m_editRadius) return;
    std::vector<sglVec3f> arc;
    for (std::uint32_t step = 0; step <= m_nStep; ++step)
        arc.push_back(GetRadial(step) * *m_editRadius);
    draw(arc);
}
