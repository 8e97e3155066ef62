/*
 * Keeps a colour picture in main memory, bottom row first as OpenGL has it, and moves it between
 * the frame buffer, the toolkit's images and files. GetPixel is the way to single pixels and rows,
 * while the transfers with OpenGL take the whole array at once. Toolkit images start at the top,
 * so both conversions turn the rows over. Resample averages areas for ScaledToFit, and the marking
 * methods change the pixels in place. SaveImage picks one of three writers by the path's suffix.
 */
#include "engine/render/images/LitBufferColor.h"

#include "engine/render/images/LitBitmapFile.h"
#include "engine/render/images/LitImage.h"
#include "Fennix/values/LitColor.h"
#include "platform/SafeFile.h"

#include <GL/gl.h>
#include <GL/glext.h>

#include <QBuffer>
#include <QFileInfo>
#include <QImageWriter>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Fills every byte of a buffer that has just got its size, alpha included.
constexpr std::uint8_t GREY = 128;

// Both formats put blue first, as Fill and the conversions from and to QImage do. Depths other
// than 24 count as 32 bits.
GLenum GetFormat(int bitsPerPixel) { return bitsPerPixel == 24 ? GL_BGR : GL_BGRA; }

} // namespace

CLitBufferColor::CLitBufferColor(const QSize& size, int bitsPerPixel)
    : m_nBitsPerPixel(bitsPerPixel) {
    SetSize(size);
}

CLitBufferColor::CLitBufferColor(const QImage& image) : CLitBufferColor(image.size(), 32) {
    // On a little-endian machine ARGB32 lies in memory as blue, green, red, alpha, so whole rows
    // can be copied.
    const QImage pixels = image.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < m_nHeight; ++y)
        std::memcpy(GetPixel(0, y), pixels.constScanLine(m_nHeight - 1 - y),
                    std::size_t(GetStride()));
}

// False means that nothing changed, for the same size as well as for an empty one; the pixels then
// stay. A new size discards them.
bool CLitBufferColor::SetSize(const QSize& size) {
    if (size == GetSize() || size.isEmpty()) return false;
    m_nWidth = size.width();
    m_nHeight = size.height();
    m_pixels.assign(std::size_t(GetStride()) * m_nHeight, GREY);
    return true;
}

std::uint8_t* CLitBufferColor::GetPixel(int x, int y) {
    return const_cast<std::uint8_t*>(std::as_const(*this).GetPixel(x, y));
}

// Null outside the picture, which lets Mark be called with any point. Within a row the pixels
// follow each other, so callers may step or copy on from the pointer up to the row's end.
const std::uint8_t* CLitBufferColor::GetPixel(int x, int y) const {
    if (x < 0 || y < 0 || x >= m_nWidth || y >= m_nHeight) return nullptr;
    return &m_pixels[std::size_t(y) * GetStride() + std::size_t(x) * (m_nBitsPerPixel / 8)];
}

void CLitBufferColor::ReadPixels() {
    if (!IsValid()) return;
    // OpenGL then pads rows to multiples of 4 bytes, 15 to 16 for 5 pixels of 24 bits. GetStride
    // has to agree, or the rows would shift against each other.
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, m_nWidth, m_nHeight, GetFormat(m_nBitsPerPixel), GL_UNSIGNED_BYTE,
                 m_pixels.data());
}

void CLitBufferColor::DrawPixels() const {
    if (!IsValid()) return;
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    // Pixels drawn this way pass through the same tests, texturing and fog as other fragments,
    // which would discard or tint them.
    for (const GLenum test :
         {GL_SCISSOR_TEST, GL_BLEND, GL_DEPTH_TEST, GL_TEXTURE_2D, GL_LIGHTING, GL_FOG})
        glDisable(test);
    glDepthMask(GL_FALSE);
    for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glPushMatrix();
        glLoadIdentity();
    }
    // With both matrices at identity this is the viewport's lower left corner, where the bottom
    // row belongs.
    glRasterPos2i(-1, -1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glDrawPixels(m_nWidth, m_nHeight, GetFormat(m_nBitsPerPixel), GL_UNSIGNED_BYTE,
                 m_pixels.data());
    for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glPopMatrix();
    }
    // Restores the matrix mode too, but not the unpack alignment: that is client state, which
    // glPushAttrib doesn't save.
    glPopAttrib();
}

QImage CLitBufferColor::ToImage() const {
    const bool hasAlpha = m_nBitsPerPixel == 32;
    // BGR888 has the byte order of the 24-bit buffer, and QImage pads its rows to 4 bytes as well,
    // so a row is copied in one piece.
    QImage image(GetSize(), hasAlpha ? QImage::Format_ARGB32 : QImage::Format_BGR888);
    for (int y = 0; y < m_nHeight; ++y)
        std::memcpy(image.scanLine(m_nHeight - 1 - y), GetPixel(0, y), std::size_t(GetStride()));
    return image;
}

void CLitBufferColor::Fill(const CLitColor& color) {
    const std::uint8_t parts[] = {color.m_nBlue, color.m_nGreen, color.m_nRed, color.m_nAlpha};
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x)
            std::copy_n(parts, m_nBitsPerPixel / 8, GetPixel(x, y));
}

// Nothing records the exchange: Fill, DrawPixels and SaveImage go on taking blue as the first
// byte. A second call undoes it.
void CLitBufferColor::ExchangeRedBlue() {
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x) {
            std::uint8_t* const pixel = GetPixel(x, y);
            std::swap(pixel[0], pixel[2]);
        }
}

bool CLitBufferColor::CopyRect(const CLitBufferColor& source, const QPoint& from, const QPoint& to,
                               const QSize& size) {
    if (source.m_nBitsPerPixel != m_nBitsPerPixel) return false;
    // Clips in the source's coordinates, with this buffer's area moved there. Between two buffers
    // of 10 by 10, a 5 by 5 block going from (0, 0) to (8, 0) shrinks to 2 columns. True is
    // returned even when nothing is left to copy.
    const QRect area = QRect(from, size) & QRect({}, source.GetSize()) &
                       QRect({}, GetSize()).translated(from - to);
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::memmove(GetPixel(area.left() + to.x() - from.x(), y + to.y() - from.y()),
                     source.GetPixel(area.left(), y),
                     std::size_t(area.width()) * (m_nBitsPerPixel / 8));
    return true;
}

// Each destination pixel becomes the mean of a block of source pixels. Both sizes stay as they
// are, and the depths may differ.
void CLitBufferColor::Resample(CLitBufferColor& destination) const {
    if (!IsValid() || !destination.IsValid()) return;
    // The source pixels of each column and row of the destination: one at least.
    struct Range {
        int first, last;
    };
    const auto divide = [](int source, int destination) {
        std::vector<Range> ranges(std::size_t(destination), Range{});
        // 10 pixels onto 4 make a step of 2.5 and the ranges 0-2, 2-5, 5-7 and 7-10, without their
        // ends. 2 onto 4 repeat each source pixel twice.
        const float step = float(source) / float(destination);
        for (int i = 0; i < destination; ++i) {
            // The limit guards against rounding in float: first + 1 must not exceed the source, or
            // the clamp below would have crossed bounds.
            const int first = std::min(int(float(i) * step), source - 1);
            ranges[std::size_t(i)] = {
                first, std::clamp(int(float(i + 1) * step), first + 1, std::max(source, 1))};
        }
        return ranges;
    };
    const std::vector<Range> columns = divide(m_nWidth, destination.m_nWidth);
    const std::vector<Range> rows = divide(m_nHeight, destination.m_nHeight);
    const int bytes = m_nBitsPerPixel / 8;
    const bool weighted = m_bAlphaWeighted && bytes == 4;
    for (int y = 0; y < destination.m_nHeight; ++y)
        for (int x = 0; x < destination.m_nWidth; ++x) {
            const Range column = columns[std::size_t(x)];
            const Range row = rows[std::size_t(y)];
            std::uint64_t sums[3] = {}, weights = 0, alphas = 0;
            for (int j = row.first; j < row.last; ++j) {
                const std::uint8_t* pixel = GetPixel(column.first, j);
                for (int i = column.first; i < column.last; ++i, pixel += bytes) {
                    // With weighting, transparent pixels hardly tint the mean: 200 at alpha 255
                    // and 0 at alpha 0 give 51000 / 256 = 199 instead of 100. Alpha 0 still weighs
                    // 1, so the sum of weights is never 0.
                    const unsigned weight = weighted && pixel[3] ? pixel[3] : 1;
                    for (int part = 0; part < 3; ++part)
                        sums[part] += pixel[part] * weight;
                    weights += weight;
                    if (bytes == 4) alphas += pixel[3];
                }
            }
            // Alpha itself is averaged evenly over the block, whatever the colours' weights.
            const auto area =
                std::uint64_t(column.last - column.first) * std::uint64_t(row.last - row.first);
            std::uint8_t* const pixel = destination.GetPixel(x, y);
            for (int part = 0; part < 3; ++part)
                pixel[part] = std::uint8_t(sums[part] / weights);
            // A source without alpha counts as opaque.
            if (destination.m_nBitsPerPixel == 32)
                pixel[3] = std::uint8_t(bytes == 4 ? alphas / area : 255);
        }
}

LitRef<CLitBufferColor> CLitBufferColor::ScaledToFit(const QSize& size) const {
    if (!IsValid() || size.isNull()) return nullptr;
    // Enlarges as well as shrinks: 200 by 100 into 50 by 50 gives 50 by 25. A very flat picture,
    // 1000 by 2 into 100 by 100, would get a height of 0 and is kept at 1.
    const QSize fitted = GetSize().scaled(size, Qt::KeepAspectRatio).expandedTo({1, 1});
    if (fitted == GetSize()) return LitClone(*this);
    LitRef<CLitBufferColor> scaled = LitMake<CLitBufferColor>(fitted, m_nBitsPerPixel);
    // Has to be set on the copy too, so that scaling it again weighs the same way.
    scaled->m_bAlphaWeighted = m_bAlphaWeighted;
    Resample(*scaled);
    return scaled;
}

// Marks

void CLitBufferColor::GreyLowerTriangle() {
    if (!IsValid()) return;
    const float slope = float(m_nHeight) / float(m_nWidth);
    // Rows count from the bottom, so this is the half below the diagonal from the lower left to
    // the upper right corner. Alpha is kept.
    for (int x = 0; x < m_nWidth; ++x)
        for (int y = 0; y < m_nHeight && float(y) < float(x) * slope; ++y) {
            std::uint8_t* const pixel = GetPixel(x, y);
            std::fill_n(pixel, 3, std::uint8_t((pixel[0] + pixel[1] + pixel[2]) / 3));
        }
}

void CLitBufferColor::Mark(int x, int y, const CLitColor& color) {
    const std::uint8_t parts[] = {color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha};
    if (std::uint8_t* const pixel = GetPixel(x, y)) std::copy_n(parts, m_nBitsPerPixel / 8, pixel);
}

void CLitBufferColor::DrawDiagonals(const CLitColor& color, int count) {
    // A count above the height would make the step 0, and the remainder below would divide by it.
    if (!IsValid() || count < 1 || count > m_nHeight) return;
    const int step = m_nHeight / count;
    const float slope = float(m_nHeight) / float(m_nWidth);
    for (int x = 0; x < m_nWidth; ++x)
        for (int y = int(float(x) * slope) % step; y < m_nHeight; y += step)
            Mark(x, y, color);
}

void CLitBufferColor::DrawBorder(const CLitColor& color, int width) {
    // A border too wide for the picture falls back to one pixel: 6 on a side of 10 would need 12.
    if (std::min(m_nWidth, m_nHeight) < 2 * width) width = 1;
    // Some inside has to remain, so a picture with a side of 2 pixels or less gets no border.
    if (std::min(m_nWidth, m_nHeight) <= 2 * width) return;
    const QRect inside = QRect({}, GetSize()).adjusted(width, width, -width, -width);
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x)
            if (!inside.contains(x, y)) Mark(x, y, color);
}

void CLitBufferColor::MarkAsPartial() {
    const CLitColor frame{0, 128, 255, 255};
    // Grey first, since it would take the colour out of lines that were already drawn.
    GreyLowerTriangle();
    DrawDiagonals(frame, 1);
    DrawBorder(frame, 1);
}

bool CLitBufferColor::SaveImage(const QString& path) const {
    if (!IsValid()) return false;
    QString format = QFileInfo(path).suffix().toLower();
    // The suffix serves as the name of the toolkit's format, and "jpe" isn't one of those.
    if (format == QLatin1String("jpe")) format = QStringLiteral("jpg");
    if (format == QLatin1String("bmp"))
        return LitBitmapFile{.m_size = GetSize(),
                             .m_nBitsPerPixel = m_nBitsPerPixel,
                             .m_pBottomRow = GetPixels(),
                             .m_nRowStep = GetStride(),
                             .m_fHorizontalDpi = m_fHorizontalDpi,
                             .m_fVerticalDpi = m_fVerticalDpi}
            .Save(path);
    // The toolkit's writers store the resolution; other formats are the scene graph's.
    if (!QImageWriter::supportedImageFormats().contains(format.toLatin1())) {
        const LitRef<CLitImage> image = CLitImage::FromColorBuffer(*this);
        return image && image->SaveToFile(path);
    }
    QImage image = ToImage();
    // 96 dpi become 3780 dots per metre, and 0 stays 0.
    image.setDotsPerMeterX(int(m_fHorizontalDpi / 0.0254f + 0.5f));
    image.setDotsPerMeterY(int(m_fVerticalDpi / 0.0254f + 0.5f));
    const bool isPhoto = format == QLatin1String("jpg") || format == QLatin1String("jpeg");
    QBuffer file;
    // Encoded in memory first, so that a failure there doesn't touch the file at `path`. A quality
    // of -1 is the toolkit's default.
    return file.open(QIODevice::WriteOnly) &&
           image.save(&file, format.toLatin1().constData(), isPhoto ? 92 : -1) &&
           platform::saveFile(path, file.data());
}
