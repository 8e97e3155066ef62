#pragma once

#include "engine/storage/package/LitVRKPackage.h"

#include <QStringList>

#include <map>
#include <set>
#include <vector>

/// A document's files of which packages hold copies. People and programs that tidy up take some
/// away: a package that is deleted "since all is in the new one", a stick, a work folder. They come
/// back from the package that was read or written last.
class LitPackedFiles {
public:
    /// The package was unpacked into the folder.
    void AddUnpacked(const QString& package, const QString& folder);
    /// The package was written, and holds nothing else any more. The copies, by the references of
    /// the document, are where they would come back, under the names of the entries. The sources
    /// are the files from which they were made, as far as these are known.
    void SetWritten(const QString& package, const std::map<QString, QString>& copies,
                    const std::map<QString, QString>& sources);

    /// The document was saved: as a package, which from then on has what was written, or as loose
    /// files.
    void SetOwn(bool isPackage);
    /// The document is a package that holds something else than the file does by now.
    bool HoldsOther(const QString& reference, const QString& file) const;

    /// The reference stands for the file as it is now: copies of anything else are forgotten.
    void SetContent(const QString& reference, const QString& file);

    /// Brings back what was unpacked, for parts that have yet to be loaded.
    void RestoreUnpacked(const QStringList& passwords) const;
    /// A copy of the file that the reference stands for; empty when there is none.
    QString Restore(const QString& reference, const QStringList& passwords) const;

private:
    struct Copy {
        QString m_package;
        QString m_place;
        /// Somebody else may replace the package.
        LitEntryContent m_content;
        /// Drawings and packages are rewritten when they are packed.
        LitEntryContent m_source;
    };
    static bool IsMadeFrom(const Copy& copy, const QString& file);
    static bool Unpack(const Copy& copy, const QStringList& passwords);

    /// In the order of unpacking: packages may lie in the folders of others.
    std::vector<Copy> m_unpacked;
    /// By references, the last one at the end.
    std::map<QString, std::vector<Copy>> m_written;
    /// References for which the document has its own copy.
    std::set<QString> m_own;
};
