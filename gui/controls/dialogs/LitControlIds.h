#pragma once

#include <QWidget>

#include <set>

/// The controls of dialogs and pages are known by numbers, which are their object names.

enum LitDialogControl { LIT_ID_OK = 1, LIT_ID_CANCEL = 2, LIT_ID_HELP = 9 };

/// A control with the number of a command also gets that command's tool tip.
void SetControlId(QWidget& control, int id);
/// 0 for a window without a number.
int GetControlId(const QWidget& control);

/// Makes a control that has a number.
template <class Control, class... Arguments>
Control* NewControl(int id, Arguments&&... arguments) {
    auto* const control = new Control(std::forward<Arguments>(arguments)...);
    SetControlId(*control, id);
    return control;
}

/// Null when the window has no such control.
template <class Control = QWidget>
Control* FindControl(const QWidget& window, int id) {
    return dynamic_cast<Control*>(window.findChild<QWidget*>(QString::number(id)));
}

/// Of the controls that have a number.
void EnableControlsExcept(const QWidget& window, bool enable, const std::set<int>& except = {});

/// A label or a button that belongs to a control is from now on enabled and shown when that is.
void FollowControl(QWidget& follower, QWidget& control);
