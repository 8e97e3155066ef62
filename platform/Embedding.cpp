#include "platform/Embedding.h"

#include "platform/Input.h"
#include "platform/Memory.h"
#include "platform/MessageBus.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QWindow>

#include <clocale>
#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include <dlfcn.h>
#include <xcb/xcb.h>

namespace platform {
namespace {

QRect toWidgetUnits(const QRect& pixels, double ratio) {
    const auto scale = [ratio](int value) { return int(std::lround(value / ratio)); };
    return {scale(pixels.x()), scale(pixels.y()), scale(pixels.width()), scale(pixels.height())};
}

xcb_connection_t* connection() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

template <class Reply>
using XReply = std::unique_ptr<Reply, decltype(&std::free)>;

xcb_window_t parentOf(xcb_connection_t* server, xcb_window_t window) {
    const XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(server, xcb_query_tree(server, window), nullptr), &std::free);
    return tree ? tree->parent : XCB_NONE;
}

/// The window in which the window manager keeps this one; itself when there is none.
xcb_window_t topLevelOf(xcb_connection_t* server, xcb_window_t window) {
    constexpr char MARK[] = "WM_STATE"; // which window managers leave on the windows that they keep
    const XReply<xcb_intern_atom_reply_t> mark(
        xcb_intern_atom_reply(server, xcb_intern_atom(server, true, sizeof MARK - 1, MARK),
                              nullptr),
        &std::free);
    for (xcb_window_t next = window; mark && next != XCB_NONE;) {
        const XReply<xcb_get_property_reply_t> state(
            xcb_get_property_reply(
                server,
                xcb_get_property(server, false, next, mark->atom, XCB_GET_PROPERTY_TYPE_ANY, 0, 0),
                nullptr),
            &std::free);
        if (state && state->type != XCB_NONE) return next;
        next = parentOf(server, next);
    }
    return window;
}

XReply<xcb_get_input_focus_reply_t> getKeyboardOwner(xcb_connection_t* server) {
    return {xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr), &std::free};
}

/// Asks the window system: the toolkit may not know that the host's window has taken the keyboard.
bool hasKeyboard(xcb_connection_t* server, xcb_window_t window) {
    const XReply<xcb_get_input_focus_reply_t> focus = getKeyboardOwner(server);
    xcb_window_t next = focus ? focus->focus : XCB_NONE;
    while (next > XCB_INPUT_FOCUS_POINTER_ROOT && next != window)
        next = parentOf(server, next);
    return next == window;
}

constexpr const char* NO_GLIB = "QT_NO_GLIB";

/// The toolkit handles the X errors of the whole process. While this object lives it may take that
/// over; then it gets those of its own connection only.
class XErrorsOfHost {
public:
    XErrorsOfHost() {
        if (!m_setHandler) return;
        s_hostHandler = m_setHandler(nullptr);
        m_setHandler(s_hostHandler);
    }
    ~XErrorsOfHost() {
        const auto* const x11 =
            qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
        if (!m_setHandler || !x11) return;
        s_display = x11->display();
        s_ownHandler = m_setHandler(&handle);
    }
    XErrorsOfHost(const XErrorsOfHost&) = delete;
    XErrorsOfHost& operator=(const XErrorsOfHost&) = delete;

private:
    using Handler = int (*)(void* display, void* error);
    using SetHandler = Handler (*)(Handler);

    static SetHandler find() {
        // A host that doesn't use that library has no handler.
        void* const library = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
        return library ? reinterpret_cast<SetHandler>(dlsym(library, "XSetErrorHandler")) : nullptr;
    }
    static int handle(void* display, void* error) {
        const Handler handler = display == s_display ? s_ownHandler : s_hostHandler;
        return handler ? handler(display, error) : 0;
    }

    static inline Handler s_hostHandler = nullptr;
    static inline Handler s_ownHandler = nullptr;
    static inline void* s_display = nullptr;
    const SetHandler m_setHandler = find();
};

std::vector<QPointer<QWidget>>& guests() {
    static std::vector<QPointer<QWidget>> list;
    return list;
}

} // namespace

class Embedding::KeyboardWatch : public QAbstractNativeEventFilter {
public:
    explicit KeyboardWatch(Embedding& embedding) : m_embedding(embedding) {
        qApp->installNativeEventFilter(this);
    }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        constexpr std::uint8_t SENT_BY_CLIENT = 0x80;
        const auto* const event = static_cast<const xcb_focus_in_event_t*>(message);
        // Others tell of the windows around it, or where the pointer is.
        if (!m_bIsExpected || (event->response_type & ~SENT_BY_CLIENT) != XCB_FOCUS_IN ||
            event->detail != XCB_NOTIFY_DETAIL_NONLINEAR)
            return false;
        m_bIsExpected = false;
        if (event->event == m_embedding.m_hostTop->winId() && m_embedding.m_receiver)
            m_embedding.giveKeyboard(*m_embedding.m_receiver);
        return false;
    }

    bool m_bIsExpected = false;

private:
    Embedding& m_embedding;
};

Embedding::Embedding(QWidget& widget) : m_widget(&widget) {}

std::unique_ptr<Embedding> Embedding::create(QWidget& widget, std::uintptr_t host,
                                             const QRect& place) {
    std::unique_ptr<Embedding> embedding(new Embedding(widget));
    if (QWidget* const parent = QWidget::find(WId(host))) {
        widget.setParent(parent, Qt::Widget);
    } else {
        if (!sizeOf(host)) return nullptr;
        embedding->m_host.reset(QWindow::fromWinId(WId(host)));
        if (!embedding->m_host) return nullptr;
        widget.winId();
        widget.windowHandle()->setParent(embedding->m_host.get());
    }
    embedding->setPlace(place);
    widget.show();
    return embedding;
}

Embedding::~Embedding() { leave(); }

void Embedding::leave() {
    if (!m_widget || !m_isInHost) return;
    m_formerPlace = m_widget->mapToGlobal(QPoint());
    findHostTop();
    m_isInHost = false;
    m_receiver = nullptr;
    m_widget->hide();
    if (m_host && m_widget->windowHandle()) {
        m_widget->windowHandle()->setParent(nullptr);
        // The host destroys its window on another connection: an answer says that ours is out.
        if (xcb_connection_t* const server = connection()) getKeyboardOwner(server);
    } else {
        m_widgetTop = m_widget->window();
        m_widget->setParent(nullptr);
    }
    m_host.reset();
}

void Embedding::findHostTop() {
    xcb_connection_t* const server = m_host && m_isInHost ? connection() : nullptr;
    if (!server) return;
    const xcb_window_t top = topLevelOf(server, xcb_window_t(m_host->winId()));
    if (m_hostTop && m_hostTop->winId() == top) return;
    m_hostTop.reset(QWindow::fromWinId(top));
    const std::uint32_t events = XCB_EVENT_MASK_FOCUS_CHANGE;
    xcb_change_window_attributes(server, top, XCB_CW_EVENT_MASK, &events);
}

void Embedding::setPlace(const QRect& place) {
    if (m_widget) m_widget->setGeometry(toWidgetUnits(place, m_widget->devicePixelRatio()));
}

void Embedding::takeKeyboard() {
    xcb_connection_t* const server = m_host && m_widget ? connection() : nullptr;
    if (server && !platform::hasKeyboard(server, xcb_window_t(m_widget->winId())))
        giveKeyboard(*m_widget->windowHandle());
}

bool Embedding::hasKeyboard() const {
    if (!m_widget) return false;
    const QWindow* const focus = QGuiApplication::focusWindow();
    if (focus && isInputFor(*m_widget, *focus, QEvent(QEvent::None))) return true;
    xcb_connection_t* const server = m_host ? connection() : nullptr;
    return server && platform::hasKeyboard(server, xcb_window_t(m_widget->winId()));
}

void Embedding::giveKeyboard(const QWindow& window) {
    xcb_connection_t* const server = connection();
    if (!server) return;
    xcb_set_input_focus(server, XCB_INPUT_FOCUS_PARENT, xcb_window_t(window.winId()),
                        XCB_CURRENT_TIME);
    xcb_flush(server);
}

void Embedding::addDialog(QWidget& dialog) {
    if (!m_isInHost) {
        // In the middle of which the toolkit puts the dialog next. The window of a hidden widget
        // doesn't always follow it.
        m_widget->move(m_formerPlace);
        if (QWindow* const window = m_widget->windowHandle()) window->setPosition(m_formerPlace);
    }
    findHostTop();
    QWindow* const top = m_widgetTop ? m_widgetTop->windowHandle() : m_hostTop.get();
    if (!top || !dialog.windowHandle()) return;
    dialog.windowHandle()->setTransientParent(top);
    QWindow* const focus = QGuiApplication::focusWindow();
    if (focus && platform::isInputFor(*m_widget, *focus, QEvent(QEvent::None)) && focus->parent())
        m_receiver = focus;
}

void Embedding::expectKeyboard() {
    if (!m_hostTop) return;
    if (!m_watch) m_watch = std::make_unique<KeyboardWatch>(*this);
    m_watch->m_bIsExpected = true;
}

std::optional<QSize> Embedding::sizeOf(std::uintptr_t host) {
    if (const QWidget* const widget = QWidget::find(WId(host)))
        return (QSizeF(widget->size()) * widget->devicePixelRatio()).toSize();
    xcb_connection_t* const server = connection();
    if (!server) return {};
    const XReply<xcb_get_geometry_reply_t> reply(
        xcb_get_geometry_reply(server, xcb_get_geometry(server, xcb_drawable_t(host)), nullptr),
        &std::free);
    if (!reply) return {};
    return QSize(reply->width, reply->height);
}

bool isSeen(const QWindow& window) {
    if (!window.isExposed()) return false;
    const QWindow* top = &window;
    while (top->parent())
        top = top->parent();
    // Nobody tells what becomes of a host's window.
    xcb_connection_t* const server = top->type() == Qt::ForeignWindow ? connection() : nullptr;
    if (!server) return true;
    const auto request = xcb_get_window_attributes(server, xcb_window_t(window.winId()));
    const XReply<xcb_get_window_attributes_reply_t> reply(
        xcb_get_window_attributes_reply(server, request, nullptr), &std::free);
    return !reply || reply->map_state == XCB_MAP_STATE_VIEWABLE;
}

std::unique_ptr<QApplication> makeGuestApplication() {
    static char name[] = "KavroPlayer", option[] = "-platform", value[] = "xcb";
    static char* arguments[] = {name, option, value, nullptr};
    static int count = 3;
    const std::string locale = std::setlocale(LC_ALL, nullptr);
    // The host's loop may be GLib's, with sources that are for its own thread.
    const bool hadGlib = !qEnvironmentVariableIsSet(NO_GLIB);
    if (hadGlib) qputenv(NO_GLIB, "1");
    const XErrorsOfHost errors;
    reserveLargePagesInHost();
    std::unique_ptr<QApplication> application;
    {
        const NoNewMessageBus noNewBus;
        application = std::make_unique<QApplication>(count, arguments);
    }
    // When the process ends, the toolkit frees the data of the thread that it started on, unless
    // that is the main one, before its plug-ins have let go of them. An object that stays keeps
    // them.
    [[maybe_unused]] static const QObject* const keeper = new QObject;
    if (hadGlib) qunsetenv(NO_GLIB);
    std::setlocale(LC_ALL, locale.c_str());
    QGuiApplication::setQuitOnLastWindowClosed(false);
    return application;
}

void addGuest(QWidget& widget) {
    std::erase_if(guests(), [](const QPointer<QWidget>& guest) { return !guest; });
    guests().emplace_back(&widget);
}

bool isOurs(const QObject& receiver, const QEvent& event) {
    bool anyGuest = false;
    for (const QPointer<QWidget>& guest : guests()) {
        if (guest && isInputFor(*guest, receiver, event)) return true;
        anyGuest |= bool(guest);
    }
    return !anyGuest;
}

} // namespace platform
