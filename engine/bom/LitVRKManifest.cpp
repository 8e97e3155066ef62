/*
 * Fills in and checks a package's manifest. A new one says "unknown" and has an empty checksum, so
 * it matches no file until CodeRef is set.
 */
#include "engine/bom/LitVRKManifest.h"

#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitCrc32.h"

LIT_DEFINE_SETTING(CLitVRKManifest, Text, DocType, "DocType", LIT_NO_GROUP)
LIT_DEFINE_SETTING(CLitVRKManifest, Text, CodeRef, "CodeRef", LIT_NO_GROUP)

CLitVRKManifest::CLitVRKManifest() {
    SetDocType(GetDocTypeName(LIT_DOC_UNKNOWN));
    SetCodeRef({});
}

QString CLitVRKManifest::GetDocTypeName(int kind) {
    switch (kind) {
    case LIT_DOC_2D:
        return QStringLiteral("trellane2D");
    case LIT_DOC_3D:
        return QStringLiteral("trellane3D");
    default:
        return QStringLiteral("unknown");
    }
}

// Existence is tested first, so no checksum is computed for a missing file. The comparison is
// between decimal texts: leading zeros in CodeRef would make it fail.
bool CLitVRKManifest::Matches(const QString& documentFile) const {
    return IsExistingFile(documentFile) &&
           GetCodeRef() == QString::number(Crc32ComputeFile(documentFile));
}
