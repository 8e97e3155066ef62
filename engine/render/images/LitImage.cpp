/*
 * Loads pictures from files, resources, toolkit images and raw bytes into one block of pixels, and
 * derives their opacity from key colours, masks or other pictures. The block has no gaps between
 * rows, and the lowest row comes first. The loaders reset the image and then fill it through Take
 * or Allocate. The methods that change opacity check the format with HasByteFormat, then write
 * into a new block while a second reference keeps the old one readable. Width and height must be
 * set before the member Allocate is called, since it computes the size from them.
 */
#include "engine/render/images/LitImage.h"

#include "engine/render/images/LitBufferColor.h"
#include "platform/Folders.h"
#include "platform/Memory.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/io/sglImageFile.h"
#include "sgl/io/sglImageFormat.h"
#include "sgl/texture/sglTexture2D.h"

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QImageReader>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>

namespace {

/// Texts of the string table.
enum Text : int { TEXT_BITMAP_DEPTH = 10542, TEXT_UNKNOWN_KIND = 10543, TEXT_NOT_FOUND = 10544 };

constexpr std::uint8_t OPAQUE = 255;

/// By itself the toolkit refuses pictures of more than 67 megapixels, which cameras and scanners
/// make.
[[maybe_unused]] const bool s_bReadsLargePictures = [] {
    // The limit is a quarter of the memory: 4096 megabytes on a machine with 16 GiB. It is set
    // during static initialisation, before pictures are loaded by the running program.
    QImageReader::setAllocationLimit(int(platform::physicalMemory() / 4 >> 20)); // megabytes
    return true;
}();

// Formats other than RGB and RGBA count as one channel, as GL_ALPHA has.
int CountComponents(std::uint32_t format) {
    return format == GL_RGB ? 3 : format == GL_RGBA ? 4 : 1;
}

// An unknown type has size 0, which makes CopyFrom treat the picture as one without pixels.
std::size_t GetTypeSize(std::uint32_t type) {
    switch (type) {
    case GL_BYTE:
    case GL_UNSIGNED_BYTE:
        return 1;
    case GL_SHORT:
    case GL_UNSIGNED_SHORT:
        return 2;
    case GL_INT:
    case GL_UNSIGNED_INT:
    case GL_FLOAT:
        return 4;
    default:
        return 0;
    }
}

// The memory is zeroed, which leaves the unread rest of a cut-off picture black. At least one byte
// is requested, so null means that memory ran out and not that the size was 0.
sglPixels Allocate(std::size_t size) {
    return sglPixels(static_cast<std::uint8_t*>(std::calloc(std::max<std::size_t>(size, 1), 1)));
}

// Reads three channels. The average is cut off before it is multiplied: (10, 20, 31) has 20, and
// factor 2 makes that 40. Larger results end at 255.
std::uint8_t GetBrightness(const std::uint8_t* pixel, float factor) {
    const int average = (pixel[0] + pixel[1] + pixel[2]) / 3;
    return std::uint8_t(std::clamp(float(average) * factor, 0.0f, 255.0f));
}

// The worst channel decides: (250, 250, 240) differs from white by 15.
int GetLargestDifference(const std::uint8_t* pixel, const CLitColor& key) {
    return std::max({std::abs(pixel[0] - key.m_nRed), std::abs(pixel[1] - key.m_nGreen),
                     std::abs(pixel[2] - key.m_nBlue)});
}

/// A Targa file: true colour or grey, plain or in runs.
class TargaReader {
public:
    // Only a reference is kept, so the bytes must outlive the reader; in LoadTga the temporary
    // lives until Read has returned.
    explicit TargaReader(const QByteArray& bytes) : m_bytes(bytes) {}

    sglImage Read() {
        if (m_bytes.size() < HEADER_SIZE) return {};
        const int depth = GetByte(16);
        const int type = GetByte(2);
        const bool isGrey = type == 3 || type == 11, inRuns = type == 10 || type == 11;
        // Grey needs 8 bits; colour needs 24 or 32, or 16 without runs. Pictures with a colour
        // table of 8-bit indices are refused here too, since their type isn't grey.
        if (isGrey ? depth != 8 : depth != 24 && depth != 32 && (depth != 16 || inRuns)) return {};
        sglImage image;
        image.width = GetWord(12);
        image.height = GetWord(14);
        // Grey files get three channels as well, so the rest of the class meets only RGB and RGBA
        // from here.
        image.format = depth == 32 ? GL_RGBA : GL_RGB;
        // The first byte of the header gives the length of an identification text that stands
        // between header and pixels.
        m_place = HEADER_SIZE + GetByte(0);
        const std::size_t count = std::size_t(image.width) * image.height;
        const std::size_t size = count * CountComponents(image.format);
        // Of a file that was cut off the rest is black, but a few bytes are no picture of
        // gigabytes.
        constexpr std::size_t most = std::size_t(1) << 28;
        // Above 256 MiB the file must supply at least one byte for 128 bytes of pixels. A header
        // that claims 65535 by 65535 pixels in a file of one kilobyte is refused before memory is
        // requested.
        if (!count || (size > most && size > std::size_t(m_bytes.size()) * 128)) return {};

        // The field has 32 bits, so a larger size is stored as the greatest value instead of
        // wrapping round.
        image.byteCount = std::uint32_t(std::min<std::size_t>(size, UINT32_MAX));
        image.pixels = Allocate(size);
        if (!image.pixels) return {};
        ReadRows(image, depth, inRuns);
        if (depth == 32) sglFillUnusedAlpha(image);
        constexpr int TOP_ROW_FIRST = 0x20;
        // Blocks here begin with the lowest row, so only files that begin with the top one are
        // turned.
        if (GetByte(17) & TOP_ROW_FIRST) TurnOver(image);
        return image;
    }

private:
    static constexpr qsizetype HEADER_SIZE = 18;

    // Swaps rows from both ends until the pointers meet. Of five rows, 0 and 4 and then 1 and 3
    // change places, and the middle one stays.
    static void TurnOver(sglImage& image) {
        const std::size_t length = std::size_t(image.width) * CountComponents(image.format);
        std::uint8_t* top = image.pixels.get() + length * (image.height - 1);
        for (std::uint8_t* row = image.pixels.get(); row < top; row += length, top -= length)
            std::swap_ranges(row, row + length, top);
    }

    void ReadRows(sglImage& image, int depth, bool inRuns) {
        const int step = CountComponents(image.format);
        std::uint8_t* pixel = image.pixels.get();
        const std::uint8_t* const end = pixel + std::size_t(image.width) * image.height * step;
        while (pixel != end && m_place < m_bytes.size()) {
            // A head byte of 131 means 4 pixels of one colour (131 & 127 = 3, plus 1), a head of 3
            // means 4 pixels that follow one by one. Plain files have no heads, and each round
            // reads one pixel.
            const int head = inRuns ? GetByte(m_place++) : 0;
            const bool repeats = head >= 128;
            const int pixels = inRuns ? (head & 127) + 1 : 1;
            // A packet may run on into the next row, but the end of the block stops it even if the
            // file promises more.
            for (int i = 0; i < pixels && pixel != end; ++i, pixel += step)
                if (i && repeats)
                    std::memcpy(pixel, pixel - step, std::size_t(step));
                else if (!ReadPixel(pixel, depth))
                    return;
        }
    }

    // Does not check the place: callers compare it with the file's size first. The cast keeps
    // bytes from 128 up positive.
    int GetByte(qsizetype place) const { return std::uint8_t(m_bytes[place]); }
    // The low byte comes first in the file.
    int GetWord(qsizetype place) const { return GetByte(place) | GetByte(place + 1) << 8; }

    // Blue comes first in the file.
    bool ReadPixel(std::uint8_t* pixel, int depth) {
        // A pixel that is only partly in the file is not read, which ends ReadRows.
        if (m_place + depth / 8 > m_bytes.size()) return false;
        if (depth == 16) {
            // Five bits a channel, with red at the top and the highest bit ignored. They move to
            // the upper end of the byte, so full red, 0x7C00, becomes 248 and not 255.
            const int word = GetWord(m_place);
            pixel[0] = (word >> 7) & 0xF8;
            pixel[1] = (word >> 2) & 0xF8;
            pixel[2] = (word << 3) & 0xF8;
        } else if (depth == 8) {
            std::memset(pixel, GetByte(m_place), 3);
        } else {
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = std::uint8_t(GetByte(m_place + 2 - channel));
            if (depth == 32) pixel[3] = std::uint8_t(GetByte(m_place + 3));
        }
        m_place += depth / 8;
        return true;
    }

    const QByteArray& m_bytes;
    qsizetype m_place = 0;
};

} // namespace

CLitImage::CLitImage() : m_nFormat(GL_RGB), m_nType(GL_UNSIGNED_BYTE) {}

// Starts from the default format and then makes a deep copy, so the two images don't share pixels.
CLitImage::CLitImage(const CLitImage& other) : CLitImage() { CLitImage::CopyFrom(other); }

CLitImage::~CLitImage() = default;

std::size_t CLitImage::GetMemoryUsage() const {
    return GetObjectSize() + std::size_t(m_path.size() + m_alphaPath.size()) * sizeof(QChar) +
           (m_pixels ? GetComponentCount() * GetTypeSize(m_nType) * m_nWidth * m_nHeight : 0);
}

// Format and type are left as they were, so whoever fills in pixels afterwards has to set them.
void CLitImage::Reset() {
    m_path.clear();
    m_written = {};
    m_alphaPath.clear();
    m_pixels = nullptr;
    m_nWidth = m_nHeight = 0;
    m_nTolerance = 10;
}

void CLitImage::ResetTo(const QString& file) {
    Reset();
    m_path = file;
    // Noted before the file is read: if somebody writes to it during loading, IsOutdated notices.
    m_written = QFileInfo(file).lastModified();
}

// False for pictures that don't come from a file, which have no valid time, and for a file that
// has disappeared. Any other time counts, even an earlier one, as when an old version is put back.
bool CLitImage::IsOutdated() const {
    const QDateTime written = m_written.isValid() ? QFileInfo(m_path).lastModified() : QDateTime();
    return written.isValid() && written != m_written;
}

// Grey pictures get three equal channels: masks, keys and colours are the same for all.
static sglImage MakeColored(sglImage image) {
    const bool hasAlpha = image.format == GL_LUMINANCE_ALPHA;
    // An empty picture, one with other than byte channels and one that is already coloured pass
    // through unchanged.
    if (!image || image.type != GL_UNSIGNED_BYTE || (image.format != GL_LUMINANCE && !hasAlpha))
        return image;
    sglImage colored;
    colored.width = image.width;
    colored.height = image.height;
    colored.format = hasAlpha ? GL_RGBA : GL_RGB;
    const std::size_t count = std::size_t(image.width) * image.height;
    colored.pixels = Allocate(count * CountComponents(colored.format));
    const std::uint8_t* source = image.pixels.get();
    std::uint8_t* target = colored.pixels.get();
    for (std::size_t i = 0; i < count; ++i) {
        // A grey of 90 becomes 90, 90, 90; an opacity that follows it in the source becomes the
        // fourth byte.
        target = std::fill_n(target, 3, *source++);
        if (hasAlpha) *target++ = *source++;
    }
    return colored;
}

void CLitImage::Take(sglImage picture) {
    sglImage image = MakeColored(std::move(picture));
    m_nWidth = std::uint32_t(image.width);
    m_nHeight = std::uint32_t(image.height);
    m_nFormat = image.format;
    m_nType = image.type;
    // Ownership moves from the temporary picture to the counted holder. An empty picture leaves
    // the image without pixels.
    m_pixels = image ? sglMake<sglFreeableDataPtr>(image.pixels.release()) : nullptr;
}

CLitImage& CLitImage::CopyFrom(const CLitImage& other) {
    // Reset would otherwise drop the very pixels that are to be copied.
    if (&other == this) return *this;
    Reset();
    m_path = other.m_path;
    m_written = other.m_written;
    m_nFormat = other.m_nFormat;
    m_nType = other.m_nType;
    m_nWidth = other.m_nWidth;
    m_nHeight = other.m_nHeight;
    const std::size_t size =
        GetComponentCount() * GetTypeSize(m_nType) * std::size_t(m_nWidth) * m_nHeight;
    // The size and format have been taken over by now, even if the other image has no pixels.
    if (!other.m_pixels || !size) return *this;
    // The scope operator is needed because the member of the same name hides the function.
    sglPixels copy = ::Allocate(size);
    std::memcpy(copy.get(), other.m_pixels->getData(), size);
    m_pixels = sglMake<sglFreeableDataPtr>(copy.release());
    return *this;
}

void CLitImage::CreateFromPixels(std::uint32_t width, std::uint32_t height, int bits,
                                 const void* pixels) {
    Reset();
    m_nWidth = width;
    m_nHeight = height;
    m_nType = GL_UNSIGNED_BYTE;
    // With 8 bits a pixel is one byte of opacity; for any other depth the caller must supply four
    // bytes a pixel, without gaps between rows.
    std::uint8_t* const bytes = Allocate(bits == 8 ? GL_ALPHA : GL_RGBA);
    std::memcpy(bytes, pixels, std::size_t(GetComponentCount()) * width * height);
}

LitRef<CLitBufferColor> CLitImage::CreateColorBuffer() const {
    if (!HasByteFormat(GL_RGB) && !HasByteFormat(GL_RGBA)) return nullptr;
    const int components = GetComponentCount();
    const QSize size{int(m_nWidth), int(m_nHeight)};
    LitRef<CLitBufferColor> buffer = LitMake<CLitBufferColor>(size, 8 * components);
    // Both sides begin with the lowest row, but the buffer pads its rows to multiples of four
    // bytes: five RGB pixels take 15 bytes here and 16 there. Hence the copy row by row.
    for (int y = 0; y < buffer->GetHeight(); ++y)
        std::memcpy(buffer->GetPixel(0, y), GetPixel(0, std::uint32_t(y)),
                    std::size_t(size.width()) * components);
    buffer->ExchangeRedBlue();
    return buffer;
}

LitRef<CLitImage> CLitImage::FromColorBuffer(const CLitBufferColor& buffer) {
    LitRef<CLitImage> image = LitMake<CLitImage>();
    if (!buffer.IsValid()) return image;
    // The exchange of red and blue works in place, so it needs a copy to leave the caller's buffer
    // as it is.
    CLitBufferColor pixels(buffer);
    pixels.ExchangeRedBlue();
    const int components = buffer.GetBitsPerPixel() / 8;
    image->m_nWidth = std::uint32_t(buffer.GetWidth());
    image->m_nHeight = std::uint32_t(buffer.GetHeight());
    image->m_nType = GL_UNSIGNED_BYTE;
    std::uint8_t* row = image->Allocate(components == 3 ? GL_RGB : GL_RGBA);
    const std::size_t size = std::size_t(buffer.GetWidth()) * components;
    for (int y = 0; y < buffer.GetHeight(); ++y, row += size)
        std::memcpy(row, pixels.GetPixel(0, y), size);
    return image;
}

int CLitImage::GetComponentCount() const { return CountComponents(m_nFormat); }

std::uint8_t* CLitImage::GetBytes() const {
    return m_pixels ? static_cast<std::uint8_t*>(m_pixels->getData()) : nullptr;
}

// Null outside the picture or without pixels. The row is widened before it is multiplied, so
// offsets in large pictures don't overflow 32 bits.
const std::uint8_t* CLitImage::GetPixel(std::uint32_t x, std::uint32_t y) const {
    if (x >= m_nWidth || y >= m_nHeight || !m_pixels) return nullptr;
    return GetBytes() + GetComponentCount() * (x + std::size_t(y) * m_nWidth);
}

// False without pixels too. Methods that step through bytes ask this first, because their steps
// hold only for one format.
bool CLitImage::HasByteFormat(std::uint32_t format) const {
    return m_pixels && m_nFormat == format && m_nType == GL_UNSIGNED_BYTE;
}

// Replaces the current block and so releases it, unless somebody else holds a reference. A caller
// that still reads the old pixels must take one first.
std::uint8_t* CLitImage::Allocate(std::uint32_t format) {
    m_nFormat = format;
    sglPixels pixels = ::Allocate(std::size_t(GetComponentCount()) * m_nWidth * m_nHeight);
    std::uint8_t* const bytes = pixels.get();
    m_pixels = sglMake<sglFreeableDataPtr>(pixels.release());
    return bytes;
}

bool CLitImage::LoadFile(const QString& path, bool report, bool upright) {
    // Answers false with or without a message, so the failing branches can return it directly.
    const auto fail = [&](int text, const QStringList& arguments = {}) {
        if (report) platform::tell(platform::text(text, arguments));
        return false;
    };
    if (!QFileInfo(path).isFile()) return fail(TEXT_NOT_FOUND, {path});
    if (path.endsWith(u".tga", Qt::CaseInsensitive)) {
        LoadTga(path);
    } else {
        ResetTo(path);
        QImageReader picture(path);
        // Pictures from the web often have the extension of another kind.
        picture.setDecideFormatFromContent(true);
        picture.setAutoTransform(upright);
        // The first reader doesn't turn photos. When the photo notes a turn and it is wanted, this
        // is skipped and the toolkit, which applies it, reads the file below.
        if (!upright || picture.transformation() == QImageIOHandler::TransformationNone)
            Take(sglReadImageFile(path.toStdString()));
        if (!m_pixels) {
            // LoadFromBitmap resets the image and its time with it. Without putting the time back,
            // IsOutdated would answer false for such files from then on.
            const QDateTime written = m_written;
            LoadFromBitmap(picture.read(), path);
            m_written = written;
        }
    }
    if (m_pixels) return true;
    const bool isBitmap = path.endsWith(u".bmp", Qt::CaseInsensitive);
    return fail(isBitmap ? TEXT_BITMAP_DEPTH : TEXT_UNKNOWN_KIND);
}

bool CLitImage::LoadTga(const QString& path) {
    ResetTo(path);
    QFile file(path);
    if (file.open(QFile::ReadOnly)) Take(TargaReader(file.readAll()).Read());
    return HasPixels();
}

// The extension is open, so a resource can be stored in any format the toolkit reads. A null image
// when there is no file for the number.
QImage CLitImage::ReadBitmapResource(int id) {
    const QDir folder(platform::resourcesFolder() + QStringLiteral("/images"));
    const QStringList files = folder.entryList({QStringLiteral("%1.*").arg(id)}, QDir::Files);
    return files.isEmpty() ? QImage() : QImage(folder.filePath(files.front()));
}

bool CLitImage::LoadBitmapResource(int id) {
    return LoadFromBitmap(ReadBitmapResource(id), QString::number(id));
}

bool CLitImage::LoadJpgResource(int id) {
    const bool loaded = LoadBitmapResource(id);
    // Unlike LoadBitmapResource, this leaves the image without a name.
    m_path.clear();
    return loaded;
}

bool CLitImage::LoadFromBitmap(const QImage& bitmap, const QString& name) {
    Reset();
    m_path = name;
    // The name has been set already and remains when this fails.
    if (bitmap.isNull()) return false;
    const bool hasAlpha = bitmap.hasAlphaChannel();
    const QImage rows =
        bitmap.convertToFormat(hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
    m_nWidth = std::uint32_t(rows.width());
    m_nHeight = std::uint32_t(rows.height());
    m_nType = GL_UNSIGNED_BYTE;
    std::uint8_t* row = Allocate(hasAlpha ? GL_RGBA : GL_RGB);
    const std::size_t length = std::size_t(GetComponentCount()) * m_nWidth;
    // The toolkit's first row is the top one, so the rows are taken from the last upwards. Its
    // rows can be padded, which is why only the used length is copied.
    for (int y = rows.height(); y-- > 0; row += length)
        std::memcpy(row, rows.constScanLine(y), length);
    return true;
}

QImage CLitImage::ToBitmap() const {
    const int components = GetComponentCount();
    if (!m_pixels || components < 3) return {};
    // This image only borrows the bytes, and its row length is given because the rows aren't
    // padded. Mirroring puts the top row first and yields an image with pixels of its own, which
    // may outlive this one.
    return QImage(GetBytes(), int(m_nWidth), int(m_nHeight), qsizetype(m_nWidth) * components,
                  components == 4 ? QImage::Format_RGBA8888 : QImage::Format_RGB888)
        .mirrored();
}

bool CLitImage::SaveToFile(const QString& path) const {
    return m_pixels && sglWriteImageFile(path.toStdString(), m_pixels->getData(), m_nWidth,
                                         m_nHeight, m_nFormat, m_nType);
}

// Of every pixel, from its place and its channels, for a picture that has opacity.
template <class Opacity>
void CLitImage::SetOpacity(Opacity opacity) {
    // Steps through four bytes a pixel, so callers must have checked for RGBA.
    const std::uint8_t* source = GetBytes();
    // Keeps the old block alive while Allocate replaces it. The function passed in may therefore
    // read old pixels anywhere in the picture, as FeatherAlpha does.
    const sglRef<sglDataPtr> former = m_pixels;
    std::uint8_t* target = Allocate(GL_RGBA);
    for (std::uint32_t y = 0; y < m_nHeight; ++y)
        for (std::uint32_t x = 0; x < m_nWidth; ++x, source += 4, target += 4) {
            std::memcpy(target, source, 3);
            target[3] = opacity(x, y, source);
        }
}

bool CLitImage::MakeColorKeyAlpha(const CLitColor& key) {
    if (!HasByteFormat(GL_RGB)) return false;
    const sglRef<sglDataPtr> former = m_pixels;
    const std::uint8_t* source = GetBytes();
    std::uint8_t* target = Allocate(GL_RGBA);
    for (std::size_t i = std::size_t(m_nWidth) * m_nHeight; i--; source += 3, target += 4) {
        std::memcpy(target, source, 3);
        // A difference equal to the tolerance is still transparent here: with 10, a channel of 245
        // matches a key of 255.
        target[3] = GetLargestDifference(source, key) <= m_nTolerance ? 0 : OPAQUE;
    }
    return true;
}

bool CLitImage::SetColorKeyAlpha(const CLitColor& key) {
    if (!HasByteFormat(GL_RGBA)) return false;
    // The opacity no longer comes from that file.
    m_alphaPath.clear();
    SetOpacity([&](std::uint32_t, std::uint32_t, const std::uint8_t* pixel) {
        // Earlier opacity is overwritten, not combined. The difference has to be below the
        // tolerance, so one of exactly 10 stays opaque with a tolerance of 10.
        return GetLargestDifference(pixel, key) < m_nTolerance ? std::uint8_t(0) : OPAQUE;
    });
    return true;
}

void CLitImage::RemoveBackground() {
    const CLitColor border = GetBorderColor();
    // A border that is mostly transparent needs no work. For a picture without opacity the second
    // call does everything and ends the method.
    if (!border.m_nAlpha || MakeColorKeyAlpha(border)) return;
    // The key overwrites the opacity, so it is saved first and multiplied in afterwards; places
    // that were transparent before stay so.
    const CLitImage former(*this);
    SetColorKeyAlpha(border);
    MultiplyAlpha(former);
}

bool CLitImage::LayOnWhite() {
    if (!HasByteFormat(GL_RGBA)) return false;
    const std::size_t count = std::size_t(m_nWidth) * m_nHeight;
    const std::uint8_t* source = GetBytes();
    std::size_t seen = 0;
    // Looks for the first pixel that isn't fully transparent. If there is none, the picture stays
    // as it is instead of becoming a white sheet.
    while (seen < count && !source[4 * seen + 3])
        ++seen;
    if (seen == count) return false;
    const sglRef<sglDataPtr> former = m_pixels;
    std::uint8_t* target = Allocate(GL_RGB);
    for (std::size_t i = 0; i < count; ++i, source += 4)
        for (int channel = 0; channel < 3; ++channel)
            *target++ = std::uint8_t(OPAQUE - (OPAQUE - source[channel]) * source[3] / OPAQUE);
    return true;
}

bool CLitImage::SetAlphaFromImage(const CLitImage& other, float factor) {
    const std::uint32_t format = m_nFormat;
    if ((format != GL_RGB && format != GL_RGBA) || !HasByteFormat(format) ||
        !other.HasByteFormat(format) || m_nWidth != other.m_nWidth || m_nHeight != other.m_nHeight)
        return false;
    // This reference and both pointers are taken before Allocate, so the method also works when
    // the other image is this one.
    const sglRef<sglDataPtr> former = m_pixels;
    const std::uint8_t* source = GetBytes();
    const std::uint8_t* light = other.GetBytes();
    const int step = GetComponentCount();
    std::uint8_t* target = Allocate(GL_RGBA);
    for (std::size_t i = std::size_t(m_nWidth) * m_nHeight; i--; target += 4) {
        std::memcpy(target, source, 3);
        target[3] = GetBrightness(light, factor);
        source += step;
        light += step;
    }
    return true;
}

bool CLitImage::SetAlphaFile(const QString& path, float factor) {
    // Without a file the picture's own brightness becomes its opacity.
    if (path.isEmpty()) {
        m_alphaPath.clear();
        return SetAlphaFromLuminance(1);
    }
    CLitImage light;
    if (!light.LoadFile(path, false) || !HasByteFormat(GL_RGBA) ||
        (!light.HasByteFormat(GL_RGB) && !light.HasByteFormat(GL_RGBA)))
        return false;
    // A mask of another size is stretched to the picture's, because pixels are then looked up by
    // the same coordinates.
    if (light.m_nWidth != m_nWidth || light.m_nHeight != m_nHeight) {
        sglImage fitted;
        fitted.format = light.m_nFormat;
        fitted.width = int(m_nWidth);
        fitted.height = int(m_nHeight);
        if (!sglTexture2D::resizeImage(light.m_nFormat, GL_UNSIGNED_BYTE, int(light.m_nWidth),
                                       int(light.m_nHeight), false, fitted.width, fitted.height,
                                       light.GetBytes(), fitted.pixels))
            return false;
        light.Take(std::move(fitted));
    }
    SetOpacity([&](std::uint32_t x, std::uint32_t y, const std::uint8_t*) {
        return GetBrightness(light.GetPixel(x, y), factor);
    });
    // Remembered only after success; on the failing paths above the former name and opacity stay.
    m_alphaPath = path;
    return true;
}

bool CLitImage::ApplyEllipseMask() {
    if (!HasByteFormat(GL_RGBA)) return false;
    m_alphaPath.clear();
    SetOpacity([&](std::uint32_t x, std::uint32_t y, const std::uint8_t*) {
        // Coordinates are relative to the sides and centred, so the circle of radius 0.5 becomes
        // an ellipse that touches all sides. A corner, about 0.71 away, is transparent.
        const float u = float(x) / float(m_nWidth) - 0.5f;
        const float v = float(y) / float(m_nHeight) - 0.5f;
        return std::hypot(u, v) > 0.5f ? std::uint8_t(0) : OPAQUE;
    });
    return true;
}

bool CLitImage::ApplyDiamondMask() {
    if (!HasByteFormat(GL_RGBA)) return false;
    m_alphaPath.clear();
    SetOpacity([&](std::uint32_t x, std::uint32_t y, const std::uint8_t*) {
        const float u = float(x) / float(m_nWidth) - 0.5f;
        const float v = float(y) / float(m_nHeight) - 0.5f;
        // The sum of both distances gives a diamond with its tips at the middles of the sides. Its
        // edge is transparent: at the left end of the middle row the sum is exactly 0.5.
        return std::abs(u) + std::abs(v) < 0.5f ? OPAQUE : std::uint8_t(0);
    });
    return true;
}

bool CLitImage::MultiplyAlpha(const CLitImage& other) {
    if (!HasByteFormat(GL_RGBA) || !other.HasByteFormat(GL_RGBA) || m_nWidth != other.m_nWidth ||
        m_nHeight != other.m_nHeight)
        return false;
    SetOpacity([&](std::uint32_t x, std::uint32_t y, const std::uint8_t* pixel) {
        // The sizes are equal, so the other pixel exists. Two opacities of 128 give 64, and 255
        // leaves the other factor unchanged.
        return std::uint8_t(pixel[3] * other.GetPixel(x, y)[3] / OPAQUE);
    });
    return true;
}

bool CLitImage::FeatherAlpha(int radius) {
    if (!HasByteFormat(GL_RGBA) || radius < 1) return false;
    const int width = int(m_nWidth), height = int(m_nHeight);
    // Points into the old block, which SetOpacity keeps alive, so distances are measured to the
    // original transparent pixels and not to those already feathered.
    const std::uint8_t* const former = GetBytes();
    SetOpacity([&](std::uint32_t column, std::uint32_t row, const std::uint8_t* pixel) {
        const int x = int(column), y = int(row);
        constexpr int frame = 2;
        // A frame of two pixels always becomes transparent, so the picture fades out at its sides
        // too.
        if (x < frame || x >= width - frame || y < frame || y >= height - frame)
            return std::uint8_t(0);
        int nearest = INT_MAX; // squared
        // Looks at a square of up to 2 * radius pixels a side, without its last row and column.
        // The work grows with the square of the radius: 400 pixels for each one with radius 10.
        for (int j = std::max(0, y - radius); j < std::min(height, y + radius); ++j)
            for (int i = std::max(0, x - radius); i < std::min(width, x + radius); ++i)
                if (!former[4 * (i + std::size_t(j) * width) + 3])
                    nearest = std::min(nearest, (i - x) * (i - x) + (j - y) * (j - y));
        // Nothing transparent is within reach, so the pixel keeps the opacity it had.
        if (nearest == INT_MAX) return pixel[3];
        const float distance = std::sqrt(float(nearest));
        // Opacity rises evenly with the distance and is full at the radius: with radius 4, a
        // distance of 2 gives 127. A transparent pixel finds itself at distance 0 and stays
        // transparent.
        return std::uint8_t(std::min(distance, float(radius)) * 255 / float(radius));
    });
    return true;
}

CLitColor CLitImage::GetBorderColor() const {
    // The border strips take three percent of a side, but at least one pixel: 6 for a width of
    // 200, and 1 for a width of 20.
    const std::uint32_t columns = std::max(1u, m_nWidth * 3 / 100);
    const std::uint32_t rows = std::max(1u, m_nHeight * 3 / 100);
    const bool hasAlpha = HasByteFormat(GL_RGBA);
    // By 0xAABBGGRR; all that is transparent counts together.
    std::map<std::uint32_t, std::uint32_t> votes;
    const auto count = [&](std::uint32_t firstX, std::uint32_t lastX, std::uint32_t firstY,
                           std::uint32_t lastY) {
        // The last row and column are included, and the comparisons with the picture's size cut
        // off what lies beyond it.
        for (std::uint32_t y = firstY; y <= lastY && y < m_nHeight; ++y)
            for (std::uint32_t x = firstX; x <= lastX && x < m_nWidth; ++x) {
                const std::uint8_t* const pixel = GetPixel(x, y);
                const bool isSeen = !hasAlpha || pixel[3];
                // Partly transparent pixels vote like opaque ones of the same colour. The set top
                // byte keeps opaque black apart from 0, the key for transparent.
                ++votes[isSeen ? pixel[0] | pixel[1] << 8 | pixel[2] << 16 | 0xFF000000u : 0];
            }
    };
    count(0, columns, 0, m_nHeight);
    count(m_nWidth - columns, m_nWidth, 0, m_nHeight);
    // The strips along the other two sides cover only the columns between the first two strips; in
    // a very narrow picture there are none.
    if (columns <= m_nWidth - columns) {
        count(columns, m_nWidth - columns, 0, rows);
        count(columns, m_nWidth - columns, m_nHeight - rows, m_nHeight);
    }
    // On a tie the lowest key wins, as the map is ordered; transparent, with key 0, therefore goes
    // before any colour.
    const auto most =
        std::max_element(votes.begin(), votes.end(),
                         [](const auto& a, const auto& b) { return a.second < b.second; });
    if (most == votes.end()) return {};
    // The top byte is passed on as alpha: 255 for a colour, 0 when transparent pixels won, which
    // RemoveBackground checks.
    return CLitColor(most->first, std::uint8_t(most->first >> 24));
}
