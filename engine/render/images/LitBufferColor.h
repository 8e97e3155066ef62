#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QImage>
#include <QPoint>
#include <QSize>

#include <cstdint>
#include <vector>

class CLitColor;

/// A rectangle of screen pixels: a picture of the 3D view, or a part of one. Rows stand from the
/// bottom up, each a multiple of four bytes; a pixel is blue, green, red and, with 32 bits, alpha.
class CLitBufferColor : public CLitObject {
public:
    CLitBufferColor() = default;
    /// Grey. `bitsPerPixel` is 24 or 32.
    explicit CLitBufferColor(const QSize& size, int bitsPerPixel = 24);
    explicit CLitBufferColor(const QImage& image);

    std::size_t GetObjectSize() const override { return sizeof(CLitBufferColor); }
    std::size_t GetMemoryUsage() const override { return m_pixels.capacity(); }
    CLitBufferColor* Clone() const override { return new CLitBufferColor(*this); }
    bool IsValid() const override { return !m_pixels.empty(); }

    QSize GetSize() const { return {m_nWidth, m_nHeight}; }
    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }
    int GetBitsPerPixel() const { return m_nBitsPerPixel; }
    /// Bytes a row.
    int GetStride() const { return (m_nWidth * m_nBitsPerPixel + 31) / 32 * 4; }
    /// False, and nothing changes, when it has that size or a side isn't positive. The pixels are
    /// grey afterwards.
    bool SetSize(const QSize& size);
    /// All pixels, the lowest row first.
    std::uint8_t* GetPixels() { return m_pixels.data(); }
    const std::uint8_t* GetPixels() const { return m_pixels.data(); }
    /// Null outside.
    /// @{
    std::uint8_t* GetPixel(int x, int y);
    const std::uint8_t* GetPixel(int x, int y) const;
    /// @}

    /// Of the current OpenGL context: what lies in its read buffer from the lower left corner on,
    /// and back into its draw buffer.
    /// @{
    void ReadPixels();
    void DrawPixels() const;
    /// @}

    /// Converts the buffer to a toolkit image.
    QImage ToImage() const;
    void Fill(const CLitColor& color);
    /// For pixels that came with red first.
    void ExchangeRedBlue();
    /// What lies outside of either is left out. False for a buffer of another depth.
    bool CopyRect(const CLitBufferColor& source, const QPoint& from, const QPoint& to,
                  const QSize& size);
    /// Fills `destination`, of any size, each pixel with the average of those it covers.
    void Resample(CLitBufferColor& destination) const;
    /// The whole picture, as large as fits into the size; null without pixels or size.
    LitRef<CLitBufferColor> ScaledToFit(const QSize& size) const;
    /// Averages count pixels by their alpha: transparent ones lend no colour to their neighbours.
    void SetAlphaWeighted(bool on) { m_bAlphaWeighted = on; }

    /// Marks on thumbnails; the colour's red and blue change places.
    /// @{
    void GreyLowerTriangle();
    void DrawDiagonals(const CLitColor& color, int count);
    void DrawBorder(const CLitColor& color, int width);
    /// @}
    /// With all of these: the picture of a view that doesn't restore everything.
    void MarkAsPartial();

    /// The extension chooses the format.
    bool SaveImage(const QString& path) const;
    /// Dots per inch, for the formats that store a resolution.
    /// @{
    float m_fHorizontalDpi = 72;
    float m_fVerticalDpi = 72;
    /// @}

private:
    void Mark(int x, int y, const CLitColor& color);

    int m_nWidth = 0;
    int m_nHeight = 0;
    int m_nBitsPerPixel = 24;
    bool m_bAlphaWeighted = false;
    std::vector<std::uint8_t> m_pixels;
};
