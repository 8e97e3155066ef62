#pragma once

#include "Fennix/values/LitColor.h"

#include <cstdint>
#include <vector>

class QImage;

/// A bitmap as OpenGL takes it: red, green, blue and optionally alpha, a byte each, in rows without
/// gaps from the bottom up. The loaders return false, and leave it empty, for what they can't read.
class CLitGLBitmap {
public:
    /// With `powerOfTwo`, what is loaded is scaled to sides that are powers of two.
    explicit CLitGLBitmap(bool powerOfTwo = false) : m_bPowerOfTwo(powerOfTwo) {}

    /// What is loaded from now on gets an alpha channel: its own if it has one, else 0 for the
    /// pixels of the key colour.
    void SetRGBAOutput(const CLitColor& key = {0, 0, 0});

    /// A BMP file.
    bool LoadFromFile(const QString& path);
    bool LoadFromBitmap(const QImage& bitmap);
    /// One of the program's pictures.
    bool LoadFromResource(int id);
    void Reset();

    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }
    bool HasAlpha() const { return m_bRGBA; }
    /// Upload them with an unpack alignment of 1.
    const std::vector<std::uint8_t>& GetPixels() const { return m_pixels; }

private:
    QImage Convert(const QImage& bitmap) const;
    /// No larger than the textures of the current context, if there is one.
    static QImage ScaleToPowerOfTwo(const QImage& image);

    std::vector<std::uint8_t> m_pixels;
    int m_nWidth = 0;
    int m_nHeight = 0;
    CLitColor m_keyColor{0, 0, 0};
    bool m_bPowerOfTwo;
    bool m_bRGBA = false;
};
