/*
 * Holds a 2D picture with its smaller levels and brings them to OpenGL when the texture is bound.
 * setImage checks the size, format and data, scales what the driver can't take, and stores either
 * a valid image or a rejected one. The setters only change members and mark bits in m_dirty; no GL
 * call is made until bind, which needs a current context. bind then sends the marked parameters,
 * the whole image, the levels and the changed parts, in that order, because a part needs a level
 * that exists. The size queries count texels over the levels, with bits per texel either estimated
 * or asked from the driver.
 */
#include "sgl/texture/sglTexture2D.h"

#include "sgl/base/sglOStream.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/sgl.h"

#include <algorithm>
#include <bit>
#include <type_traits>

namespace {

/// Halvings until a size is 1.
int countLevels(int size) { return size > 0 ? int(std::bit_width(unsigned(size))) - 1 : 0; }

/// Without the border, a level is half as large as the one before.
int sizeOfLevel(int size, int border, int level) {
    // The border stays 1 texel on each level: 66 with a border gives (64 >> 2) + 2 = 18 at level
    // 2. The shorter side of an oblong image reaches 0 by shifting, so it is held at 1.
    return std::max((size - 2 * border) >> level, 1) + 2 * border;
}

// Reads level 0 of the texture bound to the target. The result stays 0 when GL refuses the query
// and writes nothing.
int getLevelParameter(GLenum target, GLenum name) {
    GLint value = 0;
    glGetTexLevelParameteriv(target, 0, name, &value);
    return value;
}

} // namespace

sglTexture2D::sglTexture2D() : sglTexture(GL_TEXTURE_2D) {}

sglTexture2D::~sglTexture2D() { forgetDirty(); }

void sglTexture2D::print(std::ostream& stream, const std::string& indent) const {
    sglTexture::print(stream, indent);
    stream << indent << "width/height = " << m_width << '/' << m_height << '\n'
           << indent << "wrap mode (s/t) = " << m_repeat_flag[0] << '/' << m_repeat_flag[1] << '\n'
           << indent << "subload list size = " << m_subloads.size() << '\n';
}

bool sglTexture2D::setImage(sglRef<sglDataPtr> image, GLenum format, GLenum type, int width,
                            int height, int border, int byteCount) {
    // Any border other than 0 counts as 1, so the arithmetic below can use 2 * border.
    border = border ? 1 : 0;
    const int inside[2] = {width - 2 * border, height - 2 * border};
    // A width of 2 with a border has nothing inside and is refused. From here on both inner sizes
    // are at least 1, which the unsigned casts below rely on.
    if (inside[0] < 1 || inside[1] < 1 || !image || !image->getData())
        return reject(image, format, type, width, height, border, byteCount);

    const bool compressed = type == 0;
    if (compressed && !sgl::s_compressed_formats.contains(format)) {
        sglOStream(SGL_WARNING) << "sglTexture2D::setImage() compression format 0x" << std::hex
                                << format << std::dec << " not supported" << std::endl;
        return reject(image, format, type, width, height, border, byteCount);
    }
    // The length of compressed data isn't worked out from width and height here, yet the upload
    // has to pass it to GL.
    if (compressed && byteCount <= 0) {
        sglOStream(SGL_WARNING)
            << "sglTexture2D::setImage() nbyte parameter required for compressed images"
            << std::endl;
        return reject(image, format, type, width, height, border, byteCount);
    }

    // The limit applies to the inside: with a limit of 4096, a width of 4098 with a border passes.
    const bool tooLarge = std::max(inside[0], inside[1]) > sgl::s_max_texture_size;
    const bool oddSize = !sgl::s_npot_textures && !(std::has_single_bit(unsigned(inside[0])) &&
                                                    std::has_single_bit(unsigned(inside[1])));
    // Each reason starts with the parenthesis that closes the size.
    const auto complain = [&](const char* reason) {
        sglOStream(SGL_WARNING) << "sglTexture2D::setImage() size (" << width << ", " << height
                                << reason << (compressed ? "" : "; auto resizing") << std::endl;
    };
    if (tooLarge) complain(") > GL_MAX_TEXTURE_SIZE");
    if (oddSize) complain(") not powers of 2");
    // Compressed images are refused before fitImage is tried. On success fitImage has replaced
    // image, width and height, so the lines below store the scaled picture; on failure they are
    // unchanged and reject keeps the values as given.
    if ((tooLarge || oddSize) &&
        (compressed || !fitImage(image, format, type, width, height, border, oddSize)))
        return reject(image, format, type, width, height, border, byteCount);

    m_image = std::move(image);
    m_format = format;
    m_type = type;
    m_width = width;
    m_height = height;
    m_border = border;
    // Counted from the size after scaling, and without the border: 256 x 64 gives 8 and 6.
    m_levelCount[0] = countLevels(width - 2 * border);
    m_levelCount[1] = countLevels(height - 2 * border);
    m_byteCount = compressed ? byteCount : 0;
    m_valid = true;
    m_index = UniqueIndex;
    // A compressed image has its internal format chosen even when the present one was to be kept.
    if (!m_keepInternalFormat || compressed) chooseInternalFormat();
    // Levels of the former image must not survive, since sendMipmaps derives their sizes from the
    // new width and height.
    if (m_autoMipmap == AutoMipmap::Software)
        generateMipmaps(Image);
    else
        m_levels.clear();
    setDirty(NewImage);
    return true;
}

// Works on copies of the size; the arguments change only after the scaling succeeded, as the old
// size is needed to read the source.
bool sglTexture2D::fitImage(sglRef<sglDataPtr>& image, GLenum format, GLenum type, int& width,
                            int& height, int border, bool toPowersOfTwo) const {
    int size[2] = {width, height};
    // An oversized side becomes the limit with its border included, so the inside gets 2 texels
    // less when there is one.
    for (int& length : size)
        if (length - 2 * border > sgl::s_max_texture_size) length = sgl::s_max_texture_size;

    if (toPowersOfTwo) {
        int inside[2];
        for (int i = 0; i < 2; ++i)
            inside[i] = int(std::bit_floor(unsigned(size[i] - 2 * border)));
        // Small images rather grow than lose half of what they show.
        const int largest = std::min(512, sgl::s_max_texture_size / 2);
        const bool changed = inside[0] + 2 * border != size[0] || inside[1] + 2 * border != size[1];
        // Both sides double together. 300 x 200 is cut to 256 x 128 and, as 256 is within 512,
        // becomes 512 x 256; 1100 x 600 is cut to 1024 x 512 and stays so. Half the driver's limit
        // as the upper bound keeps the doubled size within that limit.
        const bool grows = changed && std::max(inside[0], inside[1]) + 2 * border <= largest;
        for (int i = 0; i < 2; ++i)
            size[i] = inside[i] * (grows ? 2 : 1) + 2 * border;
    }

    sglPixels pixels;
    // resizeImage also returns true for component types it has no case for and leaves the buffer
    // empty, hence the second test.
    if (!resizeImage(format, type, width, height, border, size[0], size[1], image->getData(),
                     pixels) ||
        !pixels)
        return false;
    // The data pointer takes over the block from the buffer.
    image = sglMake<sglFreeableDataPtr>(pixels.release());
    width = size[0];
    height = size[1];
    return true;
}

// Keeps the refused values, so that getWidth and print still show them, while m_valid stops bind
// and setMipmapImage. The result is false in every case, so setImage can return it directly.
bool sglTexture2D::reject(sglRef<sglDataPtr> image, GLenum format, GLenum type, int width,
                          int height, int border, int byteCount) {
    m_image = std::move(image);
    m_format = format;
    m_type = type;
    m_width = width;
    m_height = height;
    m_border = border;
    m_byteCount = byteCount;
    m_levelCount[0] = m_levelCount[1] = 0;
    m_valid = false;
    m_index = 0;
    setDirty(Image);
    return false;
}

// An unknown code for s means GL_REPEAT, and an unknown one for t means the mode of s: (1, -1)
// clamps both. That is why s is resolved first.
void sglTexture2D::setWrapMode(int s, int t) {
    const auto modeOf = [](int code, GLenum otherwise) -> GLenum {
        switch (code) {
        case 0:
            return GL_REPEAT;
        case 1:
            return GL_CLAMP;
        case 2:
            return sgl::s_clamp_to_edge_mode;
        case 3:
            return sgl::s_clamp_to_border_mode;
        default:
            return otherwise;
        }
    };
    const GLenum modeS = modeOf(s, GL_REPEAT);
    const GLenum modeT = modeOf(t, modeS);
    // Only the direction that differs is marked, and setting the same modes again causes no
    // upload.
    unsigned changed = 0;
    if (modeS != m_repeat_flag[0]) changed |= WrapS;
    if (modeT != m_repeat_flag[1]) changed |= WrapT;
    if (!changed) return;
    m_repeat_flag[0] = modeS;
    m_repeat_flag[1] = modeT;
    setDirty(changed);
}

// Goes back from GL modes to codes. An argument whose mode isn't found keeps the value it had.
void sglTexture2D::getWrapMode(int& s, int& t) const {
    int* const codes[] = {&s, &t};
    // The place in this list is the code, so the order must match the switch in setWrapMode. If
    // two entries hold the same mode, the lower code is returned.
    const GLenum modes[] = {GL_REPEAT, GL_CLAMP, sgl::s_clamp_to_edge_mode,
                            sgl::s_clamp_to_border_mode};
    for (int i = 0; i < 2; ++i) {
        const auto found = std::find(std::begin(modes), std::end(modes), m_repeat_flag[i]);
        if (found != std::end(modes))
            *codes[i] = int(found - modes);
        else
            sglOStream(SGL_WARNING)
                << "sglTexture2D::getWrapMode: m_repeat_flag[" << i << "] is invalid!" << std::endl;
    }
}

// Size and format aren't passed, so the data must match those of the level it replaces. The longer
// side sets the highest level: 8 for 256 x 64.
bool sglTexture2D::setMipmapImage(sglRef<sglDataPtr> image, int level) {
    if (!m_valid || !image || !image->getData() || level < 0 ||
        level > std::max(m_levelCount[0], m_levelCount[1]))
        return false;
    if (level == 0) {
        m_image = std::move(image);
        // The smaller levels are averages of this image and have to be made again from the new
        // data.
        if (m_autoMipmap == AutoMipmap::Software) generateMipmaps(ImageContents);
        setDirty(Mipmaps | ImageContents);
        return true;
    }
    // Levels that are made automatically can't be replaced singly. Level 1 lies at index 0,
    // because level 0 is m_image.
    if (hasAutoMipmap() || std::size_t(level) > m_levels.size()) return false;
    m_levels[level - 1].image = std::move(image);
    // The level carries its own bit; the bit for the whole texture only makes sendMipmaps look
    // through the levels.
    m_levels[level - 1].dirty |= ImageContents;
    setDirty(Mipmaps);
    return true;
}

// Only queued here, without checks: image must not be null, since sendSubloads reads its data, and
// the area must lie within the level.
void sglTexture2D::setPart(sglRef<sglDataPtr> image, int level, int x, int y, int width, int height,
                           int byteCount) {
    m_subloads.push_back({std::move(image), level, x, y, width, height, byteCount});
    setDirty(Subloads);
}

// Each image is made from the one before, not from the original, and images[0] becomes level 1.
// Fails once the image was released after an upload.
bool sglTexture2D::buildMipmapImages(std::vector<sglPixels>& images) const {
    if (!m_image) return false;
    images.resize(std::max(m_levelCount[0], m_levelCount[1]));
    const void* source = m_image->getData();
    int width = m_width;
    int height = m_height;
    for (sglPixels& image : images) {
        // halveImage shrinks width and height for the next round. An empty buffer means a
        // component type it has no case for.
        if (!halveImage(m_format, m_type, width, height, m_border, source, image) || !image)
            return false;
        source = image.get();
    }
    return true;
}

// Without changes there is nothing to do, unless the object belongs to another group than the
// current one.
void sglTexture2D::bind() {
    const bool elsewhere = m_object && m_group != sgl::getCurrentGroup();
    if (!m_valid || (!m_dirty && !elsewhere) || !prepareObject()) return;
    glBindTexture(GL_TEXTURE_2D, m_object);
    sendParameters();

    // The rows lie without padding. With GL's default alignment of 4, a row of 3 RGB texels in
    // bytes would be read as 12 bytes instead of 9.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_SKIP_ROWS, 0);
    glPixelStorei(GL_UNPACK_SKIP_PIXELS, 0);
    // Runs after the unpack settings, so these lines don't undo what it changes for the upload.
    if (m_beforeBind) m_beforeBind(*this);

    // Must precede sendImage: the driver makes the smaller levels at the moment level 0 changes.
    if (m_dirty & Mipmaps && sgl::s_generate_mipmap) {
        const bool generate = m_autoMipmap == AutoMipmap::Hardware;
        glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, generate);
        m_mipmapsBound = m_mipmapsBound || generate;
    }
    // Parts go last, or the upload of a whole level would overwrite them.
    sendImage();
    sendMipmaps();
    sendSubloads();
    finishBind();
}

void sglTexture2D::sendParameters() {
    // Sends a value only when its bit is marked, and picks the float or integer call by the type
    // of the value.
    const auto set = [this](unsigned dirty, GLenum name, auto value) {
        if (!(m_dirty & dirty)) return;
        if constexpr (std::is_floating_point_v<decltype(value)>)
            glTexParameterf(GL_TEXTURE_2D, name, value);
        else
            glTexParameteri(GL_TEXTURE_2D, name, GLint(value));
    };
    set(WrapS, GL_TEXTURE_WRAP_S, m_repeat_flag[0]);
    set(WrapT, GL_TEXTURE_WRAP_T, m_repeat_flag[1]);
    if (m_dirty & BorderColor)
        glTexParameterfv(GL_TEXTURE_2D, GL_TEXTURE_BORDER_COLOR, m_borderColor.data());
    set(MagFilter, GL_TEXTURE_MAG_FILTER, m_magFilter);
    set(MinFilter, GL_TEXTURE_MIN_FILTER, m_minFilter);
    // A wish for 16 becomes 8 where the driver allows 8.
    if (sgl::s_max_anisotropy != 1)
        set(Anisotropy, GL_TEXTURE_MAX_ANISOTROPY_EXT,
            std::min(m_anisotropy, sgl::s_max_anisotropy));
    if (m_hasLevelOfDetail) {
        set(LevelOfDetail, GL_TEXTURE_MIN_LOD, m_minLevelOfDetail);
        set(LevelOfDetail, GL_TEXTURE_MAX_LOD, m_maxLevelOfDetail);
        set(LevelOfDetail, GL_TEXTURE_BASE_LEVEL, m_baseLevel);
        set(LevelOfDetail, GL_TEXTURE_MAX_LEVEL, m_maxLevel);
    }
    if (sgl::s_shadow && m_format == GL_DEPTH_COMPONENT) {
        set(DepthCompare, GL_DEPTH_TEXTURE_MODE, m_depthMode);
        set(DepthCompare, GL_TEXTURE_COMPARE_MODE, m_compareMode);
        set(DepthCompare, GL_TEXTURE_COMPARE_FUNC, m_compareFunction);
        if (sgl::s_shadow_ambient)
            set(DepthCompare, GL_TEXTURE_COMPARE_FAIL_VALUE_ARB, m_compareFailValue);
    }
}

void sglTexture2D::sendWhole(int level, int width, int height, int byteCount,
                             const void* pixels) const {
    if (m_type == 0)
        sgl::glCompressedTexImage2D(GL_TEXTURE_2D, level, m_internalFormat, width, height, m_border,
                                    byteCount, pixels);
    else
        glTexImage2D(GL_TEXTURE_2D, level, GLint(m_internalFormat), width, height, m_border,
                     m_format, m_type, pixels);
}

void sglTexture2D::sendPart(int level, int x, int y, int width, int height, int byteCount,
                            const void* pixels) const {
    if (m_type == 0)
        sgl::glCompressedTexSubImage2D(GL_TEXTURE_2D, level, x, y, width, height, m_format,
                                       byteCount, pixels);
    else
        glTexSubImage2D(GL_TEXTURE_2D, level, x, y, width, height, m_format, m_type, pixels);
}

void sglTexture2D::sendImage() {
    if (!m_image) {
        if (m_dirty & Image) sendWhole(0, m_width, m_height, m_byteCount, nullptr);
        return;
    }
    // A whole upload defines the storage anew, so the size the driver uses must be asked for
    // again. Changed contents alone go into the existing storage, which requires the same size and
    // format.
    if (m_dirty & (Image | MipmapImages)) {
        m_internalSizeDirty = true;
        sendWhole(0, m_width, m_height, m_byteCount, m_image->getData());
    } else if (m_dirty & ImageContents) {
        sendPart(0, 0, 0, m_width, m_height, m_byteCount, m_image->getData());
    }
    if (m_releaseAfterUpload) m_image = nullptr;
}

void sglTexture2D::sendMipmaps() {
    if (!(m_dirty & Mipmaps) || m_autoMipmap == AutoMipmap::Hardware || m_levels.empty()) return;
    for (int i = 1; i <= int(m_levels.size()); ++i) {
        Level& level = m_levels[i - 1];
        const int width = sizeOfLevel(m_width, m_border, i);
        const int height = sizeOfLevel(m_height, m_border, i);
        const void* pixels = level.image ? level.image->getData() : nullptr;
        // One bit of the texture resends every level; otherwise each level's own bits decide.
        if (m_dirty & MipmapImages || level.dirty & Image) {
            sendWhole(i, width, height, level.byteCount, pixels);
            m_internalSizeDirty = true;
        } else if (level.dirty & ImageContents) {
            sendPart(i, 0, 0, width, height, level.byteCount, pixels);
        }
        level.dirty = 0;
    }
    if (m_releaseAfterUpload) m_levels.clear();
    // Remembers that the object has smaller levels, which getTexelCount needs after m_levels was
    // cleared.
    m_mipmapsBound = true;
}

void sglTexture2D::sendSubloads() {
    // The entry is removed only after its upload, since part refers into the list.
    for (; !m_subloads.empty(); m_subloads.pop_back()) {
        const Subload& part = m_subloads.back();
        sendPart(part.level, part.x, part.y, part.width, part.height, part.byteCount,
                 part.image->getData());
    }
}

// The proxy target stores no pixels; the driver only checks the request and reports a width of 0
// when it can't meet it.
bool sglTexture2D::isLoadable() const {
    if (m_type == 0)
        sgl::glCompressedTexImage2D(GL_PROXY_TEXTURE_2D, 0, m_internalFormat, m_width, m_height,
                                    m_border, m_byteCount, nullptr);
    else
        glTexImage2D(GL_PROXY_TEXTURE_2D, 0, GLint(m_internalFormat), m_width, m_height, m_border,
                     m_format, m_type, nullptr);
    return getLevelParameter(GL_PROXY_TEXTURE_2D, GL_TEXTURE_WIDTH) != 0;
}

// Exact for sides that are powers of 2 inside the border.
std::uint64_t sglTexture2D::getTexelCount() const {
    if (m_levels.empty() && !m_mipmapsBound) return std::uint64_t(m_width) * m_height;
    std::uint64_t width = m_width - 2 * m_border;
    std::uint64_t height = m_height - 2 * m_border;
    std::uint64_t count = 0;
    if (m_border) {
        const auto [fewer, more] = std::minmax(m_levelCount[0], m_levelCount[1]);
        // Sums the borders over the levels, each 2 * (width + height) + 4. For 4 x 2 inside they
        // are 16, 10 and 8, and the formula gives 4 * (4 + 2 + 2) + 2 * 1 = 34.
        count = 4 * (width + height + more) + 2 * (more - fewer);
    }
    // Each level of a square has a quarter of the texels of the one before, which adds up to 4/3:
    // 4 x 4 gives 64 / 3 = 21, as 16 + 4 + 1.
    if (width == height) return count + 4 * width * height / 3;
    while (width > 1 || height > 1) {
        count += width * height;
        width = std::max<std::uint64_t>(width / 2, 1);
        height = std::max<std::uint64_t>(height / 2, 1);
    }
    // The loop ends before the last level of 1 x 1, which is added here.
    return count + 1;
}

std::uint64_t sglTexture2D::estimateMemorySize() const {
    // Dividing last keeps formats of less than a byte per texel from becoming 0.
    return getTexelCount() * getBitsPerTexel(m_internalFormat) / 8;
}

// Asks the driver only after an upload changed the storage, and then leaves this texture bound.
std::uint64_t sglTexture2D::getInternalSize() {
    if (!m_internalSizeDirty) return m_internalSize;
    glBindTexture(m_target, m_object);
    int bits = 0;
    // Channels that the format lacks report 0 bits, so the sum is what one texel takes.
    for (GLenum channel :
         {GL_TEXTURE_RED_SIZE, GL_TEXTURE_GREEN_SIZE, GL_TEXTURE_BLUE_SIZE, GL_TEXTURE_ALPHA_SIZE,
          GL_TEXTURE_LUMINANCE_SIZE, GL_TEXTURE_INTENSITY_SIZE, GL_TEXTURE_DEPTH_SIZE})
        bits += getLevelParameter(GL_TEXTURE_2D, channel);
    m_internalSize = getTexelCount() * bits / 8;
    m_internalSizeDirty = false;
    return m_internalSize;
}
