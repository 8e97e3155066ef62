/*
 * Labels that take their text literally, and a band that lays out an icon and a title in a row
 * over an optional gradient.
 */
#include "gui/controls/inputs/LitStatic.h"

#include "gui/controls/frame/LitColors.h"

#include <QHBoxLayout>
#include <QPainter>

CLitStatic::CLitStatic(const QString& text, QWidget* parent) : QLabel(text, parent) {
    // Otherwise QLabel would guess, and a text with tags would be shown as rich text.
    setTextFormat(Qt::PlainText);
}

CLitGradientStatic::CLitGradientStatic(int iconSize, QWidget* parent)
    : QWidget(parent),
      m_pIcon(new QLabel(this)),
      m_pText(new CLitStatic({}, this)),
      m_nIconSize(iconSize) {
    QFont title = m_pText->font();
    title.setWeight(QFont::DemiBold);
    m_pText->setFont(title);
    // Hidden children take no room in the layout, so each part appears only once it has content.
    m_pIcon->hide();
    m_pText->hide();
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(14, 6, 14, 6);
    row->setSpacing(iconSize / 2);
    row->addWidget(m_pIcon);
    // The stretch gives the title all the width that the icon leaves.
    row->addWidget(m_pText, 1);
}

void CLitGradientStatic::SetText(const QString& text) {
    m_pText->setText(text);
    m_pText->setHidden(text.isEmpty());
}

void CLitGradientStatic::SetIcon(const QIcon& icon) {
    m_pIcon->setPixmap(icon.pixmap(QSize(m_nIconSize, m_nIconSize), devicePixelRatio()));
    m_pIcon->setHidden(icon.isNull());
}

void CLitGradientStatic::paintEvent(QPaintEvent*) {
    // Nothing painted here means that the parent's background shows through.
    if (!m_bGradient) return;
    QLinearGradient gradient(0, 0, width(), 0);
    gradient.setColorAt(0, GetGridLineColor());
    gradient.setColorAt(1, GetDialogBackgroundColor());
    QPainter(this).fillRect(rect(), gradient);
}
