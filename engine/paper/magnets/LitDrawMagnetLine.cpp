/*
 * Draws a magnetic line as a flat overlay in device pixels and works out the geometry that the
 * actor and the aligner share with it. The ends are stored in millimetres and mapped anew for each
 * use, so they follow the viewport. Draw stacks the selection band, the dashes and the extras of a
 * drag, chosen by the flags that the actor sets, and then draws the tools. The magnet icon is
 * loaded when its position is first asked for.
 */
#include "engine/paper/magnets/LitDrawMagnetLine.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/widgets/Lit2dWidget.h"
#include "engine/render/images/LitGLBitmap.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"

#include <cassert>

#include <GL/gl.h>

namespace {

/// Zero for a line without a length.
QPointF GetGuideDirection(const QLineF& line) {
    return line.length() > 0 ? (line.p2() - line.p1()) / line.length() : QPointF();
}

void DrawGuideSegment(const QPointF& from, const QPointF& to) {
    glBegin(GL_LINES);
    glVertex2d(from.x(), from.y());
    glVertex2d(to.x(), to.y());
    glEnd();
}

void DrawStippledGuide(const QPointF& from, const QPointF& to) {
    glLineWidth(ScreenToDrawnPixels(0.5f));
    glColor4ub(0, 0, 0, 255);
    // The pattern draws four units and skips four; the factor is the length of a unit, so 2 gives
    // dashes and gaps of 8 pixels.
    glLineStipple(qRound(ScreenToDrawnPixels(1)), 0x0F0F);
    glEnable(GL_LINE_STIPPLE);
    DrawGuideSegment(from, to);
    // Must be switched off again, or the arms of the star would be dashed too.
    glDisable(GL_LINE_STIPPLE);
}

void DrawGuideBand(const CLitDC& dc, const QLineF& line) {
    const CLitVornic* const core = dc.GetViewport()->GetVornic();
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(core);
    const CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    // The highlight pass comes first; in other passes the colour depends on whether assemblies are
    // being selected. Without a document the plain selection colour is used.
    const CLitColor color = dc.m_nPass == LIT_PASS_HIGHLIGHT ? settings.GetHighLightColor()
                            : selections && selections->IsAssemblyLevel()
                                ? settings.GetSelectionAssyColor()
                                : settings.GetSelectionColor();
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, 192);
    glLineWidth(ScreenToDrawnPixels(2));
    DrawGuideSegment(line.p1(), line.p2());
}

/// Beyond the viewport's borders.
void DrawGuideExtensions(const QLineF& line, const QSize& size) {
    // Long enough from wherever the line lies: width plus height spans the viewport, and the last
    // term covers the way from its origin to the line. With 800 by 600 and a middle at (2000,
    // 300), it is 1400 + 2300 = 3700 pixels.
    const QPointF reach =
        GetGuideDirection(line) * (size.width() + size.height() + line.center().manhattanLength());
    DrawStippledGuide(line.p1(), line.p1() - reach);
    DrawStippledGuide(line.p2(), line.p2() + reach);
}

/// A ring around the line that fades outwards.
void DrawMagnetHalo(const QLineF& line) {
    const double pixel = ScreenToDrawnPixels(1);
    const QPointF across = CLitDrawMagnetLine::ComputeNormal(line) * pixel;
    const QPointF along = GetGuideDirection(line) * pixel;
    const QPointF a = line.p1(), b = line.p2();
    // Each corner of the inner edge, with the way to the outer one before and after it.
    const std::pair<QPointF, QPointF> ring[] = {
        {a + across, -along},  {a + across, across}, {b + across, across},
        {b + across, along},   {b - across, along},  {b - across, -across},
        {a - across, -across}, {a - across, -along}, {a + across, -along}};
    glBegin(GL_TRIANGLE_STRIP);
    for (const auto& [inner, outwards] : ring) {
        // The inner edge runs one pixel beside the line and the outer one five further, at 6.
        // Blending takes the opacity from 192 to 0 in between.
        const QPointF outer = inner + 5 * outwards;
        glColor4ub(128, 128, 128, 192);
        glVertex2d(inner.x(), inner.y());
        glColor4ub(128, 128, 128, 0);
        glVertex2d(outer.x(), outer.y());
    }
    glEnd();
}

void DrawPivotStar(const QPointF& center) {
    glLineWidth(ScreenToDrawnPixels(1));
    glColor4ub(0, 0, 0, 64);
    // Each arm is drawn to both sides of the centre, so four angles give eight rays, along the
    // directions that SnapEnd snaps to.
    for (const double degrees : {0, 45, 90, 135}) {
        const QPointF arm = QLineF::fromPolar(ScreenToDrawnPixels(40), degrees).p2();
        DrawGuideSegment(center - arm, center + arm);
    }
}

} // namespace

// The picture depends on the viewport, the pass and the drag, so a recorded list would go stale.
CLitDrawMagnetLine::CLitDrawMagnetLine() { setDisplayListEnabled(false); }

CLitDrawMagnetLine* CLitDrawMagnetLine::Clone() const {
    auto* const copy = new CLitDrawMagnetLine;
    copy->LitMagnetLineData::operator=(*this);
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawMagnetLine::computeBound() {
    // The ends are positions on the sheet, not in the scene, so the line claims no room there.
    // Clearing the flag marks the empty bound as computed.
    m_bound.setEmpty();
    clearBoundDirty();
}

QLineF CLitDrawMagnetLine::ComputeScreenEnds(const CLitViewport* viewport) const {
    return GetWidgetMapping(LitWidgetUnits::LIT_MILLIMETRES, viewport)
        .map(QLineF(ToPoint(m_pointA), ToPoint(m_pointB)));
}

QPointF CLitDrawMagnetLine::ComputeNormal(const QLineF& line) {
    // Also covers a line without length, so the result is a unit vector even there, and keeps the
    // division below away from a dy near zero.
    if (std::abs(line.dy()) < 1) return {0, 1};
    if (std::abs(line.dx()) < 1) return {1, 0};
    // For a way of (30, 40) the vector is (-1, 0.75) with length 1.25, which gives (-0.8, 0.6);
    // its product with the way is -24 + 24 = 0.
    return GetGuideDirection({0, 0, -1, line.dx() / line.dy()});
}

bool CLitDrawMagnetLine::IsShownIn(const CLitDC& dc) {
    // The mode is read from the current drawing context, the viewport from the one passed in; both
    // have to fit.
    if (!dc.GetViewport() || CLitDC::GetCurrent().GetMode() != LitDrawMode::LIT_SCREEN)
        return false;
    const CLitVornic* const core = dc.GetViewport()->GetVornic();
    return !core || (core->IsAuthoringMode() &&
                     !(core->GetKeyframer() && core->GetKeyframer()->IsRunning()));
}

void CLitDrawMagnetLine::Draw(const CLitDC& dc) {
    CLitViewport* const viewport = dc.GetViewport();
    assert(viewport);
    const QLineF line = ComputeScreenEnds(viewport);
    {
        const LitFlatDrawing flat(true);
        glEnable(GL_BLEND);
        CLitRenderer::SmoothLines();
        // The band goes first so that the dashes stay readable on top of it.
        if (dc.m_nPass != LIT_PASS_ORDINARY) DrawGuideBand(dc, line);
        DrawStippledGuide(line.p1(), line.p2());
        if (m_bActive) DrawGuideExtensions(line, viewport->GetSize());
        if (m_bActive && m_bMagnetism) DrawMagnetHalo(line);
        // The star marks the end that stays, hence the opposite of the dragged one.
        if (m_nDraggedEnd != LIT_NO_END)
            DrawPivotStar(m_nDraggedEnd == LIT_END_A ? line.p2() : line.p1());
    }
    DrawTools(viewport);
}

// Beside the middle, on the side away from the viewport's centre.
sglVec2f CLitDrawMagnetLine::GetToolPosition(CLitViewport& viewport, std::int32_t tool) {
    constexpr int MAGNET_PICTURE = 21046;
    if (tool != MAGNET_TOOL) return {0, 0};
    // A failed load is stored as null, so it isn't tried again on each call.
    if (!m_icons.contains(tool)) {
        const auto icon = std::make_shared<CLitGLBitmap>();
        icon->SetRGBAOutput();
        m_icons[tool] = icon->LoadFromResource(MAGNET_PICTURE) ? icon : nullptr;
    }
    const QLineF line = ComputeScreenEnds(&viewport);
    const QPointF direction = GetGuideDirection(line);
    QPointF side(-direction.y(), direction.x());
    const QPointF center(viewport.GetSize().width() / 2.0, viewport.GetSize().height() / 2.0);
    // In a viewport of 800 by 600, a line from (100, 100) to (300, 100) has its middle above the
    // centre. The product is -200, the side turns to (0, -1), and at a pixel ratio of 1 the icon
    // lands at (200, 85).
    if (QPointF::dotProduct(line.center() - center, side) < 0) side = -side;
    const QPointF position = line.center() + side * 15 * viewport.GetPixelRatio();
    return {float(position.x()), float(position.y())};
}

bool CLitDrawMagnetLine::IsDrawable(CLitViewport& viewport) const { return viewport.GetVornic(); }
