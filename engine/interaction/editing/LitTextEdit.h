#pragma once

#include "engine/interaction/editing/LitEditedDrawable.h"
#include "engine/scene/actor/LitActor.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QObject>
#include <QPointer>
#include <QTimer>

#include <memory>

class CLitIModifier;
class CLitKCmdChangePropertyMap;
class CLitPropString;
class CLitVornic;
class QInputMethodQueryEvent;
class QWindow;

/// One edit of a text where it stands in a viewport. The actor shows what is typed at once; in the
/// end it gets its former text back, and a command gives it the new one.
///
/// The viewport hands over mouse and keys. Shortcuts and the input method are watched on the
/// viewport's window, whose owner ends the edit when something else gets the keyboard.
class LitTextEdit final : public QObject,
                          public CLitITextEditing,
                          public std::enable_shared_from_this<LitTextEdit> {
public:
    /// Null when the actor has no text to edit. `onEnd` is called once, before the command is
    /// pushed; the owner lets go of the edit there.
    static std::shared_ptr<LitTextEdit> Begin(CLitActor& actor, CLitViewport& viewport,
                                              std::function<void()> onEnd);
    ~LitTextEdit() override;

    CLitActor& GetEditedActor() const { return *m_actor; }
    CLitViewport& GetViewport() const { return *m_viewport; }
    const CLitIME& GetIME() const { return m_editor; }
    /// Once the edit has ended: with Return.
    bool IsEndedWithReturn() const { return m_nEndKey && !m_actor->IsCancelKey(m_nEndKey); }

    void ValidateTextEdit() override;
    void PauseTextEdit() override;
    void ResumeTextEdit() override;
    bool RestTextEdit() override;
    void HandOverUndone() override;
    void CancelTextEdit();

    bool OnLButtonDown(const LitMouse& mouse) override;
    bool OnLButtonUp(const LitMouse& mouse) override;
    bool OnMouseMove(const LitMouse& mouse) override;
    bool OnKeyDown(int key) override;
    bool OnKeyUp(int key) override;
    bool OnChar(const QString& text) override;
    bool IsCommandEnabled(LitEditCommand command) const override;
    void OnCommand(LitEditCommand command) override;
    void ProposeText() override;
    bool IsOverText(const QPoint& pixel) const override;

    /// Selection, composition and caret, over the finished picture.
    void Draw();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    LitTextEdit(CLitActor& actor, CLitViewport& viewport, const LitRef<CLitIModifier>& modifier,
                std::function<void()> onEnd);

    LitRef<CLitPropString> MakeValue(const QString& text) const;
    void ApplyEditedText(const QString& text);
    QString ReadText() const;
    /// When somebody else, such as a script, has changed the text, that is the one to go back to,
    /// and to go on with unless the user has typed.
    void FollowDocument();
    /// After anything that may have changed the editor.
    void ShowEditor();
    /// These return false while the text can't be seen.
    /// @{
    bool SetLayout(const std::optional<LitEditedDrawable>& place);
    /// For the place at which the caret is in sight: in the lens, or in the picture around it.
    bool UpdateLayout();
    /// @}
    /// As the picture, or the lens, shows the text at the pixel.
    std::optional<LitEditedDrawable> FindPlaceAt(const QPoint& pixel) const;
    void CompleteComposition();
    void AnswerQuery(QInputMethodQueryEvent& query);
    /// The actor shows the document's text again.
    void Rest();
    void EndEdit();
    /// Makes a changed text one step of the history, also when a pause has made one before. False
    /// for a number that can't change before all parts are loaded.
    bool PushText();
    /// Gives the text to the owner, or to the whole line of the numbered part.
    LitRef<CLitKCmdChangePropertyMap> MakeStep(const QString& text) const;
    void PushStep(const LitRef<CLitKCmdChangePropertyMap>& step);
    /// As if the label had been dragged there, in one step with its text.
    void MoveIntoWindow();
    void TakeBackPushed();
    /// The number of the document's command that would be redone next; 0 for none.
    std::uint64_t GetNextRedo() const;
    /// Escape takes back all that was typed, also before pauses. Except for numbers, one undo
    /// brings it back if the label is new or the document has had some of it, which may have been
    /// saved.
    void DropTypedText();
    /// A new label has no text that could be seen.
    bool IsLeftEmpty() const;
    void RemoveLabel();

    const LitRef<CLitActor> m_actor;
    const LitRef<CLitViewport> m_viewport;
    const QPointer<QWindow> m_window;
    /// Its owner is the actor, or the part whose BOM id the actor shows.
    const LitRef<CLitIModifier> m_modifier;
    const LitRef<CLitObject> m_owner;
    /// Empty once the edit is over.
    std::function<void()> m_onEnd;

    CLitIME m_editor;
    /// What GetNextRedo said when typing was last undone.
    std::uint64_t m_nRedoBefore = 0;
    /// The document's text, with its placeholders.
    QString m_formerText;
    /// The same as it was before anything was typed.
    QString m_textBeforeEdit;
    /// What the editor held when it got or gave the document's text.
    QString m_firstText;
    QString m_appliedText;
    /// What the owner then said that it has.
    QString m_presentText;
    /// The step of this edit, and what the editor held before it.
    /// @{
    LitRef<CLitKCmdChangePropertyMap> m_pushed;
    QString m_textBeforePushed;
    /// @}

    QTimer m_blinkTimer;
    bool m_bCaretOn = true;
    bool m_bNewLabel = false;
    /// A label that was seen whole before stays so with its new text. Others come into the window
    /// only while somebody types.
    bool m_bStaysInWindow;
    bool m_bSelecting = false;
    /// Where the button went down.
    QPoint m_selectionStart;
    /// Return or Escape is down. The edit ends with its release, which nobody else must get.
    int m_nEndKey = 0;
};
