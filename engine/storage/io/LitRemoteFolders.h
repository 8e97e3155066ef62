#pragma once

#include "Fennix/net/LitURI.h"

#include <map>

class CLitIOManager;

/// A document that isn't a package needs the files around it, but only its own was downloaded.
/// This knows which folders of the cache stand for which remote ones, and fetches the others from
/// there when they are asked for.
class LitRemoteFolders {
public:
    static LitRemoteFolders& Instance();

    /// The file was downloaded from the address; what lies around it will be asked for anew.
    void Add(const QString& localFile, const CLitURI& address);
    /// This folder of the cache stands for a remote one.
    bool Contains(const QString& folder) const { return m_folders.contains(folder); }
    /// Of a local copy; empty for other files.
    QString FindAddress(const QString& localFile) const;
    /// The local copy of what the reference names, seen from a folder of the cache. Empty for other
    /// folders, and when the server has no such file, not even in small letters.
    QString Fetch(const QString& folder, const QString& relativePath);
    /// Brings a file of such a folder up to date; an old copy goes when the server has it no more.
    /// Returns whether the file is there under this very name, also for any other local path.
    bool Provide(const QString& path);

    /// The local copy of what a document names by its address, empty when there is none. The server
    /// is asked once, whoever names it.
    QString Fetch(const CLitURI& address);
    /// A document is being opened: servers may have other files now.
    void ForgetAnswers() { m_copies.clear(); }

private:
    struct Folder {
        /// Of a file in it.
        CLitURI m_address;
        /// Local copies by reference; empty for what is missing.
        std::map<QString, QString> m_fetched;
    };

    std::map<QString, Folder> m_folders;
    /// By address.
    std::map<QString, QString> m_copies;
};

/// The file of a picture that a document names, and the name itself when there is none. The last
/// argument is a LitMissingResource.
QString LitFindPicture(const CLitIOManager& io, const QString& reference, std::int32_t missing);
