#pragma once

#include "engine/storage/io/LitMayReplace.h"

#include <QString>
#include <QStringList>

#include <cstdint>
#include <future>
#include <map>
#include <utility>
#include <vector>

/// Names of a package's entries.
inline constexpr char16_t LIT_ENTRY_XML[] = u"product.vrkXml";
inline constexpr char16_t LIT_ENTRY_GEOMETRY[] = u"product.vrkGeom";
inline constexpr char16_t LIT_ENTRY_PICTURE[] = u"image.bmp";

/// A file that travels with a document: the text by which the document names it, and where it is.
struct LitPackageResource {
    QString m_reference;
    /// Empty for a file that is missing.
    QString m_path;
};

/// What tells the content of an entry from another one of the same name.
struct LitEntryContent {
    std::uint64_t m_size = 0;
    /// CRC-32. 0 where encryption replaces it.
    std::uint32_t m_checkValue = 0;
    bool operator==(const LitEntryContent&) const = default;
};

/// Writes a document's package (".vrk"): a zip archive of its files.
class CLitVRKWriter {
public:
    /// Encrypts the entries; empty for a package that anybody can read.
    void SetPassword(const QString& password) { m_password = password; }
    /// Those of linked documents, as far as they are known.
    void SetKnownPasswords(const QStringList& passwords) { m_knownPasswords = passwords; }
    /// A picture of the document, left out of encrypted packages; empty for none.
    void SetPicture(const QString& path) { m_picture = path; }
    /// Where the document lies so far: linked documents may lead back to it.
    void SetDocument(const QString& path) { m_document = path; }
    /// The same, if the new package is about to take its place; empty for a copy.
    void SetSaved(const QString& path) { m_saved = path; }
    /// Packages that have led to the document. They may hold later states of what it links.
    void SetHandbooks(const QStringList& packages) { m_handbooks = packages; }
    /// Has the last word when everything is written: false keeps the old package.
    void SetMayReplace(LitMayReplace mayReplace) { m_mayReplace = std::move(mayReplace); }

    /// Replaces the package as a whole; after a failure the old one stands as it was. Resources
    /// that don't exist are left out. With `deleteSources` the geometry and XML files go
    /// afterwards.
    bool Write(const QString& package, const QString& geometry, const QString& xml,
               const std::vector<LitPackageResource>& resources, bool deleteSources = false);
    /// The names of the resources in the package that was written, by their references.
    const std::map<QString, QString>& GetEntries() const { return m_entries; }
    /// LitLinkedPackages::ListOutdated of that package.
    const QStringList& GetOutdated() const { return m_outdated; }
    /// LitLinkedPackages::ListParted.
    const QStringList& GetParted() const { return m_parted; }
    /// LitPackedDocuments::KeepLeftOut of the former packages.
    const QStringList& GetLeftOut() const { return m_leftOut; }
    /// LitPackedDocuments::IsWhole of the same.
    bool HasRoom() const { return m_hasRoom; }

private:
    QString m_password;
    QStringList m_knownPasswords;
    QStringList m_handbooks;
    QString m_picture;
    QString m_document;
    QString m_saved;
    LitMayReplace m_mayReplace;
    std::map<QString, QString> m_entries;
    QStringList m_outdated;
    QStringList m_parted;
    QStringList m_leftOut;
    bool m_hasRoom = true;
};

/// Unpacks packages. Nothing that a package names leaves the folder that it is unpacked into.
class CLitVRKReader {
public:
    enum Result {
        LIT_UNPACKED,
        LIT_CANNOT_OPEN,
        LIT_WRONG_PASSWORD,
        LIT_DAMAGED,
        /// Nothing is unpacked of an archive with entries that the library can't decompress, or
        /// with a document whose XML is too large for the memory.
        /// @{
        LIT_UNKNOWN_METHOD,
        LIT_TOO_LARGE,
        /// @}
        /// On the disk to which the package is unpacked.
        LIT_NO_ROOM
    };

    /// From a document's references to the unpacked files.
    using ResourceMap = std::map<QString, QString>;

    /// Whatever can be unpacked of a damaged package stays in the folder, which must exist.
    /// With `geometry`, a large geometry file is still growing afterwards, until that is ready or
    /// goes (LitGrowingFile); whoever reads it finds out whether it is damaged.
    static Result Unpack(const QString& package, const QString& folder, const QString& password,
                         ResourceMap& resources, std::future<void>* geometry = nullptr);
    /// One entry, by its name in any case, into the folder; `path` names the new file. Answers
    /// LIT_CANNOT_OPEN also when there is no such entry.
    static Result UnpackEntry(const QString& package, const QString& entry, const QString& folder,
                              const QString& password, QString& path);
    /// The first bytes of an entry, `size` at most; empty when it can't be read.
    static QByteArray ReadStart(const QString& package, const QString& entry,
                                const QString& password, qsizetype size);
    /// By the names of the entries in lower case. Needs no password.
    static std::map<QString, LitEntryContent> ListContents(const QString& package);
    /// An entry can't be read without a password.
    static bool IsEncrypted(const QString& package);
    /// Of the archive, which anybody can read.
    static QByteArray ReadComment(const QString& package);
    /// Bytes of all entries as the package names them; 0 for other files.
    static std::uint64_t GetUnpackedSize(const QString& package);
};

/// The program made the package by itself, and nobody has saved it since.
void LitMarkGenerated(const QString& package);
/// Whether the package is there and holds its model, or what people have made of it. One that the
/// program made by itself does so until the model changes.
bool LitDoesPackageStandFor(const QString& package, const QString& model);
