/*
 * Turns a path into a pixmap once and scales that original anew at each paint, so repeated
 * resizing costs no sharpness.
 */
#include "gui/controls/inputs/LitPictureCtrl.h"

#include "engine/render/images/LitImage.h"
#include "Fennix/services/FennixGUIServices.h"

#include <QPointer>
#include <QStyleOption>
#include <QStylePainter>

CLitPictureCtrl::CLitPictureCtrl(QWidget* parent) : QWidget(parent) { hide(); }

void CLitPictureCtrl::SetPicturePath(const QString& path) {
    const CLitURI address(path);
    CFennixGUIServices* const services = CFennixGUIServices::Instance();
    // The call goes on without waiting for the copy, whose path comes back through this same
    // method; the QPointer covers a control that has been deleted by then.
    if (services && address.GetKind() == LIT_URI_URL)
        services->FetchLater(address, [self = QPointer(this)](const QString& copy) {
            if (self && !copy.isEmpty()) self->SetPicturePath(copy);
        });
    CLitImage image;
    image.LoadFile(path, false);
    m_picture = QPixmap::fromImage(image.ToBitmap());
    setHidden(m_picture.isNull());
    update();
}

void CLitPictureCtrl::paintEvent(QPaintEvent*) {
    if (m_picture.isNull()) return;
    // Scaled in device pixels: at a ratio of 2, a control of 160 by 60 gets up to 320 by 120
    // pixels, and setting the ratio below brings the drawn size back.
    QPixmap fitted = m_picture.scaled(size() * devicePixelRatio(), Qt::KeepAspectRatio,
                                      Qt::SmoothTransformation);
    QStyleOption option;
    option.initFrom(this);
    if (!isEnabled()) fitted = style()->generatedIconPixmap(QIcon::Disabled, fitted, &option);
    fitted.setDevicePixelRatio(devicePixelRatio());
    QStylePainter(this).drawItemPixmap(rect(), Qt::AlignCenter, fitted);
}
