/*
 * Lays out a whole BMP file in memory, with headers, palette and padded rows, and hands it over to
 * be written in one go.
 */
#include "engine/render/images/LitBitmapFile.h"

#include "platform/SafeFile.h"

#include <QtEndian>

#include <cstring>
#include <limits>

bool LitBitmapFile::Save(const QString& path) const {
    constexpr std::size_t HEADERS = 54, INFO_HEADER = 40;
    const std::size_t rowBytes = std::size_t(m_size.width()) * std::size_t(m_nBitsPerPixel / 8);
    // Rows are padded to multiples of 4 bytes: 5 pixels of 24 bits take 15 bytes and get 16.
    const std::size_t stride = (rowBytes + 3) / 4 * 4;
    const std::size_t pixelsAt = HEADERS + m_palette.size_bytes();
    const std::size_t pixelBytes = stride * std::size_t(m_size.height());
    // The header states the file's size in 32 bits.
    if (pixelsAt + pixelBytes > std::numeric_limits<std::uint32_t>::max()) return false;

    // The zeros serve as the fields that aren't put below, such as compression (none), and as the
    // padding of rows.
    QByteArray file(qsizetype(pixelsAt + pixelBytes), '\0');
    char* const bytes = file.data();
    const auto put = [bytes](std::size_t at, auto value) { qToLittleEndian(value, bytes + at); };
    // 96 dpi are 3779.5 dots per metre, stored as 3780.
    const auto toDotsPerMeter = [](float dpi) { return std::uint32_t(dpi / 0.0254f + 0.5f); };
    bytes[0] = 'B';
    bytes[1] = 'M';
    put(2, std::uint32_t(file.size()));
    put(10, std::uint32_t(pixelsAt));
    put(14, std::uint32_t(INFO_HEADER));
    put(18, std::int32_t(m_size.width()));
    // A positive height means that the bottom row comes first, as the rows are copied below.
    put(22, std::int32_t(m_size.height()));
    put(26, std::uint16_t(1)); // planes
    put(28, std::uint16_t(m_nBitsPerPixel));
    put(34, std::uint32_t(pixelBytes));
    put(38, toDotsPerMeter(m_fHorizontalDpi));
    put(42, toDotsPerMeter(m_fVerticalDpi));
    for (std::size_t i = 0; i < m_palette.size(); ++i)
        put(HEADERS + 4 * i, m_palette[i]);
    for (int y = 0; y < m_size.height(); ++y)
        std::memcpy(bytes + pixelsAt + std::size_t(y) * stride, m_pBottomRow + y * m_nRowStep,
                    rowBytes);
    return platform::saveFile(path, file);
}
