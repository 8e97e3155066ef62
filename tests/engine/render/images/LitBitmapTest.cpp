/*
 * Renders text to bitmaps with one byte of coverage per pixel and compares those bytes with what
 * OpenGL draws from them.
 */
#include "engine/render/images/LitBitmap.h"

#include "Fennix/values/LitColor.h"
#include "Fennix/values/LitLogFont.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/sgl.h"
#include "tests/support/GlFixture.h"

#include <iostream>

using LitBitmapTest = GlFixture;

TEST_F(LitBitmapTest, DrawsItsPixelsInTheColorAlsoFromOutsideOfTheView) {
    if (!sgl::s_initialized) sgl::initialize(std::cout);
    CLitLogFont font;
    font.m_Font.height = -21;
    CLitBitmap bitmap;
    ASSERT_TRUE(bitmap.RenderText(font, "TFL\nT"));
    const QSize size = bitmap.GetSize();
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    for (const int left : {10, -10}) {
        clear();
        // Turns pixels into coordinates for a view 100 wide: 10 becomes -0.8 and -10 becomes -1.2.
        // The second start lies outside of the view, where a plain raster position would be
        // invalid and nothing would be drawn.
        bitmap.DrawAt({0, 255, 0}, {left / 50.0f - 1, -1, 0});
        EXPECT_GT(drawnPixels(), 40);
        for (const int y : {size.height() / 4, size.height() * 3 / 4})
            for (int x = 10; x < size.width(); ++x) {
                // Columns start at 10 so that left + x is not negative. Blending over black leaves
                // green equal to the coverage.
                const GlPixel expected{0, bitmap.GetPixels()[y * size.width() + x], 0};
                EXPECT_TRUE(pixel(left + x, y).near(expected)) << x << ", " << y;
            }
    }
}

TEST_F(LitBitmapTest, ScalesForDenseScreensAndHasNoPixelsWithoutText) {
    CLitBitmap plain, dense;
    ASSERT_TRUE(plain.RenderText({}, "Housing"));
    ASSERT_TRUE(dense.RenderText({}, "Housing", CLitBitmap::LIT_RGB, Qt::AlignLeft, 2));
    EXPECT_NEAR(2 * plain.GetSize().width(), dense.GetSize().width(), 8);
    EXPECT_EQ(255, dense.GetPixels()[0]);
    // Failing on empty text also drops the pixels of the earlier text.
    EXPECT_FALSE(plain.RenderText({}, ""));
    EXPECT_EQ(nullptr, plain.GetPixels());
}
