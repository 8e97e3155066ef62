/*
 * Keeps a raster of 8-bit or 32-bit pixels in memory and draws on, converts, blurs and saves it.
 * The pixels are either the surface's own, allocated by Resize, or borrowed from a colour buffer;
 * Clear drops both. Pictures enter through FromColorBuffer or FromImage and leave through ToImage
 * or WriteBmp. Drawing and copying rest on GetPixel and SetPixel, which read 0 and write nothing
 * outside the surface, so their callers can run over the edges. An 8-bit pixel is an index into
 * the palette in a saved bitmap, but an opacity in the exchange with CLitImage.
 */
#include "engine/render/images/LitRasterSurfaceBase.h"

#include "engine/render/images/LitBitmapFile.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitImage.h"

#include <GL/gl.h>

#include <QFileInfo>
#include <QRgb>

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>

namespace {

constexpr std::size_t PALETTE_ENTRIES = 256;
constexpr std::uint64_t MAX_SURFACE_BYTES = std::uint64_t(1) << 31;

/// Convolves `count` samples that lie `step` bytes apart; samples beyond the ends are 0.
void ConvolveLine(const std::uint8_t* from, std::uint8_t* to, int count, std::ptrdiff_t step,
                  std::span<const float> weights, float divisor) {
    // The middle weight belongs to the sample itself, so the count of weights should be odd. The
    // two lines must not overlap, because later samples still read the unfiltered neighbours.
    const int radius = int(weights.size() / 2);
    for (int i = 0; i < count; ++i) {
        double sum = 0;
        for (int k = std::max(i - radius, 0); k <= std::min(i + radius, count - 1); ++k)
            sum += double(from[k * step]) * weights[std::size_t(k - i + radius)];
        // The margin keeps rounding errors from turning an even 255 into 254.
        to[i * step] = std::uint8_t(std::clamp(sum / divisor + 1e-3, 0.0, 255.0));
    }
}

} // namespace

// Storage

bool CLitRasterSurfaceBase::Resize(int width, int height, int bits) {
    // Worked out in 64 bits, where two positive ints times 4 still fit. A negative side gives a
    // meaningless product, but the test below rejects it by its sign.
    const std::uint64_t bytes = std::uint64_t(width) * std::uint64_t(height) * (bits == 8 ? 1 : 4);
    if ((bits != 8 && bits != 32) || width <= 0 || height <= 0 || bytes > MAX_SURFACE_BYTES) {
        Clear();
        return false;
    }
    // With the same depth and byte count the storage stays, borrowed or not, along with its old
    // pixels and palette: 4 x 2 may become 2 x 4 without an allocation. Otherwise the new pixels
    // start at 0 and the palette at greys.
    if (bits != m_nBitsPerPixel || bytes != GetByteCount()) {
        Clear();
        m_ownPixels.resize(bytes);
        m_nBitsPerPixel = bits;
        m_palette.resize(bits == 8 ? PALETTE_ENTRIES : 0);
        SetGreyPalette();
    }
    m_nWidth = width;
    m_nHeight = height;
    return true;
}

void CLitRasterSurfaceBase::Clear() {
    // Assigning an empty vector gives the memory back, which clear() would not. The depth stays,
    // but with both sides 0 the byte count is 0, so the next valid Resize allocates afresh.
    m_ownPixels = std::vector<std::uint8_t>();
    m_pBorrowed = nullptr;
    m_palette.clear();
    m_nWidth = m_nHeight = 0;
}

void CLitRasterSurfaceBase::ClearPixels() { std::fill_n(GetPixels(), GetByteCount(), 0); }

std::size_t CLitRasterSurfaceBase::GetByteCount() const {
    return std::size_t(m_nWidth) * std::size_t(m_nHeight) * std::size_t(m_nBitsPerPixel / 8);
}

std::uint32_t CLitRasterSurfaceBase::GetPixel(int x, int y) const {
    if (!Contains(x, y)) return 0;
    const std::size_t index = std::size_t(y) * std::size_t(m_nWidth) + std::size_t(x);
    if (m_nBitsPerPixel == 8) return GetPixels()[index];
    std::uint32_t value;
    std::memcpy(&value, GetPixels() + 4 * index, sizeof value);
    return value;
}

void CLitRasterSurfaceBase::SetPixel(int x, int y, std::uint32_t value) {
    if (!Contains(x, y)) return;
    const std::size_t index = std::size_t(y) * std::size_t(m_nWidth) + std::size_t(x);
    if (m_nBitsPerPixel == 8)
        GetPixels()[index] = std::uint8_t(value);
    else
        std::memcpy(GetPixels() + 4 * index, &value, sizeof value);
}

// Palette

void CLitRasterSurfaceBase::SetGreyPalette() {
    // Repeats the index in red, green and blue: entry 0x80 becomes 0x808080.
    for (std::uint32_t i = 0; i < m_palette.size(); ++i)
        m_palette[i] = i * 0x010101;
}

void CLitRasterSurfaceBase::SetPaletteEntry(int index, const CLitColor& color) {
    // A negative index turns into a huge unsigned one and fails the same test as one past the end.
    if (std::size_t(index) < m_palette.size())
        m_palette[std::size_t(index)] = qRgba(color.m_nRed, color.m_nGreen, color.m_nBlue, 0);
}

CLitColor CLitRasterSurfaceBase::GetPaletteColor(std::uint32_t index) const {
    const QRgb entry = index < m_palette.size() ? m_palette[index] : 0;
    return {std::uint8_t(qRed(entry)), std::uint8_t(qGreen(entry)), std::uint8_t(qBlue(entry))};
}

// Conversions and copies

bool CLitRasterSurfaceBase::FromColorBuffer(CLitBufferColor& buffer, bool copy) {
    if (!buffer.IsValid() || buffer.GetBitsPerPixel() != 32) return false;
    // Must come before Resize, which would otherwise keep storage of a fitting size, even pixels
    // borrowed from another buffer, and the copy would then overwrite those.
    Clear();
    if (copy) {
        if (!Resize(buffer.GetWidth(), buffer.GetHeight(), 32)) return false;
        std::copy_n(buffer.GetPixels(), GetByteCount(), GetPixels());
        return true;
    }
    // Only the pointer is taken: the buffer must outlive this surface or its next Clear, and must
    // not move its pixels meanwhile.
    m_pBorrowed = buffer.GetPixels();
    m_nWidth = buffer.GetWidth();
    m_nHeight = buffer.GetHeight();
    m_nBitsPerPixel = 32;
    return true;
}

bool CLitRasterSurfaceBase::FromImage(const CLitImage* image, bool alphaOnly) {
    if (!image || !image->HasPixels() || image->GetComponentType() != GL_UNSIGNED_BYTE)
        return false;
    // Up to here and in the next test a refusal leaves the surface as it was; a failing Resize
    // empties it.
    const int components = image->GetComponentCount();
    if (components != 1 && components != 3 && components != 4) return false;
    if (!Resize(int(image->GetWidth()), int(image->GetHeight()), alphaOnly ? 8 : 32)) return false;
    for (int y = 0; y < m_nHeight; ++y) {
        const std::uint8_t* pixel = image->GetPixel(0, std::uint32_t(y));
        for (int x = 0; x < m_nWidth; ++x, pixel += components) {
            // Opacity is the last component, or the only one; three components mean an opaque
            // picture. A picture of opacity alone becomes black with that opacity.
            const int alpha = components == 3 ? 255 : pixel[components - 1];
            const QRgb color = components == 1 ? qRgba(0, 0, 0, alpha)
                                               : qRgba(pixel[0], pixel[1], pixel[2], alpha);
            SetPixel(x, y, alphaOnly ? std::uint32_t(alpha) : color);
        }
    }
    return true;
}

LitRef<CLitImage> CLitRasterSurfaceBase::ToImage(const CLitColor& color) const {
    if (!IsValid()) return nullptr;
    std::vector<std::uint8_t> bytes;
    bytes.reserve(std::size_t(m_nWidth) * std::size_t(m_nHeight) * 4);
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x) {
            QRgb pixel = GetPixel(x, y);
            // An 8-bit pixel is taken as opacity and the colour comes from the argument, whose own
            // alpha is not used.
            if (m_nBitsPerPixel == 8)
                pixel = qRgba(color.m_nRed, color.m_nGreen, color.m_nBlue, int(pixel));
            for (const int part : {qRed(pixel), qGreen(pixel), qBlue(pixel), qAlpha(pixel)})
                bytes.push_back(std::uint8_t(part));
        }
    LitRef<CLitImage> image = LitMake<CLitImage>();
    image->CreateFromPixels(std::uint32_t(m_nWidth), std::uint32_t(m_nHeight), 32, bytes.data());
    return image;
}

void CLitRasterSurfaceBase::DownscaleFrom(const CLitRasterSurfaceBase& source, int maxSide) {
    assert(&source != this && maxSide > 0);
    if (!source.IsValid()) return Clear();
    const int longer = std::max(source.m_nWidth, source.m_nHeight);
    // A step of at least 1 means that small sources keep their size. With 400 x 100 and a limit of
    // 100 the step is 4 and the result 100 x 25; column 99 then reads source column 396. Single
    // pixels are picked, not averaged.
    const float step = longer < maxSide ? 1 : float(longer) / float(maxSide);
    // Rounds to the nearest whole side, but keeps at least one pixel of very narrow pictures.
    const auto shrink = [step](int side) { return std::max(int(float(side) / step + 0.5f), 1); };
    Resize(shrink(source.m_nWidth), shrink(source.m_nHeight), source.m_nBitsPerPixel);
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x)
            SetPixel(x, y, source.GetPixel(int(float(x) * step), int(float(y) * step)));
}

void CLitRasterSurfaceBase::CopyFromAt(const CLitRasterSurfaceBase& source, int x, int y) {
    assert(&source != this);
    // Each pixel of this surface is written, with 0 where the window reaches beyond the source.
    // Values are not converted between depths.
    for (int row = 0; row < m_nHeight; ++row)
        for (int column = 0; column < m_nWidth; ++column)
            SetPixel(column, row, source.GetPixel(x + column, y + row));
}

bool CLitRasterSurfaceBase::PlaceAt(int x, int y, const CLitRasterSurfaceBase& source) {
    if (!IsValid() || !source.IsValid()) return false;
    if (x > m_nWidth - source.m_nWidth || y > m_nHeight - source.m_nHeight) return false;
    // The negated offset makes column x read source column 0. With x = 2, column 1 reads source
    // column -1 and so becomes 0, as does everything else around the placed picture.
    CopyFromAt(source, -x, -y);
    return true;
}

// Drawing

void CLitRasterSurfaceBase::FillSpan(int y, std::int64_t first, std::int64_t end,
                                     std::uint32_t value) {
    if (y < 0 || y >= m_nHeight) return;
    // The end is exclusive. 64-bit bounds let FillRect add a width to x without overflow.
    for (auto x = std::max<std::int64_t>(first, 0); x < std::min<std::int64_t>(end, m_nWidth); ++x)
        SetPixel(int(x), y, value);
}

void CLitRasterSurfaceBase::DrawHLine(float y, float x0, float x1, std::uint32_t value) {
    // Written as a negation so that a NaN in y is refused too. Values between -1 and 0 pass, since
    // the cast below cuts them to row 0.
    if (!(y > -1 && y < float(m_nHeight)) || std::isnan(x0) || std::isnan(x1)) return;
    const auto inRow = [this](float x) { return std::clamp(x, 0.0f, float(m_nWidth)); };
    // Clamping comes before the casts, as a float beyond the range of int cannot be converted.
    // Pixels touched in part count: 2.7 to 5.2 fills columns 2 to 5.
    FillSpan(int(y), int(inRow(std::min(x0, x1))), int(std::ceil(inRow(std::max(x0, x1)))), value);
}

void CLitRasterSurfaceBase::FillRect(int x, int y, int width, int height, std::uint32_t value) {
    // y is the highest row, and the rectangle extends towards row 0: y = 5 with height 3 fills
    // rows 5, 4 and 3. Rows cut off above the surface still count towards the height.
    for (int row = std::min(y, m_nHeight - 1); row >= 0 && y - row < height; --row)
        FillSpan(row, x, std::int64_t(x) + width, value);
}

// The midpoint circle algorithm, with spans in place of points.
void CLitRasterSurfaceBase::FillDisc(int centerX, int centerY, int radius, std::uint32_t value) {
    const auto fillRows = [&](int distance, int halfWidth) {
        FillSpan(centerY + distance, centerX - halfWidth, centerX + halfWidth, value);
        FillSpan(centerY - distance, centerX - halfWidth, centerX + halfWidth, value);
    };
    fillRows(0, std::abs(radius));
    // The sign of the decision tells whether the next point stays at the same y or moves one
    // inwards; the two increments are kept up to date so that no squares are needed. Radius 3
    // gives the points (1, 3) and (2, 2).
    int decision = 1 - radius, east = 3, southEast = 5 - 2 * radius;
    for (int x = 0, y = radius; y > x;) {
        // Remembered, because the decision changes before the later steps need the choice.
        const bool goesEast = decision < 0;
        decision += goesEast ? east : southEast;
        east += 2;
        southEast += goesEast ? 2 : 4;
        ++x;
        if (!goesEast) --y;
        // Each point serves two pairs of rows by symmetry; some rows are filled again with the
        // same value.
        fillRows(y, x);
        fillRows(x, y);
    }
}

void CLitRasterSurfaceBase::FillWhere(const CLitRasterSurfaceBase& mask, std::uint32_t value,
                                      bool onNonZero) {
    // Beyond a smaller mask the pixels read as 0, so they are filled when onNonZero is false.
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x)
            if ((mask.GetPixel(x, y) != 0) == onNonZero) SetPixel(x, y, value);
}

void CLitRasterSurfaceBase::FloodFill(int x, int y, std::uint32_t value) {
    // Cut to what the surface can store. Otherwise 0x1FF over 0xFF would pass the test below,
    // leave the pixels as they were and seed the same rows without end.
    if (m_nBitsPerPixel == 8) value &= 0xFF;
    const std::uint32_t former = GetPixel(x, y);
    if (!Contains(x, y) || former == value) return;
    const auto isUnfilled = [&](int column, int row) {
        return Contains(column, row) && GetPixel(column, row) == former;
    };
    std::vector<std::pair<int, int>> seeds{{x, y}};
    while (!seeds.empty()) {
        const auto [seed, row] = seeds.back();
        seeds.pop_back();
        // A run may be seeded from several neighbours, so it can already be filled when its turn
        // comes.
        if (!isUnfilled(seed, row)) continue;
        int first = seed, end = seed + 1;
        while (isUnfilled(first - 1, row))
            --first;
        while (isUnfilled(end, row))
            ++end;
        FillSpan(row, first, end, value);
        // One seed for each run that touches this one.
        for (const int next : {row - 1, row + 1})
            for (int column = first; column < end; ++column)
                if (isUnfilled(column, next) && (column == first || !isUnfilled(column - 1, next)))
                    seeds.emplace_back(column, next);
    }
}

// Filters

float CLitRasterSurfaceBase::MakeGaussianKernel(int radius, std::vector<float>& weights) const {
    weights.clear();
    if (!IsValid() || radius <= 0) return -1;
    // The kernel ends at three sigma, where the weights are close to 0.
    const float sigma = float(radius) / 3;
    const float norm = std::sqrt(2 * std::numbers::pi_v<float>) * sigma;
    for (int k = -radius; k <= radius; ++k)
        weights.push_back(std::exp(-float(k) * float(k) / (2 * sigma * sigma)) / norm);
    // The sum is the divisor for Blur; cutting and sampling the curve keep it from being exactly
    // 1, about 1.22 for radius 1. The -1 above makes Blur refuse.
    return float(std::accumulate(weights.begin(), weights.end(), 0.0));
}

bool CLitRasterSurfaceBase::Blur(std::span<const float> weights, float divisor, int radius,
                                 const CLitRasterSurfaceBase& source) {
    const std::size_t count = 2 * std::size_t(radius) + 1;
    if (!source.IsValid() || radius < 0 || weights.size() < count || !(divisor > 0)) return false;
    weights = weights.first(count);
    const int width = source.m_nWidth, height = source.m_nHeight;
    const std::ptrdiff_t channels = source.m_nBitsPerPixel / 8, rowBytes = width * channels;

    // Rows are filtered into a buffer of their own, then columns from there into this surface. The
    // source is no longer read by the time of Resize, so it may be this surface itself.
    std::vector<std::uint8_t> across(source.GetByteCount());
    for (int y = 0; y < height; ++y)
        for (std::ptrdiff_t at = y * rowBytes; at < y * rowBytes + channels; ++at)
            ConvolveLine(source.GetPixels() + at, across.data() + at, width, channels, weights,
                         divisor);
    Resize(width, height, source.m_nBitsPerPixel);
    // Each byte column is one channel of one pixel column. Samples missing at the edges still
    // count in the divisor, so borders fade: weights 1, 1, 1 over an even 255 give 170 at an edge
    // and 113 in a corner.
    for (std::ptrdiff_t at = 0; at < rowBytes; ++at)
        ConvolveLine(across.data() + at, GetPixels() + at, height, rowBytes, weights, divisor);
    return true;
}

// Files

bool CLitRasterSurfaceBase::WriteBmp(const QString& path, bool bottomFirst) const {
    if (!IsValid()) return false;
    // bottomFirst says that row 0 is the bottom of the picture. Otherwise the file starts from the
    // last row and steps back: at 10 x 3 with 32 bits, from byte 80 by -40.
    const std::ptrdiff_t rowBytes = std::ptrdiff_t(m_nWidth) * m_nBitsPerPixel / 8;
    const LitBitmapFile file{.m_size = {m_nWidth, m_nHeight},
                             .m_nBitsPerPixel = m_nBitsPerPixel,
                             .m_pBottomRow =
                                 GetPixels() + (bottomFirst ? 0 : rowBytes * (m_nHeight - 1)),
                             .m_nRowStep = bottomFirst ? rowBytes : -rowBytes,
                             .m_palette = m_palette};
    return file.Save(path);
}

bool CLitRasterSurfaceBase::SaveBmp(const QString& path, bool bottomFirst) const {
    // Any other extension returns false before a file is touched; upper case is accepted.
    return QFileInfo(path).suffix().toLower() == QLatin1String("bmp") &&
           WriteBmp(path, bottomFirst);
}
