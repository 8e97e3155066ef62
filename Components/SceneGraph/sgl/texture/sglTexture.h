#pragma once

#include "sgl/sglVec.h"
#include "sgl/texture/sglImage.h"
#include "sgl/texture/sglTexturingStatelet.h"

#include <vector>

#include <GL/gl.h>

class sglDataPtr;

/// An image that covers surfaces, and how it is looked up.
///
/// Setters never call OpenGL. They mark what changed, and the next update of the scene uploads it
/// (`sgl::bindDirtyTextures`); drawing only binds. Contexts that share their objects share the
/// texture. Without an accepted image the texture is not valid and draws nothing.
class sglTexture : public sglTexturingStatelet {
public:
    using Callback = void (*)(sglTexture& texture);

    ~sglTexture() override;

    void print(std::ostream& stream, const std::string& indent) const override;
    using sglTexturingStatelet::apply;
    void apply(sglStateCache& cache, unsigned unit) const override;

    bool isValid() const { return m_valid; }
    GLenum getFormat() const { return m_format; }
    /// Of the images made here, not those of the graphics card.
    std::size_t getMipmapCount() const { return m_levels.size(); }

    void setMinFilter(GLenum filter);
    GLenum getMagFilter() const { return m_magFilter; }
    /// GL_LINEAR or GL_NEAREST; anything else is ignored.
    void setMagFilter(GLenum filter);

    /// 0 repeats, 1 clamps, 2 clamps to the edge, 3 clamps to the border.
    virtual void setWrapMode(int s, int t) = 0;
    void setWrapMode(int mode) { setWrapMode(mode, mode); }

    void setBorderColor(const sglVec4f& color);
    void setAnisotropy(float anisotropy);
    void setLevelOfDetail(float minimum, float maximum, int baseLevel, int maximumLevel);
    /// For depth textures: how a look-up compares with the stored depth, and what it yields.
    void setDepthCompare(GLenum textureMode, GLenum compareMode, GLenum function, float failValue);
    /// Stays when another image comes; otherwise the image decides.
    void setInternalFormat(GLenum format);

    /// Smaller images for surfaces far away, by the graphics card where it can.
    void setAutoMipmap(bool on);
    bool hasAutoMipmap() const { return m_autoMipmap != AutoMipmap::Off; }
    /// Replaces the image of one level; false when there is no such level.
    virtual bool setMipmapImage(sglRef<sglDataPtr> image, int level) = 0;

    /// Frees the client's images as soon as the driver has them.
    void setReleaseAfterUpload(bool release) { m_releaseAfterUpload = release; }
    /// Called before the images are sent, and when all is.
    void setBindCallbacks(Callback before, Callback after);

    /// Uploads what changed to the current context.
    virtual void bind() = 0;

    /// Whether the driver could hold the image.
    virtual bool isLoadable() const = 0;
    /// In bytes, with the smaller images.
    virtual std::uint64_t estimateMemorySize() const = 0;
    /// Bytes that the driver spends, measured once an upload.
    virtual std::uint64_t getInternalSize() = 0;

    static int getBitsPerTexel(GLenum internalFormat);
    /// Bits of one component.
    static int getSizeOfType(GLenum type);

protected:
    /// Changes that `bind` still has to send.
    enum Dirty : unsigned {
        Image = 0x1,
        Subloads = 0x2,
        MipmapImages = 0x4,
        WrapS = 0x8,
        WrapT = 0x10,
        BorderColor = 0x20,
        MinFilter = 0x40,
        MagFilter = 0x80,
        Mipmaps = 0x100,
        Anisotropy = 0x200,
        ImageContents = 0x400, ///< of the size that the driver already has
        LevelOfDetail = 0x800,
        DepthCompare = 0x1000,
        Object = 0x8000,   ///< a new texture object, with all that the old one had
        NewImage = 0x13DD, ///< what a texture object needs for another image
    };

    enum class AutoMipmap { Off, Software, Hardware };

    struct Level {
        sglRef<sglDataPtr> image;
        int byteCount = 0;  ///< of a compressed image
        unsigned dirty = 0; ///< Image or ImageContents
    };

    explicit sglTexture(GLenum target);

    void setDirty(unsigned bits);
    /// For destructors, before anything of the texture goes.
    void forgetDirty();

    virtual void chooseInternalFormat();
    /// Makes images of half the size each, down to one texel, in these blocks and new ones. False
    /// when the image can't be scaled.
    virtual bool buildMipmapImages(std::vector<sglPixels>& images) const = 0;
    void generateMipmaps(unsigned levelDirty);

    /// A texture object for the current context, with `m_dirty` as it needs it; false without one.
    bool prepareObject();
    /// To be called when everything was sent.
    void finishBind();

    const GLenum m_target;
    unsigned m_dirty = 0;
    unsigned m_sent = 0; ///< what the texture object has
    GLenum m_format = GL_RGBA;
    GLenum m_type = GL_UNSIGNED_BYTE;
    GLenum m_internalFormat = GL_RGBA;
    bool m_keepInternalFormat = false;
    bool m_valid = false;
    bool m_releaseAfterUpload = false;
    int m_border = 0;
    sglRef<sglDataPtr> m_image;
    std::vector<Level> m_levels; ///< from level 1 on

    sglVec4f m_borderColor{1, 1, 1, 1};
    GLenum m_minFilter = GL_LINEAR;
    GLenum m_magFilter = GL_LINEAR;
    float m_anisotropy = 1;

    AutoMipmap m_autoMipmap = AutoMipmap::Off;
    bool m_mipmapsBound = false;
    bool m_hasLevelOfDetail = false;
    float m_minLevelOfDetail = -1000;
    float m_maxLevelOfDetail = 1000;
    int m_baseLevel = 0;
    int m_maxLevel = 1000;

    GLenum m_depthMode = GL_LUMINANCE;
    GLenum m_compareMode = GL_NONE;
    GLenum m_compareFunction = GL_LEQUAL;
    float m_compareFailValue = 0;

    Callback m_beforeBind = nullptr;
    Callback m_afterBind = nullptr;

    GLuint m_object = 0;
    int m_group = 0; ///< of the contexts that have the object
    std::uint64_t m_internalSize = 0;
    bool m_internalSizeDirty = false;
};

namespace sgl {

/// Uploads every texture that changed since the last call.
void bindDirtyTextures();

} // namespace sgl
