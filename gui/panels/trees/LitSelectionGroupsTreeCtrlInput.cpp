/*
 * Turns mouse and key events on the tree into changes of visibility, selection, highlight and
 * clipboard. The press handlers ask HitTest which part of which row was hit, take the cases that
 * are special here and leave the rest to the base class. A double click takes two steps: the press
 * keeps the row in m_doubleClicked and the release acts on it. Keys pass through event() first,
 * which claims them from the shortcuts, so that keyPressEvent gets to carry them out.
 */
#include "engine/commands/LitCommandIds.h"
#include "engine/selection/LitKSelectionManager.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

#include <QMouseEvent>

#include <utility>

// Mouse and keys.

void CLitSelectionGroupsTreeCtrl::mousePressEvent(QMouseEvent* event) {
    const Hit hit = HitTest(event->pos());
    // The base class doesn't get to see a left press on a check box, so it can't treat it as a
    // click on the row.
    if (event->button() == Qt::LeftButton && hit.m_ePart == Part::CHECK_BOX)
        ToggleVisibility(hit.m_item);
    else
        CLitTreeCtrl::mousePressEvent(event);
}

void CLitSelectionGroupsTreeCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
    const Hit hit = HitTest(event->pos());
    // Qt sends the second of two quick presses as a double click only. Passing it on as a press
    // lets quick clicks on a check box toggle it each time.
    if (event->button() != Qt::LeftButton || hit.m_ePart == Part::CHECK_BOX)
        return mousePressEvent(event);
    if (hit.IsOnItem()) {
        // A copy, since it has to last until the button is released, whatever happens to the rows
        // until then.
        const LitTreeRow row = *GetRow(hit.m_item);
        if (hit.m_ePart == Part::ICON && LoadAndShow(row)) return;
        m_doubleClicked = row;
    }
    CLitTreeCtrl::mouseDoubleClickEvent(event);
}

void CLitSelectionGroupsTreeCtrl::mouseReleaseEvent(QMouseEvent* event) {
    CLitTreeCtrl::mouseReleaseEvent(event);
    // The exchange empties the field before the handler runs, so one double click acts once.
    if (const auto row = std::exchange(m_doubleClicked, std::nullopt)) OnItemDoubleClicked(*row);
}

void CLitSelectionGroupsTreeCtrl::OnItemDoubleClicked(const LitTreeRow& row) {
    if (CLitFrameWnd* const frame = row.GetActor() ? CLitFrameWnd::FindAbove(this) : nullptr)
        frame->GetCommands().Run(COMMAND_ZOOM_SELECTION);
}

void CLitSelectionGroupsTreeCtrl::mouseMoveEvent(QMouseEvent* event) {
    CLitTreeCtrl::mouseMoveEvent(event);
    const Hit hit = HitTest(event->pos());
    // Off the rows and during a drag this passes null, which takes the highlight away.
    Highlight(hit.IsOnItem() && !IsDragging() ? GetRow(hit.m_item) : nullptr);
}

bool CLitSelectionGroupsTreeCtrl::viewportEvent(QEvent* event) {
    // No move event follows once the pointer has left, so the last row would stay highlighted.
    if (event->type() == QEvent::Leave) Highlight(nullptr);
    return CLitTreeCtrl::viewportEvent(event);
}

/// Keys for what is selected in the tree, and the one with which a name ends.
static bool IsForTree(const QKeyEvent& key) {
    if (key.matches(QKeySequence::SelectAll) || key.matches(QKeySequence::Cut) ||
        key.matches(QKeySequence::Copy) || key.matches(QKeySequence::Paste))
        return true;
    switch (key.key()) {
    case Qt::Key_Space:
    case Qt::Key_Delete:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // Enter on the numeric keypad carries KeypadModifier. With any other modifier, as in
        // Ctrl+Return, the key is left to the shortcuts.
        return !(key.modifiers() & ~Qt::KeypadModifier);
    default:
        return false;
    }
}

bool CLitSelectionGroupsTreeCtrl::event(QEvent* event) {
    // Qt asks with ShortcutOverride before it tries the shortcuts. Accepting it makes the key
    // arrive as an ordinary key press.
    if (event->type() != QEvent::ShortcutOverride || !IsForTree(static_cast<QKeyEvent&>(*event)))
        return CLitTreeCtrl::event(event);
    event->accept();
    return true;
}

void CLitSelectionGroupsTreeCtrl::keyPressEvent(QKeyEvent* event) {
    if (IsDragging()) return CLitTreeCtrl::keyPressEvent(event);
    CLitKSelectionManager* const manager = GetSelectionManager();
    // What is selected may be far from the row that the user has clicked.
    const bool isLocked = manager && manager->IsSelectionLocked();
    // Shift+Delete is one of the keys that cut.
    if (manager && event->matches(QKeySequence::Cut)) {
        manager->CutWithHidden();
    } else if (event->key() == Qt::Key_Delete) {
        if (!isLocked) DeleteSelection();
    } else if (event->key() == Qt::Key_Space && !IsNameBegun()) {
        // While a name is begun, the space falls through to the base class.
        ToggleVisibility(currentIndex());
    } else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        // It may have ended a name.
        if (currentIndex().isValid() && state() != EditingState)
            OnItemDoubleClicked(*GetRow(currentIndex()));
    } else if (manager && event->matches(QKeySequence::SelectAll) && !isLocked) {
        manager->SelectAll();
    } else if (manager && event->matches(QKeySequence::Copy)) {
        manager->Copy();
    } else if (manager && event->matches(QKeySequence::Paste)) {
        manager->Paste();
    } else {
        CLitTreeCtrl::keyPressEvent(event);
    }
}

bool CLitSelectionGroupsTreeCtrl::edit(const QModelIndex& item, EditTrigger trigger,
                                       QEvent* event) {
    // Double clicks and clicks on a selected row don't open the editor. Validity is tested before
    // GetRow's result is dereferenced.
    return trigger & EditKeyPressed && item.isValid() && CanEditLabel(*GetRow(item)) &&
           CLitTreeCtrl::edit(item, trigger, event);
}
