#include "platform/KeyboardOwner.h"

#include "platform/Input.h"

#include <QApplication>
#include <QDialog>
#include <QDockWidget>
#include <QFocusEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <QWindow>

#include <algorithm>
#include <utility>
#include <vector>

namespace platform {
namespace {

/// The window whose menu bar serves a widget. A floating pane has none of its own.
const QWidget* findMenuWindow(const QWidget& widget) {
    const QWidget* const window = widget.window();
    const QWidget* const owner = window->parentWidget();
    return owner && qobject_cast<const QDockWidget*>(window) ? owner->window() : window;
}

/// Gives the keyboard back to the window that had it.
class KeyboardReturn : public QObject {
public:
    static void begin() {
        if (!s_instance) s_instance = new KeyboardReturn;
    }
    static QWidget* next() { return s_instance ? s_instance->m_next.data() : nullptr; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (m_next && event->spontaneous() && isElsewhere(*event)) settle();
        // A toolbar's button runs its command first.
        if (m_next && event->type() == QEvent::MouseButtonRelease) later(&KeyboardReturn::onGiven);
        auto* const widget = qobject_cast<QWidget*>(receiver);
        if (!widget || !widget->isWindow()) return false;
        switch (event->type()) {
        case QEvent::WindowActivate:
            onActivated(*widget);
            break;
        case QEvent::WindowDeactivate:
            later(&KeyboardReturn::clearMenus);
            break;
        case QEvent::Show:
            if (!qobject_cast<QDialog*>(widget)) break;
            m_next = nullptr;
            putLast(*widget); // is about to have the keyboard
            break;
        case QEvent::Hide:
            if (widget->windowType() == Qt::Popup)
                later(&KeyboardReturn::onGiven);
            else
                onHidden(*widget);
            break;
        default:
            break;
        }
        return false;
    }

private:
    struct Window {
        QPointer<QWidget> widget;
        QPointer<QWidget> focus; // with which it goes on when it has the keyboard again
    };

    KeyboardReturn() {
        setParent(qApp);
        qApp->installEventFilter(this);
    }

    /// The next menu of a bar opens in the same moment in which the last one closes.
    void later(void (KeyboardReturn::*function)()) {
        QMetaObject::invokeMethod(this, function, Qt::QueuedConnection);
    }

    void putLast(QWidget& window) {
        std::erase_if(m_windows, [&window](const Window& other) {
            return !other.widget || other.widget == &window;
        });
        m_windows.push_back({&window, nullptr});
    }

    QWidget* findLast() const {
        const auto last =
            std::find_if(m_windows.rbegin(), m_windows.rend(), [](const Window& window) {
                return window.widget && window.widget->isVisible();
            });
        return last == m_windows.rend() ? nullptr : last->widget.data();
    }

    void onActivated(QWidget& window) {
        QWidget* const last = findLast();
        QWidget* const commands = commandsAt(QCursor::pos());
        if (last && last != &window && findMenuWindow(*last) == &window && commands &&
            commands->window() == &window) {
            // A click on the menu bar or a toolbar brings its window to the front, which would end
            // the typing in a floating pane.
            m_next = last;
            if (qobject_cast<QMenuBar*>(commands)) commands->setFocus(Qt::MenuBarFocusReason);
        } else if (!m_next || m_next == &window) {
            putLast(window);
        }
    }

    void onHidden(const QWidget& window) {
        const QWindow* const handle = window.windowHandle();
        if (!window.parentWidget() || !handle ||
            (handle != QGuiApplication::focusWindow() && &window != m_next))
            return;
        QWidget* const last = findLast();
        giveTo(last ? *last : *window.parentWidget()->window());
    }

    /// A command was given, or none: the menu is closed.
    void onGiven() {
        const auto* const bar = qobject_cast<QMenuBar*>(QApplication::focusWidget());
        if (QApplication::activePopupWidget() || (bar && bar->activeAction())) return;
        if (m_next && !m_next->isActiveWindow())
            giveTo(*m_next);
        else
            clearMenus();
    }

    void giveTo(QWidget& window) {
        m_next = &window;
        window.activateWindow();
    }

    /// Menus don't keep the keyboard when they are closed, nor menu bars that nobody walks along.
    void clearMenus() {
        if (QApplication::activePopupWidget()) return;
        if (auto* const menu = qobject_cast<QMenu*>(QApplication::focusWidget()))
            menu->clearFocus();
        for (auto& [window, former] : m_windows) {
            QWidget* const focus = window ? window->focusWidget() : nullptr;
            const bool isActive = window && window->isActiveWindow();
            const auto* const bar = qobject_cast<const QMenuBar*>(focus);
            if (!bar)
                former = isActive ? nullptr : focus;
            else if (bar->activeAction() || (isActive && m_next && m_next != window))
                continue;
            else if (former)
                former->setFocus();
            else
                focus->clearFocus();
        }
    }

    /// The user does something, and gives no command.
    static bool isElsewhere(const QEvent& event) {
        if (QApplication::activePopupWidget()) return false;
        switch (event.type()) {
        case QEvent::MouseButtonPress:
            return !commandsAt(static_cast<const QMouseEvent&>(event).globalPosition().toPoint());
        case QEvent::KeyPress:
        case QEvent::TouchBegin:
        case QEvent::TabletPress:
            return true;
        default:
            return false;
        }
    }

    void settle() {
        const QPointer<QWidget> next = std::exchange(m_next, nullptr);
        QWidget* const front = QApplication::activeWindow();
        if (!front || front == next) return;
        clearMenus();
        putLast(*front);
        // For those who have overheard it till now.
        emit qApp->focusChanged(next->focusWidget(), QApplication::focusWidget());
    }

    static inline QPointer<KeyboardReturn> s_instance; // goes with the application object

    std::vector<Window> m_windows; // the last one had the keyboard last
    /// Is to have the keyboard again. Until the user does something there or elsewhere, the window
    /// manager may give it to others in between, by its own choice.
    QPointer<QWidget> m_next;
};

/// A line of text forgets what is selected in it when it loses the keyboard, and where people were
/// typing when it shows its value anew.
class LentLines : public QObject {
public:
    static LentLines& instance() {
        static QPointer<LentLines> lines; // goes with the application object
        if (!lines) lines = new LentLines;
        return *lines;
    }

    QLineEdit* newest() const {
        const QWidget* menu = QApplication::focusWidget();
        if (!isInMenu(menu)) return nullptr;
        while (qobject_cast<const QMenu*>(menu) && menu->parentWidget())
            menu = menu->parentWidget();
        auto* const line = qobject_cast<QLineEdit*>(m_newest);
        return line && findMenuWindow(*line) == menu->window() ? line : nullptr;
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        // Styles get these events, too.
        auto* const line = qobject_cast<QLineEdit*>(receiver);
        if (!line || event->type() != QEvent::FocusOut) return false;
        // Sometimes the menu comes before the bar.
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason != Qt::MenuBarFocusReason && reason != Qt::PopupFocusReason &&
            reason != Qt::ActiveWindowFocusReason)
            return false;
        m_newest = line;
        const int caret = line->cursorPosition();
        const int selected = int(line->selectedText().size());
        std::erase_if(m_lent, [line](const Lent& lent) { return lent.line == line; });
        m_lent.push_back(
            {line, line->text(), caret, line->selectionStart() == caret ? -selected : selected});
        return false;
    }

private:
    struct Lent {
        QPointer<QObject> line; // one that is going away is still announced as the former focus
        QString text;
        int caret, selected; // negative when the caret is at the start of the selection
    };

    LentLines() {
        setParent(qApp);
        qApp->installEventFilter(this);
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, const QWidget* focus) {
            const QWidget* const front = QApplication::activeWindow();
            if (isInMenu(focus) || (returningWindow() && returningWindow() != front)) return;
            const auto* const newest = qobject_cast<QLineEdit*>(m_newest);
            if (!newest || newest->window() == front || findMenuWindow(*newest) == front)
                m_newest = nullptr;
            std::erase_if(m_lent, [&](const Lent& lent) {
                auto* const line = qobject_cast<QLineEdit*>(lent.line);
                if (line && line->window() != front) return false;
                if (line && line == focus) restore(*line, lent);
                return true;
            });
        });
    }

    static void restore(QLineEdit& line, const Lent& lent) {
        // What was selected meanwhile stays so: a refused number, for the next one to replace.
        // After a paste, people type on behind it.
        const int caret = line.cursorPosition();
        if (line.hasSelectedText() || (caret != lent.caret && caret != 0)) return;
        if (line.text() == lent.text)
            line.setSelection(lent.caret - lent.selected, lent.selected);
        else if (line.text().startsWith(lent.text.left(lent.caret)))
            line.setCursorPosition(lent.caret); // the number has more decimals now
    }

    QPointer<QObject> m_newest;
    std::vector<Lent> m_lent;
};

} // namespace

void returnKeyboard() { KeyboardReturn::begin(); }

QWidget* returningWindow() { return KeyboardReturn::next(); }

QLineEdit* lentLine() { return LentLines::instance().newest(); }

} // namespace platform
