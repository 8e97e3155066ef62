/*
 * Draws a coordinate system as axes, quarter planes and texts whose length is worked out anew at
 * each draw from the paper settings, the screen scale and the size factor. drawImpl computes that
 * length and the viewer's frame, passes them to DrawAxes and DrawTexts, and finally stretches the
 * linked axis lines to match. The render state is set apart from this, by SetStayOnTop, which the
 * constructor and Clone therefore call too.
 */
#include "engine/actors/axes/LitDrawCS.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/annotations/labels/LitOverlayTexts.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Texts.h"

#include <QStringList>

#include <GL/gl.h>

namespace {

enum CSText : int { TEXT_CS_WORLD = 11474, TEXT_CS_CURRENT = 11492 };

// Red for x, green for y and blue for z.
CLitColor GetCSAxisColor(int axis, std::uint8_t alpha = 255) {
    const auto channel = [axis](int own) { return std::uint8_t(axis == own ? 255 : 0); };
    return {channel(0), channel(1), channel(2), alpha};
}

} // namespace

CLitDrawCS::CLitDrawCS() { CLitDrawCS::SetStayOnTop(true); }

CLitDrawCS::~CLitDrawCS() = default;

CLitDrawCS* CLitDrawCS::Clone() const {
    auto* const copy = new CLitDrawCS;
    copy->CopyFrom(*this);
    // Copies only the look. The current mark and the axis lines aren't part of it, so the copy
    // starts without them.
    static_cast<LitCSLook&>(*copy) = *this;
    // Also rebuilds the copy's statelets to suit the flag.
    copy->SetStayOnTop(IsStayOnTop());
    return copy;
}

void CLitDrawCS::computeBound() {
    // The drawn length depends on the view, so no fixed box could hold it.
    m_bound = CLitBBox(sglVec3f(), sglVec3f()); // its size is in pixels
    clearBoundDirty();
}

void CLitDrawCS::SetStayOnTop(bool on) {
    CLitDrawComponent::SetStayOnTop(on);
    // The list is built from scratch each time, so switching off drops the on-top statelet rather
    // than having to find and remove it.
    sglStateletList::Statelets statelets{NoCullingStatelet(), LightingStatelet(false),
                                         TransparencyStatelet()};
    if (on) statelets.push_back(OnTopStatelet());
    statelets.push_back(SmoothLinesStatelet());
    setStatelets(0, std::move(statelets));
}

void CLitDrawCS::SetAxisLines(const AxisLines& lines) { m_axisLines = lines; }

QString CLitDrawCS::GetLabel() const {
    QStringList status;
    if (m_bWorld) status << platform::text(TEXT_CS_WORLD);
    if (m_bCurrent) status << platform::text(TEXT_CS_CURRENT);
    // A world system named A that is also current gives A, a line break and [World/Current], in
    // the texts of the platform. Both arguments are filled in at one go, so a %2 within the name
    // stays as it is.
    return status.isEmpty() ? m_displayedName
                            : QStringLiteral("%1\n[%2]").arg(m_displayedName, status.join(u'/'));
}

void CLitDrawCS::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitViewport* const viewport = dc.GetViewport();
    const CLitVornic* const core = viewport ? viewport->GetVornic() : nullptr;
    const CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr;
    // Each pointer above is null if the one before it was, so this single test also covers the
    // viewport that is dereferenced below.
    if (!paper) return;
    CLitFrame viewer;
    // ComputeScreenScaleFactor also fills in the viewer's frame, so it has to run before
    // DrawTexts.
    const float length = PaperToDrawnPixels(paper->GetCSSize()) *
                         ComputeScreenScaleFactor(viewer, {}) * m_fFactorSize;

    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_LINE_BIT | GL_ENABLE_BIT | GL_CURRENT_BIT);
    glDisable(GL_LIGHTING);
    glEnable(GL_BLEND);
    // In the selection and highlight passes the axes set no colours of their own and keep the one
    // already in force.
    DrawAxes(length, dc.m_nPass != LIT_PASS_SELECTION && dc.m_nPass != LIT_PASS_HIGHLIGHT);
    DrawTexts(*viewport, length, viewer);
    glPopAttrib();
    // The axis plus its cone, which is a fifth of the length high, makes 1.2. Entries may be null.
    for (const LitRef<CLitLine>& line : m_axisLines)
        if (line) line->SetLength(1.2 * length);
}

void CLitDrawCS::DrawAxes(float length, bool colored) const {
    constexpr float LINE_WIDTH = 3;
    constexpr std::uint8_t PLANE_ALPHA = 64;
    const float d = length / 2, cone = length / 10;
    glLineWidth(ScreenToDrawnPixels(LINE_WIDTH * m_fFactorSize));
    CLitRenderer::SmoothLines();
    glPushMatrix();
    for (int axis = 0; axis < 3; ++axis) {
        // A third of a turn about the diagonal takes z to x, and x to y.
        glRotatef(120, 1, 1, 1);
        if (colored) SetGLColor(GetCSAxisColor(axis));
        DrawVertices(GL_LINES, {{}, {0, 0, length}});
        glPushMatrix();
        glTranslatef(0, 0, length);
        DrawConeSide(cone, 0, 2 * cone, 10);
        glPopMatrix();
        if (colored) SetGLColor(GetCSAxisColor(axis, PLANE_ALPHA));
        DrawVertices(GL_QUADS, {{}, {d, 0, 0}, {d, d, 0}, {0, d, 0}});
    }
    glPopMatrix();

    glLineWidth(ScreenToDrawnPixels(1));
    if (colored) SetGLColor({0, 0, 0, 255});
    // One loop around the outer edges of all three squares, two edges for each.
    DrawVertices(GL_LINE_LOOP, {{0, d, 0}, {0, d, d}, {0, 0, d}, {d, 0, d}, {d, 0, 0}, {d, d, 0}});
}

void CLitDrawCS::DrawTexts(const CLitViewport& viewport, float length,
                           const CLitFrame& viewer) const {
    constexpr float TEXT_MILLIMETRES = 2.8216f;
    // The pixel ratio is divided out, which leaves the height in logical pixels.
    const auto height = int(PaperToPixels(TEXT_MILLIMETRES, &viewport) / viewport.GetPixelRatio());
    if (const QString label = GetLabel(); !label.isEmpty())
        DrawTextAt(&viewport, viewer.GetXAxis() * (length / 4), label, {0, 0, 0, 255}, height,
                   false, true);
    if (!m_bDisplayAxisName) return;
    // As fractions of the length: at 100, the X stands at 80 along its axis and 15 up z.
    constexpr sglVec3f PLACES[] = {{0.8f, 0, 0.15f}, {0, 0.8f, 0.15f}, {0.15f, 0, 0.8f}};
    for (int axis = 0; axis < 3; ++axis)
        DrawTextAt(&viewport, PLACES[axis] * length, QChar(u'X' + axis), GetCSAxisColor(axis),
                   height, false, true);
}
