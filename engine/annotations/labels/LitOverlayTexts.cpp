/*
 * Draws short texts straight into the current OpenGL picture and makes labels that serve as hints
 * at the cursor. For a hint the text is padded first, then a point is found between the camera's
 * planes, and MakeHintText builds a bare label there. DrawTextAt stands apart: it renders a bitmap
 * in each call and keeps nothing.
 */
#include "engine/annotations/labels/LitOverlayTexts.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/render/images/LitBitmap.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <GL/gl.h>

namespace {

CLitLogFont MakeOverlayFont(bool italic, bool bold) {
    CLitLogFont font;
    if (italic) font.SetItalic(true);
    if (bold) font.SetBold(true);
    return font;
}

} // namespace

void DrawTextAt(const CLitViewport* viewport, const sglVec3f& point, const QString& text,
                const CLitColor& color, int height, bool italic, bool bold) {
    if (!viewport || !viewport->GetWindow()) return;
    CLitLogFont font = MakeOverlayFont(italic, bold);
    font.m_Font.height = -height;
    const auto scale = float(viewport->GetPixelRatio() * viewport->GetHighResLineScale());
    LitValue<CLitBitmap> bitmap;
    if (!bitmap->RenderText(font, text, CLitBitmap::LIT_ALPHA, Qt::AlignLeft, scale)) return;
    // This covers the blending switch and function, so glPopAttrib restores the caller's blending.
    // The early returns come before the push, which keeps the stack balanced.
    glPushAttrib(GL_COLOR_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    bitmap->DrawAt(color, point);
    glPopAttrib();
}

sglVec3f PointUnderCursor(const CLitViewport* viewport) {
    const std::optional<CLitViewport::Ray> ray =
        viewport ? viewport->ScreenToWorld(viewport->GetCursorPos().value_or(QPoint()))
                 : std::nullopt;
    if (!ray) return {};
    const CLitCamera& camera = *viewport->GetCamera();
    // Without perspective the ray begins on a near plane that lies behind the eye.
    const double behind = std::max(-camera.GetNear(), 0.0);
    // For near -10 and far 30 the ray begins 10 behind the eye, so 10 + 10 = 20 along it lies at
    // depth 10, the middle. A positive near leaves `behind` at 0.
    return ray->m_origin +
           ray->m_direction.normalized() * float(behind + (camera.GetNear() + camera.GetFar()) / 2);
}

// The line feed adds an empty line below the text. A second call would pad again.
void PadHintText(QString& text) { text = QStringLiteral("  %1 \n").arg(text); }

LitRef<CLitDrawText> MakeHintText(const sglVec3f& point, const QString& text, bool italic,
                                  bool bold) {
    const auto hint = LitMake<CLitDrawText>();
    hint->SetBkColor({255, 255, 255, 0});
    hint->SetTextPosition(point);
    hint->m_nBackground = LIT_BACKGROUND_NONE;
    hint->m_BorderStyle->m_bShowLine = false;
    hint->m_bSelectionBar = false;
    hint->SetText(text);
    hint->SetFont(MakeOverlayFont(italic, bold));
    return hint;
}

LitRef<CLitDrawText> CreateHintTextAtCursor(const CLitViewport* viewport, QString text) {
    PadHintText(text);
    return MakeHintText(PointUnderCursor(viewport), text, true, false);
}
