#pragma once

#include <functional>
#include <memory>

class QWindow;

namespace platform {

/// Format of a context and its surface; a driver may give more, or fewer samples.
struct GlFormat {
    int depthBits = 24;
    int stencilBits = 8;
    int samples = 0;
    bool alpha = false;
};

/// An OpenGL context of the compatibility profile together with the surface it draws on. Display
/// lists, textures and buffers are common to all contexts of the process: each is made sharing the
/// hidden one. Made, used and destroyed on the user-interface thread.
class GlContext {
public:
    /// Has the driver load itself on a thread of its own, so that the program can do other things
    /// until it makes its first context. Once the application object exists and the environment is
    /// as it stays, since the driver reads it meanwhile. Without `hardware` the processors draw,
    /// from then on and in programs that this one starts.
    static void startDriver(bool hardware = true);
    /// Making a context now would have to wait.
    static bool isDriverStarting();
    /// Makes the hidden context when there is none yet; the program calls it once its application
    /// object exists. It goes with the application object. Null when the driver has no such
    /// context.
    static GlContext* hidden();
    /// A context drawing on `window`, which must outlive it. Call before the window is created or
    /// shown, because its pixel format is fixed by then. Null on failure.
    static std::unique_ptr<GlContext> forWindow(QWindow& window, const GlFormat& format = {});
    /// A context without a window, to draw into frame-buffer objects (see GlTarget). Null on
    /// failure.
    static std::unique_ptr<GlContext> offscreen(const GlFormat& format = {});
    /// Like `offscreen`, but without sharing objects with other contexts.
    static std::unique_ptr<GlContext> isolated(const GlFormat& format = {});
    /// The context made current last through this class and not restored, or null.
    static GlContext* current();

    ~GlContext();
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;

    /// Makes this context current until the matching `pop`, which brings back what was current
    /// before, also a context of somebody else. False, with nothing to pop, when the driver refuses
    /// (a window without a native surface).
    bool push();
    static void pop();
    /// Runs `work` on a thread of its own, with this context current on a surface that nobody sees.
    /// The next `push` asks the thread to be interrupted, and waits for it. Not while the context
    /// is pushed.
    void workAside(std::function<void()> work);
    /// Shows what was drawn on the window; nothing for a context without one.
    void swapBuffers();
    /// A software driver looks at the size of its window only when it is first used after a swap.
    /// This makes it look again; a window that can be seen shows its last picture once more.
    void forgetWindowSize();

    /// Distinguishes contexts; never used again, never 0.
    int id() const;
    /// Equal for contexts that share their objects; never used again, never 0.
    int group() const;

private:
    struct Impl;
    explicit GlContext(std::unique_ptr<Impl> impl);
    static std::unique_ptr<GlContext> make(QWindow* window, const GlFormat& format,
                                           const GlContext* shared);
    std::unique_ptr<Impl> m_impl;
};

/// Makes a context current for a scope.
class GlCurrent {
public:
    explicit GlCurrent(GlContext* context) : m_pushed(context && context->push()) {}
    ~GlCurrent() {
        if (m_pushed) GlContext::pop();
    }
    GlCurrent(const GlCurrent&) = delete;
    GlCurrent& operator=(const GlCurrent&) = delete;
    explicit operator bool() const { return m_pushed; }

private:
    bool m_pushed;
};

using GlFunction = void (*)();

/// The driver's function of that name for the current context, or null. Some drivers answer for
/// names that they don't know: ask for the extension or version first.
GlFunction glFunction(const char* name);

/// Who keeps something per context or group hears here that it goes. Called with the id while a
/// context of that group is current for the last time, so that names can still be deleted. Returns
/// a number for `glForget`.
int glWhenContextGoes(std::function<void(int id)> callback);
int glWhenGroupGoes(std::function<void(int group)> callback);
void glForget(int callback);

} // namespace platform
