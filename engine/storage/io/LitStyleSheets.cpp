/*
 * Finds the style sheets and pictures that an SVG drawing names, and rewrites those names for a
 * copy of it. Style sheets are read with an XML reader from the instructions before the first
 * element, pictures with a regular expression over the raw bytes. Comparing and renaming use that
 * same expression for both kinds. Bytes are held as Latin-1 text throughout, so a position in the
 * string is also one in the file.
 */
#include "engine/storage/io/LitStyleSheets.h"

#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>
#include <QXmlStreamReader>

#include <map>
#include <vector>

namespace {

/// Only values in double quotes count.
std::map<QString, QString> ParseInstructionAttributes(const QString& text) {
    // Each match has to begin where the last one ended, so parsing stops at the first part that
    // doesn't fit. From type="text/css" href="a.css" come the pairs type, text/css and href,
    // a.css.
    static const QRegularExpression pair(QStringLiteral(R"re(\G\s*([^=]+)=[^"]*"([^"]*)")re"));
    std::map<QString, QString> attributes;
    for (const QRegularExpressionMatch& match : pair.globalMatch(text))
        attributes[match.captured(1)] = match.captured(2);
    return attributes;
}

/// Empty when there is no such file.
QString FindStyleSheet(const QFileInfo& drawing, QString reference) {
    const QUrl address = QUrl::fromLocalFile(drawing.absoluteFilePath())
                             .resolved(QUrl(reference.replace(u'\\', u'/')));
    if (!address.isLocalFile()) return {};
    const QFileInfo place(address.toLocalFile());
    // The place that the reference leads to comes before the drawing's own folder. For
    // "../css/a.css" in "/p/d/x.svg" these are "/p/css/a.css" and "/p/d/a.css".
    for (const QString& path : {place.filePath(), drawing.dir().filePath(place.fileName())})
        if (QFileInfo(path).isFile()) return path;
    return {};
}

/// The start of each tag that names a style sheet or a picture, up to that name, in the bytes of a
/// drawing. The others hold their pictures themselves, or have them on the net.
const QRegularExpression& GetReference() {
    // Quoted values are skipped whole, so neither a ">" nor an "href=" inside one is mistaken for
    // markup. The word boundary also lets "xlink:href" match.
    static const QRegularExpression reference(
        QStringLiteral(R"re(<(?:\?xml-stylesheet|(?:\w+:)?image)\s(?:[^>"']|"[^"]*+"|'[^']*+')*?)re"
                       R"re(\bhref=(["'])(?!(?:data|https?):)(?<name>.*?)\1)re"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return reference;
}

QString ReadName(const QRegularExpressionMatch& reference) {
    // Going back to Latin-1 restores the file's bytes, which are then decoded as UTF-8.
    return QString::fromUtf8(reference.captured(u"name").toLatin1().replace("&amp;", "&"));
}

struct StyleSheet {
    QString m_reference;
    /// Empty when it isn't there.
    QString m_file;
};

std::vector<StyleSheet> FindStyleSheets(const QString& drawing) {
    const QFileInfo info(drawing);
    QFile file(drawing);
    if (info.suffix().compare(u"svg", Qt::CaseInsensitive) != 0 || !info.isFile() ||
        !file.open(QFile::ReadOnly))
        return {};
    std::vector<StyleSheet> sheets;
    QXmlStreamReader xml(&file);
    while (!xml.atEnd() && xml.readNext() != QXmlStreamReader::StartElement) {
        if (!xml.isProcessingInstruction() ||
            xml.processingInstructionTarget().compare(u"xml-stylesheet", Qt::CaseInsensitive) != 0)
            continue;
        std::map<QString, QString> attributes =
            ParseInstructionAttributes(xml.processingInstructionData().toString());
        if (attributes["type"] != u"text/css") continue;
        const QString& reference = attributes["href"];
        sheets.push_back({reference, FindStyleSheet(info, reference)});
    }
    // The XML reader has already consumed part of the file.
    file.seek(0);
    const QString bytes = QString::fromLatin1(file.readAll());
    for (const QRegularExpressionMatch& match : GetReference().globalMatch(bytes)) {
        // The expression finds style sheets as well, but the loop above has already added them.
        if (match.capturedView().startsWith(u"<?")) continue;
        const QString reference = ReadName(match);
        sheets.push_back({reference, LitFindPictureOfDrawing(drawing, reference)});
    }
    return sheets;
}

/// The text, whatever its style sheets are called.
QString ReadWithoutSheetNames(const QString& drawing) {
    QFile file(drawing);
    return file.open(QFile::ReadOnly) ? QString::fromLatin1(file.readAll()).remove(GetReference())
                                      : QString();
}

} // namespace

QStringList LitListStyleSheets(const QString& drawing) {
    QStringList sheets;
    for (const StyleSheet& sheet : FindStyleSheets(drawing))
        if (!sheet.m_file.isEmpty() && !sheets.contains(sheet.m_file)) sheets << sheet.m_file;
    return sheets;
}

QStringList LitListMissingStyleSheets(const QString& drawing) {
    QStringList names;
    for (StyleSheet& sheet : FindStyleSheets(drawing))
        if (sheet.m_file.isEmpty())
            names << QUrl(sheet.m_reference.replace(u'\\', u'/')).fileName();
    return names;
}

bool LitIsSameDrawing(const QString& a, const QString& b) {
    return ReadWithoutSheetNames(a) == ReadWithoutSheetNames(b);
}

QString LitFindPictureOfDrawing(const QString& drawing, const QString& reference) {
    const QString file = FindStyleSheet(QFileInfo(drawing), reference);
    const QString folder = LitGetRealPath(CLitIO::GetFolder(drawing));
    // Both sides are compared by their real paths, while the path is returned as it was found.
    return CLitIO::IsImageFileExtension(file) && LitIsInFolder(LitGetRealPath(file), folder)
               ? file
               : QString();
}

QByteArray LitRenameStyleSheets(const QString& drawing, const std::map<QString, QString>& names) {
    QFile file(drawing);
    if (!file.open(QFile::ReadOnly)) return {};
    const QByteArray text = file.readAll();
    QByteArray renamed;
    qsizetype done = 0;
    // A character for each byte: the rest stays as it is in any encoding.
    const QString bytes = QString::fromLatin1(text);
    for (const QRegularExpressionMatch& match : GetReference().globalMatch(bytes)) {
        // The keys must be spelled as FindStyleSheet returns them, which is also what
        // LitListStyleSheets hands out.
        const auto name = names.find(FindStyleSheet(QFileInfo(drawing), ReadName(match)));
        if (name == names.end()) continue;
        renamed += text.sliced(done, match.capturedStart(u"name") - done);
        // Slashes stay, so that names may lead into folders: "pics/a b.png" becomes
        // "pics/a%20b.png". Quotes and ampersands are encoded, which keeps the attribute intact.
        renamed += QUrl::toPercentEncoding(name->second, "/");
        done = match.capturedEnd(u"name");
    }
    // A replaced name has its tag before it and can't end at 0, so 0 means that nothing was
    // renamed.
    return done ? renamed + text.sliced(done) : QByteArray();
}
