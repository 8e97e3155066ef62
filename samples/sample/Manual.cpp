/*
 * Writes a small PDF manual by hand, with a document of the player embedded in it. The objects are
 * collected in order, and their texts refer to each other by fixed numbers; only at the end are
 * they joined and their byte positions listed. The embedded file is stored once and shared by the
 * frames on both pages.
 */
#include "samples/sample/Manual.h"

#include "platform/SafeFile.h"

#include <QByteArray>
#include <QFile>
#include <QList>

namespace {

/// The objects of a PDF file, numbered from 1 in the order in which they are added.
class PdfObjects {
public:
    void Add(const QByteArray& object) { m_objects.append(object); }
    // The length counts the data alone, without the line break before endstream.
    void AddStream(const QByteArray& entries, const QByteArray& data) {
        Add("<< " + entries + " /Length " + QByteArray::number(data.size()) + " >>\nstream\n" +
            data + "\nendstream");
    }

    /// The first object is the catalogue.
    QByteArray GetFile() const {
        // Each position is noted just before its object is appended, so it is the offset of that
        // object's first byte: 15 for the first, right after the header. Entries must be exactly
        // 20 bytes long, hence the padding to ten digits and the blank before the line break.
        QByteArray file = "%PDF-1.7\n%\xE2\xE3\xCF\xD3\n";
        QByteArray places = "0000000000 65535 f \n";
        for (qsizetype i = 0; i < m_objects.size(); ++i) {
            places += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
            file += QByteArray::number(i + 1) + " 0 obj\n" + m_objects[i] + "\nendobj\n";
        }
        // One more than there are objects, as the free entry 0 counts too: 11 objects give 12.
        const QByteArray size = QByteArray::number(m_objects.size() + 1);
        const QByteArray start = QByteArray::number(file.size());
        return file + "xref\n0 " + size + '\n' + places + "trailer\n<< /Root 1 0 R /Size " + size +
               " >>\nstartxref\n" + start + "\n%%EOF\n";
    }

private:
    QList<QByteArray> m_objects;
};

QByteArray GetPage(const QByteArray& content, const QByteArray& annotation) {
    return "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents " + content +
           " 0 R /Annots [" + annotation + " 0 R] /Resources << /Font << /Text 9 0 R >> >> >>";
}

// The name goes between the parentheses as it is, so it must not contain unbalanced ones or a
// backslash. Objects 10 and 11 are the embedded file and the picture shown in the frame.
QByteArray GetAnnotation(const QByteArray& name, const QByteArray& rect) {
    return "<< /Type /Annot /Subtype /QMKavroPlayer /F 4 /Version /1.0 /NM (" + name + ") /Rect [" +
           rect + "] /QMKavroPlayerF 10 0 R /AP << /N 11 0 R >> >>";
}

} // namespace

bool WriteManual(const QString& document, const QString& manual) {
    QFile file(document);
    if (!file.open(QIODevice::ReadOnly)) return false;
    const QByteArray content = file.readAll();
    const QByteArray size = QByteArray::number(content.size());

    // The order of the calls is the numbering: 1 catalogue, 2 page tree, 3 and 4 pages, 5 and 6
    // their texts, 7 and 8 their frames, 9 font, 10 file, 11 picture. An object put in between
    // shifts all later ones, and every reference to them must follow.
    PdfObjects objects;
    objects.Add("<< /Type /Catalog /Pages 2 0 R >>");
    objects.Add("<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 >>");
    objects.Add(GetPage("5", "7"));
    objects.Add(GetPage("6", "8"));
    objects.AddStream({},
                      "BT /Text 26 Tf 57 760 Td (Planetary gear motor) Tj /Text 12 Tf 0 -30 Td "
                      "(Click the frame, then turn the motor with the right mouse button.) Tj ET");
    objects.AddStream({}, "BT /Text 26 Tf 57 760 Td (Maintenance) Tj /Text 12 Tf 0 -30 Td "
                          "(Under Views the motor shows how it comes apart.) Tj ET");
    objects.Add(GetAnnotation("gear motor, overview", "57 300 538 700"));
    objects.Add(GetAnnotation("gear motor, maintenance", "57 400 457 700"));
    objects.Add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
    objects.AddStream(
        "/Type /EmbeddedFile /Filename /Gear#20motor /Subtype /VRK /Params << /Size " + size +
            " >>",
        content);
    objects.AddStream("/Type /XObject /Subtype /Form /FormType 1 /BBox [0 0 100 100] /Resources << "
                      "/Font << /TRELLANET 9 0 R >> /ProcSet [/PDF /Text] >>",
                      "BT /TRELLANET 16 Tf 10 40 TD ( Trellane)Tj ET q 10 w 0.5 0.5 0.5 RG "
                      "1 1 99 99 re S Q");
    // False when the document could not be opened, otherwise whatever saving reports.
    return platform::saveFile(manual, objects.GetFile());
}
