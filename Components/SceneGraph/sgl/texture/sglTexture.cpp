/*
 * Keeps what all kinds of texture share and brings it to the driver in two stages. Setters store
 * values, collect bits in m_dirty and enter the texture in a set for the whole program;
 * sgl::bindDirtyTextures empties that set and calls bind on each entry. A bind is framed by
 * prepareObject, which provides the texture object, and finishBind, which moves the dirty bits to
 * m_sent. From m_sent a later object learns what it has to receive again. Drawing goes through
 * apply, which uploads only if the context belongs to another group.
 */
#include "sgl/texture/sglTexture.h"

#include "sgl/base/sglOStream.h"
#include "sgl/base/sglValueName.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/sgl.h"

#include <mutex>
#include <set>
#include <utility>

namespace {

/// Bytes.
constexpr std::uint64_t SMALL_IMAGE = 1 << 20;

/// The textures that wait for their upload.
struct DirtyTextures {
    // Built at the first call, so that static textures of other source files can use it during
    // start-up, whatever the order of initialization.
    static DirtyTextures& instance() {
        static DirtyTextures textures;
        return textures;
    }

    /// Guards the set, and keeps its textures alive during their upload. A callback of a texture
    /// may change textures.
    std::recursive_mutex mutex;
    // Plain pointers that own nothing: a texture must leave the set before it is destroyed.
    std::set<sglTexture*> textures;
};

// With several targets enabled on a unit, OpenGL prefers the cube map to 2D and 2D to 1D, so one
// left on could hide the new texture. GL_NONE matches no target and turns all of them off.
void disableAllExcept(GLenum target) {
    if (target != GL_TEXTURE_1D) glDisable(GL_TEXTURE_1D);
    if (target != GL_TEXTURE_2D) glDisable(GL_TEXTURE_2D);
    if (target != GL_TEXTURE_CUBE_MAP && sgl::s_cube_map) glDisable(GL_TEXTURE_CUBE_MAP);
}

/// The block of an image that nobody else holds, to be used again.
sglPixels takeBlock(const sglRef<sglDataPtr>& image) {
    // A count of 1 means that the caller's reference is the only one. Null comes back for a
    // missing image, one of another class or one that is shared. After a successful take the image
    // must not be used for its pixels any more.
    auto* const block = dynamic_cast<sglFreeableDataPtr*>(image.get());
    if (!block || block->getRefCount() != 1) return nullptr;
    return sglPixels(static_cast<std::uint8_t*>(block->takeData()));
}

} // namespace

sglTexture::sglTexture(GLenum target)
    : sglTexturingStatelet(sglStateletType::Texture), m_target(target) {
    DirtyTextures::instance(); // so that it outlives every texture
}

// The group goes along because an object's name means something only in contexts that share it.
// Subclasses have to call forgetDirty in their own destructors: here their part is already gone,
// and a bind from another thread would find no implementation.
sglTexture::~sglTexture() { sgl::releaseTexture(m_object, m_group); }

void sglTexture::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    const auto address = [](auto pointer) { return reinterpret_cast<std::uintptr_t>(pointer); };
    // The dirty flag appears as the decimal sum of its bits, and the auto mipmap flag as 0 for
    // off, 1 for software and 2 for hardware.
    stream << indent << "dirty flag = " << m_dirty << '\n'
           << indent << "external format = " << m_format << '\n'
           << indent << "image ptr = 0x" << std::hex << address(m_image.get()) << std::dec << '\n'
           << indent << "no. of mipmaps = " << m_levels.size() << '\n'
           << indent << "border = " << m_border << '\n'
           << indent << "border color = " << m_borderColor << '\n'
           << indent << "min/mag filter = " << m_minFilter << '/' << m_magFilter << '\n'
           << indent << "anisotropy = " << m_anisotropy << '\n'
           << indent << "type = " << m_type << '\n'
           << indent << "internal format = " << m_internalFormat << '\n'
           << indent << "internal format flag = " << sglNameOf(m_keepInternalFormat) << '\n'
           << indent << "texture object = " << m_object << '\n'
           << indent << "valid flag = " << sglNameOf(m_valid) << '\n'
           << indent << "auto mipmap flag = " << int(m_autoMipmap) << '\n'
           << indent << "texture LOD flag = " << sglNameOf(m_hasLevelOfDetail) << '\n';
    if (m_hasLevelOfDetail)
        stream << indent << "   LOD min/max = " << m_minLevelOfDetail << '/' << m_maxLevelOfDetail
               << '\n'
               << indent << "   LOD level base/max = " << m_baseLevel << '/' << m_maxLevel << '\n';
    stream << indent << "mipmaps bound flag = " << sglNameOf(m_mipmapsBound) << '\n'
           << indent << "pre bind callback = 0x" << std::hex << address(m_beforeBind) << '\n'
           << indent << "post bind callback = 0x" << address(m_afterBind) << std::dec << '\n'
           << indent << "internal size dirty flag = " << sglNameOf(m_internalSizeDirty) << '\n'
           << indent << "internal size = " << m_internalSize << '\n';
}

void sglTexture::apply(sglStateCache&, unsigned unit) const {
    selectUnit(unit);
    // A context that shares nothing with those drawn on before: the image has to go there first.
    if (m_object && m_group != sgl::getCurrentGroup()) const_cast<sglTexture*>(this)->bind();

    // Texturing is switched off rather than left alone, or the surface would show the texture
    // bound before it.
    if (!m_valid || !m_object) {
        disableAllExcept(GL_NONE);
        return;
    }
    // Only a warning: drawing goes on with what the object received last.
    if (m_dirty)
        sglOStream(SGL_WARNING) << "Warning: sglTexture::apply() called before sglTexture::bind()"
                                << std::endl;
    if (m_target != GL_TEXTURE_1D && m_target != GL_TEXTURE_2D && m_target != GL_TEXTURE_CUBE_MAP)
        sglOStream(SGL_WARNING) << "Warning: Unsupported texture target type: " << m_target
                                << std::endl;
    disableAllExcept(m_target);
    glBindTexture(m_target, m_object);
    glEnable(m_target);
}

void sglTexture::setMinFilter(GLenum filter) {
    if (filter == m_minFilter) return;
    m_minFilter = filter;
    setDirty(MinFilter);
}

void sglTexture::setMagFilter(GLenum filter) {
    if (filter == m_magFilter || (filter != GL_LINEAR && filter != GL_NEAREST)) return;
    m_magFilter = filter;
    setDirty(MagFilter);
}

void sglTexture::setBorderColor(const sglVec4f& color) {
    m_borderColor = color;
    setDirty(BorderColor);
}

void sglTexture::setAnisotropy(float anisotropy) {
    m_anisotropy = anisotropy;
    setDirty(Anisotropy);
}

void sglTexture::setLevelOfDetail(float minimum, float maximum, int baseLevel, int maximumLevel) {
    m_hasLevelOfDetail = true;
    m_minLevelOfDetail = minimum;
    m_maxLevelOfDetail = maximum;
    m_baseLevel = baseLevel;
    m_maxLevel = maximumLevel;
    setDirty(LevelOfDetail);
}

void sglTexture::setDepthCompare(GLenum textureMode, GLenum compareMode, GLenum function,
                                 float failValue) {
    m_depthMode = textureMode;
    m_compareMode = compareMode;
    m_compareFunction = function;
    m_compareFailValue = failValue;
    setDirty(DepthCompare);
}

void sglTexture::setInternalFormat(GLenum format) {
    m_internalFormat = format;
    m_keepInternalFormat = true;
    // The driver's storage depends on this format, so every level has to be specified again
    // although no pixel changed.
    setDirty(Image | MipmapImages | Mipmaps);
}

void sglTexture::setBindCallbacks(Callback before, Callback after) {
    m_beforeBind = before;
    m_afterBind = after;
}

void sglTexture::setAutoMipmap(bool on) {
    // Software and hardware both count as on, so a repeated call doesn't reconsider the choice
    // between them.
    if (on == hasAutoMipmap()) return;
    // A software driver builds programs for it, which takes longer than to halve a small image.
    const bool quickly = sgl::s_software_driver && m_valid && estimateMemorySize() <= SMALL_IMAGE;
    // An estimate of exactly 1,048,576 bytes still counts as small. Without a valid image there is
    // no estimate, and the hardware is chosen if it can do it.
    if (!on) {
        m_autoMipmap = AutoMipmap::Off;
        m_levels.clear();
        setDirty(Mipmaps);
    } else if (sgl::s_generate_mipmap && !quickly) {
        m_autoMipmap = AutoMipmap::Hardware;
        m_levels.clear();
        // The driver derives its levels when the base level is specified, so the image has to be
        // sent once more.
        setDirty(Image | Mipmaps);
    } else {
        m_autoMipmap = AutoMipmap::Software;
        // Without a valid image there is nothing to halve yet, and only the choice is recorded.
        if (m_valid) generateMipmaps(Image);
        setDirty(Mipmaps);
    }
}

// Bits add up and the set holds a texture once, so many setters cost one upload: setMinFilter and
// setMagFilter together leave 0x40 | 0x80 = 0xC0.
void sglTexture::setDirty(unsigned bits) {
    m_dirty |= bits;
    DirtyTextures& dirty = DirtyTextures::instance();
    const std::lock_guard lock(dirty.mutex);
    dirty.textures.insert(this);
}

// An upload round holds the same mutex, so a destructor on another thread waits here until the
// round is over.
void sglTexture::forgetDirty() {
    DirtyTextures& dirty = DirtyTextures::instance();
    const std::lock_guard lock(dirty.mutex);
    dirty.textures.erase(this);
}

// Derives the internal format from m_format and m_type, which must be set before. It overwrites a
// format given by setInternalFormat and clears its flag, so a caller that wants to keep that
// format has to test the flag first.
void sglTexture::chooseInternalFormat() {
    setDirty(Image | MipmapImages);
    m_keepInternalFormat = false;

    const bool bits16 = m_type == GL_SHORT || m_type == GL_UNSIGNED_SHORT;
    const bool bits32 = m_type == GL_INT || m_type == GL_UNSIGNED_INT || m_type == GL_FLOAT;
    const bool deep = bits16 || bits32;
    // Type 0 means that the pixels have no separate components, so the format describes the stored
    // data by itself.
    if (m_type == 0) {
        m_internalFormat = m_format;
        return;
    }
    switch (m_format) {
    case GL_DEPTH_COMPONENT:
        // Bytes get 16 bits as shorts do; only the 32-bit types get 32.
        m_internalFormat = bits32 ? GL_DEPTH_COMPONENT32 : GL_DEPTH_COMPONENT16;
        break;
    case GL_ALPHA:
        m_internalFormat = deep ? GL_ALPHA16 : GL_ALPHA;
        break;
    case GL_RGBA:
    case GL_BGRA:
        // GL_BGRA is merely an order of the client's channels, so it is stored as RGBA. Deep
        // colours stop at 16 bits a channel: GL_FLOAT also leads to GL_RGBA16.
        m_internalFormat = deep ? GL_RGBA16 : GL_RGBA;
        break;
    case GL_LUMINANCE:
        m_internalFormat = deep ? GL_LUMINANCE16 : GL_LUMINANCE;
        break;
    case GL_LUMINANCE_ALPHA:
        m_internalFormat = deep ? GL_LUMINANCE16_ALPHA16 : GL_LUMINANCE_ALPHA;
        break;
    case GL_DUDV_ATI:
        m_internalFormat = GL_DUDV_ATI;
        break;
    default:
        m_internalFormat = deep ? GL_RGB16 : GL_RGB;
    }
}

// Rebuilds the smaller images from the current one. Blocks of the old levels that nobody else
// holds are handed over for reuse; the others appear as null in the list.
void sglTexture::generateMipmaps(unsigned levelDirty) {
    std::vector<sglPixels> images;
    for (const Level& level : m_levels)
        images.push_back(takeBlock(level.image));
    // The old images may have lost their blocks by now, so after a failure the levels can't stay.
    if (m_type == 0 || !buildMipmapImages(images)) {
        m_levels.clear();
        return;
    }
    // The caller's bits apply only to levels that existed before; added ones need Image, as the
    // driver has no storage for them. Going from 3 levels to 5, entries 0 to 2 get levelDirty and
    // entries 3 and 4 get Image. Entry 0 is mipmap level 1.
    const std::size_t kept = m_levels.size();
    m_levels.resize(images.size());
    for (std::size_t i = 0; i < images.size(); ++i) {
        m_levels[i].image = sglMake<sglFreeableDataPtr>(images[i].release());
        m_levels[i].byteCount = 0;
        m_levels[i].dirty |= i < kept ? levelDirty : unsigned(Image);
    }
}

bool sglTexture::prepareObject() {
    const int group = sgl::getCurrentGroup();
    // An object is replaced on request, or when the current context can't see it because it
    // belongs to another group.
    if (m_object && (m_dirty & Object || m_group != group)) {
        sgl::releaseTexture(m_object, m_group);
        m_object = 0;
        // The new object starts empty, so all that the old one had is due again. With 0xC0 sent
        // and only Object (0x8000) dirty, the result is 0xC0.
        m_dirty = (m_dirty | m_sent) & ~unsigned(Object);
    }
    if (!m_object) {
        m_object = sgl::genTexture();
        m_group = group;
        // The levels went with the old object, so they count as not yet specified.
        m_mipmapsBound = false;
        m_dirty |= BorderColor; // OpenGL's own is black
    }
    return m_object != 0;
}

void sglTexture::finishBind() {
    m_sent |= m_dirty;
    m_dirty = 0;
    // Comes after m_dirty is cleared, so that changes made by the callback stay marked for the
    // next upload.
    if (m_afterBind) m_afterBind(*this);
}

// Gives nominal sizes for estimates, without padding: GL_RGB8 counts as 24 bits even if a driver
// stores 32. Formats without a size count as 8 bits a channel.
int sglTexture::getBitsPerTexel(GLenum internalFormat) {
    switch (internalFormat) {
    case GL_ALPHA4:
    case GL_LUMINANCE4:
    case GL_INTENSITY4:
    case GL_COMPRESSED_RGB_S3TC_DXT1_EXT:
    case GL_COMPRESSED_RGBA_S3TC_DXT1_EXT:
    case GL_COMPRESSED_ALPHA:
    case GL_COMPRESSED_LUMINANCE:
    case GL_COMPRESSED_INTENSITY:
    case GL_COMPRESSED_RGB_FXT1_3DFX:
    case GL_COMPRESSED_RGBA_FXT1_3DFX:
        // DXT1 packs 4 x 4 texels into 8 bytes, which makes 64 / 16 = 4 bits.
        return 4;
    case GL_ALPHA:
    case GL_LUMINANCE:
    case GL_R3_G3_B2:
    case GL_ALPHA8:
    case GL_LUMINANCE8:
    case GL_LUMINANCE4_ALPHA4:
    case GL_LUMINANCE6_ALPHA2:
    case GL_INTENSITY:
    case GL_INTENSITY8:
    case GL_RGBA2:
    case GL_COMPRESSED_RGBA_S3TC_DXT3_EXT:
    case GL_COMPRESSED_RGBA_S3TC_DXT5_EXT:
    case GL_COMPRESSED_LUMINANCE_ALPHA:
    case GL_COMPRESSED_RGB:
    case GL_COMPRESSED_RGBA:
        return 8;
    case GL_ALPHA12:
    case GL_LUMINANCE12:
    case GL_INTENSITY12:
    case GL_RGB4:
        return 12;
    case GL_RGB5:
        return 15;
    case GL_LUMINANCE_ALPHA:
    case GL_ALPHA16:
    case GL_LUMINANCE16:
    case GL_LUMINANCE8_ALPHA8:
    case GL_LUMINANCE12_ALPHA4:
    case GL_INTENSITY16:
    case GL_RGBA4:
    case GL_RGB5_A1:
    case GL_DEPTH_COMPONENT16:
    case GL_DUDV_ATI:
    case GL_DU8DV8_ATI:
        return 16;
    case GL_RGB:
    case GL_DEPTH_COMPONENT:
    case GL_LUMINANCE12_ALPHA12:
    case GL_RGB8:
    case GL_DEPTH_COMPONENT24:
        return 24;
    case GL_RGB10:
        return 30;
    case GL_RGBA:
    case GL_LUMINANCE16_ALPHA16:
    case GL_RGBA8:
    case GL_RGB10_A2:
    case GL_DEPTH_COMPONENT32:
        return 32;
    case GL_RGB12:
        return 36;
    case GL_RGB16:
    case GL_RGBA12:
        return 48;
    case GL_RGBA16:
        return 64;
    default:
        sglOStream(SGL_WARNING)
            << "sglTexture::getBitsPerTexel(): Unknown texture internal format = 0x" << std::hex
            << internalFormat << std::dec << std::endl;
        // An unknown format is reported and counted like GL_RGBA8, so that an estimate still comes
        // out.
        return 32;
    }
}

// The result is in bits, not bytes. Both type 0 and an unknown type give 0, but only the unknown
// one is reported.
int sglTexture::getSizeOfType(GLenum type) {
    switch (type) {
    case 0:
        return 0;
    case GL_BYTE:
    case GL_UNSIGNED_BYTE:
        return 8;
    case GL_SHORT:
    case GL_UNSIGNED_SHORT:
        return 16;
    case GL_INT:
    case GL_UNSIGNED_INT:
    case GL_FLOAT:
        return 32;
    case GL_BITMAP:
        return 1;
    default:
        sglOStream(SGL_WARNING)
            << "sglTexture::getSizeOfType(): Unknown texture component type = 0x" << std::hex
            << type << std::dec << std::endl;
        return 0;
    }
}

// Needs a current context, since the uploads call OpenGL.
void sgl::bindDirtyTextures() {
    DirtyTextures& dirty = DirtyTextures::instance();
    // Held for the whole round; the mutex is recursive because a callback's setters lock it again
    // on this thread. The loop runs over a set taken out beforehand, so a texture that marks
    // itself in its callback enters the emptied set and neither disturbs the iteration nor
    // prolongs the round.
    const std::lock_guard lock(dirty.mutex);
    // Callbacks can mark textures for the next time.
    for (sglTexture* texture : std::exchange(dirty.textures, {}))
        texture->bind();
}
