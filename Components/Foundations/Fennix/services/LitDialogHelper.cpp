#include "Fennix/services/LitDialogHelper.h"

#include "platform/Embedding.h"
#include "platform/Input.h"

#include <QApplication>
#include <QFontMetrics>
#include <QKeyEvent>
#include <QWidget>

#include <cmath>

namespace {

/// Stands before all windows and takes their input away.
class InputLock : public QObject {
public:
    static InputLock& instance() {
        static InputLock* lock = new InputLock; // goes with the application object
        return *lock;
    }

    void begin() {
        if (m_count++ > 0) return;
        m_isEscapePressed = false;
        m_dialog = QApplication::activeModalWidget();
        qApp->installEventFilter(this);
    }

    void end() {
        if (--m_count == 0) qApp->removeEventFilter(this);
    }

    bool isOn() const { return m_count > 0; }
    bool isEscapePressed() const { return m_isEscapePressed; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        // Beside a dialog that opened since, the toolkit keeps the other windows quiet.
        const QWidget* dialog = QApplication::activeModalWidget();
        if (dialog && dialog != m_dialog) return false;
        if (!platform::isOurs(*receiver, *event)) return false;
        switch (event->type()) {
        case QEvent::ShortcutOverride:
            event->accept(); // the key then comes to the window instead of starting a command
            return true;
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) m_isEscapePressed = true;
            return true;
        case QEvent::Close:
            if (!event->spontaneous()) return false;
            [[fallthrough]];
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop:
            event->ignore();
            return true;
        default:
            return platform::isInput(event->type());
        }
    }

private:
    InputLock() { setParent(qApp); }

    int m_count = 0;
    bool m_isEscapePressed = false;
    QPointer<QWidget> m_dialog;
};

} // namespace

CLitDialogHelper::~CLitDialogHelper() {
    if (m_bModal) EndModal();
}

QWidget* CLitDialogHelper::BeginModal(QWidget* window) {
    m_pOwner = window ? window->window() : QApplication::activeWindow();
    if (!m_bModal) InputLock::instance().begin();
    m_hold.emplace(window); // without one, the work may be that of any window
    m_bModal = true;
    return m_pOwner;
}

void CLitDialogHelper::EndModal(QWidget* modalWindow) {
    if (m_bModal) InputLock::instance().end();
    m_hold.reset();
    m_bModal = false;
    if (!modalWindow) return;
    const bool wasActive = modalWindow->isActiveWindow();
    modalWindow->hide();
    if (wasActive && m_pOwner) m_pOwner->activateWindow();
}

bool CLitDialogHelper::IsInputBlocked() { return qApp && InputLock::instance().isOn(); }

bool CLitDialogHelper::WasEscapePressed() {
    return qApp && InputLock::instance().isEscapePressed();
}

QSize CLitDialogHelper::DialogUnitsToPixels(const QFont& font, const QSize& units) {
    const QFontMetrics metrics(font);
    const int letters = metrics.horizontalAdvance(
        QStringLiteral("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"));
    const int width = (letters + 26) / 52;
    const int height = metrics.height() + metrics.leading();
    return {int(std::lround(units.width() * width / 4.0)),
            int(std::lround(units.height() * height / 8.0))};
}
