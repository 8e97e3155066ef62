#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitColor.h"

#include <cstdint>
#include <span>
#include <vector>

class CLitBufferColor;
class CLitImage;

/// A software pixel surface for masks, soft shadows and tracing. A pixel is 0xAARRGGBB, or with 8
/// bits a palette index or an intensity. Rows have no gaps, row 0 first. Reading outside gives 0
/// and writing outside does nothing; an 8-bit surface keeps the low byte of a value.
class CLitRasterSurfaceBase : public CLitObject {
public:
    CLitRasterSurfaceBase() = default;
    CLitRasterSurfaceBase(int width, int height, int bits) { Resize(width, height, bits); }

    std::size_t GetObjectSize() const override { return sizeof(CLitRasterSurfaceBase); }
    std::size_t GetMemoryUsage() const override { return m_ownPixels.capacity(); }
    bool IsValid() const override { return m_nWidth > 0; }

    /// Storage
    /// @{
    /// With the same depth and pixel count the pixels stay; otherwise they are 0 and an 8-bit
    /// palette is grey. False, leaving the surface empty, unless `bits` is 8 or 32 and the size is
    /// positive and fits into memory.
    bool Resize(int width, int height, int bits);
    void Clear();
    void ClearPixels();
    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }
    int GetBitsPerPixel() const { return m_nBitsPerPixel; }
    /// Null when empty.
    /// @{
    const std::uint8_t* GetPixels() const { return m_pBorrowed ? m_pBorrowed : m_ownPixels.data(); }
    std::uint8_t* GetPixels() { return m_pBorrowed ? m_pBorrowed : m_ownPixels.data(); }
    /// @}
    bool Contains(int x, int y) const { return x >= 0 && y >= 0 && x < m_nWidth && y < m_nHeight; }
    std::uint32_t GetPixel(int x, int y) const;
    void SetPixel(int x, int y, std::uint32_t value);
    /// @}

    /// The palette of an 8-bit surface
    /// @{
    void SetGreyPalette();
    void SetPaletteEntry(int index, const CLitColor& color);
    /// Opaque; black where there is no such entry.
    CLitColor GetPaletteColor(std::uint32_t index) const;
    /// @}

    /// Conversions; rows keep their order
    /// @{
    /// False unless the buffer has 32-bit pixels. Without `copy` the surface works on the buffer's
    /// own pixels, which must outlive it.
    bool FromColorBuffer(CLitBufferColor& buffer, bool copy);
    /// `alphaOnly` gives an 8-bit surface of the image's opacity.
    bool FromImage(const CLitImage* image, bool alphaOnly);
    /// An RGBA image; 8-bit pixels become the opacity of `color`. Null when empty.
    LitRef<CLitImage> ToImage(const CLitColor& color) const;
    /// Nearest-neighbour copy whose longer side is at most `maxSide`.
    void DownscaleFrom(const CLitRasterSurfaceBase& source, int maxSide);
    /// @}

    /// Fills this surface with the part of `source` that starts at (x, y).
    void CopyFromAt(const CLitRasterSurfaceBase& source, int x, int y);
    /// Puts `source` at (x, y) and 0 everywhere else; false when it doesn't fit.
    bool PlaceAt(int x, int y, const CLitRasterSurfaceBase& source);

    /// Drawing
    /// @{
    /// The right end is excluded.
    void DrawHLine(float y, float x0, float x1, std::uint32_t value);
    /// Rows y down to y - height + 1.
    void FillRect(int x, int y, int width, int height, std::uint32_t value);
    void FillDisc(int centerX, int centerY, int radius, std::uint32_t value);
    /// Where the mask is not 0, or where it is 0.
    void FillWhere(const CLitRasterSurfaceBase& mask, std::uint32_t value, bool onNonZero);
    /// The 4-connected region of the pixel's value.
    void FloodFill(int x, int y, std::uint32_t value);
    /// @}

    /// Filters
    /// @{
    /// 2 * radius + 1 weights. Returns their sum; -1 for an empty surface or a radius below 1.
    float MakeGaussianKernel(int radius, std::vector<float>& weights) const;
    /// Becomes `source` convolved in both directions, each byte by itself; edges fade to 0.
    bool Blur(std::span<const float> weights, float divisor, int radius,
              const CLitRasterSurfaceBase& source);
    /// @}

    /// Colour reduction, see LitColorReduction.h
    /// @{
    /// Becomes an 8-bit surface holding, for each pixel of `source`, the index of the nearest of
    /// the first 255 colours.
    void MapToPalette(const CLitRasterSurfaceBase& source, std::span<const CLitColor> colors,
                      bool useChromaCode, const CLitColor& background);
    /// Specks of one and of two pixels take the value of the neighbour nearest in colour.
    /// @{
    void RemoveIsolatedPixels();
    void RemovePixelPairs();
    /// @}
    /// @}

    /// With `bottomFirst` row 0 is the picture's bottom row. False when the file wasn't written.
    bool WriteBmp(const QString& path, bool bottomFirst) const;
    /// Like WriteBmp, but fails for other extensions than "bmp".
    bool SaveBmp(const QString& path, bool bottomFirst) const;

private:
    std::size_t GetByteCount() const;
    void FillSpan(int y, std::int64_t first, std::int64_t end, std::uint32_t value);

    std::vector<std::uint8_t> m_ownPixels;
    std::uint8_t* m_pBorrowed = nullptr;
    int m_nWidth = 0;
    int m_nHeight = 0;
    int m_nBitsPerPixel = 32;
    std::vector<std::uint32_t> m_palette; // 0x00RRGGBB; 256 entries with 8 bits, else none
};
