/*
 * Lays out, measures and draws the text of a panel. GetLayout splits the text into lines of glyphs
 * and keeps them with widths measured for a line height of 1. The other methods multiply these by
 * the height of a line, in millimetres for the panel's size and in pixels for drawing and hit
 * testing. DrawLines and IsOpaqueAt both take their positions from GetLineStart, so a hit falls
 * where the text is seen. Drawing needs a current OpenGL context.
 */
#include "engine/paper/text/LitDraw2dWidgetText.h"

#include "engine/annotations/labels/LitTextBlock.h"
#include "engine/annotations/labels/LitVectorText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <QStringList>

#include <GL/gl.h>

namespace {

/// By clip planes: unlike the scissor test, they hold in the tiles of a large image.
void ClipToTextPanel(const QRectF& rect) {
    // A point stays where a*x + b*y + d is at least 0 for all four planes. With left 10 and right
    // 110, x = 50 gives 40 and 60 and is kept, while x = 5 gives -5 and is cut. OpenGL transforms
    // the planes by the modelview matrix of the moment, so this has to run before a line is
    // translated. The caller restores the planes.
    const GLdouble planes[4][4] = {{1, 0, 0, -rect.left()},
                                   {-1, 0, 0, rect.right()},
                                   {0, 1, 0, -rect.top()},
                                   {0, -1, 0, rect.bottom()}};
    for (GLenum i = 0; i < 4; ++i) {
        glClipPlane(GL_CLIP_PLANE0 + i, planes[i]);
        glEnable(GL_CLIP_PLANE0 + i);
    }
}

} // namespace

// The 2D projection of a tile enlarges the text with everything else.
CLitDraw2dWidgetTextPaperSpace::CLitDraw2dWidgetTextPaperSpace() { m_bPixelSize = true; }

// The header only declares CLitVectorText, so the destructor, which releases the glyphs, is
// defined here where the type is complete.
CLitDraw2dWidgetTextPaperSpace::~CLitDraw2dWidgetTextPaperSpace() = default;

CLitDraw2dWidgetText::CLitDraw2dWidgetText() {
    constexpr std::int32_t FONT_HEIGHT = -27;
    // Without autofit, GetWidth and GetHeight return the stored size instead of that of the text.
    m_bAutofit = false;
    CLitLogFont font = GetFont();
    font.m_Font.height = FONT_HEIGHT;
    CLitDrawTextBase::SetFont(font);
}

// A panel that is sized in percent of the window keeps its size, and its text with it, while the
// sheet is zoomed.
float CLitDraw2dWidgetText::GetFontScale(const CLitViewport* viewport) const {
    // The owner is set by CLitTextPanel::SetGeode. Until then, or without a viewport, the sheet's
    // scale applies.
    return viewport && GetOwner() && GetOwner()->IsPublished()
               ? viewport->GetSeenZoom()
               : CLitDraw2dWidgetTextPaperSpace::GetFontScale(viewport);
}

void CLitDraw2dWidgetTextPaperSpace::CopyFrom(const CLitModifiable& source) {
    // Text and look are copied only from another text drawable, the widget's part from any source.
    // The layout and the editing flag aren't copied; GetLayout notices by itself when its text or
    // font no longer fits.
    if (const auto* const other = dynamic_cast<const CLitDraw2dWidgetTextPaperSpace*>(&source)) {
        CLitDrawTextBase::CopyFrom(*other);
        LitTextPanelData::operator=(*other);
    }
    CLitDraw2dWidgetPaperSpace::CopyFrom(source);
}

// Layout

const CLitDraw2dWidgetTextPaperSpace::Layout& CLitDraw2dWidgetTextPaperSpace::GetLayout() const {
    // An empty list of lines means that nothing has been laid out yet. The returned reference is
    // to the kept layout, so a later call after a change of text or font overwrites what it refers
    // to.
    if (!m_layout.m_lines.empty() && m_layout.m_text == GetText() &&
        GetFont().IsEqual(m_layout.m_font))
        return m_layout;
    // Replaces the whole layout, which also sets its width back to 0, so that the maximum below
    // starts afresh.
    m_layout = {GetText(), GetFont().m_Font, {GetText(), GetFont()}, {}};
    for (const QString& line : LitTextBlock::SplitLines(GetText())) {
        const auto glyphs =
            LitMake<CLitVectorText>(m_pVornic ? m_pVornic->GetVectorFontServer() : nullptr);
        // The tab stops come from the whole text, but each line is expanded by itself. This
        // happens before measuring, so the widths include the tabs.
        glyphs->SetText(m_layout.m_tabs.Expand(line), GetFont());
        m_layout.m_lines.push_back({glyphs, glyphs->GetAdvance(1)});
        m_layout.m_fWidth = std::max(m_layout.m_fWidth, glyphs->GetAdvance(1));
    }
    return m_layout;
}

QSizeF CLitDraw2dWidgetTextPaperSpace::GetTextSize() const {
    constexpr double DESCENT = 0.2;
    const Layout& layout = GetLayout();
    // Three lines, the widest 10 long, give 10 + 0.4 = 10.4 by 3 + 0.4 + 0.2 = 3.6 lines.
    return {layout.m_fWidth + 2 * MARGIN, double(layout.m_lines.size()) + 2 * MARGIN + DESCENT};
}

float CLitDraw2dWidgetTextPaperSpace::GetFontHeight() const {
    return GetFontPixelSize(m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr) *
           MILLIMETRES_PER_POINT;
}

float CLitDraw2dWidgetTextPaperSpace::GetWidth() const {
    // At a line height of 5 mm, a text 10.4 lines wide makes the panel 52 mm wide. The stored
    // width is left alone and applies again once autofit is off.
    return m_bAutofit ? float(GetTextSize().width()) * GetFontHeight() : m_fWidth;
}

float CLitDraw2dWidgetTextPaperSpace::GetHeight() const {
    return m_bAutofit ? float(GetTextSize().height()) * GetFontHeight() : m_fHeight;
}

QRectF CLitDraw2dWidgetTextPaperSpace::GetPixelRect(const CLitViewport* viewport) const {
    if (!m_bAutofit) return CLitDraw2dWidgetPaperSpace::GetPixelRect(viewport);
    // Only the corner is mapped from the sheet. The size comes from the line height in pixels, so
    // the rectangle fits the text as drawn.
    return {GetMapping(viewport).map(QPointF(GetLeft(), GetTop())),
            GetTextSize() * GetLineHeight(viewport)};
}

QPointF CLitDraw2dWidgetTextPaperSpace::GetLineStart(const CLitViewport& viewport,
                                                     std::size_t line) const {
    const QRectF rect = GetPixelRect(&viewport);
    const double height = GetLineHeight(&viewport), margin = height * MARGIN;
    const double spare = rect.width() - 2 * margin - GetLayout().m_lines.at(line).m_fWidth * height;
    const double indent = m_nAlignment == LIT_LINES_CENTER  ? spare / 2
                          : m_nAlignment == LIT_LINES_RIGHT ? spare
                                                            : 0;
    return rect.topLeft() +
           QPointF(margin + indent, 1.75 * margin + (double(line) + 0.75) * height);
}

bool CLitDraw2dWidgetTextPaperSpace::IsOpaqueAt(const QPointF& point) const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport || m_nBackgroundOpacity > 0 || m_border->m_bBorder || m_bEditing) return true;
    const QRectF rect = GetPixelRect(viewport);
    // The point comes in fractions of the panel's rectangle.
    const QPointF pixel =
        rect.topLeft() + QPointF(point.x() * rect.width(), point.y() * rect.height());
    const double height = GetLineHeight(viewport);
    for (std::size_t line = 0; line < GetLayout().m_lines.size(); ++line) {
        // The box of a line reaches from 0.8 of its height above the base line to 0.2 below. For a
        // base line at 22 and a height of 20 that is 6 to 26.
        const QPointF above = GetLineStart(*viewport, line) - QPointF(0, 0.8 * height);
        const QSizeF size(GetLayout().m_lines[line].m_fWidth * height, height);
        if (QRectF(above, size).contains(pixel)) return true;
    }
    return false;
}

// Drawing

void CLitDraw2dWidgetTextPaperSpace::DrawBody(const CLitViewport& viewport, const QRectF& rect,
                                              const CLitColor& color) {
    // The widget's alpha fades all parts, and the shadow fades with the background as well. The
    // order matters: the text lies over the background and the border over both.
    const float opacity = float(color.m_nAlpha) / 255;
    DrawShadow(viewport, rect, opacity * float(m_nBackgroundOpacity) / 255);
    DrawBackground(rect, color);
    DrawLines(viewport, rect, opacity);
    DrawBorder(rect, opacity);
    if (!m_bEditing) return;
    m_border->ApplyBorderStrokeGL(opacity);
    ApplyColorGL({0, 0, 255, 255}, opacity);
    DrawPoints(GL_LINE_LOOP, GetCorners(rect));
}

void CLitDraw2dWidgetTextPaperSpace::DrawBackground(const QRectF& rect,
                                                    const CLitColor& color) const {
    CLitColor lower = color;
    // Both alphas count: 128 and 128 give 16384 / 255, cut to 64.
    lower.m_nAlpha = std::uint8_t(color.m_nAlpha * m_nBackgroundOpacity / 255);
    // The upper corners are white with the same alpha as the lower ones, so only the colour
    // changes from top to bottom.
    const CLitColor upper = m_bGradient ? CLitColor(255, 255, 255, lower.m_nAlpha) : lower;
    const auto left = float(rect.left()), right = float(rect.right());
    const auto top = float(rect.top()), bottom = float(rect.bottom());
    LitFlatDrawing::DrawShape(
        {{left, top, upper}, {right, top, upper}, {right, bottom, lower}, {left, bottom, lower}});
}

void CLitDraw2dWidgetTextPaperSpace::DrawLines(const CLitViewport& viewport, const QRectF& rect,
                                               float opacity) const {
    const CLitColor& color = GetTextColor();
    const sglVec4f ink = sglVec4f{float(color.m_nRed), float(color.m_nGreen), float(color.m_nBlue),
                                  float(color.m_nAlpha) * opacity} /
                         255.0f;
    const float height = GetLineHeight(&viewport);
    // Saves the clip planes and whether they are enabled. Without the matching pop they would go
    // on cutting whatever is drawn next.
    glPushAttrib(GL_TRANSFORM_BIT);
    if (!m_bAutofit) ClipToTextPanel(rect);
    const Layout& layout = GetLayout();
    for (std::size_t line = 0; line < layout.m_lines.size(); ++line) {
        const QPointF start = GetLineStart(viewport, line);
        // Lines run downwards, so the first one wholly below the panel ends the loop. One line
        // height is allowed for the part above the base line: with the bottom at 100 and a height
        // of 20, a base line at 115 is still drawn and one at 125 isn't.
        if (start.y() - height > rect.bottom()) break;
        glPushMatrix();
        glTranslated(start.x(), start.y(), 0);
        layout.m_lines[line].m_glyphs->DrawSmooth(height, true, 1, ink);
        glPopMatrix();
    }
    glPopAttrib();
}

void CLitDraw2dWidgetTextPaperSpace::DrawRect(const QRectF& rect) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    // A panel without a background is represented by its lines alone, drawn at full opacity. The
    // rectangle is used when a background fills it, or when no viewport is there to place the
    // lines.
    if (m_nBackgroundOpacity > 0 || !viewport)
        CLitDraw2dWidgetPaperSpace::DrawRect(rect);
    else
        DrawLines(*viewport, rect, 1);
}

void CLitDraw2dWidgetTextPaperSpace::DrawHighlight(const CLitDC& dc, const QRectF& rect,
                                                   const CLitColor& color) {
    if (!m_bEditing) CLitDraw2dWidgetPaperSpace::DrawHighlight(dc, rect, color);
}
