/*
 * Tells whether a PDF file is signed and what its certificate allows, and saves changes by
 * appending them. appendChanges parses the original bytes again, compares the objects with those
 * in memory and writes the differing ones behind the untouched original. A cross-reference section
 * in the file's own form and a trailer that points back to the former section complete the
 * addition.
 */
#include "hosts/reader/Signatures.h"

#include <QList>
#include <QtEndian>

#include <algorithm>
#include <string>
#include <vector>

namespace platform::pdf {
namespace {

QPDFObjectHandle certificateOf(QPDF& file) {
    return file.getRoot().getKeyIfDict("/Perms").getKeyIfDict("/DocMDP");
}

std::string textOf(QPDFObjectHandle object) {
    // unparseResolved writes the object itself. Plain unparse would give an indirect object's
    // reference, such as 12 0 R, which is the same before and after a change.
    return object.isStream() ? object.getDict().unparse() : object.unparseResolved();
}

std::string contentOf(QPDFObjectHandle object) {
    if (!object.isStream()) return object.unparseResolved();
    const std::shared_ptr<Buffer> data = object.getRawStreamData();
    QPDFObjectHandle attributes = object.getDict().shallowCopy();
    // The raw data is still encoded, so the filters in the dictionary stay right. The length is
    // set in a copy, which leaves the object in memory as it was.
    attributes.replaceKey("/Length", QPDFObjectHandle::newInteger(qint64(data->getSize())));
    return attributes.unparse() + "\nstream\n" +
           std::string(reinterpret_cast<const char*>(data->getBuffer()), data->getSize()) +
           "\nendstream";
}

struct Place {
    QPDFObjGen object;
    qsizetype offset;
};

QByteArray plainTable(const std::vector<Place>& places, QPDFObjectHandle trailer) {
    QByteArray table = "xref\n";
    for (const Place& place : places)
        table += QByteArray::number(place.object.getObj()) + " 1\n" +
                 QByteArray::number(place.offset).rightJustified(10, '0') + ' ' +
                 QByteArray::number(place.object.getGen()).rightJustified(5, '0') + " n \n";
    return table + "trailer\n" + QByteArray::fromStdString(trailer.unparse());
}

// Each row has 11 bytes, as /W says: type, offset and generation, the numbers with the high byte
// first. Offset 258 ends in the bytes 1 and 2. The last place must be that of this stream itself,
// whose number heads the object.
QByteArray tableInStream(const std::vector<Place>& places, QPDFObjectHandle trailer) {
    QByteArray rows;
    QPDFObjectHandle index = QPDFObjectHandle::newArray();
    for (const Place& place : places) {
        constexpr char inUse = 1;
        char offset[8];
        char generation[2];
        qToBigEndian(qint64(place.offset), offset);
        qToBigEndian(qint16(place.object.getGen()), generation);
        rows +=
            inUse + QByteArray(offset, sizeof offset) + QByteArray(generation, sizeof generation);
        index.appendItem(QPDFObjectHandle::newInteger(place.object.getObj()));
        index.appendItem(QPDFObjectHandle::newInteger(1));
    }
    trailer.replaceKey("/Type", QPDFObjectHandle::newName("/XRef"));
    trailer.replaceKey("/W", QPDFObjectHandle::parse("[1 8 2]"));
    trailer.replaceKey("/Index", index);
    trailer.replaceKey("/Length", QPDFObjectHandle::newInteger(rows.size()));
    return QByteArray::number(places.back().object.getObj()) + " 0 obj\n" +
           QByteArray::fromStdString(trailer.unparse()) + "\nstream\n" + rows +
           "\nendstream\nendobj";
}

} // namespace

bool isSigned(QPDF& file) {
    constexpr int appendOnly = 2;
    QPDFObjectHandle flags = file.getRoot().getKeyIfDict("/AcroForm").getKeyIfDict("/SigFlags");
    // The flags are bits: 3 contains the bit 2 and counts as signed, 1 alone does not.
    return (flags.isInteger() && (flags.getIntValueAsInt() & appendOnly)) ||
           certificateOf(file).isDictionary();
}

bool doesCertificateAllowAnnotations(QPDF& file) {
    QPDFObjectHandle certificate = certificateOf(file);
    if (!certificate.isDictionary()) return true;
    constexpr int formsAndAnnotations = 3;
    for (QPDFObjectHandle reference : certificate.getKey("/Reference").aitems()) {
        QPDFObjectHandle allowed = reference.getKeyIfDict("/TransformParams").getKeyIfDict("/P");
        if (reference.getKeyIfDict("/TransformMethod").isNameAndEquals("/DocMDP") &&
            allowed.isInteger())
            return allowed.getIntValueAsInt() == formsAndAnnotations;
    }
    // A certificate that names no level in a /DocMDP reference is taken as forbidding.
    return false;
}

QByteArray appendChanges(const QByteArray& file, QPDF& objects) {
    QPDF former;
    former.setSuppressWarnings(true);
    former.processMemoryFile("", file.constData(), std::size_t(file.size()));
    QByteArray written = file;
    std::vector<Place> places;
    // /Size is one more than the highest object number: 20 means that 19 is the last.
    int last = former.getTrailer().getKey("/Size").getIntValueAsInt() - 1;
    for (const QPDFObjectHandle& object : objects.getAllObjects()) {
        const QPDFObjGen number = object.getObjGen();
        last = std::max(last, number.getObj());
        if (textOf(object) == textOf(former.getObject(number))) continue;
        written += '\n';
        // The offset must point at the first digit of the object's number, hence after the line
        // feed.
        places.push_back({number, written.size()});
        written += QByteArray::number(number.getObj()) + ' ' + QByteArray::number(number.getGen()) +
                   " obj\n" + QByteArray::fromStdString(contentOf(object)) + "\nendobj";
    }
    if (places.empty()) return file;

    constexpr char startKey[] = "startxref";
    // sizeof counts the closing zero, so this skips the word and one byte of the line end. From
    // 1234, a line end and %%EOF, the next line takes 1234.
    const qsizetype start = file.lastIndexOf(startKey) + qsizetype(sizeof startKey);
    const qlonglong formerTable = file.mid(start, 30).simplified().split(' ')[0].toLongLong();
    // Readers want the new table in the form of the former one.
    const bool isPlain = file.mid(formerTable, 10).trimmed().startsWith("xref");
    written += '\n';
    const qsizetype table = written.size();
    // A table in a stream is an object too: it takes the next free number and lists itself, as the
    // last place. This precedes /Size, which must count it.
    if (!isPlain) places.push_back({QPDFObjGen(++last, 0), table});
    QPDFObjectHandle trailer = QPDFObjectHandle::newDictionary();
    for (const char* key : {"/Root", "/Info", "/ID"})
        trailer.replaceKey(key, former.getTrailer().getKey(key));
    trailer.replaceKey("/Size", QPDFObjectHandle::newInteger(last + 1));
    // Through this link readers find the objects that haven't changed.
    trailer.replaceKey("/Prev", QPDFObjectHandle::newInteger(formerTable));
    written += isPlain ? plainTable(places, trailer) : tableInStream(places, trailer);
    return written + '\n' + startKey + '\n' + QByteArray::number(table) + "\n%%EOF\n";
}

} // namespace platform::pdf
