#include "Fennix/net/LitURI.h"

#include "Fennix/net/LitURLEncode.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <iterator>

namespace {

/// By scheme. A link to a configuration is written as one to a view.
constexpr QStringView prefixes[] = {u"ftp://",
                                    u"http://",
                                    u"gopher://",
                                    u"file://",
                                    u"mailto://",
                                    u"mid://",
                                    u"cid://",
                                    u"news://",
                                    u"nntp://",
                                    u"propero://",
                                    u"telnet://",
                                    u"wais://",
                                    u"afs://",
                                    u"https://",
                                    u"config://",
                                    u"view://",
                                    u"marker://",
                                    u"play://",
                                    u"playmarkersequence://",
                                    u"next://",
                                    u"previous://",
                                    u"first://",
                                    u"last://"};

LitURIScheme schemeOf(const QString& prefix) {
    if (prefix == u"prospero://") return LIT_SCHEME_PROSPERO;
    const auto found = std::find(std::begin(prefixes), std::end(prefixes), prefix);
    return found == std::end(prefixes) ? LIT_SCHEME_UNKNOWN
                                       : LitURIScheme(found - std::begin(prefixes));
}

std::uint16_t defaultPort(LitURIScheme scheme) {
    switch (scheme) {
    case LIT_SCHEME_FTP:
        return 21;
    case LIT_SCHEME_GOPHER:
        return 70;
    case LIT_SCHEME_HTTP:
        return 80;
    case LIT_SCHEME_HTTPS:
        return 443;
    default:
        return 0;
    }
}

/// Takes what follows the first mark off the text.
QString cutAfter(QString& text, QChar mark) {
    const qsizetype at = text.indexOf(mark);
    if (at < 0) return {};
    const QString rest = text.mid(at + 1);
    text.truncate(at);
    return rest;
}

/// Escapes that aren't any stay as they are.
QString unescaped(const QString& text) {
    // Works on bytes, since one character may take several escapes: "%C3%A4" is a single letter in
    // UTF-8. In "100%" or "%zz" the '%' is copied like other characters.
    const QByteArray escaped = text.toUtf8();
    if (!escaped.contains('%')) return text;
    QByteArray bytes;
    for (qsizetype i = 0; i < escaped.size(); ++i) {
        bool isEscape = false;
        const char byte = char(escaped[i] == '%' && i + 2 < escaped.size()
                                   ? escaped.mid(i + 1, 2).toUInt(&isEscape, 16)
                                   : 0);
        bytes += isEscape ? byte : escaped[i];
        if (isEscape) i += 2;
    }
    const QString decoded = QString::fromUtf8(bytes);
    // Bytes that aren't valid UTF-8 leave a replacement character; they are then read as Latin-1,
    // so that "%E4" still gives a letter.
    return decoded.contains(QChar::ReplacementCharacter) ? QString::fromLatin1(bytes) : decoded;
}

bool isSeparator(QChar c) { return c == '\\' || c == '/'; }

bool hasDrive(const QString& path) { return path.size() > 1 && path[1] == ':'; }

/// \\server\share of a network path, "C:" of one with a drive.
QString rootOf(const QString& path) {
    if (!path.startsWith(QStringLiteral("\\\\"))) return hasDrive(path) ? path.left(2) : QString();
    const qsizetype share = path.indexOf('\\', 2);
    const qsizetype end = share < 0 ? -1 : path.indexOf('\\', share + 1);
    // A negative end takes the whole text, which covers "\\server" and "\\server\share" without a
    // further backslash. "\\server\share\a.txt" gives "\\server\share".
    return path.left(end);
}

QString upToLast(const QString& text, QChar separator, bool withSeparator) {
    const qsizetype at = text.lastIndexOf(separator);
    // Something directly below the root, such as "/a", gives an empty text, or "/" with the
    // separator.
    const QString folder = at < 0 ? QStringLiteral(".") : text.left(at);
    return withSeparator ? folder + separator : folder;
}

QString withoutExtension(const QString& text, const QString& extension) {
    return extension.isEmpty() ? text : QString(text).remove('.' + extension);
}

} // namespace

CLitURI::CLitURI(const QString& text, bool isFile) : m_bFile(isFile) { SetText(text); }

bool CLitURI::SetText(const QString& text) {
    const bool isFile = m_bFile;
    if (!text.isEmpty()) {
        static const QRegularExpression url(QStringLiteral("^[A-Za-z][A-Za-z0-9+.-]+://"));
        const QString prefix = GetSchemePrefix(text).toLower();
        if (prefix != u"file://" && url.match(text).hasMatch()) return SplitURL(text);
        SplitPath(prefix == u"file://" ? StripScheme(text) : text);
    } else {
        m_bRelative = true;
    }
    m_bFile = isFile;
    return true;
}

// Texts with both kinds of slashes count as backslash paths. "C:\parts\a.prt" gives the host "C:"
// and the path "\parts\a.prt", but "C:/parts" keeps its drive in the path and has no host. Unlike
// in SplitURL, "." and ".." stay in the path.
void CLitURI::SplitPath(const QString& text) {
    m_eScheme = LIT_SCHEME_FILE;
    m_query.clear();
    m_escapedQuery.clear();
    m_bForwardSlashes = text.contains('/') && !text.contains('\\');
    m_eKind = text.startsWith(QStringLiteral("\\\\")) ? LIT_URI_UNC : LIT_URI_LOCAL;
    m_bRelative = text.isEmpty() || (!isSeparator(text[0]) && !hasDrive(text));
    m_host = m_bRelative || m_bForwardSlashes ? QString() : rootOf(text);
    m_path = text.mid(m_host.size());
}

// The kind is set to LIT_URI_NONE first and to LIT_URI_URL near the end, so a bad port leaves it
// at NONE. Parts are decoded only after the text is cut, or an escaped '@', ':' or '#' would be
// taken for a mark.
bool CLitURI::SplitURL(const QString& text) {
    m_eKind = LIT_URI_NONE;
    const QString prefix = GetSchemePrefix(text).toLower();
    QString path = StripScheme(text);
    const LitURIScheme scheme = schemeOf(prefix);
    // An unknown scheme leaves the earlier one, which keeps -1 from becoming an index into the
    // table in GetURL.
    if (scheme != LIT_SCHEME_UNKNOWN) m_eScheme = scheme;

    static const QRegularExpression endOfHost(QStringLiteral("[/?#]"));
    const qsizetype end = path.indexOf(endOfHost);
    QString host = path.left(end);
    path = end < 0 ? QString() : path.mid(end);

    // The last '@' ends the login and the first ':' ends the user name, so "joe:a@b:c@host" has
    // the password "a@b:c". cutAfter shortens user, so the password has to be taken first.
    if (const qsizetype at = host.lastIndexOf('@'); at >= 0) {
        QString user = host.left(at);
        host = host.mid(at + 1);
        m_password = unescaped(cutAfter(user, ':'));
        m_userName = unescaped(user);
    }
    m_nPort = defaultPort(m_eScheme);
    // Colons inside the brackets of an IPv6 address begin no port: "[::1]" has none, "[::1]:8080"
    // has 8080. With neither mark both positions are -1 and the default port stays.
    if (const qsizetype colon = host.lastIndexOf(':'); colon > host.lastIndexOf(']')) {
        bool isNumber = false;
        // Fails for an empty text and for more than 65535.
        m_nPort = host.mid(colon + 1).toUShort(&isNumber);
        if (!isNumber) return false;
        host.truncate(colon);
    }
    m_host = unescaped(host);

    // The fragment is cut first, because a '?' behind the '#' belongs to it: "/a?x#b?c" has the
    // query "x" and the fragment "b?c".
    m_fragment = unescaped(cutAfter(path, '#'));
    m_escapedQuery = cutAfter(path, '?');
    m_query = unescaped(m_escapedQuery);
    if (m_eScheme == LIT_SCHEME_FTP) m_params = unescaped(cutAfter(path, ';'));
    // Has to come before Canonicalize, which splits at GetSeparator; until now that may be a
    // backslash.
    m_eKind = LIT_URI_URL;
    m_path = Canonicalize(unescaped(LitKeepSlashesEscaped(path)));
    return true;
}

QChar CLitURI::GetSeparator() const {
    // A name without slashes counts as a backslash path, on all systems; ToSystemPath converts it
    // before files are touched.
    return m_eKind == LIT_URI_URL || m_bForwardSlashes ? '/' : '\\';
}

QString CLitURI::GetFileName() const { return m_path.mid(m_path.lastIndexOf(GetSeparator()) + 1); }

QString CLitURI::GetExtension(bool cadVersions) const {
    const QString name = GetFileName();
    const qsizetype dot = name.lastIndexOf('.');
    if (dot < 0) return {};
    const QString extension = name.mid(dot + 1);
    // With the dot in front, dot - 1 would be -1, which makes lastIndexOf search from the end.
    if (cadVersions && dot > 0) {
        const qsizetype earlier = name.lastIndexOf('.', dot - 1);
        const QString kind = name.mid(earlier + 1, dot - earlier - 1).toLower();
        // "prt.12" has no earlier dot: there "prt" is the name and the extension is just "12".
        if (earlier >= 0 && (kind == u"prt" || kind == u"asm")) return kind + '.' + extension;
    }
    return extension;
}

QString CLitURI::GetFileTitle(bool cadVersions) const {
    return withoutExtension(GetFileName(), GetExtension(cadVersions));
}

QString CLitURI::GetServer() const {
    if (m_eKind == LIT_URI_URL) return m_host;
    // The two leading backslashes make two empty sections, so in "\\server\share" the server is
    // section 2 and the share section 3.
    return m_eKind == LIT_URI_UNC ? m_host.section('\\', 3) : QString();
}

QString CLitURI::GetDrive() const {
    const qsizetype colon = m_host.indexOf(':');
    return m_eKind == LIT_URI_LOCAL && colon > 0 ? m_host.left(colon) : QString();
}

QString CLitURI::GetPathFolder(bool withSeparator) const {
    return upToLast(m_path, GetSeparator(), withSeparator);
}

QString CLitURI::GetFolder(bool withSeparator) const {
    return upToLast(GetURL(), GetSeparator(), withSeparator);
}

QString CLitURI::GetURL() const {
    const bool isURL = m_eKind == LIT_URI_URL;
    QString text;
    if (isURL) {
        text = prefixes[m_eScheme == LIT_SCHEME_CONFIG ? LIT_SCHEME_VIEW : m_eScheme].toString();
        if (!m_userName.isEmpty()) {
            text += CURLEncode::Encode(m_userName);
            if (!m_password.isEmpty()) text += ':' + CURLEncode::Encode(m_password);
            text += '@';
        }
    }
    text += m_host;
    if (isURL && m_nPort != 0) text += ':' + QString::number(m_nPort);
    text += m_path;
    if (!m_params.isEmpty()) {
        // Both "i" and "type=i" come out as ";type=i".
        text += m_params.startsWith(u"type=") ? QStringLiteral(";") : QStringLiteral(";type=");
        text += m_params;
    }
    if (!m_query.isEmpty()) text += (isURL ? '?' : ' ') + m_query;
    return text;
}

QString CLitURI::GetEscapedURL() const {
    if (m_eKind != LIT_URI_URL) return GetURL();
    CLitURI escaped = *this;
    // '%' is escaped before new escapes come in; the other way round, the "%23" made from '#'
    // would become "%2523". This works on a copy, so the decoded path stays.
    escaped.m_path = LitRestoreSlashes(escaped.m_path.replace(u'%', QStringLiteral("%25")))
                         .replace(u'#', QStringLiteral("%23"))
                         .replace(u'?', QStringLiteral("%3F"));
    escaped.m_query = m_escapedQuery;
    return escaped.GetURL();
}

QString CLitURI::GetURLWithoutExtension(bool cadVersions) const {
    return withoutExtension(GetURL(), GetExtension(cadVersions));
}

// Host, scheme and port stay those of this URI. If it is a file, its name makes way: "C:\a\b.vrk"
// and "..\c.prt" give the path "\c.prt". The answer is the text before canonicalizing, here
// "\a\..\c.prt".
QString CLitURI::MakeAbsolute(const CLitURI& relative) {
    CLitURI other = relative;
    if (!other.m_bRelative && (!other.GetDrive().isEmpty() || other.m_path.startsWith('/')))
        return {};
    other.ConvertSeparators(GetSeparator() == '\\');
    QString joined = m_bFile ? GetPathFolder(false) : m_path;
    if (!joined.endsWith(GetSeparator())) joined += GetSeparator();
    joined += other.m_path;
    m_bFile = other.m_bFile;
    m_path = Canonicalize(joined);
    return joined;
}

QString CLitURI::Combine(const CLitURI& other) {
    if (other.m_eScheme == LIT_SCHEME_FILE && other.m_bRelative)
        MakeAbsolute(other);
    else
        *this = other;
    return GetURL();
}

QString CLitURI::ResolveAgainst(const CLitURI& base) const {
    // With an empty path on either side nothing is joined, and the text comes back as it is.
    if (m_path.isEmpty() || base.m_path.isEmpty()) return GetURL();
    return CLitURI(base).Combine(*this);
}

// Drops the folders that both have in front, then goes up once for each one left in the base. From
// the file "C:\a\b\x.vrk" to "C:\a\c\y.prt" the way is "..\c\y.prt"; within one folder it is
// ".\y.prt".
QString CLitURI::MakeRelative(const CLitURI& base) const {
    const auto sensitivity = GetSeparator() == '/' ? Qt::CaseSensitive : Qt::CaseInsensitive;
    const bool isSameRoot = m_eKind == base.m_eKind && m_eScheme == base.m_eScheme &&
                            m_nPort == base.m_nPort && m_bRelative == base.m_bRelative &&
                            m_host.compare(base.m_host, sensitivity) == 0;
    if (!isSameRoot) return GetURL();

    QStringList from = base.m_path.split(base.GetSeparator(), Qt::SkipEmptyParts);
    QStringList to = m_path.split(GetSeparator(), Qt::SkipEmptyParts);
    if (base.m_bFile && !from.isEmpty()) from.removeLast();
    // Set aside so that the loop below can't drop the file name when a folder of the base is
    // called the same.
    const QString name = m_bFile && !to.isEmpty() ? to.takeLast() : QString();
    const bool isMet =
        !from.isEmpty() && !to.isEmpty() && from.first().compare(to.first(), sensitivity) == 0;
    // Two relative paths that begin apart may lie anywhere.
    if (m_bRelative && !isMet && !from.isEmpty()) return GetURL();
    while (!from.isEmpty() && !to.isEmpty() && from.first().compare(to.first(), sensitivity) == 0) {
        from.removeFirst();
        to.removeFirst();
    }
    QStringList way(from.size(), QStringLiteral(".."));
    if (way.isEmpty()) way << QStringLiteral(".");
    way += to;
    if (!name.isEmpty()) way << name;
    return way.join(GetSeparator());
}

// Changes only m_path; GetSeparator goes on giving the old separator. MakeAbsolute may use it on
// its copy, because afterwards it takes just the path and m_bFile from it.
void CLitURI::ConvertSeparators(bool backslash) {
    m_path.replace(GetSeparator(), backslash ? '\\' : '/');
}

QString CLitURI::Canonicalize(const QString& path) const {
    const QChar separator = GetSeparator();
    const bool isRooted = path.startsWith(separator);
    const QStringList parts = path.split(separator);
    QStringList kept;
    for (qsizetype i = 0; i < parts.size(); ++i) {
        const QString& part = parts[i];
        const bool isUp = part == u"..";
        if (part != u"." && !isUp) {
            kept << part;
            continue;
        }
        if (isUp) {
            // In a rooted path the first, empty part stands for the root and must stay:
            // "/a/../../b" gives "/b". A relative path has no such limit, so there a ".." with
            // nothing to remove is kept, as in "../../a".
            const bool isAtTop = kept.size() <= (isRooted ? 1 : 0);
            if (!isAtTop && kept.last() != u"..")
                kept.removeLast();
            else if (!isRooted)
                kept << part;
        }
        // "a/." and "a/b/.." name the folder "a/".
        if (i + 1 == parts.size() && !kept.isEmpty() && kept.last() != u"..") kept << QString();
    }
    return kept.join(separator);
}

bool CLitURI::CreateFolder() const {
    if (m_bFile || (m_eKind != LIT_URI_LOCAL && m_eKind != LIT_URI_UNC)) return false;
    // Also false when the folder is there already, since mkdir creates nothing then.
    return QDir().mkdir(ToSystemPath(GetURL()));
}

bool IsExistingFile(const QString& path) { return QFileInfo(ToSystemPath(path)).isFile(); }

bool PathExists(const QString& path) {
    return !path.isEmpty() && QFileInfo::exists(ToSystemPath(path));
}

QString ToSystemPath(const QString& path) {
    // Where a backslash is an ordinary character, a file may have one in its name; such a file is
    // found before the text is changed.
    if (!path.contains('\\') || QFileInfo::exists(path)) return path;
    return QString(path).replace('\\', '/');
}

QString GetSchemePrefix(const QString& text) {
    // Finds the first "://" wherever it stands and keeps the case, so callers that compare schemes
    // lower it and SetText checks the form as well.
    const qsizetype at = text.indexOf(QStringLiteral("://"));
    return at < 0 ? QString() : text.left(at + 3);
}

QString StripScheme(const QString& text) { return text.mid(GetSchemePrefix(text).size()); }

QString CollapseBackslashes(const QString& text) {
    const QString two = QStringLiteral("\\\\");
    const qsizetype kept = text.startsWith(two) ? 2 : 0;
    // Goes over the text once, pair by pair: "C:\\a" becomes "C:\a", while four in a row after the
    // start leave two.
    return text.left(kept) + text.mid(kept).replace(two, QStringLiteral("\\"));
}

QString ResolveURIText(const QString& text, const QString& base) {
    // Both texts are taken as folders, so the last part of the base stays: "c" against "/a/b"
    // gives "/a/b/c".
    return CLitURI(text, false).ResolveAgainst(CLitURI(base, false));
}

bool LessNoCase(const QString& a, const QString& b) { return a.toLower() < b.toLower(); }

QString HidePasswords(QString text) {
    // Never destroyed: the log is still written while the program ends.
    static const auto* const login =
        new QRegularExpression(QStringLiteral("(://[^/?#:\\n]*):[^/?#\\n]*@"));
    return text.replace(*login, QStringLiteral("\\1@"));
}
