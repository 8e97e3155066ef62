#include "engine/storage/io/LitStyleSheets.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>
#include <QXmlStreamReader>

#include <map>

namespace {

/// Only values in double quotes count.
std::map<QString, QString> ParseInstructionAttributes(const QString& text) {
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
    for (const QString& path : {place.filePath(), drawing.dir().filePath(place.fileName())})
        if (QFileInfo(path).isFile()) return path;
    return {};
}

} // namespace

QStringList LitListStyleSheets(const QString& drawing) {
    const QFileInfo info(drawing);
    QFile file(drawing);
    if (info.suffix().compare(u"svg", Qt::CaseInsensitive) != 0 || !info.isFile() ||
        !file.open(QFile::ReadOnly))
        return {};
    QStringList sheets;
    QXmlStreamReader xml(&file);
    while (!xml.atEnd() && xml.readNext() != QXmlStreamReader::StartElement) {
        if (!xml.isProcessingInstruction() ||
            xml.processingInstructionTarget().compare(u"xml-stylesheet", Qt::CaseInsensitive) != 0)
            continue;
        std::map<QString, QString> attributes =
            ParseInstructionAttributes(xml.processingInstructionData().toString());
        if (attributes["type"] != u"text/css") continue;
        if (const QString sheet = FindStyleSheet(info, attributes["href"]); !sheet.isEmpty())
            sheets << sheet;
    }
    return sheets;
}
