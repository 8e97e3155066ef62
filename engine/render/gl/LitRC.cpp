/*
 * Finds out what the OpenGL driver can do and runs a window's context with its stack of render
 * targets. The driver's features are read through a hidden context and filtered by the preferences
 * before the window's own context is made, because its format depends on them. The constructor
 * then creates the frame buffers, and from there on UsesFrameBuffers decides between drawing in
 * them and drawing in the window. Calls nest as MakeCurrent, PushFrameBuffer, PopFrameBuffer,
 * RestoreCurrent. Windows without frame buffers keep a saved picture instead.
 */
#include "engine/render/gl/LitRC.h"

#include "engine/render/gl/LitDriverWarmUp.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/GlContext.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/sgl.h"
#include "sgl/state/sglStateCache.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QStringList>
#include <QWindow>

#include <algorithm>
#include <cstdlib>

namespace {

/// What the OpenGL versions from `m_nVersion` (major times 10 plus minor) on have without being
/// asked, and others under one of these names.
struct Feature {
    bool LitGLSupport::*m_pFlag;
    int m_nVersion;
    QStringList m_names;
};

const std::vector<Feature>& GetFeatures() {
    using Support = LitGLSupport;
    static const std::vector<Feature> features{
        {&Support::m_bFrameBuffers, 30, {"GL_EXT_framebuffer_object", "GL_ARB_framebuffer_object"}},
        {&Support::m_bRectangleTextures,
         31,
         {"GL_ARB_texture_rectangle", "GL_EXT_texture_rectangle", "GL_NV_texture_rectangle"}},
        {&Support::m_bPackedDepthStencil,
         30,
         {"GL_EXT_packed_depth_stencil", "GL_NV_packed_depth_stencil"}},
        {&Support::m_bBlit, 30, {"GL_EXT_framebuffer_blit", "GL_ARB_framebuffer_object"}},
        {&Support::m_bMultisample,
         30,
         {"GL_EXT_framebuffer_multisample", "GL_ARB_framebuffer_object"}},
        {&Support::m_bShaders, 20, {"GL_ARB_shading_language_100"}},
        {&Support::m_bDrawBuffers, 20, {"GL_ARB_draw_buffers"}},
        {&Support::m_bSampleTextures, 43, {"GL_ARB_texture_storage_multisample"}},
    };
    return features;
}

LitGLSupport::Vendor GetVendor(const QString& text) {
    using Vendor = LitGLSupport::Vendor;
    const QStringList words = text.toLower().split(u' ');
    for (const auto& [name, vendor] :
         {std::pair{"nvidia", Vendor::LIT_NVIDIA}, std::pair{"ati", Vendor::LIT_ATI},
          std::pair{"intel", Vendor::LIT_INTEL}, std::pair{"microsoft", Vendor::LIT_MICROSOFT}})
        // Whole words: a corporation isn't ATI.
        if (words.contains(QLatin1String(name))) return vendor;
    return Vendor::LIT_UNKNOWN;
}

// Reads the leading major and minor number and ignores the rest: "4.6.0" gives 46. The minor
// number is held at 9 so that it can't run over into the major one: "3.10" gives 39, not 40. Text
// that starts with a letter gives 0, which leaves the features to the extension names.
int GetVersion(const std::string& text) {
    char* end = nullptr;
    const long major = std::strtol(text.c_str(), &end, 10);
    const long minor = *end == '.' ? std::strtol(end + 1, nullptr, 10) : 0;
    return int(major * 10 + std::min(minor, 9L));
}

/// Some drivers list packed depth and stencil and then refuse them in a rectangle texture.
bool TakesDepthStencilTextures() {
    GLuint texture = 0;
    // Errors stay recorded until they are fetched, so older ones must go first, or the check below
    // would blame this texture for them.
    while (glGetError() != GL_NO_ERROR) {
    }
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_RECTANGLE, texture);
    glTexImage2D(GL_TEXTURE_RECTANGLE, 0, GL_DEPTH24_STENCIL8, 1024, 768, 0, GL_DEPTH_STENCIL,
                 GL_UNSIGNED_INT_24_8, nullptr);
    const bool taken = glGetError() == GL_NO_ERROR;
    glBindTexture(GL_TEXTURE_RECTANGLE, 0);
    glDeleteTextures(1, &texture);
    return taken;
}

/// Everything is off when the preferences don't want it.
LitGLSupport GetSupportWanted() {
    return CLitPreferences::GetInstance().GetHardwareSupportAdvanced() ? LitGLSupport::OfDriver()
                                                                       : LitGLSupport();
}

std::unique_ptr<platform::GlContext> MakeContext(QWindow* window, bool withFrameBuffers) {
    if (!window) return platform::GlContext::offscreen();
    platform::GlFormat format;
    // Frames that are drawn in the window itself get their smooth edges there.
    if (!withFrameBuffers)
        format.samples = int(CLitPreferences::GetInstance().GetHardwareSupportMSAA());
    return platform::GlContext::forWindow(*window, format);
}

void ReportNoContext() {
    if (CLitAppInfo::Instance().GetKind() != CLitAppInfo::LIT_APP_CONVERTER)
        platform::tell(platform::text(74200), platform::PromptIcon::Error);
    else if (sglErrorReportCallback)
        sglErrorReportCallback("*** ERROR *** : PixelFormat failed", 9);
}

} // namespace

// A flag is on when the version is high enough or one of its names is listed. Names looked up in
// vain are logged even if a later one is found: a 2.1 driver with just GL_ARB_framebuffer_object
// logs GL_EXT_framebuffer_object as not found, yet m_bFrameBuffers is on.
LitGLSupport LitGLSupport::Of(const sglDriver& driver) {
    LitGLSupport support;
    support.m_vendor = GetVendor(QString::fromStdString(driver.vendor));
    const int version = GetVersion(driver.version);
    const QStringList extensions = QString::fromStdString(driver.extensions).split(u' ');
    for (const Feature& feature : GetFeatures()) {
        bool& found = support.*feature.m_pFlag;
        found = version >= feature.m_nVersion;
        for (const QString& name : feature.m_names) {
            if (found) break;
            found = extensions.contains(name);
            if (!found)
                CLitXmlLog::Instance().WriteMessage(name +
                                                    QLatin1String(" extension was not found\n"));
        }
    }
    return support;
}

const LitGLSupport& LitGLSupport::OfDriver() {
    // Kept for the rest of the process, also when the hidden context can't be made current: all
    // features then stay off, and no later call tries again.
    static const LitGLSupport s_support = [] {
        const platform::GlCurrent current(platform::GlContext::hidden());
        if (!current) return LitGLSupport();
        CLitXmlLog::Instance().WriteMessage(QStringLiteral("Try to init Advanced Rendering"));
        LitGLSupport support = Of(sglDriver::current());
        // The test uses a rectangle texture with packed depth and stencil, and HasFrameBuffers
        // makes sure that the driver claims both. A refusal turns HasFrameBuffers off as well, so
        // frames are then drawn in the window.
        if (support.m_vendor == Vendor::LIT_INTEL && support.HasFrameBuffers())
            support.m_bPackedDepthStencil = TakesDepthStencilTextures();
        return support;
    }();
    return s_support;
}

// The initialisers build on one another in the order of the members in the class: the support
// first, then the context whose samples depend on it, then the shader manager.
CLitRC::CLitRC(QWindow* window)
    : m_pWindow(window),
      m_support(GetSupportWanted()),
      m_context(MakeContext(window, m_support.HasFrameBuffers())),
      m_shaderManager(std::make_unique<CLitShaderManager>(m_support.m_bShaders)) {
    if (!m_context && window) ReportNoContext();
    const LitCurrentRC current(this);
    if (!current) return;
    // Must be set before the next two steps, which both read it. Until here it is false, so the
    // MakeCurrent above has treated the window as drawn by software.
    m_bHardwareAccelerated = !sglDriver::current().isSoftware();
    if (window) LogPixelFormat();
    if (m_support.HasFrameBuffers()) SetUpFrameBuffers();
}

void CLitRC::LogPixelFormat() const {
    const QSurfaceFormat format = QOpenGLContext::currentContext()->format();
    // QSurfaceFormat gives -1 for an alpha size that isn't set; without the lower limit, 8 + 8 + 8
    // bits would add up to 23.
    const int colorBits = format.redBufferSize() + format.greenBufferSize() +
                          format.blueBufferSize() + std::max(format.alphaBufferSize(), 0);
    CLitXmlLog& log = CLitXmlLog::Instance();
    const QString source = QStringLiteral("LitRC");
    log.OpenBlock(QStringLiteral("SetupPixelFormats"), source, __LINE__);
    log.OpenBlock(QStringLiteral("SetupPixelFormat"), source, __LINE__);
    log.WriteMessage(m_bHardwareAccelerated ? QStringLiteral("OpenGL hardware - ICD")
                                            : QStringLiteral("OpenGL software"));
    log.WriteMessage(QStringLiteral("COLORS\t... %1 bits").arg(colorBits));
    log.WriteMessage(QStringLiteral("Z-DEPTH ... %1 bits").arg(format.depthBufferSize()));
    log.WriteMessage(QStringLiteral("Stencil ... %1 bits").arg(format.stencilBufferSize()));
    log.CloseBlock({}, __LINE__);
    log.CloseBlock({}, __LINE__);
}

CLitRC::~CLitRC() {
    // What belongs to the context goes while it is current.
    const bool current = MakeCurrent();
    // Left to the members' own destruction, this would happen after the body, when RestoreCurrent
    // has already given the context back.
    m_shaderManager.reset();
    for (auto& buffer : m_frameBuffers)
        buffer.reset();
    if (current) RestoreCurrent();
}

void CLitRC::SetUpFrameBuffers() {
    GLint rectangle = 0, render = 0;
    glGetIntegerv(GL_MAX_RECTANGLE_TEXTURE_SIZE, &rectangle);
    glGetIntegerv(GL_MAX_RENDERBUFFER_SIZE, &render);
    // The smaller limit counts, so that a size fits both kinds of storage: 16384 and 8192 give
    // 8192. A value above 0 is also what turns UsesFrameBuffers on.
    m_nMaxFrameBufferSize = std::min(rectangle, render);
    if (m_support.m_bMultisample) glGetIntegerv(GL_MAX_SAMPLES, &m_nMaxSamples);
    if (m_support.m_bSampleTextures && !m_bHardwareAccelerated) {
        GLint most = 0;
        glGetIntegerv(GL_MAX_COLOR_TEXTURE_SAMPLES, &most);
        // GetSamples can go up to m_nMaxSamples, so textures must take at least as many.
        m_bReadsSamples = most >= m_nMaxSamples;
    }
    for (const LitFrameBufferSlot slot :
         {LIT_BUFFER_SCENE, LIT_BUFFER_SAVED, LIT_BUFFER_REFLECTION, LIT_BUFFER_SHADOW_MAP,
          LIT_BUFFER_SEE_THROUGH, LIT_BUFFER_CAPPING, LIT_BUFFER_LENS, LIT_BUFFER_GLOW,
          LIT_BUFFER_TRAIL})
        m_frameBuffers[slot] = std::make_unique<CLitGLFrameBuffer>(*this);
    m_frameBuffers[LIT_BUFFER_REFLECTION]->SetColorFormat(LIT_ATTACH_COLOR, GL_RGB8);
    // The mean of many frames shows bands with fewer bits, and a trail would never quite fade.
    m_frameBuffers[LIT_BUFFER_SAVED]->SetColorFormat(LIT_ATTACH_NORMALS, GL_RGBA16);
    m_frameBuffers[LIT_BUFFER_TRAIL]->SetColorFormat(LIT_ATTACH_COLOR, GL_RGBA16);
}

bool CLitRC::MakeCurrent() {
    if (!m_context || !m_context->push()) return false;
    sgl::s_display_lists_enabled =
        CLitPreferences::GetInstance().GetHardwareSupportOGLDisplayLists();
    // The increment stands first so that it happens for hardware drivers too. Nested calls skip
    // the size check.
    if (m_nCurrent++ == 0 && DrawsWindowBySoftware()) {
        const QSize known = std::exchange(m_driverSize, m_pWindow->size());
        // An invalid size leaves nothing to compare. Otherwise a difference, such as 800 by 600
        // noted and 1024 by 768 now, makes the context forget the old size.
        if (known.isValid() && known != m_driverSize) m_context->forgetWindowSize();
    }
    return true;
}

void CLitRC::RestoreCurrent() {
    // A hidden window gets its size when it is shown, and has no picture yet to show once more.
    if (--m_nCurrent == 0 && DrawsWindowBySoftware() && !m_pWindow->isExposed()) {
        // Comes before the pop, while this context is still current. The invalid size keeps the
        // next MakeCurrent from forgetting it once more.
        m_context->forgetWindowSize();
        m_driverSize = {};
    }
    platform::GlContext::pop();
}

void CLitRC::WarmUp() {
    if (m_nCurrent || !DrawsWindowBySoftware() || !UsesFrameBuffers()) return;
    std::function<CLitShaderProgram*()> buildMean;
    // BuildAside loads the program's text right here, so that the job itself has just to compile
    // and link. Without samples to average, buildMean stays empty.
    if (m_bReadsSamples && GetSamples() > 0)
        buildMean = m_shaderManager->BuildAside(LIT_PROGRAM_SAMPLE_MEAN);
    // The sample count is captured by value, and buildMean refers to m_shaderManager, which must
    // therefore outlive the job.
    m_context->workAside([samples = GetSamples(), buildMean = std::move(buildMean)] {
        LitWarmUpDriver(samples, buildMean);
    });
}

bool CLitRC::IsCurrent() const {
    return m_context && platform::GlContext::current() == m_context.get();
}

float CLitRC::GetPixelRatio() const {
    return m_pWindow ? float(m_pWindow->devicePixelRatio()) : 1.0f;
}

int CLitRC::GetSamples() const {
    return std::min(int(CLitPreferences::GetInstance().GetHardwareSupportMSAA()), m_nMaxSamples);
}

bool CLitRC::HasHighlightEffect() const {
    return UsesFrameBuffers() && CLitPreferences::GetInstance().GetHardwareSupportHighLightEffect();
}

bool CLitRC::PushFrameBuffer(CLitGLFrameBuffer* buffer, std::uint32_t attachments,
                             bool multisample) {
    if (!buffer || !IsCurrent()) return false;
    if (!buffer->Bind(attachments, multisample)) {
        // The attempt may have changed the binding, so the previous target is bound again. Nothing
        // was pushed, so the caller must not pop.
        Rebind();
        return false;
    }
    m_stack.push_back({buffer, attachments, multisample});
    return true;
}

void CLitRC::PushWindow() {
    m_stack.push_back({nullptr, 0, false});
    Rebind();
}

void CLitRC::PopFrameBuffer() {
    if (m_stack.empty()) return;
    m_stack.pop_back();
    Rebind();
}

CLitGLFrameBuffer* CLitRC::GetTopFrameBuffer() const {
    return m_stack.empty() ? nullptr : m_stack.back().m_pBuffer;
}

void CLitRC::Rebind() {
    // With frame buffers a context must be current here. An empty stack and an entry from
    // PushWindow both give a null top and lead to framebuffer 0.
    if (!UsesFrameBuffers()) return;
    if (CLitGLFrameBuffer* const buffer = GetTopFrameBuffer())
        buffer->Bind(m_stack.back().m_nAttachments, m_stack.back().m_bMultisample);
    else
        QOpenGLContext::currentContext()->functions()->glBindFramebuffer(GL_FRAMEBUFFER, 0);
}

float CLitRC::ReadDepthAt(int x, int y) {
    if (CLitGLFrameBuffer* const scene = GetFrameBuffer(LIT_BUFFER_SCENE))
        return scene->ReadDepthAt(x, y);
    const std::vector<float> depths = ReadDepths({x, y, 1, 1});
    return depths.empty() ? 1 : depths.front();
}

std::vector<float> CLitRC::ReadDepths(const QRect& area) {
    if (CLitGLFrameBuffer* const scene = GetFrameBuffer(LIT_BUFFER_SCENE))
        return scene->ReadDepths(area);
    const LitCurrentRC current(this);
    if (!current) return {};
    // The width is widened before multiplying, so that a large area doesn't overflow an int.
    std::vector<float> depths(std::size_t(area.width()) * area.height());
    glReadPixels(area.x(), area.y(), area.width(), area.height(), GL_DEPTH_COMPONENT, GL_FLOAT,
                 depths.data());
    return depths;
}

void CLitRC::SwapBuffers() {
    if (!m_context || !IsWindowTarget()) return;
    m_context->swapBuffers();
    m_driverSize = {};
}

void CLitRC::SaveImage() {
    // With frame buffers the null makes `current` false, and the method ends on the next line.
    const LitCurrentRC current(UsesFrameBuffers() ? nullptr : this);
    if (!current || m_size.isEmpty()) return;
    if (!m_savedImage) m_savedImage = LitMake<CLitBufferColor>(m_size);
    m_savedImage->SetSize(m_size);
    m_savedImage->ReadPixels();
}

bool CLitRC::RestoreImage() {
    if (!m_savedImage || m_savedImage->GetSize() != m_size) return false;
    const LitCurrentRC current(this);
    if (!current) return false;
    m_savedImage->DrawPixels();
    return true;
}

void CLitRC::PushSavedImage() {
    if (m_pushedImage || !m_savedImage) return;
    // The original goes aside and a copy takes its place. SaveImage writes into the object that
    // m_savedImage holds, so sharing one object would overwrite the picture put aside; the copy
    // also leaves RestoreImage something to draw.
    m_pushedImage = std::exchange(
        m_savedImage, LitForwardRef<CLitBufferColor>(LitClone<CLitBufferColor>(*m_savedImage)));
}

void CLitRC::PopSavedImage() {
    // Moving it back empties m_pushedImage, so a second pop changes nothing and another push can
    // follow.
    if (m_pushedImage) m_savedImage = std::exchange(m_pushedImage, nullptr);
}

void CLitRC::DropPushedImage() { m_pushedImage = nullptr; }
