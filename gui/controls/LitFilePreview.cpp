/*
 * Adds a picture of the selected file to the right-hand side of a file dialog. Each change of the
 * current file runs the same lambda, which loads an image file itself or the preview image of a
 * document and fits it to the label. Without a picture the label is hidden.
 */
#include "gui/controls/LitFilePreview.h"

#include "engine/storage/LitIO.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QPixmap>

namespace {

constexpr QSize PREVIEW_SIZE(240, 180);
constexpr QSize DIALOG_SIZE(960, 520);

QPixmap GetPreview(const QString& path, qreal ratio) {
    if (!QFileInfo(path).isFile()) return {};
    const QString picture =
        CLitIO::IsImageFileExtension(path) ? path : CLitIO::GetDocumentPreviewImage(path);
    const QPixmap pixmap(picture);
    if (pixmap.isNull()) return {};
    // The pixmap is made in device pixels. At ratio 2 the limit is 480 x 360, so a picture of 1000
    // x 500 becomes 480 x 240 and takes 240 x 120 in the label.
    const QSize size = PREVIEW_SIZE * ratio;
    QPixmap scaled = pixmap.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    scaled.setDevicePixelRatio(ratio);
    return scaled;
}

} // namespace

void AddFilePreview(QFileDialog& dialog) {
    auto* const grid = qobject_cast<QGridLayout*>(dialog.layout());
    if (!grid) return;
    auto* const preview = new QLabel(&dialog);
    preview->setFixedWidth(PREVIEW_SIZE.width());
    preview->setMinimumHeight(PREVIEW_SIZE.height());
    preview->setAlignment(Qt::AlignCenter);
    grid->addWidget(preview, 0, grid->columnCount(), grid->rowCount(), 1);
    const auto show = [preview](const QString& path) {
        const QPixmap picture = GetPreview(path, preview->devicePixelRatio());
        preview->setPixmap(picture);
        preview->setVisible(!picture.isNull());
    };
    QObject::connect(&dialog, &QFileDialog::currentChanged, preview, show);
    // Without a selection, value(0) gives an empty path, which is no file, so the label starts
    // hidden.
    show(dialog.selectedFiles().value(0));
    dialog.resize(dialog.sizeHint().expandedTo(DIALOG_SIZE));
}
