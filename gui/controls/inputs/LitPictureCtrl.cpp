#include "gui/controls/inputs/LitPictureCtrl.h"

#include <QStyleOption>
#include <QStylePainter>

CLitPictureCtrl::CLitPictureCtrl(QWidget* parent) : QWidget(parent) { hide(); }

bool CLitPictureCtrl::SetPicturePath(const QString& path) {
    m_picture = QPixmap(path);
    setHidden(m_picture.isNull());
    update();
    return !m_picture.isNull();
}

void CLitPictureCtrl::paintEvent(QPaintEvent*) {
    if (m_picture.isNull()) return;
    QPixmap fitted = m_picture.scaled(size() * devicePixelRatio(), Qt::KeepAspectRatio,
                                      Qt::SmoothTransformation);
    QStyleOption option;
    option.initFrom(this);
    if (!isEnabled()) fitted = style()->generatedIconPixmap(QIcon::Disabled, fitted, &option);
    fitted.setDevicePixelRatio(devicePixelRatio());
    QStylePainter(this).drawItemPixmap(rect(), Qt::AlignCenter, fitted);
}
