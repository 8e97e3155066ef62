/*
 * Places, draws and hit-tests one of the buttons at the lens's rim. GetCenter works the place out
 * anew from the lens's circle at each call, so drawing, mouse and tooltip follow the lens as it
 * moves or its tools unfold. Bitmaps are fetched when first drawn and kept by their id.
 */
#include "engine/paper/lens/LitDigPushButton.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Texts.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture.h"

#include <QLineF>
#include <QtMath>

namespace {

/// In pixels of an ordinary screen.
constexpr double BUTTON_RADIUS = 8, BUTTON_REACH = 10, BUTTON_HALF_BITMAP = 16;

/// Where the tools button lies, and where the two rows of the others begin.
constexpr double TOOLS_ANGLE = qDegreesToRadians(120.0), RENDERERS_ANGLE = qDegreesToRadians(135.0),
                 ACTIONS_ANGLE = qDegreesToRadians(270.0);

/// By LitLensButton.
constexpr struct {
    // The rows have to stay in the order of the button kinds. A kind added without a row would get
    // zeros for both ids.
    int m_nBitmap, m_nTooltip;
} BUTTON_LOOKS[LIT_BUTTON_COUNT] = {{11162, 11115}, {11160, 11116}, {11177, 11117},
                                    {11158, 11118}, {11164, 11143}, {11172, 11144},
                                    {11168, 11142}, {11170, 11145}, {11175, 11146}};
constexpr int BITMAP_OPEN_LOCK = 11169;

} // namespace

CLitDigPushButton::CLitDigPushButton(const CLitDigger& digger, LitLensButton kind)
    : CLitDigWidget(digger), m_nKind(kind) {}

CLitDigPushButton::~CLitDigPushButton() = default;

QPointF CLitDigPushButton::GetCenter() const {
    const LitLensCircle circle = m_digger.GetCircle();
    const QPointF tools = circle.GetRimPoint(TOOLS_ANGLE);
    if (m_nKind == LIT_BUTTON_TOOLS) return tools;
    const double margin = BUTTON_RADIUS + 2 * m_digger.GetRingWidth();
    // An angle is arc length over radius, so centres lie three button radii apart on the arc. With
    // a local radius of 100 and a ring 4 wide, the margin is 16 and the step 24 / 116, about 0.21
    // or 12 degrees.
    const double step = 3 * BUTTON_RADIUS / (circle.GetLocalRadius() + margin);
    // The kinds before LIT_BUTTON_LIGHT form the first row; those from it on count from zero again
    // in the second.
    const double angle = m_nKind < LIT_BUTTON_LIGHT
                             ? RENDERERS_ANGLE + step * int(m_nKind)
                             : ACTIONS_ANGLE + step * int(m_nKind - LIT_BUTTON_LIGHT);
    // At spread 0 the button lies on the tools button, at 1 in its own place, and between them on
    // the straight line.
    return tools + (circle.GetRimPoint(angle, margin) - tools) * m_digger.GetToolsSpread();
}

bool CLitDigPushButton::HitTest(const QPointF& point) const {
    // The reach is in ordinary pixels and has to be scaled to the point's: 20 at a pixel ratio of
    // 2. It goes a little beyond the button's radius.
    return QLineF(GetCenter(), point).length() <= BUTTON_REACH * m_digger.GetCircle().m_dPixelRatio;
}

void CLitDigPushButton::ShowTooltip() const {
    PaintTooltip(platform::text(BUTTON_LOOKS[m_nKind].m_nTooltip), GetCenter());
}

bool CLitDigPushButton::BindBitmap(int id) const {
    // A failed fetch leaves an empty entry, so the next drawing tries again.
    LitRef<CLitTexture>& texture = m_textures[id];
    if (!texture)
        texture =
            m_digger.GetViewport()->GetVornic()->GetTextureManager()->GetBitmapResourceTexture(id);
    auto* const bitmap =
        texture ? dynamic_cast<sglTexture*>(texture->GetTextureStatelet()) : nullptr;
    if (!bitmap || !bitmap->isValid()) return false;
    bitmap->bind();
    sglStateCache cache;
    bitmap->apply(cache, 0);
    // Multiplies the bitmap by the current colour, through which Draw shows the button's state.
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    return true;
}

void CLitDigPushButton::Draw(bool highlighted) const {
    const bool active = m_digger.IsButtonActive(m_nKind);
    // The lock has two pictures, and the open one appears while the button isn't active.
    const bool openLock = m_nKind == LIT_BUTTON_LOCK && !active;
    if (!BindBitmap(openLock ? BITMAP_OPEN_LOCK : BUTTON_LOOKS[m_nKind].m_nBitmap)) return;
    // The highlight goes before the active colour, so an active button under the mouse is green as
    // well.
    if (highlighted)
        glColor4f(0, 1, 0, 0.5f);
    else
        active ? glColor3ub(255, 196, 93) : glColor3ub(225, 225, 225);
    // On whole pixels the picture stays sharp.
    const QPointF center = m_digger.GetCircle().ToLocal(GetCenter().toPoint());
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
        // Turns the corner signs into texture coordinates: (-1, -1) gets (0, 0) and (1, 1) gets
        // (1, 1).
        glTexCoord2f(x > 0, y > 0);
        glVertex2d(center.x() + x * BUTTON_HALF_BITMAP, center.y() + y * BUTTON_HALF_BITMAP);
    }
    glEnd();
    // Otherwise whatever is drawn next would still be textured with the button's bitmap.
    glDisable(GL_TEXTURE_2D);
}
