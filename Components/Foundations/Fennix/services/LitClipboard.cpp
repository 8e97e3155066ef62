#include "Fennix/services/LitClipboard.h"

#include <QClipboard>
#include <QDir>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

namespace {

const QMimeData* clipboardData() { return QGuiApplication::clipboard()->mimeData(); }

QString privateType(const QString& format) {
    return QStringLiteral("application/x-qt-windows-mime;value=\"") + format + u'"';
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
    return data->text();
}

// UTF-16 with its closing zero, as such formats are on systems where clipboards hold numbered ones.

void SetClipboardPrivateText(const QString& text, const QString& format) {
    auto* data = new QMimeData;
    data->setData(privateType(format), QByteArray(reinterpret_cast<const char*>(text.utf16()),
                                                  (text.size() + 1) * qsizetype(sizeof(char16_t))));
    QGuiApplication::clipboard()->setMimeData(data);
}

std::optional<QString> GetClipboardPrivateText(const QString& format) {
    const QString type = privateType(format);
    if (!HasClipboardData(type)) return std::nullopt;
    const QByteArray bytes = clipboardData()->data(type);
    const QStringView text(reinterpret_cast<const QChar*>(bytes.constData()),
                           bytes.size() / qsizetype(sizeof(char16_t)));
    const qsizetype end = text.indexOf(QChar(0));
    return text.first(end < 0 ? text.size() : end).toString();
}

std::optional<QStringList> GetClipboardFileList() {
    const QMimeData* data = clipboardData();
    if (!data || !data->hasUrls()) return std::nullopt;
    QStringList paths;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile()) paths.append(QDir::cleanPath(url.toLocalFile()));
    if (paths.isEmpty()) return std::nullopt;
    return paths;
}

std::optional<QImage> GetClipboardImage() {
    const QMimeData* data = clipboardData();
    if (!data || !data->hasImage()) return std::nullopt;
    const QImage image = qvariant_cast<QImage>(data->imageData());
    if (image.isNull()) return std::nullopt;
    return image.convertToFormat(QImage::Format_RGB32);
}

bool WriteClipboardImage(const QImage& image, const QString& path) {
    return image.save(path, "BMP");
}
