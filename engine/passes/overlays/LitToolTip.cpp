/*
 * Lays out a bubble of text near a pixel and paints it with a shadow, a rim and, if wanted, a
 * pointer. Draw hands Paint to the viewport as a callback. Paint expands the placeholders, wraps
 * and renders the text, moves the bubble into the view and then paints from back to front, since
 * later shapes cover parts of earlier ones. The constants are multiplied by the viewport's pixel
 * ratio.
 */
#include "engine/passes/overlays/LitToolTip.h"

#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/render/images/LitBitmap.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/values/LitLogFont.h"
#include "platform/Texts.h"

#include <QFont>
#include <QLineF>
#include <QStringList>
#include <QTextLayout>
#include <QTextOption>

#include <algorithm>

namespace {

constexpr int TEXT_NO_INFOS = 72400;

/// In pixels of an ordinary screen.
constexpr double TIP_PADDING = 3, TIP_MARGIN = 3, TIP_SHADOW = 3, TIP_POINTER_WIDTH = 10;

/// With a line feed wherever a line gets too long, between words if possible.
QString WrapTip(const QString& text, const QFont& font, double width) {
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    QStringList lines;
    for (const QString& paragraph : text.split(u'\n')) {
        QTextLayout layout(paragraph, font);
        layout.setTextOption(option);
        layout.beginLayout();
        // The width has to be set before a line is asked for its text, because that decides how
        // much it takes. An empty paragraph still gives one line, so blank lines survive.
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(width);
            lines.append(paragraph.mid(line.textStart(), line.textLength()));
        }
        layout.endLayout();
    }
    return lines.join(u'\n');
}

void DrawTipPointer(const QPointF& center, const QPointF& tip, double width, const CLitColor& color,
                    GLenum shape) {
    const QLineF axis(center, tip);
    // Without a distance there is no direction, and the next line would divide by zero.
    if (axis.isNull()) return;
    // Half the width at a right angle to the axis. From (0, 0) to (0, 100) with width 10 this is
    // (-5, 0), so the base runs from -5 to 5.
    const QPointF side = QPointF(-axis.dy(), axis.dx()) * (width / 2 / axis.length());
    const auto corner = [&](const QPointF& at) {
        return LitFlatDrawing::Corner{float(at.x()), float(at.y()), color};
    };
    LitFlatDrawing::DrawShape({corner(center + side), corner(tip), corner(center - side)}, shape);
}

} // namespace

CLitToolTip::CLitToolTip() : m_text(platform::text(TEXT_NO_INFOS)) {}

void CLitToolTip::Draw(CLitViewport& viewport, const QPoint& target) const {
    if (!m_text.isEmpty()) viewport.ShowWith([&] { Paint(viewport, target); }, true);
}

void CLitToolTip::Paint(const CLitViewport& viewport, const QPoint& target) const {
    const double ratio = viewport.GetPixelRatio();
    const QString shown =
        m_pSource ? ExpandPlaceholders(viewport.GetVornic(), m_pSource, m_text) : m_text;
    const int padding = int(TIP_PADDING * ratio), margin = int(TIP_MARGIN * ratio);
    const CLitLogFont font;
    // In pixels of an ordinary screen, as the ratio is applied when the text is rendered. A view
    // 800 wide at ratio 2 has padding and margin 6, which leaves (800 - 24) / 2 = 388.
    const double longest = (viewport.GetSize().width() - 2 * (margin + padding)) / ratio;
    CLitBitmap text;
    if (!text.RenderText(font, WrapTip(shown, font.ToFont(), std::max(longest, 1.0)),
                         CLitBitmap::LIT_ALPHA, Qt::AlignLeft, float(ratio)))
        return;
    const QSize size = text.GetSize() + QSize(2 * padding, 2 * padding);
    const QSize room = viewport.GetSize() - size;
    // The offset leads to where the text begins; the bubble starts a padding further up and left.
    const QPoint wanted = target + m_offset * ratio - QPoint(padding, padding);
    // Of a text that is too large for the view the beginning is to be seen.
    const QRectF bubble(QPointF(std::max(std::min(wanted.x(), room.width() - margin), margin),
                                std::max(std::min(wanted.y(), room.height() - margin), margin)),
                        size);
    const double pointerWidth = TIP_POINTER_WIDTH * ratio;

    const LitCurrentDC dc(viewport.GetRenderer().GetDC());
    const LitFlatDrawing flat(true);
    glDisable(GL_SCISSOR_TEST);
    glEnable(GL_BLEND);
    const CLitColor shade(0, 0, 0, 64);
    const QRectF shadow = bubble.translated(TIP_SHADOW * ratio, TIP_SHADOW * ratio);
    LitFlatDrawing::DrawRect(shadow, shade);
    if (m_bPointer) DrawTipPointer(shadow.center(), target, pointerWidth, shade, GL_TRIANGLES);
    // One ordinary pixel larger on each side than the fill that follows, which leaves a rim of it.
    LitFlatDrawing::DrawRect(bubble.adjusted(-ratio, -ratio, ratio, ratio), m_textColor);
    if (m_bPointer) {
        // Starts at the bubble's middle and covers the rim where it leaves. The line strip has no
        // base, and the fill below hides what lies inside, so the pointer seems to grow out of the
        // bubble.
        DrawTipPointer(bubble.center(), target, pointerWidth, m_backgroundColor, GL_TRIANGLES);
        glLineWidth(float(ratio));
        CLitRenderer::SmoothLines();
        DrawTipPointer(bubble.center(), target, pointerWidth, m_textColor, GL_LINE_STRIP);
    }
    LitFlatDrawing::DrawRect(bubble, m_backgroundColor);
    text.DrawAt(m_textColor, {float(bubble.left() + padding), float(bubble.bottom() - padding), 0});
}
