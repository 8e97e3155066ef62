/*
 * Keeps small JPEG pictures of views in files and ties each one to a state of its view by a text
 * inside the image. Reading accepts a file only if that text equals the view's m_pictureState.
 * Dropping gives the view a new state, so that files written before stop matching. What was read
 * keeps the bytes of its file, and writing puts these back without encoding them again.
 */
#include "engine/views/LitViewPicture.h"

#include "engine/document/core/LitVornic.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropPropertySet.h"
#include "Fennix/property/LitPropString.h"
#include "platform/SafeFile.h"

#include <QBuffer>
#include <QFile>
#include <QImage>

#include <typeinfo>

namespace {

const QString STATE = QStringLiteral("PictureState");

/// As it was read. Copies, which get marks, are ordinary pictures.
class FilePicture : public CLitBufferColor {
public:
    FilePicture(const QImage& image, const QByteArray& file)
        : CLitBufferColor(image), m_file(file) {}

    // The bytes stay in memory beside the decoded pixels, so both count.
    std::size_t GetMemoryUsage() const override {
        return CLitBufferColor::GetMemoryUsage() + std::size_t(m_file.size());
    }
    // Copies the base part alone. A copy that kept m_file would be written with the old bytes, and
    // what was drawn on it since would be lost.
    CLitBufferColor* Clone() const override { return new CLitBufferColor(*this); }

    const QByteArray m_file;
};

} // namespace

LitRef<CLitBufferColor> LitReadViewPicture(const CLitView& view, const QString& path) {
    QFile file(path);
    if (path.isEmpty() || !file.open(QFile::ReadOnly)) return nullptr;
    const QByteArray content = file.readAll();
    const QImage image = QImage::fromData(content);
    // An image without the text gives an empty string, which matches only a view whose state is
    // empty, too.
    if (image.isNull() || image.text(STATE) != view.m_pictureState) return nullptr;
    return LitMake<FilePicture>(image, content);
}

bool LitWriteViewPicture(const CLitView& view, const CLitBufferColor& picture,
                         const QString& path) {
    if (const auto* const read = dynamic_cast<const FilePicture*>(&picture))
        return platform::saveFile(path, read->m_file);
    // Those made for dense screens are larger than files have them.
    constexpr QSize STORED(128, 100);
    // boundedTo takes the smaller value of each side, so the size stays equal only if both sides
    // fit: 128 x 100 is stored as it is, while 200 x 80 becomes 128 x 80 and is scaled.
    const bool fits = picture.GetSize().boundedTo(STORED) == picture.GetSize();
    QImage image = fits ? picture.ToImage() : picture.ScaledToFit(STORED)->ToImage();
    if (!view.m_pictureState.isEmpty()) image.setText(STATE, view.m_pictureState);
    constexpr int QUALITY = 92;
    QBuffer file;
    // The picture is encoded in memory first: if that fails, nothing is written to the path.
    return file.open(QIODevice::WriteOnly) && image.save(&file, "jpg", QUALITY) &&
           platform::saveFile(path, file.data());
}

void LitDropViewPicture(CLitView& view) {
    view.SetThumbnail(nullptr, false);
    view.m_pictureState = NewIdString();
    // A view may be without a document or viewport manager; then there is no list of thumbnails to
    // mark as outdated.
    if (const CLitVornic* const core = view.GetVornic(); core && core->GetViewportManager())
        core->GetViewportManager()->m_bThumbnailsValid = false;
}

bool LitShowsInPicture(const CLitModifiable& object, const CLitProperty& value) {
    // The names of all lines in the bill of materials are one value, which every view has.
    if (dynamic_cast<const CLitPropPropertySet*>(&value)) return false;
    const auto* const part = dynamic_cast<const CLitKAssyGroup*>(&object);
    // The exact type counts here: a value of a class derived from CLitPropString still shows in
    // the picture.
    return !part || part->IsSpecialActor() || typeid(value) != typeid(CLitPropString);
}
