/*
 * Works Qt controls through real mouse and key events sent by xdotool, and looks for faults in
 * their layout. Clicks and keys all pass through sendAndHandle; enterInto and changeControl pick
 * by the class of a control what to click and press. Keys go to whatever has the focus, so a
 * control is clicked or focused before they are sent. Menus and modal dialogs run event loops of
 * their own, so the code that uses them is put on a timer before they open.
 */
#include "tests/support/Controls.h"

#include "tests/support/RealInput.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QSlider>
#include <QTimer>
#include <QToolButton>

#include <gtest/gtest.h>

namespace {

void clickAt(const QPoint& point) {
    // Without a delay xdotool rests for a tenth of a second.
    EXPECT_TRUE(sendAndHandle({"mousemove", QString::number(point.x()), QString::number(point.y()),
                               "click", "--delay", "0", "1"}));
}

// Clicks the first match at any depth. Without one the test fails, but only this function returns,
// and the caller goes on.
template <class Widget, class Matches>
void clickChild(const QWidget& parent, const Matches& matches) {
    for (const Widget* const child : parent.findChildren<Widget*>())
        if (matches(*child)) return clickOn(*child);
    FAIL() << "nothing to click in " << qPrintable(parent.objectName());
}

void chooseItem(QComboBox& list, const QString& text) {
    const int row = list.findText(text);
    ASSERT_GE(row, 0) << qPrintable(text);
    clickOn(list);
    ASSERT_TRUE(waitFor([&] { return list.view()->isVisible(); }));
    // A list ignores a click that comes as soon as it has opened.
    QString keys = "Home";
    // The Down key skips disabled items, so only enabled rows above the target count. For row 3
    // with row 1 disabled, Home and two Downs pass 0 and 2 and end on 3.
    for (int above = 0; above < row; ++above)
        if (list.model()->index(above, 0).flags() & Qt::ItemIsEnabled) keys += " Down";
    pressKeys(keys + " Return");
}

QString describeWidget(const QWidget& widget) {
    // One call of arg with three strings, so that a %1 inside a widget's text is not replaced in
    // turn.
    return QStringLiteral("%1 %2 '%3'")
        .arg(widget.metaObject()->className(), widget.objectName(),
             widget.property("text").toString());
}

void addTextFaults(const QWidget& widget, QStringList& faults) {
    const auto* const label = qobject_cast<const QLabel*>(&widget);
    const auto* const button = qobject_cast<const QAbstractButton*>(&widget);
    if (!label && !button) return;
    const auto* const push = qobject_cast<const QPushButton*>(button);
    const bool hasPicture = label ? !label->pixmap().isNull() : !button->icon().isNull();
    // A picture may stand in for the text, and a button with a menu may show its choice otherwise.
    if (hasPicture || (push && push->menu())) return;
    if (widget.property("text").toString().isEmpty())
        faults << describeWidget(widget) + " is empty";
    // A wrapped label has no fixed shape, so its height is measured at its present width, and the
    // width itself is not judged.
    const QSize needed = label && label->wordWrap()
                             ? QSize(0, label->heightForWidth(label->width()))
                             : widget.minimumSizeHint();
    if (widget.width() < needed.width() || widget.height() < needed.height())
        faults << describeWidget(widget) + " is cut off";
}

void addLayoutFaults(const QWidget& parent, QStringList& faults) {
    if (const auto* const area = qobject_cast<const QScrollArea*>(&parent)) {
        // A page may be taller than its view, as it scrolls, but not wider.
        if (area->widget()->width() > area->viewport()->width())
            faults << "the page is wider than its place";
        return addLayoutFaults(*area->widget(), faults);
    }
    // What lies in these is the toolkit's business.
    if (qobject_cast<const QAbstractScrollArea*>(&parent) || parent.inherits("QComboBox") ||
        parent.inherits("QLineEdit") || parent.inherits("QSplitter") || parent.inherits("QTabBar"))
        return;
    // Each child is compared with the siblings before it, so a pair is reported once.
    QList<QWidget*> seen;
    for (QWidget* const child : parent.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        // Children of a window that isn't shown are not visible either, so the window must be on
        // the screen or nothing is found.
        if (!child->isVisible() || child->isWindow() || child->inherits("QSizeGrip")) continue;
        addTextFaults(*child, faults);
        // The geometry of a child is in its parent's coordinates, as is rect().
        if (!child->size().isEmpty() && !parent.rect().contains(child->geometry()))
            faults << describeWidget(*child) + " sticks out";
        for (const QWidget* const other : seen)
            if (other->geometry().intersects(child->geometry()))
                faults << describeWidget(*child) + " overlaps " + describeWidget(*other);
        seen << child;
        addLayoutFaults(*child, faults);
    }
}

} // namespace

void clickOn(const QWidget& control) {
    ASSERT_TRUE(control.isVisible()) << qPrintable(describeWidget(control));
    // Goes through all ancestors, since scroll areas can be nested. This must happen before the
    // position on the screen is worked out below.
    for (QWidget* above = control.parentWidget(); above; above = above->parentWidget())
        if (auto* const area = qobject_cast<QScrollArea*>(above))
            area->ensureWidgetVisible(const_cast<QWidget*>(&control));
    // The widget can be wider than its box and text, and a click on the blank part does nothing,
    // so the click goes to the box near the left edge.
    const bool hasBox = control.inherits("QCheckBox") || control.inherits("QRadioButton");
    clickAt(
        control.mapToGlobal(hasBox ? QPoint(6, control.height() / 2) : control.rect().center()));
}

// Keys are parted by exactly one space; a second one would send an empty key name.
void pressKeys(const QString& keys) {
    EXPECT_TRUE(sendAndHandle(QStringList{"key", "--delay", "1"} + keys.split(u' ')));
}

// The "--" keeps a text that starts with a hyphen from being read as an option.
void typeText(const QString& text) {
    // The carriage return is the Return key.
    EXPECT_TRUE(sendAndHandle({"type", "--delay", "2", "--", QString(text).replace(u'\n', u'\r')}));
}

void enterInto(QWidget& control, const QVariant& value) {
    if (auto* const box = qobject_cast<QCheckBox*>(&control)) {
        // A click toggles, so it is sent only when the state differs.
        if (box->isChecked() != value.toBool()) clickOn(*box);
    } else if (auto* const list = qobject_cast<QComboBox*>(&control)) {
        chooseItem(*list, value.toString());
    } else if (control.inherits("QLineEdit") || control.inherits("QPlainTextEdit")) {
        clickOn(control);
        // Clears the old text first; an empty value needs no more than that.
        pressKeys("ctrl+a BackSpace");
        if (!value.toString().isEmpty()) typeText(value.toString());
    } else if (auto* const slider = qobject_cast<QSlider*>(&control)) {
        clickOn(*slider);
        // Starts from the minimum, then takes whole pages and single steps: 23 with a page step of
        // 10 is two Prior and three Right. This counts on a minimum of 0 and a single step of 1.
        pressKeys("Home" + QString(" Prior").repeated(value.toInt() / slider->pageStep()) +
                  QString(" Right").repeated(value.toInt() % slider->pageStep()));
    } else if (auto* const button = qobject_cast<QPushButton*>(&control);
               button && button->menu()) {
        // The palette has an event loop of its own.
        QTimer::singleShot(0, button, [&] {
            ASSERT_TRUE(waitFor([&] { return button->menu()->isVisible(); }));
            runEvents();
            clickChild<QToolButton>(*button->menu(), [&](const QToolButton& swatch) {
                return swatch.toolTip() == value.value<QColor>().name();
            });
            // Ends the loop of showMenu in case the click on the swatch left the menu open.
            button->menu()->hide();
        });
        button->showMenu();
    } else if (control.inherits("QAbstractButton")) {
        clickOn(control);
    } else {
        clickChild<QRadioButton>(
            control, [&](const QRadioButton& radio) { return radio.text() == value.toString(); });
    }
}

bool changeControl(QWidget& control) {
    if (auto* const box = qobject_cast<QCheckBox*>(&control)) {
        clickOn(*box);
    } else if (auto* const radio = qobject_cast<QRadioButton*>(&control)) {
        // A click on a checked radio button would change nothing.
        if (radio->isChecked()) return false;
        clickOn(*radio);
    } else if (auto* const list = qobject_cast<QComboBox*>(&control)) {
        if (list->count() < 2) return false;
        // Focus without a click, which would open the list.
        list->setFocus();
        // At the first row there is nothing above, so it goes down instead.
        pressKeys(list->currentIndex() > 0 ? "Up" : "Down");
    } else if (auto* const field = qobject_cast<QLineEdit*>(&control)) {
        // The field inside an editable list belongs to that list, which is changed as a whole.
        if (field->isReadOnly() || qobject_cast<QComboBox*>(field->parentWidget())) return false;
        clickOn(*field);
        // Puts a 1 in front of the text, so 25 becomes 125.
        pressKeys("Home 1");
    } else if (auto* const slider = qobject_cast<QSlider*>(&control)) {
        clickOn(*slider);
        // Read after the click, which may itself have moved the slider.
        pressKeys(slider->value() == slider->minimum() ? "End" : "Home");
    } else if (auto* const button = qobject_cast<QPushButton*>(&control);
               button && button->menu()) {
        // The colour must be in the palette, as enterInto looks for a swatch with the tool tip
        // "#008080".
        enterInto(*button, QColor(0x008080));
    } else {
        return false;
    }
    return true;
}

QStringList findLayoutFaults(const QWidget& window) {
    QStringList faults;
    addLayoutFaults(window, faults);
    return faults;
}

void savePicture(QWidget& window, const QString& name) {
    if (const QString folder = qEnvironmentVariable("LIT_TEST_PICTURES"); !folder.isEmpty())
        window.grab().save(QDir(folder).filePath(name + ".png"));
}

bool useModalDialog(const std::function<void()>& open, const std::function<void(QWidget&)>& use) {
    // A dialog that was already open must not be taken for the new one.
    const QWidget* const before = QApplication::activeModalWidget();
    const QPointer front = QApplication::activeWindow();
    // Becomes null if the dialog is deleted while it is used or waited for.
    QPointer<QDialog> dialog;
    bool used = false, closed = false;
    QTimer watch;
    // Fires inside the event loop of the dialog, while the call to `open` below is still blocked.
    watch.callOnTimeout([&] {
        dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog || dialog == before) return;
        // Stopped before `use`, which handles events itself; otherwise the timer would fire again
        // in the midst of it.
        watch.stop();
        used = showActive(*dialog);
        runEvents();
        if (used) use(*dialog);
        closed = used && waitFor([&] { return !dialog || !dialog->isVisible(); });
        // Calls the base class directly, past any override that might ask or refuse, so that
        // `open` can return.
        if (!closed && dialog) dialog->QDialog::reject();
    });
    watch.start(5);
    open();
    EXPECT_TRUE(used) << "no dialog came";
    // Another window gets the keyboard only then.
    EXPECT_TRUE(waitFor([&] {
        const QWidget* const next = QApplication::activeWindow();
        // There is nothing to wait for if no window was active before, or if that one is gone or
        // hidden.
        return !front || !front->isVisible() || (next && next->isVisible() && next != dialog);
    }));
    return closed;
}
