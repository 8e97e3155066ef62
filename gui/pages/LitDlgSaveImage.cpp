#include "gui/pages/LitDlgSaveImage.h"

#include "gui/pages/LitVornicTreePropSheetCtrl.h"
#include "platform/Texts.h"

namespace {

constexpr int TEXT_SAVE_IMAGE_AS = 76102, TEXT_BITMAP_FILTER = 76103, TEXT_JPEG_FILTER = 76104;
constexpr int JPEG_FILTER_INDEX = 2;
constexpr int IMAGE_OPTIONS_HEIGHT = 170;

} // namespace

CLitDlgSaveImage::CLitDlgSaveImage(const QString& proposedPath, QWidget* owner)
    : CLitFileDialog(
          {.task = platform::FileTask::Save,
           .filter = QStringLiteral("%1|*.bmp|%2|*.jpg; *.jpeg; *.jpe|")
                         .arg(platform::text(TEXT_BITMAP_FILTER), platform::text(TEXT_JPEG_FILTER)),
           .filterIndex = JPEG_FILTER_INDEX,
           .title = platform::text(TEXT_SAVE_IMAGE_AS),
           .path = proposedPath,
           .owner = owner}) {
    m_nOptionsHeight = IMAGE_OPTIONS_HEIGHT;
}

void CLitDlgSaveImage::OnInitDialog(QFileDialog& dialog) {
    SetOptionsPanel(CLitVornicTreePropSheetCtrl::MakeOptionsPanel(LitPageContext::Document,
                                                                  LIT_PAGES_IMAGE, GetVornic()));
    CLitFileDialog::OnInitDialog(dialog);
}
