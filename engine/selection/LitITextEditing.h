#pragma once

class QPoint;
class QString;
struct LitMouse;

/// The commands of the Edit menu as a text editor knows them.
enum class LitEditCommand {
    LIT_UNDO,
    LIT_REDO,
    LIT_CUT,
    LIT_COPY,
    LIT_PASTE,
    LIT_DELETE,
    LIT_SELECT_ALL
};

/// A text that is being edited in place. Any call may end the edit and destroy the object.
class CLitITextEditing {
public:
    /// Each handler returns true when it has used the input.
    /// @{
    virtual bool OnLButtonDown(const LitMouse& mouse) = 0;
    virtual bool OnLButtonUp(const LitMouse& mouse) = 0;
    virtual bool OnMouseMove(const LitMouse& mouse) = 0;
    virtual bool OnKeyDown(int key) = 0;
    virtual bool OnKeyUp(int key) = 0;
    virtual bool OnChar(const QString& text) = 0;
    /// @}

    virtual bool IsCommandEnabled(LitEditCommand command) const = 0;
    virtual void OnCommand(LitEditCommand command) = 0;
    /// The text of a new label is a proposal, and selected: what is typed takes its place. When the
    /// edit leaves the label without a text, it goes.
    virtual void ProposeText() = 0;
    /// True when the pixel lies on the edited text.
    virtual bool IsOverText(const QPoint& pixel) const = 0;
    /// Ends the edit; a changed text becomes one step of the history.
    virtual void ValidateTextEdit() = 0;
    /// The document gets the text as it would at the end, and keeps it until the edit goes on.
    /// @{
    virtual void PauseTextEdit() = 0;
    virtual void ResumeTextEdit() = 0;
    /// @}
    /// Shows the text as it would be at the end, until the edit goes on. The document doesn't get
    /// it. False when the edit pauses already.
    virtual bool RestTextEdit() = 0;
    /// What was typed and undone becomes undone steps of the history, so that it can be redone when
    /// the edit has ended. During a pause, before more is undone: the label may go with that.
    virtual void HandOverUndone() = 0;

protected:
    ~CLitITextEditing() = default;
};
