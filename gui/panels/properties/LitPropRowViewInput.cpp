/*
 * Decides what keys, clicks, wheel turns and changes of focus do in the list and in the controls
 * laid over it. AdoptControl makes the list an event filter of a control, so the control's events
 * pass through eventFilter before it sees them; the list's own arrive in event, viewportEvent and
 * the key and mouse handlers. m_bAwaitsTyping and m_keys remember how the user came to the current
 * row, and WantsKey reads them to claim keys before a shortcut takes them. Dragging the column
 * border changes m_fNameShare, which TakeBackDrag restores from the value saved at the press.
 */
#include "gui/panels/properties/LitPropRowModel.h"
#include "gui/panels/properties/LitPropRowView.h"
#include "platform/Input.h"

#include <QApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QToolTip>

#include <cstdlib>
#include <utility>

// Keyboard, mouse and tool tips of the list and of the controls in it.

namespace {

// To either side: with the border at 200, positions 198 to 202 grab it.
constexpr int COLUMN_BORDER_REACH = 2;
constexpr int COLUMN_KEY_STEP = 5;
/// What a cell or a control needs beside its text.
constexpr int PROP_TEXT_MARGIN = 8;

/// Shows the text when it is cut off in that width.
void ShowCutOffText(const QHelpEvent& event, QWidget& window, const QString& text, int width) {
    // A text with a line break never fits. Otherwise 95 pixels of text need 95 + 8 = 103, which is
    // too much for a width of 100.
    const bool fits = text.isEmpty() ||
                      (!text.contains(u'\n') &&
                       window.fontMetrics().horizontalAdvance(text) + PROP_TEXT_MARGIN <= width);
    if (fits) return QToolTip::hideText();
    // Escaped, so that markup in a value is shown as it was typed; white-space:pre keeps lines
    // from being wrapped.
    QToolTip::showText(
        event.globalPos(),
        QStringLiteral("<p style='white-space:pre'>%1</p>").arg(text.toHtmlEscaped()), &window);
}

bool IsDropDownKey(const QKeyEvent& key) {
    return (key.key() == Qt::Key_F4 && !key.modifiers()) ||
           (key.key() == Qt::Key_Down && key.modifiers().testFlag(Qt::AltModifier));
}

} // namespace

void CLitPropRowView::AdoptControl(CLitPropRow& row) {
    QWidget* const control = row.GetControl();
    // This hides the control until RepositionRows shows it at its cell.
    control->setParent(viewport());
    // Not the list's, which may be that of the column border.
    if (!control->testAttribute(Qt::WA_SetCursor)) control->setCursor(Qt::ArrowCursor);
    QWidgetList parts = control->findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    parts << control;
    for (QWidget* const part : parts) {
        if (part->isWindow()) continue;
        part->setAccessibleName(row.GetLabel());
        // Tab doesn't stop at the parts: EditNextRow leads from row to row instead.
        if (part->focusPolicy() != Qt::NoFocus) part->setFocusPolicy(Qt::ClickFocus);
        part->installEventFilter(this);
    }
}

// isAncestorOf also holds for the control itself, but stops at windows, so a popup that a control
// opens is not taken for a part of it.
CLitPropRow* CLitPropRowView::FindRowOfControl(const QWidget* window) const {
    for (CLitPropRow* const row : GetShownRows())
        if (const QWidget* const control = row->GetControl();
            control && window && control->isAncestorOf(window))
            return row;
    return nullptr;
}

bool CLitPropRowView::IsEditing() const { return FindRowOfControl(QApplication::focusWidget()); }

bool CLitPropRowView::AwaitsTyping() const {
    const CLitPropRow* const row = GetCurrentRow();
    return m_bAwaitsTyping && !(row && row->IsGroup());
}

bool CLitPropRowView::eventFilter(QObject* object, QEvent* event) {
    const QEvent::Type type = event->type();
    const bool concerns = type == QEvent::FocusIn || type == QEvent::Wheel ||
                          type == QEvent::ToolTip || type == QEvent::KeyPress ||
                          type == QEvent::MouseButtonPress;
    auto* const part = qobject_cast<QWidget*>(object);
    // The reference keeps the row alive should the handling below replace the rows.
    const LitRef<CLitPropRow> row = concerns ? FindRowOfControl(part) : nullptr;
    if (!row) return QTreeView::eventFilter(object, event);

    switch (type) {
    case QEvent::FocusIn: {
        if (m_bRestoring) return false;
        SetCurrentRow(row.get());
        // After a choice from its list the control only has the keyboard back.
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason) return false;
        // After SetCurrentRow, whose currentChanged raises the flag for a new row whichever way it
        // was reached.
        m_bAwaitsTyping = platform::isReachedByKeys(*event);
        m_bAwaitsTyping ? m_keys.Begin() : m_keys.End();
        return false;
    }
    case QEvent::MouseButtonPress:
        m_bAwaitsTyping = false;
        m_keys.End();
        return false;
    case QEvent::Wheel:
        // Scrolling over a list or a slider must not change its value.
        QCoreApplication::sendEvent(viewport(), event);
        return true;
    case QEvent::ToolTip:
        ShowCutOffText(static_cast<QHelpEvent&>(*event), *part, row->FormatValue(), part->width());
        return true;
    default:
        break;
    }
    const auto& key = static_cast<QKeyEvent&>(*event);
    // First, because Alt+Down is Key_Down too. Up and Down then go straight to QTreeView, since
    // keyPressEvent of this class ignores them while a control has the focus; a Tab without a next
    // row is left to the control.
    if (IsDropDownKey(key))
        row->OnButtonClick();
    else if (key.key() == Qt::Key_Up || key.key() == Qt::Key_Down)
        QTreeView::keyPressEvent(static_cast<QKeyEvent*>(event));
    else if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab)
        return EditNextRow(*row, key.key() == Qt::Key_Tab);
    else
        return false;
    return true;
}

bool CLitPropRowView::EditNextRow(const CLitPropRow& row, bool forward) {
    const auto step = [&](const QModelIndex& from) {
        return forward ? indexBelow(from) : indexAbove(from);
    };
    // indexBelow and indexAbove pass over the rows of collapsed groups.
    for (QModelIndex next = step(FindRow(&row)); next.isValid(); next = step(next)) {
        const LitRef<CLitPropRow> found = LitPropRowModel::GetRow(next);
        const QWidget* const control = found->NeedControl();
        if (!control || !control->isEnabled()) continue;
        // A control that is being edited loses the focus here, through currentChanged, before the
        // next one takes it.
        SetCurrentRow(found.get());
        found->BeginEdit();
        return true;
    }
    return false;
}

bool CLitPropRowView::focusNextPrevChild(bool next) {
    // Who has typed a value goes on to the next one.
    const LitRef<CLitPropRow> row = hasFocus() && m_keys.AreUsed() ? GetCurrentRow() : nullptr;
    // Without a further row to edit, the focus moves on in the usual way.
    return (row && EditNextRow(*row, next)) || QTreeView::focusNextPrevChild(next);
}

void CLitPropRowView::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    QTreeView::currentChanged(current, previous);
    const CLitPropRow* const edited = FindRowOfControl(QApplication::focusWidget());
    // Otherwise typing would go on into the control of a row that is no longer current.
    if (edited && edited != LitPropRowModel::GetRow(current)) setFocus();
    // After setFocus, as event() clears the flag when the focus comes back from a control.
    if (!m_bRestoring) m_bAwaitsTyping = true;
}

bool CLitPropRowView::WantsKey(const QKeyEvent& key) const {
    if (IsDropDownKey(key)) return true;
    const CLitPropRow* const row = GetCurrentRow();
    const bool isCommand =
        key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    // Who has typed here doesn't mean the selected part.
    if (key.key() == Qt::Key_Delete && !isCommand && m_keys.AreUsed()) return true;
    if (row && row->IsGroup()) return false;
    // Before the test for commands, which would turn down Ctrl+A.
    if (key.matches(QKeySequence::SelectAll)) return m_keys.ComeFirst();
    if (isCommand) return false;
    switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return true;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        return IsEditing() ? m_bAwaitsTyping : m_keys.ComeFirst();
    case Qt::Key_Delete:
        return m_bAwaitsTyping;
    default:
        // A letter has printable text; F5 has none, and that of Escape is a control character.
        return (m_bAwaitsTyping || m_keys.ComeFirst()) && !key.text().isEmpty() &&
               key.text().front().isPrint();
    }
}

bool CLitPropRowView::event(QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride && WantsKey(static_cast<QKeyEvent&>(*event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::FocusIn && !m_bRestoring) {
        const bool isReached = platform::isReachedByKeys(*event);
        m_bAwaitsTyping |= isReached;
        // From a control, whose value has been confirmed or given up; or by the mouse, perhaps on
        // the scroll bar.
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason == Qt::OtherFocusReason || reason == Qt::MouseFocusReason)
            m_bAwaitsTyping = false;
        if (isReached || reason == Qt::OtherFocusReason) m_keys.Begin();
        if (reason == Qt::MouseFocusReason) m_keys.End();
    }
    const bool handled = QTreeView::event(event);
    // RepositionRows does nothing while the list is hidden, so the placement is made up for here.
    if (event->type() == QEvent::Show) RepositionRows();
    return handled;
}

bool CLitPropRowView::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QTreeView::viewportEvent(event);
    const auto& help = static_cast<QHelpEvent&>(*event);
    // Below the rows the index is invalid and its text empty, which hides the tip.
    const QModelIndex index = indexAt(help.pos());
    ShowCutOffText(help, *viewport(), index.data().toString(), visualRect(index).width());
    return true;
}

QModelIndex CLitPropRowView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    if (action != MoveLeft && action != MoveRight) return QTreeView::moveCursor(action, modifiers);
    const bool forward = action == MoveRight;
    const CLitPropRow* const row = GetCurrentRow();
    // Right on a closed group opens it and stays there; pressed again, both sides are true and it
    // moves down like the Down key. Left closes an open group, and elsewhere moves up.
    if (!row || !row->IsGroup() || row->m_bExpanded == forward)
        return QTreeView::moveCursor(forward ? MoveDown : MoveUp, modifiers);
    setExpanded(FindRow(row), forward);
    return currentIndex();
}

bool CLitPropRowView::HandleRowKey(const QKeyEvent& key) {
    const LitRef<CLitPropRow> row = GetCurrentRow();
    // Keys that a control has left over come here too.
    if (!row || row->IsGroup() || !hasFocus()) return false;
    if (IsDropDownKey(key))
        row->OnButtonClick();
    else if (key.key() == Qt::Key_F2 || key.matches(QKeySequence::SelectAll))
        row->BeginEdit(); // with all of its text selected
    else if (!key.text().isEmpty() && key.text().front().isPrint())
        row->OnEditorKey(key);
    else
        return false;
    return true;
}

void CLitPropRowView::keyPressEvent(QKeyEvent* event) {
    const int way = event->key() == Qt::Key_Right ? +1 : event->key() == Qt::Key_Left ? -1 : 0;
    // Before the test for editing, so that the border also moves when a control passes the key on:
    // from 200 to 205 with Ctrl+Right.
    if (way && event->modifiers() == Qt::ControlModifier)
        SetNameWidth(columnWidth(LitPropRowModel::NAME_COLUMN) + way * COLUMN_KEY_STEP);
    else if (IsEditing())
        event->ignore();
    else if (!HandleRowKey(*event))
        QTreeView::keyPressEvent(event);
}

int CLitPropRowView::GetNameWidthAt(const QPoint& point) const {
    // Mirrored in right-to-left layouts: in a viewport 400 wide, x = 300 becomes 399 - 300 = 99.
    return QStyle::visualPos(layoutDirection(), viewport()->rect(), point).x();
}

bool CLitPropRowView::IsOnColumnBorder(const QPoint& point) const {
    return !GetShownRows().empty() &&
           std::abs(GetNameWidthAt(point) - columnWidth(LitPropRowModel::NAME_COLUMN)) <=
               COLUMN_BORDER_REACH;
}

void CLitPropRowView::mousePressEvent(QMouseEvent* event) {
    m_bTrackingColumn = event->button() == Qt::LeftButton && IsOnColumnBorder(event->pos());
    m_fFormerNameShare = m_fNameShare;
    m_bAwaitsTyping = false;
    m_keys.End();
    // QTreeView sees neither this press nor its release, so dragging the border selects nothing.
    if (m_bTrackingColumn) return;
    const QModelIndex index = indexAt(event->pos());
    const CLitPropRow* const row = LitPropRowModel::GetRow(index);
    // Asked before QTreeView handles the press. A click on a selected row selects nothing new, so
    // selectionChanged stays silent and the choice is reported below.
    const bool selected = selectionModel()->isSelected(index);
    QTreeView::mousePressEvent(event);
    // The arrow of a group and the space below the rows leave another one current.
    m_bAwaitsTyping = event->button() == Qt::LeftButton && row && row == GetCurrentRow();
    if (selected && event->button() == Qt::LeftButton) OnSelectionChanged();
}

void CLitPropRowView::mouseMoveEvent(QMouseEvent* event) {
    if (m_bTrackingColumn) return SetNameWidth(GetNameWidthAt(event->pos()));
    viewport()->setCursor(IsOnColumnBorder(event->pos()) ? Qt::SplitHCursor : Qt::ArrowCursor);
}

void CLitPropRowView::TakeBackDrag() {
    // A share, not a width, so it also fits if the list has been resized since the press.
    m_fNameShare = m_fFormerNameShare;
    RepositionRows();
    viewport()->update();
}

void CLitPropRowView::mouseReleaseEvent(QMouseEvent* event) {
    if (!std::exchange(m_bTrackingColumn, false)) QTreeView::mouseReleaseEvent(event);
}
