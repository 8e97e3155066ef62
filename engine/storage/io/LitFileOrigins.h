#pragma once

#include <QStringList>

#include <set>
#include <vector>

struct LitPackageResource;

/// The path without links and dots, also of a file that isn't there yet; empty when its folder
/// isn't there either.
QString LitGetRealPath(const QString& path);
/// The file lies in the folder or below it, and nothing on the way there is hidden. Both paths are
/// real ones.
bool LitIsInFolder(const QString& file, const QString& folder);
/// The file was downloaded or unpacked: it goes with the program, or with the next download.
bool LitIsPassingFile(const QString& path);

/// Which files are a document's own. A stranger's document can name any file of this computer, and
/// a package would carry it away: so what lies elsewhere is packed only when the user agrees.
///
/// Its own are: what its packages brought; what lies in the folder of a loose document that the
/// user has opened; in the data paths and the program's folders; and what the user has chosen in a
/// dialog. A document that has read no file names nothing but what its maker gave it.
class LitFileOrigins {
public:
    /// A file that the user, or the program's host, has asked to open.
    void AddOpened(const QString& path);
    /// A file that the user wants in the document, or its address.
    void AddChosen(const QString& path);
    /// Objects or geometry have come into the document from this file.
    void AddContent(const QString& path);
    void AddUnpacked(const QString& package, const QString& folder);
    struct Unpacked {
        QString m_package;
        QString m_folder;
    };
    /// In the order of unpacking: packages may lie in the folders of others.
    const std::vector<Unpacked>& GetUnpacked() const { return m_unpacked; }

    /// Other files are named by the way from the document to them, so that both can be moved
    /// together, unless the document that was read names them in full.
    /// @{
    void AddReference(const QString& path, const QString& reference);
    QString GetReference(const QString& path, const QString& documentPath) const;
    /// @}

    /// Asks the user about everything that isn't the document's own, and takes out the resources
    /// that are to stay at home. False when there shall be no package.
    bool ConfirmPacking(std::vector<LitPackageResource>& resources);
    /// The same for resources alone.
    bool ConfirmResources(std::vector<LitPackageResource>& resources);

private:
    QStringList ListOwnFolders() const;
    bool IsOwn(const QString& file, const QStringList& folders) const;

    // All as real paths, or as addresses of what was downloaded.
    std::set<QString> m_ownFiles;
    std::set<QString> m_ownFolders;
    std::set<QString> m_content;
    std::vector<Unpacked> m_unpacked;
    bool m_bHasRead = false;
    /// As they were resolved.
    std::set<QString> m_namedInFull;
};
