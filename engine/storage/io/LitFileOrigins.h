#pragma once

#include <QSet>
#include <QStringList>

#include <set>
#include <vector>

struct LitPackageResource;

/// The path without links and dots, also where the file or its folders aren't there. An address on
/// the web stays as it is.
QString LitGetRealPath(const QString& path);
/// The address of a downloaded file, else the real path.
QString LitGetOrigin(const QString& path);
/// For a copy of the file beside a document. People overlook hidden files, and other programs may
/// read them as their settings.
QString LitGetVisibleName(const QString& file);
/// From the folder to the file, so that both can be moved together. The full path where they have
/// only the root in common.
QString LitGetWay(const QString& folder, const QString& file);
/// The file lies in the folder or below it, and nothing on the way there is hidden. Both paths are
/// real ones.
bool LitIsInFolder(const QString& file, const QString& folder);
/// By its extension, which may be that of a drawing's style sheet, too.
bool LitIsPicture(const QString& path);
/// The file was downloaded or unpacked: it goes with the program, or with the next download.
bool LitIsPassingFile(const QString& path);
/// A mail program, an archive's window or the like has unpacked the file for a look, and removes it
/// later, or has done so.
bool LitIsMadeForLook(const QString& path);

/// The style sheets and pictures of an SVG drawing that lie beside or below it, and go wherever it
/// goes.
QStringList LitListOwnStyleSheets(const QString& drawing);

/// Which files are a document's own. A stranger's document can name any file of this computer, and
/// a package would carry it away: so what lies elsewhere is packed only when the user agrees.
///
/// Its own are: what its packages brought; what lies in the folder of a loose document that the
/// user has opened; in the data paths and the program's folders; and what the user has chosen in a
/// dialog. A document that has read no file names nothing but what its maker gave it.
///
/// Files are known by their real paths, or by the addresses from which they were downloaded.
class LitFileOrigins {
public:
    /// A file that the user, or the program's host, has asked to open.
    void AddOpened(const QString& path);
    /// A file that the user wants in the document, or its address.
    void AddChosen(const QString& path);
    /// Objects or geometry have come into the document from this file.
    void AddContent(const QString& path);
    /// The folder of a package that the document takes in, or has tried to.
    void AddUnpacked(const QString& folder);

    /// Other files are named by the way from the document to them, so that both can be moved
    /// together, unless the document that was read names them in full.
    /// @{
    void AddReference(const QString& path, const QString& reference);
    QString GetReference(const QString& path, const QString& documentPath) const;
    /// @}

    /// What the user has said about other files: he is asked no more, unless he chooses one of
    /// them. Whoever asks for a single save puts back what was there before.
    struct Answers {
        std::set<QString> m_agreed;
        std::set<QString> m_leftOut;
        /// He knows that these hold others as they were, or aren't his own.
        std::set<QString> m_outdated;
    };
    Answers m_answers;
    /// As if he had been asked about the files from which objects or geometry have come.
    void AgreeToContent() { m_answers.m_agreed.insert(m_content.begin(), m_content.end()); }

    /// Asks the user about everything that isn't the document's own, and takes out the resources
    /// that are to stay at home. False when there shall be no package.
    ///
    /// `geometry` are files that parts come from. Those that the package is to name instead of
    /// taking in their content are left there: a script has nobody who agrees.
    bool ConfirmPacking(std::vector<LitPackageResource>& resources, QSet<QString>& geometry);
    /// The same for resources alone.
    bool ConfirmResources(std::vector<LitPackageResource>& resources);

private:
    QStringList ListOwnFolders() const;
    bool IsOwn(const QString& file, const QStringList& folders) const;

    std::set<QString> m_ownFiles;
    std::set<QString> m_ownFolders;
    std::set<QString> m_content;
    bool m_bHasRead = false;
    /// As they were resolved.
    std::set<QString> m_namedInFull;
};
