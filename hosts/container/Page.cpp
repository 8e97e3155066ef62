/*
 * Reads a page from XML and writes it back in the same form. Loading walks the children of the
 * root element once, collecting objects with their parameters and scripts, and passes over
 * elements it doesn't know, which a later save therefore drops. Both directions report failure as
 * text and success as an empty string. Loading appends to the lists, so it expects a fresh page.
 */
#include "Page.h"

#include <QFile>
#include <QSaveFile>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace {

// Only the encoding tells bytes from text: a number that was saved comes back as a string.
QVariant readValue(const QXmlStreamAttributes& attributes) {
    const QString text = attributes.value("value").toString();
    if (attributes.value("encoding") == u"base64") return QByteArray::fromBase64(text.toLatin1());
    return text;
}

Page::Object readObject(QXmlStreamReader& xml) {
    const QXmlStreamAttributes attributes = xml.attributes();
    Page::Object object{
        attributes.value("id").toString(),
        attributes.value("classid").toString(),
        QSize(attributes.value("width").toInt(), attributes.value("height").toInt()),
        {}};
    // Base 0 takes the notation from the prefix: "0x10000" and "65536" both give 65536. Without
    // the attribute, the version stays unset, and none is written later.
    if (const auto version = attributes.value("version"); !version.isEmpty())
        object.settings.version = version.toString().toUInt(nullptr, 0);
    while (xml.readNextStartElement()) {
        if (xml.name() == u"param")
            object.settings.write(xml.attributes().value("name").toString(),
                                  readValue(xml.attributes()));
        // Moves to the end of the child, known or not; otherwise the loop would go on inside it.
        // The attributes have to be read before.
        xml.skipCurrentElement();
    }
    return object;
}

void writeObject(QXmlStreamWriter& xml, const Page::Object& object) {
    xml.writeStartElement("object");
    xml.writeAttribute("id", object.id);
    xml.writeAttribute("classid", object.classId);
    xml.writeAttribute("width", QString::number(object.size.width()));
    xml.writeAttribute("height", QString::number(object.size.height()));
    if (object.settings.version)
        xml.writeAttribute("version", "0x" + QString::number(*object.settings.version, 16));
    for (const auto& [name, value] : object.settings.entries()) {
        xml.writeStartElement("param");
        xml.writeAttribute("name", name);
        // Bytes may include some that XML can't hold, hence base64.
        if (value.typeId() == QMetaType::QByteArray) {
            xml.writeAttribute("encoding", "base64");
            xml.writeAttribute("value", value.toByteArray().toBase64());
        } else {
            xml.writeAttribute("value", value.toString());
        }
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

} // namespace

// After an error in the middle, what was read up to there stays in the page.
QString Page::load(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return file.errorString();
    QXmlStreamReader xml(&file);
    if (!xml.readNextStartElement() || xml.name() != u"page") return "This is not a page.";
    title = xml.attributes().value("title").toString();
    color = QColor(xml.attributes().value("color").toString());
    base = QUrl(xml.attributes().value("base").toString());
    while (xml.readNextStartElement()) {
        if (xml.name() == u"object")
            objects.push_back(readObject(xml));
        else if (xml.name() == u"script")
            scripts << xml.readElementText();
        else
            xml.skipCurrentElement();
    }
    // The loop ends in the same way at the closing tag and at broken XML; only this tells them
    // apart.
    return xml.hasError() ? xml.errorString() : QString();
}

QString Page::save(const QString& path) const {
    // Writes to a temporary file, which replaces the old one at commit. Until then, a failure
    // leaves the old page as it was.
    QSaveFile file(path);
    if (!file.open(QFile::WriteOnly)) return file.errorString();
    QXmlStreamWriter xml(&file);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement("page");
    xml.writeAttribute("title", title);
    if (color.isValid()) xml.writeAttribute("color", color.name());
    if (!base.isEmpty()) xml.writeAttribute("base", base.toString());
    for (const Object& object : objects)
        writeObject(xml, object);
    for (const QString& script : scripts)
        xml.writeTextElement("script", script);
    xml.writeEndDocument();
    return !xml.hasError() && file.commit() ? QString() : file.errorString();
}
