/*
 * Checks into which pieces an SVG text is split and where each piece stands. DescribePieces reads
 * a text, exports it to a small writer and joins what arrives there to one string, which the
 * tables of cases compare. Positions are rounded to whole units and depend on the widths of the
 * font's letters.
 */
#include "engine/vectorize/write/LitVectoWriter.h"
#include "tests/engine/vectorize/SvgFixture.h"

#include <gtest/gtest.h>

namespace {

/// What a text shows: "x,y text" for each piece.
QString DescribePieces(const QString& text) {
    struct : CLitVectoWriter {
        void WriteText(const LitVectoText& text) override {
            // The text goes in last, because each arg replaces the lowest marker that is left, and
            // a "%1" in the text itself would otherwise be taken for one.
            m_pieces << QString("%1,%2 %3")
                            .arg(qRound(text.m_position.x))
                            .arg(qRound(text.m_position.y))
                            .arg(text.m_text);
        }
        QStringList m_pieces;
    } writer;
    SvgFolder().Read(text)->Export({writer}, {});
    return writer.m_pieces.join('|');
}

} // namespace

// A new piece starts wherever a list has a value for a letter; letters beyond the end of the lists
// run on behind the one before. In the second case c still has a y of 3 but no x, so it starts a
// piece at 64, right after b, and takes d and e along. Blanks that are dropped use up no value,
// but the one kept between a and b takes the 60. An accent uses up a value though it stays with
// its letter, which is why the last sign stands at 60.
TEST(SvgText, LettersStandWhereTheirListsSay) {
    const std::pair<const char*, const char*> cases[] = {
        // A line of a table.
        {"<text><tspan y='9' x='20 35 150 160'>M825</tspan></text>",
         "20,9 M|35,9 8|150,9 2|160,9 5"},
        {"<text x='20,60' y='1 2 3'>abcde</text>", "20,1 a|60,2 b|64,3 cde"},
        {"<text x='20 60 100'> a  b </text>", "20,0 a|100,0 b"},
        // Who is asked first has the last word.
        {"<text x='20 60 100' y='5'>a<tspan x='70'>b</tspan>c</text>", "20,5 a|70,5 b|100,5 c"},
        {"<text><tspan x='20 60 70'>a</tspan>bc<tspan x='90'/>d</text>", "20,0 a|24,0 bc|33,0 d"},
        {"<text x='9' dx='0 0 30em' font-size='1'>ab<tspan dy='0 -4'>cd</tspan></text>",
         "9,0 ab|40,0 c|41,-4 d"},
        {"<text x='20 40 60'>e\u0301\U0001F600</text>", "20,0 e\u0301|60,0 \U0001F600"}};
    for (const auto& [text, pieces] : cases)
        EXPECT_EQ(DescribePieces(text).toStdString(), pieces) << text;
}

// The nearest statement counts, on the text itself or on a group around it. A group that is
// already closed has no say, and by default blanks at the start go and several become one.
TEST(SvgText, BlanksCountWhereTheTextOrAGroupAroundSaysSo) {
    const std::pair<const char*, const char*> cases[] = {
        {"<text> a  b</text>", "0,0 a b"},
        {"<text xml:space='preserve'>a  b</text>", "0,0 a  b"},
        {"<g xml:space='preserve'><g><text>a  b</text></g></g>", "0,0 a  b"},
        {"<g xml:space='preserve'/><g xml:space='preserve'><text xml:space='default'>a  b</text>"
         "</g>",
         "0,0 a b"}};
    for (const auto& [text, pieces] : cases)
        EXPECT_EQ(DescribePieces(text).toStdString(), pieces) << text;
}

// Up is negative. Raised text stands 40 % of the surrounding size higher and lowered text 20 %
// lower, and nested shifts add up: the 2 is at -40, and the 3, raised within a size of 50, at -40
// - 20 = -60. A percentage is of the piece's own size: 20 % of 50 is 10.
TEST(SvgText, ExponentsStandAboveTheirLine) {
    const std::pair<const char*, const char*> cases[] = {
        {"1<tspan style='baseline-shift:super;font-size:50%'>2"
         "<tspan baseline-shift='super'>3</tspan></tspan>4",
         "0,0 1|56,-40 2|83,-60 3|111,0 4"},
        {"1<tspan baseline-shift='sub'>2</tspan>", "0,0 1|56,20 2"},
        {"1<tspan font-size='50' baseline-shift='-20%'>2</tspan>", "0,0 1|56,10 2"},
        {"1<tspan baseline-shift='.1em'>2</tspan><tspan baseline-shift='baseline'>3</tspan>",
         "0,0 1|56,-10 2|111,0 3"}};
    for (const auto& [text, pieces] : cases)
        EXPECT_EQ(
            DescribePieces(QString("<text font-size='100'>%1</text>").arg(text)).toStdString(),
            pieces)
            << text;
}

// The offset grows with the size of the letters: 35 for a size of 100, 18 for 50. A line named on
// both attributes counts once, a tspan may go back to the ordinary line with auto, and a
// baseline-shift comes on top: -21 - 10 = -31.
TEST(SvgText, TextsStandByTheLineThatTheyName) {
    const std::pair<const char*, const char*> cases[] = {
        {"<text dominant-baseline='middle'>a</text>", "0,26 a"},
        {"<g style='dominant-baseline:hanging'><text>a</text></g>", "0,72 a"},
        {"<text dominant-baseline='central' alignment-baseline='central'>a<tspan font-size='50' "
         "dominant-baseline='central'>b</tspan><tspan dominant-baseline='auto'>c</tspan></text>",
         "0,35 a|56,18 b|83,0 c"},
        {"<text alignment-baseline='text-bottom'>a<tspan baseline-shift='10'>b</tspan></text>",
         "0,-21 a|56,-31 b"}};
    for (const auto& [text, pieces] : cases)
        EXPECT_EQ(DescribePieces(QString("<g font-size='100'>%1</g>").arg(text)).toStdString(),
                  pieces)
            << text;
}

// An f in Arial is 0.28 of the size wide, and 0.33 in bold. So the results show which size and
// weight won: in the third case font resets the earlier bold, and the later size of 50 gives 14.
// The important font in the fourth withstands it and stays at 28.
TEST(SvgText, AFontIsStatedAtOnceOrInParts) {
    // The second letter tells how wide the first is.
    const std::pair<const char*, const char*> cases[] = {
        {"font: 100px Arial", "0,0 f|28,0 f"},
        {"font: italic 600 100px/1.2 'NoFont', Arial", "0,0 f|33,0 f"},
        {"font-weight: bold; font: 100px Arial; font-size: 50px", "0,0 f|14,0 f"},
        {"font: 100px Arial !important; font-size: 50px", "0,0 f|28,0 f"},
        {"font-size: 200px; font: inherit", "0,0 f|56,0 f"},
        {"font-family: Arial; font-size: xxx-large", "0,0 f|13,0 f"},
        {"font: small-caps medium/1.5 Arial", "0,0 f|4,0 f"}};
    for (const auto& [font, pieces] : cases)
        EXPECT_EQ(DescribePieces(QString("<g style=\"%1\"><text>f<tspan>f</tspan>"
                                         "</text></g>")
                                     .arg(font))
                      .toStdString(),
                  pieces)
            << font;
}
