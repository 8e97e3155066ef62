#pragma once

#include <QRect>

#include <array>
#include <cstdint>
#include <utility>
#include <vector>

class CLitBufferColor;
class CLitRC;
class CLitShaderProgram;

/// Attachments of a frame buffer. Combined with | where several are meant.
enum LitAttachment : std::uint32_t {
    LIT_ATTACH_DEPTH = 0x1,
    LIT_ATTACH_COLOR = 0x2,
    /// Of deferred passes.
    LIT_ATTACH_NORMALS = 0x4,
    /// Depth as a colour, for deferred passes; other passes use it as they like.
    LIT_ATTACH_DEPTH_COLOR = 0x8,
    /// Where a filter draws before it changes places with what it has read.
    LIT_ATTACH_SPARE = 0x20,
    LIT_ATTACH_DEPTH_STENCIL = 0x40
};

/// An off-screen target of one render context: textures that later passes can read, and, to draw
/// with several samples a pixel, a twin whose samples are averaged into them by Resolve. Bound with
/// CLitRC::PushFrameBuffer. What it consists of takes memory from its first use on and is clear
/// then. Used and destroyed with the render context current.
///
/// Colours are rectangle textures, read by the pixel: (0, 0) to (width, height). A frame buffer of
/// depth alone has an ordinary one, read from 0 to 1.
class CLitGLFrameBuffer {
public:
    explicit CLitGLFrameBuffer(CLitRC& rc);
    ~CLitGLFrameBuffer();
    CLitGLFrameBuffer(const CLitGLFrameBuffer&) = delete;
    CLitGLFrameBuffer& operator=(const CLitGLFrameBuffer&) = delete;

    /// Gives it a size and its attachments; cheap when nothing changes. The driver may give fewer
    /// samples. False, and everything stays, when it can't have that size.
    bool Create(int width, int height, std::uint32_t attachments, int samples = 0);
    void ReleaseGLObjects();
    bool IsSizeSupported(int width, int height) const;
    bool IsCreated() const { return m_nAttachments != 0; }
    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }
    std::uint32_t GetAttachments() const { return m_nAttachments; }
    bool IsMultisampled() const { return m_nSamples > 0; }
    /// True when nobody has asked since it was made: it holds no former frame.
    bool TakeNew() { return std::exchange(m_bNew, false); }
    /// OpenGL's name for how colours are stored, GL_RGBA8 unless set; before the first Create.
    void SetColorFormat(LitAttachment attachment, std::uint32_t internalFormat);

    /// Averages the samples drawn since the last time into the textures; nothing for a frame buffer
    /// without. Depth takes one of them.
    void Resolve(std::uint32_t attachments);
    /// Copies a colour, all of it, to the colour of another one of the same size, or with null to
    /// the window. Faster than drawing it. Samples are averaged on the way.
    void CopyColorTo(CLitGLFrameBuffer* target, LitAttachment from = LIT_ATTACH_COLOR,
                     LitAttachment to = LIT_ATTACH_COLOR);
    /// Copies the depth of an area, counted from the bottom, to the target that is bound. A target
    /// that stores depth in another way gets the far plane there.
    void CopyDepthToTarget(const QRect& area);

    /// The attachment as a texture; resolve it first. False when it doesn't have it.
    /// @{
    bool BindTexture(LitAttachment attachment, int unit = 0);
    void UnbindTexture(LitAttachment attachment);
    bool IsTextureBound(LitAttachment attachment) const;
    std::uint32_t GetTexture(LitAttachment attachment) const;
    std::uint32_t GetTextureTarget() const { return m_nTextureTarget; }
    /// @}

    /// Draws the attachment upright over a rectangle, within a 2D bracket whose y grows downwards.
    /// With alpha 1 it replaces the colours there, unless blending is on.
    /// @{
    void DrawTexture(float x, float y, float width, float height, float alpha = 1,
                     LitAttachment attachment = LIT_ATTACH_COLOR);
    void DrawFullScreen(float alpha = 1, LitAttachment attachment = LIT_ATTACH_COLOR);
    /// Only the rectangle, for a program that reads textures of this size.
    void DrawQuad(float x, float y, float width, float height) const;
    /// @}

    /// Replaces the attachment by what the program makes of it ("texture0"). Outside the area,
    /// counted from the bottom, the attachment is undefined afterwards; an empty area is all of it.
    void ApplyFilter(CLitShaderProgram* program, LitAttachment attachment, const QRect& area = {});
    /// What was drawn into the spare becomes the attachment, and the other way round.
    void SwapWithSpare(LitAttachment attachment);

    /// While it is bound: lets programs write normals too, and depth as a colour when the
    /// preferences ask for it.
    /// @{
    void AttachDeferredTargets();
    void DetachDeferredTargets();
    /// @}

    /// These read what was drawn last, also with several samples.
    /// @{
    /// The whole colour; 24 or 32 bits a pixel.
    bool ReadColor(CLitBufferColor& buffer, int bitsPerPixel = 24,
                   LitAttachment attachment = LIT_ATTACH_COLOR);
    /// Red, green, blue and, with four channels, alpha; rows from the bottom up, each a multiple of
    /// four bytes. Empty when it can't be read.
    std::vector<std::uint8_t> ReadPixels(LitAttachment attachment, int channels);
    /// Red, green, blue and alpha; y counts from the top. False outside.
    bool ReadPixelRGBA(int x, int y, std::array<std::uint8_t, 4>& pixel);
    /// 0 near to 1 far; y counts from the bottom. 0.5 when it can't be read.
    float ReadDepthAt(int x, int y);
    /// Rows from the bottom up; empty when it can't be read.
    /// @{
    std::vector<float> ReadDepths(const QRect& area);
    std::vector<float> ReadDepthBuffer() { return ReadDepths({0, 0, m_nWidth, m_nHeight}); }
    /// @}
    /// @}

private:
    friend class CLitRC;

    /// A framebuffer object over all attachments that were ever drawn to.
    struct Twin {
        std::uint32_t m_nName = 0;
        std::uint32_t m_nAttached = 0;
        /// What draws and reads go to; not known at first.
        std::uint32_t m_nDrawn = ~0u;
        std::uint32_t m_nRead = ~0u;
        bool m_bComplete = false;
    };
    struct Store {
        std::uint32_t m_nTexture = 0;
        /// Renderbuffer of the samples, or a texture if programs read them.
        std::uint32_t m_nSamples = 0;
        std::uint32_t m_nFormat = 0;
        /// Of the texture; -1 while it isn't bound.
        int m_nUnit = -1;
        /// Its samples are newer than its texture.
        bool m_bStale = false;
    };

    /// The caller restores the former binding, which CLitRC keeps.
    bool Bind(std::uint32_t attachments, bool multisample);
    /// To copy pixels from or to the attachment's texture.
    bool BindTextures(std::uint32_t attachment);
    Store& GetStore(std::uint32_t attachment);
    const Store& GetStore(std::uint32_t attachment) const;
    bool Has(std::uint32_t attachment) const;
    std::uint32_t GetDepthAttachment() const;
    Twin& GetTwin(bool multisample) { return multisample ? m_sampled : m_textured; }
    bool Attach(Twin& twin, std::uint32_t attachments);
    void MakeTexture(std::uint32_t attachment);
    void MakeSamples(std::uint32_t attachment);
    static void SelectDrawn(Twin& twin, std::uint32_t colors);
    static void SelectRead(Twin& twin, std::uint32_t color);
    /// Brings a rectangle of the attachment's texture up to date with its samples.
    void Average(std::uint32_t attachment, const QRect& area);
    /// Copies pixels of the attachment, in OpenGL's format and type, rows from the bottom up.
    bool Read(std::uint32_t attachment, const QRect& area, unsigned format, unsigned type,
              void* pixels);
    /// Null where the driver averages samples itself.
    CLitShaderProgram* GetMeanProgram(std::uint32_t attachment) const;
    void DrawInWindow(LitAttachment attachment);
    void SetDeferredTargets(std::uint32_t attachments);

    CLitRC& m_rc;
    int m_nWidth = 0;
    int m_nHeight = 0;
    std::uint32_t m_nAttachments = 0;
    int m_nSamplesAsked = 0;
    int m_nSamples = 0;
    bool m_bNew = true;
    std::uint32_t m_nTextureTarget = 0;
    Twin m_textured;
    Twin m_sampled;
    /// Colour, normals, depth as a colour, spare, depth.
    std::array<Store, 5> m_stores;
};

/// Draws the mean of each pixel's samples to the same pixel of the target, whose viewport and state
/// let it through. `samples` is a texture, `program` the one of LIT_PROGRAM_SAMPLE_MEAN.
void LitDrawSampleMean(CLitShaderProgram& program, std::uint32_t samples);
