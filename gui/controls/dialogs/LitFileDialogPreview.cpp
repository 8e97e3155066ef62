/*
 * Adds a check box and a picture in a new column of the file dialog, and keeps the picture in step
 * with the selection. A change of name or folder goes to Select, which makes an empty path of
 * whatever isn't a file and ignores repeats, then through OnFileNameChange to UpdatePreview.
 * Turning the box on or off leads straight to UpdatePreview.
 */
#include "gui/controls/dialogs/LitFileDialogPreview.h"

#include "engine/render/images/LitImage.h"
#include "engine/storage/io/LitIO.h"
#include "gui/controls/dialogs/LitControlIds.h"
#include "platform/Texts.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

namespace {

constexpr int TEXT_PREVIEW = 13503;
constexpr QSize FILE_PREVIEW_SIZE(130, 130);

QPixmap ReadFilePreview(const QString& path) {
    if (path.isEmpty()) return {};
    if (CLitIO::IsImageFileExtension(path)) {
        CLitImage image;
        image.LoadFile(path, false, true);
        return QPixmap::fromImage(image.ToBitmap());
    }
    const QString extracted = CLitIO::GetDocumentPreviewImage(path);
    if (extracted.isEmpty()) return {};
    // All documents' pictures have one name, under which a pixmap would be cached.
    const QImage picture(extracted);
    // The picture is in memory by now, so the extracted file is no longer needed.
    CLitIO::DeleteFile(extracted);
    return QPixmap::fromImage(picture);
}

} // namespace

void CLitFileDialogPreview::OnInitDialog(QFileDialog& dialog) {
    auto* const box = NewControl<QCheckBox>(ID_PREVIEW, platform::text(TEXT_PREVIEW));
    box->setChecked(m_bPreview);
    QObject::connect(box, &QCheckBox::toggled, [this](bool on) {
        m_bPreview = on;
        UpdatePreview();
    });
    m_pPicture = NewControl<QLabel>(ID_PICTURE);
    m_pPicture->setFrameShape(QFrame::StyledPanel);
    m_pPicture->setAlignment(Qt::AlignCenter);
    // The frame lies inside the label's size. With a frame width of 1 the label is 132 wide, which
    // leaves 130 for the picture.
    m_pPicture->setFixedSize(FILE_PREVIEW_SIZE + 2 * QSize(1, 1) * m_pPicture->frameWidth());

    auto& grid = dynamic_cast<QGridLayout&>(*dialog.layout());
    // The column is added before the base class adds its rows, so that the options panel, which
    // spans all columns, also runs below the picture.
    const int column = grid.columnCount();
    grid.addWidget(box, 0, column);
    grid.addWidget(m_pPicture, 1, column, Qt::AlignTop);
    CLitFileDialog::OnInitDialog(dialog);
    // Has to follow the base class, which sets the size: a width of 820 becomes 950.
    dialog.resize(dialog.size() + QSize(FILE_PREVIEW_SIZE.width(), 0));

    // The field follows the list's selection, so it stands for both.
    const auto follow = [this, &dialog] { Select(dialog.selectedFiles().value(0)); };
    // Queued, so that the dialog has finished its own change before selectedFiles is asked.
    if (auto* const name = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")))
        QObject::connect(name, &QLineEdit::textChanged, m_pPicture, follow, Qt::QueuedConnection);
    QObject::connect(&dialog, &QFileDialog::directoryEntered, m_pPicture, follow,
                     Qt::QueuedConnection);
    // Not through Select, which would return early without a selected file, while OnFileNameChange
    // has to run at each opening.
    m_strSelected = QFileInfo(m_prompt.path).isFile() ? m_prompt.path : QString();
    OnFileNameChange();
}

void CLitFileDialogPreview::Select(const QString& path) {
    const QString file = QFileInfo(path).isFile() ? path : QString();
    if (file == m_strSelected) return;
    m_strSelected = file;
    OnFileNameChange();
}

void CLitFileDialogPreview::OnFileNameChange() { UpdatePreview(); }

void CLitFileDialogPreview::UpdatePreview() {
    // Pictures are only made smaller: 260 by 130 becomes 130 by 65, and a small one keeps its
    // size.
    QPixmap picture = m_bPreview ? ReadFilePreview(m_strSelected) : QPixmap();
    if (picture.width() > FILE_PREVIEW_SIZE.width() ||
        picture.height() > FILE_PREVIEW_SIZE.height())
        picture = picture.scaled(FILE_PREVIEW_SIZE, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    m_pPicture->setPixmap(picture);
}
