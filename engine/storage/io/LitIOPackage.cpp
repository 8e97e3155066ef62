/*
 * Takes single entries out of packages into the work folder through CLitVRKReader::UnpackEntry,
 * passing no password. One function tells the user about a wrong password or damage and returns
 * only success, the other stays silent and returns the unpacked picture's path.
 */
#include "engine/storage/io/LitIO.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/package/LitVRKPackage.h"

#include "platform/Prompts.h"
#include "platform/Texts.h"

bool CLitIO::ExtractFromPackage(const QString& package, const QString& entry) {
    QString path;
    switch (CLitVRKReader::UnpackEntry(
        package, entry, CLitPreferences::GetInstance().GetPathFolderWork(), {}, path)) {
    case CLitVRKReader::LIT_UNPACKED:
        return true;
    case CLitVRKReader::LIT_WRONG_PASSWORD:
        platform::tell(platform::text(71111));
        return false;
    case CLitVRKReader::LIT_DAMAGED:
        platform::tell(platform::text(71112));
        return false;
    // Other failures return false without a message here.
    default:
        return false;
    }
}

QString CLitIO::GetDocumentPreviewImage(const QString& path) {
    if (path.isEmpty()) return {};
    QString archive = FindPath(RemoveExtension(path) + '.' + GetPackageExtension());
    QString entry = QString::fromUtf16(LIT_ENTRY_PICTURE);
    if (archive.isEmpty()) {
        // Without a package of the same name, the picture comes from a shared archive: for
        // "a/plan.x" that is the entry "plan.bmp".
        archive = GetSpecialFolder() + "thumbnails.svi";
        entry = GetFileTitle(path) + ".bmp";
        if (!PathExists(archive)) return {};
    }
    // Nobody has asked for it: where there is none to be had, as in a locked package, nothing is
    // said.
    QString picture;
    return CLitVRKReader::UnpackEntry(archive, entry,
                                      CLitPreferences::GetInstance().GetPathFolderWork(), {},
                                      picture) == CLitVRKReader::LIT_UNPACKED
               ? picture
               : QString();
}
