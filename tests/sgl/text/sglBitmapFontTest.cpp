/*
 * Draws text into the frame buffer of GlFixture and checks which pixels were coloured, first with
 * the built-in font and then with one made from a system font. The projection makes one unit one
 * pixel, so raster positions and pixel coordinates agree. The last test needs no context and feeds
 * the UTF-8 decoder cut and stray bytes.
 */
#include "sgl/text/sglBitmapFont.h"
#include "platform/GlyphFont.h"
#include "sgl/text/sglUtf8.h"

#include "tests/support/GlFixture.h"

#include <QFont>

class sglBitmapFontTest : public GlFixture {
protected:
    // The base goes first, as glOrtho needs the context that it makes current.
    void SetUp() override {
        GlFixture::SetUp();
        glOrtho(0, kSize, 0, kSize, -1, 1);
    }

    /// How many pixels of a block were drawn.
    int drawnIn(int left, int bottom, int width, int height) const {
        int count = 0;
        for (int y = bottom; y < bottom + height; ++y)
            for (int x = left; x < left + width; ++x)
                count += pixel(x, y) != GlPixel{};
        return count;
    }
};

TEST_F(sglBitmapFontTest, TheBuiltInFontDrawsLatinLetters) {
    const auto font = sglMake<sglBitmapFont8x13>();
    glRasterPos2i(10, 10);
    font->draw("A");
    // Its top is flat and its foot stands on the baseline.
    EXPECT_EQ((GlPixel{255, 255, 255}), pixel(13, 18));
    EXPECT_EQ((GlPixel{255, 255, 255}), pixel(11, 10));
    EXPECT_EQ(0, drawnIn(10, 8, 8, 2));

    clear();
    glRasterPos2i(10, 10);
    // The count is in characters: é takes two bytes, so three bytes would end before U+4E00.
    font->draw("g\u00e9\u4e00g", 3);
    EXPECT_LT(0, drawnIn(10, 8, 8, 2)) << "letters hang below the baseline";
    EXPECT_LT(0, drawnIn(20, 18, 8, 4)) << "an accent";
    EXPECT_EQ(0, drawnIn(30, 0, 70, 100)) << "what the font lacks, and what lies beyond the count";

    // Two cells of 8 pixels, although the text has three bytes.
    EXPECT_EQ(16, font->getTextWidth("\u00e9g"));
    clear();
    font->draw("g", 0);
    EXPECT_EQ(0, drawnPixels());
}

TEST_F(sglBitmapFontTest, ASystemFontLooksAsItMeasures) {
    QFont qFont(QStringLiteral("DejaVu Sans"));
    qFont.setPixelSize(20);
    const auto font = sglMake<sglBitmapFontWGL>(std::make_shared<platform::GlyphFont>(qFont));
    EXPECT_EQ(20, font->getHeight());
    EXPECT_LT(2, font->getDescent());

    const int width = font->getCharWidth('H');
    EXPECT_GT(20, width);
    glRasterPos2i(10, 30);
    font->draw(" HH");
    const int left = 10 + font->getCharWidth(' ');
    EXPECT_EQ(0, drawnIn(0, 0, left, kSize));
    EXPECT_LT(30, drawnIn(left, 30, width, 20));
    // Equal letters must fill equal cells, and twice one cell must be the total, so nothing is
    // drawn outside.
    EXPECT_EQ(drawnIn(left, 30, width, 20), drawnIn(left + width, 30, width, 20));
    EXPECT_EQ(drawnPixels(), 2 * drawnIn(left, 30, width, 20)) << "no pixel beside its cell";

    const auto copy = sglClone(*font, 0);
    const auto pixelsBefore = drawnPixels();
    clear();
    glRasterPos2i(10, 30);
    copy->draw(" HH");
    EXPECT_EQ(pixelsBefore, drawnPixels());
    font->deleteDisplayLists();
    // Must still work without the lists; TearDown fails the test on a GL error.
    font->draw("H");
}

TEST(sglUtf8, BrokenTextsNeverLeadBeyondTheirEnd) {
    struct Case {
        std::string_view text;
        std::u32string characters;
    };
    // Each byte of a cut sequence gives its own U+FFFD, and a letter after it survives.
    const Case cases[] = {
        {"a\u00e9\u20ac\U0001f600", U"a\u00e9\u20ac\U0001f600"},
        {"\xc3", U"\ufffd"},
        {"\xe2\x82", U"\ufffd\ufffd"},
        {"\x80z\xff", U"\ufffdz\ufffd"},
        {"\xc3z", U"\ufffdz"},
    };
    // A copy, since nextCharacter takes the bytes it has read off the front of the view.
    for (Case c : cases) {
        std::u32string found;
        while (!c.text.empty())
            found += sgl::nextCharacter(c.text);
        EXPECT_EQ(c.characters, found);
    }
}
