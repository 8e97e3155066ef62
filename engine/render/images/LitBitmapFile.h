#pragma once

#include <QSize>
#include <QString>

#include <cstddef>
#include <cstdint>
#include <span>

/// Pixels to be written as an uncompressed BMP file. Unlike the toolkit's writer this keeps all
/// bytes of a pixel, alpha too.
struct LitBitmapFile {
    QSize m_size;
    /// 8, 24 or 32.
    int m_nBitsPerPixel = 24;
    const std::uint8_t* m_pBottomRow = nullptr;
    /// Bytes from a row to the one above it.
    std::ptrdiff_t m_nRowStep = 0;
    /// 0x00RRGGBB, for 8 bits.
    std::span<const std::uint32_t> m_palette = {};
    /// 0 leaves the resolution unstated.
    float m_fHorizontalDpi = 0;
    float m_fVerticalDpi = 0;

    /// False when the picture is too large for the format or the file can't be written; a former
    /// file then stays as it was.
    bool Save(const QString& path) const;
};
