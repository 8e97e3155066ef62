/*
 * Drives the dialog, tab and GUI settings classes through their public calls and, where a dialog
 * is involved, through simulated key presses, then checks what a user or a later program run would
 * see. Tests of remembered state pass it from one object to a fresh one, so the second object has
 * to read what the first one stored. Modal dialogs run inside useModalDialog, whose second
 * argument acts on the dialog while the first is still waiting in DoModal. The file dialog tests
 * share a fixture that lets the real dialogs appear and puts the previous prompt responder back
 * afterwards.
 */
#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/dialogs/LitDlgInput.h"
#include "gui/controls/dialogs/LitEnableDependencySupport.h"
#include "gui/controls/dialogs/LitFileDialog.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/frame/LitTabWnd.h"
#include "gui/controls/frame/LitWindowState.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>

#include <gtest/gtest.h>

namespace {

// Counts the calls to Update, so that a test can tell which page of a tab window was refreshed.
class CountingPane : public QWidget, public CLitSmartUpdateUI {
public:
    void Update(std::uint32_t) override { ++m_nUpdates; }

    int m_nUpdates = 0;
};

class ButtonDialog : public CLitDialog {
public:
    // All instances share this state name, which is how a second dialog finds the size of the
    // first.
    ButtonDialog() : CLitDialog(0) { SetStateName("Buttons"); }

protected:
    void OnInitDialog() override { (new QVBoxLayout(this))->addWidget(CreateButtons()); }
};

class FileDialogTest : public testing::Test {
protected:
    /// Real dialogs, in place of the responder that fails every test.
    void SetUp() override { m_pResponder = platform::setPromptResponder(nullptr); }
    void TearDown() override { platform::setPromptResponder(m_pResponder); }

    // Runs a save dialog while the callback operates it, and returns the chosen path without the
    // user folder's prefix. A leading slash may remain, so callers strip it or compare only the
    // end.
    QString Save(const std::function<void(QWidget&)>& use) {
        // The last part of the path is a suggested file name, not a folder: typing replaces it,
        // and "start" does not appear in the results.
        CLitFileDialog dialog({.task = platform::FileTask::Save,
                               .filter = "Package|*.vrk|Picture|*.jpg;*.jpeg|",
                               .path = m_user.path("start")});
        useModalDialog([&] { dialog.DoModal(); }, use);
        return dialog.GetPathName().remove(m_user.path({}));
    }

    UserFolder m_user;
    platform::PromptResponder* m_pResponder = nullptr;
};

} // namespace

TEST(LitDialogTest, closing_can_be_held_back_and_the_size_is_remembered) {
    const UserFolder user;
    ButtonDialog dialog;
    ASSERT_TRUE(showActive(dialog));
    dialog.resize(444, 222);
    // This lock stops every way out: Return, Escape and close(), which reports false.
    dialog.m_bLockClose = true;
    pressKeys("Return Escape");
    EXPECT_FALSE(dialog.close());
    dialog.m_bLockClose = false;
    // Now only Return is held back, and Escape still closes the dialog.
    dialog.m_bBlockOK = true;
    pressKeys("Return");
    EXPECT_TRUE(dialog.isVisible());
    pressKeys("Escape");
    EXPECT_FALSE(dialog.isVisible());

    ButtonDialog again;
    again.Create();
    EXPECT_EQ(again.size(), QSize(444, 222));

    const QSize screen = again.screen()->availableSize();
    // A stored size may come from a larger screen. On a 1920x1080 area this saves 2020x1180, and
    // the next dialog has to come up no larger than 1920x1080.
    again.resize(screen + QSize(100, 100)); // as on a larger one
    SaveWindowPlacement(again, "Buttons");
    ButtonDialog fitting;
    fitting.Create();
    // A size equals its own bounded copy only if neither width nor height exceeds the screen.
    EXPECT_EQ(fitting.size().boundedTo(screen), fitting.size());
}

TEST(LitDialogTest, return_presses_the_button_that_has_the_keyboard) {
    const UserFolder user;
    ButtonDialog dialog;
    ASSERT_TRUE(showActive(dialog));
    QPushButton own(&dialog);
    // Qt itself lets Return press an auto-default push button in a QDialog. With that off, the
    // press has to come from the dialog's own key handling.
    own.setAutoDefault(false);
    QToolButton browse(&dialog);
    for (QAbstractButton* const button :
         {static_cast<QAbstractButton*>(&own), static_cast<QAbstractButton*>(&browse)}) {
        bool isPressed = false;
        QObject::connect(button, &QAbstractButton::clicked, [&] { isPressed = true; });
        button->show();
        button->setFocus();
        pressKeys("Return");
        // The dialog must also stay open, since Return would otherwise count as OK.
        EXPECT_TRUE(isPressed && dialog.isVisible()) << button->metaObject()->className();
    }
}

TEST(LitDlgInputTest, lines_keep_their_non_breaking_spaces_also_when_they_are_copied) {
    const UserFolder user;
    // Tab leaves the multi-line field first, because Return inside it belongs to the text. The
    // second case cuts everything and pastes it twice, so the line comes back doubled with its
    // U+00A0 intact.
    for (const auto& [keys, expected] :
         {std::pair("Tab Return", "5\u00a0mm\r\n"),
          {"ctrl+a ctrl+x ctrl+v ctrl+v Tab Return", "5\u00a0mm\r\n5\u00a0mm\r\n"}}) {
        CLitDlgInput dialog;
        dialog.SetMultiLine(true);
        dialog.m_strValue = "5\u00a0mm\r\n";
        useModalDialog([&] { dialog.DoModal(); }, [&](QWidget&) { pressKeys(keys); });
        EXPECT_EQ(dialog.m_strValue.toStdString(), expected);
    }
}

TEST(LitEnableDependencySupportTest, nested_boxes_decide_for_their_own_controls) {
    // 1 enables 2 and, inverted, 3; 2 enables 4 and, inverted, 5.
    QWidget dialog;
    for (int id = 1; id <= 5; ++id)
        NewControl<QCheckBox>(id, &dialog);
    CLitEnableDependencySupport support;
    // Integer division gives the controlling box and the remainder the inversion: 4 yields box 2,
    // plain, and 5 yields box 2, inverted.
    for (int id = 2; id <= 5; ++id)
        support.AddDependency(id / 2, id, id % 2);
    // With 1 unchecked, box 2 is disabled and so are both 4 and 5, whatever the state of 2. That
    // is why the last two cases agree on "13".
    const std::tuple<bool, bool, const char*> cases[] = {
        {true, true, "124"}, {true, false, "125"}, {false, true, "13"}, {false, false, "13"}};
    for (const auto& [first, second, expected] : cases) {
        FindControl<QCheckBox>(dialog, 1)->setChecked(first);
        FindControl<QCheckBox>(dialog, 2)->setChecked(second);
        support.UpdateAllDependents(dialog);
        std::string enabled;
        for (int id = 1; id <= 5; ++id)
            if (FindControl(dialog, id)->isEnabled()) enabled += std::to_string(id);
        EXPECT_EQ(enabled, expected);
    }
}

TEST(LitTabWndTest, only_the_page_that_is_seen_is_refreshed) {
    CLitTabWnd tabs;
    auto *const first = new CountingPane, *const second = new CountingPane;
    tabs.AddPage("first", first);
    tabs.AddPage("second", second);
    // Clears both counters before asking, so updates caused by showing or switching pages don't
    // count.
    const auto refresh = [&] {
        first->m_nUpdates = second->m_nUpdates = 0;
        first->UpdateIfActive();
        second->UpdateIfActive();
        return std::pair(first->m_nUpdates, second->m_nUpdates);
    };
    EXPECT_EQ(refresh(), std::pair(0, 0));
    tabs.show();
    EXPECT_EQ(first->m_nUpdates, 1) << "catches up";
    tabs.GetTabCtrl().setCurrentIndex(1);
    EXPECT_EQ(refresh(), std::pair(0, 1));
    tabs.hide();
    EXPECT_EQ(refresh(), std::pair(0, 0));
}

TEST(LitTabWndTest, tabs_come_and_go_in_the_order_of_their_ids) {
    CLitTabWnd tabs;
    for (const int id : {30, 10, 20})
        tabs.AddPage(QString::number(id), new QWidget, id);
    // Puts a star before the current tab and a space before the others, followed by the current
    // id.
    const auto state = [&] {
        std::string text;
        for (int tab = 0; tab < tabs.GetTabCount(); ++tab)
            text += (tab == tabs.GetTabCtrl().currentIndex() ? "*" : " ") +
                    tabs.GetTabCtrl().tabText(tab).toStdString();
        return text + " = " + std::to_string(tabs.GetCurrentId());
    };
    // Page 30 came first and stays current, although 10 and 20 were inserted before it and moved
    // its index from 0 to 2.
    EXPECT_EQ(state(), " 10 20*30 = 30");
    // Hiding the current tab selects a neighbour, and hiding the last one leaves the id at -1. A
    // tab that returns becomes current only if there is no other.
    const std::tuple<int, bool, const char*> steps[] = {{30, false, " 10*20 = 20"},
                                                        {10, false, "*20 = 20"},
                                                        {20, false, " = -1"},
                                                        {30, true, "*30 = 30"},
                                                        {10, true, " 10*30 = 30"}};
    for (const auto& [id, show, expected] : steps) {
        EXPECT_TRUE(tabs.ShowTab(id, show));
        EXPECT_EQ(state(), expected);
    }
}

TEST(LitGUISettingsTest, all_keys_are_loaded_and_some_are_saved) {
    const UserFolder user;
    const auto key = platform::RegistryKey::currentUser().subkey("Gui");
    const auto first = LitMake<CLitGUISettings>(), second = LitMake<CLitGUISettings>();
    first->SetRegistryPath("Gui");
    first->SetFindObjectIgnoreNodes(true);
    first->SetFindObjectIgnoreLeaves(true);
    first->SetPropertyAlphaMode(true);
    first->SetGroupExpanded(2, true);
    first->Save();
    // Save leaves this key out, so the second object below still sees the default.
    EXPECT_FALSE(key.value("FindObject.IgnoreNodes"));

    second->SetRegistryPath("Gui");
    second->Load();
    EXPECT_TRUE(second->GetFindObjectIgnoreLeaves());
    EXPECT_FALSE(second->GetFindObjectIgnoreNodes());
    EXPECT_TRUE(second->GetPropertyAlphaMode());
    // Group 100 was never set, yet it reads as expanded, unlike group 3 below: the default depends
    // on the index.
    EXPECT_TRUE(second->IsGroupExpanded(2) && second->IsGroupExpanded(100));
    EXPECT_FALSE(second->IsGroupExpanded(3));
}

TEST(LitGUISettingsTest, the_program_that_ends_last_keeps_what_others_have_changed) {
    const UserFolder user;
    const auto first = LitMake<CLitGUISettings>(), second = LitMake<CLitGUISettings>(),
               next = LitMake<CLitGUISettings>();
    // Both load before either saves, so the second holds outdated values for what the first
    // changes. Its Save must not write those back.
    for (CLitGUISettings* const settings : {first.get(), second.get()}) {
        settings->SetRegistryPath("Gui");
        settings->Load();
    }
    first->SetPropertyBarDockedToLeft(true);
    first->SetGroupExpanded(2, true);
    first->Save();
    second->SetImageExtension("png");
    second->Save();

    next->SetRegistryPath("Gui");
    next->Load();
    EXPECT_TRUE(next->GetPropertyBarDockedToLeft() && next->IsGroupExpanded(2));
    EXPECT_EQ(next->GetImageExtension(), "png");
}

TEST_F(FileDialogTest, a_name_gets_the_extension_of_the_type) {
    // An ending is kept only if some type in the filter lists it, regardless of case. ".b" and
    // ".v" are unknown and get ".vrk" appended, while ".JPEG" matches the picture type.
    const std::pair<const char*, const char*> cases[] = {
        {"a", "a.vrk"}, {"a.b", "a.b.vrk"}, {"a.v", "a.v.vrk"}, {"a.JPEG", "a.JPEG"}};
    for (const auto& [typed, expected] : cases)
        EXPECT_EQ(
            Save([&](QWidget&) { typeText(typed + QString("\n")); }).remove(u'/').toStdString(),
            expected);
}

TEST_F(FileDialogTest, asks_before_the_completed_name_replaces_a_file) {
    m_user.write("a.b.vrk", "old");
    // Return in the file dialog raises the question, which the given key then answers. Waiting for
    // it to vanish keeps the next step from typing into it.
    const auto answer = [](const char* key) {
        useModalDialog([] { pressKeys("Return"); },
                       [&](QWidget& question) {
                           // The question has to name the completed file, not the "a.b" that was
                           // typed.
                           EXPECT_TRUE(
                               dynamic_cast<QMessageBox&>(question).text().startsWith("a.b.vrk "));
                           pressKeys(key);
                           waitFor([&] { return !question.isVisible(); });
                       });
    };
    const QString path = Save([&](QWidget& dialog) {
        typeText("a.b");
        // Return takes the default button, which declines, so the file dialog stays open.
        answer("Return");
        // It needs the keyboard again before the second Return can reach it.
        ASSERT_TRUE(dialog.isVisible() && showActive(dialog));
        answer("alt+y");
    });
    EXPECT_TRUE(path.endsWith("a.b.vrk"));
}

TEST_F(FileDialogTest, a_folder_that_was_chosen_is_a_recent_one) {
    // Writing a file inside makes the folder exist, so it can be chosen.
    m_user.write("deep/other", {});
    CLitFileDialog folders({.task = platform::FileTask::ChooseFolder, .path = m_user.path({})});
    useModalDialog([&] { folders.DoModal(); }, [](QWidget&) { typeText("deep\n"); });
    Save([&](QWidget& dialog) {
        const auto& recent =
            dynamic_cast<QComboBox&>(*FindControl(dialog, CLitFileDialog::ID_RECENT_FOLDERS));
        EXPECT_EQ(recent.itemText(0), m_user.path("deep"));
        // Ends the modal dialog, without which Save would not return.
        pressKeys("Escape");
    });
}

TEST_F(FileDialogTest, a_recent_folder_is_entered_and_the_name_stays) {
    m_user.write("deep/other", {});
    // Saving into the folder makes it a recent one; the path itself is not needed.
    Save([](QWidget&) { typeText("deep/a\n"); });
    const QString path = Save([&](QWidget& dialog) {
        typeText("b");
        enterInto(*FindControl(dialog, CLitFileDialog::ID_RECENT_FOLDERS), m_user.path("deep"));
        // The keyboard focus is in the folder list now, so the shortcut is used instead of Return
        // to save.
        pressKeys("alt+s");
        waitFor([&] { return !dialog.isVisible(); });
    });
    EXPECT_TRUE(path.endsWith("deep/b.vrk")) << qPrintable(path);
}
