#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "Fennix/object/LitObject.h"

#include <QSize>

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

class CLitBufferColor;
class CLitGLFrameBuffer;
class CLitShaderManager;
class QWindow;
struct sglDriver;

namespace platform {
class GlContext;
}

/// Optional OpenGL features of a driver.
struct LitGLSupport {
    enum class Vendor { LIT_UNKNOWN, LIT_ATI, LIT_NVIDIA, LIT_INTEL, LIT_MICROSOFT };

    Vendor m_vendor = Vendor::LIT_UNKNOWN;
    bool m_bFrameBuffers = false;
    bool m_bRectangleTextures = false;
    bool m_bPackedDepthStencil = false;
    /// Pixels can be copied between frame buffers.
    bool m_bBlit = false;
    /// Frame buffers with several samples a pixel, and averaging them.
    bool m_bMultisample = false;
    /// Programs for vertices and fragments.
    bool m_bShaders = false;
    /// A program can write several colours.
    bool m_bDrawBuffers = false;
    /// A program can read the samples of a pixel one by one.
    bool m_bSampleTextures = false;

    /// All that it takes to draw frames out of sight.
    bool HasFrameBuffers() const {
        return m_bFrameBuffers && m_bBlit && m_bRectangleTextures && m_bPackedDepthStencil;
    }

    /// What is missing goes to the log.
    static LitGLSupport Of(const sglDriver& driver);
    /// Of the driver at work, whatever the preferences want. Asked once.
    static const LitGLSupport& OfDriver();
};

/// Roles of a render context's frame buffers.
enum LitFrameBufferSlot : int {
    /// The scene is drawn here, with several samples a pixel where the driver has them.
    LIT_BUFFER_SCENE = 0,
    /// The last finished picture (colour); sums and intermediate images of effects (the others).
    LIT_BUFFER_SAVED = 1,
    LIT_BUFFER_REFLECTION = 2,
    LIT_BUFFER_SHADOW_MAP = 3,
    /// Depth of the nearest surfaces that one can see through.
    LIT_BUFFER_SEE_THROUGH = 4,
    /// Objects in colours that name them; not made so far.
    LIT_BUFFER_PICKING = 5,
    LIT_BUFFER_CAPPING = 6,
    LIT_BUFFER_GLOW = 7,
    /// The scene as the lens shows it.
    LIT_BUFFER_LENS = 8,
    /// With motion blur, what the window's next frame fades in over. Only made then.
    LIT_BUFFER_TRAIL = 9
};

/// The OpenGL context of a viewport's window, with the frame buffers and programs that its renderer
/// uses. Lists, textures and buffers are common to all render contexts.
///
/// All OpenGL work stands between MakeCurrent and RestoreCurrent (see LitCurrentRC), all drawing
/// out of sight between PushFrameBuffer and PopFrameBuffer.
class CLitRC : public CLitObject {
public:
    /// Before the window is shown; it must outlive the context. Null draws into frame buffers only.
    explicit CLitRC(QWindow* window);
    ~CLitRC() override;
    CLitRC(const CLitRC&) = delete;
    CLitRC& operator=(const CLitRC&) = delete;

    std::size_t GetObjectSize() const override { return sizeof(CLitRC); }
    /// False when the driver gave no context: MakeCurrent then always fails.
    bool IsValid() const override { return m_context != nullptr; }

    /// False, with nothing to restore, when the driver refuses. Nests, also with other contexts.
    bool MakeCurrent();
    /// What was current before.
    void RestoreCurrent();
    bool IsCurrent() const;

    /// For a new context that won't be used for a moment: gets the driver ready for the first
    /// picture meanwhile, where that saves time.
    void WarmUp();

    /// Of the window, in device pixels; 0 by 0 at first.
    /// @{
    QSize GetSize() const { return m_size; }
    void Resize(const QSize& size) { m_size = size; }
    /// @}
    /// Device pixels to one of those that the user's settings speak of: more on dense screens.
    float GetPixelRatio() const;

    /// Capabilities of the driver
    /// @{
    const LitGLSupport& GetSupport() const { return m_support; }
    /// Frames go through frame buffers, with all effects. Otherwise they are drawn in the window.
    bool UsesFrameBuffers() const { return m_nMaxFrameBufferSize > 0; }
    /// Pixels a side; 0 without frame buffers.
    int GetMaxFrameBufferSize() const { return m_nMaxFrameBufferSize; }
    /// Samples a pixel that the preferences ask for and the driver has; 0 for none.
    int GetSamples() const;
    /// The preferences want hot spots to glow.
    bool HasHighlightEffect() const;
    /// @}

    /// Frame buffers
    /// @{
    /// Null where there is none. Give it its size with Create.
    CLitGLFrameBuffer* GetFrameBuffer(LitFrameBufferSlot slot) const {
        return m_frameBuffers[slot].get();
    }
    /// Draws go to these attachments until the matching pop, to `multisample` the samples if it has
    /// any. Viewport and matrices stay as they are. False, with nothing to pop, when it can't be.
    bool PushFrameBuffer(CLitGLFrameBuffer* buffer, std::uint32_t attachments,
                         bool multisample = true);
    /// Draws go to the window itself, also from within frame buffers.
    void PushWindow();
    void PopFrameBuffer();
    /// Null when draws go to the window.
    CLitGLFrameBuffer* GetTopFrameBuffer() const;
    bool IsFrameBufferBound() const { return GetTopFrameBuffer() != nullptr; }
    bool IsWindowTarget() const { return !IsFrameBufferBound(); }
    /// Of the scene, at a pixel that is counted from the bottom: 0 near to 1 far.
    float ReadDepthAt(int x, int y);
    /// The same for an area, rows from the bottom up; empty when it can't be read.
    std::vector<float> ReadDepths(const QRect& area);
    /// @}

    CLitShaderManager& GetShaderManager() { return *m_shaderManager; }

    /// Shows what was drawn in the window. Nothing while a frame buffer is bound.
    void SwapBuffers();

    /// The saved picture of a context without frame buffers, from which the window is drawn anew
    /// without its scene. With frame buffers LIT_BUFFER_SAVED serves, and these do nothing.
    /// @{
    /// Keeps what is drawn in the window, before it is shown.
    void SaveImage();
    /// Draws it in the window; false when there is none.
    bool RestoreImage();
    /// Puts the picture aside, so that another can be saved in between. Only one at a time.
    /// @{
    void PushSavedImage();
    void PopSavedImage();
    void DropPushedImage();
    /// @}
    /// @}

private:
    friend class CLitGLFrameBuffer;

    struct Bound {
        CLitGLFrameBuffer* m_pBuffer; // null for the window
        std::uint32_t m_nAttachments;
        bool m_bMultisample;
    };

    bool DrawsWindowBySoftware() const { return m_pWindow && !m_bHardwareAccelerated; }
    void LogPixelFormat() const;
    void SetUpFrameBuffers();
    /// Draws go to the top of the stack again.
    void Rebind();

    const QWindow* const m_pWindow; // outlives the context
    const LitGLSupport m_support;
    const std::unique_ptr<platform::GlContext> m_context;
    bool m_bHardwareAccelerated = false;
    int m_nMaxFrameBufferSize = 0;
    int m_nMaxSamples = 0;
    /// Samples of colours lie in textures, and a program of ours averages them.
    bool m_bReadsSamples = false;
    QSize m_size{0, 0};
    /// Window size as a software driver sees it; invalid while it is about to look.
    QSize m_driverSize;
    /// MakeCurrents that aren't restored yet.
    int m_nCurrent = 0;
    std::array<std::unique_ptr<CLitGLFrameBuffer>, 10> m_frameBuffers;
    std::vector<Bound> m_stack;
    std::unique_ptr<CLitShaderManager> m_shaderManager;
    LitForwardRef<CLitBufferColor> m_savedImage;
    LitForwardRef<CLitBufferColor> m_pushedImage;
};

/// Makes a render context current for a scope; false when it isn't, or is null.
class LitCurrentRC {
public:
    explicit LitCurrentRC(CLitRC* rc) : m_pRC(rc && rc->MakeCurrent() ? rc : nullptr) {}
    ~LitCurrentRC() {
        if (m_pRC) m_pRC->RestoreCurrent();
    }
    LitCurrentRC(const LitCurrentRC&) = delete;
    LitCurrentRC& operator=(const LitCurrentRC&) = delete;
    explicit operator bool() const { return m_pRC != nullptr; }

private:
    CLitRC* m_pRC;
};
