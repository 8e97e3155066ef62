/*
 * Hosts a native OpenGL window inside a widget and connects it with a viewport. Create builds the
 * surface and its container, which stays hidden until ShowDocument. From then on the surface turns
 * the toolkit's events into viewport calls, with positions and sizes converted to device pixels,
 * while the outer widget lays out the container and paints what lies around it. Both sides share
 * the owner's viewport pointer, which the destructor clears before it deletes the surface, and the
 * flags for double clicks and the keyboard.
 */
#include "gui/player/LitOGLWnd.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitSpaceMouse.h"
#include "platform/Input.h"
#include "platform/KeyNames.h"

#include <QApplication>
#include <QDropEvent>
#include <QFocusEvent>
#include <QMimeData>
#include <QPainter>
#include <QWindow>

/// Something hangs on the pointer that Escape takes back.
static bool HasDrag(const CLitViewport& viewport) {
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    return (viewport.IsInspectorActive() && viewport.GetInspector()->IsDragging()) ||
           (viewport.GetInteractionMode() == LitViewportMode::LIT_SELECT && selections &&
            selections->IsInteracting());
}

/// Keys that switch or start something do so once, however long they are held. Those that move or
/// type go on.
static bool IsSwitch(const CLitViewport& viewport, int key) {
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    // During text editing no key counts as a switch, so a held D types a row of letters; otherwise
    // it acts once.
    return !(selections && selections->GetTextEditing()) &&
           (key == Qt::Key_Space || key == Qt::Key_Return || key == Qt::Key_Enter ||
            (key >= Qt::Key_A && key <= Qt::Key_Z));
}

// The native window that the viewport draws in.
class CLitOGLWnd::Surface : public QWindow {
public:
    explicit Surface(CLitOGLWnd& owner) : m_owner(owner) {
        setSurfaceType(QSurface::OpenGLSurface);
    }

protected:
    bool event(QEvent* event) override {
        switch (event->type()) {
        case QEvent::DragEnter:
        case QEvent::DragMove:
            // A drag without local files is consumed but not accepted, so the pointer shows that
            // it can't be dropped here.
            if (auto* const drag = static_cast<QDropEvent*>(event);
                !GetDraggedFiles(drag->mimeData()).isEmpty())
                drag->acceptProposedAction();
            return true;
        case QEvent::Drop: {
            auto* const drop = static_cast<QDropEvent*>(event);
            const QStringList paths = GetDraggedFiles(drop->mimeData());
            if (paths.isEmpty() || !m_owner.m_onDrop) return true;
            drop->acceptProposedAction();
            // Who drops something has finished typing.
            if (const CLitKSelectionManager* const selections =
                    m_owner.m_viewport ? m_owner.m_viewport->GetSelectionManager() : nullptr)
                if (CLitITextEditing* const text = selections->GetTextEditing())
                    text->ValidateTextEdit();
            m_owner.m_onDrop(paths);
            return true;
        }
        case QEvent::Enter:
            if (m_owner.m_viewport) m_owner.m_viewport->UpdateCursor();
            break;
        case QEvent::Leave:
            if (m_owner.m_viewport) m_owner.m_viewport->OnMouseLeave();
            break;
        case QEvent::WindowBlocked:
            // By a message. A picture that is being saved may have given the viewport another size.
            if (m_owner.m_viewport) m_owner.ResizeViewport(size());
            break;
        default:
            break;
        }
        return QWindow::event(event);
    }

    void exposeEvent(QExposeEvent*) override {
        // Expose events also come when the window gets hidden, and then there is nothing to paint
        // on.
        if (isExposed() && m_owner.m_viewport) m_owner.m_viewport->OnPaint();
    }

    void resizeEvent(QResizeEvent*) override {
        if (m_owner.m_viewport) m_owner.ResizeViewport(size());
    }

    void focusInEvent(QFocusEvent*) override {
        if (m_owner.m_viewport) m_owner.m_viewport->OnSetFocus();
        m_owner.m_bHadKeyboard = true;
        m_owner.OnFocusChanged(true);
    }

    void focusOutEvent(QFocusEvent*) override { m_owner.OnFocusChanged(false); }

    void keyPressEvent(QKeyEvent* event) override {
        if (!m_owner.m_viewport) return;
        // A reference of its own keeps the viewport alive until the handler ends, even if the key
        // makes the owner let go of it. The mouse handlers do the same.
        const LitRef<CLitViewport> viewport = m_owner.m_viewport;
        // At once: the button may be let go before the key.
        if (event->key() == Qt::Key_Escape && HasDrag(*viewport))
            return viewport->OnKeyUp(Qt::Key_Escape);
        // While a key is held, each repetition ends and begins in the same moment, which the
        // toolkit doesn't notice when the second half comes late. Another key may begin then, too.
        const bool isRepeated = event->isAutoRepeat() ||
                                (event->timestamp() != 0 && event->timestamp() == m_nReleaseTime &&
                                 event->nativeScanCode() == m_nReleasedKey);
        // An Escape that ended a drag has returned above without setting this flag, so its release
        // is ignored and doesn't end something else as well.
        m_bEscapePressed |= event->key() == Qt::Key_Escape && !isRepeated;
        const int key = platform::commandKey(*event);
        if (isRepeated && IsSwitch(*viewport, key)) return;
        if (key != Qt::Key_Control && key != Qt::Key_Shift && key != Qt::Key_Alt)
            viewport->TrackModifierKeys(event->modifiers());
        // The viewport gets a key twice: first as a command key, then as the text it produces, if
        // any. Arrow keys, for example, have no text.
        viewport->OnKeyDown(key);
        if (!event->text().isEmpty()) viewport->OnChar(event->text());
    }

    void keyReleaseEvent(QKeyEvent* event) override {
        // Noted before any return, so that releases within a repetition count too. After a release
        // of scan code 38 at time 5000, a press of 38 at 5000 is a repetition, but a press of 40
        // at 5000 is a new key.
        m_nReleaseTime = event->timestamp();
        m_nReleasedKey = event->nativeScanCode();
        if (!m_owner.m_viewport || event->isAutoRepeat()) return;
        // A press that closed a dialog or a menu wasn't for the view, which has the keyboard since.
        if (event->key() == Qt::Key_Escape && !std::exchange(m_bEscapePressed, false)) return;
        m_owner.m_viewport->OnKeyUp(platform::commandKey(*event));
    }

    void mousePressEvent(QMouseEvent* event) override {
        requestActivate();
        if (!m_owner.m_viewport) return;
        const LitRef<CLitViewport> viewport = m_owner.m_viewport;
        const LitMouse mouse = GetMouse(*event);
        switch (event->button()) {
        case Qt::LeftButton:
            // On a double click the toolkit sends the second press with this flag, then the double
            // click event, then the release.
            viewport->OnLButtonDown(mouse, event->flags() & Qt::MouseEventCreatedDoubleClick);
            break;
        case Qt::MiddleButton:
            viewport->OnMButtonDown(mouse);
            break;
        case Qt::RightButton:
            // When the text menu takes the press, the viewport hears nothing of it, though the
            // release still reaches it.
            if (!m_owner.ShowTextMenu(mouse.m_point)) viewport->OnRButtonDown(mouse);
            break;
        default:
            break;
        }
    }

    void mouseReleaseEvent(QMouseEvent* event) override {
        if (!m_owner.m_viewport) return;
        const LitRef<CLitViewport> viewport = m_owner.m_viewport;
        const LitMouse mouse = GetMouse(*event);
        switch (event->button()) {
        case Qt::LeftButton:
            // Reading the flag also clears it, so a double click counts for one release only and
            // the next single click starts afresh.
            CLitUICommands(viewport.get(), m_owner.GetVornic())
                .OnLButtonUp(std::exchange(m_owner.m_bDoubleClick, false), mouse);
            break;
        case Qt::MiddleButton:
            viewport->OnMButtonUp(mouse);
            break;
        case Qt::RightButton:
            viewport->OnRButtonUp(mouse);
            break;
        default:
            break;
        }
    }

    void mouseDoubleClickEvent(QMouseEvent* event) override {
        if (!m_owner.m_viewport) return;
        const LitRef<CLitViewport> viewport = m_owner.m_viewport;
        const LitMouse mouse = GetMouse(*event);
        // The answer is kept for the release that follows, where the click is completed.
        if (event->button() == Qt::LeftButton)
            m_owner.m_bDoubleClick = viewport->OnLButtonDblClk(mouse);
        else
            viewport->OnOtherButtonDblClk(mouse);
    }

    void mouseMoveEvent(QMouseEvent* event) override {
        const LitRef<CLitViewport> viewport = m_owner.m_viewport;
        if (viewport) viewport->OnMouseMove(GetMouse(*event));
    }

    void wheelEvent(QWheelEvent* event) override {
        const LitRef<CLitViewport> viewport = m_owner.m_viewport;
        // While Alt is held, some window systems report the wheel as if it turned sideways.
        const QPoint turn = event->angleDelta();
        // With Alt held, a turn of (120, 0) is read as 120. Without Alt the same turn gives 0 and
        // is dropped, so sideways scrolling does nothing.
        const bool isTransposed = event->modifiers() & Qt::AltModifier && !turn.y();
        const int delta = isTransposed ? turn.x() : turn.y();
        if (viewport && delta)
            viewport->OnMouseWheel({(event->position() * devicePixelRatio()).toPoint(),
                                    event->buttons(), event->modifiers()},
                                   delta);
        event->accept();
    }

private:
    // Events come in logical pixels, the viewport counts device pixels: at a ratio of 1.5, (100.5,
    // 40) becomes (150.75, 60) and is rounded to (151, 60). The time is cut to 32 bits, so in
    // milliseconds it starts again from 0 after about 49.7 days.
    LitMouse GetMouse(const QMouseEvent& event) const {
        return {(event.position() * devicePixelRatio()).toPoint(), event.buttons(),
                event.modifiers(), std::uint32_t(event.timestamp())};
    }

    CLitOGLWnd& m_owner;
    // Set while an Escape whose press came here waits for its release.
    bool m_bEscapePressed = false;
    /// By the window system's clock.
    quint64 m_nReleaseTime = 0;
    /// Its place on the keyboard.
    quint32 m_nReleasedKey = 0;
};

// Links to anything but local files are left out, and null gives an empty list, so callers need to
// test only for emptiness.
QStringList GetDraggedFiles(const QMimeData* data) {
    QStringList files;
    if (!data) return files;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile()) files << url.toLocalFile();
    return files;
}

// Makes the viewport but no native window yet; that takes Create, so the methods used before it
// check for the container or surface.
CLitOGLWnd::CLitOGLWnd(QWidget* parent)
    : QWidget(parent),
      m_viewport(LitMake<CLitViewport>()),
      m_spaceMouse(std::make_unique<CLitSpaceMouse>(*m_viewport)) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // Programs of others draw their own edge around the player.
    if (!CLitAppInfo::Instance().IsEmbeddedControl()) setContentsMargins(1, 1, 1, 1);
    constexpr int KEYBOARD_WATCH_PERIOD = 20; // milliseconds
    m_keyboardWatch.setInterval(KEYBOARD_WATCH_PERIOD);
    m_keyboardWatch.callOnTimeout(this, &CLitOGLWnd::FollowKeyboard);
    // The watch doesn't run from the start: a change of focus starts it, and another change while
    // it runs begins its interval anew. The overload without arguments leaves the period at the
    // one set above.
    connect(qApp, &QGuiApplication::focusObjectChanged, &m_keyboardWatch,
            qOverload<>(&QTimer::start));
    AddViewCommands();
    AddFileCommands();
    AddToolCommands();
}

// The order matters. The space mouse was built on the viewport and goes first; then the viewport
// drops the layout handler, which captures this widget, and the surface it draws in. With the
// pointer cleared, events that arrive while the surface is deleted find no viewport to call.
CLitOGLWnd::~CLitOGLWnd() {
    m_spaceMouse.reset();
    m_viewport->OnDestroy();
    m_viewport->SetLayoutHandler({});
    m_viewport->SetRenderWindow(nullptr);
    m_viewport = nullptr;
    // Before the members that its events reach.
    delete m_pContainer;
}

bool CLitOGLWnd::Create() {
    m_pSurface = new Surface(*this);
    m_viewport->SetRenderWindow(m_pSurface);
    // The container takes ownership of the surface, so deleting the container deletes both.
    m_pContainer = QWidget::createWindowContainer(m_pSurface, this);
    platform::setContainer(*m_pSurface, *m_pContainer);
    m_pContainer->setFocusPolicy(Qt::StrongFocus);
    m_pContainer->setMinimumSize(64, 64);
    m_pContainer->hide();
    // A hidden window would get its native counterpart only when shown, but the context is needed
    // below, before ShowDocument.
    m_pSurface->create();
    m_viewport->SetLayoutHandler([this] {
        LayOut();
        update();
    });
    m_viewport->SetCommandHandler([this](CLitViewport::ViewCommand command) {
        // This command is carried out right here; the other two run through the frame's commands
        // and do nothing when there is no frame.
        if (command == CLitViewport::LIT_TOGGLE_PMI)
            CLitUICommands(m_viewport.get(), GetVornic()).TogglePmi();
        else if (CLitPWFrameWnd* const frame = GetFrame())
            frame->GetCommands().Run(command == CLitViewport::LIT_HIDE_SELECTION
                                         ? COMMAND_HIDE_SELECTION
                                         : COMMAND_TOGGLE_COLLABORATION);
    });
    LayOut();

    CLitRC* const context = m_viewport->GetRenderContext();
    if (!context || !context->IsValid()) return false;
    CLitVornic* const core = GetVornic();
    // A missing document is no failure: the view works, but isn't registered with a viewport
    // manager and the frame isn't told of it. Only an invalid context gives false.
    if (!core) return true;
    if (const LitCurrentRC current(context); current && core->GetSceneManager())
        core->GetSceneManager()->LogOpenGLInfo();
    if (core->GetViewportManager()) core->GetViewportManager()->AddViewport(m_viewport.get());
    // While the document is read.
    context->WarmUp();
    if (CLitPWFrameWnd* const frame = GetFrame()) frame->OnViewCreated();
    return true;
}

void CLitOGLWnd::ShowDocument() {
    if (m_pContainer) m_pContainer->show();
}

CLitPWFrameWnd* CLitOGLWnd::GetFrame() const {
    return dynamic_cast<CLitPWFrameWnd*>(CLitFrameWnd::FindAbove(this));
}

// Needs the container, so Create must have run. At a ratio of 2, a point 30 to the right of the
// container's corner gives 60.
QPoint CLitOGLWnd::ScreenToPixel(const QPoint& point) const {
    return m_pContainer->mapFromGlobal(point) * devicePixelRatio();
}

void CLitOGLWnd::TakeFocus() {
    // The container of a surface that has the keyboard would hand it to the next widget.
    if (m_pContainer && QGuiApplication::focusWindow() != m_pSurface) m_pContainer->setFocus();
    // Focus among widgets and the active native window are separate things; keys arrive at the
    // surface only when it is activated itself.
    if (m_pSurface) m_pSurface->requestActivate();
}

bool CLitOGLWnd::IsUnderPointer() const {
    const QPoint point = QCursor::pos();
    if (!m_pContainer || !m_pContainer->rect().contains(m_pContainer->mapFromGlobal(point)))
        return false;
    // A pane may float above.
    const QWidget* const top = QApplication::topLevelAt(point);
    // No top-level widget at that point counts as the view being there; only another window of
    // this program rules it out.
    return !top || top == window();
}

bool CLitOGLWnd::TakeKey(const QObject& receiver, QKeyEvent& event) {
    // False means that the key is on its way to the surface anyway, and sending it again would
    // handle it twice.
    if (!m_pSurface || &receiver == m_pSurface) return false;
    // The cast is needed because the surface's own event function is protected, while that of
    // QObject is public; the call still reaches the override.
    static_cast<QObject*>(m_pSurface)->event(&event);
    return true;
}

void CLitOGLWnd::LayOut() {
    if (!m_pContainer) return;
    // The viewport chooses the part of the area inside the margins that the picture takes, and the
    // rest is left for paintEvent to fill.
    m_pContainer->setGeometry(m_viewport->GetLetterboxRect(contentsRect()));
    // The window system tells the surface later, but a document may be loaded before.
    ResizeViewport(m_pContainer->size());
}

void CLitOGLWnd::ResizeViewport(const QSize& size) {
    const qreal ratio = devicePixelRatio();
    // At a ratio of 1.25, 801 by 600 becomes 1001 by 750, as 1001.25 is rounded.
    m_viewport->OnSize(qRound(size.width() * ratio), qRound(size.height() * ratio));
}

// Qt gives the keyboard back to the window's focus widget on activation, so the choice has to be
// made while the window is losing it. A pane that has the focus keeps it.
bool CLitOGLWnd::event(QEvent* event) {
    // When the window becomes active again, keys are still for the view, not for the first pane.
    if (event->type() == QEvent::WindowDeactivate && m_bHadKeyboard && !window()->focusWidget())
        setFocus();
    return QWidget::event(event);
}

void CLitOGLWnd::resizeEvent(QResizeEvent*) { LayOut(); }

void CLitOGLWnd::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const CLitVornic* const core = GetVornic();
    // Only the main viewport with a fixed aspect ratio has bars. The whole area is filled, as the
    // container covers the middle.
    if (core && core->GetMainViewport() == m_viewport && m_viewport->GetAspectRatio() > 0) {
        const CLitColor& colour = m_viewport->GetLetterboxColor();
        painter.fillRect(contentsRect(), QColor(colour.m_nRed, colour.m_nGreen, colour.m_nBlue));
    }
    // The two differ only if the constructor set margins, which leave room for this edge.
    if (contentsRect() != rect()) {
        painter.setPen(palette().color(QPalette::Mid));
        // A pen of one pixel draws right and bottom edges just outside the rectangle's size, so a
        // widget 100 wide needs 99 to keep its right edge visible.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}
