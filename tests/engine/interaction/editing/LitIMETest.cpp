/*
 * Drives a CLitIME without a window: text is set, keys, characters, clicks or composed input are
 * fed in, and the resulting text, caret and selection are compared. Keyboard cases are short
 * scripts that Operate turns into editor calls, while Describe folds text, caret and anchor into
 * one string to compare. Mouse cases first need SetLayout, whose callback tells where letters
 * stand in a line. Cut, copy and paste go through a clipboard that outlives the single editor, so
 * a case must fill it before relying on it.
 */
#include "engine/interaction/editing/LitIME.h"

#include "Fennix/services/LitClipboard.h"
#include "Fennix/values/LitLogFont.h"

#include <QKeySequence>

#include <gtest/gtest.h>

namespace {

/// With "|" for the caret and "^" for the other end of a selection.
std::string Describe(const CLitIME& editor) {
    QString text = editor.GetText();
    text.insert(editor.GetCaret(), u'|');
    // The caret mark is already in the string, so an anchor behind it has moved by one. With caret
    // 1 and anchor 3 in "abcd", "^" goes in at 4 and gives "a|bc^d".
    if (editor.HasSelection())
        text.insert(editor.GetAnchor() + (editor.GetAnchor() > editor.GetCaret()), u'^');
    return text.toStdString();
}

/// Names of keys, and between quotes what is typed.
void Operate(CLitIME& editor, const QString& script) {
    // Words are split at blanks, so a script cannot type a blank itself.
    for (const QString& word : script.split(u' ')) {
        if (word.startsWith(u'\'')) {
            editor.OnChar(word.sliced(1).chopped(1));
            continue;
        }
        const QKeyCombination key = QKeySequence(word)[0];
        editor.OnKeyDown(key.key(), key.keyboardModifiers());
    }
}

/// Of letters that are so many pixels wide.
template <int WIDTH>
std::vector<LitTextStretch> FindLetters(const QString&, int from, int to) {
    // An empty range has no stretch, not one of width zero.
    if (from == to) return {};
    return {{float(from * WIDTH), float(to * WIDTH), false}};
}

} // namespace

TEST(LitIMETest, KeysMoveSelectAndChange) {
    // SetText leaves the caret at the end, where the scripts start. Up on the first line goes to
    // the start of the text and Down on the last to its end. Left after a selection moves on from
    // the caret: with "d" of "abcd" selected the caret is at 3, and Left takes it to 2. Copying or
    // cutting with nothing selected leaves the clipboard as it was. In Hebrew, Right goes back
    // through the text, from 4 to 3. Control characters that come with shortcuts must not replace
    // the selection.
    const struct {
        const char *text, *script, *result;
    } cases[] = {{"ab", "Return '{'", "ab\n{|"},
                 {"abcd", "Shift+Left Shift+Left 'x'", "abx|"},
                 {"abcd", "Left Shift+Left Shift+Left", "a|bc^d"},
                 {"abc\ndefghi", "Left Up", "abc|\ndefghi"},
                 {"abc\ndefghi", "Home Right Up Shift+Down", "a^bc\nd|efghi"},
                 {"abc\nd", "Up Up", "|abc\nd"},
                 {"abc\nd", "Home Down", "abc\nd|"},
                 {"abc\nd", "Shift+Left Shift+PgUp End", "abc|\nd"},
                 {"a😀b", "Left Backspace", "a|b"},
                 {"abcd", "Left Shift+Left Shift+Left Backspace", "a|d"},
                 {"a😀b", "Home Right Del", "a|b"},
                 {"😀\nab", "Left Up", "|😀\nab"},
                 {"abcd", "Shift+Left Ctrl+X Home Ctrl+V Shift+Ins", "dd|abc"},
                 {"abcd", "Shift+Home Shift+Del 'x' Ctrl+V", "xabcd|"},
                 {"abcd", "Shift+Left Ctrl+C Left Ctrl+C Ctrl+X Ctrl+V", "abd|cd"},
                 {"a\t\"b\"\nc", "PgUp Shift+Down Ctrl+X Ctrl+V", "a\t\"b\"\n|c"},
                 {"ab\r\ncd", "PgUp End Backspace", "a|\ncd"},
                 {"\u05d0\u05d1\u05d2\u05d3", "Right Shift+Right Del", "\u05d0\u05d1|\u05d3"},
                 {"abcd", "Ctrl+A '\x01' Ctrl+I '\t' Ctrl+K '\v' Ctrl+H '\b'", "^abcd|"}};
    for (const auto& [text, script, result] : cases) {
        CLitIME editor;
        editor.SetText(text);
        Operate(editor, script);
        EXPECT_EQ(Describe(editor), result) << script;
    }
}

TEST(LitIMETest, UndoTakesBackWhatWasTypedInOneGo) {
    CLitIME editor;
    editor.SetText("abcd");
    EXPECT_FALSE(editor.IsCommandEnabled(LitEditCommand::LIT_UNDO));
    // This makes three steps: "ef" typed, "def" deleted, "xy" typed. Deleting ends a run of
    // typing, so "xy" does not join "ef".
    Operate(editor, "'e' 'f' Shift+Left Shift+Left Shift+Left Backspace 'x' 'y'");
    EXPECT_EQ(Describe(editor), "abcxy|");
    Operate(editor, "Shift+Home 'v' 'w'");
    using enum LitEditCommand;
    // A step brings back the selection as it stood before the next change, hence "abc|def^" on
    // redo as well as on undo. The fifth undo finds nothing left and changes nothing. Typing "v"
    // over the selection and then "w" counts as one step.
    for (const auto& [command, result] : {std::pair(LIT_UNDO, "|abcxy^"),
                                          {LIT_UNDO, "abc|"},
                                          {LIT_UNDO, "abc|def^"},
                                          {LIT_UNDO, "abcd|"},
                                          {LIT_UNDO, "abcd|"},
                                          {LIT_REDO, "abc|def^"},
                                          {LIT_REDO, "abc|"},
                                          {LIT_REDO, "|abcxy^"},
                                          {LIT_REDO, "vw|"}}) {
        editor.OnCommand(command);
        EXPECT_EQ(Describe(editor), result);
    }
}

TEST(LitIMETest, AClipboardWithoutTextReplacesNone) {
    CLitIME editor;
    editor.SetText("abcd");
    SetClipboardPrivateText("<Server/>", "Objects");
    // With everything selected, a paste that deleted first and looked for text afterwards would
    // leave the editor empty.
    Operate(editor, "Ctrl+A Ctrl+V");
    EXPECT_EQ(Describe(editor), "^abcd|");
}

TEST(LitIMETest, ALongTextTakesWhatIsTypedPastedAndComposed) {
    const QString text(100000, u'a');
    CLitIME editor;
    editor.SetText(text);
    // The emoji is two UTF-16 units and arrives in one call, so it must go in whole.
    editor.OnChar("😀");
    SetClipboardText("bcd");
    Operate(editor, "Ctrl+V 'e'");
    QInputMethodEvent result;
    result.setCommitString("日本");
    editor.OnComposition(result);
    EXPECT_EQ(editor.GetText(), text + "😀bcde日本");
}

TEST(LitIMETest, ClicksFindTheNearestPlaceInAlignedLines) {
    CLitIME editor;
    editor.SetText("abcd\nef");
    // Lines end at 100 + 60 = 160. "abcd" is 40 wide and starts at 120, "ef" is 20 wide and starts
    // at 140. The first line spans y from 0 to 20, the second from 20 to 40.
    editor.SetLayout({{100, 20}, 20, 2, 60, FindLetters<10>});
    // 134 is nearer to the edge at 130 and 136 to the one at 140. A click below the last line goes
    // to the end of the text whatever its x, so {120, 90} gives 7 and not 5.
    const std::pair<QPoint, int> cases[] = {{{0, 5}, 0},   {{134, 5}, 1},  {{136, 5}, 2},
                                            {{300, 5}, 4}, {{149, 30}, 6}, {{0, 30}, 5},
                                            {{120, 90}, 7}};
    for (const auto& [pixel, caret] : cases) {
        editor.OnLButtonDown(pixel, {});
        EXPECT_EQ(editor.GetCaret(), caret) << pixel.x() << ' ' << pixel.y();
    }
    EXPECT_EQ(editor.GetCaretRect(), QRectF(160, 20, 0, 20));
}

TEST(LitIMETest, TheSelectionIsMarkedInEachAlignedLine) {
    CLitIME editor;
    editor.SetText("abcd\nef\nghij");
    editor.SetLayout({{10, 15}, 5, 2, 28, FindLetters<4>});
    // The right edge is 10 + 28 = 38, so "abcd" starts at 22 and its "cd" at 22 + 8 = 30. The
    // range 2 to 9 covers "cd", "ef" and "g"; the line breaks at 4 and 7 add no width.
    const std::vector<QRectF> boxes{{30, 10, 8, 5}, {30, 15, 8, 5}, {22, 20, 4, 5}};
    EXPECT_EQ(editor.FindBoxes(2, 9), boxes);
    EXPECT_TRUE(editor.FindBoxes(2, 2).empty());
}

TEST(LitIMETest, ClicksPlaceTheCaretBesideTheLetterInLinesOfBothDirections) {
    for (const QString text : {"Pump", "משאבה", "Pump משאבה", "משאבה Pump 12", "مضخة"}) {
        CLitIME editor;
        editor.SetText(text);
        editor.SetLayout({{0, 20}, 20, 0, 0, [](const QString& line, int from, int to) {
                              return CLitVectorFontServer::FindStretches(line, from, to,
                                                                         CLitLogFont(), 100);
                          }});
        for (int i = 0; i < text.size(); ++i) {
            // Beside a blank, the other word may go on elsewhere.
            if (text[i] == u' ') continue;
            const QRectF letter = editor.FindBoxes(i, i + 1).at(0);
            for (const double side : {letter.left(), letter.right()}) {
                // Clicks halfway between the middle of the letter and one side, so that this side
                // is the nearest. For a letter from 0 to 40 the clicks fall at 10 and 30.
                editor.OnLButtonDown(((letter.center() + QPointF(side, 10)) / 2).toPoint(), {});
                // Where directions meet, one index can belong to two places on the line, so the
                // drawn caret is checked as well as the index.
                EXPECT_NEAR(editor.GetCaretRect().x(), side, 0.01) << text.toStdString() << i;
                EXPECT_TRUE(editor.GetCaret() == i || editor.GetCaret() == i + 1);
            }
        }
    }
}
