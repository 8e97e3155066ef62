/*
 * Filters the application's events for dialogs that hide, and activates the window of their
 * parent. It returns false throughout, so the events still reach their receivers.
 */
#include "gui/controls/dialogs/LitFocusReturn.h"

#include <QApplication>
#include <QDialog>
#include <QWindow>

namespace {

class FocusReturn : public QObject {
public:
    explicit FocusReturn(QGuiApplication* application) : QObject(application) {
        connect(application, &QGuiApplication::focusWindowChanged, this, [this](QWindow* window) {
            if (window) m_next = nullptr;
        });
        application->installEventFilter(this);
    }

    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() != QEvent::Hide) return false;
        const auto* const dialog = qobject_cast<QDialog*>(object);
        if (!dialog || !dialog->parentWidget() || !dialog->windowHandle()) return false;
        const QWindow* const window = dialog->windowHandle();
        // Say A lies over B, and B over the main window. When A hides, B becomes m_next; if B
        // hides before it has the focus, this second test still passes the keyboard on.
        if (window != QGuiApplication::focusWindow() && window != m_next) return false;
        QWidget* const below = dialog->parentWidget()->window();
        below->activateWindow();
        m_next = below->windowHandle();
        return false;
    }

private:
    /// Has been given the keyboard, and hasn't got it yet.
    const QWindow* m_next = nullptr;
};

} // namespace

void LitReturnFocusFromDialogs() {
    // Being static, it is installed once however often this is called.
    [[maybe_unused]] static const auto* const filter = new FocusReturn(qApp);
}
