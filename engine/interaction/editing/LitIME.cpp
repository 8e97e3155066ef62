/*
 * Edits a plain text in memory and draws the caret, the selection and the composition over it.
 * Keys, mouse, commands and input method events end in MoveCaret or, when they change the text, in
 * Replace, which also keeps the steps for undoing. The composition stays outside of the text until
 * it is committed; drawing works on the shown text, in which it stands at the caret. Pixels and
 * positions are converted through the layout, which has to be set before the mouse or the drawing
 * can give sensible places.
 */
#include "engine/interaction/editing/LitIME.h"

#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "Fennix/services/LitClipboard.h"

#include <QTextBoundaryFinder>
#include <QTextCharFormat>

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>
#include <utility>

namespace {

// Position 0 is handled apart because lastIndexOf takes -1 as the last character. In "ab\ncd",
// position 3 gives 3 and position 2 gives 0.
int FindLineStart(const QString& text, int position) {
    return position > 0 ? int(text.lastIndexOf(u'\n', position - 1)) + 1 : 0;
}

int FindLineEnd(const QString& text, int position) {
    const qsizetype end = text.indexOf(u'\n', position);
    return int(end < 0 ? text.size() : end);
}

QString GetLineAt(const QString& text, int position) {
    const int start = FindLineStart(text, position);
    return text.mid(start, FindLineEnd(text, start) - start);
}

/// The nearest boundary between characters before or behind the position.
int FindBoundary(const QString& text, int position, bool forward) {
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    finder.setPosition(position);
    const qsizetype next = forward ? finder.toNextBoundary() : finder.toPreviousBoundary();
    return next < 0 ? position : int(next);
}

/// The position itself, or the start of the character that it would split.
int ToCharacterStart(const QString& text, int position) {
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    finder.setPosition(position);
    return int(finder.isAtBoundary() ? finder.position()
                                     : std::max<qsizetype>(finder.toPreviousBoundary(), 0));
}

// Pairs go first; otherwise one line break of two characters would become two.
QString WithLineFeeds(QString text) {
    return text.replace(QStringLiteral("\r\n"), QStringLiteral("\n")).replace(u'\r', u'\n');
}

} // namespace

// The text

void CLitIME::SetText(const QString& text) {
    m_text = WithLineFeeds(text);
    ForgetSteps();
    m_composition.clear();
    MoveCaret(int(m_text.size()), false);
}

// Leaves m_undone alone: whether it may be redone depends on the text being equal to
// m_textAfterUndo.
void CLitIME::ForgetSteps() {
    m_former.clear();
    m_nTypedTo = -1;
}

QString CLitIME::GetShownText() const { return QString(m_text).insert(m_nCaret, m_composition); }

QString CLitIME::GetSelectedText() const {
    return m_text.mid(GetSelectionStart(), std::abs(m_nCaret - m_nAnchor));
}

// Doesn't check the position; callers pass one that lies within the text and between whole
// characters.
void CLitIME::MoveCaret(int position, bool keepAnchor) {
    m_nCaret = position;
    if (!keepAnchor) m_nAnchor = position;
}

void CLitIME::Replace(int from, int to, const QString& piece) {
    // Backspace at the start of the text ends here, without an empty step and without losing what
    // could be redone.
    if (from == to && piece.isEmpty()) return;
    const bool isTyped = piece.size() == 1;
    // A single character right behind the last typed one joins its step. Typing "abc" stores the
    // state before "a" alone, so one undo removes all three. Typing over a selection, removing and
    // inserting longer pieces each store a state.
    if (!isTyped || from != to || from != m_nTypedTo)
        m_former.push_back({m_text, m_nCaret, m_nAnchor});
    m_undone.clear();
    m_text.replace(from, to - from, piece);
    MoveCaret(from + int(piece.size()), false);
    m_nTypedTo = isTyped ? m_nCaret : -1;
}

// Undo and redo are the same move with the lists swapped. m_textAfterUndo is set in both
// directions, so that several steps can be redone in a row.
void CLitIME::Return(std::vector<State>& from, std::vector<State>& to) {
    if (from.empty()) return;
    to.push_back({m_text, m_nCaret, m_nAnchor});
    const State state = std::move(from.back());
    from.pop_back();
    m_text = m_textAfterUndo = state.m_text;
    m_nCaret = state.m_nCaret;
    m_nAnchor = state.m_nAnchor;
    // Otherwise the next character could join a step that has just been left.
    m_nTypedTo = -1;
}

void CLitIME::Insert(const QString& text) {
    // Documents can't hold other control characters.
    QString piece = WithLineFeeds(text);
    piece.removeIf([](QChar sign) {
        return sign.category() == QChar::Other_Control && sign != u'\n' && sign != u'\t';
    });
    Replace(GetSelectionStart(), GetSelectionEnd(), piece);
}

// Keyboard

void CLitIME::OnChar(const QString& characters) {
    // Composed text arrives through OnComposition, so keys must not change the text under it.
    if (IsComposing() || characters.isEmpty()) return;
    // Tab and Control+I send the same one. What such keys do is up to OnKeyDown.
    if (characters.front().category() != QChar::Other_Control) Insert(characters);
}

// The same column, or the end of a shorter line.
int CLitIME::GetLineNeighbour(bool below) const {
    const int start = FindLineStart(m_text, m_nCaret), end = FindLineEnd(m_text, m_nCaret);
    if (below ? end == m_text.size() : start == 0) return below ? end : 0;
    // Going up, start - 1 is the line feed that ends the line above. In "abcd\nxy", going down
    // from 4 aims at 5 + 4 = 9 and is held at the line's end, 7.
    const int other = below ? end + 1 : FindLineStart(m_text, start - 1);
    return ToCharacterStart(m_text, std::min(other + m_nCaret - start, FindLineEnd(m_text, other)));
}

void CLitIME::OnKeyDown(int key, Qt::KeyboardModifiers keys) {
    if (IsComposing()) return;
    const bool shift = keys & Qt::ShiftModifier, control = keys & Qt::ControlModifier;
    // Control together with Alt is left out because Windows reports AltGr that way, and AltGr
    // types characters.
    const auto runWithControl = [&](LitEditCommand command) {
        if (control && !(keys & Qt::AltModifier)) OnCommand(command);
    };
    switch (key) {
    case Qt::Key_A:
        return runWithControl(LitEditCommand::LIT_SELECT_ALL);
    case Qt::Key_C:
        return runWithControl(LitEditCommand::LIT_COPY);
    case Qt::Key_V:
        return runWithControl(LitEditCommand::LIT_PASTE);
    case Qt::Key_X:
        return runWithControl(LitEditCommand::LIT_CUT);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return Insert("\n");
    case Qt::Key_Tab:
        return control ? void() : Insert("\t");
    case Qt::Key_Backspace:
        // At the start of the text the boundary is the caret itself, and Replace does nothing.
        return HasSelection() ? RemoveSelection()
                              : Remove(FindBoundary(m_text, m_nCaret, false), m_nCaret);
    case Qt::Key_PageUp:
        return MoveCaret(0, false);
    case Qt::Key_PageDown:
        return MoveCaret(int(m_text.size()), false);
    case Qt::Key_Home:
        return MoveCaret(FindLineStart(m_text, m_nCaret), shift);
    case Qt::Key_End:
        return MoveCaret(FindLineEnd(m_text, m_nCaret), shift);
    case Qt::Key_Left:
    case Qt::Key_Right: {
        // The way the key points, in a line of any direction.
        const bool isBackwards = CLitVectorFontServer::IsRightToLeft(GetLineAt(m_text, m_nCaret));
        // Right means forward in a line read from left to right and backward in the other kind;
        // the comparison swaps the two.
        return MoveCaret(FindBoundary(m_text, m_nCaret, (key == Qt::Key_Right) != isBackwards),
                         shift);
    }
    case Qt::Key_Up:
    case Qt::Key_Down:
        return MoveCaret(GetLineNeighbour(key == Qt::Key_Down), shift);
    case Qt::Key_Insert:
        if (shift) OnCommand(LitEditCommand::LIT_PASTE);
        return;
    case Qt::Key_Delete:
        if (!HasSelection()) return Remove(m_nCaret, FindBoundary(m_text, m_nCaret, true));
        return shift ? OnCommand(LitEditCommand::LIT_CUT) : RemoveSelection();
    }
}

// Mouse

void CLitIME::OnLButtonDown(const QPoint& pixel, Qt::KeyboardModifiers keys) {
    // The composition has to be completed first, since SetCaretFromPoint does nothing while there
    // is one. That call keeps the anchor, so the move afterwards lets it follow unless Shift is
    // held.
    CompleteComposition();
    SetCaretFromPoint(pixel);
    MoveCaret(m_nCaret, keys & Qt::ShiftModifier);
}

void CLitIME::SetCaretFromPoint(const QPoint& pixel) {
    if (IsComposing()) return;
    int start = 0;
    // Goes down line by line until a bottom lies below the pixel. With the first bottom at 20 and
    // a step of 24, y = 50 passes 20 and 44 and stops in the third line. A pixel above the text
    // falls into the first line, one below it puts the caret at the end.
    for (double bottom = m_layout.m_origin.y(); pixel.y() >= bottom;
         bottom += m_layout.GetLineStep()) {
        start = FindLineEnd(m_text, start) + 1;
        if (start > m_text.size()) return MoveCaret(int(m_text.size()), true);
    }

    const QString line = GetLineAt(m_text, start);
    const double x = pixel.x() - GetLineLeft(line);
    // 0 when x is within one of the stretches. The part may be drawn as several stretches where
    // directions mix, so the nearest one counts.
    const auto getDistance = [&](int from, int to) {
        double least = std::numeric_limits<double>::max();
        for (const LitTextStretch& stretch : m_layout.m_findStretches(line, from, to))
            least = std::min(least, std::max({stretch.m_fLeft - x, x - stretch.m_fRight, 0.0}));
        return least;
    };
    std::vector<int> places;
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, line);
    // Ends at -1 behind the last boundary. An empty line leaves just the place 0, and then the
    // search below has nothing to halve.
    for (qsizetype place = 0; place >= 0; place = finder.toNextBoundary())
        places.push_back(int(place));
    // The nearest character is in the nearer half, whatever way the line is read.
    auto first = places.begin(), last = places.end() - 1;
    // Halves the line until one character is left. With eight letters of width 10 and x = 52, the
    // range goes from 0-8 to 4-8, 4-6 and 5-6.
    while (last - first > 1) {
        const auto middle = first + (last - first) / 2;
        (getDistance(*first, *middle) <= getDistance(*middle, *last) ? last : first) = middle;
    }
    // The caret goes to the nearer edge of that character: for one from 50 to 60, x = 52 gives the
    // place before it and x = 57 the one behind it.
    for (const LitTextStretch& letter : m_layout.m_findStretches(line, *first, *last))
        if (std::abs(letter.GetStart() - x) > std::abs(letter.GetEnd() - x)) first = last;
    MoveCaret(start + *first, true);
}

// Commands

bool CLitIME::IsCommandEnabled(LitEditCommand command) const {
    if (IsComposing()) return false;
    switch (command) {
    case LitEditCommand::LIT_UNDO:
        return !m_former.empty();
    case LitEditCommand::LIT_REDO:
        // SetText can change the text without emptying m_undone; the comparison then keeps old
        // states from being brought back.
        return !m_undone.empty() && m_text == m_textAfterUndo;
    case LitEditCommand::LIT_PASTE:
        return HasClipboardData(QStringLiteral("text/plain"));
    case LitEditCommand::LIT_SELECT_ALL:
        return !m_text.isEmpty();
    default:
        return HasSelection();
    }
}

void CLitIME::OnCommand(LitEditCommand command) {
    // Keys come here unasked. With nothing marked, the clipboard keeps what it has.
    if (!IsCommandEnabled(command)) return;
    switch (command) {
    case LitEditCommand::LIT_UNDO:
        return Return(m_former, m_undone);
    case LitEditCommand::LIT_REDO:
        return Return(m_undone, m_former);
    case LitEditCommand::LIT_CUT:
        // The clipboard is filled first, as nothing is selected after the removal.
        SetClipboardText(GetSelectedText());
        RemoveSelection();
        break;
    case LitEditCommand::LIT_COPY:
        SetClipboardText(GetSelectedText());
        break;
    case LitEditCommand::LIT_PASTE:
        Insert(GetClipboardText().value_or(QString()));
        break;
    case LitEditCommand::LIT_DELETE:
        RemoveSelection();
        break;
    case LitEditCommand::LIT_SELECT_ALL:
        m_nAnchor = 0;
        m_nCaret = int(m_text.size());
        break;
    }
}

// The next state to redo is the last in the list, hence the reversed order. While redoing is
// disabled the result is empty and the list stays.
std::vector<QString> CLitIME::TakeUndone() {
    std::vector<QString> texts;
    if (!IsCommandEnabled(LitEditCommand::LIT_REDO)) return texts;
    for (const State& state : std::exchange(m_undone, {}) | std::views::reverse)
        texts.push_back(state.m_text);
    return texts;
}

// Input method

void CLitIME::OnComposition(const QInputMethodEvent& event) {
    if (event.replacementLength() > 0) {
        const int size = int(m_text.size());
        // The start is counted from the caret. With the caret at 5, a start of -2 and a length of
        // 2 remove the characters from 3 to 5.
        const int from = std::clamp(m_nCaret + event.replacementStart(), 0, size);
        Remove(from, from + std::min(event.replacementLength(), size - from));
    }
    if (!event.commitString().isEmpty()) Insert(event.commitString());
    m_composition = event.preeditString();
    // The composition takes the place of the selection. From here on caret and anchor are equal,
    // so positions up to the caret mean the same in the text and in the shown text.
    if (IsComposing()) RemoveSelection();
    // Comes after the composition is set, because the clauses are clamped to its length.
    ReadClauses(event);
}

void CLitIME::ReadClauses(const QInputMethodEvent& event) {
    const int size = int(m_composition.size());
    m_nCompositionCursor = size;
    m_clauses.clear();
    for (const QInputMethodEvent::Attribute& attribute : event.attributes()) {
        const int start = std::clamp(attribute.start, 0, size);
        // Handled before the length is looked at, since a cursor's length may be 0.
        if (attribute.type == QInputMethodEvent::Cursor) m_nCompositionCursor = start;
        const int length = std::min(attribute.length, size - start);
        if (attribute.type != QInputMethodEvent::TextFormat || length <= 0) continue;
        // Input methods highlight the clause that they are converting.
        const QTextCharFormat format = attribute.value.value<QTextFormat>().toCharFormat();
        const bool isConverted = format.underlineStyle() == QTextCharFormat::SingleUnderline;
        m_clauses.push_back({start, length,
                             format.background().style() != Qt::NoBrush ? Clause::TARGET
                             : isConverted                              ? Clause::CONVERTED
                                                                        : Clause::INPUT});
    }
    if (m_clauses.empty()) m_clauses.push_back({0, size, Clause::INPUT});
}

void CLitIME::CompleteComposition() {
    // The composition is emptied before the insertion, so it isn't shown a second time beside the
    // text that it became.
    if (IsComposing()) Insert(std::exchange(m_composition, {}));
}

// Layout

double CLitIME::GetLineLeft(const QString& line) const {
    const double left = m_layout.m_origin.x();
    if (m_layout.m_nAlignment == 0) return left;
    float width = 0;
    for (const LitTextStretch& stretch : m_layout.m_findStretches(line, 0, int(line.size())))
        width = std::max(width, stretch.m_fRight);
    // In a block of 100, a line of 40 starts 30 from the left when centred and 60 when aligned
    // right.
    return left + (m_layout.m_fBlockWidth - width) * (m_layout.m_nAlignment == 1 ? 0.5 : 1);
}

QPointF CLitIME::GetCaretPoint(int position) const {
    const QString text = GetShownText(), line = GetLineAt(text, position);
    const int start = FindLineStart(text, position), before = position - start;
    // Where words of both directions meet, the caret stands by the letter that it touches: behind
    // the one that was typed last, or before the first one of a word.
    const bool isBehind = before > 0 && (before == line.size() || !line[before - 1].isSpace());
    const int other = FindBoundary(line, before, !isBehind);
    const auto letter =
        m_layout.m_findStretches(line, std::min(before, other), std::max(before, other));
    double x = GetLineLeft(line);
    // An empty line has no letter; the caret then stays where the line would begin.
    if (!letter.empty()) x += isBehind ? letter.back().GetEnd() : letter.front().GetStart();
    const auto above = double(QStringView(text).left(start).count(u'\n'));
    return {x, m_layout.m_origin.y() + above * m_layout.GetLineStep()};
}

std::vector<QRectF> CLitIME::FindBoxes(int from, int to) const {
    std::vector<QRectF> boxes;
    const double height = m_layout.m_fLineHeight;
    double top = m_layout.m_origin.y() - height;
    for (const QString& line : GetShownText().split(u'\n')) {
        const int size = int(line.size());
        const int first = std::clamp(from, 0, size), last = std::clamp(to, 0, size);
        if (first < last)
            for (const LitTextStretch& stretch : m_layout.m_findStretches(line, first, last))
                boxes.emplace_back(GetLineLeft(line) + stretch.m_fLeft, top,
                                   stretch.m_fRight - stretch.m_fLeft, height);
        // Makes the positions relative to the next line, counting the line feed. For 1 to 4 in
        // "ab\ncd", the first line gives 1 to 2; then -2 to 1 is clamped to 0 to 1. Line feeds and
        // empty lines get no box.
        from -= size + 1;
        to -= size + 1;
        top += m_layout.GetLineStep();
    }
    return boxes;
}

QRectF CLitIME::GetCaretRect() const {
    const QPointF bottom = GetCaretPoint(m_nCaret + (IsComposing() ? m_nCompositionCursor : 0));
    return {bottom - QPointF(0, m_layout.m_fLineHeight), bottom};
}

// Drawing

/// Inverted, a place shows on any background.
static void InvertRect(const QRectF& rect) {
    // Saves the logic operation, which belongs to this group, for the drawing that follows. XOR
    // with 255 turns 200 into 55, and a second time back into 200, so boxes that overlap would
    // cancel each other.
    glPushAttrib(GL_COLOR_BUFFER_BIT);
    glEnable(GL_COLOR_LOGIC_OP);
    glLogicOp(GL_XOR);
    LitFlatDrawing::DrawRect(rect, {255, 255, 255, 0});
    glPopAttrib();
}

void CLitIME::DrawCaret() const {
    const QRectF caret = GetCaretRect();
    InvertRect({std::round(caret.x()), std::round(caret.y()), std::round(ScreenToDrawnPixels(1)),
                std::round(caret.height())});
}

void CLitIME::DrawEditSelection() const {
    for (const QRectF& box : FindBoxes(GetSelectionStart(), GetSelectionEnd()))
        InvertRect(box);
}

void CLitIME::DrawComposition() const {
    if (!IsComposing()) return;
    const double pixel = std::round(ScreenToDrawnPixels(1));
    for (const Clause& clause : m_clauses) {
        const int from = m_nCaret + clause.m_nStart;
        const double thickness = clause.m_nKind == Clause::TARGET ? 3 * pixel : pixel;
        for (const QRectF& box : FindBoxes(from, from + clause.m_nLength)) {
            // Stopping a pixel early leaves a gap between neighbouring clauses.
            const double start = std::round(box.left()), end = box.right() - pixel;
            // Typed input gets dashes with gaps of the same length: with a pixel of 1 and a box
            // from 0 to 21, they start at 0, 8 and 16. For the other kinds one dash fills the
            // whole width, and the step of two dashes ends the loop.
            const double dash = clause.m_nKind == Clause::INPUT ? 4 * pixel : end - start;
            for (double x = start; x < end; x += 2 * dash)
                LitFlatDrawing::DrawRect(
                    {x, std::round(box.bottom()) - pixel, std::min(dash, end - x), thickness},
                    {255, 0, 0, 255});
        }
    }
}
