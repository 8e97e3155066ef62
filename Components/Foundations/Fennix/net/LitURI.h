#pragma once

#include <QString>
#include <QStringList>

#include <cstdint>
#include <vector>

enum LitURIKind : std::uint8_t {
    /// A URL that can't be split.
    LIT_URI_NONE,
    LIT_URI_URL,
    LIT_URI_UNC,
    LIT_URI_LOCAL
};

enum LitURIScheme : std::int8_t {
    LIT_SCHEME_UNKNOWN = -1,
    LIT_SCHEME_FTP,
    LIT_SCHEME_HTTP,
    LIT_SCHEME_GOPHER,
    LIT_SCHEME_FILE,
    LIT_SCHEME_MAILTO,
    LIT_SCHEME_MID,
    LIT_SCHEME_CID,
    LIT_SCHEME_NEWS,
    LIT_SCHEME_NNTP,
    LIT_SCHEME_PROSPERO,
    LIT_SCHEME_TELNET,
    LIT_SCHEME_WAIS,
    LIT_SCHEME_AFS,
    LIT_SCHEME_HTTPS,
    LIT_SCHEME_CONFIG,
    LIT_SCHEME_VIEW,
    LIT_SCHEME_MARKER,
    LIT_SCHEME_PLAY,
    LIT_SCHEME_PLAY_MARKER_SEQUENCE,
    LIT_SCHEME_NEXT,
    LIT_SCHEME_PREVIOUS,
    LIT_SCHEME_FIRST,
    LIT_SCHEME_LAST
};

/// Entries that a listing of a folder leaves out; they can be combined.
enum LitListExclusion : std::uint8_t {
    LIT_LIST_ALL = 0,
    /// Their names begin with a dot.
    LIT_EXCLUDE_HIDDEN = 0x02,
    LIT_EXCLUDE_FOLDERS = 0x10
};

/// Name of something to read or write: a local path, a network path (\\server\share\...) or a URL.
/// Documents come from everywhere, so paths with drive letters and backslashes are split and joined
/// in their own way, whatever system this is.
class CLitURI {
public:
    CLitURI() : CLitURI(QString()) {}
    /// Names a file, unless it is said to name a folder.
    explicit CLitURI(const QString& text, bool isFile = true);

    /// False for a URL that can't be split.
    bool SetText(const QString& text);

    LitURIKind GetKind() const { return m_eKind; }
    LitURIScheme GetScheme() const { return m_eScheme; }
    /// A local path that begins neither at a root nor at a drive; also an empty text.
    bool IsRelative() const { return m_bRelative; }
    bool IsFile() const { return m_bFile; }

    const QString& GetUserName() const { return m_userName; }
    const QString& GetPassword() const { return m_password; }
    /// Host of a URL, \\server\share, or a drive ("C:").
    const QString& GetHost() const { return m_host; }
    std::uint16_t GetPort() const { return m_nPort; }
    /// The part of the address after the host.
    const QString& GetPath() const { return m_path; }
    const QString& GetQuery() const { return m_query; }
    /// The query without decoding, since "%26" and "&" mean different things to a server.
    const QString& GetEscapedQuery() const { return m_escapedQuery; }
    const QString& GetFragment() const { return m_fragment; }
    /// Of an FTP URL: "type=i".
    const QString& GetParams() const { return m_params; }

    QChar GetSeparator() const;
    QString GetFileName() const;
    /// Without the dot. With `cadVersions`, "gear.prt.12" has the extension "prt.12".
    QString GetExtension(bool cadVersions = false) const;
    /// The file name without its extension.
    QString GetFileTitle(bool cadVersions = false) const;
    /// Host of a URL, share of a network path.
    QString GetServer() const;
    /// "C" of "C:\..."
    QString GetDrive() const;
    /// The path, or the full text, up to its last separator; "." without one.
    QString GetPathFolder(bool withSeparator) const;
    QString GetFolder(bool withSeparator) const;
    /// The full text, without the fragment.
    QString GetURL() const;
    QString ToString() const { return GetURL(); }
    /// The full text, from which the same URI can be made: "#" in a name begins no fragment.
    QString GetEscapedURL() const;
    QString GetURLWithoutExtension(bool cadVersions = false) const;

    /// Makes this the given relative URI, seen from here; answers the joined path. A URI with a
    /// drive changes nothing and gives an empty text.
    QString MakeAbsolute(const CLitURI& relative);
    /// Makes this the given URI, seen from here if it is relative; answers its text.
    QString Combine(const CLitURI& other);
    /// The text of this URI, seen from the base if it is relative.
    QString ResolveAgainst(const CLitURI& base) const;
    /// The way from the base to this URI; the full text when there is none.
    QString MakeRelative(const CLitURI& base) const;

    void ConvertSeparators(bool backslash);
    /// Without "." and "..".
    QString Canonicalize(const QString& path) const;

    /// Creates the one folder that is named, not those above it.
    bool CreateFolder() const;
    /// Adds the folder's files whose names end like one of the patterns ("*.vrk"; none: all), then
    /// sorts the list; folders come first. Also for folders on FTP and gopher servers. `excluded`
    /// combines LitListExclusion.
    bool ListFiles(const QStringList& patterns, QStringList& list, unsigned excluded) const;

private:
    bool SplitURL(const QString& text);
    void SplitPath(const QString& text);

    QString m_userName;
    QString m_password;
    QString m_host;
    QString m_path;
    QString m_query;
    QString m_escapedQuery;
    QString m_fragment;
    QString m_params;
    std::uint16_t m_nPort = 0;
    LitURIKind m_eKind = LIT_URI_LOCAL;
    LitURIScheme m_eScheme = LIT_SCHEME_FILE;
    bool m_bFile = true;
    bool m_bForwardSlashes = false;
    bool m_bRelative = false;
};

bool IsExistingFile(const QString& path);
bool PathExists(const QString& path);
/// The path as this system's file functions take it.
QString ToSystemPath(const QString& path);

/// "http://" of "http://host"; empty without one.
QString GetSchemePrefix(const QString& text);
QString StripScheme(const QString& text);
/// Takes the passwords out of the URLs in a text, for messages and logs.
QString HidePasswords(QString text);
/// Makes doubled backslashes single, except for the two that begin a network path.
QString CollapseBackslashes(const QString& text);
QString ResolveURIText(const QString& text, const QString& base);
/// The files of several folders in one list; true when one could be read.
bool ListFilesOfFolders(const std::vector<CLitURI>& folders, const QStringList& patterns,
                        QStringList& list, unsigned excluded);
/// Order of file lists.
bool LessNoCase(const QString& a, const QString& b);
