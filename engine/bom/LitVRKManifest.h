#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Tells which kind of document a package holds, with a checksum of the document file.
class CLitVRKManifest : public CLitPropertySet {
public:
    enum Kind { LIT_DOC_UNKNOWN = 0, LIT_DOC_2D = 1, LIT_DOC_3D = 2 };

    CLitVRKManifest();

    /// The value of "DocType" for a kind.
    static QString GetDocTypeName(int kind);
    LIT_DECLARE_SETTING(Text, DocType)
    /// The CRC-32 of the document file, in decimal.
    LIT_DECLARE_SETTING(Text, CodeRef)

    /// True when the file exists and has the manifest's checksum.
    bool Matches(const QString& documentFile) const;
};
