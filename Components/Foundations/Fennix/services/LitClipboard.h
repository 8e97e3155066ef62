#pragma once

#include <QImage>
#include <QString>
#include <QStringList>

#include <memory>
#include <optional>
#include <vector>

/// The clipboard that all programs share. What a function doesn't find there, it answers with
/// nothing.

/// Whether there is data of that kind: a MIME type.
bool HasClipboardData(const QString& mimeType);
void EmptyClipboardData();

void SetClipboardText(const QString& text);
/// With line feeds, whatever breaks its lines there. Cells of a table are parted by tabs.
std::optional<QString> GetClipboardText();

/// A text that only programs understand which know the name of its format. What it needs is held
/// until something else is on the clipboard.
void SetClipboardPrivateText(const QString& text, const QString& format,
                             std::vector<std::shared_ptr<const void>> needed = {});
std::optional<QString> GetClipboardPrivateText(const QString& format);

/// Files copied in a file manager.
std::optional<QStringList> GetClipboardFileList();

/// Opaque.
std::optional<QImage> GetClipboardImage();
/// Also writes the image to a BMP file.
bool WriteClipboardImage(const QImage& image, const QString& path);
