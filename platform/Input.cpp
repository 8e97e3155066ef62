#include "platform/Input.h"

#include "platform/InputWatch.h"
#include "platform/KeyboardOwner.h"

#include <QAbstractEventDispatcher>
#include <QAbstractItemView>
#include <QApplication>
#include <QDropEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QPointer>
#include <QScopedValueRollback>
#include <QThread>
#include <QToolBar>
#include <QToolButton>
#include <QWindow>

#include <algorithm>
#include <deque>
#include <map>
#include <memory>
#include <vector>

// The toolkit's own look-up of shortcuts, which it does before it sends a key to a window.
extern Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key,
                                                      Qt::KeyboardModifiers modifiers,
                                                      const QString& text, bool isRepeated,
                                                      ushort count);

namespace platform {
namespace {

/// Property of a native window.
constexpr const char* CONTAINER = "container";

bool isOfWidgets(const QWindow& window) { return window.handle() && QWidget::find(window.winId()); }

/// Until the window system shows what a key has opened, the next keys come to the window that had
/// the keyboard before. This filter passes them on.
class EarlyKeys : public QObject {
public:
    static EarlyKeys& instance() {
        static EarlyKeys* keys = new EarlyKeys; // goes with the application object
        return *keys;
    }

    /// The menu or dialog that a key is for; null when it has come to the right window.
    QWindow* findOpened(const QObject* receiver) const {
        const auto* const window = qobject_cast<const QWindow*>(receiver);
        if (!window || window == m_dialog) return nullptr;
        const QWidget* const menu = QApplication::activePopupWidget();
        if (!menu) return m_dialog;
        // Windows of widgets give them to the menu themselves.
        return isOfWidgets(*window) ? nullptr : menu->windowHandle();
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::ShortcutOverride:
            if (QWindow* const opened = findOpened(receiver)) {
                qApp->notify(opened, event);
                return true;
            }
            break;
        case QEvent::Show:
            // Nobody answers the question of a modal one before it is seen.
            if (auto* const window = qobject_cast<QWindow*>(receiver);
                window && window->type() == Qt::Dialog && !window->isModal())
                m_dialog = window;
            break;
        case QEvent::Expose:
        case QEvent::Hide:
            if (receiver == m_dialog) m_dialog = nullptr;
            break;
        default:
            break;
        }
        return false;
    }

private:
    EarlyKeys() { setParent(qApp); }

    QPointer<QWindow> m_dialog; // until it is seen
};

/// What the window system tells arrives at a window first. While somebody asks for waiting input,
/// and until all that was held back then is delivered, this filter takes it there and keeps it.
class HeldEvents : public QObject {
public:
    static HeldEvents& instance() {
        static HeldEvents* events = new HeldEvents; // goes with the application object
        return *events;
    }

    static bool isAction(QEvent::Type type) {
        return type == QEvent::DragMove || type == QEvent::Drop || type == QEvent::Close ||
               (isInput(type) && type != QEvent::MouseMove && type != QEvent::TabletMove &&
                type != QEvent::MouseButtonRelease && type != QEvent::KeyRelease);
    }

    bool poll(bool (*isWanted)(QEvent::Type) = isInput) {
        if (!holds(isWanted)) {
            {
                const QScopedValueRollback polling(m_pollingLevel, thread()->loopLevel());
                qApp->installEventFilter(this); // again each time: the newest filter is asked first
                QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers |
                                                QEventLoop::X11ExcludeTimers);
            }
            for (Held& posted : m_posted)
                if (posted.receiver)
                    QCoreApplication::postEvent(posted.receiver, posted.event.release());
            m_posted.clear();
            scheduleDelivery();
        }
        return holds(isWanted);
    }

    bool pollEscape() {
        poll([](QEvent::Type) { return false; });
        return std::ranges::any_of(m_held, isEscape);
    }

    bool takeEscape() {
        const auto first = std::ranges::find_if(
            m_held, [](const Held& held) { return isAction(held.event->type()); });
        if (first == m_held.end() || !isEscape(*first)) return false;
        setCallHandled(static_cast<const QKeyEvent&>(*first->event));
        m_held.erase(first);
        return true;
    }

    void dropEscape() {
        std::erase_if(m_held, [](const Held& held) {
            if (!isEscape(held)) return false;
            setCallHandled(static_cast<const QKeyEvent&>(*held.event));
            return true;
        });
    }

    /// Ahead of the input: what widgets show doesn't depend on it.
    void deliverPaints() {
        std::vector<Held> paints;
        for (Held& held : m_held)
            if (isPaint(held)) paints.push_back(std::move(held));
        std::erase_if(m_held, [](const Held& held) { return !held.event; });
        for (const Held& paint : paints)
            deliver(paint);
    }

    void discardInput() {
        poll();
        std::erase_if(m_held, [](const Held& held) { return isInput(held.event->type()); });
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        const QEvent::Type type = event->type();
        if (type == QEvent::Shortcut) m_isLookingUpShortcut = false; // found; its command may last
        if (event == m_delivered || (m_held.empty() && !isPolling())) return false;
        // The toolkit closes dialogs before it quits, until none is left.
        if (type == QEvent::UpdateRequest || type == QEvent::LayoutRequest ||
            type == QEvent::Quit) {
            if (!isPolling()) return false;
            m_posted.push_back({receiver, std::make_unique<QEvent>(type)});
            return true;
        }
        if (type == QEvent::ShortcutOverride && !m_isLookingUpShortcut) {
            event->accept(); // so that the key itself comes to the window, where it is held
            return true;
        }
        if (type == QEvent::Shortcut && isPolling()) return hold(receiver, event);
        if (!receiver->isWindowType()) return false;
        // The program closes windows too, and its popups until none is left. The user can't close
        // one behind a dialog.
        if (type == QEvent::Close && (!isPolling() || isBehindDialog(receiver, type))) return false;
        // It is answered now, and work stops for what follows: the dragging program gives up when
        // the next answer takes long.
        if (type == QEvent::DragMove && isPolling())
            m_held.push_back({nullptr, std::make_unique<QEvent>(type)});
        if (type == QEvent::Drop) return holdDrop(receiver, static_cast<QDropEvent*>(event));
        // The toolkit makes clicks of touches that are refused at once, and those are held.
        if (dynamic_cast<QTouchEvent*>(event)) {
            event->ignore();
            return true;
        }
        return event->spontaneous() && hold(receiver, event);
    }

    bool event(QEvent* event) override {
        if (event->type() != QEvent::User) return QObject::event(event);
        m_isScheduled = false;
        // What is delivered during a poll may open a dialog, which would get no input. The end of
        // the poll schedules anew. All in one go: with a picture after each, they would pile up.
        while (!isPolling() && !m_held.empty())
            deliverFirst();
        return true;
    }

private:
    struct Held {
        QPointer<QObject> receiver;
        std::unique_ptr<QEvent> event;
        std::unique_ptr<QMimeData> dropped = nullptr;
    };

    HeldEvents() { setParent(qApp); }

    /// A dialog that a queued call opens during a poll has a loop of its own, and needs its input.
    bool isPolling() const { return m_pollingLevel == thread()->loopLevel(); }

    bool holds(bool (*isWanted)(QEvent::Type)) const {
        return std::any_of(m_held.begin(), m_held.end(),
                           [&](const Held& held) { return isWanted(held.event->type()); });
    }

    static std::unique_ptr<QEvent> copyOf(const QEvent& event) {
        std::unique_ptr<QEvent> copy(event.clone());
        // The toolkit shares the newest event's point with its device, and writes the next event's
        // places into it before it lets go. So the next one is one with the same places.
        if (const auto* point = dynamic_cast<const QSinglePointEvent*>(&event))
            const QMouseEvent next(QEvent::MouseMove, point->position(), point->scenePosition(),
                                   point->globalPosition(), point->button(), point->buttons(),
                                   point->modifiers(), point->pointingDevice());
        return copy;
    }

    bool hold(QObject* receiver, QEvent* event) {
        // Of a pointer that moves on, only its last place counts.
        if (event->type() == QEvent::MouseMove && !m_held.empty()) {
            const Held& last = m_held.back();
            if (last.receiver == receiver && last.event->type() == QEvent::MouseMove &&
                static_cast<QMouseEvent*>(last.event.get())->buttons() ==
                    static_cast<QMouseEvent*>(event)->buttons())
                m_held.pop_back();
        }
        m_held.push_back({receiver, copyOf(*event)});
        // Windows of widgets refuse this one and are then told in another way: that comes too.
        if (event->type() == QEvent::Paint) event->ignore();
        scheduleDelivery();
        return true;
    }

    // The dragging program takes its data away when this returns.
    bool holdDrop(QObject* receiver, QDropEvent* drop) {
        auto data = std::make_unique<QMimeData>();
        for (const QString& format : drop->mimeData()->formats())
            data->setData(format, drop->mimeData()->data(format));
        auto copy = std::make_unique<QDropEvent>(drop->position(), drop->possibleActions(),
                                                 data.get(), drop->buttons(), drop->modifiers());
        copy->setDropAction(drop->dropAction());
        m_held.push_back({receiver, std::move(copy), std::move(data)});
        drop->accept();
        scheduleDelivery();
        return true;
    }

    void scheduleDelivery() {
        if (m_isScheduled || isPolling() || m_held.empty()) return;
        m_isScheduled = true;
        QCoreApplication::postEvent(this, new QEvent(QEvent::User), Qt::HighEventPriority);
    }

    // One at a time, the next one already scheduled: a handler may open a dialog that needs the
    // rest.
    void deliverFirst() {
        const Held held = std::move(m_held.front());
        m_held.pop_front();
        scheduleDelivery();
        if (!held.receiver || isBehindDialog(held.receiver, held.event->type()) || isShortcut(held))
            return;
        deliver(held);
    }

    void deliver(const Held& held) {
        if (!held.receiver) return;
        m_delivered = held.event.get();
        qApp->notify(held.receiver, held.event.get()); // keeps its mark of coming from outside
        m_delivered = nullptr;
    }

    static bool isEscape(const Held& held) {
        return held.event->type() == QEvent::KeyPress &&
               static_cast<const QKeyEvent*>(held.event.get())->key() == Qt::Key_Escape;
    }

    /// Of a window of widgets, not of one that is drawn by hand.
    static bool isPaint(const Held& held) {
        const QEvent::Type type = held.event->type();
        const auto* const window = qobject_cast<const QWindow*>(held.receiver);
        return (type == QEvent::Expose || type == QEvent::Paint) && window && isOfWidgets(*window);
    }

    /// The toolkit keeps input from such windows, but the dialog may have come since.
    static bool isBehindDialog(const QObject* receiver, QEvent::Type type) {
        if (!isInput(type) && !isAction(type)) return false;
        const QWindow* const dialog = QGuiApplication::modalWindow();
        const auto* const window = qobject_cast<const QWindow*>(receiver);
        if (!dialog || window == dialog) return false;
        // The picture of what is dragged is a tip, and gets the release.
        return !window || (window->type() != Qt::Popup && window->type() != Qt::ToolTip &&
                           !dialog->isAncestorOf(window));
    }

    bool isShortcut(const Held& held) {
        if (held.event->type() != QEvent::KeyPress) return false;
        const auto* key = static_cast<const QKeyEvent*>(held.event.get());
        QObject* focus = EarlyKeys::instance().findOpened(held.receiver);
        if (!focus) focus = QGuiApplication::focusObject();
        const QScopedValueRollback lookingUp(m_isLookingUpShortcut, true);
        return qt_sendShortcutOverrideEvent(focus ? focus : held.receiver.data(), key->timestamp(),
                                            key->key(), key->modifiers(), key->text(),
                                            key->isAutoRepeat(), ushort(key->count()));
    }

    std::deque<Held> m_held;
    std::vector<Held> m_posted;
    const QEvent* m_delivered = nullptr;
    int m_pollingLevel = -1;
    bool m_isScheduled = false;
    bool m_isLookingUpShortcut = false;
};

/// What the user does is over when the loop that has told of it goes on.
class HandledActions : public QObject {
public:
    HandledActions() : QObject(qApp) {
        qApp->installEventFilter(this);
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
                &HandledActions::end);
    }

    std::uint64_t getPresent() const {
        const auto present = m_actions.find(thread()->loopLevel());
        return present == m_actions.end() ? 0 : present->second;
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        const QEvent::Type type = event->type();
        if (type == QEvent::Timer) end();
        // Comes before the key itself, which no window gets if it is a shortcut.
        const bool isKey = type == QEvent::ShortcutOverride;
        if (!isKey && !(receiver->isWindowType() && isInput(type))) return false;
        if (type == QEvent::MouseMove && !static_cast<QMouseEvent*>(event)->buttons()) return false;
        if (isKey || HeldEvents::isAction(type)) ++m_nNewest;
        m_actions[thread()->loopLevel()] = m_nNewest;
        return false;
    }

private:
    void end() { m_actions.erase(m_actions.lower_bound(thread()->loopLevel()), m_actions.end()); }

    std::uint64_t m_nNewest = 0;
    // By level of the event loop: a dialog may have been opened by a click.
    std::map<int, std::uint64_t> m_actions;
};

} // namespace

QWidget* typedField() {
    // Keys come here before the menu bar has them, so that the line is known by then.
    if (QLineEdit* const lent = lentLine()) return lent;
    const QWidget* const next = returningWindow();
    QWidget* const focus = next ? next->focusWidget() : QApplication::focusWidget();
    if (!focus) return nullptr;
    // Lists take texts, too: to find what begins with them.
    const bool isField =
        focus->testAttribute(Qt::WA_InputMethodEnabled) && !qobject_cast<QAbstractItemView*>(focus);
    return isField ? focus : nullptr;
}

bool isKeyWanted(const QKeyEvent& key) {
    for (QWidget* widget = QApplication::focusWidget(); widget; widget = widget->parentWidget()) {
        QKeyEvent question(QEvent::ShortcutOverride, key.key(), key.modifiers(), key.text());
        question.ignore();
        static_cast<QObject*>(widget)->event(&question);
        if (question.isAccepted()) return true;
        if (widget->isWindow()) break;
    }
    return false;
}

bool isReachedByKeys(const QEvent& event) {
    if (event.type() != QEvent::FocusIn) return false;
    const Qt::FocusReason reason = static_cast<const QFocusEvent&>(event).reason();
    return reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason ||
           reason == Qt::ShortcutFocusReason;
}

bool isInMenu(const QWidget* focus) {
    return qobject_cast<const QMenuBar*>(focus) || qobject_cast<const QMenu*>(focus);
}

QWidget* commandsAt(const QPoint& place) {
    QWidget* const widget = QApplication::widgetAt(place);
    const bool isButton =
        qobject_cast<QToolButton*>(widget) && qobject_cast<QToolBar*>(widget->parentWidget());
    return isButton || qobject_cast<QMenuBar*>(widget) ? widget : nullptr;
}

bool isInput(QEvent::Type type) {
    switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::Shortcut:
    case QEvent::TabletPress:
    case QEvent::TabletMove:
    case QEvent::TabletRelease:
        return true;
    default:
        return false;
    }
}

bool isInputFor(const QWidget& owner, const QObject& receiver, const QEvent& event) {
    const auto* widget = qobject_cast<const QWidget*>(&receiver);
    if (const auto* const window = qobject_cast<const QWindow*>(&receiver)) {
        widget = window->property(CONTAINER).value<QWidget*>();
        if (!widget && window->handle()) {
            widget = QWidget::find(window->winId());
            const bool isKey = dynamic_cast<const QKeyEvent*>(&event);
            if (isKey && widget && widget->focusWidget()) widget = widget->focusWidget();
        }
    }
    while (widget && widget != &owner)
        widget = widget->parentWidget();
    return widget;
}

void setContainer(QWindow& window, QWidget& container) {
    window.setProperty(CONTAINER, QVariant::fromValue(&container));
}

void passOnEarlyKeys() { qApp->installEventFilter(&EarlyKeys::instance()); }

bool inputWaiting() { return qApp && HeldEvents::instance().poll(); }

bool actionWaiting() { return qApp && HeldEvents::instance().poll(&HeldEvents::isAction); }

bool escapeWaiting() { return qApp && HeldEvents::instance().pollEscape(); }

bool takeEscape() { return qApp && HeldEvents::instance().takeEscape(); }

void dropEscape() {
    if (qApp) HeldEvents::instance().dropEscape();
}

void discardWaitingInput() {
    if (qApp) HeldEvents::instance().discardInput();
}

void paintChangedWidgets() {
    if (!qApp) return;
    HeldEvents::instance().deliverPaints();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::UpdateRequest);
}

std::uint64_t getHandledAction() {
    static const QPointer<HandledActions> actions = qApp ? new HandledActions : nullptr;
    return actions ? actions->getPresent() : 0;
}

} // namespace platform
