/*
 * Tests the property grid by showing a set of properties in an active window and working its rows
 * by keys, mouse, clipboard and drops. Add puts a property into the set, Show or Refresh brings it
 * into the grid, and the test then compares the stored value with the text in the row. The number
 * of edits tells whether a value was sent at all, which equal values wouldn't show. Locale, time
 * zone, preferences and the prompt responder belong to the whole process, so a test that changes
 * one sets it back.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/forms/LitScalarForms.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropLogFont.h"
#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/panels/properties/LitDlgLink.h"
#include "platform/Folders.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QCalendarWidget>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QDragEnterEvent>
#include <QLineEdit>
#include <QLocale>
#include <QMimeData>
#include <QPushButton>
#include <QScopeGuard>
#include <QScrollBar>
#include <QTimer>
#include <QToolButton>

#include <numbers>

namespace {

class LitPropListCtrlTest : public testing::Test {
protected:
    using Real = CLitPropNumerical<double>;
    using Whole = CLitPropNumerical<std::int32_t>;

    // A property under a key that is already in the set takes the place of the former one. While
    // the grid is shown, it needs a Refresh before the row follows.
    template <class Property>
    Property& Add(const QString& key, const typename Property::ValueType& value, int category = 0,
                  std::uint16_t order = 0xFFFF) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        // Without a label of its own a row is named by its key, which is what the tests look for.
        property->SetLabelId(0);
        property->SetGroup(category);
        property->SetOrder(order);
        m_set->SetProperty(property);
        return *property;
    }
    // The key must be in the set with a fitting type, as the result of Find is used at once.
    template <class Property>
    auto Get(const QString& key) {
        return m_set->Find<Property>(key)->GetValue();
    }
    // May be called again for a changed set. A failed assertion in here ends this method but not
    // the test that called it.
    void Show() {
        m_grid.SetPropertySet(m_set);
        m_grid.m_onChanged = [this] { ++m_nEdits; };
        m_grid.Refresh();
        // The size matters to tests that need rows out of view or send the mouse to a fixed point.
        m_grid.resize(400, 300);
        ASSERT_TRUE(showActive(m_grid));
    }
    // Replaces the whole text of the field and confirms it with Return, as pasting alone doesn't
    // end the entry.
    void Paste(const QString& key, const QString& text) {
        QApplication::clipboard()->setText(text);
        auto& field = m_user.Reach<QLineEdit>(key);
        field.setFocus();
        field.selectAll();
        field.paste();
        m_user.Press(Qt::Key_Return);
    }
    // Goes down the rows as they are laid out, so the rows of a collapsed category are missing
    // from the result.
    std::string Names() {
        QStringList names;
        for (QModelIndex row = m_grid.model()->index(0, 0); row.isValid();
             row = m_grid.indexBelow(row))
            names << row.data().toString();
        return names.join(u',').toStdString();
    }

    UserFolder m_folder;
    const LitRef<CLitVornic> m_core = MakeDocument();
    const LitRef<CLitPropertySet> m_set = LitMake<CLitPropertySet>();
    // Declared after the document and the set, so that it is destroyed before them.
    CLitPropListCtrl m_grid;
    GridUser m_user{m_grid};
    // Counts the calls by which the grid reports a change. Tests set it to 0 where they count
    // anew.
    int m_nEdits = 0;
};

TEST_F(LitPropListCtrlTest, rows_are_ordered_and_stay_as_the_user_left_them) {
    constexpr int DEBUG_CATEGORY = 99;
    Add<Whole>("a", 1, DEBUG_CATEGORY);
    Add<Whole>("Z", 1, DEBUG_CATEGORY);
    Add<Whole>("z", 1, DEBUG_CATEGORY, 3);
    Add<CLitPropString>("top", "one");
    Add<Whole>("hidden", 1).SetVisible(false);
    Show();
    // The row without a category comes first and the invisible one is left out. Within the
    // category z leads by its order 3; Z and a have the same order and follow by character code,
    // capitals first.
    EXPECT_EQ(Names(), "top,Debug information,z,Z,a");

    // New values keep the controls; a new kind of row doesn't.
    QWidget* const control = &m_user.Reach("top");
    m_grid.SetCurrentRow(m_grid.FindItem("top"));
    m_grid.OnCmdMsg(COMMAND_COLLAPSE_CATEGORIES, nullptr);
    EXPECT_FALSE(m_grid.FindItem("a")->GetControl()->isVisible());
    Add<CLitPropString>("top", "two");
    m_grid.Refresh();
    // Reads through the pointer taken before the Refresh, which holds only because the control was
    // kept.
    EXPECT_EQ(static_cast<QLineEdit*>(control)->text(), "two");
    Add<CLitPropString>("top", "two\nlines").SetMultiLine(true);
    m_grid.Refresh();
    // A text of several lines needs another kind of control, so this one is replaced. The
    // collapsed category and the selected row must survive that.
    EXPECT_NE(m_grid.FindItem("top")->GetControl(), control);
    EXPECT_EQ(Names(), "top,Debug information");
    EXPECT_EQ(m_grid.GetSelectedRowKeys(), std::set<QString>{"top"});

    m_grid.OnCmdMsg(COMMAND_PROPERTIES_ALPHABETICALLY, nullptr);
    // Sorted by name, the order 3 of z no longer counts. Categories aren't rows any more and stand
    // in brackets behind the name.
    EXPECT_EQ(Names(), "Z [Debug information],a [Debug information],top,z [Debug information]");
}

TEST_F(LitPropListCtrlTest, typed_numbers_are_converted_limited_and_sent_only_when_changed) {
    CLitUnit centimetres = m_core->GetUnitManager()->GetLengthUnit();
    centimetres.m_nRange = CLitUnit::LIT_UNIT_CENTIMETER;
    m_core->GetUnitManager()->SetLengthUnit(centimetres);
    CLitUnit gradians = m_core->GetUnitManager()->GetAngleUnit();
    gradians.m_nRange = 2;
    m_core->GetUnitManager()->SetAngleUnit(gradians);
    m_grid.SetVornic(m_core.get());
    Show();

    // Taken from the inches in a metre. 25.4 differs from this by about 1e-10, more than the 1e-13
    // allowed below.
    constexpr double INCH = 1000 / 39.37007874;
    // Lengths are stored in millimetres and shown in centimetres, so "2,5" is stored as 25 and
    // shown as 2.500. A typed unit goes before that of the document: "2 mm" is stored as 2 and
    // shown as 0.200. A unit of another kind, such as "2 Deg" or "2 mm2" for a length, leaves the
    // former value.
    const struct {
        const char* key;
        const char* typed;
        // Return takes the text even if it reads as before: 12.3456 is shown as 1.235, and typing
        // that stores 12.35. Down stores it only if it reads differently, so that passing through
        // a row doesn't cost digits. Escape drops the entry.
        int lastKey;
        // In the unit of the property itself. Opacity is a share of 255, so "40%" is 102, while
        // "filled" counts percent and stores 40. Half an inch is 36 points. "100 Grad" is a right
        // angle, pi / 2, for the angle shown in gradians, but "90 Grad" stays 90 for "turn", which
        // is in degrees.
        double stored;
        // Shows three decimals, or two in rows with a range, and rounds -0.0001 to 0.000 without a
        // sign. Areas carry their unit, and the text "1.000 cm²" can be typed back as it is shown.
        const char* shown;
    } cases[] = {{"length", "2,5", Qt::Key_Return, 25, "2.500"},
                 {"length", "2.5", Qt::Key_Down, 25, "2.500"},
                 {"length", "2.5", Qt::Key_Escape, 12.3456, "1.235"},
                 {"length", "1.235", Qt::Key_Return, 12.35, "1.235"},
                 {"length", "1.235", Qt::Key_Down, 12.3456, "1.235"},
                 {"plain", "0.123456789012", Qt::Key_Return, 0.123456789012, "0.123"},
                 {"plain", "-0.0001", Qt::Key_Return, -0.0001, "0.000"},
                 {"plain", "abc", Qt::Key_Return, 1, "1.000"},
                 {"length", "2 mm", Qt::Key_Return, 2, "0.200"},
                 {"length", "1\"", Qt::Key_Return, INCH, "2.540"},
                 {"length", "1 IN", Qt::Key_Return, INCH, "2.540"},
                 {"length", "2 Meters", Qt::Key_Return, 2000, "200.000"},
                 {"length", "2 mm2", Qt::Key_Return, 12.3456, "1.235"},
                 {"length", "2 Deg", Qt::Key_Return, 12.3456, "1.235"},
                 {"plain", "5 mm", Qt::Key_Return, 1, "1.000"},
                 {"plain", "40%", Qt::Key_Return, 1, "1.000"},
                 {"turn", "45 deg", Qt::Key_Return, 45, "45.000"},
                 {"turn", "90 Grad", Qt::Key_Return, 90, "90.000"},
                 {"angle", "100 Grad", Qt::Key_Return, std::numbers::pi / 2, "100.000"},
                 {"turn", "50 %", Qt::Key_Return, 1, "1.000"},
                 {"cone", "180°", Qt::Key_Return, std::numbers::pi, "3.142"},
                 {"scale", "150 %", Qt::Key_Return, 1.5, "1.500"},
                 {"filled", "40%", Qt::Key_Return, 40, "40.000"},
                 {"opacity", "40%", Qt::Key_Return, 102, "102.000"},
                 {"sheet", "0.2 cm", Qt::Key_Return, 2, "2.000"},
                 {"sheet", "3 px", Qt::Key_Return, 1, "1.000"},
                 {"wire", "3 px", Qt::Key_Return, 3, "3.000"},
                 {"wire", "3 mm", Qt::Key_Return, 1, "1.000"},
                 {"font", "0.5 in", Qt::Key_Return, 36, "36.000"},
                 {"area", "500 mm2", Qt::Key_Return, 500, "5.000 cm²"},
                 {"area", "2,5", Qt::Key_Return, 250, "2.500 cm²"},
                 {"area", "1.000 cm²", Qt::Key_Return, 100, "1.000 cm²"},
                 {"ranged", "5 deg", Qt::Key_Return, 1, "1.00"},
                 {"share", "50 %", Qt::Key_Return, 0.5, "0.50"},
                 {"slid", "99", Qt::Key_Return, 99, "99.00"},
                 {"slid", "-9", Qt::Key_Return, 0, "0.00"},
                 {"ranged", "99", Qt::Key_Return, 10, "10.00"}};
    // Each case starts from new properties, so input that is refused shows up as the first value,
    // 12.3456 for the length and 1 for most others.
    for (const auto& [key, typed, lastKey, stored, shown] : cases) {
        Add<Real>("length", 12.3456).SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
        Add<Real>("area", 100).SetUnitType(CLitUnit::LIT_UNIT_AREA);
        Add<Real>("angle", 1).SetUnitType(CLitUnit::LIT_UNIT_ANGLE);
        Add<Real>("plain", 1);
        // The last argument decides whether the upper end also limits what is typed: 99 becomes 10
        // here and stays 99 in "slid". The lower end holds in both, so -9 becomes 0 there.
        Add<Real>("ranged", 1).SetRange(0, 10, true);
        Add<Real>("slid", 1).SetRange(0, 10, false);
        auto& share = Add<Real>("share", 1);
        share.SetRange(0, 1, true);
        share.SetPlainUnit(LitPlainUnit::Share);
        for (const auto& [plain, unit] : {std::pair("scale", LitPlainUnit::Share),
                                          {"turn", LitPlainUnit::Degree},
                                          {"cone", LitPlainUnit::Radian},
                                          {"filled", LitPlainUnit::Percent},
                                          {"opacity", LitPlainUnit::ByteShare},
                                          {"sheet", LitPlainUnit::Millimetre},
                                          {"wire", LitPlainUnit::Pixel},
                                          {"font", LitPlainUnit::Point}})
            Add<Real>(plain, 1).SetPlainUnit(unit);
        m_grid.Refresh();
        m_user.Type(key, typed, lastKey);
        EXPECT_NEAR(Get<Real>(key), stored, 1e-13) << typed;
        EXPECT_EQ(m_user.Reach<QLineEdit>(key).text(), shown) << typed;
        // After each of these keys the list has the focus again, so that the next key goes to a
        // row and not into the field.
        EXPECT_TRUE(m_grid.hasFocus()) << typed;
    }
    // Twelve of the 37 cases send nothing: nine texts that are refused, the one dropped by Escape,
    // the unchanged one left by Down, and the area that was typed as it was.
    EXPECT_EQ(m_nEdits, 25);

    // The last case left 10 in the set. It must stay there while the thumb moves and change once
    // it is let go, at 0.3 of the range up to 10. The tolerance is for the whole steps of the
    // slider.
    m_user.Drag("ranged", {0.5, 0.3}, [this] { EXPECT_EQ(Get<Real>("ranged"), 10); });
    EXPECT_NEAR(Get<Real>("ranged"), 3, 0.02);
}

TEST_F(LitPropListCtrlTest, whole_lengths_show_fractions_of_inches) {
    CLitUnit inches = m_core->GetUnitManager()->GetLengthUnit();
    inches.m_nRange = CLitUnit::LIT_UNIT_INCH;
    m_core->GetUnitManager()->SetLengthUnit(inches);
    m_grid.SetVornic(m_core.get());
    Add<Whole>("length", 2540).SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
    Show();
    // 2540 mm are 100 inches. The stored value is whole, but the shown one need not be.
    EXPECT_EQ(m_user.Reach<QLineEdit>("length").text(), "100.000");
    m_user.Type("length", "50");
    EXPECT_EQ(Get<Whole>("length"), 1270);
    m_user.Type("length", "2.54 cm");
    // 25.4 mm are rounded to 25, and the field then shows what was stored and not what was typed:
    // 25 / 25.4 is 0.984.
    EXPECT_EQ(Get<Whole>("length"), 25);
    EXPECT_EQ(m_user.Reach<QLineEdit>("length").text(), "0.984");
}

TEST_F(LitPropListCtrlTest, small_user_numbers_keep_their_digits) {
    Add<Real>("Meta.Leak", 1);
    Show();
    // A value that three decimals would turn into 0.000 keeps its own digits, while 0.05 is filled
    // up to three. A property of the program shows 0.000 in such a case, as the one with -0.0001
    // above does.
    for (const auto& [typed, shown] :
         {std::pair("0.0004", "0.0004"), {"1.18e-07", "1.18e-07"}, {"0.05", "0.050"}}) {
        m_user.Type("Meta.Leak", typed);
        EXPECT_EQ(m_user.Reach<QLineEdit>("Meta.Leak").text(), shown);
    }
}

TEST_F(LitPropListCtrlTest, numbers_are_read_and_typed_with_the_decimal_sign_of_the_document) {
    m_grid.SetVornic(m_core.get());
    Show();
    // The sign is set at the length unit but holds for every number in the grid, also for those
    // without a unit and for user properties.
    for (const char sign : {',', ';', '.'}) {
        CLitUnit length = m_core->GetUnitManager()->GetLengthUnit();
        length.m_cSeparator = sign;
        m_core->GetUnitManager()->SetLengthUnit(length);
        // Starts again from 1, as the number from the round before would otherwise pass for the
        // one typed now.
        Add<Real>("length", 1).SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
        Add<Real>("plain", 1);
        Add<Real>("Meta.Mass", 1);
        m_grid.Refresh();
        const QString number = QStringLiteral("78") + QLatin1Char(sign) + QStringLiteral("057");
        for (const char* const key : {"length", "plain", "Meta.Mass"}) {
            m_user.Type(key, number);
            EXPECT_EQ(Get<Real>(key), 78.057) << key << sign;
            EXPECT_EQ(m_user.Reach<QLineEdit>(key).text(), number);
        }
    }
}

TEST_F(LitPropListCtrlTest, numbers_are_copied_with_the_decimal_sign_of_the_desktop) {
    QLocale::setDefault(QLocale::German);
    // Sets the locale back also when the test is left by an exception, such as the one for a row
    // that isn't found.
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    Add<Real>("length", 200);
    Add<CLitPropString>("version", "1.2");
    Show();
    // A number changes its sign on the way to the clipboard, so that other programs can read it. A
    // version is a text and must keep its point.
    for (const auto& [key, copied] : {std::pair("length", "200,000"), {"version", "1.2"}}) {
        auto& field = m_user.Reach<QLineEdit>(key);
        field.setFocus();
        field.selectAll();
        field.copy();
        EXPECT_EQ(QApplication::clipboard()->text(), copied);
    }
    // Only the copy follows the desktop; the field still shows the point.
    EXPECT_EQ(m_user.Reach<QLineEdit>("length").text(), "200.000");
}

TEST_F(LitPropListCtrlTest, whole_numbers_are_kept_as_typed_or_rounded) {
    Show();
    // Two thousand million just fits into 32 bits and must arrive unchanged. Fractions go to the
    // nearest whole number, away from zero for 2.7 and -2.7 alike. The comma doesn't group
    // thousands, so "1,250" must not become 1250.
    for (const auto& [typed, stored] :
         {std::pair("2000000000", 2000000000), {"2.7", 3}, {"-2.7", -3}, {"1,250", 1}}) {
        Add<Whole>("count", 1);
        m_grid.Refresh();
        m_user.Type("count", typed);
        EXPECT_EQ(Get<Whole>("count"), stored) << typed;
    }
}

TEST_F(LitPropListCtrlTest, tab_keeps_what_was_typed_and_goes_to_the_next_value) {
    Add<CLitPropString>("a", "", 0, 1);
    // Tab has to pass by this row and all the locked ones after it, since there is nothing to type
    // in them.
    Add<CLitProp<bool>>("fixed", true, 0, 2).SetMarks(LIT_PROP_READ_ONLY);
    // Out of view at first.
    for (int order = 3; order < 30; ++order)
        Add<CLitProp<bool>>(QString::number(order), true, 0, std::uint16_t(order))
            .SetMarks(LIT_PROP_READ_ONLY);
    Add<CLitPropString>("b", "", 5, 30);
    Show();
    // Tab confirms the 1 and goes on to "b" in the other category, and Backtab returns to "a". The
    // 3 must replace the 1 there and not follow it, so the text has to be selected on arrival.
    m_user.Type("a", "1", Qt::Key_Tab);
    GridUser::Press(Qt::Key_Backtab);
    GridUser::Press(Qt::Key_unknown, "3");
    GridUser::Press(Qt::Key_Tab);
    GridUser::Press(Qt::Key_unknown, "4");
    GridUser::Press(Qt::Key_Return);
    EXPECT_EQ(Get<CLitPropString>("a"), "3");
    EXPECT_EQ(Get<CLitPropString>("b"), "4");
    // The row was below the visible part when the grid was shown.
    EXPECT_TRUE(m_grid.rect().contains(m_user.Reach("b").geometry()));
}

TEST_F(LitPropListCtrlTest, mixed_values_are_blank_until_the_user_gives_one) {
    // A property that isn't marked as changed stands for objects whose values differ. The value
    // stored in it is just one of them and must not be shown.
    Add<CLitProp<bool>>("flag", true).ResetChanged();
    Add<Whole>("number", 7).ResetChanged();
    Add<CLitPropString>("text", "some").ResetChanged();
    Add<CLitPropPath>("path", "some").ResetChanged();
    auto& choice = Add<CLitPropEnum>("Text.LinkedProperty", 1);
    choice.AddItem(0, "Text String");
    choice.AddItem(1, "Mass (kg) (Meta.Mass)");
    choice.ResetChanged();
    Show();
    EXPECT_EQ(m_user.Reach<QCheckBox>("flag").checkState(), Qt::PartiallyChecked);
    EXPECT_EQ(m_user.Reach<QLineEdit>("number").text(), "");
    EXPECT_EQ(m_user.Reach<QComboBox>("Text.LinkedProperty").currentIndex(), -1);
    // The label loses the word that the row's name already says.
    EXPECT_EQ(m_user.Reach<QComboBox>("Text.LinkedProperty").itemText(0), "String");

    // The first press turns the undecided box on, the second turns it off.
    m_user.Type("flag", " ", 0);
    EXPECT_EQ(m_user.Reach<QCheckBox>("flag").checkState(), Qt::Checked);
    m_user.Type("flag", " ", 0);
    EXPECT_FALSE(Get<CLitProp<bool>>("flag"));
    // 7 is also the value stored behind the blank field. Comparing the two would lose the entry,
    // so the property must count as changed.
    m_user.Type("number", "7");
    EXPECT_TRUE(m_set->FindPropertyByName(u"number")->IsChanged());
    // One letter picks the entry that starts with it. The key in its last brackets is stored under
    // a second property, which the test never added itself.
    m_user.Type("Text.LinkedProperty", "M", 0);
    EXPECT_EQ(Get<CLitPropString>("Text.LinkedPropertyName"), "Meta.Mass");

    // Letters that were removed again empty the texts only if that is confirmed.
    for (const QString key : {"text", "path"})
        for (const bool isConfirmed : {false, true}) {
            m_nEdits = 0;
            // Leaves the field empty, as it was, but touched. Return then sends the empty text;
            // moving the focus away sends nothing.
            m_user.Type(key, "x", Qt::Key_Backspace);
            if (isConfirmed)
                GridUser::Press(Qt::Key_Return);
            else
                m_grid.setFocus();
            EXPECT_EQ(m_nEdits, int(isConfirmed)) << qPrintable(key);
        }
}

TEST_F(LitPropListCtrlTest, a_dialog_confirmed_as_it_came_leaves_mixed_values_alone) {
    Add<CLitProp<CLitLink>>("Link", CLitLink("view://Front")).ResetChanged();
    auto& text = Add<CLitPropString>("text", "two\nlines");
    text.SetMultiLine(true);
    text.ResetChanged();
    // Without a responder the dialogs really open. The former one is kept and put back at the end.
    platform::PromptResponder* const responder = platform::setPromptResponder(nullptr);
    Show();
    for (const char* key : {"Link", "text"}) {
        auto& button = m_user.Reach<QToolButton>(key);
        bool confirmed = false;
        // The click on the button returns only after its dialog is closed. The timer is started
        // before and fires inside the dialog's own event loop.
        QTimer::singleShot(0, [&confirmed] {
            FindControl<QPushButton>(*QApplication::activeModalWidget(), LIT_ID_OK)->click();
            confirmed = true;
        });
        button.click();
        // If no dialog had come, the count of 0 below would prove nothing.
        EXPECT_TRUE(confirmed) << key;
        EXPECT_EQ(m_nEdits, 0) << key;
    }
    platform::setPromptResponder(responder);
}

TEST_F(LitPropListCtrlTest, other_kinds_of_rows_show_and_send_their_values) {
    auto& names = Add<CLitPropEnumString>("names", "1");
    names.AddItem("1", "Zeta");
    names.AddItem("2", "Alpha");
    names.AddItem("3", "Alpha");
    Add<CLitPropAction>("action", true);
    Add<CLitPropString>("Security.Password", "secret");
    const QDateTime noon(QDate(2020, 5, 17), QTime(12, 0));
    Add<CLitProp<QDateTime>>("time", noon);
    Show();

    // The entries are sorted by label, Alpha, Alpha, Zeta, which puts the current one last.
    EXPECT_EQ(m_user.Reach<QComboBox>("names").currentIndex(), 2);
    m_user.Type("names", "A", 0);
    // Of two equal labels the first is taken, and what is stored is its value and not its
    // position.
    EXPECT_EQ(Get<CLitPropString>("names"), "2");
    m_user.Reach<QPushButton>("action").click();
    EXPECT_TRUE(Get<CLitPropAction>("action"));
    // The choice and the button. The button counts although its property was true already.
    EXPECT_EQ(m_nEdits, 2);
    EXPECT_FALSE(m_user.Reach<QLineEdit>("Security.Password").displayText().contains("secret"));
    // The password must not get out by the formatted text either, where no field masks it.
    EXPECT_EQ(m_grid.FindItem("Security.Password")->FormatValue(), "");
    EXPECT_EQ(m_user.Reach<QDateTimeEdit>("time").dateTime(), noon);
    // A date that is set in the field is sent at once, without Return.
    m_user.Reach<QDateTimeEdit>("time").setDate(noon.date().addDays(1));
    EXPECT_EQ(Get<CLitProp<QDateTime>>("time"), noon.addDays(1));
}

TEST_F(LitPropListCtrlTest, screen_readers_hear_names_and_values_also_of_what_cannot_be_changed) {
    Add<CLitPropEnumString>("choice", "1").AddItem("1", "Zeta");
    Add<CLitProp<bool>>("tick", false);
    Add<CLitPropColor>("colour", CLitColor(255, 128, 0));
    Add<CLitProp<QDateTime>>("time", QDateTime(QDate(2020, 5, 17), QTime(12, 0)));
    Add<CLitPropPath>("Map.Path", "old.bmp");
    for (const bool locked : {false, true}) {
        // The expression "." matches every key and so locks all the rows.
        CLitPreferences::GetInstance().SetDisableMatchingProperties(locked ? "." : "");
        Show();
        // Read from the field, as the way it is written depends on the locale.
        const QString time = m_user.Reach<QDateTimeEdit>("time").text();
        const std::pair<const char*, QString> cases[] = {{"choice", "Zeta"},
                                                         {"tick", "No"},
                                                         {"colour", "#ff8000"},
                                                         {"time", time},
                                                         {"Map.Path", "old.bmp"}};
        QAccessibleInterface* const list = QAccessible::queryAccessibleInterface(&m_grid);
        for (const auto& [key, value] : cases) {
            // A control made of several widgets hands the focus on to one of them. That one must
            // bear the name, since it is where a screen reader stops.
            QWidget* control = &m_user.Reach(key);
            while (control->focusProxy())
                control = control->focusProxy();
            EXPECT_EQ(control->accessibleName(), key);

            m_grid.SetCurrentRow(m_grid.FindItem(key));
            // The current row is reached as the focus child of the list, so its text can be heard
            // even if its control is disabled.
            const QAccessibleInterface* const row = list->focusChild();
            ASSERT_TRUE(row);
            EXPECT_EQ(row->text(QAccessible::Name), key);
            EXPECT_EQ(row->text(QAccessible::Description), value) << key;
        }
    }
    CLitPreferences::GetInstance().SetDisableMatchingProperties({});
}

TEST_F(LitPropListCtrlTest, a_choice_that_is_not_in_the_list_is_shown_until_another_is_made) {
    auto& metal = Add<CLitPropEnumString>("metal", "Bronze");
    metal.AddItem("1", "Steel");
    metal.AddItem("2", "Brass");
    Show();
    const auto& list = m_user.Reach<QComboBox>("metal");
    // No entry has this value, so it is shown as it is stored instead of leaving the box empty.
    EXPECT_EQ(list.currentText(), "Bronze");
    m_user.Type("metal", "S", 0);
    EXPECT_EQ(Get<CLitPropString>("metal"), "1");
    EXPECT_EQ(list.currentText(), "Steel");
    // The entry for the unknown value is gone once another is chosen, so that it can't be picked
    // again.
    EXPECT_EQ(list.count(), 2);
}

TEST_F(LitPropListCtrlTest, a_view_that_leans_is_set_upright_by_the_nearest_axis) {
    const auto viewport = LitMake<CLitViewport>();
    m_core->GetViewportManager()->AddViewport(viewport.get());
    // Mode 2 with axes of its own that lean by 0.2, which the list shows as "Custom".
    viewport->GetNavigator()->SetVerticalMode(2, CLitFrame({}, {1, 0, 0}, {0, 1, 0.2f}));
    const QString key = "Navigator.Camera.Vertical";
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    // The set gets the property made by the viewport itself and not one made by Add.
    m_set->SetProperty(viewport->GetPropertyById(id));
    Show();
    EXPECT_EQ(m_user.Reach<QComboBox>(key).currentText(), "Custom");
    m_user.Type(key, "Z", 0);
    EXPECT_EQ(m_nEdits, 1);
    // The mode number is 2 again, this time without axes. An edit that went by the number alone
    // would find nothing to change.
    EXPECT_EQ(m_set->Find<CLitPropVertical>(key)->GetValue(), 2u);
    EXPECT_FALSE(m_set->Find<CLitPropVertical>(key)->GetAxes());
    m_core->GetViewportManager()->RemoveViewport(viewport.get());
}

TEST_F(LitPropListCtrlTest, a_pasted_cell_leaves_its_line_break_behind) {
    Add<CLitPropString>("id", "");
    Show();
    // Spreadsheets end a copied cell with a line break, in one of these two forms. It must not get
    // into the value.
    for (const char* const cell : {"12\n", "13\r\n"}) {
        Paste("id", cell);
        EXPECT_EQ(Get<CLitPropString>("id"), QString(cell).trimmed());
    }
}

TEST_F(LitPropListCtrlTest, what_is_dropped_on_a_value_is_kept_at_once_unless_people_type_there) {
    Add<CLitPropString>("id", "");
    Show();
    auto& field = m_user.Reach<QLineEdit>("id");
    // A widget takes a drop only after the drag has entered it, so both events are sent. They
    // don't own the data, which has to live until the events are handled.
    const auto drop = [&](const QString& text) {
        QMimeData data;
        data.setText(text);
        QDragEnterEvent enter({2, 2}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(&field, &enter);
        QDropEvent drop({2, 2}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(&field, &drop);
        runEvents();
    };
    // Nobody is typing in the field, so the dropped text is stored without being confirmed.
    m_grid.setFocus();
    drop("ab");
    EXPECT_TRUE(waitFor([this] { return Get<CLitPropString>("id") == "ab"; }));
    // With the focus in the field the drop is part of an entry that isn't finished. It lands near
    // the left edge, before "ab", and is stored when the focus leaves, as "cab".
    field.setFocus();
    drop("c");
    EXPECT_EQ(Get<CLitPropString>("id"), "ab");
    m_grid.setFocus();
    EXPECT_EQ(Get<CLitPropString>("id"), "cab");
}

TEST_F(LitPropListCtrlTest, a_pasted_path_or_link_loses_its_blanks_unless_it_names_a_view) {
    Add<CLitProp<CLitLink>>("Link", CLitLink());
    Add<CLitPropPath>("Map.Path", "");
    Show();
    // Blanks at the ends are lost and the one inside a file name stays. A view may have a name
    // that ends with a blank, and without it the link would miss the view.
    for (const auto& [pasted, link] : {std::pair("https://a.b/c ", "https://a.b/c"),
                                       {" My manual.pdf ", "My manual.pdf"},
                                       {"view://Front ", "view://Front "}}) {
        Paste("Link", pasted);
        EXPECT_EQ(Get<CLitProp<CLitLink>>("Link").m_strValue, link);
    }
    Paste("Map.Path", "/maps/oak.png ");
    EXPECT_EQ(Get<CLitPropPath>("Map.Path"), "/maps/oak.png");
}

TEST_F(LitPropListCtrlTest, each_document_labels_its_own_user_properties) {
    const LitRef<CLitVornic> other = MakeDocument();
    // Both documents define the same key. The property of the second comes last and is the one
    // left in the set, yet the grid shows the first document and must take the label from there.
    for (const auto& [core, label] : {std::pair(m_core, "Cost"), {other, "Price"}}) {
        const auto definition = LitMake<CLitMetaPropertyDef>(u"Meta.Cost");
        definition->SetType("string");
        definition->SetDefaultLabel(label);
        core->GetPropertyManager()->AddDefinition(definition);
        m_set->SetProperty(definition->CreateProperty());
    }
    m_grid.SetVornic(m_core.get());
    Show();
    EXPECT_EQ(m_grid.FindItem("Meta.Cost")->GetLabel(), "Cost");
}

TEST_F(LitPropListCtrlTest, dates_are_the_same_in_every_time_zone) {
    // A null value means that the variable wasn't set, which at the end is told apart from an
    // empty one.
    const QByteArray zone = qgetenv("TZ");
    // In this notation the sign is reversed: the zone is nine hours ahead of UTC.
    qputenv("TZ", "<+09>-9");
    const QDateTime noon(QDate(2020, 5, 17), QTime(12, 0), Qt::UTC);
    Add<CLitProp<QDateTime>>("time", noon);
    Add<CLitProp<QDateTime>>("none", QDateTime());
    Show();
    auto& field = m_user.Reach<QDateTimeEdit>("time");
    // Noon in UTC has to read 12:00, and not 21:00 as in local time.
    EXPECT_EQ(field.time(), noon.time());
    field.setDate(noon.date().addDays(1));
    EXPECT_TRUE(
        LitValueForm<QDateTime>::IsEqual(Get<CLitProp<QDateTime>>("time"), noon.addDays(1)));
    field.setFocus();
    // An empty field that is confirmed means no date, which is stored as an invalid one.
    field.findChild<QLineEdit*>()->clear();
    GridUser::Press(Qt::Key_Return);
    EXPECT_FALSE(Get<CLitProp<QDateTime>>("time").isValid());
    auto& blank = m_user.Reach<QDateTimeEdit>("none");
    // Four pixels from the right edge is the arrow that opens the calendar.
    GridUser::SendMouse(blank, QEvent::MouseButtonPress, {blank.width() - 4, blank.height() / 2});
    EXPECT_TRUE(blank.calendarWidget()->isVisible());
    // The calendar of an empty date opens at today's year, not at the earliest date the field can
    // hold.
    EXPECT_EQ(blank.calendarWidget()->yearShown(), QDate::currentDate().year());
    // The calendar is a window of its own that would stay open over the grid.
    blank.calendarWidget()->window()->close();
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
}

TEST_F(LitPropListCtrlTest, dates_change_only_when_the_user_has_entered_another) {
    // Its times are written without seconds.
    QLocale::setDefault(QLocale(QLocale::German));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    // The grid was made with the fixture, before the default changed, and doesn't take it over by
    // itself.
    m_grid.setLocale(QLocale());
    // Seconds and milliseconds don't appear in the field. Reading its text back without an actual
    // change would lose them.
    const QTime precise(12, 0, 37, 500);
    const QDateTime noon(QDate(2020, 5, 17), precise, Qt::UTC);
    Add<CLitProp<QDateTime>>("time", noon);
    Add<CLitProp<QDateTime>>("mixed", noon).ResetChanged();
    Show();
    // Presses the keys in the field, moves the focus back to the grid and gives the number of
    // edits. Keys below 128 are characters and bring their text, Key_1 for example a "1"; the
    // others are sent without one.
    const auto enter = [&](const QString& key, std::initializer_list<int> keys) {
        m_nEdits = 0;
        m_user.Reach<QDateTimeEdit>(key).setFocus();
        for (const int pressed : keys)
            GridUser::Press(pressed, pressed < 128 ? QString(QChar(pressed)) : QString());
        m_grid.setFocus();
        return m_nEdits;
    };
    EXPECT_EQ(enter("time", {Qt::Key_Return}), 0);
    EXPECT_EQ(enter("time", {Qt::Key_1, Qt::Key_Escape}), 0);
    // After Escape the field is as it was, so the Return that follows has nothing to send.
    EXPECT_EQ(enter("time", {Qt::Key_1, Qt::Key_Escape, Qt::Key_Return}), 0);
    EXPECT_EQ(Get<CLitProp<QDateTime>>("time"), noon);
    EXPECT_EQ(enter("time", {Qt::Key_Delete}), 1);
    // Delete takes the 1 from 17 and leaves the 7th of May. The 37.5 seconds stay, although the
    // field can't show them.
    EXPECT_EQ(Get<CLitProp<QDateTime>>("time"), QDateTime(QDate(2020, 5, 7), precise, Qt::UTC));

    EXPECT_EQ(enter("mixed", {Qt::Key_Return}), 0);
    // A mixed date that is emptied but not confirmed is left alone; only Return makes it an entry.
    EXPECT_EQ(enter("mixed", {Qt::Key_Backspace}), 0);
    // As texts are.
    EXPECT_EQ(enter("mixed", {Qt::Key_Backspace, Qt::Key_Return}), 1);
    EXPECT_FALSE(Get<CLitProp<QDateTime>>("mixed").isValid());
}

TEST_F(LitPropListCtrlTest, dates_are_typed_as_people_write_them) {
    const QDateTime noon(QDate(2020, 5, 17), QTime(12, 0), Qt::UTC);
    // Month names and plain numbers are both read, a missing time means midnight, and the year
    // "00" is 2000, which had a 29 February. A word that is no date has no stored value here and
    // leaves what was there.
    const struct {
        const char* typed;
        QDateTime stored;
    } cases[] = {{"29 feb 2024", {QDate(2024, 2, 29), QTime(0, 0), Qt::UTC}},
                 {"2003-03-31", {QDate(2003, 3, 31), QTime(0, 0), Qt::UTC}},
                 {"1 Jan 1999 10:30", {QDate(1999, 1, 1), QTime(10, 30), Qt::UTC}},
                 {"29 feb 00", {QDate(2000, 2, 29), QTime(0, 0), Qt::UTC}},
                 {"soon", {}}};
    for (const auto& [typed, stored] : cases)
        for (const QDateTime& former : {QDateTime(), noon}) {
            Add<CLitProp<QDateTime>>("time", former);
            Show();
            auto& field = m_user.Reach<QDateTimeEdit>("time");
            // Enters the field as the Tab key does. What is typed must then replace the former
            // date as a whole.
            field.setFocus(Qt::TabFocusReason);
            for (const QChar character : QString(typed))
                GridUser::Press(Qt::Key_unknown, character);
            GridUser::Press(Qt::Key_Return);
            EXPECT_EQ(Get<CLitProp<QDateTime>>("time"), stored.isValid() ? stored : former)
                << typed;
            EXPECT_TRUE(m_grid.hasFocus());
        }
}

TEST_F(LitPropListCtrlTest, a_locked_row_is_changed_neither_by_keys_nor_by_its_dialog) {
    ScriptedPrompts prompts;
    Add<CLitPropPath>("Map.Path", "old.bmp");
    Show();
    // The locked round comes first, while the value is still the one from the start. The second
    // round shows that the same keys do work.
    for (const bool locked : {true, false}) {
        // The expression is in small letters but locks "Map.Path", so case doesn't matter.
        CLitPreferences::GetInstance().SetDisableMatchingProperties(locked ? "^map\\." : "");
        m_grid.Refresh();
        m_user.Type("Map.Path", "typed.bmp");
        EXPECT_EQ(Get<CLitPropPath>("Map.Path"), locked ? "old.bmp" : "typed.bmp");
        // Set anew in each round, as the locked one must not ask for a file.
        prompts.files = {{{"/chosen.bmp"}}};
        // F4 opens the dialog of the current row without going through its button, so the lock has
        // to hold here too.
        GridUser::Press(Qt::Key_F4);
        EXPECT_EQ(Get<CLitPropPath>("Map.Path"), locked ? "old.bmp" : "/chosen.bmp");
    }
}

TEST_F(LitPropListCtrlTest, the_row_that_locks_all_others_can_unlock_them) {
    const QString key = "DisableMatchingProperties";
    // This locks every key, that of the property itself included. Its row must stay open, or the
    // grid could never take the lock back.
    CLitPreferences::GetInstance().SetDisableMatchingProperties(".");
    Add<CLitPropString>(key, ".");
    Show();
    m_user.Type(key, "^map");
    EXPECT_EQ(Get<CLitPropString>(key), "^map");
    CLitPreferences::GetInstance().SetDisableMatchingProperties({});
}

// Texts in documents are neither.
TEST_F(LitPropListCtrlTest, the_font_dialog_offers_no_underlined_or_struck_out_text) {
    Add<CLitPropLogFont>("Label.Font", CLitLogFont());
    Show();
    m_user.Reach("Label.Font");
    m_grid.SetCurrentRow(m_grid.FindItem("Label.Font"));
    m_grid.setFocus();
    // Started before the key is pressed, since that call returns only once the dialog is closed.
    QTimer::singleShot(0, &m_grid, [] {
        QWidget* const dialog = QApplication::activeModalWidget();
        for (const QCheckBox* const effect : dialog->findChildren<QCheckBox*>())
            EXPECT_FALSE(effect->isVisible()) << qPrintable(effect->text());
        dialog->close();
    });
    GridUser::Press(Qt::Key_F4);
}

TEST_F(LitPropListCtrlTest, texts_with_different_fonts_take_the_one_that_is_confirmed) {
    auto& font = Add<CLitPropLogFont>("Label.Font", CLitLogFont());
    Show();
    for (const bool differ : {false, true}) {
        // A property that isn't marked as changed stands for texts with different fonts.
        font.SetChanged(!differ);
        m_grid.Refresh();
        m_user.Reach("Label.Font");
        m_grid.SetCurrentRow(m_grid.FindItem("Label.Font"));
        m_grid.setFocus();
        QTimer::singleShot(
            0, &m_grid, [] { static_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
        GridUser::Press(Qt::Key_F4);
        // Confirming the font that all texts have changes nothing. If they differ, the same
        // confirmation gives them one font and counts as an edit, so the number goes from 0 to 1.
        EXPECT_EQ(m_nEdits, differ);
    }
}

TEST_F(LitPropListCtrlTest, the_wheel_scrolls_over_sliders_and_rows_get_controls_as_they_come) {
    for (int row = 10; row < 70; ++row)
        Add<CLitPropUChar>(QString::number(row), 100);
    Show();
    // Sixty rows don't fit into the window, and a row below its edge has no control yet.
    EXPECT_FALSE(m_grid.FindItem("69")->GetControl());
    // The pointer is over the sliders, and button 5 is the wheel turned down. The rows have to
    // move while the values stay, which the count of 0 confirms.
    ASSERT_TRUE(sendInput(m_grid, {"at 330,100", "click --repeat 30 --delay 1 5"}));
    EXPECT_TRUE(waitFor([this] { return m_grid.FindItem("69")->GetControl(); }));
    EXPECT_EQ(m_nEdits, 0);
}

TEST_F(LitPropListCtrlTest, the_link_dialog_composes_kind_and_target) {
    const QString file = m_folder.path("manual.txt");
    ASSERT_TRUE(QFile(file).open(QIODevice::WriteOnly));
    const QString folder = m_folder.path("manuals");
    ASSERT_TRUE(QDir().mkpath(folder));
    const struct {
        QString link;
        QStringList kinds;
        QString typedFile;
        QString expected;
        QString typedTarget{};
    } cases[] = {{"config://Front", {}, {}, "view://Front"},
                 {"plain words", {}, {}, "plain words"},
                 {"http://a.b", {"next://"}, {}, "next://ref:next"},
                 {"http://a.b", {"next://", "view://"}, {}, "view://"},
                 {"view://Front", {}, file, "file://" + file},
                 {"file://" + file, {}, {}, "file://" + file},
                 {"view://Front", {}, "https://a.b/c", "https://a.b/c"},
                 {"", {}, " www.a.b", "www.a.b"},
                 {"view://Front", {}, folder, "view://Front"},
                 {"", {"http://"}, {}, "http://a.b/c", "a.b/c"},
                 {"", {"http://"}, {}, "https://a.b/c", "https://a.b/c"},
                 {"http://a.b/in?to=https://c.d", {}, {}, "http://a.b/in?to=https://c.d"}};
    platform::PromptResponder* const responder = platform::setPromptResponder(nullptr);
    Show();
    for (const auto& step : cases) {
        Add<CLitProp<CLitLink>>("Link", CLitLink(step.link));
        m_grid.Refresh();
        auto& button = m_user.Reach<QToolButton>("Link");
        // Runs inside the dialog that the click below opens, and closes it, so that the click can
        // return.
        QTimer::singleShot(0, [&step] {
            QWidget& dialog = *QApplication::activeModalWidget();
            // Names are completed in their own way where nobody types.
            EXPECT_TRUE(showActive(dialog));
            // Qt sends this signal for a choice by the user and not for one made by code, so it is
            // sent by hand.
            for (const QString& kind : step.kinds)
                emit FindControl<QComboBox>(dialog, CLitDlgLink::ID_KIND)->textActivated(kind);
            // The first letters of a name may be another's.
            auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
            // Letter by letter, as the dialog sees the unfinished names too and must end up with
            // the full one.
            for (const QChar letter : step.typedFile)
                name->insert(letter);
            if (!step.typedTarget.isEmpty())
                FindControl<QComboBox>(dialog, CLitDlgLink::ID_TARGET)
                    ->setEditText(step.typedTarget);
            FindControl<QPushButton>(dialog, LIT_ID_OK)->click();
        });
        button.click();
        EXPECT_EQ(Get<CLitProp<CLitLink>>("Link").m_strValue.toStdString(),
                  step.expected.toStdString());
    }
    platform::setPromptResponder(responder);
}

TEST_F(LitPropListCtrlTest, a_link_is_looked_for_beside_the_document) {
    m_folder.write("manuals/a.txt", "text");
    const QString folder = QFileInfo(m_folder.path("a.vrk")).path();
    const QString manual = m_folder.path("manuals/a.txt");
    const QString download = m_folder.path("download.vrk");
    // The file prompt starts at the file the link names, if there is one, else in the folder of
    // the document. A document that was downloaded or has no path counts as having no folder, so
    // the user's documents are shown. A full path is still followed from a download.
    const struct {
        QString m_document, m_link, m_start;
    } cases[] = {{m_folder.path("a.vrk"), "", folder},
                 {m_folder.path("a.vrk"), "view://Front", folder},
                 {m_folder.path("a.vrk"), "file://gone.txt", folder},
                 {m_folder.path("a.vrk"), "file://manuals/a.txt", manual},
                 {download, "file://" + manual, manual},
                 {download, "", platform::documentsFolder()},
                 {"", "", platform::documentsFolder()}};
    // The document counts as downloaded whenever its path is this one.
    m_core->GetIOManager()->SetDownloadedPath(download);
    m_grid.SetVornic(m_core.get());
    Show();
    ScriptedPrompts prompts;
    for (const auto& [document, link, start] : cases) {
        m_core->SetDocumentPath(document);
        Add<CLitProp<CLitLink>>("Link", CLitLink(link));
        m_grid.Refresh();
        m_user.Reach<QToolButton>("Link").click();
        // Stops here if no prompt came, as the next line needs one.
        ASSERT_FALSE(prompts.filePrompts.empty());
        EXPECT_EQ(prompts.filePrompts.back().path, start) << link.toStdString();
    }
}

TEST_F(LitPropListCtrlTest, a_package_takes_a_file_that_was_typed_as_a_link) {
    // The file is in a folder away from the document, so the place alone gives no reason to accept
    // it.
    m_folder.write("elsewhere/manual.txt", "text");
    const QString file = m_folder.path("elsewhere/manual.txt");
    LitFileOrigins& origins = m_core->GetIOManager()->GetFileOrigins();
    origins.AddOpened(m_folder.path("a.vrk"));
    m_grid.SetVornic(m_core.get());
    Add<CLitProp<CLitLink>>("Link", CLitLink());
    Show();
    // Typing the path in the grid is taken as the user's consent to packing this file.
    m_user.Type("Link", file);
    EXPECT_EQ(Get<CLitProp<CLitLink>>("Link").m_strValue, file);
    // A question would fail the test.
    std::vector<LitPackageResource> resources{{file, file}};
    EXPECT_TRUE(origins.ConfirmResources(resources));
}

TEST_F(LitPropListCtrlTest, a_corrected_file_replaces_what_came_with_it_once_it_is_chosen_again) {
    m_folder.write("former/prices.txt", "old");
    m_folder.write("prices.txt", "new");
    const QString file = m_folder.path("prices.txt"), packed = m_folder.path("former/prices.txt");
    CLitIOManager& io = *m_core->GetIOManager();
    // Links to the first path lead to the second, the copy that came with the document, although a
    // newer file now exists at the first.
    io.SetResource(file, packed);
    // Any modification found later must then come from the dialog.
    m_core->GetCommandManager()->SetSaved();
    m_grid.SetVornic(m_core.get());
    Add<CLitProp<CLitLink>>("Link", CLitLink("file://" + file));
    Show();
    platform::PromptResponder* const responder = platform::setPromptResponder(nullptr);
    // The first round confirms the dialog without touching it, the second clicks the file first.
    // The link is the same text in both, so the choice itself has to make the difference.
    for (const bool isChosen : {false, true}) {
        auto& button = m_user.Reach<QToolButton>("Link");
        QTimer::singleShot(0, [&] {
            QWidget& dialog = *QApplication::activeModalWidget();
            // A click on what isn't on the screen yet goes to the window below.
            EXPECT_TRUE(showActive(dialog));
            const auto& files = *dialog.findChild<QAbstractItemView*>("treeView");
            // Gives the middle of the file's entry, or a null point while it isn't listed. The
            // file dialog fills its list in the background, so this is asked until the entry is
            // there.
            const auto getPlace = [&files] {
                for (int row = 0; row < files.model()->rowCount(files.rootIndex()); ++row)
                    if (const QModelIndex index = files.model()->index(row, 0, files.rootIndex());
                        index.data() == "prices.txt")
                        return files.visualRect(index).center();
                return QPoint();
            };
            EXPECT_TRUE(waitFor([&] { return !getPlace().isNull(); }));
            // The entry's place is relative to the scrolled area, but the click is sent relative
            // to the dialog.
            const QPoint place = files.viewport()->mapTo(&dialog, getPlace());
            const QString click = QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
            // In the round without a choice the click is skipped and the check passes.
            EXPECT_TRUE(!isChosen || sendAndHandle(toCommands(dialog, {click, "click 1"})));
            FindControl<QPushButton>(dialog, LIT_ID_OK)->click();
        });
        button.click();
        // Only the file that was clicked replaces the packed copy, and this must count as a change
        // to the document, or it could be closed without being saved.
        EXPECT_EQ(io.FindResourceFile(file), isChosen ? file : packed);
        EXPECT_EQ(m_core->GetCommandManager()->IsModified(), isChosen);
    }
    platform::setPromptResponder(responder);
}

} // namespace
