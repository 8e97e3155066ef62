/*
 * Works the label tool of the player with pointer and keys and checks what becomes of the label,
 * its text and the undo steps. The fixture opens a sample, selects a part, starts the tool and
 * clicks the centre of the view, which leaves the next label hanging on the pointer at {200, 200}.
 * The first click in a test then places that label and opens it for typing. Tests that loop click
 * the centre again at the end of a round, so the next round starts from the same state.
 */
#include "engine/annotations/text/LitText.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QDropEvent>
#include <QMimeData>
#include <QWindow>

#include <functional>

namespace {

/// The label tool has its first click, on a part, while another part is selected.
class NewLabelTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        GetFrame().GetView()->TakeFocus();
        m_selected = GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front();
        GetCore().GetSelectionManager()->Select(m_selected.get());
        // Counted before the tool starts, so the same count later means that no label is left in
        // the scene, and one more means a single label.
        m_nActors = CountActors();
        Run(COMMAND_LABEL);
        const QWidget& view = *GetFrame().GetView();
        Do({At(view, view.rect().center()), "click 1", At(view, {200, 200})});
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    std::size_t CountActors() {
        return GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL).size();
    }
    bool IsTyping() { return GetCore().GetSelectionManager()->GetTextEditing(); }
    /// Null unless it is selected.
    LitRef<CLitText> GetLabel() {
        // The cast also gives null for a selected actor that is no label. A null parent later
        // tells that the label has left the scene.
        return dynamic_cast<CLitText*>(GetCore().GetSelectionManager()->GetSingleSelectedGroup());
    }

    LitRef<CLitActor> m_selected;
    std::size_t m_nActors = 0;
};

// Three ways to end a label without a text: the first two wipe the proposal and click elsewhere,
// and the third leaves only a space and confirms, so a blank text counts as none.
TEST_F(NewLabelTest, without_a_text_of_its_own_goes) {
    const QWidget& view = *GetFrame().GetView();
    const QString elsewhere = At(view, {100, 20});
    // The tool takes the click for its next label, which undo takes back first.
    for (const QStringList& actions :
         {QStringList{"key Delete", elsewhere, "click 1", "key ctrl+z"},
          QStringList{"key BackSpace", elsewhere, "click 1", "key ctrl+z"},
          QStringList{"type a", "key BackSpace", "key space", "key Return"}}) {
        SCOPED_TRACE(actions.join(u' ').toStdString());
        Do({"click 1"});
        ASSERT_TRUE(IsTyping());
        const LitRef<CLitText> label = GetLabel();
        const QString proposed = label->GetTextString();
        Do(actions);
        EXPECT_FALSE(IsTyping());
        EXPECT_FALSE(label->GetParent());
        EXPECT_EQ(CountActors(), m_nActors);
        EXPECT_TRUE(GetCore().GetQueryManager()->HasActiveQuery());
        // The first undo brings the label back with its proposed text, and the second takes back
        // its placing, so the count is again that from before the tool.
        Run(COMMAND_UNDO);
        EXPECT_TRUE(label->GetParent());
        EXPECT_EQ(label->GetTextString(), proposed);
        Run(COMMAND_UNDO);
        EXPECT_EQ(CountActors(), m_nActors);
        Do({At(view, view.rect().center()), "click 1", At(view, {200, 200})});
    }
}

TEST_F(NewLabelTest, without_a_text_is_not_saved) {
    Do({"click 1"});
    const LitRef<CLitText> label = GetLabel();
    const QString name = label->GetName();
    // Saving ends the typing first, so the label goes before the file is written and the document
    // counts as unmodified.
    Do({"type a", "key BackSpace", "key ctrl+s"});
    EXPECT_FALSE(IsTyping());
    EXPECT_FALSE(label->GetParent());
    EXPECT_FALSE(GetCore().GetCommandManager()->IsModified());
    Open("sample.vrk");
    EXPECT_EQ(CountActors(), m_nActors);
    EXPECT_FALSE(GetCore().GetObjGlobalServer()->FindObject(name));
}

TEST_F(NewLabelTest, that_was_left_with_escape_has_its_typed_text_again_after_one_undo) {
    Do({"click 1"});
    const LitRef<CLitText> label = GetLabel();
    const QString proposed = label->GetTextString(), name = label->GetDisplayName();
    Do({"type hi", "key Escape"});
    EXPECT_FALSE(IsTyping());
    // A command of 0 runs nothing and only checks the present state.
    const auto expect = [&](int command, const QString& text, const QString& shownName) {
        if (command) Run(command);
        EXPECT_EQ(label->GetTextString(), text);
        EXPECT_EQ(label->GetDisplayName(), shownName);
    };
    // Placing, typing and Escape are one undo step each. Escape has put the proposal back, one
    // undo gives hi, the next the proposal again, and the last one, below, removes the label.
    expect(0, proposed, name);
    expect(COMMAND_UNDO, "hi", "Label hi");
    expect(COMMAND_REDO, proposed, name);
    expect(COMMAND_UNDO, "hi", "Label hi");
    expect(COMMAND_UNDO, proposed, name);
    Run(COMMAND_UNDO);
    EXPECT_EQ(CountActors(), m_nActors);
}

TEST_F(NewLabelTest, stays_open_for_typing_when_its_proposed_text_is_deleted) {
    const std::function<void()> ways[] = {[this] { Do({"key Delete"}); },
                                          [this] { Do({"key BackSpace"}); },
                                          [this] { Run(COMMAND_EDIT_DELETE); }};
    for (const auto& wipe : ways) {
        Do({"click 1"});
        const LitRef<CLitText> label = GetLabel();
        ASSERT_TRUE(label);
        wipe();
        EXPECT_EQ(label->GetTextString(), "");
        Do({"type h"});
        EXPECT_EQ(label->GetTextString(), "h");
        EXPECT_TRUE(m_selected->IsVisible());
        const QWidget& view = *GetFrame().GetView();
        Do({At(view, view.rect().center()), "click 1", At(view, {200, 200})});
    }
}

TEST_F(NewLabelTest, that_went_or_was_ended_leaves_no_keys_to_the_model_until_its_tool_ends) {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The s key switches the stats display when it reaches the model, so this preference shows
    // where the key went.
    const bool showsStats = preferences.GetStatsDisplay();
    Do({"click 1", "key Delete"});
    Run(COMMAND_ZOOM_FIT_ALL);
    EXPECT_FALSE(IsTyping());
    EXPECT_EQ(CountActors(), m_nActors);
    Do({"type s"});
    EXPECT_EQ(preferences.GetStatsDisplay(), showsStats);
    Do({"click 1", "click 1", "type Gear", "key Return"});
    EXPECT_FALSE(IsTyping());
    Do({"type s"});
    EXPECT_EQ(preferences.GetStatsDisplay(), showsStats);
    Do({"key Escape", "type s"});
    EXPECT_NE(preferences.GetStatsDisplay(), showsStats);
    // Switches the display back, since the preferences are one instance for the whole process.
    Do({"type s"});
}

TEST_F(NewLabelTest, that_hangs_on_the_pointer_is_placed_by_what_is_typed) {
    Do({"type hx", "key space", "type t"});
    ASSERT_TRUE(IsTyping());
    const LitRef<CLitText> label = GetLabel();
    EXPECT_EQ(label->GetTextString(), "hx t");
    EXPECT_TRUE(m_selected->IsVisible());
    EXPECT_EQ(CountActors(), m_nActors + 1);
}

TEST_F(NewLabelTest, that_was_undone_with_what_was_typed_gets_it_again_from_as_many_redos) {
    const QString elsewhere = At(*GetFrame().GetView(), {100, 20});
    // m_nSteps is the number of undos from the typed text back to the proposal. Moving the cursor
    // with Home splits the typing into two steps, while the cases with 0 have already undone it
    // themselves and check that a save or the next label keeps the redo.
    const struct {
        QStringList m_typed;
        QString m_text;
        int m_nSteps;
    } cases[] = {{{"type hi"}, "hi", 1},
                 {{"type hi", "key ctrl+s"}, "hi", 1},
                 {{"type hi", "key Home", "type a"}, "ahi", 2},
                 {{"type hi", "key ctrl+z", "key ctrl+s"}, "hi", 0},
                 {{"type hi", "key ctrl+z", elsewhere, "click 1", "key ctrl+z"}, "hi", 0}};
    for (const auto& [typed, text, steps] : cases) {
        SCOPED_TRACE(typed.join(u' ').toStdString());
        Do({"click 1"});
        const LitRef<CLitText> label = GetLabel();
        ASSERT_TRUE(label);
        const QString proposed = label->GetTextString();
        Do(typed);
        // For ahi, two undos give the proposal, a third removes the label, one redo puts it back
        // with the proposal, and two more give ahi. With 0 steps this list is empty, but one redo
        // is still needed for hi, hence the max below.
        Do(QStringList(steps, "key ctrl+z"));
        EXPECT_EQ(label->GetTextString(), proposed);
        Do({"key ctrl+z"});
        EXPECT_FALSE(label->GetParent());
        Do({"key ctrl+y"});
        EXPECT_TRUE(label->GetParent());
        EXPECT_EQ(label->GetTextString(), proposed);
        Do(QStringList(std::max(steps, 1), "key ctrl+y"));
        EXPECT_EQ(label->GetTextString(), text);
        const QWidget& view = *GetFrame().GetView();
        Do({At(view, view.rect().center()), "click 1", At(view, {200, 200})});
    }
}

TEST_F(NewLabelTest, keeps_its_text_when_pictures_that_were_dropped_meanwhile_are_undone) {
    Do({"click 1", "type hi"});
    const LitRef<CLitText> label = GetLabel();
    QMimeData files;
    QList<QUrl> urls;
    // What else was dropped with them keeps none away, also when it comes first.
    for (const char* const name : {"notes.txt", "a.svg", "b.svg"}) {
        QFile file(m_user.path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">)"
                   R"(<path d="M0 0h9v9h-9z" fill="#0f0"/></svg>)");
        urls << QUrl::fromLocalFile(file.fileName());
    }
    files.setUrls(urls);
    QDropEvent drop({400, 100}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(GetCore().GetCurrentViewport()->GetWindow(), &drop);
    // The label and the two svg files. notes.txt holds the same picture, so its name alone keeps
    // it out.
    EXPECT_EQ(CountActors(), m_nActors + 3);
    Run(COMMAND_UNDO);
    EXPECT_EQ(GetLabel(), label);
    Run(COMMAND_REDO);
    EXPECT_EQ(CountActors(), m_nActors + 3);
    Run(COMMAND_UNDO);
    EXPECT_EQ(CountActors(), m_nActors + 1);
    EXPECT_EQ(label->GetTextString(), "hi");
    EXPECT_EQ(GetLabel(), label);
    // The drop was one step, so this undo reaches the typing, and the label stays with its
    // proposal.
    Run(COMMAND_UNDO);
    EXPECT_NE(label->GetTextString(), "hi");
    EXPECT_TRUE(label->GetParent());
}

} // namespace
