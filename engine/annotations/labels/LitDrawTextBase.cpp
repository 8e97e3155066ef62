/*
 * Keeps a label's text, font and colours, and converts the font's size between points, sheet and
 * device pixels. Changed text or font marks the layout as outdated for the subclass.
 */
#include "engine/annotations/labels/LitDrawTextBase.h"

#include "engine/paper/LitPaperOutputManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewport.h"

#include <QGuiApplication>
#include <QScreen>

void CLitDrawTextBase::SetText(const QString& text) {
    if (text == m_strText) return;
    m_strText = text;
    m_bLayoutDirty = true;
}

void CLitDrawTextBase::SetFont(const CLitLogFont& font) {
    if (font == m_font) return;
    m_font = font;
    m_bLayoutDirty = true;
}

// SetFont is virtual, so a subclass drops its own cached measures here, too.
void CLitDrawTextBase::CopyFrom(const CLitDrawTextBase& source) {
    m_pOwner = source.m_pOwner;
    SetText(source.m_strText);
    m_textColor = source.m_textColor;
    SetFont(source.m_font);
    m_bkColor = source.m_bkColor;
    m_bPixelSize = source.m_bPixelSize;
}

float CLitDrawTextBase::GetFontScale(const CLitViewport* viewport) const {
    if (!m_pOwner || m_pOwner->IsPublished() || !viewport) return 1;
    constexpr double POINTS_PER_INCH = 72, USUAL_RESOLUTION = 96;
    const QScreen* const screen = QGuiApplication::primaryScreen();
    const double resolution = screen ? screen->logicalDotsPerInchY() : USUAL_RESOLUTION;
    // At 96 dots per inch and a pixel ratio of 2 a point has 96 / 72 * 2 = 2.67 pixels. Their
    // length on the sheet in millimetres, divided by that of a point, is the scale.
    const double pixelsPerPoint = resolution / POINTS_PER_INCH * viewport->GetPixelRatio();
    return float(CLitPaperOutputManager::ScreenToPaperLength(viewport, pixelsPerPoint)) /
           MILLIMETRES_PER_POINT;
}

float CLitDrawTextBase::GetFontPixelSize(const CLitViewport* viewport) const {
    const float size = float(m_font.GetPointSize()) * GetFontScale(viewport);
    return viewport && !m_bPixelSize ? size * float(viewport->GetHighResLineScale()) : size;
}

float CLitDrawTextBase::GetLineHeight(const CLitViewport* viewport) const {
    // A size of 12 points is 12 * 0.3527 = 4.23 mm on the sheet before it becomes pixels.
    return CLitPaperOutputManager::PaperToScreenLength(viewport, GetFontPixelSize(viewport) *
                                                                     MILLIMETRES_PER_POINT);
}
