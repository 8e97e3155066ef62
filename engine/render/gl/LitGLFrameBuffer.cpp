/*
 * Keeps a picture in up to two framebuffer objects: one over textures that later passes read and,
 * when samples are asked for, one over multisampled stores of the same size. Create only notes
 * size and attachments; Bind makes a store when it is first needed, attaches it and clears it.
 * Binding the sampled twin marks what it draws as stale, and Resolve averages stale samples into
 * the textures. Bind leaves the binding changed, so work done on the side ends with CLitRC's
 * Rebind. ApplyFilter draws from one texture into the spare one and then lets the two change
 * places.
 */
#include "engine/render/gl/LitGLFrameBuffer.h"

#include "engine/render/gl/LitClipPlanes.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/services/LitXmlLogStream.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>

#include <algorithm>
#include <tuple>

namespace {

/// In the order of CLitGLFrameBuffer's stores and of OpenGL's colour attachments.
constexpr std::uint32_t COLORS[] = {LIT_ATTACH_COLOR, LIT_ATTACH_NORMALS, LIT_ATTACH_DEPTH_COLOR,
                                    LIT_ATTACH_SPARE};
constexpr std::uint32_t ANY_COLOR =
    LIT_ATTACH_COLOR | LIT_ATTACH_NORMALS | LIT_ATTACH_DEPTH_COLOR | LIT_ATTACH_SPARE;
// A frame buffer uses one of the two kinds; both live in the same store, the last.
constexpr std::uint32_t ANY_DEPTH = LIT_ATTACH_DEPTH | LIT_ATTACH_DEPTH_STENCIL;
constexpr std::size_t DEPTH_STORE = std::size(COLORS);

QOpenGLExtraFunctions& Gl() { return *QOpenGLContext::currentContext()->extraFunctions(); }

// Takes a single bit. Both kinds of depth are missing from COLORS, so the search ends at its end
// and gives 4, which is DEPTH_STORE.
std::size_t GetIndex(std::uint32_t attachment) {
    return std::size_t(std::find(std::begin(COLORS), std::end(COLORS), attachment) - COLORS);
}

// The place in COLORS decides the attachment point: LIT_ATTACH_DEPTH_COLOR is at index 2 and so
// goes to GL_COLOR_ATTACHMENT2.
GLenum GetPoint(std::uint32_t attachment) {
    if (attachment == LIT_ATTACH_DEPTH) return GL_DEPTH_ATTACHMENT;
    if (attachment == LIT_ATTACH_DEPTH_STENCIL) return GL_DEPTH_STENCIL_ATTACHMENT;
    return GLenum(GL_COLOR_ATTACHMENT0 + GetIndex(attachment));
}

/// The format of pixels that goes with the format in which they are kept.
std::pair<GLenum, GLenum> GetTransfer(std::uint32_t attachment) {
    // MakeTexture passes no pixels, yet OpenGL still rejects a depth texture whose transfer format
    // isn't one of depth.
    if (attachment == LIT_ATTACH_DEPTH) return {GL_DEPTH_COMPONENT, GL_UNSIGNED_INT};
    if (attachment == LIT_ATTACH_DEPTH_STENCIL) return {GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
    return {GL_RGBA, GL_UNSIGNED_BYTE};
}

// Checks the framebuffer that is bound for drawing. The answer also depends on its draw and read
// buffers, so these have to be selected before.
bool IsComplete() {
    const GLenum status = Gl().glCheckFramebufferStatus(GL_FRAMEBUFFER);
    if (status == GL_FRAMEBUFFER_COMPLETE) return true;
    const char* reason = "unknown error";
    for (const auto& [code, text] :
         {std::pair{GL_FRAMEBUFFER_INCOMPLETE_ATTACHMENT, "incomplete attachments"},
          std::pair{GL_FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT, "incomplete missing attachments"},
          std::pair{GL_FRAMEBUFFER_INCOMPLETE_DIMENSIONS_EXT, "incomplete dimensions"},
          std::pair{GL_FRAMEBUFFER_INCOMPLETE_FORMATS_EXT, "incomplete formats"},
          std::pair{GL_FRAMEBUFFER_INCOMPLETE_DRAW_BUFFER, "incomplete draw buffer"},
          std::pair{GL_FRAMEBUFFER_INCOMPLETE_READ_BUFFER, "incomplete read buffer"},
          std::pair{GL_FRAMEBUFFER_UNSUPPORTED, "unsupported"},
          std::pair{GL_FRAMEBUFFER_INCOMPLETE_MULTISAMPLE, "incomplete multisample"}})
        if (status == GLenum(code)) reason = text;
    GetXmlLogStream() << "FBO " << reason << std::endl;
    return false;
}

/// Of the texture that is bound.
void SetSampling(GLenum target, GLint filter) {
    // Both are set because an ordinary texture starts with a minifying filter that wants mipmaps,
    // and without them it can't be sampled.
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, filter);
}

/// Copies of pixels are cut by the scissor, which the scene leaves on.
class Unscissored {
public:
    Unscissored() {
        // Saves the scissor's box as well as whether it is on.
        glPushAttrib(GL_SCISSOR_BIT);
        glDisable(GL_SCISSOR_TEST);
    }
    ~Unscissored() { glPopAttrib(); }
};

/// For drawing a whole image as it is, from the lower left corner of the target.
class PixelForPixel {
public:
    PixelForPixel(int width, int height) {
        // GL_TRANSFORM_BIT covers the matrix mode and the clip planes that are on. The matrices
        // themselves aren't attributes, so they are pushed one by one below.
        glPushAttrib(GL_COLOR_BUFFER_BIT | GL_ENABLE_BIT | GL_POLYGON_BIT | GL_SCISSOR_BIT |
                     GL_TRANSFORM_BIT | GL_VIEWPORT_BIT);
        for (const GLenum test :
             {GL_ALPHA_TEST, GL_BLEND, GL_COLOR_LOGIC_OP, GL_CULL_FACE, GL_DEPTH_TEST, GL_FOG,
              GL_LIGHTING, GL_POLYGON_STIPPLE, GL_SCISSOR_TEST, GL_STENCIL_TEST})
            glDisable(test);
        LitDisableAllClipPlanes();
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        glViewport(0, 0, width, height);
        for (const GLenum matrix : MATRICES) {
            glMatrixMode(matrix);
            glPushMatrix();
            glLoadIdentity();
            // One unit is one pixel and y grows downwards, as DrawQuad expects: (0, 0) is the
            // upper left corner of the image.
            if (matrix == GL_PROJECTION) glOrtho(0, width, height, 0, -1, 1);
        }
    }
    // The matrices go first: popping them changes the matrix mode, which glPopAttrib then puts
    // back.
    ~PixelForPixel() {
        for (const GLenum matrix : MATRICES) {
            glMatrixMode(matrix);
            glPopMatrix();
        }
        glPopAttrib();
    }
    PixelForPixel(const PixelForPixel&) = delete;
    PixelForPixel& operator=(const PixelForPixel&) = delete;

private:
    static constexpr GLenum MATRICES[] = {GL_TEXTURE, GL_PROJECTION, GL_MODELVIEW};
};

} // namespace

// The depth store gets this format too, but Create replaces it before anything is made.
CLitGLFrameBuffer::CLitGLFrameBuffer(CLitRC& rc) : m_rc(rc) {
    for (Store& store : m_stores)
        store.m_nFormat = GL_RGBA8;
}

CLitGLFrameBuffer::~CLitGLFrameBuffer() { ReleaseGLObjects(); }

// Makes no OpenGL objects; Bind does that when they are needed. The comparison uses the samples
// asked for, not those given: with a maximum of 8, asking for 16 twice would otherwise release
// everything the second time.
bool CLitGLFrameBuffer::Create(int width, int height, std::uint32_t attachments, int samples) {
    if (std::tie(width, height, attachments, samples) ==
        std::tie(m_nWidth, m_nHeight, m_nAttachments, m_nSamplesAsked))
        return true;
    // Checked before the release, so that a refused size leaves the old contents usable.
    if (!attachments || !IsSizeSupported(width, height)) return false;
    ReleaseGLObjects();
    m_nWidth = width;
    m_nHeight = height;
    m_nAttachments = attachments;
    m_nSamplesAsked = samples;
    m_nSamples = std::clamp(samples, 0, m_rc.m_nMaxSamples);
    // One target serves all textures of the frame buffer, so depth that accompanies a colour is a
    // rectangle texture as well.
    m_nTextureTarget = attachments & ANY_COLOR ? GL_TEXTURE_RECTANGLE : GL_TEXTURE_2D;
    m_stores[DEPTH_STORE].m_nFormat = GetDepthAttachment() == LIT_ATTACH_DEPTH_STENCIL
                                          ? GL_DEPTH24_STENCIL8
                                          : GL_DEPTH_COMPONENT24;
    return true;
}

// Names can only be deleted while their context is current; the bookkeeping is reset either way.
// Afterwards IsCreated is false until the next Create.
void CLitGLFrameBuffer::ReleaseGLObjects() {
    if (m_rc.IsCurrent()) {
        for (const Twin* twin : {&m_textured, &m_sampled})
            if (twin->m_nName) Gl().glDeleteFramebuffers(1, &twin->m_nName);
        for (const Store& store : m_stores) {
            if (store.m_nTexture) glDeleteTextures(1, &store.m_nTexture);
            if (!store.m_nSamples) continue;
            // The name is a texture under the same condition as in MakeSamples and Attach,
            // otherwise a renderbuffer. The three have to agree, since the name alone doesn't tell
            // which it is.
            if (&store != &m_stores[DEPTH_STORE] && m_rc.m_bReadsSamples)
                glDeleteTextures(1, &store.m_nSamples);
            else
                Gl().glDeleteRenderbuffers(1, &store.m_nSamples);
        }
    }
    // The format outlives the release, so that one given to SetColorFormat still holds after
    // Create, which releases first.
    for (Store& store : m_stores)
        store = {.m_nFormat = store.m_nFormat};
    // This also makes the selected buffers unknown again, so a new framebuffer object gets its own
    // selection rather than relying on that of the old one.
    m_textured = m_sampled = {};
    m_bNew = true;
    m_nWidth = m_nHeight = m_nSamples = m_nSamplesAsked = 0;
    m_nAttachments = 0;
}

bool CLitGLFrameBuffer::IsSizeSupported(int width, int height) const {
    return width > 0 && height > 0 && std::max(width, height) <= m_rc.GetMaxFrameBufferSize();
}

// Another format drops size and attachments too, so Create has to follow. The formats of the spare
// and of depth are overwritten later, by MakeTexture and Create.
void CLitGLFrameBuffer::SetColorFormat(LitAttachment attachment, std::uint32_t internalFormat) {
    if (GetStore(attachment).m_nFormat == internalFormat) return;
    ReleaseGLObjects();
    GetStore(attachment).m_nFormat = internalFormat;
}

CLitGLFrameBuffer::Store& CLitGLFrameBuffer::GetStore(std::uint32_t attachment) {
    return m_stores[GetIndex(attachment)];
}

const CLitGLFrameBuffer::Store& CLitGLFrameBuffer::GetStore(std::uint32_t attachment) const {
    return m_stores[GetIndex(attachment)];
}

bool CLitGLFrameBuffer::Has(std::uint32_t attachment) const {
    // Either depth bit stands for whichever kind there is. An attachment of 0, which
    // GetDepthAttachment gives when there is no depth, falls through to false.
    if (attachment & ANY_DEPTH) return m_nAttachments & ANY_DEPTH;
    // Any frame buffer with colours has a spare one.
    if (attachment == LIT_ATTACH_SPARE) return m_nAttachments & ANY_COLOR;
    return m_nAttachments & attachment;
}

// Plain depth wins if both kinds were asked for; 0 means none.
std::uint32_t CLitGLFrameBuffer::GetDepthAttachment() const {
    if (m_nAttachments & LIT_ATTACH_DEPTH) return LIT_ATTACH_DEPTH;
    return m_nAttachments & LIT_ATTACH_DEPTH_STENCIL;
}

// What is bound

bool CLitGLFrameBuffer::Bind(std::uint32_t attachments, bool multisample) {
    // Once it is created, the framebuffer object is bound even when the result is false, so
    // callers have to rebind in that case too.
    if (!IsCreated()) return false;
    // Asking for samples where there are none gives the textured twin.
    Twin& twin = GetTwin(multisample && IsMultisampled());
    if (!twin.m_nName) Gl().glGenFramebuffers(1, &twin.m_nName);
    Gl().glBindFramebuffer(GL_FRAMEBUFFER, twin.m_nName);
    // Depth always comes along, also when only a colour is asked for, so that every pass on this
    // twin can test against it.
    const std::uint32_t wanted = (attachments & ANY_COLOR) | GetDepthAttachment();
    // Only what is missing gets attached, since Attach clears what it is given and would wipe
    // earlier drawing.
    if (wanted & ~twin.m_nAttached && !Attach(twin, wanted & ~twin.m_nAttached)) return false;
    // Attach has selected just the new colours. If colour was there and normals are added, it
    // leaves normals alone selected, and this widens the selection to both.
    SelectDrawn(twin, attachments & ANY_COLOR);
    // Whoever binds the samples is taken to draw: the colours asked for, and depth in any case,
    // become newer than their textures.
    if (&twin == &m_sampled)
        for (std::size_t i = 0; i < m_stores.size(); ++i)
            m_stores[i].m_bStale |= i == DEPTH_STORE || attachments & COLORS[i];
    return twin.m_bComplete;
}

// Expects the twin to be bound. Makes the missing stores, attaches them and clears these alone.
bool CLitGLFrameBuffer::Attach(Twin& twin, std::uint32_t attachments) {
    for (const std::uint32_t attachment :
         {LIT_ATTACH_COLOR, LIT_ATTACH_NORMALS, LIT_ATTACH_DEPTH_COLOR, LIT_ATTACH_SPARE,
          LIT_ATTACH_DEPTH, LIT_ATTACH_DEPTH_STENCIL}) {
        if (!(attachments & attachment)) continue;
        if (!Has(attachment)) return false;
        if (&twin == &m_sampled) {
            MakeSamples(attachment);
            const std::uint32_t samples = GetStore(attachment).m_nSamples;
            if (attachment & ANY_COLOR && m_rc.m_bReadsSamples)
                Gl().glFramebufferTexture2D(GL_FRAMEBUFFER, GetPoint(attachment),
                                            GL_TEXTURE_2D_MULTISAMPLE, samples, 0);
            else
                Gl().glFramebufferRenderbuffer(GL_FRAMEBUFFER, GetPoint(attachment),
                                               GL_RENDERBUFFER, samples);
        } else {
            MakeTexture(attachment);
            Gl().glFramebufferTexture2D(GL_FRAMEBUFFER, GetPoint(attachment), m_nTextureTarget,
                                        GetStore(attachment).m_nTexture, 0);
        }
    }
    // Noted before the check, so that a combination the driver refuses isn't attached anew at each
    // Bind; m_bComplete keeps the refusal.
    twin.m_nAttached |= attachments;
    // Draw buffers limit what glClear reaches. With only the new colours selected, pictures in the
    // older ones survive.
    SelectDrawn(twin, attachments & ANY_COLOR);
    twin.m_bComplete = IsComplete();
    if (!twin.m_bComplete) return false;

    // Clearing obeys the scissor and the write masks, which may be set for a pass at work, so they
    // are opened here and restored below.
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT |
                 GL_SCISSOR_BIT);
    glDisable(GL_SCISSOR_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glStencilMask(~0u);
    glClearColor(0, 0, 0, 0);
    glClearDepth(1);
    glClearStencil(0);
    // New storage holds arbitrary values. Colours become transparent black and depth the far
    // plane; depth that was attached before is left alone.
    glClear((attachments & ANY_COLOR ? GL_COLOR_BUFFER_BIT : 0) |
            (attachments & ANY_DEPTH ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : 0));
    glPopAttrib();
    return true;
}

void CLitGLFrameBuffer::MakeTexture(std::uint32_t attachment) {
    Store& store = GetStore(attachment);
    if (store.m_nTexture) return;
    // The spare takes the colour's format at the moment it is made, because its texture is going
    // to change places with another.
    if (attachment == LIT_ATTACH_SPARE) store.m_nFormat = m_stores[0].m_nFormat;
    const auto [format, type] = GetTransfer(attachment);
    // A pass that draws here for the first time has its input bound already.
    glPushAttrib(GL_TEXTURE_BIT);
    glGenTextures(1, &store.m_nTexture);
    glBindTexture(m_nTextureTarget, store.m_nTexture);
    SetSampling(m_nTextureTarget, GL_LINEAR);
    // Rectangle textures don't allow repeating; clamping works for both targets.
    for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(m_nTextureTarget, wrap, GL_CLAMP_TO_EDGE);
    // Only reserves the memory; Attach clears it once the framebuffer is complete.
    glTexImage2D(m_nTextureTarget, 0, GLint(store.m_nFormat), m_nWidth, m_nHeight, 0, format, type,
                 nullptr);
    glPopAttrib();
}

void CLitGLFrameBuffer::MakeSamples(std::uint32_t attachment) {
    Store& store = GetStore(attachment);
    if (store.m_nSamples) return;
    if (attachment & ANY_COLOR && m_rc.m_bReadsSamples) {
        glGenTextures(1, &store.m_nSamples);
        glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, store.m_nSamples);
        // The fixed sample positions of the last argument are required where multisampled textures
        // share a framebuffer with renderbuffers, as these colours do with depth.
        Gl().glTexStorage2DMultisample(GL_TEXTURE_2D_MULTISAMPLE, m_nSamples, store.m_nFormat,
                                       m_nWidth, m_nHeight, GL_TRUE);
        glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, 0);
        return;
    }
    Gl().glGenRenderbuffers(1, &store.m_nSamples);
    Gl().glBindRenderbuffer(GL_RENDERBUFFER, store.m_nSamples);
    Gl().glRenderbufferStorageMultisample(GL_RENDERBUFFER, m_nSamples, store.m_nFormat, m_nWidth,
                                          m_nHeight);
    Gl().glBindRenderbuffer(GL_RENDERBUFFER, 0);
}

// Each colour has its own output of programs, whatever else is drawn to.
void CLitGLFrameBuffer::SelectDrawn(Twin& twin, std::uint32_t colors) {
    // The twin has to be bound, as draw buffers belong to the bound framebuffer object. The
    // initial ~0u matches no real selection, so the first call gets through even for no colours.
    if (twin.m_nDrawn == colors) return;
    twin.m_nDrawn = colors;
    // Gaps are filled with GL_NONE to keep each output at its own index. Normals alone give
    // {GL_NONE, GL_COLOR_ATTACHMENT1} with a count of 2; no colours give a single GL_NONE.
    std::array<GLenum, std::size(COLORS)> points{GL_NONE};
    GLsizei count = 1;
    for (std::size_t i = 0; i < std::size(COLORS); ++i) {
        points[i] = colors & COLORS[i] ? GetPoint(COLORS[i]) : GL_NONE;
        if (points[i] != GL_NONE) count = GLsizei(i) + 1;
    }
    Gl().glDrawBuffers(count, points.data());
    // Picks the lowest bit: colour and spare together are 0x22, which leaves 0x2, the colour.
    // Without colours it is 0, for GL_NONE.
    SelectRead(twin, colors & -colors);
}

// Acts on the framebuffer bound for reading, which has to be this twin; otherwise the remembered
// value and the driver's would differ.
void CLitGLFrameBuffer::SelectRead(Twin& twin, std::uint32_t color) {
    if (twin.m_nRead == color) return;
    twin.m_nRead = color;
    glReadBuffer(color ? GetPoint(color) : GL_NONE);
}

// Samples and copies

// Depth comes with a colour that can be drawn to: some drivers lose their way when pixels are
// copied while there is none.
bool CLitGLFrameBuffer::BindTextures(std::uint32_t attachment) {
    return Bind(attachment & ANY_COLOR ? attachment : m_nAttachments & LIT_ATTACH_COLOR, false);
}

// Leaves the binding changed and the stale flag set: the caller knows whether the area was the
// whole picture. The area counts from the bottom, as the scissor does.
void CLitGLFrameBuffer::Average(std::uint32_t attachment, const QRect& area) {
    if (!BindTextures(attachment)) return;
    if (CLitShaderProgram* const program = GetMeanProgram(attachment)) {
        const PixelForPixel state(m_nWidth, m_nHeight);
        // PixelForPixel has switched the scissor off; here it confines the drawing to the area.
        glEnable(GL_SCISSOR_TEST);
        glScissor(area.x(), area.y(), area.width(), area.height());
        return LitDrawSampleMean(*program, GetStore(attachment).m_nSamples);
    }
    // Only reading moves to the samples; drawing still goes to the textured twin bound above.
    // SelectRead has to come after this.
    Gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, m_sampled.m_nName);
    if (attachment & ANY_COLOR) SelectRead(m_sampled, attachment);
    const Unscissored unscissored;
    const int right = area.x() + area.width();
    const int top = area.y() + area.height();
    // The rectangles are equal because a blit from samples may not scale, and depth allows no
    // filter but GL_NEAREST. Stencil isn't copied.
    Gl().glBlitFramebuffer(area.x(), area.y(), right, top, area.x(), area.y(), right, top,
                           attachment & ANY_DEPTH ? GL_DEPTH_BUFFER_BIT : GL_COLOR_BUFFER_BIT,
                           GL_NEAREST);
}

void CLitGLFrameBuffer::Resolve(std::uint32_t attachments) {
    if (!IsMultisampled()) return;
    std::uint32_t wanted = attachments & ANY_COLOR;
    // Either depth bit is accepted and turned into the one this frame buffer has.
    if (attachments & ANY_DEPTH) wanted |= GetDepthAttachment();
    bool changed = false;
    // Takes one bit a turn, the lowest first: 0x42 gives 0x2, then 0x40. What wasn't drawn with
    // samples since the last time isn't stale and costs nothing.
    for (; wanted; wanted &= wanted - 1) {
        const std::uint32_t attachment = wanted & -wanted;
        if (!GetStore(attachment).m_bStale) continue;
        Average(attachment, {0, 0, m_nWidth, m_nHeight});
        GetStore(attachment).m_bStale = false;
        changed = true;
    }
    if (changed) m_rc.Rebind();
}

void CLitGLFrameBuffer::CopyColorTo(CLitGLFrameBuffer* target, LitAttachment from,
                                    LitAttachment to) {
    if (!Has(from)) return;
    // The window is drawn to when the texture is up to date or a program can average the samples.
    // A blit remains for stale samples without such a program, and for other frame buffers.
    if (!target && (!GetStore(from).m_bStale || GetMeanProgram(from))) return DrawInWindow(from);
    // Stale samples are read directly, and the blit averages them if the target has none; the
    // texture isn't brought up to date by this.
    Twin& source = GetTwin(GetStore(from).m_bStale);
    // A colour that nobody has drawn to yet is made here, and so copied as transparent black.
    if (!(source.m_nAttached & from)) Bind(from, false);
    QSize size = m_rc.GetSize();
    if (target) {
        // What is drawn over it later is drawn with samples.
        if (!target->Bind(to, true)) return m_rc.Rebind();
        size = {target->m_nWidth, target->m_nHeight};
    } else {
        Gl().glBindFramebuffer(GL_FRAMEBUFFER, 0);
    }
    // Binding the target has set both reading and drawing, so the source has to be bound for
    // reading after it.
    Gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, source.m_nName);
    SelectRead(source, from);
    // Both have the same size unless the window has just got another.
    size = size.boundedTo({m_nWidth, m_nHeight});
    {
        const Unscissored unscissored;
        Gl().glBlitFramebuffer(0, 0, size.width(), size.height(), 0, 0, size.width(), size.height(),
                               GL_COLOR_BUFFER_BIT, GL_NEAREST);
    }
    m_rc.Rebind();
}

// The questions about bits go to the target that is bound now, so they have to come before
// anything is bound here.
void CLitGLFrameBuffer::CopyDepthToTarget(const QRect& area) {
    const Twin& source = GetTwin(IsMultisampled());
    GLint depthBits = 0, stencilBits = 0;
    glGetIntegerv(GL_DEPTH_BITS, &depthBits);
    glGetIntegerv(GL_STENCIL_BITS, &stencilBits);
    glPushAttrib(GL_DEPTH_BUFFER_BIT | GL_SCISSOR_BIT);
    // Clearing obeys the depth mask. The scissor below confines both the blit and the clear to the
    // area.
    glDepthMask(GL_TRUE);
    glEnable(GL_SCISSOR_TEST);
    glScissor(area.x(), area.y(), area.width(), area.height());
    // OpenGL copies depth only between equal formats. The bits identify 24 of depth with 8 of
    // stencil; all else, and a source whose depth was never attached, takes the branch that
    // clears.
    if (source.m_nAttached & LIT_ATTACH_DEPTH_STENCIL && depthBits == 24 && stencilBits == 8) {
        const int right = area.x() + area.width(), top = area.y() + area.height();
        Gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, source.m_nName);
        Gl().glBlitFramebuffer(area.x(), area.y(), right, top, area.x(), area.y(), right, top,
                               GL_DEPTH_BUFFER_BIT, GL_NEAREST);
        m_rc.Rebind();
    } else {
        glClear(GL_DEPTH_BUFFER_BIT);
    }
    glPopAttrib();
}

// A software driver builds the programs for copies between unlike formats, and for the mean of
// samples, anew in every process, which takes longer than a whole frame. Ours it keeps on disk.
CLitShaderProgram* CLitGLFrameBuffer::GetMeanProgram(std::uint32_t attachment) const {
    // Null makes the callers blit, which is the way for depth in any case.
    if (!(attachment & ANY_COLOR) || !m_rc.m_bReadsSamples) return nullptr;
    return m_rc.m_shaderManager->GetProgram(LIT_PROGRAM_SAMPLE_MEAN);
}

void LitDrawSampleMean(CLitShaderProgram& program, std::uint32_t samples) {
    // Samples are also averaged while a pass is at work, which goes on with its own program.
    GLint former = 0, unit = GL_TEXTURE0, numSamples = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &former);
    glGetIntegerv(GL_ACTIVE_TEXTURE, &unit);
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, samples);
    // The driver may have given more samples than were asked for, so the texture itself is asked.
    glGetTexLevelParameteriv(GL_TEXTURE_2D_MULTISAMPLE, 0, GL_TEXTURE_SAMPLES, &numSamples);
    program.Begin();
    // The unit that is active is used, whichever it is: GL_TEXTURE2 gives 2. So no other unit has
    // to be selected and restored.
    program.SetUniform("texture0", unit - GL_TEXTURE0);
    program.SetUniform("numSamples", numSamples);
    // This fills the viewport only if the program takes the corners as clip coordinates; under the
    // matrix of PixelForPixel the rectangle would be just 2 pixels wide.
    glRectf(-1, -1, 1, 1);
    program.End();
    Gl().glUseProgram(GLuint(former));
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, 0);
}

// With stale samples it needs the program, which CopyColorTo has checked for. The inner block puts
// the state back before the former frame buffer returns.
void CLitGLFrameBuffer::DrawInWindow(LitAttachment attachment) {
    m_rc.PushWindow();
    {
        const PixelForPixel state(m_nWidth, m_nHeight);
        // The mean goes straight to the window, so the texture stays stale and a later Resolve
        // still does its work.
        if (GetStore(attachment).m_bStale)
            LitDrawSampleMean(*GetMeanProgram(attachment), GetStore(attachment).m_nSamples);
        else
            DrawFullScreen(1, attachment);
    }
    m_rc.PopFrameBuffer();
}

// Textures

bool CLitGLFrameBuffer::BindTexture(LitAttachment attachment, int unit) {
    if (!Has(attachment)) return false;
    Store& store = GetStore(attachment);
    // Done before the unit is chosen, since averaging may bind textures of its own.
    Resolve(attachment);
    // Nothing was drawn to it yet: binding it once makes a cleared texture, so that a reader gets
    // transparent black or the far plane.
    if (!store.m_nTexture) {
        Bind(attachment, false);
        m_rc.Rebind();
    }
    Gl().glActiveTexture(GLenum(GL_TEXTURE0 + unit));
    glEnable(m_nTextureTarget);
    glBindTexture(m_nTextureTarget, store.m_nTexture);
    // One unit is remembered for each attachment, so unbind it before binding it to another. The
    // unit stays the active one.
    store.m_nUnit = unit;
    return true;
}

void CLitGLFrameBuffer::UnbindTexture(LitAttachment attachment) {
    Store& store = GetStore(attachment);
    if (store.m_nUnit < 0) return;
    Gl().glActiveTexture(GLenum(GL_TEXTURE0 + store.m_nUnit));
    glDisable(m_nTextureTarget);
    glBindTexture(m_nTextureTarget, 0);
    store.m_nUnit = -1;
}

bool CLitGLFrameBuffer::IsTextureBound(LitAttachment attachment) const {
    return GetStore(attachment).m_nUnit >= 0;
}

// 0 until the texture is first needed. It isn't resolved here, and SwapWithSpare changes the name,
// so don't keep it across a filter.
std::uint32_t CLitGLFrameBuffer::GetTexture(LitAttachment attachment) const {
    return GetStore(attachment).m_nTexture;
}

void CLitGLFrameBuffer::DrawTexture(float x, float y, float width, float height, float alpha,
                                    LitAttachment attachment) {
    if (!BindTexture(attachment)) return;
    const bool opaque = alpha >= 1;
    // Replacing ignores the current colour, so it needn't be set. Below 1, alpha gets in through a
    // white current colour, which stays set afterwards.
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, opaque ? GL_REPLACE : GL_MODULATE);
    if (!opaque) glColor4f(1, 1, 1, alpha);
    DrawQuad(x, y, width, height);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    UnbindTexture(attachment);
}

void CLitGLFrameBuffer::DrawFullScreen(float alpha, LitAttachment attachment) {
    DrawTexture(0, 0, float(m_nWidth), float(m_nHeight), alpha, attachment);
}

void CLitGLFrameBuffer::DrawQuad(float x, float y, float width, float height) const {
    // Rectangle textures count in pixels, ordinary ones from 0 to 1. Row 0 of a texture is the
    // bottom one while y grows downwards, so the upper left corner takes t: (0, 600) for 800 by
    // 600, or (0, 1).
    const bool byPixel = m_nTextureTarget == GL_TEXTURE_RECTANGLE;
    const float s = byPixel ? float(m_nWidth) : 1;
    const float t = byPixel ? float(m_nHeight) : 1;
    glBegin(GL_QUADS);
    glTexCoord2f(0, t);
    glVertex2f(x, y);
    glTexCoord2f(0, 0);
    glVertex2f(x, y + height);
    glTexCoord2f(s, 0);
    glVertex2f(x + width, y + height);
    glTexCoord2f(s, t);
    glVertex2f(x + width, y);
    glEnd();
}

// A pass may not read the texture it draws to, hence the way over the spare. If the spare can't be
// bound, the attachment stays as it was.
void CLitGLFrameBuffer::ApplyFilter(CLitShaderProgram* program, LitAttachment attachment,
                                    const QRect& area) {
    if (!program || !Has(attachment)) return;
    // Comes before the push, so that BindTexture inside the pass finds nothing left to average.
    Resolve(attachment);
    if (!m_rc.PushFrameBuffer(this, LIT_ATTACH_SPARE, false)) return;
    {
        const PixelForPixel state(m_nWidth, m_nHeight);
        if (!area.isEmpty()) {
            glEnable(GL_SCISSOR_TEST);
            glScissor(area.x(), area.y(), area.width(), area.height());
        }
        program->Begin();
        program->SetUniform("texture0", 0);
        if (BindTexture(attachment)) {
            // The program reads whole pixels: software drivers do that much faster without blending
            // them with their neighbours.
            SetSampling(m_nTextureTarget, GL_NEAREST);
            DrawQuad(0, 0, float(m_nWidth), float(m_nHeight));
            SetSampling(m_nTextureTarget, GL_LINEAR);
            UnbindTexture(attachment);
        }
        program->End();
    }
    m_rc.PopFrameBuffer();
    // Only after the pop, as the swap binds the frame buffer itself and ends with a Rebind.
    SwapWithSpare(attachment);
}

void CLitGLFrameBuffer::SwapWithSpare(LitAttachment attachment) {
    // Only textures change places, not samples, so both have to be up to date first.
    Resolve(attachment | LIT_ATTACH_SPARE);
    // Makes sure that both textures exist and are attached. If that fails, nothing is swapped.
    if (!Bind(attachment | LIT_ATTACH_SPARE, false)) return m_rc.Rebind();
    std::swap(GetStore(attachment).m_nTexture, GetStore(LIT_ATTACH_SPARE).m_nTexture);
    // The framebuffer object still refers to the textures by their old places. They are attached
    // directly, because Attach would clear them.
    for (const std::uint32_t swapped : {attachment, LIT_ATTACH_SPARE})
        Gl().glFramebufferTexture2D(GL_FRAMEBUFFER, GetPoint(swapped), m_nTextureTarget,
                                    GetStore(swapped).m_nTexture, 0);
    m_rc.Rebind();
}

// Deferred passes

void CLitGLFrameBuffer::SetDeferredTargets(std::uint32_t attachments) {
    // Does nothing unless this frame buffer is the one on top of the stack.
    if (m_rc.GetTopFrameBuffer() != this) return;
    // The entry itself is changed, so that a later Rebind brings back the new set of targets.
    // Bound with colour, 0x2, adding normals makes it 0x6, and detaching makes it 0x2 again.
    CLitRC::Bound& bound = m_rc.m_stack.back();
    const std::uint32_t wanted =
        (bound.m_nAttachments & ~(LIT_ATTACH_NORMALS | LIT_ATTACH_DEPTH_COLOR)) | attachments;
    if (wanted == bound.m_nAttachments) return;
    bound.m_nAttachments = wanted;
    Bind(wanted, bound.m_bMultisample);
}

void CLitGLFrameBuffer::AttachDeferredTargets() {
    const bool withDepth = CLitPreferences::GetInstance().GetHardwareSupportDedicatedDepthBuffer();
    SetDeferredTargets(withDepth ? LIT_ATTACH_NORMALS | LIT_ATTACH_DEPTH_COLOR
                                 : LIT_ATTACH_NORMALS);
}

// They stay attached to the framebuffer object with their contents; they are just no longer drawn
// to.
void CLitGLFrameBuffer::DetachDeferredTargets() { SetDeferredTargets(0); }

// Pixels

bool CLitGLFrameBuffer::Read(std::uint32_t attachment, const QRect& area, unsigned format,
                             unsigned type, void* pixels) {
    // An area that reaches over the edge fails as a whole; nothing is cut to fit.
    if (!Has(attachment) || !QRect(0, 0, m_nWidth, m_nHeight).contains(area)) return false;
    const LitCurrentRC current(&m_rc);
    if (!current) return false;
    // Averages just the area, which keeps reading one pixel cheap. The flag stays set because the
    // rest of the texture is still old.
    if (GetStore(attachment).m_bStale) Average(attachment, area);
    const bool bound = BindTextures(attachment);
    if (bound) {
        // Each row is padded to a multiple of four bytes; ReadPixels sizes its rows to match.
        glPixelStorei(GL_PACK_ALIGNMENT, 4);
        glReadPixels(area.x(), area.y(), area.width(), area.height(), format, type, pixels);
    }
    m_rc.Rebind();
    return bound;
}

bool CLitGLFrameBuffer::ReadColor(CLitBufferColor& buffer, int bitsPerPixel,
                                  LitAttachment attachment) {
    const auto read = [&](CLitBufferColor& pixels) {
        return Read(attachment, {0, 0, m_nWidth, m_nHeight}, bitsPerPixel == 24 ? GL_BGR : GL_BGRA,
                    GL_UNSIGNED_BYTE, pixels.GetPixels());
    };
    // The tiles of an image share one.
    if (buffer.GetSize() == QSize(m_nWidth, m_nHeight) && buffer.GetBitsPerPixel() == bitsPerPixel)
        return read(buffer);
    // Read into a new buffer first, so that the caller's keeps its size and contents if reading
    // fails.
    CLitBufferColor pixels({m_nWidth, m_nHeight}, bitsPerPixel);
    if (!read(pixels)) return false;
    buffer = std::move(pixels);
    return true;
}

std::vector<std::uint8_t> CLitGLFrameBuffer::ReadPixels(LitAttachment attachment, int channels) {
    // Rounds up to the padding that Read sets: 5 pixels of 3 channels are 15 bytes and take 16.
    const std::size_t row = (std::size_t(m_nWidth) * channels + 3) / 4 * 4;
    std::vector<std::uint8_t> pixels(row * m_nHeight);
    // Pass 3 or 4 channels: all but 3 are read as four bytes a pixel, while the buffer is sized by
    // the number given.
    if (!Read(attachment, {0, 0, m_nWidth, m_nHeight}, channels == 3 ? GL_RGB : GL_RGBA,
              GL_UNSIGNED_BYTE, pixels.data()))
        pixels.clear();
    return pixels;
}

bool CLitGLFrameBuffer::ReadPixelRGBA(int x, int y, std::array<std::uint8_t, 4>& pixel) {
    // Turns y over: with a height of 600, y 0 becomes row 599, and y 600 becomes -1, which Read
    // refuses.
    return Read(LIT_ATTACH_COLOR, {x, m_nHeight - y - 1, 1, 1}, GL_RGBA, GL_UNSIGNED_BYTE,
                pixel.data());
}

float CLitGLFrameBuffer::ReadDepthAt(int x, int y) {
    const std::vector<float> depths = ReadDepths({x, y, 1, 1});
    return depths.empty() ? 0.5f : depths.front();
}

std::vector<float> CLitGLFrameBuffer::ReadDepths(const QRect& area) {
    std::vector<float> depths(std::size_t(area.width()) * area.height());
    // Without depth the attachment is 0, which Read refuses, so the result is empty. A float has
    // four bytes, so rows need no padding.
    if (!Read(GetDepthAttachment(), area, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data()))
        depths.clear();
    return depths;
}
