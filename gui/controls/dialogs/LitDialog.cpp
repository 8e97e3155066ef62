/*
 * Carries a dialog from its first showing to its closing. setVisible makes the controls on demand
 * through Create, showEvent and hideEvent bracket the time in which idle updates run, and accept
 * and reject check the locks before OnOK and OnCancel act. Members and controls exchange data
 * through UpdateData: to the controls after they are made, and back before OK closes the dialog.
 * The same class also serves as a page inside another window, where it has no placement of its own
 * and leaves keys to its surroundings.
 */
#include "gui/controls/dialogs/LitDialog.h"

#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitWindowState.h"
#include "platform/DialogTexts.h"
#include "platform/Embedding.h"
#include "platform/PlainPointer.h"
#include "platform/Timers.h"
#include "platform/WindowHold.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>
#include <QToolButton>

#include <utility>

void ToggleWindow(QWidget& window) {
    window.setVisible(!window.isVisible());
    // A window manager may do so after the window has been closed again.
    if (window.isVisible() && !platform::hasWindowManager()) window.activateWindow();
}

CLitDialog::CLitDialog(int templateId, QWidget* parent)
    : QDialog(parent), m_nTemplateId(templateId) {
    setWindowTitle(GetText(0));
}

QString CLitDialog::GetText(int control) const {
    return platform::text(platform::controlText(m_nTemplateId, control));
}

// Made at the first request and owned by the dialog as its child.
CLitCommands& CLitDialog::GetCommands() {
    if (!m_pCommands)
        m_pCommands = new CLitCommands(
            this, [this](int command, CLitUICommand* state) { return OnCmdMsg(command, state); });
    return *m_pCommands;
}

void CLitDialog::Create() {
    // The flag is set before OnInitDialog, so a showing from within it does not make the controls
    // twice. UpdateData also needs it, as it does nothing while the flag is false.
    if (std::exchange(m_bCreated, true)) return;
    OnInitDialog();
    UpdateData(false);
    // The name has to be set before the first showing, since the placement is restored only here.
    if (isWindow() && !m_strStateName.isEmpty()) RestoreWindowPlacement(*this, m_strStateName);
    platform::callLater(this, [this] { OnPostInitDialog(); });
}

int CLitDialog::DoModal() {
    // A widget that still holds the mouse, such as one in the middle of a drag, would take the
    // clicks meant for the dialog.
    if (QWidget* const grabber = QWidget::mouseGrabber()) grabber->releaseMouse();
    const platform::WindowHold hold(parentWidget());
    const platform::PlainPointer pointer;
    return exec() == Accepted ? LIT_ID_OK : LIT_ID_CANCEL;
}

void CLitDialog::setVisible(bool visible) {
    if (visible) Create();
    QDialog::setVisible(visible);
}

QDialogButtonBox* CLitDialog::CreateButtons(QDialogButtonBox::StandardButtons buttons) {
    auto* const box = new QDialogButtonBox(buttons, this);
    connect(box, &QDialogButtonBox::accepted, this, &CLitDialog::accept);
    connect(box, &QDialogButtonBox::rejected, this, &CLitDialog::reject);
    connect(box, &QDialogButtonBox::helpRequested, this, [this] { OnCommandHelp(); });
    // button() gives null for a button that was not asked for.
    if (QPushButton* const ok = box->button(QDialogButtonBox::Ok)) SetControlId(*ok, LIT_ID_OK);
    if (QPushButton* const cancel = box->button(QDialogButtonBox::Cancel))
        SetControlId(*cancel, LIT_ID_CANCEL);
    if (QPushButton* const help = box->button(QDialogButtonBox::Help)) {
        SetControlId(*help, LIT_ID_HELP);
        help->setEnabled(HasHelp());
    }
    return box;
}

void CLitDialog::accept() {
    if (!m_bLockClose && !m_bBlockOK) OnOK();
}

// Escape and the window's close button come here too, through QDialog, so m_bLockClose stops them
// as well.
void CLitDialog::reject() {
    if (!m_bLockClose) OnCancel();
}

void CLitDialog::OnOK() {
    if (m_bHideOnClose)
        hide();
    else if (UpdateData(true))
        QDialog::accept();
}

void CLitDialog::OnCancel() { m_bHideOnClose ? hide() : QDialog::reject(); }

void CLitDialog::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    OnWindowShown(this, true);
    // Beside its window, the keys of that one's commands work in the dialog, too.
    if (!isModal() && isWindow() && parentWidget()) addActions(parentWidget()->window()->actions());
    // A show event can come again without a hide event between, for instance when a minimized
    // window returns. Dropping the old connection first keeps OnIdleUpdate to one call each time.
    disconnect(m_idle);
    m_idle = connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock,
                     this, [this] { OnIdleUpdate(); });
    if (QWidget* const first = m_nInitialFocusId ? FindControl(*this, m_nInitialFocusId) : nullptr)
        first->setFocus();
}

void CLitDialog::hideEvent(QHideEvent* event) {
    QDialog::hideEvent(event);
    OnWindowShown(this, false);
    disconnect(m_idle);
    if (isWindow() && !m_strStateName.isEmpty()) SaveWindowPlacement(*this, m_strStateName);
}

void CLitDialog::keyPressEvent(QKeyEvent* event) {
    // If there is no help to open, F1 goes on like other keys.
    if (event->key() == Qt::Key_F1 && !event->modifiers() && OnCommandHelp()) return;
    // As a page it leaves Return and Escape to the window around it.
    if (!isWindow()) return event->ignore();
    // Return is for the button that has the keyboard, also for one that never is the default.
    const bool confirms = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    QWidget* const focus = focusWidget();
    // Without a focus widget both casts give null, and QDialog handles the key.
    if (confirms && (qobject_cast<QPushButton*>(focus) || qobject_cast<QToolButton*>(focus)))
        static_cast<QAbstractButton*>(focus)->click();
    else
        QDialog::keyPressEvent(event);
}
