#pragma once

#include <QString>

#include <cstdint>

/// What an author asks of those who open a document: to see a picture and to agree to a text.
struct LitSignature {
    enum Mode : std::uint32_t { LIT_AGREEMENT_ASK, LIT_AGREEMENT_SHOW, LIT_AGREEMENT_HIDE };

    bool m_bOn = false;
    QString m_picturePath;
    /// Line breaks are "#@".
    QString m_text;
    std::uint32_t m_nMode = LIT_AGREEMENT_SHOW;
    std::uint32_t m_nCheck = 0;

    bool operator==(const LitSignature&) const = default;
};

/// Bits of a document's rights word.
enum LitDocumentRights : std::uint32_t {
    LIT_RIGHT_ANNOTATIONS = 0x1,
    LIT_RIGHT_CUTTING_PLANES = 0x2,
    LIT_RIGHT_SAVE = 0x4,
    LIT_RIGHT_CLASHES = 0x8,
    LIT_RIGHT_INTEGRATION = 0x10,
    LIT_RIGHT_TREES = 0x20,
    LIT_RIGHT_SIMULATION = 0x40,
    LIT_RIGHT_LOAD_ON_DEMAND = 0x80,
    LIT_RIGHT_BOM = 0x100,
    LIT_RIGHT_FREEZE_PUBLICATION = 0x400,
    /// With LIT_RIGHT_SAVE: parts can't be removed.
    LIT_RIGHT_KEEP_PARTS = 0x800,
    LIT_RIGHT_KEEP_ACTORS = 0x4000,
    LIT_RIGHTS_DEFAULT = 0x1FF,
};

/// Rights and signature of a document, which travel in its geometry file.
struct LitDocumentRecord {
    std::uint32_t m_nRights = 0;
    /// The file had a rights word.
    bool m_bHasRights = false;
    LitSignature m_signature;
    /// The signature at the time of loading.
    LitSignature m_loadedSignature;
    /// The signature isn't what its check value was made from.
    bool m_bSignatureModified = false;
};

/// The rights that hold. Source 0: the document's own; 1: the defaults; 2: the document's own in
/// the players, the defaults in other programs. With `adjust` a document without a rights word has
/// the defaults.
std::uint32_t GetLoadSaveFlags(const LitDocumentRecord& record, int source, bool adjust = true);

/// 0 while the signature is off.
std::uint32_t ComputeSignatureCheck(const LitSignature& signature);
