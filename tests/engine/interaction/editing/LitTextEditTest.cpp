/*
 * Drives text editing in the view with simulated keys, characters, mouse and input method events,
 * and checks the text, the caret and the history. A typical test adds a text to a mesh, opens the
 * edit with F2, types, and ends with Return, which keeps the text, or Escape, which drops it. The
 * editor has its own undo beside the document's history, and a pause hands the typed text to the
 * document, so the order of pausing, pushing steps and resuming decides what is undone first.
 * Further tests cover texts that appear while their part is pointed at, and callouts that renumber
 * the parts they point to.
 */
#include "engine/interaction/editing/LitTextEdit.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/paper/WidgetFixture.h"

#include <QScopeGuard>

#include <utility>

namespace {

// Counts message boxes instead of opening them. The counter belongs to the test and is held by
// reference, because the service itself is given away as a unique_ptr; the counter must therefore
// outlive the installed service.
struct Warnings : CFennixGUIServices {
    explicit Warnings(int& count) : m_nCount(count) {}
    void MessageBoxById(int, const QString&) override { ++m_nCount; }
    int& m_nCount;
};

class LitTextEditTest : public WidgetFixture {
protected:
    // Null while nothing is edited, since the cast passes null through, so tests also use it to
    // ask whether an edit is open. The cast is unchecked and relies on the current text editing
    // being a LitTextEdit.
    LitTextEdit* GetEdit() { return static_cast<LitTextEdit*>(GetSelections().GetTextEditing()); }
    // Selects the actor and draws once before F2 is sent, so the key meets a view that already
    // knows the selection. The edit can be refused, so a test that depends on it has to look at
    // GetEdit() afterwards.
    void Edit(CLitActor* actor) {
        GetSelections().Select(actor);
        Look();
        Type(Qt::Key_F2);
    }
    // Sends what a real key press sends, in that order: key down, the character, key up. Tests
    // call OnChar alone where only the character matters.
    void TypeKey(int key, const QString& characters) {
        m_viewport->OnKeyDown(key);
        m_viewport->OnChar(characters);
        m_viewport->OnKeyUp(key);
    }
    // The preedit replaces the one of the previous call and is still provisional, while the result
    // is inserted for good. Compose("", "日本") therefore ends a composition and leaves 日本 in the
    // text.
    void Compose(const QString& preedit, const QString& result = {}) {
        QInputMethodEvent event(preedit, {});
        event.setCommitString(result);
        QCoreApplication::sendEvent(&m_window, &event);
    }
    // Asks through the window, the way an input method does, so the answer is in the same pixels
    // as GetBox() and can be compared with it.
    QRectF AskForCaret() {
        QInputMethodQueryEvent query(Qt::ImCursorRectangle);
        QCoreApplication::sendEvent(&m_window, &query);
        return query.value(Qt::ImCursorRectangle).toRectF();
    }
    // The text as it is drawn. Outside an edit placeholders are replaced by their values here,
    // while GetTextString() still returns them as written.
    static std::string Shown(const CLitText& text) {
        return text.GetDrawText()->GetDisplayedText().toStdString();
    }
};

} // namespace

TEST_F(LitTextEditTest, WhatIsTypedAndComposedIsOneStep) {
    const auto text = AddText("Seal", AddMesh("Plate", 0, 0).get(), {});
    Edit(text.get());
    // The edit opens with the caret at the end, so this removes the l of Seal.
    TypeKey(Qt::Key_Backspace, "\b");
    TypeKey(Qt::Key_BraceLeft, "{");
    TypeKey(Qt::Key_H, "h");
    m_viewport->OnChar("😀");
    // The preedit is drawn with the rest although it is not committed yet, and the caret follows
    // it to the right edge of the box.
    Compose("にほ");
    EXPECT_EQ(Shown(*text), "Sea{h😀にほ");
    EXPECT_NEAR(AskForCaret().x(), GetBox(*text).right(), 6);
    Compose("", "日本");
    // With Shift held, Return breaks the line instead of ending the edit. Shift has to go down
    // before and come up after the whole key.
    m_viewport->OnKeyDown(Qt::Key_Shift);
    TypeKey(Qt::Key_Return, "\r");
    m_viewport->OnKeyUp(Qt::Key_Shift);
    // This composition is never committed. The plain Return that follows must still keep ご as part
    // of the text.
    Compose("ご");
    TypeKey(Qt::Key_Return, "\r");

    EXPECT_FALSE(GetEdit() || text->IsEditing());
    EXPECT_TRUE(text->IsVisible());
    EXPECT_EQ(Shown(*text), "Sea{h😀日本\nご");
    // One Undo goes from the final text straight back to Seal: erasing, typing, both compositions
    // and the line break form a single step.
    GetHistory().Undo();
    EXPECT_EQ(Shown(*text), "Seal");
    GetHistory().Redo();
    EXPECT_EQ(Shown(*text), "Sea{h😀日本\nご");
}

TEST_F(LitTextEditTest, LinesThatAreReadFromTheRightEndFlushRight) {
    const auto text = AddText("שלום עולם\nגג", AddMesh("Plate", 0, 0).get(), {});
    const QImage picture = Look();
    QRect lastLine = GetBox(*text).toRect();
    // The text has two lines of which the second is much shorter. Cutting the box at its middle
    // leaves only that line, so its ink shows on which side it is aligned.
    lastLine.setTop(lastLine.center().y() + 1);
    const QRect ink = FindInk(picture.copy(lastLine));
    EXPECT_GT(ink.left(), lastLine.width() / 2);
    Edit(text.get());
    // The text ends at the left of its last line, because it is read from the right. The ink was
    // measured inside the cut-out picture, so the left edge of the cut-out is added to get window
    // pixels.
    EXPECT_NEAR(AskForCaret().x(), lastLine.left() + ink.left(), 4);
}

TEST_F(LitTextEditTest, NoLetterIsACommandForWhoeverTypesOnAfterReturn) {
    const auto text = AddText("Seal", AddMesh("Plate", 0, 0).get(), {});
    QString status;
    m_core->SetStatusBar([&status](const QString& shown) { status = shown; });
    // Tells whether the window left the press or the release of a key unaccepted, which means that
    // the view may take it as a command. One of the two is enough, hence the |=.
    const auto isForView = [this](int key, const QString& characters) {
        bool isSeen = false;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, Qt::NoModifier, characters);
            // The window itself leaves keys to others.
            event.accept();
            QCoreApplication::sendEvent(&m_window, &event);
            isSeen |= !event.isAccepted();
        }
        return isSeen;
    };
    // After Escape an H reaches the view at once. After Return it is held back and a status text
    // appears, so that someone who types on triggers no command. The order of the two rounds
    // matters: the checks below go on from the state that Return left.
    for (const bool isCancelled : {true, false}) {
        Edit(text.get());
        m_viewport->OnChar("s");
        Type(isCancelled ? Qt::Key_Escape : Qt::Key_Return);
        EXPECT_EQ(isForView(Qt::Key_H, "h"), isCancelled);
        EXPECT_EQ(status.isEmpty(), isCancelled);
    }
    EXPECT_FALSE(isForView(Qt::Key_Backspace, "\b"));
    // Escape ends the holding back and is itself passed on. From then on letters are commands
    // again and the status text is gone.
    EXPECT_TRUE(isForView(Qt::Key_Escape, "\x1b"));
    EXPECT_TRUE(isForView(Qt::Key_H, "h"));
    EXPECT_TRUE(status.isEmpty());
    // The callback writes to a local variable by reference, so it must be removed before the test
    // returns.
    m_core->SetStatusBar({});
}

TEST_F(LitTextEditTest, WhatIsTypedAtTheEdgeOfTheViewStaysInSight) {
    // The view with a tolerance of two pixels on each side: it starts at -2 and is 4 pixels wider
    // and higher.
    const QRectF view(QPointF(-2, -2), SIZE + QSize(4, 4));
    // A label that was cut off already goes back to its place.
    for (const bool isCutOff : {false, true}) {
        SCOPED_TRACE(isCutOff);
        const auto text = AddText("Seal", AddMesh("Plate", 0, 0).get(), {});
        const auto projection = *LitViewProjection::Of(m_viewport.get());
        const sglVec3f start = text->GetDrawText()->GetTextPosition();
        // The distance in pixels that puts the right edge of the label 10 pixels inside the view,
        // or 20 pixels beyond it when the label is to be cut off. With a width of 400 and a right
        // edge at 250 that would be a move of 140 or 170.
        const double way = SIZE.width() - GetBox(*text).right() + (isCutOff ? 20 : -10);
        // The position is in scene units, so the pixels are multiplied by the length of one pixel
        // at the place of the text.
        text->SetPosition(start + sglVec3f{float(way) * projection.GetPixelLength(start), 0, 0});
        const QRectF place = GetBox(*text);
        Edit(text.get());
        // Twenty more characters make the label too wide for its place, so it has to move for both
        // the box and the caret to stay in view.
        for (int i = 0; i < 4; ++i)
            m_viewport->OnChar("seal ");
        Look();
        EXPECT_TRUE(view.contains(GetBox(*text)));
        EXPECT_TRUE(view.contains(AskForCaret().center()));
        const QRectF seen = GetBox(*text);
        Type(Qt::Key_Return);
        Look();
        // A label that fitted before keeps the place it moved to while typing. One that was
        // already cut off returns to where it was, and in both cases Undo restores the old place
        // together with the old text.
        EXPECT_NEAR(GetBox(*text).left(), (isCutOff ? place : seen).left(), 1);
        GetHistory().Undo();
        Look();
        EXPECT_NEAR(GetBox(*text).left(), place.left(), 1);
        EXPECT_EQ(Shown(*text), "Seal");
    }
}

TEST_F(LitTextEditTest, OnlyKeysThatTypeReplaceTheSelection) {
    const auto text = AddText("Seal", AddMesh("Plate", 0, 0).get(), {});
    Edit(text.get());
    GetEdit()->OnCommand(LitEditCommand::LIT_SELECT_ALL);
    // Control or Alt alone makes a shortcut and must leave the selected text as it is. Both
    // together are what AltGr sends on Windows, so that character is typed. The selection survives
    // the first two rounds, which is why the third replaces the whole word by 1.
    for (const auto& [keys, shown] :
         {std::pair<Qt::KeyboardModifiers, const char*>(Qt::ControlModifier, "Seal"),
          {Qt::AltModifier, "Seal"},
          {Qt::ControlModifier | Qt::AltModifier, "1"}}) {
        m_viewport->TrackModifierKeys(keys);
        TypeKey(Qt::Key_1, "1");
        EXPECT_EQ(Shown(*text), shown);
    }
}

TEST_F(LitTextEditTest, EscapeAndAnUnchangedTextKeepPlaceholdersAndLineEnds) {
    // The editor works with a plain \n, so writing its text back blindly would lose the \r. The
    // placeholder would be lost in the same way if its value were written.
    const QString string = "$(Actor.Name)\r\nSpare";
    const auto text = AddText(string, AddMesh("Plate", 0, 0).get(), {});
    for (const int key : {Qt::Key_Escape, Qt::Key_Return}) {
        Edit(text.get());
        const std::size_t steps = GetHistory().GetDoneCount();
        EXPECT_EQ(GetEdit()->GetIME().GetText(), "$(Actor.Name)\nSpare");
        // Only the cancelled edit types something. For Return the text has to stay unchanged, and
        // moving the caret with the Left key must not count as a change.
        if (key == Qt::Key_Escape) m_viewport->OnChar("s");
        Type(Qt::Key_Left);
        Type(key);
        EXPECT_FALSE(GetEdit());
        EXPECT_EQ(text->GetTextString(), string);
        // The neutral property is checked as well, since it has to keep the raw string and not the
        // one the editor held.
        const CLitProperty* const neutral = text->GetNeutralProperty(IdOf(u"Text.String"));
        EXPECT_EQ(dynamic_cast<const CLitPropString&>(*neutral).GetValue(), string);
        EXPECT_EQ(GetHistory().GetDoneCount(), steps);
        EXPECT_EQ(GetSelected(), Objects{text.get()});
    }
}

TEST_F(LitTextEditTest, ValuesStayQuotedWhenTheWordsAroundThemChange) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("A $(Actor.Name)", part.get(), {});
    Edit(text.get());
    m_viewport->OnChar("!");
    Type(Qt::Key_Return);
    EXPECT_EQ(Shown(*text), "A Plate!");
    // Renaming the part shows that the placeholder itself was kept. Had the edit stored the word
    // Plate, the text would not follow to Lid.
    part->SetDisplayName("Lid");
    EXPECT_EQ(Shown(*text), "A Lid!");
}

TEST_F(LitTextEditTest, ATextThatAScriptChangesMeanwhileStays) {
    const auto text = AddText("Seal", AddMesh("Plate", 0, 0).get(), {});
    // Changes the string through the history, as a script would, while an edit may be open.
    const auto change = [&](const QString& string) {
        const auto value = LitMake<CLitPropString>(u"Text.String");
        value->SetValue(string);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(text.get(), value);
        GetHistory().PushCommand(command);
    };
    // An edit in which nothing was typed has nothing to write back, so neither key may bring Seal
    // back over Ring.
    for (const int key : {Qt::Key_Escape, Qt::Key_Return}) {
        Edit(text.get());
        change("Ring");
        Type(key);
        EXPECT_EQ(text->GetTextString(), "Ring");
        change("Seal");
    }
    Edit(text.get());
    // As long as nothing is typed the edit takes over the new string, which it shows with the raw
    // placeholder. After the first s it has something of its own to keep, and the next change to
    // Ring no longer replaces what is shown.
    change("$(Actor.Name)");
    Look();
    TypeKey(Qt::Key_S, "s");
    EXPECT_EQ(Shown(*text), "$(Actor.Name)s");
    change("Ring");
    Look();
    EXPECT_EQ(Shown(*text), "$(Actor.Name)s");
    TypeKey(Qt::Key_S, "s");
    Type(Qt::Key_Return);
    EXPECT_EQ(text->GetTextString(), "$(Actor.Name)ss");
    // Undo returns to Ring, the string the document had last, and not to the one the edit began
    // with.
    GetHistory().Undo();
    EXPECT_EQ(text->GetTextString(), "Ring");
}

TEST_F(LitTextEditTest, TypingGoesOnWhenAScriptSelectsSomethingElse) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Seal", part.get(), {});
    Edit(text.get());
    m_viewport->OnChar("a");
    // Another selection alone does not end the edit, so the b still goes into the text.
    GetSelections().Select(part.get());
    Look();
    m_viewport->OnChar("b");
    Type(Qt::Key_Return);
    EXPECT_EQ(text->GetTextString(), "Sealab");
    EXPECT_FALSE(GetEdit());
}

TEST_F(LitTextEditTest, TheDocumentHasTheTextWhileTheEditPauses) {
    const auto text = AddText("$(Actor.Name)", AddMesh("Plate", 0, 0).get(), {});
    Edit(text.get());
    // The first round pauses without a change and the second after an s. In both the document
    // holds the current string during the pause, with its placeholder, and the text no longer
    // counts as being edited.
    for (const auto& [typed, kept] : {std::pair("", "$(Actor.Name)"), {"s", "$(Actor.Name)s"}}) {
        m_viewport->OnChar(typed);
        GetEdit()->PauseTextEdit();
        EXPECT_EQ(text->GetTextString(), kept);
        EXPECT_FALSE(text->IsEditing());
        GetEdit()->ResumeTextEdit();
        EXPECT_EQ(Shown(*text), kept);
    }
    m_viewport->OnChar("x");
    Type(Qt::Key_Return);
    EXPECT_EQ(text->GetTextString(), "$(Actor.Name)sx");
    // The s was already written at the pause and the x only at Return, yet one Undo takes back
    // both.
    GetHistory().Undo();
    EXPECT_EQ(text->GetTextString(), "$(Actor.Name)");

    // What was typed before the pause is taken back in the editor.
    GetHistory().ClearHistory();
    Edit(text.get());
    m_viewport->OnChar("s");
    GetEdit()->PauseTextEdit();
    GetEdit()->ResumeTextEdit();
    GetEdit()->OnCommand(LitEditCommand::LIT_UNDO);
    // The s was all there was to undo. The edit then ends with the string it started from, and the
    // step that the pause made must not remain in the history.
    EXPECT_FALSE(GetEdit()->IsCommandEnabled(LitEditCommand::LIT_UNDO));
    GetEdit()->ValidateTextEdit();
    EXPECT_EQ(text->GetTextString(), "$(Actor.Name)");
    EXPECT_FALSE(GetHistory().CanUndo());
}

TEST_F(LitTextEditTest, EscapeTakesBackWhatWasTypedBeforeAPauseToo) {
    const auto text = AddText("Bolt", AddMesh("Plate", 0, 0).get(), {});
    // The second round pushes an empty command during the pause, so the step of the pause is no
    // longer the last one in the history. The result must be the same.
    for (const bool withStep : {false, true}) {
        SCOPED_TRACE(withStep);
        Edit(text.get());
        m_viewport->OnChar("s");
        GetEdit()->PauseTextEdit();
        if (withStep)
            GetHistory().PushCommand(
                LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager()));
        GetEdit()->ResumeTextEdit();
        m_viewport->OnChar("x");
        Type(Qt::Key_Escape);
        EXPECT_EQ(text->GetTextString(), "Bolt");
        // Escape after a pause is a step of its own: the document returns to Bolt, Undo brings
        // back Boltsx, and Redo returns to Bolt again. That also leaves the right text for the
        // next round.
        GetHistory().Undo();
        EXPECT_EQ(text->GetTextString(), "Boltsx");
        GetHistory().Redo();
        EXPECT_EQ(text->GetTextString(), "Bolt");
    }
}

TEST_F(LitTextEditTest, AStepThatWasDoneWhileTypingIsUndoneBeforeTheText) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Bolt", part.get(), {});
    Edit(text.get());
    m_viewport->OnChar("s");
    GetEdit()->PauseTextEdit();
    GetEdit()->ResumeTextEdit();
    // The edit has to agree to rest before the document is changed, and it is resumed after the
    // change.
    ASSERT_TRUE(GetEdit()->RestTextEdit());
    Change<CLitPropUChar>(*part, u"Actor.Alpha", std::uint8_t(100));
    GetEdit()->ResumeTextEdit();
    EXPECT_EQ(part->GetAlpha(), 100);
    // The transparency was changed after the s was typed, so the first Undo sets 100 back to 255
    // and keeps Bolts, and only the second removes the s. Both steps lie in the document's
    // history, so the editor offers no undo of its own.
    for (const char* const shown : {"Bolts", "Bolt"}) {
        EXPECT_FALSE(GetEdit()->IsCommandEnabled(LitEditCommand::LIT_UNDO));
        GetEdit()->PauseTextEdit();
        GetHistory().Undo();
        GetEdit()->ResumeTextEdit();
        EXPECT_EQ(Shown(*text), shown);
        EXPECT_EQ(part->GetAlpha(), 255);
    }
}

TEST_F(LitTextEditTest, UndoneTypingAndStepsAreRedoneInTheirOrder) {
    using enum LitEditCommand;
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Bolt", part.get(), {});
    Edit(text.get());
    m_viewport->OnChar("s");
    GetEdit()->PauseTextEdit();
    Change<CLitPropUChar>(*part, u"Actor.Alpha", std::uint8_t(100));
    GetEdit()->ResumeTextEdit();
    m_viewport->OnChar("x");
    // The steps were s, alpha 100, x. Undo therefore removes the x, then the alpha, then the s,
    // and Redo repeats them from the s onwards. The table gives the text and alpha after each
    // command.
    const struct {
        LitEditCommand m_command;
        const char* m_text;
        int m_nAlpha;
    } cases[] = {{LIT_UNDO, "Bolts", 100}, {LIT_UNDO, "Bolts", 255}, {LIT_UNDO, "Bolt", 255},
                 {LIT_REDO, "Bolts", 255}, {LIT_REDO, "Bolts", 100}, {LIT_REDO, "Boltsx", 100}};
    for (const auto& [command, shown, alpha] : cases) {
        // The step that is next belongs either to the editor or to the history. The editor enables
        // the command only when it is its turn, and otherwise the history has to do it.
        if (GetEdit()->IsCommandEnabled(command))
            GetEdit()->OnCommand(command);
        else
            command == LIT_UNDO ? GetHistory().Undo() : GetHistory().Redo();
        // The document is saved.
        GetEdit()->PauseTextEdit();
        GetEdit()->ResumeTextEdit();
        EXPECT_EQ(Shown(*text), shown);
        EXPECT_EQ(part->GetAlpha(), alpha);
    }
}

TEST_F(LitTextEditTest, AStepThatReplacesUndoneOnesIsRedoneBeforeTheText) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Bolt", part.get(), {});
    Change<CLitPropUChar>(*part, u"Actor.Alpha", std::uint8_t(200));
    // Leaves an undone step in the history before the edit begins. The later change to 100
    // replaces it, so the number of steps is the same as before although the step is another one.
    GetHistory().Undo();
    Edit(text.get());
    m_viewport->OnChar("s");
    GetEdit()->OnCommand(LitEditCommand::LIT_UNDO);
    EXPECT_TRUE(GetEdit()->IsCommandEnabled(LitEditCommand::LIT_REDO));
    Change<CLitPropUChar>(*part, u"Actor.Alpha", std::uint8_t(100));
    GetHistory().Undo();
    // The history was undone last, so its step comes first on Redo and the editor has to wait.
    // Once alpha is 100 again, the editor can redo its s.
    EXPECT_FALSE(GetEdit()->IsCommandEnabled(LitEditCommand::LIT_REDO));
    GetHistory().Redo();
    EXPECT_EQ(part->GetAlpha(), 100);
    EXPECT_TRUE(GetEdit()->IsCommandEnabled(LitEditCommand::LIT_REDO));
}

TEST_F(LitTextEditTest, TheMouseBeginsSelectsAndEnds) {
    const auto text = AddText("wide label", AddMesh("Plate", 0, 0).get(), {});
    Look();
    const QRect box = GetBox(*text).toRect();
    // The first click does not open the edit yet; the second one on the same text does.
    Click(box.center());
    EXPECT_FALSE(GetEdit());
    Click(box.center());
    ASSERT_TRUE(GetEdit());

    // A point near the left edge and a quarter of the height above the middle. Its gray value is
    // taken before and after selecting, and a selection inverts it: 40 becomes 215.
    const QPoint inside(box.left() + 6, box.center().y() - box.height() / 4);
    const int before = qGray(Look().pixel(inside));
    // The drag ends 40 pixels beyond the text and still selects it up to its last character. The
    // box must not change through selecting.
    Drag({box.left() + 2, box.center().y()}, {box.right() + 40, box.center().y()});
    EXPECT_EQ(GetEdit()->GetIME().GetSelectedText(), "wide label");
    EXPECT_NEAR(qGray(Look().pixel(inside)), 255 - before, 2);
    EXPECT_EQ(GetBox(*text).toRect(), box);
    m_viewport->OnChar("x");
    // A click away from the text ends the edit and keeps the x that replaced the selection.
    Click({20, 380});
    EXPECT_FALSE(GetEdit());
    EXPECT_EQ(Shown(*text), "x");
}

TEST_F(LitTextEditTest, ADoubleClickOnTheTextIsNoneOnWhatLiesBehind) {
    const auto text = AddText("wide label", AddMesh("Plate", 0, 0).get(), {});
    Edit(text.get());
    // Two clicks followed by the double click event, whose result tells whether the viewport acted
    // on it. On the edited text it must not, and the edit stays open; away from the text it does,
    // and the edit has ended.
    const auto clickTwice = [this](const QPoint& place) {
        Click(place);
        Click(place);
        return m_viewport->OnLButtonDblClk({place});
    };
    EXPECT_FALSE(clickTwice(GetBox(*text).toRect().center()));
    EXPECT_TRUE(GetEdit());
    EXPECT_TRUE(clickTwice({20, 380}));
    EXPECT_FALSE(GetEdit());
}

TEST_F(LitTextEditTest, WhatThePointerAloneShowsIsHiddenForEverybodyElse) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto text = AddText("Seal", part.get(), {});
    CLitLinkManager& links = *m_core->GetLinkManager();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // The text is hidden by its own mode and appears only while its part is pointed at. What is
    // saved or captured must follow the mode, not the momentary sight.
    text->SetAutoShow(true);
    GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);

    links.OnToolTip(nullptr, part.get());
    ASSERT_TRUE(text->IsVisible());
    const auto view = m_core->GetViewManager()->CaptureView(*m_viewport, "View", false);
    // The text is visible right now, but a captured view must not record it as shown.
    EXPECT_FALSE(view->StateContains(LIT_MODE_SHOWN, text.get()));

    const auto capture = [this] {
        const LitValue<CLitImageProperties> settings;
        return m_viewport->CaptureImage({.m_pSettings = &*settings})->ToImage();
    };
    const QImage picture = capture();
    links.OnToolTip(nullptr, part.get());
    EXPECT_EQ(capture(), picture);

    links.OnToolTip(nullptr, part.get());
    // Showing everything makes the text visible in its own right, so it stays when the pointer
    // moves to the other part. Undo then hides it, because the pointer no longer holds it up.
    commands.ShowAll();
    links.OnToolTip(nullptr, other.get());
    EXPECT_TRUE(text->IsVisible());
    GetHistory().Undo();
    EXPECT_FALSE(text->IsVisible());
}

TEST_F(LitTextEditTest, TextsThatAppearUnderThePointerLeaveTransparentPartsAlone) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto text = AddText("Seal", part.get(), {});
    text->SetAutoShow(true);
    GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
    // The part is made transparent without the pointer. Showing and hiding its text must not take
    // that away, whichever part is pointed at.
    GetSelections().AddGhost(part.get(), false);
    for (CLitActor* const pointed : {part.get(), other.get()}) {
        m_core->GetLinkManager()->OnToolTip(nullptr, pointed);
        EXPECT_EQ(text->IsVisible(), pointed == part);
        EXPECT_TRUE(GetSelections().IsGhosted(part.get()));
    }
}

TEST_F(LitTextEditTest, ATextThatAppearedWithItsPartGoesAlsoOverPartsWithLinkedLabels) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto text = AddText("Seal", part.get(), {}), label = AddText("Page", other.get(), {});
    CLitLinkManager& links = *m_core->GetLinkManager();
    text->SetAutoShow(true);
    GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
    // The other part has a label with a link, which the link manager knows. Pointing at it must
    // still hide the text of the first part.
    label->SetLink(CLitLink("view://First"));
    links.Add(label.get());
    for (CLitActor* const pointed : {part.get(), other.get()}) {
        links.OnToolTip(nullptr, pointed);
        EXPECT_EQ(text->IsVisible(), pointed == part);
    }
}

TEST_F(LitTextEditTest, WhatTheUserShowsWhileThePointerShowsItStays) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto text = AddText("Seal", part.get(), {});
    CLitLinkManager& links = *m_core->GetLinkManager();
    text->SetAutoShow(true);
    GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        links.OnToolTip(nullptr, part.get());
        ASSERT_TRUE(text->IsVisible());
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->SetActorVisibility(text.get(), mode);
        // The command compares with the text's own mode. Hiding changes nothing, although the text
        // is visible at that moment through the pointer, while showing is a real change that
        // outlasts the pointer.
        EXPECT_EQ(command->ChangesAnything(), mode == LIT_MODE_SHOWN);
        GetHistory().PushCommand(command);
        links.OnToolTip(nullptr, other.get());
        EXPECT_EQ(text->IsVisible(), mode == LIT_MODE_SHOWN);
        GetHistory().Undo();
        EXPECT_FALSE(text->IsVisible());
    }
}

TEST_F(LitTextEditTest, WhatUndoAndRedoShowStaysWhenThePointerGoes) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto text = AddText("Seal", part.get(), {});
    CLitLinkManager& links = *m_core->GetLinkManager();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    text->SetAutoShow(true);
    GetSelections().Select(text.get());
    // Builds the history hidden, shown, hidden. The first round below undoes the last hiding,
    // which shows the text, and its closing Undo also takes back the showing. The second round
    // redoes the showing. Each time the text must stay when the pointer goes.
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN, LIT_MODE_HIDDEN})
        commands.SetSelectionVisibility(mode);
    for (const auto step : {&CLitUICommands::Undo, &CLitUICommands::Redo}) {
        links.OnToolTip(nullptr, part.get());
        ASSERT_TRUE(text->IsVisible());
        (commands.*step)();
        links.OnToolTip(nullptr, other.get());
        EXPECT_TRUE(text->IsVisible());
        commands.Undo();
        EXPECT_FALSE(text->IsVisible());
    }
}

TEST_F(LitTextEditTest, AHiddenTextThatWasDeletedAppearsWithItsPartAgain) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto text = AddText("Seal", part.get(), {});
    CLitLinkManager& links = *m_core->GetLinkManager();
    text->SetAutoShow(true);
    GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
    // The text is deleted once while it is hidden and once while the pointer shows it. Undo brings
    // it back hidden in both cases, and pointing at its part must make it appear again.
    for (CLitActor* const pointed : {other.get(), part.get()}) {
        links.OnToolTip(nullptr, pointed);
        const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
        removal->RemoveActor(text.get());
        GetHistory().PushCommand(removal);
        GetHistory().Undo();
        EXPECT_FALSE(text->IsVisible());
        links.OnToolTip(nullptr, part.get());
        EXPECT_TRUE(text->IsVisible());
    }
}

TEST_F(LitTextEditTest, ACalloutEditsItsPartsIdAndAPanelItsText) {
    const auto part = AddMesh("Plate", 0, 0);
    Set<CLitPropString>(*part, u"Actor.BomId", "7");
    const auto callout = AddText<CLitCallout>("", part.get(), {});
    // The callout shows the number of its part, so what is typed into it changes the part: 7
    // becomes 7a.
    callout->SetLinkedPropertyName("Actor.BomId");
    Edit(callout.get());
    m_viewport->OnChar("a");
    GetEdit()->ValidateTextEdit();
    EXPECT_EQ(part->GetBomId(), "7a");
    GetHistory().Undo();
    EXPECT_EQ(part->GetBomId(), "7");

    const auto panel = AddPanel({20, 20, 200, 80}, "Note");
    Set<CLitPropEnum>(*panel, u"Text.Alignment", 2u);
    Edit(panel.get());
    m_viewport->OnChar("s");
    // With this alignment the caret at the end of the text stands at the right edge of the panel,
    // 20 + 200 = 220.
    EXPECT_NEAR(AskForCaret().x(), 220, 3);
    Type(Qt::Key_Enter);
    EXPECT_EQ(panel->GetText(), "Notes");
    GetHistory().Undo();
    EXPECT_EQ(panel->GetText(), "Note");
}

TEST_F(LitTextEditTest, ACalloutNumbersTheWholeLineOfItsPart) {
    std::vector<LitRef<CLitActorMesh>> parts;
    for (const char* id : {"3", "3", "5", "", ""}) {
        parts.push_back(AddMesh("Plate", float(parts.size()) / 2 - 1, 0));
        Set<CLitPropString>(*parts.back(), u"Actor.BomId", QString(id));
        parts.back()->CaptureNeutralSet();
    }
    CLitKBOMManager& bom = *m_core->GetBOMManager();
    bom.RenameItem("3", "Screw");
    bom.RenameItem("9", "Seal"); // its parts are gone
    const auto state = [&] {
        QStringList ids;
        for (const auto& part : parts)
            ids << part->GetBomId();
        for (const char* id : {"3", "5", "9"})
            ids << bom.GetBOMInfo().GetGroup(id).m_name;
        return ids.join(u',').toStdString();
    };
    const std::string before = state();
    // A new number moves the whole line with its name: typing 9 on one part turns both 3s into 9,
    // and Screw replaces the name left on 9. If other parts have the number, the two lines swap,
    // so 3 and 5 change places, and a trailing space is ignored. A part without a number just
    // joins the line that was typed.
    const struct {
        std::size_t m_part;
        const char* m_typed;
        const char* m_after;
    } cases[] = {{1, "9", "9,9,5,,,,,Screw"},
                 {1, "5", "5,5,3,,,,Screw,Seal"},
                 {1, "5 ", "5,5,3,,,,Screw,Seal"},
                 {3, "5", "3,3,5,5,,Screw,,Seal"},
                 {3, "9", "3,3,5,9,,Screw,,"}};
    for (const auto& [part, typed, after] : cases) {
        const auto callout = AddText<CLitCallout>("", parts[part].get(), {});
        callout->SetLinkedPropertyName("Actor.BomId");
        Edit(callout.get());
        TypeKey(Qt::Key_Backspace, "\b");
        m_viewport->OnChar(typed);
        Type(Qt::Key_Return);
        EXPECT_EQ(state(), after);
        GetHistory().Undo();
        EXPECT_EQ(state(), before);
        if (parts[part]->GetBomId().isEmpty()) continue;

        // Whoever clears the number first, and types the new one later, still means the line.
        Edit(callout.get());
        TypeKey(Qt::Key_Backspace, "\b");
        Type(Qt::Key_Return);
        // Leaving the number empty changes nothing by itself. The number typed in the next edit
        // then renumbers the whole line, just as if it had been typed at once.
        EXPECT_EQ(state(), before);
        Edit(callout.get());
        TypeKey(Qt::Key_Backspace, "\b");
        m_viewport->OnChar(typed);
        Type(Qt::Key_Return);
        EXPECT_EQ(state(), after);
        GetHistory().Undo();
    }
}

TEST_F(LitTextEditTest, ACalloutOnAPartNumbersTheGroupThatHasTheNumber) {
    const auto group = AddGroup("Pump");
    const auto part = AddMesh("Housing", 0, 0, group.get()), other = AddMesh("Plate", 1, 0);
    Set<CLitPropString>(*group, u"Actor.BomId", "7");
    Set<CLitPropString>(*other, u"Actor.BomId", "8");
    const auto callout = AddText<CLitCallout>("", part.get(), {});
    callout->SetLinkedPropertyName("Actor.BomId");
    // The callout is attached to the part but reads the number one level up, from the group.
    // Typing 8 swaps the group with the other part, 7 and 8 becoming 8 and 7, and the part itself
    // still has no number.
    callout->SetLinkedParentLevel(1);
    Edit(callout.get());
    TypeKey(Qt::Key_Backspace, "\b");
    m_viewport->OnChar("8");
    Type(Qt::Key_Return);
    const auto numbers = [&] { return group->GetBomId() + part->GetBomId() + other->GetBomId(); };
    EXPECT_EQ(numbers(), "87");
    EXPECT_EQ(Shown(*callout), "8");
    GetHistory().Undo();
    EXPECT_EQ(numbers(), "78");
    EXPECT_EQ(Shown(*callout), "7");
}

TEST_F(LitTextEditTest, LinesKeepTheirNumbersUntilAllPartsAreLoaded) {
    int warnings = 0;
    CFennixGUIServices::SetInstance(std::make_unique<Warnings>(warnings));
    // Removes the service however the test is left, a failed assertion included. It is declared
    // after the counter and thus runs while the counter still exists.
    const auto restore = qScopeGuard([] { CFennixGUIServices::SetInstance(nullptr); });
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Lid", 1, 0);
    Set<CLitPropString>(*part, u"Actor.BomId", "5");
    Set<CLitPropString>(*other, u"Actor.BomId", "9");
    const auto callout = AddText<CLitCallout>("", part.get(), {});
    callout->SetLinkedPropertyName("Actor.BomId");
    const auto group = AddGroup("G");
    // Whether the parts are loaded when the edit begins and when it ends. Not loaded at first, the
    // edit is refused with a warning. Unloaded in between, Return warns and changes nothing.
    // Loaded throughout, 5 and 9 swap. That case comes last because its swap is not undone.
    const std::pair<bool, bool> cases[] = {{false, false}, {true, false}, {true, true}};
    for (const auto& [isLoadedBefore, isLoadedAfter] : cases) {
        group->SetInstance("g.vrk", "/g.vrk", true, isLoadedBefore);
        Edit(callout.get());
        ASSERT_EQ(GetEdit() != nullptr, isLoadedBefore);
        if (GetEdit()) {
            TypeKey(Qt::Key_Backspace, "\b");
            m_viewport->OnChar("9");
            group->SetInstance("g.vrk", "/g.vrk", true, isLoadedAfter);
            // Pausing while parts are unloaded has to stay silent; the warning belongs to the end
            // of the edit.
            GetEdit()->PauseTextEdit();
            GetEdit()->ResumeTextEdit();
            EXPECT_EQ(warnings, 0);
            Type(Qt::Key_Return);
        }
        // Reads the count and sets it back to zero for the next round.
        EXPECT_EQ(std::exchange(warnings, 0), isLoadedAfter ? 0 : 1);
        EXPECT_EQ(part->GetBomId(), isLoadedAfter ? "9" : "5");
        EXPECT_EQ(other->GetBomId(), isLoadedAfter ? "5" : "9");
    }
}

TEST_F(LitTextEditTest, SavingAHalfTypedNumberMixesUpNoLines) {
    std::vector<LitRef<CLitActorMesh>> parts;
    for (const char* id : {"5", "1", "12", ""}) {
        parts.push_back(AddMesh("Plate", float(parts.size()) / 2 - 1, 0));
        Set<CLitPropString>(*parts.back(), u"Actor.BomId", QString(id));
        parts.back()->CaptureNeutralSet();
    }
    const auto numbers = [&] {
        QStringList ids;
        for (const auto& part : parts)
            ids << part->GetBomId();
        return ids.join(u',').toStdString();
    };
    // On the way to 12 the field holds 1 for a moment, which is the number of another part, and
    // the pause falls just there. Return must give the same result as typing 12 at once: 5 and 12
    // swap, or the part without a number joins 12. The part with the 1 keeps it, and Escape
    // restores all numbers.
    const struct {
        std::size_t m_part;
        int m_key;
        const char* m_after;
        /// Something else was done between the digits.
        bool m_bWithStep = false;
    } cases[] = {{0, Qt::Key_Return, "12,1,5,"},       {3, Qt::Key_Return, "5,1,12,12"},
                 {0, Qt::Key_Escape, "5,1,12,"},       {3, Qt::Key_Escape, "5,1,12,"},
                 {0, Qt::Key_Return, "12,1,5,", true}, {3, Qt::Key_Return, "5,1,12,12", true},
                 {0, Qt::Key_Escape, "5,1,12,", true}, {3, Qt::Key_Escape, "5,1,12,", true}};
    for (const auto& [part, key, after, withStep] : cases) {
        const auto callout = AddText<CLitCallout>("", parts[part].get(), {});
        callout->SetLinkedPropertyName("Actor.BomId");
        Edit(callout.get());
        TypeKey(Qt::Key_Backspace, "\b");
        m_viewport->OnChar("1");
        GetEdit()->PauseTextEdit();
        // The step touches the very part whose number was half typed, and lands in the history
        // between the two digits.
        if (withStep) Change<CLitPropUChar>(*parts[1], u"Actor.Alpha", std::uint8_t(100));
        GetHistory().SetSaved();
        GetEdit()->ResumeTextEdit();
        m_viewport->OnChar("2");
        Type(key);
        EXPECT_EQ(numbers(), after);
        GetHistory().Undo();
        EXPECT_EQ(numbers(), "5,1,12,");
        // The document was marked as saved during the pause, so returning to the first numbers is
        // still a change against that state.
        EXPECT_TRUE(GetHistory().IsModified());
    }
}

TEST_F(LitTextEditTest, LinesThatWereSwappedWhileANumberWasTypedStayApart) {
    std::vector<LitRef<CLitActorMesh>> parts;
    for (const char* id : {"5", "1", "12"}) {
        parts.push_back(AddMesh("Plate", float(parts.size()) / 2 - 1, 0));
        Set<CLitPropString>(*parts.back(), u"Actor.BomId", QString(id));
    }
    const auto callout = AddText<CLitCallout>("", parts[0].get(), {});
    callout->SetLinkedPropertyName("Actor.BomId");
    Edit(callout.get());
    TypeKey(Qt::Key_Backspace, "\b");
    m_viewport->OnChar("1");
    GetEdit()->PauseTextEdit();
    const auto swap = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
    // The renumbering is only collected in the command's map and takes effect when the command is
    // pushed, in the middle of the typing.
    m_core->GetBOMManager()->RenumberLine(*parts[1], "12", swap->GetMap());
    GetHistory().PushCommand(swap);
    GetEdit()->ResumeTextEdit();
    m_viewport->OnChar("2");
    Type(Qt::Key_Return);
    // The edited part gets the 12 that was typed, and the other two must end with different
    // numbers, 1 and 5, although the lines were renumbered in between.
    EXPECT_EQ(parts[0]->GetBomId(), "12");
    EXPECT_EQ(parts[1]->GetBomId(), "1");
    EXPECT_EQ(parts[2]->GetBomId(), "5");
}

TEST_F(LitTextEditTest, UndoKeepsLinesApartThatHadOneNumberWhileItWasTyped) {
    std::vector<LitRef<CLitActorMesh>> parts;
    // Both the half-typed 2 and the final 24 are numbers of other parts, so the typing collides
    // with a line twice.
    for (const char* id : {"30", "2", "24"}) {
        parts.push_back(AddMesh("Plate", float(parts.size()) / 2 - 1, 0));
        Set<CLitPropString>(*parts.back(), u"Actor.BomId", QString(id));
        parts.back()->CaptureNeutralSet();
    }
    const auto callout = AddText<CLitCallout>("", parts[0].get(), {});
    callout->SetLinkedPropertyName("Actor.BomId");
    Edit(callout.get());
    GetEdit()->OnCommand(LitEditCommand::LIT_SELECT_ALL);
    m_viewport->OnChar("2");
    GetEdit()->PauseTextEdit();
    m_core->GetKeyframer()->TouchObject(parts[1].get());
    const auto hide = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
    hide->SetActorVisibility(parts[1].get(), LIT_MODE_HIDDEN);
    GetHistory().PushCommand(hide);
    GetEdit()->ResumeTextEdit();
    m_viewport->OnChar("4");
    Type(Qt::Key_Return);
    // Two steps are undone because the hiding was pushed between the digits. Afterwards the three
    // lines must have their own numbers again, none of them left on the shared 2.
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(parts[0]->GetBomId(), "30");
    EXPECT_EQ(parts[1]->GetBomId(), "2");
    EXPECT_EQ(parts[2]->GetBomId(), "24");
}

TEST_F(LitTextEditTest, ANumberThatWasUndoneBeforeTheEditEndsIsRedoneInOneSwap) {
    std::vector<LitRef<CLitActorMesh>> parts;
    for (const char* id : {"3", "1", "12"}) {
        parts.push_back(AddMesh("Plate", float(parts.size()) / 2 - 1, 0));
        Set<CLitPropString>(*parts.back(), u"Actor.BomId", QString(id));
        parts.back()->CaptureNeutralSet();
    }
    const auto state = [&] {
        return (parts[0]->GetBomId() + u',' + parts[1]->GetBomId() + u',' + parts[2]->GetBomId())
            .toStdString();
    };
    const auto callout = AddText<CLitCallout>("", parts[0].get(), {});
    callout->SetLinkedPropertyName("Actor.BomId");
    Edit(callout.get());
    TypeKey(Qt::Key_Backspace, "\b");
    m_viewport->OnChar("1");
    TypeKey(Qt::Key_Backspace, "\b");
    m_viewport->OnChar("12");
    // Takes back all the typing in the editor, so Return has nothing to change and the numbers
    // stay 3,1,12.
    while (GetEdit()->IsCommandEnabled(LitEditCommand::LIT_UNDO))
        GetEdit()->OnCommand(LitEditCommand::LIT_UNDO);
    Type(Qt::Key_Return);
    EXPECT_EQ(state(), "3,1,12");
    // The undone typing is still offered to Redo after the edit has ended, as one step. It swaps 3
    // and 12 directly, without passing through the 1 that was typed and erased, and leaves nothing
    // more to redo.
    GetHistory().Redo();
    EXPECT_EQ(state(), "12,1,3");
    EXPECT_FALSE(GetHistory().CanRedo());
    GetHistory().Undo();
    EXPECT_EQ(state(), "3,1,12");
}

TEST_F(LitTextEditTest, IsRefusedByThePreferenceAndEndsWithItsText) {
    const auto text = AddText("Seal", AddMesh("Plate", 0, 0).get(), {});
    // The pattern covers the properties of the text, so F2 must not open an edit. The preferences
    // are shared by the whole process, so the pattern is removed again right after the attempt.
    CLitPreferences::GetInstance().SetDisableMatchingProperties("text\\..*");
    Edit(text.get());
    CLitPreferences::GetInstance().SetDisableMatchingProperties("");
    EXPECT_FALSE(GetEdit());

    Edit(text.get());
    ASSERT_TRUE(GetEdit());
    const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
    removal->RemoveActor(text.get());
    GetHistory().PushCommand(removal);
    // Deleting the text during the edit has to close the edit, and the removed text must not go on
    // counting as being edited.
    EXPECT_FALSE(GetEdit() || text->IsEditing());
}
