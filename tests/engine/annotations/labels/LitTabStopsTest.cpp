/*
 * Checks that tabs are replaced by blanks so that a column starts at about the same width in each
 * line.
 */
#include "engine/annotations/labels/LitTabStops.h"
#include "engine/annotations/labels/LitTextBlock.h"

#include <gtest/gtest.h>

TEST(TabStopsTest, ColumnsStandBelowEachOther) {
    const CLitLogFont font;
    const LitTabStops tabs(QStringLiteral("1\tScrew\t12\n1000\tO-ring 96x1.8\t1\nx"), font);
    // Whole blanks can't align columns more closely than this, so it serves as the tolerance.
    const float blank = LitTextBlock::MeasureLine(QStringLiteral("X X"), font) -
                        LitTextBlock::MeasureLine(QStringLiteral("XX"), font);
    for (const auto& [first, second] :
         {std::pair<QString, QString>{"1\t", "1000\t"}, {"1\tScrew\t", "1000\tO-ring 96x1.8\t"}}) {
        const QString above = tabs.Expand(first), below = tabs.Expand(second);
        EXPECT_NEAR(LitTextBlock::MeasureLine(above + u'|', font),
                    LitTextBlock::MeasureLine(below + u'|', font), blank);
        // The longest cell of a column is followed by exactly two blanks.
        EXPECT_TRUE(below.endsWith("  ") && !below.endsWith("   ")) << "more room than it needs";
    }
    EXPECT_EQ(tabs.Expand(QStringLiteral("x")).toStdString(), "x");
}
