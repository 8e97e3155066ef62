/*
 * Packs a document file with its path into one block of bytes or text, and gets it back. FromFile
 * reads the file, and ToText wraps what ToBytes lays out. FromText undoes the Base64 and leaves
 * every check of the layout to FromBytes. Unpack then writes the contents out as a file again, if
 * IsKnown accepts the stored path.
 */
#include "Products/activex/LitPackedDocument.h"

#include "engine/storage/io/LitIO.h"
#include "Fennix/net/LitRemoteFile.h"
#include "platform/SafeFile.h"

#include <QFile>
#include <QFileInfo>
#include <QtEndian>

#include <algorithm>

// The bytes: the size of all that follows (32 bits), the path as a zero-terminated text in a field
// of fixed size, the file.

namespace {

constexpr qsizetype SIZE_FIELD = sizeof(std::uint32_t);
// Units, not bytes: the field takes 520 bytes in the wide form and 260 in the older one.
constexpr qsizetype PATH_UNITS = 260;
constexpr qsizetype PATH_BYTES = PATH_UNITS * qsizetype(sizeof(char16_t));

/// Full paths begin with an ASCII character.
bool HasWidePath(const QByteArray& bytes) { return bytes.at(SIZE_FIELD + 1) == '\0'; }

// Ends at the first zero or after 260 units, so a field without a terminator isn't overrun.
QString ReadWidePath(const char* field) {
    QString path;
    for (qsizetype i = 0; i < PATH_UNITS; ++i) {
        const auto unit = qFromLittleEndian<char16_t>(field + i * qsizetype(sizeof(char16_t)));
        if (unit == 0) break;
        path += QChar(unit);
    }
    return path;
}

/// One character a unit, as older controls wrote it; the other form has none below 0x80.
bool IsPlainBase64(const QString& text) {
    // Two characters in one unit give at least 0x2B00, as '+' is the lowest in Base64. Empty text
    // counts as plain and fails later in FromBytes.
    return std::ranges::all_of(text, [](QChar unit) { return unit.unicode() < 0x80; });
}

} // namespace

std::optional<LitPackedDocument> LitPackedDocument::FromFile(const QString& path) {
    QFile file(path);
    // The size is stored in 32 bits.
    if (path.isEmpty() || !file.open(QFile::ReadOnly) ||
        file.size() > std::numeric_limits<std::int32_t>::max() - PATH_BYTES)
        return {};
    LitPackedDocument document{QFileInfo(file).absoluteFilePath(), file.readAll()};
    // A read that breaks off shows only in the shorter result.
    if (document.m_content.size() != file.size()) return {};
    return document;
}

QByteArray LitPackedDocument::ToBytes() const {
    QByteArray bytes(SIZE_FIELD + PATH_BYTES, '\0');
    // The size leaves itself out: 1000 bytes of contents give 1520.
    qToLittleEndian(std::uint32_t(PATH_BYTES + m_content.size()), bytes.data());
    // The end of a long path names the file.
    const QString path = m_path.size() < PATH_UNITS ? m_path : u'/' + m_path.right(PATH_UNITS - 2);
    // At most 259 units are written, so the zero fill always leaves a terminator.
    for (qsizetype i = 0; i < path.size(); ++i)
        qToLittleEndian(path[i].unicode(),
                        bytes.data() + SIZE_FIELD + i * qsizetype(sizeof(char16_t)));
    return bytes + m_content;
}

std::optional<LitPackedDocument> LitPackedDocument::FromBytes(const QByteArray& bytes) {
    // Makes sure that the size and the shorter path field are there before either is looked at.
    if (bytes.size() < SIZE_FIELD + PATH_UNITS) return {};
    const bool isWide = HasWidePath(bytes);
    const qsizetype pathBytes = isWide ? PATH_BYTES : PATH_UNITS;
    const qsizetype size = qFromLittleEndian<std::uint32_t>(bytes.constData());
    // Refuses a block that is cut short or has no contents. Bytes beyond the stated size are
    // ignored.
    if (size <= pathBytes || size > bytes.size() - SIZE_FIELD) return {};
    const char* const path = bytes.constData() + SIZE_FIELD;
    return LitPackedDocument{isWide ? ReadWidePath(path)
                                    : QString::fromLocal8Bit(path, qstrnlen(path, PATH_UNITS)),
                             bytes.mid(SIZE_FIELD + pathBytes, size - pathBytes)};
}

QString LitPackedDocument::ToText() const {
    const QByteArray base64 = ToBytes().toBase64();
    // Padded Base64 has a multiple of four characters, so nothing is lost by halving. The first of
    // each pair goes into the low byte: "QU" becomes 0x5551.
    QString text(base64.size() / 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); ++i)
        text[i] = QChar(qFromLittleEndian<char16_t>(base64.constData() + 2 * i));
    return text;
}

std::optional<LitPackedDocument> LitPackedDocument::FromText(const QString& text) {
    QByteArray base64;
    if (IsPlainBase64(text)) {
        base64 = text.toLatin1();
    } else {
        base64.resize(text.size() * 2);
        for (qsizetype i = 0; i < text.size(); ++i)
            qToLittleEndian(text[i].unicode(), base64.data() + 2 * i);
    }
    // One invalid character rejects the whole text instead of being skipped.
    const auto decoded =
        QByteArray::fromBase64Encoding(base64, QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? FromBytes(*decoded) : std::nullopt;
}

bool LitPackedDocument::IsKnown() const {
    return CLitIO::IsDocumentFile(m_path) ||
           CLitIO::IsReadableExtension(CLitIO::GetExtension(m_path).toLower());
}

QString LitPackedDocument::Unpack(const QString& folder) const {
    if (!IsKnown()) return {};
    // Whoever saves the document is offered its own name.
    constexpr qsizetype LONGEST_TITLE = 60;
    // Only the title is shortened, so the extension still tells the kind of file.
    const QString title = CLitIO::GetFileTitle(LitMakeBareFileName(m_path)).left(LONGEST_TITLE);
    const QString path = folder + u'/' + title + u'.' + CLitIO::GetExtension(m_path);
    return platform::saveFile(path, m_content) ? path : QString();
}
