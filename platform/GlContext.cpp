#include "platform/GlContext.h"

#include "platform/Memory.h"

#include <algorithm>
#include <future>
#include <map>
#include <vector>

#include <QAccessible>
#include <QGuiApplication>
#include <QIcon>
#include <QImageReader>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QPauseAnimation>
#include <QPointer>
#include <QRegularExpression>
#include <QSurfaceFormat>
#include <QThreadPool>
#include <QWindow>

// The window system's own header defines names that clash with the toolkit's.
extern "C" const char* glXQueryExtensionsString(Display* display, int screen);

namespace platform {

namespace {

struct Saved {
    GlContext* context;
    QPointer<QOpenGLContext> native;
    QSurface* surface;
};

struct Listener {
    bool group;
    std::function<void(int)> callback;
};

// These go with the process: at its end another thread than the main one may still draw, and delete
// its contexts with the application object.

// Contexts that were current before each push, the oldest first, and who is current now.
std::vector<Saved>& stack() {
    static auto& saved = *new std::vector<Saved>;
    return saved;
}

GlContext*& currentContext() {
    static GlContext* context = nullptr;
    return context;
}

std::map<int, Listener>& listeners() {
    static auto& all = *new std::map<int, Listener>;
    return all;
}

std::unique_ptr<GlContext>& hiddenContext() {
    static auto& context = *new std::unique_ptr<GlContext>;
    return context;
}

std::future<void>& driverStart() {
    static std::future<void> start;
    return start;
}

/// While the driver's libraries load, no other library can, and no thread can start. These are what
/// the first widgets would wait for.
void loadToolkitParts() {
    QAccessible::isActive();
    QImageReader::supportedImageFormats();
    const QIcon startsIconEngines(QStringLiteral(":/none.png"));
    // What these keep for each thread is registered with the loader of libraries.
    QPauseAnimation(1).start();
    QRegularExpression(QStringLiteral(".")).match(QString()).hasMatch();
    // Large pictures are painted by the pool, which keeps its threads for a while.
    QThreadPool& pool = *QThreadPool::globalInstance();
    for (int i = 0; i < pool.maxThreadCount(); ++i)
        pool.start([] { QThread::msleep(1); });
}

void waitForDriver() {
    if (driverStart().valid()) driverStart().get();
}

int nextNumber() {
    static int last = 0;
    return ++last;
}

void tell(bool group, int id) {
    // a copy, because a listener may take itself off the list
    const auto all = listeners();
    for (const auto& [number, listener] : all)
        if (listener.group == group) listener.callback(id);
}

int listen(bool group, std::function<void(int)> callback) {
    const int number = nextNumber();
    listeners().emplace(number, Listener{group, std::move(callback)});
    return number;
}

QSurfaceFormat surfaceFormat(const GlFormat& format, bool window) {
    QSurfaceFormat result;
    result.setRenderableType(QSurfaceFormat::OpenGL);
    // The lowest version with all that the scene graph can use: drivers answer with the highest
    // compatible one.
    result.setVersion(2, 1);
    result.setProfile(QSurfaceFormat::CompatibilityProfile);
    result.setOption(QSurfaceFormat::DeprecatedFunctions);
    result.setRedBufferSize(8);
    result.setGreenBufferSize(8);
    result.setBlueBufferSize(8);
    result.setAlphaBufferSize(format.alpha ? 8 : 0);
    result.setDepthBufferSize(format.depthBits);
    result.setStencilBufferSize(format.stencilBits);
    result.setSamples(format.samples);
    result.setSwapBehavior(window ? QSurfaceFormat::DoubleBuffer
                                  : QSurfaceFormat::DefaultSwapBehavior);
    result.setSwapInterval(0);
    return result;
}

} // namespace

struct GlContext::Impl {
    QOpenGLContext native;
    QWindow* window = nullptr;
    std::unique_ptr<QOffscreenSurface> offscreen;
    // Has the context, on the off-screen surface, until it is joined.
    std::unique_ptr<QThread> aside;
    int id = 0;
    // One count a context of the group.
    std::shared_ptr<const int> group;

    QSurface* surface() const { return window ? static_cast<QSurface*>(window) : offscreen.get(); }

    bool makeOffscreen() {
        if (!offscreen) {
            offscreen = std::make_unique<QOffscreenSurface>();
            offscreen->setFormat(native.format());
            offscreen->create();
        }
        return offscreen->isValid();
    }
};

GlContext::GlContext(std::unique_ptr<Impl> impl) : m_impl(std::move(impl)) {}

void GlContext::startDriver(bool hardware) {
    if (!hardware) {
        qputenv("LIBGL_ALWAYS_SOFTWARE", "1");
        // A card's own driver may stand beside the common one, which alone knows that variable.
        qputenv("__GLX_VENDOR_LIBRARY_NAME", "mesa");
    }
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11 || !x11->display() || driverStart().valid()) return;
    loadToolkitParts();
    // The answer depends on the driver, which stays with the display from then on.
    driverStart() = std::async(
        std::launch::async, [display = x11->display()] { glXQueryExtensionsString(display, 0); });
    qAddPostRoutine(waitForDriver);
}

bool GlContext::isDriverStarting() {
    return driverStart().valid() &&
           driverStart().wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

GlContext* GlContext::hidden() {
    auto& context = hiddenContext();
    if (!context && QCoreApplication::instance()) {
        context = make(nullptr, {}, nullptr);
        if (context) qAddPostRoutine([] { hiddenContext().reset(); });
    }
    return context.get();
}

std::unique_ptr<GlContext> GlContext::forWindow(QWindow& window, const GlFormat& format) {
    return make(&window, format, hidden());
}

std::unique_ptr<GlContext> GlContext::offscreen(const GlFormat& format) {
    return make(nullptr, format, hidden());
}

std::unique_ptr<GlContext> GlContext::isolated(const GlFormat& format) {
    return make(nullptr, format, nullptr);
}

std::unique_ptr<GlContext> GlContext::make(QWindow* window, const GlFormat& format,
                                           const GlContext* shared) {
    waitForDriver();
    auto impl = std::make_unique<Impl>();
    const QSurfaceFormat wanted = surfaceFormat(format, window != nullptr);
    impl->native.setFormat(wanted);
    if (shared) impl->native.setShareContext(&shared->m_impl->native);
    if (!impl->native.create()) return nullptr;
    // The toolkit gives up the second buffer before it gives up samples that the driver lacks.
    if (const int samples = std::max(impl->native.format().samples(), 0);
        samples < format.samples) {
        GlFormat fewer = format;
        fewer.samples = samples;
        return make(window, fewer, shared);
    }
    if (window) {
        window->setSurfaceType(QSurface::OpenGLSurface);
        window->setFormat(wanted);
        window->create();
        impl->window = window;
    } else if (!impl->makeOffscreen()) {
        return nullptr;
    }
    impl->id = nextNumber();
    // A driver may refuse to share; the context is then alone in its group.
    const bool shares = shared && impl->native.shareContext();
    impl->group = shares ? shared->m_impl->group : std::make_shared<const int>(nextNumber());
    return std::unique_ptr<GlContext>(new GlContext(std::move(impl)));
}

GlContext* GlContext::current() { return currentContext(); }

GlContext::~GlContext() {
    // The window may have lost its native surface, yet what the context holds must still be
    // deleted.
    if (m_impl->window && !m_impl->window->handle()) {
        m_impl->window = nullptr;
        m_impl->makeOffscreen();
    }
    if (push()) {
        tell(false, id());
        if (m_impl->group.use_count() == 1) tell(true, group());
        pop();
    }
    for (Saved& saved : stack())
        if (saved.context == this) saved = {};
    if (currentContext() == this) {
        m_impl->native.doneCurrent();
        currentContext() = nullptr;
    }
}

void GlContext::workAside(std::function<void()> work) {
    if (m_impl->aside || !m_impl->makeOffscreen()) return;
    m_impl->aside.reset(QThread::create(
        [impl = m_impl.get(), home = QThread::currentThread(), work = std::move(work)] {
            if (impl->native.makeCurrent(impl->offscreen.get())) {
                // Drivers that build programs for the processor take some megabytes for each.
                reserveLargePagesAside();
                work();
                impl->native.doneCurrent();
            }
            impl->native.moveToThread(home);
        }));
    m_impl->native.moveToThread(m_impl->aside.get());
    m_impl->aside->start();
}

bool GlContext::push() {
    if (const auto aside = std::move(m_impl->aside)) {
        aside->requestInterruption();
        aside->wait();
    }
    QOpenGLContext* native = QOpenGLContext::currentContext();
    const Saved saved{currentContext(), native, native ? native->surface() : nullptr};
    if (native != &m_impl->native && !m_impl->native.makeCurrent(m_impl->surface())) {
        if (native) native->makeCurrent(saved.surface);
        return false;
    }
    stack().push_back(saved);
    currentContext() = this;
    return true;
}

void GlContext::pop() {
    if (stack().empty()) return;
    const Saved saved = stack().back();
    stack().pop_back();
    QOpenGLContext* native = QOpenGLContext::currentContext();
    if (saved.native) {
        if (native != saved.native) saved.native->makeCurrent(saved.surface);
    } else if (native) {
        native->doneCurrent();
    }
    currentContext() = saved.context;
}

void GlContext::swapBuffers() {
    if (m_impl->window && m_impl->window->isExposed()) m_impl->native.swapBuffers(m_impl->window);
}

void GlContext::forgetWindowSize() {
    // Elsewhere a swap would show a hidden window.
    if (m_impl->window && QGuiApplication::platformName() == QLatin1String("xcb"))
        m_impl->native.swapBuffers(m_impl->window);
}

int GlContext::id() const { return m_impl->id; }

int GlContext::group() const { return *m_impl->group; }

GlFunction glFunction(const char* name) {
    QOpenGLContext* native = QOpenGLContext::currentContext();
    return native ? native->getProcAddress(name) : nullptr;
}

int glWhenContextGoes(std::function<void(int)> callback) {
    return listen(false, std::move(callback));
}

int glWhenGroupGoes(std::function<void(int)> callback) { return listen(true, std::move(callback)); }

void glForget(int callback) { listeners().erase(callback); }

} // namespace platform
