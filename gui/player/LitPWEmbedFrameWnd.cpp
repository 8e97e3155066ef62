#include "gui/player/LitPWEmbedFrameWnd.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/measurements/base/LitChangedParts.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/viewport/LitViewport.h"
#include "gui/controls/frame/LitSizingControlBar.h"
#include "gui/controls/frame/LitStyle.h"
#include "gui/player/LitKeyTarget.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Embedding.h"
#include "platform/Input.h"
#include "platform/Prompts.h"
#include "platform/Timers.h"

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QEventLoopLocker>
#include <QKeyEvent>
#include <QLayout>
#include <QMenu>
#include <QScopedValueRollback>
#include <QSessionManager>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr int RETIRE_PERIOD = 10; // ms

std::vector<CLitPWEmbedFrameWnd*>& GetRetired() {
    static std::vector<CLitPWEmbedFrameWnd*> frames;
    return frames;
}

/// Also panes that float.
bool IsDialog(const QWidget& widget) {
    const Qt::WindowType type = widget.windowType();
    return widget.isWindow() && type != Qt::Popup && type != Qt::ToolTip;
}

/// Whoever works in the frame means its document, also where they find nothing to do.
bool IsEditKey(const QKeyEvent& key) {
    constexpr QKeySequence::StandardKey KEYS[] = {QKeySequence::Undo,  QKeySequence::Redo,
                                                  QKeySequence::Cut,   QKeySequence::Copy,
                                                  QKeySequence::Paste, QKeySequence::SelectAll};
    return std::ranges::any_of(KEYS, [&key](auto edit) { return key.matches(edit); });
}

} // namespace

CLitPWEmbedFrameWnd::CLitPWEmbedFrameWnd() {
    platform::addGuest(*this);
    // The host says how large it is, also when that is too small for the bars.
    layout()->setSizeConstraint(QLayout::SetNoConstraint);
}

CLitPWEmbedFrameWnd::~CLitPWEmbedFrameWnd() {
    // The host has ended, or has taken its window away, before anybody could be asked.
    if (!IsOpening() && HasUserWork()) GetView()->KeepUnsavedWork();
    std::erase(GetRetired(), this);
}

void CLitPWEmbedFrameWnd::Create() {
    CLitPWFrameWnd::Create();
    GetCommands().LoadAccelerators(GetAccelerators(), false);
    // The user logs off or shuts the computer down. When the host ends, the desktop no longer waits
    // for an answer.
    connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& session) {
        if (IsOpening() || !HasUserWork()) return;
        if (!m_bOffersToSave && session.allowsInteraction()) {
            if (!MayClose()) session.cancel();
            return;
        }
        if (!GetView()->KeepUnsavedWork().isEmpty()) m_bHasUser = false;
    });
}

bool CLitPWEmbedFrameWnd::Embed(std::uintptr_t hostWindow, const QRect& place) {
    m_embedding = platform::Embedding::create(*this, hostWindow, place);
    return m_embedding != nullptr;
}

void CLitPWEmbedFrameWnd::SetPlace(const QRect& place) {
    if (m_embedding) m_embedding->setPlace(place);
}

void CLitPWEmbedFrameWnd::MakeRoomForView() {
    m_bPanesAside = false;
    const auto panes = findChildren<CLitSizingControlBar*>(Qt::FindDirectChildrenOnly);
    for (CLitSizingControlBar* const pane : panes) {
        if (pane->isHidden() || pane->isFloating()) continue;
        const bool isBeside =
            dockWidgetArea(pane) & (Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
        const QSize needed = layout()->totalMinimumSize();
        if (isBeside ? needed.width() <= width() : needed.height() <= height()) continue;
        pane->hide();
        m_bPanesAside = true;
    }
}

void CLitPWEmbedFrameWnd::resizeEvent(QResizeEvent* event) {
    CLitPWFrameWnd::resizeEvent(event);
    // They come back as soon as there is room.
    if (m_bPanesAside)
        ReshowBars();
    else
        MakeRoomForView();
}

void CLitPWEmbedFrameWnd::showEvent(QShowEvent* event) {
    CLitPWFrameWnd::showEvent(event);
    if (!m_embedding || IsEmbedded()) WakeWindows();
    if (m_bTellsWhenShown && IsDocumentRead()) TellOfFormerSizes();
}

void CLitPWEmbedFrameWnd::hideEvent(QHideEvent* event) {
    CLitPWFrameWnd::hideEvent(event);
    if (!event->spontaneous() && (!m_embedding || IsEmbedded())) RestWindows();
}

void CLitPWEmbedFrameWnd::RestWindows() {
    for (QWidget* const window : findChildren<QWidget*>()) {
        if (!IsDialog(*window) || !window->isVisible() || window->isModal()) continue;
        m_restingWindows.emplace_back(window);
        window->hide();
        // The frame shows its panes again when a script brings parts.
        window->setAttribute(Qt::WA_DontShowOnScreen);
    }
}

void CLitPWEmbedFrameWnd::WakeWindows() {
    for (const QPointer<QWidget>& window : std::exchange(m_restingWindows, {})) {
        if (!window) continue;
        window->hide();
        window->setAttribute(Qt::WA_DontShowOnScreen, false);
        // Whoever turns the host's pages goes on with its keys. The widget's own attribute is read
        // only when its window is made. A pane may have been docked meanwhile.
        const auto setQuiet = [&window](bool on) {
            if (QWindow* const handle = window->windowHandle())
                handle->setProperty("_q_showWithoutActivating", on);
        };
        setQuiet(true);
        window->show();
        setQuiet(window->testAttribute(Qt::WA_ShowWithoutActivating));
    }
}

void CLitPWEmbedFrameWnd::keyPressEvent(QKeyEvent* event) { event->accept(); }

bool CLitPWEmbedFrameWnd::IsEmbedded() const { return m_embedding && m_embedding->isInHost(); }

void CLitPWEmbedFrameWnd::Detach() {
    if (m_embedding) m_embedding->leave();
}

// A document never takes the keyboard from the host, but keeps what the one before it had.
void CLitPWEmbedFrameWnd::OpenDocument(const QString& path) {
    m_bHadKeyboard = m_embedding && m_embedding->hasKeyboard();
    m_bAsksNobody = false;
    CLitPWFrameWnd::OpenDocument(path);
}

void CLitPWEmbedFrameWnd::FollowLink(const QString& path, bool byUser) {
    CLitPWFrameWnd::FollowLink(path);
    m_bAsksNobody = !byUser && (!m_bHasUser || IsCopy(path));
}

void CLitPWEmbedFrameWnd::OnCopySaved(const QString& path) { m_copy = LitGetRealPath(path); }

bool CLitPWEmbedFrameWnd::IsCopy(const QString& path) const {
    return !m_copy.isEmpty() && LitGetRealPath(path) == m_copy;
}

void CLitPWEmbedFrameWnd::OnWorkReplaced() {
    if (m_bHasUser && !IsCopy(GetDocumentPath())) OfferToSaveLast();
}

bool CLitPWEmbedFrameWnd::MayReplaceAnimation() {
    // The host wants it, and there is no way back to the shown view as it is now.
    GetView()->TakeIntoViewUnasked();
    return true;
}

bool CLitPWEmbedFrameWnd::MayClose() {
    if (m_bDesktopEnds) return true;
    // People see what they are asked about, also where the host has turned to another page.
    const QPointer<QWidget> host = parentWidget();
    const bool isAside = host && host->isHidden() && HasUnsavedWork();
    if (isAside) {
        host->show();
        host->raise();
    }
    const bool mayClose = OfferToSave();
    if (isAside && host) host->hide();
    if (mayClose) m_bHasUser = false;
    return mayClose;
}

void CLitPWEmbedFrameWnd::OnDocumentOpened() {
    // Not for a former one that is back.
    if (IsDocumentRead() || !HasDocument()) m_bHasUser = false;
    if (std::exchange(m_bHadKeyboard, false) && GetView()) GetView()->TakeFocus();
    if (!IsDocumentRead()) return;
    delete m_sizesMessage;
    TellOfFormerSizes();
}

void CLitPWEmbedFrameWnd::TellOfFormerSizes() {
    m_bTellsWhenShown = !isVisible();
    if (m_bTellsWhenShown) return;
    const QStringList news = FindFormerSizes(*GetVornic(), m_toldSizes[GetDocumentPath()]);
    if (news.isEmpty()) return;
    // It may still be open when parts are loaded.
    if (!m_sizesMessage) m_formerSizes.clear();
    m_formerSizes << news;
    delete m_sizesMessage;
    m_sizesMessage = platform::tellBeside(*this, DescribeFormerSizes(m_formerSizes));
}

void CLitPWEmbedFrameWnd::Retire() {
    Detach();
    ForgetWaitingDocument();
    // With the application object, when no event loop has come to it until then.
    static const bool isRegistered = (qAddPostRoutine(&DeleteRetired), true);
    Q_UNUSED(isRegistered);
    GetRetired().push_back(this);
    DeleteWhenIdle();
}

void CLitPWEmbedFrameWnd::PrepareOffer() {
    m_bOffersToSave = HasUserWork();
    if (m_bOffersToSave && QGuiApplication::quitOnLastWindowClosed())
        m_hostStays = std::make_unique<QEventLoopLocker>();
}

void CLitPWEmbedFrameWnd::RetireWithOffer() {
    PrepareOffer();
    // After the host's event loop nothing comes later.
    if (m_bOffersToSave && !IsInUse() && QThread::currentThread()->loopLevel() == 0) {
        if (CLitKKeyframer* const keyframer = GetVornic()->GetKeyframer()) keyframer->Stop();
        Detach();
        EndOffer();
    }
    Retire();
}

void CLitPWEmbedFrameWnd::OfferLater() {
    if (m_bOffersToSave) return;
    PrepareOffer();
    OfferWhenIdle();
}

void CLitPWEmbedFrameWnd::OfferWhenIdle() {
    if (!m_bOffersToSave) return;
    QTimer::singleShot(RETIRE_PERIOD, this, [this] {
        if (IsIdle() && m_bOffersToSave)
            EndOffer();
        else
            OfferWhenIdle();
    });
}

void CLitPWEmbedFrameWnd::EndOffer() {
    if (!IsEmbedded()) {
        OfferToSaveLast();
        m_bHasUser = false;
    }
    m_bOffersToSave = false;
    m_hostStays.reset();
}

void CLitPWEmbedFrameWnd::OnDocumentSaved(const QString& path) {
    CLitPWFrameWnd::OnDocumentSaved(path);
    if (!m_bOffersToSave) return;
    const QString file = LitGetRealPath(path);
    for (QWidget* const widget : QApplication::allWidgets()) {
        auto* const frame = dynamic_cast<CLitPWEmbedFrameWnd*>(widget);
        if (frame && frame->IsEmbedded() && !frame->IsDocumentAwaited() &&
            LitGetRealPath(frame->GetDocumentPath()) == file && !frame->HasUnsavedChanges())
            frame->OpenDocument(frame->GetDocumentPath());
    }
}

bool CLitPWEmbedFrameWnd::IsOfferOpen() {
    return std::ranges::any_of(GetRetired(), &CLitPWEmbedFrameWnd::m_bOffersToSave);
}

bool CLitPWEmbedFrameWnd::IsIdle() const {
    return !IsInUse() && QThread::currentThread()->loopLevel() <= 1;
}

void CLitPWEmbedFrameWnd::DeleteWhenIdle() {
    if (CLitKKeyframer* const keyframer = GetVornic() ? GetVornic()->GetKeyframer() : nullptr)
        keyframer->Stop();
    for (QWidget* const window : findChildren<QWidget*>())
        if (window->isWindow() && window->isVisible()) window->close();
    platform::callLater(this, [this, wasIdle = IsIdle()] {
        if (!wasIdle || !IsIdle()) {
            QTimer::singleShot(RETIRE_PERIOD, this, &CLitPWEmbedFrameWnd::DeleteWhenIdle);
            return;
        }
        if (m_bOffersToSave) EndOffer();
        delete this;
    });
}

void CLitPWEmbedFrameWnd::DeleteRetired() {
    while (!GetRetired().empty())
        delete GetRetired().back();
}

// A field in which the user types has a use of its own for many keys.
bool CLitPWEmbedFrameWnd::TakesAccelerator(QObject& receiver, QKeyEvent& event) {
    const int command = GetCommands().FindAccelerator(event);
    if (!command) return false;
    QAction& action = *GetCommands().GetAction(command);
    GetCommands().UpdateState(action);
    // The host's own command is meant, unless there is only nothing to undo or to copy here.
    if (!action.isEnabled() && !IsEditKey(event)) return false;
    const QScopedValueRollback asking(m_bAskingReceiver, true);
    event.ignore();
    QCoreApplication::sendEvent(&receiver, &event);
    m_bKeyIsTyped = event.isAccepted();
    // In either case it isn't for the host's shortcuts: the key itself comes next.
    event.accept();
    return true;
}

bool CLitPWEmbedFrameWnd::RunAccelerator(const QKeyEvent& event) {
    if (std::exchange(m_bKeyIsTyped, false)) return false;
    const int command = GetCommands().FindAccelerator(event);
    return command && GetCommands().Run(command);
}

bool CLitPWEmbedFrameWnd::IsKeyOfModel(const QObject& receiver, const QKeyEvent& key) const {
    if (IsEditKey(key)) return true;
    if (FindKeyTarget(*this, receiver, key) == LitKeyTarget::LIT_FOCUS) return false;
    const bool isCommand =
        key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const bool isArrow = key.key() >= Qt::Key_Left && key.key() <= Qt::Key_Down;
    // Characters, and keys for moving and editing, come before the function keys.
    return isArrow || (!isCommand && (key.key() <= Qt::Key_PageDown || key.key() == Qt::Key_F2));
}

// A click on a bar takes the keyboard from the host and gives it to no field: it is the view's.
void CLitPWEmbedFrameWnd::TakeKeyboard() {
    const QWidget* const focus = QApplication::focusWidget();
    if (IsBehindDialog(*this)) return;
    if (GetView() && (!focus || !isAncestorOf(focus))) GetView()->TakeFocus();
}

void CLitPWEmbedFrameWnd::KeepPlace() {
    if (GetView() && !window()->isActiveWindow()) GetView()->setFocus();
}

bool CLitPWEmbedFrameWnd::eventFilter(QObject* object, QEvent* event) {
    if (m_bAskingReceiver) return CLitPWFrameWnd::eventFilter(object, event);
    // Of two quick clicks a widget gets the second one only as a double click, also when the first
    // one was for the document before.
    if ((event->type() == QEvent::MouseButtonPress ||
         event->type() == QEvent::MouseButtonDblClick || event->type() == QEvent::KeyPress) &&
        (!m_bHasUser || !m_copy.isEmpty()) && platform::isInputFor(*this, *object, *event)) {
        m_bHasUser = true;
        m_copy.clear();
    }
    const bool isInDialog = IsBehindDialog(*this);
    switch (event->type()) {
    case QEvent::Quit:
        m_bDesktopEnds |= event->spontaneous();
        break;
    case QEvent::Polish:
        if (auto* const widget = qobject_cast<QWidget*>(object);
            widget && platform::isInputFor(*this, *object, *event))
            CLitStyle::Install(*widget);
        break;
    case QEvent::Show:
    case QEvent::Hide:
    case QEvent::WindowDeactivate:
        if (auto* const dialog = qobject_cast<QWidget*>(object);
            m_embedding && (IsEmbedded() || m_bOffersToSave) && dialog && dialog != this &&
            IsDialog(*dialog) && platform::isInputFor(*this, *object, *event) &&
            dialog->parentWidget()->window() == window()) {
            // One that a dialog or a floating pane has opened gives the keyboard back to that.
            if (event->type() == QEvent::Show)
                m_embedding->addDialog(*dialog);
            else if (dialog->isHidden() &&
                     (event->type() == QEvent::WindowDeactivate || dialog->isActiveWindow()))
                m_embedding->expectKeyboard();
        }
        break;
    case QEvent::FocusOut:
        if (parentWidget() && GetView() && object == GetView()->GetViewport()->GetWindow())
            platform::callLater(this, [this] { KeepPlace(); });
        break;
    case QEvent::ShortcutOverride:
        if (isInDialog || !platform::isInputFor(*this, *object, *event)) break;
        if (TakesAccelerator(*object, *static_cast<QKeyEvent*>(event))) return true;
        if (IsKeyOfModel(*object, *static_cast<QKeyEvent*>(event))) {
            event->accept();
            return true;
        }
        break;
    case QEvent::KeyPress:
        if (!isInDialog && object->isWindowType() && platform::isInputFor(*this, *object, *event) &&
            RunAccelerator(*static_cast<QKeyEvent*>(event)))
            return true;
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (isInDialog || !platform::isInputFor(*this, *object, *event)) break;
        if (m_embedding) m_embedding->takeKeyboard(*object);
        if (auto* const widget = qobject_cast<QWidget*>(object);
            widget && widget->window() == window())
            platform::callLater(this, [this] { TakeKeyboard(); });
        break;
    default:
        break;
    }
    return CLitPWFrameWnd::eventFilter(object, event);
}
