#include "sgl/io/sglImageFormat.h"

#include <QImage>

#include <cstring>

// PNG pictures, for logos, textures and backgrounds: the toolkit reads them, and the scene graph
// wants their rows from the bottom up.
namespace {

sglImage ReadPng(const std::string& path) {
    const QImage file(QString::fromStdString(path), "PNG");
    if (file.isNull()) return {};
    const bool hasAlpha = file.hasAlphaChannel();
    const QImage rows =
        file.convertToFormat(hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
    sglImage image = sglMakeImage(rows.width(), rows.height(), hasAlpha ? GL_RGBA : GL_RGB);
    if (!image) return {};
    const std::size_t length = image.byteCount / std::size_t(image.height);
    std::uint8_t* row = image.pixels.get();
    for (int y = rows.height(); y-- > 0; row += length)
        std::memcpy(row, rows.constScanLine(y), length);
    return image;
}

const sglImageFormat s_pngReader({"png"}, sglReadImageWith<ReadPng>);

} // namespace
