#pragma once

#include <QStringList>
#include <QVariant>

#include <functional>

class QWidget;

/// Dialogs and pages as a person uses them: by real clicks and keys, and by looking at them.

void clickOn(const QWidget& control);
/// The keys are those of xdotool: "ctrl+a Return".
void pressKeys(const QString& keys);
void typeText(const QString& text);

/// Changes what a control shows. A check box takes a bool; a field a text or a number; a list or a
/// group of radio buttons the text of an item; a slider its position; a colour button a colour of
/// its palette. A button is clicked.
void enterInto(QWidget& control, const QVariant& value);

/// Gives a control any other value. False when it shows none, or only opens another dialog.
bool changeControl(QWidget& control);

/// Labels and buttons that are empty or cut off, and controls that overlap or stick out.
QStringList findLayoutFaults(const QWidget& window);

/// With LIT_TEST_PICTURES naming a folder, leaves a picture there for a person to look at.
void savePicture(QWidget& window, const QString& name);

/// Calls `open`, which runs a modal dialog, and `use` once that is on the screen. A dialog that
/// `use` leaves open is cancelled; returns whether it had closed.
bool useModalDialog(const std::function<void()>& open, const std::function<void(QWidget&)>& use);
