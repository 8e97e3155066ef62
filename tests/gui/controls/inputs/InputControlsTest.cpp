/*
 * Checks the input controls from the reading of plain text up to real clicks and keys. The number
 * tests are tables of a text, a kind and the expected value, run through ScanNumber or
 * ReadNumberField. The control tests set a state, act as a user would, and compare both what the
 * control holds and what its callback reported, since a callback should come for changes only.
 * Histories are also read back through a second control, to show that they went through the saved
 * settings. Further tests cover what screen readers are told and how dates are read in several
 * languages.
 */
#include "gui/controls/inputs/LitColorButton.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/inputs/LitDateTimeCtrl.h"
#include "gui/controls/inputs/LitEdit.h"
#include "gui/controls/inputs/LitLinesEdit.h"
#include "gui/controls/inputs/LitNumberText.h"
#include "gui/controls/inputs/LitSliderCtrl.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"

#include <QAccessible>
#include <QApplication>
#include <QDrag>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QTimer>
#include <QToolTip>
#include <QVBoxLayout>

#include <gtest/gtest.h>

// Text after the number is passed over as a unit, but text before it makes the reading fail, as
// \"x1\" shows. Kinds without a fraction round to the nearest: -3.9 gives -4 and 2.7 gives 3.
TEST(NumberTextTest, reads_the_number_at_the_front) {
    using enum LitNumberKind;
    // An empty value means that no number may be read. The kind sets the range: 4000000000 fits
    // Unsigned and Whole, but is above the 2147483647 of a signed 32-bit number. Signs that may
    // group thousands are taken only where the text leaves no doubt: in \"1.250,50\" the comma
    // must be the decimal sign, so Signed gets 1250.5, rounded to 1251, while \"1.250.000\" is
    // refused.
    const struct {
        const char* m_text;
        LitNumberKind m_kind;
        std::optional<double> m_value;
    } cases[] = {{" 12 mm", Signed, 12},
                 {"-3.9", Signed, -4},
                 {"2.7", Unsigned, 3},
                 {"4000000000", Whole, 4e9},
                 {"-3", Whole, -3},
                 {"-3", Unsigned, {}},
                 {"", Signed, {}},
                 {"x1", Real, {}},
                 {"1,5", Real, 1.5},
                 {".5e1", Real, 5},
                 {"1e99", Real, {}},
                 {"4000000000", Unsigned, 4e9},
                 {"4000000000", Signed, {}},
                 // A thousand isn't one.
                 {"1,250.5", Real, 1250.5},
                 {"-1.234.250,50 mm", Real, -1234250.5},
                 {"1.250,50", Signed, 1251},
                 {"1.250,5.1", Real, {}},
                 {"0.250,5", Real, {}},
                 {"1 250", Real, {}},
                 {"1'250", Signed, {}},
                 {"1.250.000", Real, {}},
                 {"1,250", Signed, {}},
                 {"1,250", Real, 1.25},
                 {"1\u202f250", Real, {}},
                 {"1e3", Signed, {}},
                 {"25 cm2", Real, 25},
                 {"3/4 in", Real, 0.75},
                 {"－１２．５　ｍｍ", Real, -12.5},
                 {"10²", Real, 10},
                 {"1/0", Real, {}},
                 {"1/2/2026", Real, {}},
                 {"3/4", Signed, {}}};
    for (const auto& [text, kind, value] : cases)
        EXPECT_EQ(ScanNumber(text, kind), value) << text;
}

TEST(NumberTextTest, a_field_takes_units_of_the_kind_in_which_it_counts) {
    using enum LitNumberKind;
    // Inches tie the lengths together: 254 mm are 10 inches at 25.4 mm each, and 25.4 mm are 72
    // points. A result can also leave the range only by conversion: 1e38 m would be 1e41 mm, too
    // much for a float.
    const struct {
        const char* m_text;
        LitNumberKind m_kind;
        const char* m_unit;
        std::optional<double> m_value;
    } cases[] = {{"30 cm", Real, "mm", 300},
                 {"10µm", Real, "mm", 0.01},
                 {"2 inches", Real, "mm", 50.8},
                 {"1 inch", Real, "mm", 25.4},
                 {"5 mm.", Real, "mm", 5},
                 {"12 points", Real, "pt", 12},
                 {"1.5 MM", Real, "mm", 1.5},
                 {"254 mm", Real, "\"", 10},
                 {"25.4 mm", Real, "pt", 72},
                 {"36 pt", Real, "\"", 0.5},
                 {"0.5 rad", Unsigned, "Degrees", 29},
                 {"60,9°", Unsigned, "Degrees", 61},
                 {"-1 rad", Unsigned, "Degrees", {}},
                 {"20 px", Signed, "Pixels", 20},
                 {"12 pixel", Signed, "Pixels", 12},
                 {"10 minutes", Unsigned, "min", 10},
                 {"1 h", Unsigned, "min", 60},
                 {"500 ms", Real, "s", 0.5},
                 {"1,250 px", Signed, "Pixels", {}},
                 {"1e38 m", Real, "mm", {}},
                 // None of its kind.
                 {"30 cm²", Real, "mm", {}},
                 {"1 rad", Real, "mm", {}},
                 {"5 mm", Unsigned, "FPS", {}},
                 {"2k", Unsigned, "", {}},
                 {"3 mm", Real, "", {}}};
    for (const auto& [text, kind, unit, value] : cases) {
        QLineEdit field(text);
        const std::optional<double> read = ReadNumberField(field, kind, {}, unit, false);
        // Compared apart from the number, because value_or(0) below makes a missing value look
        // like a zero.
        EXPECT_EQ(read.has_value(), value.has_value()) << text;
        // Converted values carry small binary errors, so they are compared with a tolerance.
        EXPECT_NEAR(read.value_or(0), value.value_or(0), 1e-6) << text;
    }
}

TEST(LitEditTest, keeps_to_its_type_and_range) {
    CLitEdit real;
    // The first value settles the type, here float with three decimals. The int that follows is of
    // another type and leaves the text as it was.
    real.SetValue(1.5f);
    real.SetValue(7);
    EXPECT_EQ(real.text(), "1.500");

    CLitEdit whole;
    whole.SetValue(5);
    // Text is brought into the range when it is read: \"100\" gives 9, and \"abc\", which holds no
    // number, gives the lower end 2. Unlike ScanNumber, the field cuts the fraction off, so
    // \"7.9\" gives 7.
    whole.SetValueRange(2, 9);
    for (const auto& [text, value] : {std::pair("abc", 2), {"7.9", 7}, {"100", 9}}) {
        whole.setText(text);
        EXPECT_EQ(whole.GetValue(), QVariant(value)) << text;
    }

    CLitEdit byte;
    // A byte is shown as a number and not as the letter with that code. 300 is held at 255, where
    // a plain cast would wrap it to 44.
    byte.SetValue(QVariant::fromValue<unsigned char>(65));
    EXPECT_EQ(byte.text(), "65");
    byte.setText("300");
    EXPECT_EQ(byte.GetValue().value<unsigned char>(), 255);
}

// A QLabel takes no focus when clicked, so the edit keeps it and can't learn of the click by
// losing it. A click inside the edit must not end the editing.
TEST(LitEditTest, a_click_anywhere_else_ends_editing_in_the_grid) {
    QWidget window;
    auto* const column = new QVBoxLayout(&window);
    auto* const edit = new CLitPropListEdit;
    auto* const label = new QLabel("takes no focus");
    column->addWidget(edit);
    column->addWidget(label);
    int finished = 0;
    edit->m_onFinished = [&] { ++finished; };
    ASSERT_TRUE(showActive(window));
    runEvents();
    clickOn(*edit);
    EXPECT_EQ(finished, 0);
    clickOn(*label);
    EXPECT_EQ(finished, 1);
}

TEST(LitLinesEditTest, text_is_dragged_out_of_it_once) {
    // The text field asks for this data when it starts a drag, so counting the calls counts the
    // drags. The counter is mutable because the overridden method is const.
    struct Field : CLitLinesEdit {
        QMimeData* createMimeDataFromSelection() const override {
            ++m_nDrags;
            return CLitLinesEdit::createMimeDataFromSelection();
        }
        mutable int m_nDrags = 0;
    };
    QWidget window;
    auto* const column = new QVBoxLayout(&window);
    auto* const field = new Field;
    column->addWidget(field);
    column->addWidget(new QLabel("below"));
    field->setPlainText("some words in one line");
    ASSERT_TRUE(showActive(window));
    field->selectAll();
    // After selectAll the cursor stands at the end of the text, so 30 pixels to its left lies
    // within the selection, where a press starts a drag instead of a new selection.
    const QPoint word = field->mapTo(&window, field->cursorRect().center()) - QPoint(30, 0);
    // Five pixels above the window's lower edge, which is over the label and outside the field.
    const QPoint below = window.rect().bottomLeft() + QPoint(30, -5);
    // Else a second drag would last for ever.
    QTimer end;
    end.callOnTimeout([] { QDrag::cancel(); });
    end.start(1000);
    const auto at = [](QPoint point) { return QString("at %1,%2").arg(point.x()).arg(point.y()); };
    ASSERT_TRUE(sendInput(window, {at(word), "mousedown 1", at(below), "mouseup 1"}));
    // Events go on being handled after the release, so that a second drag would have time to start
    // and be counted.
    runEvents(300);
    EXPECT_EQ(field->m_nDrags, 1);
}

TEST(LitComboBoxTest, captions_are_passed_over_and_only_changes_are_reported) {
    // The rows are 0 caption, 1 \"=\", 2 caption, 3 \"contains\". The list starts on a caption, so
    // ValidateSelection returns false and moves on to row 1.
    CLitComboBox list;
    list.AddCaption("Operators");
    list.addItem("=");
    list.AddCaption("Functions");
    list.addItem("contains");
    EXPECT_FALSE(list.ValidateSelection());
    EXPECT_EQ(list.currentText(), "=");

    std::vector<int> choices;
    list.m_onChoice = [&](int index) { choices.push_back(index); };
    ASSERT_TRUE(showActive(list));
    runEvents();
    // \"=\" is already chosen, so nothing is reported. The keys then go from row 1 over the
    // caption to 3, stay there at the end, go back to 1, and stay again, as only a caption is
    // above. With the last choice that makes 3, 1, 3.
    enterInto(list, "=");
    pressKeys("Down Down Up Up");
    enterInto(list, "contains");
    EXPECT_EQ(choices, (std::vector{3, 1, 3}));

    // Code can still put the list on a caption. ValidateSelection then goes forward to the next
    // real entry, row 3, and not back to row 1.
    list.setCurrentIndex(2);
    list.ValidateSelection();
    EXPECT_EQ(list.currentIndex(), 3);
}

TEST(LitComboBoxTest, a_history_keeps_the_ten_newest_once_each) {
    const UserFolder user;
    CLitHistoryCombo written, read;
    written.LoadHistory("Section", "Entry");
    // Eleven different letters come in, so \"a\" drops out when \"k\" arrives. The second \"c\"
    // moves the old one to the front instead of adding another, which leaves ckjihgfedb, the
    // newest first.
    for (const QChar entry : QString("abcdefghijkc"))
        written.AddToHistory(entry);
    written.SaveHistory();
    // A second control reads the entries, so they can only have come from what SaveHistory stored.
    read.LoadHistory("Section", "Entry");
    QString entries;
    for (int index = 0; index < read.count(); ++index)
        entries += read.itemText(index);
    EXPECT_EQ(entries.toStdString(), "ckjihgfedb");
}

TEST(LitComboBoxTest, a_history_opened_while_the_settings_are_away_joins_the_one_that_comes_back) {
    const UserFolder user;
    const auto use = [](CLitHistoryCombo& list, const QString& entry) {
        list.AddToHistory(entry);
        list.SaveHistory();
    };
    const auto getEntries = [](const CLitHistoryCombo& list) {
        QStringList entries;
        for (int index = 0; index < list.count(); ++index)
            entries << list.itemText(index);
        return entries.join(u' ').toStdString();
    };
    CLitHistoryCombo before, open, after;
    before.LoadHistory("Section", "Entry");
    use(before, "gear");
    use(before, "bolt");

    const QString settings =
        QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    const QString away = user.path("away");
    // The settings folder is moved away, and a link to a place that doesn't exist takes its path.
    // Nothing can be read or created through it, so loading and saving both fail until the folder
    // is back.
    ASSERT_TRUE(QDir().rename(settings, away) && QFile::link("/proc/none", settings));
    // Nothing can be loaded now, so this list starts empty and knows only its own entries.
    open.LoadHistory("Section", "Entry");
    use(open, "rotor");
    EXPECT_EQ(getEntries(open), "rotor");
    // The link has to go first, because it occupies the path to which the folder returns.
    ASSERT_TRUE(QFile::remove(settings) && QDir().rename(away, settings));
    // Saving now finds the older entries. The list's own ones, \"screw\" and \"rotor\", go before
    // the stored \"bolt\" and \"gear\", and the control shows the joined list at once.
    use(open, "screw");
    EXPECT_EQ(getEntries(open), "screw rotor bolt gear");
    EXPECT_EQ(open.currentText(), "screw");
    // Shows that the joined list was stored too, and not just shown in the open control.
    after.LoadHistory("Section", "Entry");
    EXPECT_EQ(getEntries(after), "screw rotor bolt gear");
}

TEST(LitSliderCtrlTest, values_come_back_as_they_were_set) {
    CLitSliderCtrl slider;
    // Whole values are the default: 2.5 becomes 3, and values outside the range stop at its ends,
    // so -99 gives -7. A lower end below zero checks that the range is shifted correctly to the
    // slider's positions and back.
    slider.SetValueRange(-7, 128);
    for (const auto& [set, read] :
         {std::pair(2.5f, 3.f), {-3, -3}, {127, 127}, {-99, -7}, {999, 128}}) {
        slider.SetValue(set);
        EXPECT_EQ(slider.GetValue(), read);
    }
    // Without whole values the slider needs positions between 0 and 1, or 0.29 would come back as
    // one of the ends.
    slider.SetIntegerValues(false);
    slider.SetValueRange(0, 1);
    slider.SetValue(0.29f);
    EXPECT_FLOAT_EQ(slider.GetValue(), 0.29f);
}

TEST(LitSliderCtrlTest, screen_readers_and_who_uses_keys_learn_the_value) {
    CLitSliderCtrl slider;
    slider.resize(300, 30);
    slider.SetValueTip(true);
    ASSERT_TRUE(showActive(slider));
    // A step by key is 1 for whole values and a hundredth here for the range from 0 to 1. The text
    // shown follows, with no decimals or with two.
    const struct {
        bool m_bWhole;
        float m_fMin, m_fMax, m_fValue;
        const char *m_shown, *m_next;
    } cases[] = {{true, 1, 8, 4, "4", "5"}, {false, 0, 1, 0.5f, "0.50", "0.51"}};
    for (const auto& row : cases) {
        slider.SetIntegerValues(row.m_bWhole);
        slider.SetValueRange(row.m_fMin, row.m_fMax);
        slider.SetValue(row.m_fValue);
        QAccessibleInterface* const reader = QAccessible::queryAccessibleInterface(&slider);
        ASSERT_TRUE(reader && reader->valueInterface());
        EXPECT_EQ(reader->text(QAccessible::Value), row.m_shown);
        EXPECT_EQ(reader->valueInterface()->currentValue(), row.m_fValue);
        EXPECT_EQ(reader->valueInterface()->maximumValue(), row.m_fMax);

        pressKeys("Right");
        EXPECT_EQ(reader->text(QAccessible::Value), row.m_next);
        EXPECT_EQ(QToolTip::text(), row.m_next);
        // The tip is still open from the key press and must follow a value set by code, or it
        // would go on showing the old one.
        slider.SetValue(row.m_fValue); // as undo does
        EXPECT_EQ(QToolTip::text(), row.m_shown);
        // Screen readers can also set the value, and this must reach the slider itself.
        reader->valueInterface()->setCurrentValue(row.m_fMin);
        EXPECT_EQ(slider.GetValue(), row.m_fMin);
    }
}

TEST(LitSliderCtrlTest, a_click_gives_an_indeterminate_one_the_value_there) {
    CLitSliderCtrl slider;
    slider.resize(300, 30);
    std::vector<float> values;
    // Only the finished value is reported, so press and release together make a single call.
    slider.m_bNotifyWhileTracking = false;
    slider.m_onChanged = [&](float value, bool) { values.push_back(value); };
    ASSERT_TRUE(showActive(slider));
    runEvents();
    clickOn(slider);
    EXPECT_TRUE(slider.IsDeterminate());
    ASSERT_EQ(values.size(), 1u);
    // No value was ever set, so the click in the middle has to supply one. It falls on a whole
    // pixel, hence the tolerance of 1.
    EXPECT_NEAR(values[0], 50, 1);
}

TEST(LitSliderCtrlTest, a_click_on_the_thumb_changes_nothing) {
    CLitSliderCtrl slider;
    slider.resize(300, 30);
    slider.SetIntegerValues(false);
    // Puts the thumb almost in the middle, right under the click that follows.
    slider.SetValue(49.97f);
    std::vector<std::pair<int, bool>> changes;
    // The cast cuts the fraction off, which tells the start value 49.97, as 49, from the 50 that
    // belongs to the slider's nearest position.
    slider.m_onChanged = [&](float value, bool done) { changes.emplace_back(int(value), done); };
    ASSERT_TRUE(showActive(slider));
    runEvents();
    clickOn(slider);
    EXPECT_TRUE(changes.empty());

    // There and back again is an edit that has to end.
    const int before = slider.value();
    // Each move is reported with false while the slider is held. Letting go reports true even
    // though the position is the one from the start, because whoever heard the first report waits
    // for the end of the edit.
    slider.setSliderDown(true);
    slider.setSliderPosition(slider.maximum());
    slider.setSliderPosition(before);
    slider.setSliderDown(false);
    EXPECT_EQ(changes, (std::vector<std::pair<int, bool>>{{100, false}, {50, false}, {50, true}}));
}

TEST(LitColorButtonTest, shows_what_was_chosen_and_reports_only_changes) {
    CLitColorButtonState button;
    int changes = 0;
    button.m_onChanged = [&](const QColor&) { ++changes; };
    // This button starts without a determinate colour. SetColour stores the red, but it isn't
    // shown until the button is determinate.
    button.SetColour(Qt::red);
    button.SetDefaultColour(Qt::blue);
    ASSERT_TRUE(showActive(button));
    const auto shown = [&] { return button.grab().toImage().pixelColor(12, button.height() / 2); };
    EXPECT_NE(shown(), QColor(Qt::red));

    // Choosing the red that is already stored shows it, but it's no change of the colour and so
    // isn't reported.
    enterInto(button, QColor(Qt::red));
    EXPECT_EQ(shown(), QColor(Qt::red));
    EXPECT_EQ(changes, 0);

    // The menu's first entry is the automatic colour. The button's own colour becomes invalid, the
    // default blue is shown in its place, and this does count as a change.
    button.menu()->actions().first()->trigger();
    EXPECT_FALSE(button.GetColour().isValid());
    EXPECT_EQ(shown(), QColor(Qt::blue));
    EXPECT_EQ(changes, 1);
}

TEST(LitColorButtonTest, keys_walk_through_the_palette) {
    CLitColorButton button;
    ASSERT_TRUE(showActive(button));
    QMenu& menu = *button.menu();
    using enum Qt::Key;
    // An empty QColor is invalid and stands for the automatic colour. The last two rows differ
    // only by Key_Left: without it, Return takes the automatic entry to which Key_Up went back.
    const std::pair<std::vector<Qt::Key>, QColor> cases[] = {
        {{Key_Down, Key_Down, Key_Right, Key_Down, Key_Return}, 0x804000},
        {{Key_Down, Key_Down, Key_Up, Key_Left, Key_Return}, Qt::black},
        {{Key_Down, Key_Down, Key_Up, Key_Return}, {}}};
    for (const auto& [keys, chosen] : cases) {
        // popup() returns at once, unlike exec(), so the keys can be sent right after it.
        menu.popup(button.mapToGlobal(QPoint()));
        for (const Qt::Key key : keys) {
            QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier);
            // The focus may move between the menu and its palette with each key, so the receiver
            // is looked up again every time.
            QApplication::sendEvent(menu.focusWidget() ? menu.focusWidget() : &menu, &press);
        }
        EXPECT_FALSE(menu.isVisible());
        EXPECT_EQ(button.GetColour(), chosen);
    }
}

TEST(LitColorButtonTest, screen_readers_tell_the_colour) {
    CLitColorButtonState button;
    const auto told = [&] {
        return QAccessible::queryAccessibleInterface(&button)
            ->text(QAccessible::Description)
            .toStdString();
    };
    button.SetColourDeterminate(0x804000);
    EXPECT_EQ(told(), "#804000");
    // An invalid colour is told as a word, while an indeterminate button tells nothing, since no
    // single colour would be true.
    button.SetColourDeterminate({});
    EXPECT_EQ(told(), "Automatic");
    button.SetDeterminate(false);
    EXPECT_EQ(told(), "");
}

TEST(DateTimeControlTest, takes_a_year_of_two_digits_in_all_digits) {
    // 2000 was a leap year and 1900 wasn't, so 29 February also shows that the year 00 is taken as
    // 2000.
    const QDate leapDay(2000, 2, 29);
    for (const char* const name : {"en_GB", "en_US", "de_DE", "fa_IR", "mr_IN"}) {
        const QLocale locale(QString::fromLatin1(name));
        CLitDateTimeCtrl field;
        field.setLocale(locale);
        QString format = locale.dateFormat(QLocale::ShortFormat);
        // Turns the language's own format into one with a two-digit year: dd/MM/yyyy becomes
        // dd/MM/yy. A single y is doubled only if there is no yy yet, or yy would grow to yyyy
        // again.
        format.replace(QStringLiteral("yyyy"), QStringLiteral("yy"));
        if (!format.contains(QStringLiteral("yy"))) format.replace(u'y', QStringLiteral("yy"));
        // The text is written with the language's own digits, which for fa_IR and mr_IN aren't 0
        // to 9. It goes into the inner line edit as typed text would, and interpretText then has
        // to read it.
        field.findChild<QLineEdit*>()->setText(locale.toString(leapDay, format));
        field.interpretText();
        EXPECT_EQ(field.date(), leapDay) << name << ' ' << qPrintable(field.text());
    }
}

TEST(DateTimeControlTest, takes_the_wide_signs_of_an_input_method) {
    CLitDateTimeCtrl field;
    field.setLocale(QLocale(QStringLiteral("ja_JP")));
    // Digits, slashes, colon and space are all the full-width forms, none of which equals its
    // ASCII sign.
    field.findChild<QLineEdit*>()->setText(QStringLiteral("２０００／２／２９　１２：３０"));
    field.interpretText();
    EXPECT_EQ(field.dateTime(), QDateTime({2000, 2, 29}, {12, 30}, Qt::UTC));
}
