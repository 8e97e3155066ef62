/*
 * Puts a widget into a host's window and steers the keyboard between the two. A host that is a
 * widget of this process simply becomes the parent; for another X window, create wraps it in
 * m_host and starts a KeyboardWatch. The watch turns focus and enter events into calls of
 * followKeyboard, onLeft and onCameBack, which ask the X server how things stand and share
 * m_receiver, the window that is to get the keyboard back. After leave, m_hostTop or m_widgetTop
 * still serves addDialog. The free functions set up the toolkit inside a foreign process and tell
 * its guests' input from the host's.
 */
#include "platform/Embedding.h"

#include "platform/Input.h"
#include "platform/KeyboardOwner.h"
#include "platform/Memory.h"
#include "platform/MessageBus.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QWindow>

#include <algorithm>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include <dlfcn.h>
#include <xcb/xcb.h>

namespace platform {
namespace {

// Each number is rounded by itself: at a ratio of 1.5, a place of 100 x 75 pixels at (10, 20)
// becomes 67 x 50 at (7, 13).
QRect toWidgetUnits(const QRect& pixels, double ratio) {
    const auto scale = [ratio](int value) { return int(std::lround(value / ratio)); };
    return {scale(pixels.x()), scale(pixels.y()), scale(pixels.width()), scale(pixels.height())};
}

// Null when the toolkit doesn't run on X11. Where an m_host exists it isn't null, because create
// makes one only after sizeOf has had an answer from the server; followKeyboard and onLeft rely on
// that.
xcb_connection_t* connection() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

// The library allocates replies with malloc and leaves them to the caller. A request that failed
// gives null, for which the deleter isn't run.
template <class Reply>
using XReply = std::unique_ptr<Reply, decltype(&std::free)>;

// The root has no parent, so it gives XCB_NONE just as a failed request does. Either ends the
// loops that climb with this.
xcb_window_t parentOf(xcb_connection_t* server, xcb_window_t window) {
    const XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(server, xcb_query_tree(server, window), nullptr), &std::free);
    return tree ? tree->parent : XCB_NONE;
}

/// The window in which the window manager keeps this one; itself when there is none.
xcb_window_t topLevelOf(xcb_connection_t* server, xcb_window_t window) {
    constexpr char MARK[] = "WM_STATE"; // which window managers leave on the windows that they keep
    // Asks for the atom without creating it. If no program has made it yet, the property requests
    // below fail, and the climb ends past the root with the window itself as the answer.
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
        // The request reads no data, as its length is 0: the type alone tells whether the property
        // is there.
        if (state && state->type != XCB_NONE) return next;
        next = parentOf(server, next);
    }
    return window;
}

XReply<xcb_get_input_focus_reply_t> getKeyboardOwner(xcb_connection_t* server) {
    return {xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr), &std::free};
}

bool isWithin(xcb_connection_t* server, xcb_window_t window, xcb_window_t outer) {
    // The focus may also be one of two special values, none (0) and pointer root (1), which are no
    // windows and have no parent to ask for. A window counts as within itself.
    while (window > XCB_INPUT_FOCUS_POINTER_ROOT && window != outer)
        window = parentOf(server, window);
    return window == outer;
}

/// Asks the window system: the toolkit may not know that the host's window has taken the keyboard.
bool hasKeyboard(xcb_connection_t* server, xcb_window_t window) {
    const XReply<xcb_get_input_focus_reply_t> focus = getKeyboardOwner(server);
    return focus && isWithin(server, focus->focus, window);
}

xcb_window_t rootOf(xcb_connection_t* server) {
    return xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
}

/// The innermost window there.
xcb_window_t findUnderPointer(xcb_connection_t* server) {
    xcb_window_t window = rootOf(server);
    for (;;) {
        // The server names only the direct child under the pointer, so this goes down one level at
        // a time until there is none.
        const XReply<xcb_query_pointer_reply_t> pointer(
            xcb_query_pointer_reply(server, xcb_query_pointer(server, window), nullptr),
            &std::free);
        if (!pointer || pointer->child == XCB_NONE) return window;
        window = pointer->child;
    }
}

/// Made by this program, and not by the host.
bool isOwn(xcb_connection_t* server, xcb_window_t window) {
    // The server gives each connection a base and a mask, and the connection makes its numbers
    // from the bits in the mask. With base 0x4600000 and mask 0x1fffff, window 0x4600007 gives the
    // base again and is own; 0x4800007 gives 0x4800000 and isn't.
    const xcb_setup_t& setup = *xcb_get_setup(server);
    return (window & ~setup.resource_id_mask) == setup.resource_id_base;
}

constexpr const char* NO_GLIB = "QT_NO_GLIB";

/// The toolkit handles the X errors of the whole process. While this object lives it may take that
/// over; then it gets those of its own connection only.
class XErrorsOfHost {
public:
    XErrorsOfHost() {
        if (!m_setHandler) return;
        // Setting a handler is the way to learn the present one, so it is taken out for a moment
        // and put back.
        s_hostHandler = m_setHandler(nullptr);
        m_setHandler(s_hostHandler);
    }
    ~XErrorsOfHost() {
        // By now the toolkit has put in its own handler, which the call below returns. Without an
        // application there is no display to tell apart, and the handlers stay as they are.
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

    // Static because the X library calls a plain function without a context, and goes on doing so
    // after the object is gone.
    static inline Handler s_hostHandler = nullptr;
    static inline Handler s_ownHandler = nullptr;
    static inline void* s_display = nullptr;
    const SetHandler m_setHandler = find();
};

// The pointers turn null when their widgets are deleted, so nobody has to take a guest out.
std::vector<QPointer<QWidget>>& guests() {
    static std::vector<QPointer<QWidget>> list;
    return list;
}

} // namespace

bool hasWindowManager() {
    xcb_connection_t* const server = connection();
    // Without X11, callers are to behave as if windows got the keyboard in the usual way.
    if (!server) return true;
    const XReply<xcb_get_window_attributes_reply_t> root(
        xcb_get_window_attributes_reply(server, xcb_get_window_attributes(server, rootOf(server)),
                                        nullptr),
        &std::free);
    // Only one program at a time gets the requests of others to show their windows.
    return root && root->all_event_masks & XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
}

class Embedding::KeyboardWatch : public QAbstractNativeEventFilter {
public:
    explicit KeyboardWatch(Embedding& embedding) : m_embedding(embedding) {
        qApp->installNativeEventFilter(this);
    }

    // Only watches: it returns false, so the toolkit gets these events too. The top bit of the
    // type marks events that a program has sent, and is removed so that they count like the
    // server's own.
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        constexpr std::uint8_t SENT_BY_CLIENT = 0x80;
        const int type =
            static_cast<const xcb_generic_event_t*>(message)->response_type & ~SENT_BY_CLIENT;
        if (type == XCB_ENTER_NOTIFY) {
            // While the focus follows the pointer, entering a window can change who gets the keys
            // without a focus event.
            if (m_embedding.findWindow(static_cast<xcb_enter_notify_event_t*>(message)->event))
                m_embedding.followKeyboard();
        } else if (type == XCB_FOCUS_IN || type == XCB_FOCUS_OUT) {
            onFocus(*static_cast<const xcb_focus_in_event_t*>(message), type == XCB_FOCUS_IN);
        }
        return false;
    }

    // Set by expectKeyboard. The next focus gain from an unrelated window uses it up, whichever
    // window that is for.
    bool m_bIsExpected = false;

private:
    void onFocus(const xcb_focus_in_event_t& event, bool isGained) {
        // Nonlinear means that neither of the two windows contains the other, as when the keyboard
        // comes from another program. From the host's window into the widget inside it, the detail
        // is Ancestor instead.
        const bool isFromElsewhere = event.detail == XCB_NOTIFY_DETAIL_NONLINEAR;
        QWindow* const window = m_embedding.findWindow(event.event);
        if (window) m_embedding.followKeyboard();
        // Others tell of the windows around it, or where the pointer is.
        const bool isItself = isFromElsewhere || event.detail == XCB_NOTIFY_DETAIL_ANCESTOR ||
                              event.detail == XCB_NOTIFY_DETAIL_INFERIOR;
        if (window && isItself) {
            if (isGained)
                m_embedding.m_receiver = window;
            else
                m_embedding.onLeft();
        }
        if (isGained && isFromElsewhere)
            m_embedding.onCameBack(event.event, std::exchange(m_bIsExpected, false));
    }

    Embedding& m_embedding;
};

Embedding::Embedding(QWidget& widget) : m_widget(&widget) {}

// When this returns null, the unfinished object has already gone through leave, which hides the
// widget and removes its parent.
std::unique_ptr<Embedding> Embedding::create(QWidget& widget, std::uintptr_t host,
                                             const QRect& place) {
    std::unique_ptr<Embedding> embedding(new Embedding(widget));
    if (QWidget* const parent = QWidget::find(WId(host))) {
        widget.setParent(parent, Qt::Widget);
    } else {
        if (!sizeOf(host)) return nullptr;
        embedding->m_host.reset(QWindow::fromWinId(WId(host)));
        if (!embedding->m_host) return nullptr;
        // Makes the native window; until then windowHandle may be null.
        widget.winId();
        widget.windowHandle()->setParent(embedding->m_host.get());
    }
    embedding->setPlace(place);
    if (embedding->m_host) embedding->watchKeyboard();
    // Nobody else gives it back from a message to the dialog that has asked.
    if (!hasWindowManager()) returnKeyboard();
    widget.show();
    return embedding;
}

Embedding::~Embedding() { leave(); }

// Does nothing the second time, so the destructor may follow an explicit call. The place and the
// host's top window have to be found first: hiding and reparenting lose the one, and findHostTop
// does nothing once m_isInHost is false.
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
        // Has to come before setParent, after which the widget would be its own window.
        m_widgetTop = m_widget->window();
        m_widget->setParent(nullptr);
    }
    // This also ends the focusWindowChanged connection. The watch stays but has no effect on the
    // keyboard: getWindows is now empty, and without m_receiver onCameBack returns at once.
    m_host.reset();
}

// Looks again at each call, as the host's window may have been moved into another. After leave it
// keeps the last result.
void Embedding::findHostTop() {
    xcb_connection_t* const server = m_host && m_isInHost ? connection() : nullptr;
    if (!server) return;
    const xcb_window_t top = topLevelOf(server, xcb_window_t(m_host->winId()));
    if (m_hostTop && m_hostTop->winId() == top) return;
    m_hostTop.reset(QWindow::fromWinId(top));
    const std::uint32_t events = XCB_EVENT_MASK_FOCUS_CHANGE;
    // Event masks are kept per connection, so the host's own choice stays untouched. Without this,
    // no focus events of that window would arrive and onCameBack would never match it.
    xcb_change_window_attributes(server, top, XCB_CW_EVENT_MASK, &events);
}

void Embedding::setPlace(const QRect& place) {
    if (m_widget) m_widget->setGeometry(toWidgetUnits(place, m_widget->devicePixelRatio()));
}

void Embedding::watchKeyboard() {
    m_watch = std::make_unique<KeyboardWatch>(*this);
    // From a window in the widget to a field beside it, the toolkit moves the keyboard without a
    // word to the window system. In between it also does so for a moment.
    QObject::connect(
        qApp, &QGuiApplication::focusWindowChanged, m_host.get(),
        [this] {
            // Runs later from the event loop, so it asks for the focus window anew instead of
            // using the one in the signal; a change that lasted a moment has passed by then.
            const QWindow* const window = m_widget ? m_widget->windowHandle() : nullptr;
            if (window && QGuiApplication::focusWindow() == window &&
                platform::hasKeyboard(connection(), xcb_window_t(window->winId())))
                giveKeyboard(*window);
        },
        Qt::QueuedConnection);
}

void Embedding::takeKeyboard(const QObject& clicked) {
    const auto* const window = qobject_cast<const QWindow*>(&clicked);
    // When the host is a widget, findWindow finds nothing, and the toolkit alone moves the
    // keyboard.
    if (window && findWindow(xcb_window_t(window->winId()))) giveKeyboard(*window);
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
    // Comes first, so that the windows already ask for keys when the keyboard arrives. With
    // XCB_INPUT_FOCUS_PARENT the server hands the keyboard to the nearest visible window around
    // this one when it is hidden.
    askForKeys(true);
    xcb_set_input_focus(server, XCB_INPUT_FOCUS_PARENT, xcb_window_t(window.winId()),
                        XCB_CURRENT_TIME);
    xcb_flush(server);
}

QList<QWindow*> Embedding::getWindows() const {
    QWindow* const window = m_host && m_widget ? m_widget->windowHandle() : nullptr;
    if (!window) return {};
    QList<QWindow*> windows = window->findChildren<QWindow*>();
    windows.append(window);
    // Asking a window without a handle for its winId would create it, and the callers ask each
    // one.
    erase_if(windows, [](const QWindow* each) { return !each->handle(); });
    return windows;
}

QWindow* Embedding::findWindow(std::uintptr_t id) const {
    const QList<QWindow*> windows = getWindows();
    const auto found = std::ranges::find(windows, WId(id), &QWindow::winId);
    return found == windows.end() ? nullptr : *found;
}

void Embedding::askForKeys(bool on) {
    constexpr std::uint32_t KEYS = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
    xcb_connection_t* const server = connection();
    for (const QWindow* const window : getWindows()) {
        const auto id = xcb_window_t(window->winId());
        const XReply<xcb_get_window_attributes_reply_t> present(
            xcb_get_window_attributes_reply(server, xcb_get_window_attributes(server, id), nullptr),
            &std::free);
        if (!present) continue;
        // Changes the two key bits only, since the toolkit has chosen the others. A mask of 7 (key
        // press, key release, button press) becomes 4 when off and 7 again when on.
        const std::uint32_t others = present->your_event_mask & ~KEYS;
        const std::uint32_t events = on ? others | KEYS : others;
        xcb_change_window_attributes(server, id, XCB_CW_EVENT_MASK, &events);
    }
    xcb_flush(server);
}

void Embedding::followKeyboard() {
    xcb_connection_t* const server = connection();
    const XReply<xcb_get_input_focus_reply_t> focus = getKeyboardOwner(server);
    // Without a window manager the keyboard may go with the pointer.
    askForKeys(focus && (focus->focus == XCB_INPUT_FOCUS_POINTER_ROOT ||
                         isWithin(server, focus->focus, xcb_window_t(m_widget->winId()))));
}

void Embedding::onLeft() {
    xcb_connection_t* const server = connection();
    findHostTop();
    // Both questions are needed, since the widget lies within the host's top window. If another
    // program has the keyboard, the first is false and m_receiver stays for onCameBack; if another
    // window of the widget has it, the second keeps it.
    if (platform::hasKeyboard(server, xcb_window_t(m_hostTop->winId())) &&
        !platform::hasKeyboard(server, xcb_window_t(m_widget->winId())))
        m_receiver = nullptr;
}

void Embedding::onCameBack(std::uintptr_t id, bool isExpected) {
    if (!m_receiver || !m_hostTop || m_hostTop->winId() != id) return;
    // Whoever comes back by a click on something of the host's goes on there.
    xcb_connection_t* const server = connection();
    const xcb_window_t pointed = findUnderPointer(server);
    // After a switch by keys with the pointer outside the host's window, the widget gets the
    // keyboard back; with the pointer on a control of the host's, it doesn't, and m_receiver is
    // forgotten. A closed dialog counts as expected, wherever the pointer is.
    if (isExpected || isOwn(server, pointed) || !isWithin(server, pointed, xcb_window_t(id)))
        giveKeyboard(*m_receiver);
    else
        m_receiver = nullptr;
}

void Embedding::addDialog(QWidget& dialog) {
    if (!m_isInHost) {
        // In the middle of which the toolkit puts the dialog next. The window of a hidden widget
        // doesn't always follow it.
        m_widget->move(m_formerPlace);
        if (QWindow* const window = m_widget->windowHandle()) window->setPosition(m_formerPlace);
    }
    findHostTop();
    // Both are null while the host is a widget that hasn't been left; the toolkit then knows the
    // windows' relation by itself.
    QWindow* const top = m_widgetTop ? m_widgetTop->windowHandle() : m_hostTop.get();
    if (!top || !dialog.windowHandle()) return;
    dialog.windowHandle()->setTransientParent(top);
}

void Embedding::expectKeyboard() {
    if (!m_watch) return;
    m_watch->m_bIsExpected = true;
    if (m_receiver && !hasWindowManager()) giveKeyboard(*m_receiver);
}

std::optional<QSize> Embedding::sizeOf(std::uintptr_t host) {
    // A widget's size is in the toolkit's units and goes back to pixels: 640 x 480 at a ratio of
    // 1.5 gives 960 x 720. The server's answer below is in pixels already.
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
    // Viewable means that the window and all those around it are mapped, so a hidden host window
    // shows here. Without an answer the toolkit's word stands.
    return !reply || reply->map_state == XCB_MAP_STATE_VIEWABLE;
}

std::unique_ptr<QApplication> makeGuestApplication() {
    // Static because the application object keeps referring to the count and the arguments as long
    // as it lives.
    static char name[] = "KavroPlayer", option[] = "-platform", value[] = "xcb";
    static char* arguments[] = {name, option, value, nullptr};
    static int count = 3;
    // Copied, because later calls of setlocale may overwrite the text. The toolkit sets the locale
    // from the environment when it starts.
    const std::string locale = std::setlocale(LC_ALL, nullptr);
    // The host's loop may be GLib's, with sources that are for its own thread.
    const bool hadGlib = !qEnvironmentVariableIsSet(NO_GLIB);
    if (hadGlib) qputenv(NO_GLIB, "1");
    // Has to be made before the application, to see the host's handler. It is destroyed on return,
    // when the application exists and has set its own.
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
    // Otherwise closing the guest's last window would end the event loop that its later windows
    // need.
    QGuiApplication::setQuitOnLastWindowClosed(false);
    return application;
}

void addGuest(QWidget& widget) {
    // Drops deleted guests here, so that the list doesn't grow with each one that comes and goes.
    std::erase_if(guests(), [](const QPointer<QWidget>& guest) { return !guest; });
    guests().emplace_back(&widget);
}

// Deleted guests don't count: once the last is gone, everything is ours again, as before the
// first.
bool isOurs(const QObject& receiver, const QEvent& event) {
    bool anyGuest = false;
    for (const QPointer<QWidget>& guest : guests()) {
        if (guest && isInputFor(*guest, receiver, event)) return true;
        anyGuest |= bool(guest);
    }
    return !anyGuest;
}

} // namespace platform
