/*
 * Watches the mouse and keys of the application through one event filter, so that Escape can undo
 * a drag among the widgets of a frame. A left press records the widget and how it was: a slider's
 * value, the frame's layout, the point of the press. While IsDragged holds, Escape leads to
 * TakeBack, which restores that state and sends the widget a release of its own making. The button
 * is still held then, so m_bTakenBack keeps further movement and the real release from the widget.
 */
#include "gui/controls/frame/LitWidgetDrag.h"

#include "gui/controls/frame/LitFrameWnd.h"

#include <QAbstractSlider>
#include <QApplication>
#include <QDockWidget>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPointer>
#include <QScopedValueRollback>
#include <QSplitter>
#include <QTabBar>
#include <QToolBar>

#include <utility>

namespace {

// Looks at the widget and one level up, no further; null when neither takes back its own drags.
LitIDraggedWidget* FindDragOwner(QWidget& widget) {
    auto* const owner = dynamic_cast<LitIDraggedWidget*>(&widget);
    // What happens in a list happens in its viewport.
    return owner ? owner : dynamic_cast<LitIDraggedWidget*>(widget.parentWidget());
}

/// Drags that can be followed back to their start.
bool IsBorder(const QWidget& widget) {
    // The presses on a header arrive at its viewport, hence the look at the parent.
    return qobject_cast<const QSplitterHandle*>(&widget) ||
           qobject_cast<const QHeaderView*>(widget.parentWidget());
}

/// Moves bars and panes of a frame, or the borders between them.
bool IsFramePart(const QWidget& widget) {
    // The main window itself gets the press on a separator between its panes, and the tab bars of
    // stacked panes are its direct children.
    return qobject_cast<const QMainWindow*>(&widget) || qobject_cast<const QToolBar*>(&widget) ||
           qobject_cast<const QDockWidget*>(&widget) ||
           (qobject_cast<const QTabBar*>(&widget) &&
            qobject_cast<const QMainWindow*>(widget.parentWidget()));
}

bool IsModifierKey(int key) {
    return key == Qt::Key_Control || key == Qt::Key_Shift || key == Qt::Key_Alt;
}

/// Remembers what the pressed widget was like.
class WidgetDrags : public QObject {
public:
    static WidgetDrags& Instance() {
        static QPointer<WidgetDrags> drags; // goes with the application
        if (!drags) drags = new WidgetDrags;
        return *drags;
    }

    bool IsDragged() const {
        // The pointer becomes null when the widget is deleted, which ends the drag as well.
        if (!m_widget || m_bTakenBack || !IsButtonDown()) return false;
        if (const LitIDraggedWidget* const owner = FindDragOwner(*m_widget))
            return owner->IsDragged();
        if (const auto* const slider = qobject_cast<const QAbstractSlider*>(m_widget))
            return slider->isSliderDown();
        // For a border the held button is enough. A bar or pane counts only once the layout
        // differs from the one saved at the press, so a mere click on it is no drag.
        return IsBorder(*m_widget) || (m_frame && m_frame->saveState() != m_layout);
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        // What Send makes passes through this filter too. Without this line the release from
        // TakeBack would be swallowed below and never reach the widget.
        if (m_bSending) return false;
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            if (auto* const widget = qobject_cast<QWidget*>(receiver))
                OnPress(*widget, static_cast<QMouseEvent&>(*event));
            return false;
        case QEvent::MouseMove:
            return receiver == m_widget && m_bTakenBack &&
                   static_cast<QMouseEvent*>(event)->buttons() & Qt::LeftButton;
        case QEvent::MouseButtonRelease:
            if (receiver != m_widget ||
                static_cast<QMouseEvent*>(event)->button() != Qt::LeftButton)
                return false;
            m_widget = nullptr;
            // After a drag was taken back the widget has already had its release, so the real one
            // is swallowed and the flag cleared. An ordinary release passes.
            return std::exchange(m_bTakenBack, false);
        case QEvent::KeyPress:
        case QEvent::KeyRelease: {
            const int key = static_cast<QKeyEvent*>(event)->key();
            // Keys come to the window object before the toolkit hands them to a widget, so it is
            // enough to stop them there.
            if (!receiver->isWindowType() || IsModifierKey(key) || !IsDragged()) return false;
            if (key == Qt::Key_Escape && event->type() == QEvent::KeyPress) TakeBack();
            return true;
        }
        case QEvent::ContextMenu:
            // The menu would get the release.
            return m_bPressedInFrame && IsButtonDown();
        default:
            return false;
        }
    }

private:
    WidgetDrags() : QObject(qApp) { qApp->installEventFilter(this); }

    /// The release may have gone to a dialog or to another program.
    static bool IsButtonDown() { return QGuiApplication::mouseButtons() & Qt::LeftButton; }

    // A press that a widget refuses goes on to the one around it.
    void OnPress(QWidget& widget, const QMouseEvent& press) {
        if (press.button() != Qt::LeftButton) return;
        // When a refused press reaches the parent, the parent replaces the child here, or leaves
        // nothing recorded if it can't be dragged.
        m_widget = nullptr;
        m_bTakenBack = false;
        CLitFrameWnd* const frame = dynamic_cast<CLitFrameWnd*>(&widget)
                                        ? static_cast<CLitFrameWnd*>(&widget)
                                        : CLitFrameWnd::FindAbove(&widget);
        // Other windows belong to the program around the player.
        m_bPressedInFrame = frame;
        if (!frame) return;
        const auto* const slider = qobject_cast<const QAbstractSlider*>(&widget);
        const bool isFramePart = IsFramePart(widget);
        if (!slider && !isFramePart && !IsBorder(widget) && !FindDragOwner(widget)) return;
        m_widget = &widget;
        m_point = press.position();
        m_globalPoint = press.globalPosition();
        m_nValue = slider ? slider->value() : 0;
        // Set for parts of the frame only; IsDragged and TakeBack tell by it whether there is a
        // layout to compare or restore.
        m_frame = isFramePart ? frame : nullptr;
        m_layout = isFramePart ? frame->saveState() : QByteArray();
    }

    void TakeBack() {
        // Comes first, so that IsDragged is already false for whoever reacts to the steps below.
        m_bTakenBack = true;
        if (LitIDraggedWidget* const owner = FindDragOwner(*m_widget))
            owner->TakeBackDrag();
        else if (auto* const slider = qobject_cast<QAbstractSlider*>(m_widget))
            slider->setSliderPosition(m_nValue);
        else if (IsBorder(*m_widget))
            Send(QEvent::MouseMove, m_point);
        // Beside the widget it is no click.
        constexpr QPointF OUTSIDE(-1000, -1000);
        // The steps above may have deleted the widget.
        if (m_widget) Send(QEvent::MouseButtonRelease, m_frame ? m_point : OUTSIDE);
        // Comes after the release, since that ends the move in the toolkit and may still settle
        // the part in a new place.
        if (m_frame) m_frame->restoreState(m_layout);
    }

    void Send(QEvent::Type type, const QPointF& point) {
        const bool isRelease = type == QEvent::MouseButtonRelease;
        // The screen point shifts as far as the local one: after a press at (5, 5), which was
        // (105, 205) on the screen, a release at (-1000, -1000) gets (-900, -800). A move carries
        // the left button as held, a release as the one let go.
        QMouseEvent event(type, point, m_globalPoint + point - m_point,
                          isRelease ? Qt::LeftButton : Qt::NoButton,
                          isRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
        const QScopedValueRollback sending(m_bSending, true);
        QCoreApplication::sendEvent(m_widget, &event);
    }

    QPointer<QWidget> m_widget;
    QPointF m_point, m_globalPoint;
    int m_nValue = 0;
    QPointer<CLitFrameWnd> m_frame;
    QByteArray m_layout;
    bool m_bTakenBack = false;
    bool m_bPressedInFrame = false;
    bool m_bSending = false;
};

} // namespace

// Creating the instance is enough, as its constructor installs the filter. The application object
// must exist by then.
void LitTakeBackWidgetDrags() { WidgetDrags::Instance(); }

bool LitIsWidgetDragged() { return WidgetDrags::Instance().IsDragged(); }
