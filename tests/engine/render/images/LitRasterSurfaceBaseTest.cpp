/*
 * Checks a surface of 8- or 32-bit pixels and the colour reduction that works on it. Small
 * surfaces are written and compared as rows of digits, one digit a pixel. Longer tests run whole
 * chains: a mask is shrunk, placed, blurred and tinted into a shadow, and a striped picture yields
 * the palette onto which it is then mapped.
 */
#include "engine/render/images/LitRasterSurfaceBase.h"

#include "engine/render/images/LitBufferColor.h"
#include "engine/render/images/LitColorReduction.h"
#include "engine/render/images/LitImage.h"

#include <gtest/gtest.h>

#include <QImage>
#include <QTemporaryDir>

namespace {

using SurfaceRows = std::vector<std::string>;

// Needs at least one row and rows of equal length, as the first one sets the width.
CLitRasterSurfaceBase SurfaceOf(const SurfaceRows& rows) {
    CLitRasterSurfaceBase surface(int(rows[0].size()), int(rows.size()), 8);
    for (int y = 0; y < surface.GetHeight(); ++y)
        for (int x = 0; x < surface.GetWidth(); ++x)
            surface.SetPixel(x, y, rows[y][x] - '0');
    return surface;
}

SurfaceRows RowsOf(const CLitRasterSurfaceBase& surface) {
    SurfaceRows rows(surface.GetHeight());
    for (int y = 0; y < surface.GetHeight(); ++y)
        for (int x = 0; x < surface.GetWidth(); ++x)
            rows[y] += char('0' + surface.GetPixel(x, y));
    return rows;
}

} // namespace

TEST(LitRasterSurface, ResizeKeepsPixelsOnlyForTheSameCountAndRefusesNonsense) {
    CLitRasterSurfaceBase surface = SurfaceOf({"12", "34"});
    EXPECT_TRUE(surface.Resize(4, 1, 8));
    EXPECT_EQ(SurfaceRows{"1234"}, RowsOf(surface));
    // -2 by -2 also makes 4 pixels, so the product alone doesn't reveal it; 2^30 by 2^30 at four
    // bytes a pixel is 2^64 bytes, which wraps to 0 in 64 bits.
    for (const auto& [width, height, bits] :
         {std::tuple(4, 4, 16), {-2, -2, 8}, {1 << 30, 1 << 30, 32}}) {
        EXPECT_FALSE(surface.Resize(width, height, bits));
        EXPECT_FALSE(surface.IsValid());
    }
}

TEST(LitRasterSurface, ShapesAreClippedAndExcludeTheirRightEdge) {
    CLitRasterSurfaceBase surface(7, 6, 8);
    surface.FillDisc(2, 2, 2, 1);
    // Row 1 is the lowest row, and the rectangle extends upwards from it: of 9 by 9 pixels only
    // rows 0 and 1 of columns 5 and 6 are on the surface.
    surface.FillRect(5, 1, 9, 9, 2);
    // The ends may come in either order; 1.5 to 4.5 touches columns 1 to 4.
    surface.DrawHLine(5, 4.5f, 1.5f, 3);
    EXPECT_EQ((SurfaceRows{"0110022", "1111022", "1111000", "1111000", "0110000", "0333300"}),
              RowsOf(surface));
}

TEST(LitRasterSurface, FloodFillGoesRoundCornersButNotDiagonally) {
    CLitRasterSurfaceBase surface = SurfaceOf({"01010", "01001", "00010"});
    surface.FloodFill(0, 0, 256); // its low byte is already there
    // The fill reaches column 3 by way of the bottom row; the zeros in column 4 touch it only
    // diagonally and stay.
    surface.FloodFill(0, 0, 7);
    EXPECT_EQ((SurfaceRows{"71710", "71771", "77710"}), RowsOf(surface));
}

TEST(LitRasterSurface, MaskBecomesASoftShadowImage) {
    // Shrunk to 128 by 64, the mask leaves a margin of 3 on each side, the radius of the blur.
    // Placed at column 7 it would need 135 of the 134 columns.
    CLitRasterSurfaceBase mask(1000, 500, 8), small, shadow(128 + 6, 64 + 6, 8);
    mask.FillRect(0, 499, 1000, 500, 255);
    small.DownscaleFrom(mask, 128);
    EXPECT_FALSE(shadow.PlaceAt(7, 3, small));
    ASSERT_TRUE(shadow.PlaceAt(3, 3, small));
    std::vector<float> weights;
    const float sum = shadow.MakeGaussianKernel(3, weights);
    EXPECT_NEAR(0.3989, weights.at(3), 1e-4);
    ASSERT_TRUE(shadow.Blur(weights, sum, 3, shadow));

    CLitRasterSurfaceBase colored;
    ASSERT_TRUE(colored.FromImage(shadow.ToImage({1, 2, 3}).get(), false));
    EXPECT_EQ(0xFF010203, colored.GetPixel(60, 30));
    // The edge of the mask runs between columns 2 and 3, and a symmetric blur gives the pixels on
    // either side values that add up to 255.
    EXPECT_NEAR(255, shadow.GetPixel(2, 30) + shadow.GetPixel(3, 30), 2);
    EXPECT_EQ(shadow.GetPixel(2, 30), shadow.GetPixel(60, 67));
    EXPECT_LE(shadow.GetPixel(0, 30), 1u);
}

TEST(LitRasterSurface, BorrowsOrCopiesAColorBuffer) {
    for (const bool copy : {false, true}) {
        CLitBufferColor buffer({2, 2}, 32);
        buffer.Fill({1, 2, 3, 4});
        CLitRasterSurfaceBase surface;
        ASSERT_TRUE(surface.FromColorBuffer(buffer, copy));
        EXPECT_EQ(0x04010203u, surface.GetPixel(1, 1));
        // A borrowed buffer is cleared through the surface and must outlive it; a copied one keeps
        // its blue byte, 3, which comes first in its pixels.
        surface.ClearPixels();
        EXPECT_EQ(copy ? 3 : 0, buffer.GetPixel(0, 0)[0]);
    }
}

TEST(LitRasterSurface, BitmapFilesHoldPaletteAndRowOrderAndReportFailure) {
    const QTemporaryDir folder;
    CLitRasterSurfaceBase surface = SurfaceOf({"100", "000"});
    surface.SetPaletteEntry(1, {255, 128, 0});
    for (const bool bottomFirst : {false, true}) {
        ASSERT_TRUE(surface.SaveBmp(folder.filePath("a.BMP"), bottomFirst));
        // With the flag set, row 0 of the surface becomes the lowest row of the picture, so the
        // coloured pixel is found in row 1.
        EXPECT_EQ(qRgb(255, 128, 0), QImage(folder.filePath("a.BMP")).pixel(0, bottomFirst));
    }
    EXPECT_FALSE(surface.SaveBmp(folder.filePath("a.png"), true));
    EXPECT_FALSE(surface.WriteBmp(folder.path(), true));
}

TEST(LitColorReduction, ChromaCodeComesBackAndKeepsRedsTogether) {
    EXPECT_EQ(0xFF80FFu, RgbToChromaCode(0xFF0000));
    // These reds lie on either side of the point where the hue circle closes; a plain angle would
    // put them at opposite ends of the scale.
    EXPECT_NEAR(qGreen(RgbToChromaCode(0xFF0400)), qGreen(RgbToChromaCode(0xFF0004)), 5);
    for (const QRgb rgb : {0xFF0000, 0x20C040, 0x1030F0, 0xE0D010, 0x808080, 0xC020B0, 0x10B0C0}) {
        const QRgb back = ChromaCodeToRgb(RgbToChromaCode(rgb));
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(rgb >> shift & 255, back >> shift & 255, 3) << std::hex << rgb;
    }
}

TEST(LitColorReduction, StripesGetAnIndexEachWithFixedColorsFirst) {
    const QRgb stripes[] = {0xFFFFFF, 0xD02010, 0x1040C0};
    CLitRasterSurfaceBase picture(96, 32, 32), indices;
    for (int i = 0; i < 3; ++i)
        picture.FillRect(32 * i, 31, 32, 32, stripes[i] | 0x7F000000);
    const CLitColor white(255, 255, 255), blue(0x10, 0x40, 0xC0);
    for (const bool chroma : {false, true}) {
        // Fixed colours come first and the doubled blue takes one place, so blue is 0, white 1,
        // and red, the one left to be found in the picture, 2.
        const std::vector<CLitColor> palette =
            ComputeDominantColors(picture, 3, chroma, true, white, {blue, blue, white});
        ASSERT_EQ(256u, palette.size());
        EXPECT_EQ(blue, palette[0]);
        EXPECT_NEAR(0xD0, palette[2].m_nRed, 3);
        indices.MapToPalette(picture, std::span(palette).first(3), chroma, white);
        EXPECT_EQ(std::string(32, '1') + std::string(32, '2') + std::string(32, '0'),
                  RowsOf(indices)[7]);
    }
    EXPECT_TRUE(ComputeDominantColors(indices, 3, false, false, white, {}).empty());
}

TEST(LitColorReduction, SpecksTakeTheNeighbourNearestInColor) {
    CLitRasterSurfaceBase surface =
        SurfaceOf({"1111111", "1771151", "1111151", "1819111", "1999911"});
    // The 8 has three 1s and one 9 beside it and becomes 9, the closer value and not the commoner.
    // The pairs of 7 and 5 go in the second step, while the connected 9s stay.
    surface.RemoveIsolatedPixels();
    surface.RemovePixelPairs();
    EXPECT_EQ((SurfaceRows{"1111111", "1111111", "1111111", "1919111", "1999911"}),
              RowsOf(surface));
}
