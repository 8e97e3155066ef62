/*
 * Asks where to save an image and at what scale. The options page works on the document's current
 * image profile, so DoModal lends it that profile's resolution type for the length of the dialog,
 * turns the choice into m_nScale and puts the old type back. An accepted extension goes into the
 * GUI settings, from which the constructor preselects the type next time.
 */
#include "gui/pages/LitDlgSaveImage.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/pages/LitVornicTreePropSheetCtrl.h"
#include "platform/Texts.h"

#include <QFileInfo>
#include <QHash>
#include <QImageWriter>

namespace {

constexpr int TEXT_SAVE_IMAGE_AS = 76102, TEXT_BITMAP_FILTER = 76103, TEXT_JPEG_FILTER = 76104,
              TEXT_PNG_FILTER = 71160, TEXT_RGB_FILTER = 71110;
constexpr int IMAGE_OPTIONS_HEIGHT = 170;

/// Its place in the dialog's list of types, from 1; 0 for others.
int FindImageType(const QString& extension) {
    // The numbers must follow the order of the filter in the constructor: bitmap, JPEG, PNG, RGB.
    // The three JPEG spellings share place 2. Keys are in lower case because the lookup converts
    // to it, so "PNG" gives 3.
    static const QHash<QString, int> s_types{{"bmp", 1}, {"jpg", 2}, {"jpeg", 2},
                                             {"jpe", 2}, {"png", 3}, {"rgb", 4}};
    return s_types.value(extension.toLower());
}

QStringList ListWrittenExtensions() {
    QStringList extensions{"rgba", "sgi"};
    for (const QByteArray& format : QImageWriter::supportedImageFormats())
        extensions << QString::fromLatin1(format);
    return extensions;
}

} // namespace

CLitDlgSaveImage::CLitDlgSaveImage(const QString& proposedPath, QWidget* owner)
    : CLitFileDialog(
          {.task = platform::FileTask::Save,
           .filter = QStringLiteral("%1|*.bmp|%2|*.jpg; *.jpeg; *.jpe|%3|*.png|%4|*.rgb|")
                         .arg(platform::text(TEXT_BITMAP_FILTER), platform::text(TEXT_JPEG_FILTER),
                              platform::text(TEXT_PNG_FILTER), platform::text(TEXT_RGB_FILTER)),
           .filterIndex = FindImageType(CLitGUISettings::Instance().GetImageExtension()),
           .title = platform::text(TEXT_SAVE_IMAGE_AS),
           .path = proposedPath,
           .otherExtensions = ListWrittenExtensions(),
           .owner = owner}) {
    m_nOptionsHeight = IMAGE_OPTIONS_HEIGHT;
}

bool CLitDlgSaveImage::DoModal() {
    CLitImageManager* const images = GetVornic() ? GetVornic()->GetImageManager() : nullptr;
    CLitImageProperties* const settings = images ? images->GetCurrentProfile() : nullptr;
    // Without a profile there is nothing to lend, and m_nScale keeps its value, 1 at first.
    if (!settings) return CLitFileDialog::DoModal();
    // The page edits the document's.
    const std::uint32_t former = settings->GetImageResolutionType();
    // Every image starts at type 0, which is scale 1, whatever the profile held.
    settings->SetImageResolutionType(0);
    const bool chosen = CLitFileDialog::DoModal();
    // The type is an exponent: 0 gives 1, 1 gives 2, 2 gives 4. It has to be read before the
    // former type returns.
    m_nScale = 1 << settings->GetImageResolutionType();
    // Done after Cancel too, so the choice doesn't stay in the document.
    settings->SetImageResolutionType(former);
    return chosen;
}

void CLitDlgSaveImage::OnInitDialog(QFileDialog& dialog) {
    SetOptionsPanel(CLitVornicTreePropSheetCtrl::MakeOptionsPanel(LitPageContext::Document,
                                                                  LIT_PAGES_IMAGE, GetVornic()));
    CLitFileDialog::OnInitDialog(dialog);
}

bool CLitDlgSaveImage::OnFileNameOK() {
    if (!CLitFileDialog::OnFileNameOK()) return false;
    const QString extension = QFileInfo(GetPathName()).suffix();
    // Place 0 means an extension outside the four types, which leaves the remembered one as it
    // was.
    if (FindImageType(extension)) CLitGUISettings::Instance().SetImageExtension(extension);
    return true;
}
