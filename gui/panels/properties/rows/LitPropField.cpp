/*
 * Lets a row's text be edited and hands it over only when the user meant a change. m_shown holds
 * the row's text: Revert returns to it, and Commit compares with it what was typed. Return and
 * Escape set m_bConfirmed before they give the focus back to the view, and Commit uses it up.
 */
#include "gui/panels/properties/rows/LitPropField.h"

#include "Fennix/services/LitClipboard.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QAbstractItemView>
#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>

#include <limits>
#include <utility>

LitPropField::LitPropField(std::function<void(const QString&)> onCommit)
    : m_onCommit(std::move(onCommit)) {
    setFrame(false);
    setMaxLength(std::numeric_limits<int>::max());
    setMinimumWidth(1);
    m_onFinished = [this] { Commit(); };
    // Keys and two menus copy.
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, [this] { OnCopied(); });
}

// The same text leaves what is being typed alone.
void LitPropField::ShowText(const std::optional<QString>& text) {
    if (std::exchange(m_shown, text) != text) Revert();
}

void LitPropField::Revert() {
    setText(m_shown.value_or(QString()));
    setCursorPosition(0);
}

void LitPropField::OnCopied() {
    if (!m_bNumber || !hasFocus() || !QGuiApplication::clipboard()->ownsClipboard()) return;
    const QString copied = selectedText(), number = GetCopiedNumber(copied);
    // Setting the clipboard leads back here, but then its text is no longer the selected one,
    // which ends it.
    if (number != copied && GetClipboardText() == copied) SetClipboardText(number);
}

void LitPropField::Commit() {
    const QString typed = GetTypedLine(*this);
    // Used up at once, so that it holds for one commit only.
    const bool isConfirmed = std::exchange(m_bConfirmed, false);
    // A number may be shown rounded: only who confirms it means it as it stands there.
    const bool isMeant = isModified() && (isConfirmed || typed != m_shown.value_or(QString()));
    // The row shows the value that it makes of the text.
    Revert();
    if (isMeant) m_onCommit(typed);
}

bool LitPropField::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride ||
        static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape)
        return CLitPropListEdit::event(event);
    // Claimed, so that Escape arrives as a key press instead of setting off a shortcut.
    event->accept();
    return true;
}

void LitPropField::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    if (key != Qt::Key_Escape && key != Qt::Key_Return && key != Qt::Key_Enter)
        return CLitPropListEdit::keyPressEvent(event);
    // setText clears the modified mark, so Commit finds nothing to hand over.
    if (key == Qt::Key_Escape) Revert();
    m_bConfirmed = key != Qt::Key_Escape;
    for (QWidget* above = parentWidget(); above; above = above->parentWidget())
        if (qobject_cast<QAbstractItemView*>(above)) return above->setFocus();
}
