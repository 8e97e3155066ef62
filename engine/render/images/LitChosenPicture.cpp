#include "engine/render/images/LitChosenPicture.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"

#include <QFileInfo>
#include <QImageReader>

namespace {

/// Cameras store what they see as they are held, and note how it is to be turned. Documents take
/// such a photo along turned: all that shows it takes the pixels as they are. Empty for others.
QString MakeUprightCopy(CLitIOManager& io, const QString& path) {
    QImageReader photo(path);
    if (!CLitIO::IsImageFileExtension(path) || photo.format() != "jpeg" ||
        photo.transformation() == QImageIOHandler::TransformationNone)
        return {};
    photo.setAutoTransform(true);
    const QString workFolder = io.GetVornic()->GetWorkFolder();
    if (workFolder.isEmpty()) return {};
    // The same place for the same photo, so that a corrected one replaces it.
    const QFileInfo original(path);
    const QString folder =
        QStringLiteral("%1/photos_%2").arg(workFolder).arg(qHash(original.absolutePath()), 0, 16);
    const QString copy = folder + u'/' + original.fileName();
    constexpr int goodQuality = 95;
    if (!CLitIO::CreateFolder(folder, true) || !photo.read().save(copy, "JPEG", goodQuality))
        return {};
    return copy;
}

} // namespace

QString LitSetChosenPicture(CLitIOManager& io, const QString& path) {
    const QString former = io.SetChosenFile(path);
    if (const QString copy = MakeUprightCopy(io, io.FindResourceFile(path)); !copy.isEmpty())
        io.SetResource(path, copy);
    return former;
}

bool LitTakesPicture(const CLitVornic& core, const QString& path) {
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
