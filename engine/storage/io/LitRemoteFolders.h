#pragma once

#include "engine/scene/group/LitHandleT.h"
#include "Fennix/net/LitURI.h"

#include <map>
#include <set>
#include <utility>

class CLitIOManager;

/// A document that isn't a package needs the files around it, but only its own was downloaded.
/// This knows which folders of the cache stand for which remote ones, and fetches the others from
/// there when they are asked for.
class LitRemoteFolders {
public:
    static LitRemoteFolders& Instance();

    /// The file was downloaded from the address; what lies around it will be asked for anew, unless
    /// the user goes on with former copies.
    void Add(const QString& localFile, const CLitURI& address, bool areFormerKept = false);
    /// The same, of the last file that the user interface has fetched.
    void AddLast(const QString& localFile);
    /// This folder of the cache stands for a remote one.
    bool Contains(const QString& folder) const { return m_folders.contains(folder); }
    /// Of a local copy, as a text that can be opened; empty for other files.
    QString FindAddress(const QString& localFile) const;
    /// The local copy of what the reference names, seen from a folder of the cache. Empty for other
    /// folders, and when the server has no such file, not even in small letters.
    QString Fetch(const QString& folder, const QString& relativePath);
    /// Whether that would find something, without fetching it. What the server doesn't tell in time
    /// isn't called missing.
    bool Has(const QString& folder, const QString& relativePath);
    /// Brings a file of such a folder up to date; an old copy goes when the server has it no more.
    /// Returns whether the file is there under this very name, also for any other local path.
    bool Provide(const QString& path);

    /// Pictures that documents name by their addresses. Each is fetched once, whoever names it,
    /// while the program goes on.
    /// @{
    /// True while it is on its way; then the user's property is set again.
    bool AwaitPicture(const CLitURI& address, CLitModifiable& user, std::int32_t property);
    /// The local copy; empty when there is none, or none yet.
    QString FindPicture(const CLitURI& address) const;
    /// @}
    /// A document is being opened: servers may have other files now. What they have sent remains
    /// until they are asked again.
    void ForgetAnswers();

private:
    struct Folder {
        CLitURI GetAddress(const QString& relativePath) const;
        /// Where a file of it has its copy; empty when the server says that.
        QString GetCopyPath(const QString& folder, const QString& relativePath) const;

        /// Of a file in it.
        CLitURI m_address;
        /// Local copies by reference; empty for what is missing.
        std::map<QString, QString> m_fetched;
        bool m_bAreFormerKept = false;
    };

    enum class Answer { NOT_ASKED, AWAITED, GIVEN };
    struct Picture {
        /// Empty for what is missing.
        QString m_copy;
        Answer m_answer = Answer::NOT_ASKED;
        /// The properties that name it, by their numbers.
        std::map<std::pair<CLitModifiable*, std::int32_t>, LitRef<CLitHandle>> m_users;
    };
    /// Fetches what the server has. One that thinks for long is waited for where the user sees it,
    /// until he cancels.
    bool Download(const CLitURI& address, CLitURI& local);
    void OnPictureFetched(const CLitURI& place, const QString& copy);

    std::map<QString, Folder> m_folders;
    /// Those that the user didn't want to wait for.
    std::set<QString> m_givenUpServers;
    /// By address.
    std::map<QString, Picture> m_pictures;
};

/// A file beside a document, from its server if it came from there; empty when there is none.
QString LitFindBeside(const QString& path);
/// The geometry file of a document that is no package. Where there is none, the name that it gets.
QString LitFindGeometry(const QString& documentPath);
/// Whether what a document names is there. Nothing is fetched for that. The last argument is a
/// LitDataPathKind.
bool LitIsFound(const CLitIOManager& io, const CLitURI& reference, std::int32_t kind);
/// The file of a picture that a document names, and the name itself when there is none. The last
/// argument is a LitMissingResource.
QString LitFindPicture(const CLitIOManager& io, const QString& reference, std::int32_t missing);
/// True while a picture that a document names is on its way here: then the property, whose value
/// the name is, will be set again. An object without such a property is only drawn again.
bool LitAwaitPicture(const CLitIOManager& io, const QString& reference, CLitModifiable& user,
                     std::int32_t property);
