/*
 * Reads and writes the system clipboard through Qt: plain text, text in private formats, file
 * lists and images. The getters answer nullopt when there is no data of their kind, which keeps an
 * empty text apart from none. Private text goes out as a PrivateText object that makes its bytes
 * on request; if that object itself comes back on reading, its string is taken directly. Text
 * copied from a table passes through ReadCells, which undoes the quoting.
 */
#include "Fennix/services/LitClipboard.h"

#include <QClipboard>
#include <QDir>
#include <QGuiApplication>
#include <QMimeData>
#include <QPainter>
#include <QRegularExpression>
#include <QUrl>

namespace {

const QMimeData* clipboardData() { return QGuiApplication::clipboard()->mimeData(); }

// Qt's name on Windows for a clipboard format registered under its own name. Writing and reading
// must both build it here, or the types won't match.
QString privateType(const QString& format) {
    return QStringLiteral("application/x-qt-windows-mime;value=\"") + format + u'"';
}

/// UTF-16 with its closing zero, as such formats are on systems where clipboards hold numbered
/// ones. The bytes are made for other programs only: copied objects may have tens of megabytes.
class PrivateText : public QMimeData {
public:
    PrivateText(const QString& text, const QString& format,
                std::vector<std::shared_ptr<const void>> needed)
        : m_text(text), m_type(privateType(format)), m_needed(std::move(needed)) {}

    const QString& GetText() const { return m_text; }

    bool hasFormat(const QString& type) const override { return type == m_type; }
    QStringList formats() const override { return {m_type}; }

protected:
    QVariant retrieveData(const QString& type, QMetaType) const override {
        if (type != m_type) return {};
        // The size plus one takes in the zero that utf16() puts after the text: "ab" becomes 6
        // bytes.
        return QByteArray(reinterpret_cast<const char*>(m_text.utf16()),
                          (m_text.size() + 1) * qsizetype(sizeof(char16_t)));
    }

private:
    const QString m_text;
    const QString m_type;
    // Not read anywhere: holding the pointers keeps alive what the text needs for as long as this
    // object exists.
    const std::vector<std::shared_ptr<const void>> m_needed;
};

/// Spreadsheets end each row with a line break, also the last one, and put cells in quotes that
/// have breaks or quotes of their own. Those breaks stay only where there is no other cell.
QString ReadCells(QString cells) {
    // A quote opens only at the start of a cell and closes only at its end, that is, next to a
    // tab, a line break or the edge of the text. Within it, quotes count only in pairs.
    static const QRegularExpression s_quoted(
        QStringLiteral("(?<![^\\t\\n])\"((?:[^\"]|\"\")*)\"(?![^\\t\\n])"));
    static const QRegularExpression s_needsQuotes(QStringLiteral("[\\t\\n\"]"));
    if (cells.endsWith(u'\n')) cells.chop(1);
    QString read;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& match : s_quoted.globalMatch(cells)) {
        // A cell without tab, break or quote inside needed no quoting, so its quotes belong to the
        // text and stay.
        if (!match.capturedView(1).contains(s_needsQuotes)) continue;
        QString cell = match.captured(1).replace(QStringLiteral("\"\""), QStringLiteral("\""));
        // A match shorter than the text means that there are other cells, where a break would look
        // like a new row. So a cell of "a", break, "b" beside a cell "c" reads "a b", tab, "c".
        if (match.capturedLength() < cells.size()) cell = cell.simplified();
        // Copies everything since the last rewritten cell, including quoted cells that were passed
        // over.
        read += QStringView(cells).sliced(end, match.capturedStart() - end);
        read += cell;
        end = match.capturedEnd();
    }
    return read += QStringView(cells).sliced(end);
}

} // namespace

bool HasClipboardData(const QString& mimeType) {
    const QMimeData* data = clipboardData();
    return data && data->hasFormat(mimeType);
}

void EmptyClipboardData() { QGuiApplication::clipboard()->clear(); }

void SetClipboardText(const QString& text) { QGuiApplication::clipboard()->setText(text); }

std::optional<QString> GetClipboardText() {
    const QMimeData* data = clipboardData();
    if (!data || !data->hasText()) return std::nullopt;
    // Takes a carriage return with its line feed as one break. ReadCells relies on this, as it
    // looks for line feeds only.
    static const QRegularExpression s_lineBreak(QStringLiteral("\\R"));
    const QString text = data->text().replace(s_lineBreak, QStringLiteral("\n"));
    // Tabs alone may stand in any text.
    const bool isTable = data->html().contains(QStringLiteral("<td"), Qt::CaseInsensitive);
    return isTable ? ReadCells(text) : text;
}

void SetClipboardPrivateText(const QString& text, const QString& format,
                             std::vector<std::shared_ptr<const void>> needed) {
    // The clipboard takes ownership of the object, so it isn't deleted here.
    QGuiApplication::clipboard()->setMimeData(new PrivateText(text, format, std::move(needed)));
}

std::optional<QString> GetClipboardPrivateText(const QString& format) {
    const QString type = privateType(format);
    if (!HasClipboardData(type)) return std::nullopt;
    // The type has been checked above, so an object of this class holds the format asked for.
    if (const auto* const own = dynamic_cast<const PrivateText*>(clipboardData()))
        return own->GetText();
    // Kept in a variable because the view below points into these bytes.
    const QByteArray bytes = clipboardData()->data(type);
    const QStringView text(reinterpret_cast<const QChar*>(bytes.constData()),
                           bytes.size() / qsizetype(sizeof(char16_t)));
    // The text ends at its first zero, or with the data if there is none. An odd last byte has
    // already been dropped by the division.
    const qsizetype end = text.indexOf(QChar(0));
    return text.first(end < 0 ? text.size() : end).toString();
}

std::optional<QStringList> GetClipboardFileList() {
    const QMimeData* data = clipboardData();
    if (!data || !data->hasUrls()) return std::nullopt;
    QStringList paths;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile()) paths.append(QDir::cleanPath(url.toLocalFile()));
    // Links to remote places alone count as no file list.
    if (paths.isEmpty()) return std::nullopt;
    return paths;
}

std::optional<QImage> GetClipboardImage() {
    const QMimeData* data = clipboardData();
    if (!data || !data->hasImage()) return std::nullopt;
    // The clipboard may announce an image that can't be converted, which leaves a null one.
    const QImage image = qvariant_cast<QImage>(data->imageData());
    if (image.isNull()) return std::nullopt;
    if (!image.hasAlphaChannel()) return image.convertToFormat(QImage::Format_RGB32);
    // What is transparent is black below, mostly.
    QImage opaque(image.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    // The painter is a temporary, so it has finished with the image before that is returned.
    QPainter(&opaque).drawImage(opaque.rect(), image);
    return opaque;
}

bool WriteClipboardImage(const QImage& image, const QString& path) {
    // The format is given outright, so the ending of the path doesn't decide it.
    return image.save(path, "BMP");
}
