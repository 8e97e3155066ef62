/*
 * Checks the glyphs that the font server makes from text, by their triangles, outlines, boxes and
 * positions. Some tests measure the inked area, others compare shape pointers to learn whether two
 * requests got the same glyph. Those comparisons need one server for all their requests.
 */
#include "engine/vectorize/LitVectorFontServer.h"

#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitLogFont.h"

#include <gtest/gtest.h>

#include <QFontDatabase>
#include <QPolygonF>

namespace {

// Every three entries are one triangle. A hole is found simply because no triangle covers it.
bool IsInked(const LitGlyphShape& shape, const QPointF& point) {
    for (std::size_t i = 0; i < shape.m_triangles.size(); i += 3) {
        QPolygonF triangle;
        for (std::size_t k = i; k < i + 3; ++k)
            triangle << QPointF(shape.m_triangles[k].x, shape.m_triangles[k].y);
        if (triangle.containsPoint(point, Qt::OddEvenFill)) return true;
    }
    return false;
}

} // namespace

TEST(VectorFontServer, GlyphsStandOnTheBaseLineInEmUnitsAndKeepTheirHoles) {
    // The line is copied out, since the server is a temporary that is released at the end of this
    // statement.
    const LitGlyphLine line = *LitMake<CLitVectorFontServer>()->GetGlyphs("LO ", CLitLogFont());
    ASSERT_EQ(line.m_glyphs.size(), 3u);
    const LitGlyphShape &l = *line.m_glyphs[0].m_shape, &o = *line.m_glyphs[1].m_shape;
    EXPECT_NEAR(line.m_glyphs[0].m_position.x, 0, 1e-3);
    EXPECT_NEAR(line.m_glyphs[0].m_position.y, 0, 1e-2);
    // Here y grows upwards, so the top() of the box is its lower edge, on the base line, and
    // bottom() is the height of the capital.
    EXPECT_NEAR(l.m_blackBox.top(), 0, 0.01);
    EXPECT_NEAR(l.m_blackBox.bottom(), 0.72, 0.08);
    EXPECT_TRUE(IsInked(l, {l.m_blackBox.right() - 0.02, 0.02}));

    EXPECT_EQ(o.m_outlines.size(), 2u);
    EXPECT_FALSE(IsInked(o, o.m_blackBox.center()));
    EXPECT_TRUE(IsInked(o, {o.m_blackBox.left() + 0.02, o.m_blackBox.center().y()}));
    // The space has a glyph of its own, and the advance includes its width although nothing is
    // drawn.
    EXPECT_GT(line.m_fAdvance, line.m_glyphs[2].m_position.x + 0.1);
}

TEST(VectorFontServer, SizesShareAGlyphAndStylesDont) {
    const auto server = LitMake<CLitVectorFontServer>();
    CLitLogFont font;
    const auto getShape = [&] { return server->GetGlyphs("a", font)->m_glyphs.at(0).m_shape; };
    const auto plain = getShape();
    font.SetPointSize(24);
    // Shapes are in em units, so another point size can use the very same object.
    EXPECT_EQ(getShape(), plain);
    font.SetItalic(true);
    // The boxes are compared instead of the pointers, because a second object with the same
    // upright outline would not be italic.
    EXPECT_NE(getShape()->m_blackBox, plain->m_blackBox);
}

TEST(VectorFontServer, LettersWithoutAFontAreBoxesThatCanBeSeen) {
    const auto server = LitMake<CLitVectorFontServer>();
    // Adds up the areas of the triangles, each half the cross product of two sides: corners (0,
    // 0), (1, 0) and (0, 1) give 0.5. The absolute value makes the winding irrelevant.
    const auto getInk = [&](const char* text, const CLitLogFont& font = {}) {
        double ink = 0;
        const auto line = server->GetGlyphs(QString::fromUtf8(text), font);
        for (const VectorGlyph& glyph : line->m_glyphs) {
            const std::vector<sglVec2f>& corners = glyph.m_shape->m_triangles;
            for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
                const sglVec2f a = corners[i + 1] - corners[i], b = corners[i + 2] - corners[i];
                ink += std::abs(a.x * b.y - a.y * b.x) / 2;
            }
        }
        return ink;
    };
    // Half the ink of an "o" is taken as enough to be noticed.
    const double least = getInk("o") / 2;
    // Hindi, Tamil, Khmer, Ethiopic, Egyptian and a letter for nobody's use.
    for (const char* const text : {"\u0939\u093f\u0928\u094d\u0926\u0940", "\u0ba4\u0bae",
                                   "\u1781\u17d2", "\u12a0\u121b", "\U00013000", "\ue000"})
        EXPECT_GT(getInk(text), least) << text;
    const CLitLogFont helvetica({.faceName = "Helvetica"});
    EXPECT_GT(getInk("\u6f22\u5b57", helvetica), least);
    // These must leave no ink at all, so a box in place of a missing glyph would fail here.
    for (const char* const invisible :
         {"\u00a0", "\u2009", "\u200b", "\u200d", "\u200e", "\u2060", "\ufe0f", "\ufeff"})
        EXPECT_EQ(getInk(invisible, helvetica), 0) << int(QString(invisible).at(0).unicode());
}

TEST(VectorFontServer, FontsWithoutTablesKeepTheirLetters) {
    // A bare Compact Font Format: "A" is an upright bar, "B" a flat one.
    const int id = QFontDatabase::addApplicationFontFromData(QByteArray::fromHex(
        "0100040100010101054261727300010101181c0187038b1cff381c03201c0320051c00340f1c003911000101"
        "0105426172730000000022002300030101020f1e0e1c0320ef8b15ef1c02bc27060e1c0320ef8b151c0258ef"
        "1cfda8060e"));
    ASSERT_GE(id, 0);
    const LitGlyphLine line =
        *LitMake<CLitVectorFontServer>()->GetGlyphs("AB", CLitLogFont({.faceName = "Bars"}));
    ASSERT_EQ(line.m_glyphs.size(), 2u);
    const QRectF a = line.m_glyphs[0].m_shape->m_blackBox, b = line.m_glyphs[1].m_shape->m_blackBox;
    // The differing heights show that both letters come from the added font and not from a
    // substitute.
    EXPECT_NEAR(a.height(), 0.7, 1e-3);
    EXPECT_NEAR(b.height(), 0.1, 1e-3);
    // The font database belongs to the whole application, so the font would otherwise stay for
    // later tests.
    QFontDatabase::removeApplicationFont(id);
}

TEST(VectorFontServer, TextWithHebrewRunsFromTheRight) {
    const auto server = LitMake<CLitVectorFontServer>();
    const auto getShapes = [&](const QString& text) {
        std::vector<const LitGlyphShape*> shapes;
        const auto line = server->GetGlyphs(text, CLitLogFont());
        for (const VectorGlyph& glyph : line->m_glyphs)
            shapes.push_back(glyph.m_shape.get());
        return shapes;
    };
    std::vector<const LitGlyphShape*> wanted;
    // The expected order is from left to right: "de" comes first, then the two Hebrew letters
    // reversed, then "abc". The Latin runs keep their inner order.
    for (const QChar character : QStringLiteral("de\u05d1\u05d0abc"))
        wanted.push_back(getShapes(character).at(0));
    EXPECT_EQ(getShapes(QStringLiteral("abc\u05d0\u05d1de")), wanted);
}
