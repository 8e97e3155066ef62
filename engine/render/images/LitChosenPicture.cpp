#include "engine/render/images/LitChosenPicture.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "Fennix/services/LitCrc32.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QFileInfo>
#include <QImageReader>

#include <algorithm>
#include <map>

namespace {

/// A checksum of the file, and of the style sheets of a drawing.
std::uint32_t ComputeContent(const QString& path) {
    QByteArray sums = QByteArray::number(Crc32ComputeFile(path));
    for (const QString& sheet : LitListStyleSheets(path))
        sums += ' ' + QByteArray::number(Crc32ComputeFile(sheet));
    return Crc32Compute(sums.data(), std::size_t(sums.size()));
}

/// In the work folder, where each picture has a place of its own; empty when there is no room.
QString MakeCopyPlace(const CLitIOManager& io, const QString& path) {
    const QString workFolder = io.GetVornic()->GetWorkFolder();
    const QString folder =
        QStringLiteral("%1/photos_%2").arg(workFolder).arg(ComputeContent(path), 0, 16);
    if (workFolder.isEmpty() || !CLitIO::CreateFolder(folder, true)) return {};
    return folder + u'/' + CLitIO::GetFileName(path);
}

/// Cameras store what they see as they are held, and note how it is to be turned. Documents take
/// such a photo along turned: all that shows it takes the pixels as they are. Empty for others.
QString MakeUprightCopy(const CLitIOManager& io, const QString& path) {
    QImageReader photo(path);
    if (!CLitIO::IsImageFileExtension(path) || photo.format() != "jpeg" ||
        photo.transformation() == QImageIOHandler::TransformationNone)
        return {};
    photo.setAutoTransform(true);
    const QString copy = MakeCopyPlace(io, path);
    constexpr int goodQuality = 95;
    return !copy.isEmpty() && photo.read().save(copy, "JPEG", goodQuality) ? copy : QString();
}

/// The document's package holds something else than the file, or a style sheet of it, does by now.
bool IsSavedOtherwise(CLitIOManager& io, const QString& path) {
    return std::ranges::any_of(
        QStringList(path) + LitListStyleSheets(path),
        [&io](const QString& file) { return io.GetPackedFiles().HoldsOther(file, file); });
}

} // namespace

QString LitCopyPicture(const CLitIOManager& io, const QString& path) {
    const QString copy = MakeCopyPlace(io, path);
    if (copy.isEmpty() || !CLitIO::CopyFile(path, copy)) return {};
    std::map<QString, QString> names;
    for (const QString& sheet : LitListStyleSheets(path))
        names[sheet] = sheet;
    const QDir folder(LitGetRealPath(CLitIO::GetFolder(path)));
    for (const QString& sheet : LitListOwnStyleSheets(path)) {
        const QString name = folder.relativeFilePath(LitGetRealPath(sheet));
        const QString place = CLitIO::GetFolder(copy) + u'/' + name;
        if (!CLitIO::CreateFolder(CLitIO::GetFolder(place), true) ||
            !CLitIO::CopyFile(sheet, place))
            return {};
        names[sheet] = name;
    }
    const QByteArray text = names.empty() ? QByteArray() : LitRenameStyleSheets(path, names);
    return text.isEmpty() || platform::saveFile(copy, text) ? copy : QString();
}

QString LitSetChosenPicture(CLitIOManager& io, QString& path) {
    QString former = io.FindResourceFile(path);
    const QFileInfo place(path);
    const bool isChosen = place.isAbsolute() && place.isFile();
    // The package keeps the picture with which it was saved.
    if (isChosen && former == path && IsSavedOtherwise(io, path))
        io.SetResource(path, former = io.FindAsShown(path, path));
    const QString upright = MakeUprightCopy(io, isChosen ? path : former);
    if (isChosen && former != path) {
        if (ComputeContent(former) == ComputeContent(upright.isEmpty() ? path : upright))
            return former;
        if (const QString copy = upright.isEmpty() ? LitCopyPicture(io, path) : upright;
            !copy.isEmpty())
            return path = copy;
    }
    io.SetChosenFile(path);
    if (!upright.isEmpty()) io.SetResource(path, upright);
    return former;
}

bool LitTakesPicture(const CLitVornic& core, QString& path) {
    if (path.isEmpty() || path.contains(u"%QM%")) return true;
    CLitIOManager& io = *core.GetIOManager();
    if (path.contains(u"://")) {
        io.GetFileOrigins().AddChosen(path);
        return true;
    }
    const QString former = LitSetChosenPicture(io, path);
    const QString file = LitFindPicture(io, path, LIT_MISSING_IGNORED);
    if (!LitMake<CLitImage>()->LoadFile(file, true)) {
        io.SetResource(path, former);
        return false;
    }
    io.GetFileOrigins().AddChosen(file);
    for (const QString& name : {path, file})
        core.GetTextureManager()->RefreshImage(name);
    return true;
}
