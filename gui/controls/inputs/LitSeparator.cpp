/*
 * Paints one-pixel lines, either alone or behind the text of a label or check box, whose base
 * class paints first and whose size hint tells where the line may begin.
 */
#include "gui/controls/inputs/LitSeparator.h"

#include "gui/controls/frame/LitColors.h"

#include <QPainter>

namespace {

constexpr int HEADING_LINE_GAP = 8;

void StyleAsHeading(QWidget& widget) {
    QFont font = widget.font();
    font.setWeight(QFont::DemiBold);
    widget.setFont(font);
    QPalette palette = widget.palette();
    // The disabled group keeps its own colour, so a heading that is switched off still looks
    // greyed.
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive})
        palette.setColor(group, QPalette::WindowText, GetHeadingColor());
    widget.setPalette(palette);
    widget.setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void DrawLineFrom(QWidget& widget, int left) {
    // A text that takes the whole width leaves no room for a line.
    if (left >= widget.width()) return;
    QPainter(&widget).fillRect(left, widget.height() / 2, widget.width() - left, 1,
                               GetBarCaptionColor());
}

} // namespace

void CSeparator::paintEvent(QPaintEvent*) {
    // A square counts as horizontal.
    if (width() >= height()) return DrawLineFrom(*this, 0);
    QPainter(this).fillRect(width() / 2, 0, 1, height(), GetBarCaptionColor());
}

CStaticSeparator::CStaticSeparator(const QString& text, QWidget* parent) : QLabel(text, parent) {
    setTextFormat(Qt::PlainText);
    StyleAsHeading(*this);
}

void CStaticSeparator::paintEvent(QPaintEvent* event) {
    QLabel::paintEvent(event);
    // The size hint is the width that the text needs, not the label's actual one: with a hint of
    // 60 the line starts at 68.
    DrawLineFrom(*this, sizeHint().width() + HEADING_LINE_GAP);
}

CCheckBoxSeparator::CCheckBoxSeparator(const QString& text, QWidget* parent)
    : QCheckBox(text, parent) {
    StyleAsHeading(*this);
}

void CCheckBoxSeparator::paintEvent(QPaintEvent* event) {
    QCheckBox::paintEvent(event);
    DrawLineFrom(*this, sizeHint().width() + HEADING_LINE_GAP);
}
