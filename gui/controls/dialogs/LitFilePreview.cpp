/*
 * Puts a picture beside the files of a Qt file dialog. AddFilePreview shows the file selected at
 * the start, then follows currentChanged; GetPreview loads an image file directly, or for a
 * document the picture that CLitIO names. The label is hidden while there is nothing to show.
 */
#include "gui/controls/dialogs/LitFilePreview.h"

#include "engine/storage/io/LitIO.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QPixmap>
#include <QSplitter>
#include <QTreeView>

namespace {

constexpr QSize PREVIEW_SIZE(240, 180);
constexpr QSize DIALOG_SIZE(960, 520);
constexpr int PLACES_WIDTH = 140;
/// Name, size, type, date.
constexpr int COLUMN_WIDTHS[] = {400, 90, 110, 160};

QPixmap GetPreview(const QString& path, qreal ratio) {
    if (!QFileInfo(path).isFile()) return {};
    const QString picture =
        CLitIO::IsImageFileExtension(path) ? path : CLitIO::GetDocumentPreviewImage(path);
    const QPixmap pixmap(picture);
    if (pixmap.isNull()) return {};
    // Scaled in device pixels: at a ratio of 2 the picture fits into 480 by 360, and
    // setDevicePixelRatio makes that take up 240 by 180 on the dialog.
    const QSize size = PREVIEW_SIZE * ratio;
    QPixmap scaled = pixmap.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    scaled.setDevicePixelRatio(ratio);
    return scaled;
}

} // namespace

void AddFilePreview(QFileDialog& dialog) {
    auto* const grid = qobject_cast<QGridLayout*>(dialog.layout());
    // A native dialog has no such layout and stays as it is.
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
    // currentChanged doesn't report a file that was selected before the connection.
    show(dialog.selectedFiles().value(0));
    if (auto* const files = dialog.findChild<QTreeView*>())
        for (int column = 0; column < int(std::size(COLUMN_WIDTHS)); ++column)
            files->setColumnWidth(column, COLUMN_WIDTHS[column]);
    if (auto* const splitter = dialog.findChild<QSplitter*>())
        splitter->setSizes({PLACES_WIDTH, DIALOG_SIZE.width() - PLACES_WIDTH});
    dialog.resize(dialog.sizeHint().expandedTo(DIALOG_SIZE));
}
