#include "Fennix/values/LitColor.h"
#include "Fennix/values/LitLink.h"
#include "Fennix/values/LitLogFont.h"
#include "Fennix/values/LitUnit.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QScreen>

#include <cmath>
#include <limits>

namespace {

TEST(ColorTest, ComparesComponentsOnlyOfDefinedColors) {
    EXPECT_EQ(CLitColor().ToText(), "Color R:204 G:204 B:230 A:255");

    CLitColor a(1, 2, 3), b(1, 2, 3, 4);
    EXPECT_TRUE(a.IsEqualRGB(b));
    EXPECT_FALSE(a.IsEqual(b));
    EXPECT_TRUE(b.IsLess(a));
    EXPECT_FALSE(a.IsLess(a));

    b = a;
    b.m_bDefined = false;
    EXPECT_FALSE(a.IsEqual(b));
    a = CLitColor(9, 9, 9);
    a.m_bDefined = false;
    EXPECT_TRUE(a.IsEqual(b));

    b.SetColorRef(0xFF8040);
    EXPECT_EQ(b.ToText(), "Color R:64 G:128 B:255 A:255");
    EXPECT_FALSE(b.m_bDefined);
    EXPECT_EQ(b.GetColorRef(), 0xFF8040u);
}

TEST(ColorTest, ConvertsToHueAndBack) {
    std::uint8_t h = 9, l = 9, s = 9;
    CLitColor(255, 0, 0).GetHLS(h, l, s);
    EXPECT_EQ(h, 0);
    EXPECT_EQ(l, 127);
    EXPECT_EQ(s, 255);

    for (const CLitColor& color : {CLitColor(10, 200, 90), CLitColor(250, 240, 30),
                                   CLitColor(12, 12, 12), CLitColor(90, 20, 255)}) {
        color.GetHLS(h, l, s);
        CLitColor back;
        back.SetHLS(h, l, s);
        EXPECT_NEAR(back.m_nRed, color.m_nRed, 4) << qPrintable(color.ToText());
        EXPECT_NEAR(back.m_nGreen, color.m_nGreen, 4) << qPrintable(color.ToText());
        EXPECT_NEAR(back.m_nBlue, color.m_nBlue, 4) << qPrintable(color.ToText());
    }
}

TEST(LinkTest, ComparesTextAndSwitches) {
    CLitLink link("view://Front"), other("view://front");
    EXPECT_FALSE(CLitLink().IsDefined());
    EXPECT_FALSE(link == other);
    other = link;
    EXPECT_TRUE(link == other);
    other.m_bResourcePack = false;
    EXPECT_FALSE(link == other);
}

struct Formatted {
    CLitUnit unit;
    double value;
    const char* text;
};

TEST(UnitTest, FormatsValuesOfTheEngine) {
    constexpr int mm = CLitUnit::LIT_UNIT_MILLIMETER;
    const Formatted cases[] = {
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 3, ',', 0, mm}, 1234, "1,234 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 3, ',', 1, mm},
         1234,
         "1,234 Meters"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 3, ',', 2, mm}, 1234, "1,234"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 0, ',', 0, mm}, 1234, "1 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_INCH, 2, '.', 0, mm}, 25.4, "1.00 \""},
        // Of thin plates and small parts, too
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 2, ',', 0, mm}, -3, "-0,003 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 2, '.', 0, mm}, 5.83, "0.0058 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 2, '.', 0, mm}, 50, "0.05 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 3, '.', 0, mm}, 50.83, "0.051 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 2, '.', 0, mm}, 0.001, "0.00 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_METER, 0, '.', 0, mm}, 3, "0 m"},
        {{CLitUnit::LIT_UNIT_LENGTH, mm, 1, '.', 0, mm}, 0.03, "0.0 mm"},
        {{CLitUnit::LIT_UNIT_VOLUME, CLitUnit::LIT_UNIT_CENTIMETER, 2, '.', 0, mm},
         3.14,
         "0.0031 cm³"},
        {{CLitUnit::LIT_UNIT_AREA, mm, 2, '.', 0, mm}, 1, "1.00 mm²"},
        {{CLitUnit::LIT_UNIT_VOLUME, CLitUnit::LIT_UNIT_CENTIMETER, 1, '.', 1, mm},
         2500,
         "2.5 Centimeters³"},
        {{CLitUnit::LIT_UNIT_ANGLE, 0, 1, '.', 0, 1}, M_PI, "180.0 Deg"},
        {{CLitUnit::LIT_UNIT_ACCELERATION, 2, 0, '.', 1, 2}, 3, "3 m/s²"},
        {{CLitUnit::LIT_UNIT_TIME, 2, 1, '.', 1, 1}, 90, "1.5 minut"},
        {{CLitUnit::LIT_UNIT_LENGTH, 8, 1, '.', 0, mm}, 7, "0.0 Error"},
        {{}, 2.5, "2.500000"},
    };
    for (const Formatted& c : cases)
        EXPECT_EQ(c.unit.FormatValue(c.value, true).toStdString(), c.text);
}

TEST(UnitTest, ConvertsBack) {
    const CLitUnit inches(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_INCH, 2, '.', 0, 1);
    EXPECT_NEAR(inches.ConvertBack(inches.ConvertValue(80)), 80, 1e-9);
    const CLitUnit unknown(CLitUnit::LIT_UNIT_LENGTH, 8, 2, '.', 0, 1);
    EXPECT_EQ(unknown.ConvertBack(5), 0);

    CLitUnit unit = inches;
    unit.SetRangeLitToSI(9);
    EXPECT_EQ(unit.GetRangeLitToSI(), 9);
    EXPECT_EQ(unit.GetFactorToSI(), 0.001);
    EXPECT_TRUE(unit.IsEqual(inches));
}

TEST(LogFontTest, ConvertsPointsAtTheScreensResolution) {
    const double dpi = std::round(QGuiApplication::primaryScreen()->logicalDotsPerInchY());
    CLitLogFont font;
    EXPECT_EQ(font.GetPointSize(), 8);
    EXPECT_EQ(font.m_Font.height, -std::lround(8 * dpi / 72));
    EXPECT_EQ(font.m_Font.weight, 400);
    font.SetPointSize(-10.4);
    EXPECT_EQ(font.m_Font.height, -std::lround(10 * dpi / 72));
    font.SetPointSize(-1e300);
    EXPECT_EQ(font.GetPointSize(), 32767);
    for (const std::int32_t height :
         {std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::max()}) {
        font.m_Font.height = height;
        EXPECT_GT(font.ToFont().pixelSize(), 10000);
    }

    CLitLogFont::UseDefaultGUIFont(false);
    CLitLogFont own;
    CLitLogFont::UseDefaultGUIFont(true);
    EXPECT_EQ(own.m_Font.weight, 700);
    LitLogFont other = own.m_Font;
    EXPECT_TRUE(own.IsEqual(other));
    other.faceName = other.faceName.toLower();
    EXPECT_FALSE(own.IsEqual(other));
}

} // namespace
