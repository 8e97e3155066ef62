#include "engine/vectorize/read/LitVectorImageLoaderSVG.h"

#include "engine/vectorize/read/LitSvgGeometry.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>

#include <algorithm>

namespace {

constexpr int TEXT_PARSE_ERROR = 82700, TEXT_NO_DRAWING = 82701;

/// Documents name these files: no device, no pipe, and nothing that won't fit into the memory.
bool OpenPlainFile(QFile& file) {
    const QFileInfo info(file);
    if (info.exists() &&
        (!info.isFile() || std::size_t(info.size()) > platform::XmlDocument::maxFileSize()))
        return false;
    return file.open(QIODevice::ReadOnly);
}

void ReportParseError(const QString& path, int code, const QString& reason, qint64 line,
                      qint64 column) {
    platform::tell(
        platform::text(TEXT_PARSE_ERROR, {path, QString::number(code, 16).toUpper(), reason,
                                          QString::number(line), QString::number(column)}));
}

/// Only values in double quotes count.
std::map<QString, QString> ParseInstructionAttributes(const QString& text) {
    static const QRegularExpression pair(QStringLiteral(R"re(\G\s*([^=]+)=[^"]*"([^"]*)")re"));
    std::map<QString, QString> attributes;
    for (const QRegularExpressionMatch& match : pair.globalMatch(text))
        attributes[match.captured(1)] = match.captured(2);
    return attributes;
}

/// White space is as it stands only where the element asks for that.
QString NormalizeText(const QString& text, bool preserve) {
    return preserve ? text : text.simplified();
}

bool PreservesSpace(const QXmlStreamAttributes& attributes) {
    return attributes.value("xml:space") == u"preserve";
}

} // namespace

LitRef<CLitVectorGroup> CLitVectorImageLoaderSVG::Load(const QString& path) {
    QFile file(path);
    if (!OpenPlainFile(file)) {
        ReportParseError(path, QFileDevice::OpenError, file.errorString(), 0, 0);
        return nullptr;
    }
    m_xml.setDevice(&file);
    LitRef<CLitVectorGroup> root;
    while (!m_xml.atEnd()) {
        m_xml.readNext();
        if (m_xml.isProcessingInstruction()) ReadStyleSheetInstruction(path);
        if (!m_xml.isStartElement()) continue;
        root = LitMake<CLitVectorGroup>();
        ReadElement(*root, 0);
    }
    if (!m_xml.hasError()) return root;
    if (!root && m_xml.error() == QXmlStreamReader::PrematureEndOfDocumentError)
        platform::tell(platform::text(TEXT_NO_DRAWING));
    else
        ReportParseError(path, m_xml.error(), m_xml.errorString(), m_xml.lineNumber(),
                         m_xml.columnNumber());
    return nullptr;
}

void CLitVectorImageLoaderSVG::ReadStyleSheetInstruction(const QString& svgPath) {
    if (m_xml.processingInstructionTarget().compare(u"xml-stylesheet", Qt::CaseInsensitive) != 0)
        return;
    std::map<QString, QString> attributes =
        ParseInstructionAttributes(m_xml.processingInstructionData().toString());
    if (attributes["type"] != u"text/css") return;
    const QUrl address = QUrl::fromLocalFile(QFileInfo(svgPath).absoluteFilePath())
                             .resolved(QUrl(attributes["href"].replace(u'\\', u'/')));
    QFile file(address.toLocalFile());
    if (address.isLocalFile() && OpenPlainFile(file))
        m_styles.ParseStyleSheet(QString::fromLocal8Bit(file.readAll()));
}

void CLitVectorImageLoaderSVG::ReadElement(CLitVectorGroup& group, int depth) {
    if (depth > MAX_DEPTH) return m_xml.skipCurrentElement();
    const QXmlStreamAttributes attributes = m_xml.attributes();
    if (const auto matrix = ReadSvgTransform(attributes.value("transform")))
        group.m_matrix = *matrix;
    if (!m_styles.ReadStyle(attributes, group.m_style)) return m_xml.skipCurrentElement();
    while (m_xml.readNextStartElement()) {
        const QString name = GetName();
        if (name == u"g")
            ReadGroup(group, depth + 1);
        else if (name == u"defs") // shapes in there are only drawn where others refer to them
            ReadElement(*LitMake<CLitVectorGroup>(), depth + 1);
        else if (name == u"style")
            ReadStyleElement();
        else if (name == u"lineargradient" || name == u"radialgradient")
            ReadGradient();
        else if (name == u"text")
            ReadText(PlaceByTransform(group));
        else
            ReadShape(name, group);
    }
}

void CLitVectorImageLoaderSVG::ReadGroup(CLitVectorGroup& parent, int depth) {
    const auto group = LitMake<CLitVectorGroup>();
    group->m_id = m_xml.attributes().value("id").toString();
    parent.AddChild(group);
    ReadElement(*group, depth);
}

CLitVectorGroup& CLitVectorImageLoaderSVG::PlaceByTransform(CLitVectorGroup& group) const {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    const std::optional<sglMatrixf> matrix = ReadSvgTransform(attributes.value("transform"));
    if (!matrix) return group;
    const auto transformed = LitMake<CLitVectorGroup>();
    transformed->m_matrix = *matrix;
    group.AddChild(transformed);
    return *transformed;
}

void CLitVectorImageLoaderSVG::ReadStyleElement() {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    const QStringView type = attributes.value("type");
    const QString text = ReadCharacters();
    if (type.isEmpty() || type == u"text/css") m_styles.ParseStyleSheet(text);
}

void CLitVectorImageLoaderSVG::ReadGradient() {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    std::vector<QXmlStreamAttributes> stops;
    while (m_xml.readNextStartElement()) {
        if (GetName() == u"stop") stops.push_back(m_xml.attributes());
        m_xml.skipCurrentElement();
    }
    m_styles.AddGradient(attributes, stops);
}

void CLitVectorImageLoaderSVG::ReadShape(const QString& name, CLitVectorGroup& group) {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    const LitRef<CLitVectorElementPath> path = ReadSvgShape(name, attributes);
    if (path && m_styles.ReadStyle(attributes, path->m_style))
        PlaceByTransform(group).AddChild(path);
    m_xml.skipCurrentElement();
}

QString CLitVectorImageLoaderSVG::ReadCharacters() {
    // The toolkit's own function for this recurses as deep as the file nests.
    QString text;
    for (int depth = 1; depth > 0 && !m_xml.atEnd();) {
        m_xml.readNext();
        if (m_xml.isCharacters()) text += m_xml.text();
        depth += int(m_xml.isStartElement()) - int(m_xml.isEndElement());
    }
    return text;
}

void CLitVectorImageLoaderSVG::ReadText(CLitVectorGroup& group) {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    sglVec3f anchor{0, 0, 0};
    const auto addText = [&](const QXmlStreamAttributes& own, const QString& characters) {
        if (!own.value("x").isEmpty()) anchor.x = ReadSvgNumber(own.value("x"));
        if (!own.value("y").isEmpty()) anchor.y = ReadSvgNumber(own.value("y"));
        const auto text = LitMake<CLitVectorElementText>(m_pFonts);
        text->m_anchor = anchor;
        text->m_text = NormalizeText(characters, PreservesSpace(attributes) || PreservesSpace(own));
        const bool isShown =
            m_styles.ReadStyle(attributes, text->m_style) && m_styles.ReadStyle(own, text->m_style);
        text->BuildGlyphs();
        if (isShown) group.AddChild(text);
        return text;
    };
    anchor = {ReadSvgNumber(attributes.value("x")), ReadSvgNumber(attributes.value("y")), 0};

    QString whole;
    bool hasSpans = false;
    while (!m_xml.atEnd() && m_xml.readNext() != QXmlStreamReader::EndElement) {
        if (m_xml.isCharacters()) whole += m_xml.text();
        if (!m_xml.isStartElement()) continue;
        if (GetName() == u"tspan") {
            const QXmlStreamAttributes span = m_xml.attributes();
            addText(span, ReadCharacters());
            hasSpans = true;
        } else {
            whole += ReadCharacters();
        }
    }
    if (!hasSpans) addText({}, whole)->FitFontSize();
}
