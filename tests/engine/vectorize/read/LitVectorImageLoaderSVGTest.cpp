/*
 * Checks the SVG reader from path data up to whole drawings, and the manager that loads such
 * drawings from files. Most tests are tables of small drawings: SvgFolder reads one, and the
 * result is put into a short string, either the paints and texts that a PaintRecorder receives on
 * export or the corners of the bounding box. Shapes without a size still leave a paint, which
 * keeps the cases short. The tests of style sheets and of the manager save real files and keep
 * their folder alive as long as these are needed.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/vectorize/LitVectorImageManager.h"
#include "engine/vectorize/read/LitSvgGeometry.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "tests/engine/vectorize/SvgFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QFileInfo>
#include <QLocale>
#include <QScopeGuard>

#include <gtest/gtest.h>

#include <array>
#include <tuple>

namespace {

// Coordinates in hundredths without trailing zeros, as "x,y" and separated by blanks. Rounding
// passes through a whole number, so a tiny negative value gives "0" and not "-0". The z is left
// out.
QString DescribePoints(std::span<const sglVec3f> points) {
    const auto round = [](float value) { return QString::number(qRound(value * 100) / 100.0); };
    QStringList texts;
    for (const sglVec3f& point : points)
        texts << round(point.x) + ',' + round(point.y);
    return texts.join(' ');
}

/// What a drawing hands to a writer: "fill stroke width" for each shape, and the texts.
struct PaintRecorder : CLitVectoWriter {
    // Exports at once, so that everything is recorded when the constructor ends. The members are
    // ready by then, as they are initialized before the body runs, and the writer's calls reach
    // the methods of this class.
    explicit PaintRecorder(const CLitVectorGroup& drawing) { drawing.Export({*this}, {}); }

    // Red, green, blue and alpha as eight hexadecimal digits, or a dash where there is no paint.
    static QString Describe(const std::optional<CLitColor>& color) {
        if (!color) return "-";
        return QString::asprintf("%02x%02x%02x%02x", color->m_nRed, color->m_nGreen, color->m_nBlue,
                                 color->m_nAlpha);
    }
    // A dashed red line without a fill gives "- ff0000ff 24/96/16/2": fill, stroke, width, then
    // each dash behind a slash. The box starts empty for each shape, so at the end it is that of
    // the last one.
    void WritePolygon(std::span<const sglVec3f> points, const LitVectoPaint& paint) override {
        m_last = CLitBBox();
        for (const sglVec3f& point : points)
            m_last.ExtendBy(point);
        QString text = Describe(paint.m_fill);
        if (paint.m_stroke) {
            text += QString(" %1 %2")
                        .arg(Describe(paint.m_stroke->m_color))
                        .arg(paint.m_stroke->m_fWidth);
            for (const float dash : paint.m_stroke->m_dashes)
                text += QString("/%1").arg(dash);
        }
        m_paints << text;
    }
    // Recorded as a polygon without a fill, so open lines begin with "- " in the wanted strings.
    // The style must not be null here.
    void WritePolyline(std::span<const sglVec3f> points, const CLitVectoLineStyle* style) override {
        WritePolygon(points, {{}, *style});
    }
    void WriteText(const LitVectoText& text) override { m_texts.push_back(text); }

    QStringList m_paints;
    /// Of the last shape.
    CLitBBox m_last;
    std::vector<LitVectoText> m_texts;
};

} // namespace

// Subpaths are separated by a bar. A path is closed as a whole or not at all: if one subpath is
// open, the closed ones repeat their first point instead, as in the third case. After z the pen is
// back at the start of the subpath, so "l -5 -5" leads from 2,2 to -3,-3. An arc with a zero
// radius is a straight line, and a number too large to hold becomes 0. Half a pair of coordinates
// is dropped.
TEST(SvgReader, PathDataBecomesPoints) {
    const std::pair<const char*, const char*> cases[] = {
        {"M0,0 10,0 10,10", "0,0 10,0 10,10"},
        {"m 1 1 2 0 h 3 v 4 H 0", "1,1 3,1 6,1 6,5 0,5"},
        // Only one of the two is closed.
        {"M 0 0 L 10 0 10 10 Z m 1 1 l 1 0", "0,0 10,0 10,10 0,0|1,1 2,1"},
        {"M 0 0 L 1 0 1 1 Z M 5 5 L 6 5 6 6 Z M 9 9", "0,0 1,0 1,1|5,5 6,5 6,6|9,9"},
        {"M 2 2 h 9 v 9 z l -5 -5", "2,2 11,2 11,11 2,2|2,2 -3,-3"},
        {"M+1e1-2E-1L1.5.5", "10,-0.2 1.5,0.5"},
        {"L 3 4", "0,0 3,4"},
        {"M 1 1 A 0 5 0 0 1 4 4", "1,1 4,4"},
        {"M 1 1 L 1e999 2", "1,1 0,2"},
        // Reading stops at what can't be read.
        {"M 0 0 L 10", "0,0"},
        {"M 0 0 1 1 Z 5 5 L 6 6", "0,0 1,1"},
        {"M 0 0 X 5 5 L 6 6", "0,0"},
        {"M 0 0 L # 1 1", "0,0"},
        {"Z", ""}};
    for (const auto& [data, wanted] : cases) {
        const auto path = LitMake<CLitVectorElementPath>();
        ReadSvgPathData(QString(data), *path);
        QStringList subpaths;
        for (const auto& subpath : path->GetSubpaths())
            subpaths << DescribePoints(subpath);
        EXPECT_EQ(subpaths.join('|').toStdString(), wanted) << data;
    }
}

// The points named here can be worked out. The first curve at a third of its way is at x = 2 + 1/3
// and y = 6. S and T mirror the last control point, but after a straight line S starts from the
// pen itself, which gives 11.33,2. Flags of an arc need no blanks: "0110 0" is 0, 1, 10, 0. Radii
// that are too small grow in proportion: 1 and 2 become 5 and 10 to span a width of 10.
TEST(SvgReader, CurvesAndArcsPassThroughTheirPoints) {
    const struct {
        const char* data;
        std::size_t index;
        const char* point;
    } cases[] = {
        {"M0 0C0 9 9 9 9 0", 6, "2.33,6"},    {"M0 0C0 9 9 9 9 0s9-9 9 0", 22, "11.33,-6"},
        {"M0 0L9 0S18 9 18 0", 7, "11.33,2"}, {"M0 0q9 9 18 0", 6, "6,4"},
        {"M0 0Q9 9 18 0t18 0", 22, "24,-4"},  {"M0 0a5 5 0 0110 0", 33, "5,-5"},
        {"M0 0A1 2 0 0 0 10 0", 33, "5,10"},  {"M0 0a5000 5000 0 01600 0", 17, "300,-9.01"}};
    for (const auto& each : cases) {
        const auto path = LitMake<CLitVectorElementPath>();
        ReadSvgPathData(QString(each.data), *path);
        // Both calls of at throw if the path has too few points, so a curve that is too coarse
        // can't pass unnoticed.
        EXPECT_EQ(DescribePoints({&path->GetSubpaths().at(0).at(each.index), 1}).toStdString(),
                  each.point)
            << each.data;
    }
}

TEST(SvgReader, LargeCirclesHaveNoCorners) {
    QXmlStreamAttributes circle;
    circle.append("r", "1000");
    const auto arcs = LitMake<CLitVectorElementPath>();
    ReadSvgPathData(u"M-1000 0A1000 1000 0 1 1 0 1000M1000 0A1000 1000 0 1 0 0 1000", *arcs);
    // The middle of each chord must be less than 0.5 inside the radius of 1000. That takes at
    // least 100 chords for a full circle, so a fixed small number of steps would fail.
    for (const auto& shape : {ReadSvgShape(u"circle", circle), arcs})
        for (const auto& points : shape->GetSubpaths())
            for (std::size_t i = 1; i < points.size(); ++i)
                ASSERT_GT(((points[i - 1] + points[i]) / 2.0f).length(), 999.5) << i;
}

// The path's own shift applies first and moves its point from 0,1 to 1,2. Then the group's list
// applies from its right end: scale(2) gives 2,4 and translate(10,20) makes it 12,24. A matrix
// with too few numbers is passed over, so 1,2 remains.
TEST(SvgReader, TransformsApplyFromTheRightAndFromTheInside) {
    const std::pair<const char*, const char*> cases[] = {
        {"translate(10,20) scale(2)", "12,24"},
        {"scale(2 3) translate(10)", "22,6"},
        {"rotate(90)", "-2,1"},
        {"translate(100,0) matrix(1,0,0,1,5,5)", "106,7"},
        {"rotate(90 1 1)", "0,1"},
        {"translate(10) rotate(90) translate(1)", "8,2"},
        {"matrix(1,0,0)", "1,2"},
        {"skewX(45)", "3,2"}};
    for (const auto& [transform, wanted] : cases) {
        // The path is a single point, so the lower corner of the bounding box is that point after
        // all transforms.
        const sglVec3f point =
            SvgFolder()
                .Read(QString("<g transform='%1'><path transform='translate(1,1)' d='M0 1'/></g>")
                          .arg(transform))
                ->GetBound()
                .min;
        EXPECT_EQ(DescribePoints({&point, 1}).toStdString(), wanted) << transform;
    }
}

TEST(SvgReader, PercentagesAreOfTheDrawingAround) {
    const std::pair<const char*, const char*> cases[] = {
        {"<svg viewBox='0 0 24 12'><rect width='100%' height='50%'/></svg>", "0,0 24,6"},
        {"<svg width='40' height='20mm'><rect x='25%' y='5' width='50%' height='50%'/></svg>",
         "10,5 30,42.8"},
        {"<svg viewBox='0,0,200,100'><svg x='10%' height='50%'><line x2='90%' y2='100%'/></svg>"
         "</svg>",
         "20,0 200,50"},
    };
    for (const auto& [content, wanted] : cases) {
        const CLitBBox box = SvgFolder().Read(content)->GetBound();
        EXPECT_EQ(DescribePoints(std::array{box.min, box.max}).toStdString(), wanted) << content;
    }
}

TEST(SvgReader, PaintComesFromStylesClassesAttributesAndGroups) {
    // These stand before each case. They hold rules that overrule each other, a comment with a
    // brace in it, and a gradient that names another one in different case. Of the three stops of
    // that one the middle colour is wanted.
    const QString definitions = R"(<defs><style type='text/css'><![CDATA[
        .a{fill:#F00;}
        .b { stroke: blue }
        .a {fill:lime} circle {fill:navy} #one {stroke:red}]]></style>
        <style>/* {.c{fill:red} */.c,.d{fill:red}.d{fill:teal}</style>
        <linearGradient id='Sky'><stop stop-color='red'/><stop style='stop-color:#123456'/>
        <stop stop-color='blue'/></linearGradient>
        <radialGradient id='same' xlink:href='#SKY'/>
        <linearGradient id='fade'><stop stop-color='white'/><stop offset='1'/></linearGradient>
        <pattern id='hatch'><rect/></pattern></defs>)";
    // For a fill, the style attribute goes before rules and these before plain attributes. An open
    // path with a stroke is written twice, as a filled shape and as a line, since its closing side
    // has no stroke. Opacities of groups multiply: 0.5 * 0.5 gives 3f. A scale also applies to the
    // width and the dashes: 3 and 4,1 become 6 and 8/2. Lengths are converted, so .25in is 24 and
    // 72pt is 96.
    const std::pair<const char*, const char*> cases[] = {
        {"<rect/><line/><line stroke='red'/>", "000000ff|- ff0000ff 1"},
        {"<path d='M0 0H9V9'/><path d='M0 0H9V9' stroke='red'/>", "000000ff|000000ff|- ff0000ff 1"},
        {"<circle/><circle id='one' class='a'/>", "000080ff|00ff00ff ff0000ff 1"},
        {"<rect fill='rgb(100%,50%,0%)'/><rect fill='rgba(1,2,3,.5)'/>", "ff8000ff|01020380"},
        {"<rect style='fill:Red' class='b' fill='blue'/>", "ff0000ff 0000ffff 1"},
        {"<line stroke='red' stroke-width='.25in' stroke-dasharray='72pt,1pc 2'/>",
         "- ff0000ff 24/96/16/2"},
        {"<rect class='a b' stroke-width='3'/>", "00ff00ff 0000ffff 3"},
        {"<rect fill='none' stroke='red' style='stroke-width:2'/>", "- ff0000ff 2"},
        {"<rect class='x' fill='rgb(1, 2,300)'/><rect class='c'/><rect class='d'/>",
         "0102ffff|ff0000ff|008080ff"},
        {"<rect fill='#ff000080'/><rect style='fill:#F00C;stroke:#0f00'/>", "ff000080|ff0000cc"},
        {"<rect fill='#f80'/><rect fill='url(#same)'/><rect fill='url(#fade)'/>",
         "ff8800ff|123456ff|000000ff"},
        {"<g fill='teal'><rect fill='#ff888'/><rect fill='url(#x)'/><rect fill='transparent'/>"
         "<rect fill='rgba(9,9,9,0)'/><rect fill='url(#hatch)'/></g>",
         "008080ff|008080ff"},
        {"<rect fill='none'/><rect style='fill:NONE;stroke:red'/>", "- ff0000ff 1"},
        // What can't be read leaves the place to what can.
        {"<rect fill='lime' style='fill: light-dark(var(--paper), #121212)'/>", "00ff00ff"},
        {"<rect fill='light-dark(#fff, #121212)'/><rect fill='light-dark(rgb(1, 2, 3), red)'/>",
         "ffffffff|010203ff"},
        {"<rect class='a' fill='white' style='fill:lab(1% 2 3)'/>", "00ff00ff"},
        {"<rect style='fill:#ececff !important'/><rect style='fill: url(&quot;#Sky&quot;)'/>"
         "<rect fill='url(&quot;#Sky&quot;)'/>",
         "ececffff|123456ff|123456ff"},
        // Line icons have the colour of the text around them.
        {"<g fill='none' stroke='currentColor'><rect/></g>", "- 000000ff 1"},
        {"<g color='red' fill='currentColor'><rect/><g style='color:blue'><rect/></g>"
         "<g color='rgba(0,0,255,.5)'><rect fill-opacity='.5'/><rect fill='lime'/></g></g>",
         "ff0000ff|0000ffff|0000ff40|00ff00ff"},
        {"<g color='red' fill='white'><rect color='currentColor' style='fill:currentColor'/></g>",
         "ff0000ff"},
        {"<g fill='rgba(1,2,3,.5)'><rect fill='red'/></g>", "ff0000ff"},
        {"<g opacity='0.5'><g><rect fill-opacity='.5'/></g></g>", "0000003f"},
        {"<g opacity='50%'><rect style='fill-opacity:50%'/></g>", "0000003f"},
        {"<g opacity='.5'><rect style='opacity:1'/><g opacity='.5'><rect/></g></g>",
         "0000007f|0000003f"},
        {"<g transform='scale(2)' stroke='black' stroke-dasharray='4,1'>"
         "<line stroke-width='3px'/></g>",
         "- 000000ff 6/8/2"},
        {"<g visibility='hidden'><rect/></g><mask><rect/></mask><path/><polygon/>", ""},
        {"<defs><rect/><g><rect/></g></defs><rect display='none'/><g style='display:none'><rect/>"
         "</g><g style='display:inline'><rect style='visibility:hidden'/></g>",
         ""}};
    // The definitions must add no paint of their own, as the result is compared as a whole.
    for (const auto& [content, wanted] : cases)
        EXPECT_EQ(PaintRecorder(*SvgFolder().Read(definitions + content))
                      .m_paints.join('|')
                      .toStdString(),
                  wanted)
            << content;
}

// A gradient becomes one colour whose alpha is the average over its whole length. From 0.4 down to
// 0 that is 0.2, or 33. In the second case the first half falls from 1 to 0 and the rest is empty:
// 0.25, or 40. In the third, nothing is seen up to 0.6 and the rest averages 0.5: 0.4 * 0.5 = 0.2.
// With no opacity at all the shape is left out.
TEST(SvgReader, FlatColoursOfGradientsAreAsFaintAsTheseOnTheWhole) {
    const std::pair<const char*, const char*> cases[] = {
        // A shine, a shadow, and a border.
        {"<stop stop-color='white' stop-opacity='.4'/><stop offset='1' style='stop-opacity:0'/>",
         "ffffff33"},
        {"<stop stop-color='#123'/><stop offset='50%' stop-color='transparent'/>", "11223340"},
        {"<stop offset='.6' stop-opacity='0'/><stop offset='1' stop-color='red'/>", "ff000033"},
        {"<stop stop-color='red' stop-opacity='0'/>", ""}};
    for (const auto& [stops, paint] : cases)
        EXPECT_EQ(PaintRecorder(*SvgFolder().Read(QString("<linearGradient id='g'>%1"
                                                          "</linearGradient><rect fill='url(#g)'/>")
                                                      .arg(stops)))
                      .m_paints.join('|')
                      .toStdString(),
                  paint)
            << stops;
}

TEST(SvgReader, RulesForElementsInsideOthersCountByHowMuchTheyAskFor) {
    // As programs write them that make charts.
    const QString drawing = R"(<svg id='chart'><style>%1</style>
        <g class='node big'><g class='inner'><rect class='a b'/></g></g></svg>)";
    // The rectangle is two groups deep, so ".node > rect" misses it while ".node>*>*" finds it.
    // More classes win over a later rule with fewer, an id wins over classes, and !important wins
    // over an id. Among equals the later rule counts: .b after .a gives lime, and "g rect" can't
    // change that with its mere element names. Selectors that are incomplete or that ask for a
    // state or an attribute match nothing.
    const std::pair<const char*, const char*> cases[] = {
        {"#chart .node rect{fill:hsl(240, 100%, 50%)}", "0000ffff"},
        {".inner>rect{fill:hsla(-240deg 100% 25% / 50%)}", "00800080"},
        {".node > rect, .inner .node rect, .none rect, rect rect{fill:red}", "000000ff"},
        {"svg > .node rect.a.b{fill:red} .inner rect.a{fill:lime}", "ff0000ff"},
        {".big .inner > *{fill:red} rect{fill:lime}", "ff0000ff"},
        {".a{fill:red} .b{fill:lime} g rect{fill:blue}", "00ff00ff"},
        {".node>*>*{fill:red!important} #chart .a{fill:lime}", "ff0000ff"},
        {"rect:hover, .a[x], g + rect, .a >, > .a{fill:red}", "000000ff"}};
    for (const auto& [rules, wanted] : cases)
        EXPECT_EQ(PaintRecorder(*SvgFolder().Read(drawing.arg(rules))).m_paints,
                  QStringList(wanted))
            << rules;
}

// A rule inside a block counts if the block's condition holds for an ordinary light screen that is
// wider than 200 pixels and wider than high. Blocks for print, dark colours, touch or narrow
// windows are skipped whole, with the blocks nested in them, and reading goes on after the
// matching brace. In a list one condition that holds is enough. The sign < is written as an
// entity, because the style is part of an XML text.
TEST(SvgReader, RulesForPrintingOrSpecialScreensDontCount) {
    const std::pair<const char*, const char*> cases[] = {
        {"@media (prefers-color-scheme: dark){.b, .a{fill:red} .a{fill:red} .a{fill:red}}",
         "000000ff"},
        {".a{fill:lime} @media print{.b{fill:red} @page{margin:0} .a{display:none}}", "00ff00ff"},
        {"@media print{.a{fill:red}} .a{fill:lime}", "00ff00ff"},
        {"@media screen {.a{fill:lime}} .b{fill:red}", "00ff00ff"},
        {"@media (prefers-color-scheme:light){.b{fill:red} .a{fill:lime}}", "00ff00ff"},
        {"@media all{.a{fill:lime}}", "00ff00ff"},
        {"@media print, only screen and (min-width:9px){.b{fill:red} .a{fill:lime}}", "00ff00ff"},
        {"@media not print{.a{fill:lime}} @media not all{.a{fill:red}}", "00ff00ff"},
        {"@layer x{@supports (fill:red){.a{fill:lime}} .b{fill:red}}", "00ff00ff"},
        {".a{fill:lime} @media print{@media screen{.a{fill:red}} .a{fill:red}}", "00ff00ff"},
        {".a{fill:lime} @media screen and (prefers-color-scheme: dark){.a{fill:red}}", "00ff00ff"},
        {"@media (max-width:200px){.a{fill:red}} @media (width &lt;= 9em){.a{fill:red}}",
         "000000ff"},
        {"@media (200px >= width){.a{fill:red}} @media (9em>device-height){.a{fill:red}}",
         "000000ff"},
        {"@media (200px &lt;= width) and (height > 9em){.a{fill:lime}}", "00ff00ff"},
        {"@media screen and (orientation:portrait), (monochrome){.a{fill:red}}", "000000ff"},
        {"@media (aspect-ratio &lt; 1){.a{fill:red}} @media (1 > aspect-ratio){.a{fill:red}}",
         "000000ff"},
        {"@media (hover: none) and (pointer: coarse){.a{fill:red}}", "000000ff"},
        {"@media not all and (max-width:200px){.a{fill:lime}}", "00ff00ff"},
        {".a{fill:lime} @unknown x{.a{fill:red}}", "00ff00ff"}};
    for (const auto& [rules, wanted] : cases)
        EXPECT_EQ(PaintRecorder(
                      *SvgFolder().Read(QString("<style>%1</style><rect class='a'/>").arg(rules)))
                      .m_paints,
                  QStringList(wanted))
            << rules;
}

// The file has the name of a picture but contains a rule that would turn the rectangle red. Black
// shows that the picture's content wasn't taken for rules.
TEST(SvgReader, PhotosBesideADrawingAreNoStyleSheets) {
    const SvgFolder folder;
    folder.Save(".a{fill:red}", "photo.png");
    const PaintRecorder recorder(*folder.Read("<image href='photo.png'/><rect class='a'/>"));
    EXPECT_EQ(recorder.m_paints.back(), "000000ff");
}

// Whatever is referred to here is defined further down, so nothing can be resolved until the whole
// drawing is read. Gradient a gets its colour through b from c. The one that refers to itself ends
// without a stop, so its rectangle is missing from the result. The group nut draws its own
// rectangle and the hole, but not itself again.
TEST(SvgReader, DefinitionsMayStandAtTheEnd) {
    const auto drawing = SvgFolder().Read(R"(
        <rect fill='url(#a)'/><rect fill='url(#b)'/><rect fill='url(#loop)'/><rect class='c'/>
        <rect fill='url(#ruled)'/>
        <use href='#nut'/>
        <defs><linearGradient id='a' href='#b'/><linearGradient id='b' xlink:href='#c'/>
        <linearGradient id='c'><stop stop-color='lime'/></linearGradient>
        <linearGradient id='loop' href='#loop'/>
        <linearGradient id='ruled'><stop class='c'/></linearGradient>
        <style>.c{fill:red;stop-color:teal}</style>
        <g id='nut'><rect fill='blue'/><use href='#hole'/><use href='#nut'/></g>
        <rect id='hole' fill='white'/></defs>)");
    EXPECT_EQ(PaintRecorder(*drawing).m_paints,
              QStringList({"00ff00ff", "00ff00ff", "ff0000ff", "008080ff", "0000ffff", "ffffffff"}))
        << "nothing is seen of a gradient without stops";
}

TEST(SvgReader, EntitiesAndStyleSheetsBesideTheFileCount) {
    const SvgFolder folder;
    // The name contains a blank, which the drawing writes as %20, so it has to be decoded before
    // the file is looked for. The second sheet is a device that on Unix systems delivers zeros
    // without end; reading it would never finish. The entity supplies the style of the second
    // rectangle.
    folder.Save(".a{fill:red}", "my look.css");
    folder.Save(R"(<?xml version="1.0"?><?xml-stylesheet href="my%20look.css" type="text/css"?>
        <?xml-stylesheet href="/dev/zero" type="text/css"?>
        <!DOCTYPE svg [<!ENTITY st "fill:blue">]>
        <svg><rect class='a'/><rect style='&st;'/></svg>)");
    EXPECT_EQ(PaintRecorder(*folder.Load()).m_paints, QStringList({"ff0000ff", "0000ffff"}));
}

// The first font doesn't exist, so the widths are those of Arial: "Gear" is 22.2 wide at a size of
// 10, and as it ends at 100 it starts at 77.8. The line break and blanks around it don't count.
// The weight of 600 passes from the text to its tspan.
TEST(SvgReader, TextsHaveTheirPlaceAndTheWidthOfOrdinaryText) {
    const auto drawing =
        SvgFolder().Read("<text x='100' y='50' font-size='10' text-anchor='end' "
                         "font-family='NoFont, Arial'>\n Gear </text>"
                         "<text x='5' y='46' font-weight='600'>a<tspan x='50'>b</tspan></text>");
    const std::vector<LitVectoText> texts = PaintRecorder(*drawing).m_texts;
    ASSERT_EQ(texts.size(), 3u);
    EXPECT_EQ(texts[0].m_text, "Gear");
    EXPECT_NEAR(texts[0].m_fTargetWidth, 22.2, 0.1);
    EXPECT_NEAR(texts[0].m_position.x, 100 - 22.2, 0.1);
    EXPECT_EQ(texts[2].m_position, (sglVec3f{50, 46, 0}));
    EXPECT_TRUE(texts[2].m_bBold);
    // Letters stand on their base line.
    EXPECT_NEAR(drawing->GetBound().max.y, 50, 0.3);
}

// The nesting is 20000 deep, which could exhaust the stack if every level were followed. What lies
// too deep is left out, but the drawing is still delivered and the rectangle after it is painted.
TEST(SvgReader, EndlessNestingIsCutOff) {
    const int depth = 20000;
    const auto drawing = SvgFolder().Read(
        QString("<g>").repeated(depth) + "<rect/>" + QString("</g>").repeated(depth) + "<text>" +
        QString("<b>").repeated(depth) + QString("</b>").repeated(depth) + "</text><rect/>");
    ASSERT_TRUE(drawing);
    EXPECT_EQ(PaintRecorder(*drawing).m_paints, QStringList("000000ff"));
}

// The drawing contains the pieces in one text and the same words without tags in another, which
// gives the width to compare with. The share is the part of that width to the left of x = 300. For
// a width of 100 and "middle" the pieces run from 250 to 350. From right to left, start and end
// change places.
TEST(SvgReader, PiecesOfATextFollowEachOtherAndAreAlignedTogether) {
    // Each text is as wide as the same words in one piece.
    const std::pair<const char*, const char*> cases[] = {
        {"Tighten to <tspan>24</tspan>\n Nm", "Tighten to| 24| Nm"},
        {"<tspan fill='red'>Stop</tspan><tspan> before 300 V</tspan>", "Stop| before 300 V"},
        {"<tspan>a<tspan>b</tspan>c</tspan>\n", "a|b|c"},
        {"<title>no</title><a>a  b</a>", "a b"}};
    for (const auto& [content, wanted] : cases)
        for (const auto& [anchor, share] : {std::pair{"start", 0.0f},
                                            {"middle", 0.5f},
                                            {"end", 1},
                                            {"start' direction='rtl", 1},
                                            {"end' direction='rtl", 0}}) {
            const auto drawing =
                SvgFolder().Read(QString("<g font-size='20' text-anchor='%1'><text x='300' y='9'>%2"
                                         "</text><text x='300' font-size='20'>%3</text></g>")
                                     .arg(anchor, content, QString(wanted).remove('|')));
            std::vector<LitVectoText> pieces = PaintRecorder(*drawing).m_texts;
            const LitVectoText whole = pieces.back();
            pieces.pop_back();
            QStringList words;
            float pen = 300 - share * whole.m_fTargetWidth;
            // Each piece must start where the one before it ends, in the order of the text and on
            // the same line.
            for (const LitVectoText& piece : pieces) {
                words << piece.m_text;
                EXPECT_NEAR(piece.m_position.x, pen, 1) << content << anchor;
                EXPECT_EQ(piece.m_position.y, 9);
                pen += piece.m_fTargetWidth;
            }
            EXPECT_EQ(words.join('|').toStdString(), wanted);
            EXPECT_NEAR(pen, 300 + (1 - share) * whole.m_fTargetWidth, 1) << content << anchor;
        }
}

// Words of Hebrew run to the left, so the piece that is read second may stand further left. Sorted
// by position, the pieces must touch each other without gaps, and their order from the left is
// compared with the wanted one.
TEST(SvgReader, PiecesOfATextStandInTheOrderInWhichTheyAreRead) {
    // Hebrew letters; the pieces as they are seen from the left.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"rtl", "\u05d0\u05d1 <tspan>\u05d2</tspan>", " \u05d2|\u05d0\u05d1"},
        {"ltr", "\u05d0\u05d1 <tspan>\u05d2</tspan>", " \u05d2|\u05d0\u05d1"},
        {"rtl", "M8 <tspan>x 20</tspan> \u05d0", " \u05d0|M8| x 20"},
        {"ltr", "\u05d0<tspan> M8</tspan>", "\u05d0| M8"},
        {"rtl", "\u05d0<tspan> M8</tspan>", " M8|\u05d0"}};
    for (const auto& [direction, content, wanted] : cases) {
        const auto drawing =
            SvgFolder().Read(QString("<text x='300' font-size='20' direction='%1'>%2</text>")
                                 .arg(direction, content));
        std::vector<LitVectoText> pieces = PaintRecorder(*drawing).m_texts;
        std::ranges::sort(pieces, {}, [](const LitVectoText& piece) { return piece.m_position.x; });
        QStringList words;
        float pen = pieces.at(0).m_position.x;
        for (const LitVectoText& piece : pieces) {
            words << piece.m_text;
            EXPECT_NEAR(piece.m_position.x, pen, 0.1) << content;
            pen += piece.m_fTargetWidth;
        }
        EXPECT_EQ(words.join('|').toStdString(), wanted) << direction;
        // The text starts at x = 300, which is its right end if it runs to the left and its left
        // end otherwise. The string_view makes this a comparison of letters, not of pointers.
        EXPECT_NEAR(direction == std::string_view("rtl") ? pen : pieces[0].m_position.x, 300, 0.1);
    }
}

// Each dy counts from the line before: 10 + 1.5 * 20 = 40, then 40 + 30 = 70. A dx comes on top of
// the x: 5 + 2 = 7.
TEST(SvgReader, LinesOfATextAreSetByTheirDistances) {
    const std::vector<LitVectoText> lines =
        PaintRecorder(
            *SvgFolder().Read("<text x='5' y='10' font-size='20'>a<tspan x='5' dy='1.5em'>"
                              "b</tspan><tspan x='5' dx='2' dy='30'>c</tspan></text>"))
            .m_texts;
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[1].m_position, (sglVec3f{5, 40, 0}));
    EXPECT_EQ(lines[2].m_position, (sglVec3f{7, 70, 0}));
}

TEST(SvgReader, OfSeveralLanguagesTheReadersIsShown) {
    const QLocale former;
    // The default locale belongs to the whole process, so it must be put back even if an ASSERT
    // leaves the test early.
    const auto restore = qScopeGuard([&] { QLocale::setDefault(former); });
    QLocale::setDefault(QLocale(QLocale::German));
    const QString english = "<text systemLanguage='en'>en</text>";
    // Of a switch just one child is shown. The first one that suits is taken: "de-AT" does for a
    // German reader, and so does a text without a language, even if a German one follows. If none
    // suits, the first text is shown rather than nothing. A foreignObject is never the choice.
    const std::pair<QString, const char*> cases[] = {
        {english + "<text systemLanguage='fr, de-AT'>de</text><text>all</text>", "de"},
        {english + "<text>all</text><text systemLanguage='de'>de</text>", "all"},
        {english + "<text systemLanguage='fr'>fr</text>", "en"},
        {"<foreignObject/>" + english, "en"}};
    for (const auto& [content, wanted] : cases) {
        const PaintRecorder recorder(*SvgFolder().Read("<switch>" + content + "</switch>"));
        ASSERT_EQ(recorder.m_texts.size(), 1u) << content.toStdString();
        EXPECT_EQ(recorder.m_texts[0].m_text, wanted);
    }
}

TEST(SvgReader, WhatIsUsedAgainIsDrawnThereAndNeverEndlessly) {
    // The symbol is drawn at each use, with the paint and the place from there: 10,20 plus a size
    // of 2 ends at 12,22. A group that uses itself, directly or through another, and a name that
    // doesn't exist add nothing.
    const auto drawing = SvgFolder().Read(
        "<defs><symbol id='s'><rect width='2' height='2'/></symbol></defs>"
        "<use xlink:href='#s' x='10' y='20' fill='red'/><use href='#s' transform='scale(50)'/>"
        "<g id='loop'><use href='#loop'/></g><use href='#missing'/>"
        "<g id='a'><use href='#b'/></g><g id='b'><use href='#a'/></g>");
    EXPECT_EQ(PaintRecorder(*drawing).m_paints, QStringList({"ff0000ff", "000000ff"}));
    EXPECT_EQ(drawing->GetChildren()[0]->GetBound().max, (sglVec3f{12, 22, 0}));

    QString bomb = "<g id='0'><rect/></g>";
    // Each level uses the one below ten times, so fully drawn the last one alone would be 10^11
    // rectangles. The reader has to stop long before that, though no group here contains itself.
    for (int level = 1; level < 12; ++level)
        bomb += QString("<g id='%1'>%2</g>")
                    .arg(level)
                    .arg(QString("<use href='#%1'/>").arg(level - 1).repeated(10));
    EXPECT_LT(PaintRecorder(*SvgFolder().Read(bomb)).m_paints.size(), 1'000'000);
}

// Being hidden belongs to the group and not to what it holds: a shape or symbol inside can be used
// from outside, and a clip path inside still cuts, so the rectangle at x = 7 is gone beyond the
// border at 5. Using the hidden element itself shows nothing.
TEST(SvgReader, WhatAHiddenGroupHoldsCanBeUsedElsewhere) {
    const std::pair<const char*, const char*> cases[] = {
        {"<g style='display:none'><g><rect id='a'/></g><rect/></g><use href='#a' fill='red'/>",
         "ff0000ff"},
        {"<defs display='none'><symbol id='a'><rect/></symbol></defs><use href='#a'/>", "000000ff"},
        {"<g visibility='hidden'><clipPath id='a'><rect width='5' height='5'/></clipPath></g>"
         "<g clip-path='url(#a)'><rect x='7' width='1' height='1'/></g>",
         ""},
        {"<g id='a' display='none'><rect/></g><use href='#a'/>", ""}};
    for (const auto& [content, paints] : cases)
        EXPECT_EQ(PaintRecorder(*SvgFolder().Read(content)).m_paints.join('|').toStdString(),
                  paints)
            << content;
}

TEST(SvgReader, LinesHaveTheirHeads) {
    // Tip has its point at the origin and extends 4 back and 2 to each side. Both is 10 by 10 but
    // has to fit into 4 by 8, so it is drawn at 0.4 of its size with its point at 10,5. The dot
    // ignores the width of the line, and the last marker would put itself on its own line.
    const QString heads = R"(<defs>
        <marker id='Tip' orient='auto'><path d='M0 0L-4 2V-2z'/></marker>
        <marker id='Both' orient='auto-start-reverse' viewBox='0 0 10 10' refX='10' refY='5'
            markerWidth='4' markerHeight='8'><path style='fill:context-stroke' d='M0 0L10 5 0 10z'/>
        </marker>
        <marker id='dot' markerUnits='userSpaceOnUse'><rect x='-1' y='-1' width='2' height='2'
            fill='context-fill' stroke='context-fill'/></marker>
        <marker id='loop'><path d='M0 0H1' marker-end='url(#loop)' stroke='red'/></marker></defs>)";
    // The paints, and the box of the last shape.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"<path d='M0 0H9' stroke='red' marker-end='url(#Tip)'/>", "- ff0000ff 1|000000ff",
         "5,-2 9,2"},
        {"<g stroke-width='2' style='marker-end:url(#Tip)'><line y1='9' stroke='red'/></g>",
         "- ff0000ff 2|000000ff", "-4,0 4,8"},
        {"<polyline points='0,0 9,0 9,9' fill='none' stroke='red' "
         "style='marker-start:url(#Both)'/>",
         "- ff0000ff 1|ff0000ff", "0,-2 4,2"},
        {"<path d='M0 0C3 0 6 0 9 0L9 9' fill='lime' stroke='red' marker-mid='url(#dot)'/>",
         "00ff00ff|- ff0000ff 1|00ff00ff 00ff00ff 1", "8,-1 10,1"},
        {"<path d='M5 5h5v5z' fill='blue' style='marker:url(#dot);marker-mid:none'/>",
         "0000ffff|0000ffff 0000ffff 1|0000ffff 0000ffff 1", "4,4 6,6"},
        {"<path d='M0 0H9' stroke='blue' marker-end='url(#loop)'/>", "- 0000ffff 1|- ff0000ff 1",
         "9,0 10,0"},
        {"<rect width='9' height='9' marker-end='url(#Tip)'/>"
         "<path d='M0 0V9' stroke='red' marker-start='url(#none)'/>",
         "000000ff|- ff0000ff 1", "0,0 0,9"}};
    for (const auto& [content, paints, box] : cases) {
        const PaintRecorder recorder(*SvgFolder().Read(heads + content));
        EXPECT_EQ(recorder.m_paints.join('|').toStdString(), paints) << content;
        EXPECT_EQ(
            DescribePoints(std::array{recorder.m_last.min, recorder.m_last.max}).toStdString(), box)
            << content;
    }
}

TEST(SvgReader, WhatLiesBesideThePageOrItsClipPathIsLeftOut) {
    // The red rectangle is at x = 0 and the blue one at x = 20, so what is left tells which part
    // of the drawing was kept. The strip reaches from x = 3 to 33 and keeps the blue one but not
    // the red one.
    const QString shapes = "<defs><clipPath id='Window'><rect width='5' height='5'/></clipPath>"
                           "<clipPath id='share' clipPathUnits='objectBoundingBox'>"
                           "<rect width='1' height='1'/></clipPath>"
                           "<clipPath id='strip'><rect x='3' width='30' height='5'/></clipPath>"
                           "<g id='two'><rect fill='red' width='1' height='1'/>"
                           "<rect fill='blue' x='20' width='1' height='1'/></g>"
                           "<g id='cut' clip-path='url(#strip)'><use href='#two'/>"
                           "<rect x='4' width='1' height='1'/></g></defs>";
    // In the fourth case 10 units are 10 mm high on a page of 60 mm, so the page shows x from -25
    // to 35 and the blue shape is on it. Without a viewBox nothing is left out. Nested clip paths
    // both count: within 0 to 5 and 3 to 33 there is neither of the two shapes. A clip path moves
    // along with its element, and one in units of the bounding box is as large as the shapes
    // themselves.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"viewBox='0 0 10 10'", "<use href='#two'/>", "ff0000ff"},
        {"viewBox='0 0 10 10'", "<use href='#two'/><use href='#two' x='-20'/>",
         "ff0000ff|0000ffff"},
        {"viewBox='0 0 10 10'", "<g transform='scale(.1)'><use href='#two'/></g>",
         "ff0000ff|0000ffff"},
        // The page is wider than the box.
        {"viewBox='0 0 10 10' width='60mm' height='10mm'", "<use href='#two'/>",
         "ff0000ff|0000ffff"},
        {"width='10' height='10'", "<use href='#two'/>", "ff0000ff|0000ffff"},
        {"", "<g clip-path='url(#Window)'><use href='#two'/></g><rect x='7'/>",
         "ff0000ff|000000ff"},
        {"", "<rect x='7' style='clip-path:url(#Window)'/><rect x='7'/>", "000000ff"},
        {"", "<g transform='translate(-20)'><use clip-path='url(#Window)' href='#two'/></g>",
         "ff0000ff"},
        // One within the other.
        {"", "<g clip-path='url(#Window)'><g clip-path='url(#strip)'><use href='#two'/></g></g>",
         ""},
        {"", "<use href='#cut' clip-path='url(#Window)'/><use href='#cut'/>",
         "000000ff|0000ffff|000000ff"},
        {"", "<g clip-path='url(#share)'><use href='#two'/></g>", "ff0000ff|0000ffff"}};
    for (const auto& [page, content, paints] : cases) {
        const SvgFolder folder;
        folder.Save(QString("<svg %1>").arg(page) + shapes + content + "</svg>");
        EXPECT_EQ(PaintRecorder(*folder.Load()).m_paints.join('|').toStdString(), paints)
            << page << content;
    }
}

TEST(SvgReader, MasksOfOneBrightnessFadeWhatTheyAreFor) {
    // By default the brightness of the mask counts: white keeps the paint, #808080 halves it, and
    // white at an opacity of 0.4 leaves 66. With the type alpha, the black rectangle keeps
    // everything. Where the mask is of several brightnesses, no single factor would be right, so
    // the paint stays as it is.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"", "<rect width='9' height='9' fill='white'/>", "ff0000ff"},
        {"", "<rect width='9' height='9' fill='#808080'/>", "ff000080"},
        {"", "<g opacity='.4'><rect width='9' height='9' fill='white'/></g>", "ff000066"},
        {"style='mask-type: alpha'", "<rect width='9' height='9'/>", "ff0000ff"},
        {"", "<rect width='9' height='9' fill='white'/><rect width='2' height='9'/>", "ff0000ff"},
        {"",
         "<linearGradient id='g'><stop stop-color='white'/><stop offset='1' stop-color='black'/>"
         "</linearGradient><rect width='9' height='9' fill='url(#g)'/>",
         "ff0000ff"}};
    for (const auto& [attributes, mask, paint] : cases)
        EXPECT_EQ(PaintRecorder(*SvgFolder().Read(QString("<mask id='m' %1>%2</mask><g "
                                                          "mask='url(#m)'><rect width='5' "
                                                          "height='5' fill='red'/></g>")
                                                      .arg(attributes, mask)))
                      .m_paints.join('|')
                      .toStdString(),
                  paint)
            << attributes << mask;
}

TEST(SvgReader, ShapesAreCutAtTheBorderOfTheirClipPaths) {
    // The arms leave a gap from x = 3 to 6 above y = 7, and the frame a hole from 3 to 6 in both
    // directions. The frame states the rule for its hole itself, the second one gets it from the
    // group around. The line has no area, so nothing can be seen through it. The mask has a black
    // bar from x = 3 to 6.
    const QString paths = "<clipPath id='square'><rect width='10' height='10'/></clipPath>"
                          "<clipPath id='round'><circle r='10'/></clipPath>"
                          "<clipPath id='line'><path d='M0 0H9'/></clipPath>"
                          "<clipPath id='arms'><path d='M0 0H3V7H6V0H9V9H0Z'/></clipPath>"
                          "<clipPath id='frame'><path clip-rule='evenodd' "
                          "d='M0 0H9V9H0ZM3 3H6V6H3Z'/></clipPath>"
                          "<g clip-rule='evenodd'><clipPath id='frames'><path "
                          "d='M0 0H9V9H0ZM3 3H6V6H3Z'/></clipPath></g>"
                          "<mask id='number'><rect width='9' height='9' fill='white'/>"
                          "<rect x='3' width='3' height='9'/></mask>";
    // The paints, and the corners of the last shape.
    const struct {
        const char* content;
        const char* paints;
        // Just the last shape is measured, so each case ends with the one that matters. A line at
        // x = 4 through the frame, for example, leaves a piece from y = 0 to 3 and one from 6 to
        // 9, and the second is compared.
        sglVec3f min, max;
    } cases[] = {
        {"<g clip-path='url(#square)'><path d='M-9 2H5V20' fill='none' stroke='red'/></g>",
         "- ff0000ff 1",
         {0, 2, 0},
         {5, 10, 0}},
        // No stroke runs along the border.
        {"<rect clip-path='url(#square)' x='4' y='3' width='9' height='4' stroke='red'/>",
         "000000ff|- ff0000ff 1",
         {4, 3, 0},
         {10, 7, 0}},
        {"<g clip-path='url(#square)' stroke='red' fill='none'><rect x='-1' y='-1' width='20' "
         "height='20'/><path d='M2 -5V3H4V-5'/></g>",
         "- ff0000ff 1",
         {2, 0, 0},
         {4, 3, 0}},
        {"<g clip-path='url(#square)'><path transform='rotate(90)' d='M2 -20H4V20H2'/></g>",
         "000000ff",
         {0, 2, 0},
         {10, 4, 0}},
        {"<g clip-path='url(#round)'><rect width='1' height='99'/><rect x='8' y='8' width='1' "
         "height='1'/></g>",
         "000000ff",
         {0, 0, 0},
         {1, 10, 0}},
        {"<rect width='3' height='3'/><g clip-path='url(#line)'><rect width='9' height='9'/></g>",
         "000000ff",
         {0, 0, 0},
         {3, 3, 0}},
        // Between the arms, nothing is seen; a line goes through all pieces of the shape.
        {"<g clip-path='url(#arms)'><rect x='3' y='1' width='3' height='5'/></g><path "
         "clip-path='url(#arms)' d='M-9 8H19' fill='none' stroke='red'/>",
         "- ff0000ff 1",
         {0, 8, 0},
         {9, 8, 0}},
        {"<path clip-path='url(#frame)' d='M4 -9V19' fill='none' stroke='red'/>",
         "- ff0000ff 1|- ff0000ff 1",
         {4, 6, 0},
         {4, 9, 0}},
        {"<path clip-path='url(#frames)' d='M4 -9V19' fill='none' stroke='red'/>",
         "- ff0000ff 1|- ff0000ff 1",
         {4, 6, 0},
         {4, 9, 0}},
        // The number that stands on a line isn't struck out.
        {"<path mask='url(#number)' d='M0 5H9' fill='none' stroke='red'/>",
         "- ff0000ff 1|- ff0000ff 1",
         {6, 5, 0},
         {9, 5, 0}}};
    for (const auto& [content, paints, min, max] : cases) {
        const PaintRecorder recorder(*SvgFolder().Read(paths + content));
        EXPECT_EQ(recorder.m_paints.join('|').toStdString(), paints) << content;
        // A tolerance of 0.1 is needed, as a round clip path consists of short straight sides.
        EXPECT_TRUE(recorder.m_last.min.equals(min, 0.1) && recorder.m_last.max.equals(max, 0.1))
            << content << recorder.m_last.min << recorder.m_last.max;
    }
}

TEST(SvgReader, DrawingsInsideOthersFillTheirPlaces) {
    // The second rectangle lies beyond the viewBox of 200 by 100. It shows up in the box only
    // where the overflow is visible: 309 * 0.1 = 30.9.
    const QString shapes = "<rect width='200' height='100'/><rect x='300' width='9' height='9'/>";
    // A drawing is scaled evenly until it fits and is then centred. In the third case the place is
    // 96 by 192, so the scale is 0.48 and the content 48 high, with 72 left above it: 96 + 72 =
    // 168. With "none" it is stretched to fill the place, and with xMinYMax it stands at the
    // bottom. A symbol without a size takes that of the drawing around.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"<svg x='10' width='20' height='10' viewBox='0 0 200 100'>", "</svg>", "10,0 30,10"},
        {"<svg height='50%' viewBox='0 0 200 100'>", "</svg>", "0,0 100,50"},
        {"<svg y='1in' width='72pt' height='2in' viewBox='0 0 200 100'>", "</svg>", "0,168 96,216"},
        {"<svg width='20' height='20' viewBox='0 0 200 100' preserveAspectRatio='none'>", "</svg>",
         "0,0 20,20"},
        {"<svg width='20' height='20' viewBox='0 0 200 100' preserveAspectRatio='xMinYMax'>",
         "</svg>", "0,10 20,20"},
        {"<svg width='20' height='10' viewBox='0 0 200 100' overflow='visible'>", "</svg>",
         "0,0 30.9,10"},
        {"<symbol id='s' viewBox='0 0 200 100'>",
         "</symbol><use href='#s' transform='scale(2)' x='5' y='5' width='20' height='10'/>",
         "10,10 50,30"},
        {"<symbol id='s' viewBox='-100 -50 200 100'><g transform='translate(-100 -50)'>",
         "</g></symbol><use href='#s'/>", "0,25 100,75"}};
    for (const auto& [start, end, wanted] : cases) {
        const CLitBBox box = SvgFolder()
                                 .Read("<svg width='100' height='100' overflow='visible'>" +
                                       (start + shapes + end) + "</svg>")
                                 ->GetBound();
        EXPECT_EQ(DescribePoints(std::array{box.min, box.max}).toStdString(), wanted) << start;
    }
}

TEST(VectorImageManager, ADrawingIsReadAgainWhenItsStyleSheetWasCorrected) {
    const SvgFolder folder;
    const auto core = LitMake<CLitVornic>();
    CLitVectorImageManager& images = *core->GetVectorImageManager();
    const QString drawing = folder.Save(
        R"(<?xml-stylesheet href="look.css" type="text/css"?><svg><rect class='a'/></svg>)");
    for (const auto& [rules, paint, year] :
         {std::tuple{".a{fill:red}", "ff0000ff", 2100}, {".a{fill:blue}", "0000ffff", 2101}}) {
        QFile sheet(folder.Save(rules, "look.css"));
        ASSERT_TRUE(sheet.open(QFile::ReadWrite));
        // The times are set by hand, because two files saved right after each other could have the
        // same one and the change would go unnoticed. Closing comes before loading, so that the
        // file is complete by then.
        sheet.setFileTime(QDateTime(QDate(year, 1, 1), QTime()), QFile::FileModificationTime);
        sheet.close();
        EXPECT_EQ(PaintRecorder(*images.LoadImage(drawing)).m_paints, QStringList(paint));
    }
    // So it is when it was corrected itself, however old that is.
    QFile corrected(
        folder.Save(R"(<?xml-stylesheet href="look.css" type="text/css"?><svg><rect/></svg>)"));
    ASSERT_TRUE(corrected.open(QFile::ReadWrite));
    // The time is now much earlier than the one at which the drawing was loaded, so it isn't
    // enough for the manager to look for newer files; any other time has to count.
    corrected.setFileTime(QDateTime(QDate(2000, 1, 1), QTime()), QFile::FileModificationTime);
    corrected.close();
    EXPECT_EQ(PaintRecorder(*images.LoadImage(drawing)).m_paints, QStringList("000000ff"));
}

TEST(VectorImageManager, FilesAreReadOnceAndFailuresAreToldOnce) {
    const SvgFolder folder;
    const auto core = LitMake<CLitVornic>();
    CLitVectorImageManager& images = *core->GetVectorImageManager();
    ScriptedPrompts prompts;
    const QString path = folder.Save("<svg>\n<g>\n<rect></g></svg>", "a.SVG");
    EXPECT_FALSE(images.LoadImage(path));
    EXPECT_FALSE(images.LoadImage(folder.Save("", "empty.svg")));
    EXPECT_FALSE(images.LoadImage(folder.GetPath("missing.svg")));
    EXPECT_FALSE(images.LoadImage(path));
    // Four attempts but three messages: the second one for the same broken file returns null in
    // silence. The number is asserted first, as the entries are read right after.
    ASSERT_EQ(prompts.texts.size(), 3);
    EXPECT_TRUE(prompts.texts[0].startsWith("Error parsing XML (" + path));
    EXPECT_TRUE(prompts.texts[0].contains("line : 3\n"));
    EXPECT_EQ(prompts.texts[1], "Error loading SVG");

    // Makes the manager forget the failure, so that the file is read again after its correction.
    images.RemoveImage(path);
    folder.Save("<svg><rect/></svg>", "a.SVG");
    const LitRef<CLitVectorGroup> first(images.LoadImage(path));
    ASSERT_TRUE(first);
    // The same object comes back as long as the file is unchanged. The reference held here keeps
    // the group alive, so that the comparison is valid.
    EXPECT_EQ(images.LoadImage(path), first.get());
    const QDateTime written = QFileInfo(path).lastModified();
    folder.Save("<svg/>", "a.SVG");
    QFile corrected(path);
    ASSERT_TRUE(corrected.open(QFile::ReadWrite));
    // One second later than before, so that the change is noticed even if both versions were saved
    // within the same tick of the clock.
    ASSERT_TRUE(corrected.setFileTime(written.addSecs(1), QFile::FileModificationTime));
    EXPECT_TRUE(images.LoadImage(path)->GetChildren().empty());

    // A missing file of this kind gives an empty drawing and the compressed one gives null.
    // Neither adds a message.
    EXPECT_TRUE(images.LoadImage("missing.cgm")->GetChildren().empty());
    EXPECT_FALSE(images.LoadImage("a.svgz"));
    EXPECT_EQ(prompts.texts.size(), 3);
}
