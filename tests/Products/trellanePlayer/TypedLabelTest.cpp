/*
 * Checks how long the text of a label stays open for typing when the mouse and the keyboard go
 * elsewhere. SetUp opens the sample, goes to a view with a label, selects the label, starts its
 * edit with F2 and types one letter, so the tests begin in the middle of an edit. They then click,
 * open menus and dialogs or move the focus, and look at whether the edit still runs and what the
 * text has become. Places are worked out in widget coordinates and turned into real input, so the
 * view has to keep the keyboard for typed letters to arrive.
 */
#include "engine/annotations/text/LitText.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/interaction/editing/LitEditedDrawable.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/frame/LitCommands.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/properties/LitPropList.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/support/Controls.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QSlider>
#include <QWindow>

namespace {

class TypedLabelTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        CLitVornic& core = *GetFrame().GetVornic();
        core.GetViewportManager()->SetCameraSmoothTime(0);
        // Counts from the first view, so this is the third one.
        ASSERT_TRUE(Run(COMMAND_FIRST_VIEW + 2));
        const auto labels = core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
        // The names are compared through the projection. The sample must have a label of this
        // name, and it has to be a CLitText for the check below to pass.
        m_label = dynamic_cast<CLitText*>(&**std::ranges::find(
            labels, QStringLiteral("Label Planet gear z18"), &CLitActor::GetDisplayName));
        ASSERT_TRUE(m_label);
        core.GetSelectionManager()->Select(m_label.get());
        GetFrame().GetView()->TakeFocus();
        Do({"key F2", "type b"});
        ASSERT_TRUE(IsTyping());
    }

    bool IsTyping() { return GetFrame().GetVornic()->GetSelectionManager()->GetTextEditing(); }
    /// A menu that closes hands it back to the view.
    bool HasKeyboard() {
        // Typed letters go to the window that has the focus, and this changes some time after a
        // menu has closed. Tests wait here before they type.
        QWindow* const view = GetFrame().GetVornic()->GetCurrentViewport()->GetWindow();
        return waitFor([view] { return QGuiApplication::focusWindow() == view; });
    }
    /// In the menu bar.
    void Choose(int command) {
        const QMenuBar& bar = *GetFrame().findChild<QMenuBar*>();
        for (QAction* const title : bar.actions())
            for (QAction* const action : title->menu()->actions()) {
                // Titles and their actions are gone through until the command is found. The title
                // is clicked first, since the action has a place on the screen only while its menu
                // is open.
                if (GetCommandOfAction(action) != command) continue;
                const QMenu& menu = *title->menu();
                Do({At(bar, bar.actionGeometry(title).center()), "click 1"});
                ASSERT_TRUE(menu.isVisible());
                const QPoint place = menu.mapToGlobal(menu.actionGeometry(action).center());
                // The menu is a window of its own, so the place goes through global coordinates
                // into those of the frame. The return ends the search, and FAIL is reached only if
                // no menu has the command.
                return Do({At(GetFrame(), GetFrame().mapFromGlobal(place)), "click 1"});
            }
        FAIL() << command;
    }
    // Turns a pixel of the viewport into a place in the widget. With a device pixel ratio of 2,
    // pixel 200 lies at 100.
    QString AtPixel(const QPointF& pixel) {
        const QWidget& view = *GetFrame().GetView();
        return At(view, (pixel / view.devicePixelRatio()).toPoint());
    }
    QString AtStartOfText() {
        // Without a place for the editor the result is an empty string. Otherwise it is a point
        // just inside the upper left corner of the box, where a click puts the caret before the
        // first letter.
        const auto place = LitEditedDrawable::PlaceTextEditor(
            *m_label, *GetFrame().GetVornic()->GetCurrentViewport());
        return place ? AtPixel(QRectF(place->m_box).topLeft() + QPointF(3, 8)) : QString();
    }

    LitRef<CLitText> m_label;
};

// The window manager gives the keyboard to the window at each click.
TEST_F(TypedLabelTest, a_click_places_the_caret_and_one_elsewhere_ends_the_edit) {
    const QString text = m_label->GetTextString();
    Do({AtPixel({200, 600}), AtStartOfText(), "click 1", "type a"});
    EXPECT_EQ(m_label->GetTextString(), "a" + text);
    Do({AtPixel({200, 600}), "click 1"});
    EXPECT_FALSE(IsTyping());
}

TEST_F(TypedLabelTest, goes_on_after_a_menu_until_a_click_into_a_pane) {
    Do({AtStartOfText(), "click 3"});
    const auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    // The last action of the menu is expected to select all of the text. The letter typed later
    // then replaces everything, which leaves just a.
    const QPoint selectAll = menu->actionGeometry(menu->actions().last()).center();
    Do({At(GetFrame(), GetFrame().mapFromGlobal(menu->mapToGlobal(selectAll))), "click 1"});
    ASSERT_TRUE(HasKeyboard());
    ASSERT_TRUE(waitFor([this] {
        // Copying is possible only with a selection, so this waits until the chosen action has
        // taken effect.
        const auto* const text = GetFrame().GetVornic()->GetSelectionManager()->GetTextEditing();
        return text && text->IsCommandEnabled(LitEditCommand::LIT_COPY);
    }));
    Do({"type a"});
    EXPECT_EQ(m_label->GetTextString(), "a");
    // Escape closes the menu and must not reach the edit behind it.
    Do({AtStartOfText(), "click 3", "key Escape"});
    ASSERT_TRUE(IsTyping());
    ASSERT_TRUE(HasKeyboard());
    const QWidget& views = FindPane<CLitViewListCtrl>();
    Do({At(views, views.rect().bottomLeft() + QPoint(20, -20)), "click 1"});
    EXPECT_TRUE(waitFor([this] { return !IsTyping(); }));
}

TEST_F(TypedLabelTest, goes_on_after_dialogs_and_other_commands_of_the_menu_bar) {
    // Without the responder real dialogs appear, which the test closes itself. It is put back at
    // the end.
    platform::setPromptResponder(nullptr);
    const auto close = [](QWidget& dialog) { clickOn(*FindControl(dialog, LIT_ID_CANCEL)); };
    QString text = m_label->GetTextString();
    for (const int command : {COMMAND_STATUS_BAR, COMMAND_SEARCH_ACTORS,
                              COMMAND_DOCUMENT_PROPERTIES, COMMAND_ZOOM_FIT_ALL}) {
        const bool isModal = command == COMMAND_DOCUMENT_PROPERTIES;
        // A modal dialog keeps Choose from returning, so it has to be closed from within while the
        // command is still running.
        if (isModal)
            EXPECT_TRUE(useModalDialog([&] { Choose(command); }, close));
        else
            Choose(command);
        if (command == COMMAND_SEARCH_ACTORS) {
            ASSERT_TRUE(waitFor([this] { return QApplication::activeWindow() != &GetFrame(); }));
            // These keys belong to the dialog. If the letter or Undo got through to the label, its
            // text would no longer match below.
            pressKeys("h ctrl+z Escape");
        }
        ASSERT_TRUE(HasKeyboard()) << command;
        Do({"type h"});
        text.insert(text.size(), 'h');
        EXPECT_EQ(m_label->GetTextString(), text) << command;
    }
    platform::setPromptResponder(&m_prompts);
}

TEST_F(TypedLabelTest, a_new_label_is_open_for_typing_and_its_tool_goes_on) {
    CLitVornic& core = *GetFrame().GetVornic();
    const QString part = At(*GetFrame().GetView(), GetFrame().GetView()->rect().center());
    Run(COMMAND_LABEL);
    EXPECT_FALSE(IsTyping());
    // The first click takes the part, the second one places the text, and typing begins without
    // another command.
    Do({part, "click 1", AtPixel({200, 200}), "click 1", "type hi"});
    const CLitKAssyGroup* const made = core.GetSelectionManager()->GetSingleSelectedGroup();
    const auto* const label = dynamic_cast<const CLitText*>(made);
    ASSERT_TRUE(label);
    Do({part, "click 1"});
    EXPECT_EQ(label->GetTextString(), "hi");
    EXPECT_EQ(label->GetDisplayName(), "Label hi");
    EXPECT_EQ(core.GetQueryManager()->GetActiveQuery()->m_strPrompt, "Position your text");
    Do({AtPixel({200, 300}), "click 1", "key Escape"});
    EXPECT_FALSE(IsTyping());
    EXPECT_FALSE(core.GetQueryManager()->HasActiveQuery());
    // Two steps back the text and the name made from it are gone, and the third step takes the
    // label itself out of the document.
    Run(COMMAND_UNDO);
    Run(COMMAND_UNDO);
    EXPECT_NE(label->GetTextString(), "hi");
    EXPECT_NE(label->GetDisplayName(), "Label hi");
    Run(COMMAND_UNDO);
    EXPECT_FALSE(label->GetParent());
}

TEST_F(TypedLabelTest, ends_when_the_keyboard_goes_to_a_pane_while_the_pointer_is_over_the_view) {
    // The pointer stays over the view while F6 moves the keyboard, so the edit has to follow the
    // focus and not the mouse.
    Do({AtPixel({200, 600}), "key F6"});
    EXPECT_TRUE(waitFor([this] { return !IsTyping(); }));
}

TEST_F(TypedLabelTest, is_undone_after_a_size_that_was_given_next) {
    Run(COMMAND_PROPERTIES_PANE);
    Do({"type c"});
    ASSERT_TRUE(IsTyping());
    const QString text = m_label->GetTextString();
    auto& grid = FindPane<CLitPropList>();
    const auto& slider = GridUser(grid).Reach<QSlider>("Text.Height");
    Do({At(slider, {slider.width() - 10, slider.height() / 2}), "click 1"});
    EXPECT_TRUE(waitFor([this] { return !IsTyping(); }));
    // Typing and the new size are separate steps, in the order in which they were made. The first
    // Undo takes back the size and leaves the text, the second one the typed letter.
    Run(COMMAND_UNDO);
    EXPECT_EQ(m_label->GetTextString(), text);
    Run(COMMAND_UNDO);
    EXPECT_NE(m_label->GetTextString(), text);
}

TEST_F(TypedLabelTest, ends_when_the_label_is_no_longer_shown) {
    const QString text = m_label->GetTextString();
    const auto& slider = *GetFrame().findChild<QSlider*>();
    // Button 4 is the wheel turned up, here over the slider. The label disappears with it and the
    // edit must end without losing what was typed.
    Do({At(slider, slider.rect().center()), "click 4"});
    EXPECT_FALSE(m_label->IsVisible());
    EXPECT_TRUE(waitFor([this] { return !IsTyping(); }));
    EXPECT_EQ(m_label->GetTextString(), text);
}

} // namespace
