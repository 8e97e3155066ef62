#pragma once

#include "engine/selection/LitITextEditing.h"
#include "engine/vectorize/LitVectorFontServer.h"

#include <QInputMethodEvent>
#include <QRectF>

#include <functional>
#include <vector>

/// Where an edited text is drawn, in device pixels from the viewport's top left corner.
struct LitEditLayout {
    /// The left edge of the text block and the bottom of its first line.
    QPointF m_origin;
    float m_fLineHeight = 16;
    /// 0 left, 1 centred, 2 right, within the block's width.
    int m_nAlignment = 0;
    float m_fBlockWidth = 0;
    /// Returns where the characters between two positions of a line stand in it.
    std::function<std::vector<LitTextStretch>(const QString& line, int from, int to)>
        m_findStretches = [](const QString&, int, int) { return std::vector<LitTextStretch>(); };
    /// From one line to the next, in line heights.
    float m_fLinePitch = 1;

    float GetLineStep() const { return m_fLinePitch * m_fLineHeight; }
};

/// The editor behind in-place editing: a text with its caret, its selection and the composition of
/// an input method. It never touches the document.
///
/// Positions count UTF-16 units and always lie between whole characters.
class CLitIME {
public:
    /// Puts the caret at the end. There is nothing to undo then. Lines end with line feeds from
    /// then on.
    void SetText(const QString& text);
    /// The text stays as it is, with nothing to undo.
    void ForgetSteps();
    /// Without the composition.
    const QString& GetText() const { return m_text; }
    /// With the composition at the caret.
    QString GetShownText() const;
    QString GetSelectedText() const;
    int GetCaret() const { return m_nCaret; }
    int GetAnchor() const { return m_nAnchor; }
    bool HasSelection() const { return m_nCaret != m_nAnchor; }

    /// Keyboard; ignored while composing
    /// @{
    /// What a key types.
    void OnChar(const QString& characters);
    /// A Qt::Key.
    void OnKeyDown(int key, Qt::KeyboardModifiers keys);
    /// @}

    /// Mouse
    /// @{
    void OnLButtonDown(const QPoint& pixel, Qt::KeyboardModifiers keys);
    /// The anchor stays.
    void SetCaretFromPoint(const QPoint& pixel);
    /// @}

    bool IsCommandEnabled(LitEditCommand command) const;
    void OnCommand(LitEditCommand command);
    /// The texts that could be redone, the next one first. None can be redone here afterwards.
    std::vector<QString> TakeUndone();

    /// Input method
    /// @{
    bool IsComposing() const { return !m_composition.isEmpty(); }
    void OnComposition(const QInputMethodEvent& event);
    /// What has been composed so far joins the text.
    void CompleteComposition();
    /// @}

    /// Layout
    /// @{
    void SetLayout(LitEditLayout layout) { m_layout = std::move(layout); }
    /// The bottom of the line at a position of the shown text.
    QPointF GetCaretPoint(int position) const;
    /// Around the characters between two positions of the shown text.
    std::vector<QRectF> FindBoxes(int from, int to) const;
    /// Of no width; inside of the composition while there is one.
    QRectF GetCaretRect() const;
    /// @}

    /// Drawing, in pixels from the viewport's top left corner
    /// @{
    void DrawCaret() const;
    /// Inverts the selected text.
    void DrawEditSelection() const;
    /// Underlines it, clause by clause.
    void DrawComposition() const;
    /// @}

private:
    /// A piece of the composition that the input method converts as a whole.
    struct Clause {
        enum Kind { INPUT, CONVERTED, TARGET };
        int m_nStart, m_nLength;
        Kind m_nKind;
    };

    struct State {
        QString m_text;
        int m_nCaret = 0, m_nAnchor = 0;
    };

    int GetLineNeighbour(bool below) const;
    void MoveCaret(int position, bool keepAnchor);
    /// In place of the selection.
    void Insert(const QString& text);
    void Remove(int from, int to) { Replace(from, to, {}); }
    void RemoveSelection() { Remove(GetSelectionStart(), GetSelectionEnd()); }
    int GetSelectionStart() const { return std::min(m_nCaret, m_nAnchor); }
    int GetSelectionEnd() const { return std::max(m_nCaret, m_nAnchor); }
    /// Every change of the text; what is typed in one go is undone in one.
    void Replace(int from, int to, const QString& piece);
    /// Goes back, or forth again; the present state waits in the other list.
    void Return(std::vector<State>& from, std::vector<State>& to);
    void ReadClauses(const QInputMethodEvent& event);
    double GetLineLeft(const QString& line) const;

    QString m_text;
    int m_nCaret = 0;
    int m_nAnchor = 0;
    std::vector<State> m_former;
    /// They can be redone while the text is what it was when the last one was undone.
    /// @{
    std::vector<State> m_undone;
    QString m_textAfterUndo;
    /// @}
    /// Where the last typed character ends; -1 when something else was done since.
    int m_nTypedTo = -1;
    QString m_composition;
    int m_nCompositionCursor = 0;
    std::vector<Clause> m_clauses;
    LitEditLayout m_layout;
};
