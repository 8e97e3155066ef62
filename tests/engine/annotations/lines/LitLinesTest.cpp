/*
 * Checks how lines are stippled, split into strips, stored and drawn, along with their arrowheads,
 * motifs, icons and tolerance symbols. The first tests work on drawables alone. Those on
 * LinesOnScreen put marks into a window and mostly photograph it, then measure red pixels or look
 * at single ones. Sizes on the sheet are converted through the window's height, which stands for
 * 210 millimetres, and places in the model through Pixel or UNIT. Many tests change one object
 * step by step between photographs, so their steps can't be reordered.
 */
#include "engine/annotations/lines/LitActorComposite.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/annotations/lines/LitToleranceSymbols.h"
#include "engine/annotations/redlines/LitRedline.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/passes/images/LitRendererHighResolution.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitDrawIcon.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitDC.h"
#include "tests/engine/annotations/MarkFixture.h"

// A stipple has 16 bits, each drawn as many pixels long as the factor. A list of odd length is run
// through twice: "8 4 4" becomes 8 4 4 8 4 4, 32 pixels in all, hence factor 2 and runs of 4 2 2 4
// 2 2 bits, which is 0x30CF. A total of 44 gives 44 / 16 = 2.75, rounded to factor 3. Short lists
// are stretched to fill the bits. Lists without numbers, or with only zeros, give a solid line.
TEST(LineStyle, DashListsBecomeStipples) {
    struct Case {
        const char* m_text;
        const char* m_read;
        std::uint16_t m_nPattern;
        int m_nFactor;
    };
    // The lowest bit is the start of the line.
    for (const Case& c : {Case{"8 8", "8.0 8.0", 0x00FF, 1},
                          {"32;32", "32.0 32.0", 0x00FF, 4},
                          {"1_1", "1.0 1.0", 0x3333, 1},
                          {"8", "8.0", 0x00FF, 1},
                          {"2.25", "2.25", 0x0F0F, 1},
                          {"8 4 4", "8.0 4.0 4.0", 0x30CF, 2},
                          {"x, ,", "", 0xFFFF, 1},
                          {"0 0", "0.0 0.0", 0xFFFF, 1},
                          {"20 8 2 8", "20.0 8.0 2.0 8.0", 0x08FF, 2},
                          {"20 2 20 2", "20.0 2.0 20.0 2.0", 0x7F7F, 3},
                          {"4, 2;1-1_x", "4.0 2.0 1.0 1.0", 0x30FF, 1}}) {
        CLitDrawLineStippleStyle stroke;
        // The text handed back holds just the numbers that were understood. Blanks, commas,
        // semicolons, underscores and hyphens separate them, so "1-1" is two numbers and not a
        // negative one.
        EXPECT_EQ(stroke.SetDashText(c.m_text), c.m_read);
        std::uint16_t pattern = 0;
        std::int32_t factor = 0;
        stroke.GetGLStipple(pattern, factor, 1);
        EXPECT_EQ(pattern, c.m_nPattern) << c.m_text;
        EXPECT_EQ(factor, c.m_nFactor) << c.m_text;
    }
}

// Four points make three segments, or one each in two strips of two. With the counts 3, 9 and -1
// the first strip takes three points and is closed by a third segment; the one point left for the
// second makes no segment, nor does the negative count. Smoothing turns each side into ten
// segments: 30 for three open sides, 40 for four closed ones.
TEST(Polyline, StripsAreSplitSmoothedAndClosed) {
    struct Case {
        std::vector<std::int32_t> m_counts;
        bool m_bSmooth, m_bClose;
        std::vector<std::size_t> m_segments;
    };
    for (const Case& c : {Case{{2}, false, false, {3}},
                          {{2, 2}, false, false, {1, 1}},
                          {{3, 9, -1}, false, true, {3, 0, 0}},
                          {{}, true, false, {30}},
                          {{}, true, true, {40}}}) {
        const auto line = LitMake<CLitDrawPolyline>();
        line->SetPoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
        line->m_vStripCounts = c.m_counts;
        line->m_bSmooth = c.m_bSmooth;
        line->m_bClose = c.m_bClose;
        CLitDrawComponent::Segments segments;
        line->Vectorize(segments, {}, nullptr);
        std::vector<std::size_t> counts;
        for (const auto& [key, strip] : segments)
            counts.push_back(strip.size());
        EXPECT_EQ(counts, c.m_segments);
    }
}

TEST(Polyline, ReadsWhatItWroteAndNoMoreThanAFileHolds) {
    const auto written = LitMake<CLitDrawPolyline>();
    // Compared exactly after reading, so the text has to carry enough digits for 0.1f and 1e-9f to
    // come back as the same floats.
    written->SetPoints({{0.1f, 0, 0}, {1, 1e-9f, 0}, {1, 1, -7}, {2, 2, 2}});
    written->m_vStripCounts = {2, 2};
    platform::XmlDocument document;
    document.parse(QByteArray("<Actor/>"));
    written->SaveXML(document.documentElement(), nullptr);
    const platform::XmlElement element = document.documentElement().child("CLitDrawPolyline");
    const auto read = LitMake<CLitDrawPolyline>();
    read->ReadXml(element);
    EXPECT_EQ(read->m_vPoints, written->m_vPoints);
    EXPECT_EQ(read->m_vStripCounts, written->m_vStripCounts);

    // Three points remain, but the counts 2 and 2 need four. They are dropped and the points are
    // kept.
    XmlSetAttribute(element.child("points"), "size", 3);
    read->ReadXml(element);
    EXPECT_EQ(read->m_vPoints.size(), 3u);
    EXPECT_TRUE(read->m_vStripCounts.empty()) << "the counts exceed the points";
    // Here the size promises more than the four points written, and no point is taken.
    XmlSetAttribute(element.child("points"), "size", 5);
    read->ReadXml(element);
    EXPECT_TRUE(read->m_vPoints.empty());

    // In this form each point is an element whose name carries its number. The points are ordered
    // by that number, not by their place in the text, and the gap at 1 is closed. The huge size
    // must not decide how much memory is taken.
    document.parse(QByteArray(R"(<Old><points size="2000000000">
        <pt2 X="2" Y="0" Z="0"/><pt0 X="1" Y="0" Z="0"/></points></Old>)"));
    read->ReadXml(document.documentElement());
    EXPECT_TRUE(AreNear(read->m_vPoints, {{1, 0, 0}, {2, 0, 0}}));
}

TEST(ToleranceSymbols, LieInTheUnitSquare) {
    // Runs one past both ends of the valid codes 1 to 25, among which 19 has no symbol.
    for (std::int32_t code = -1; code <= 26; ++code) {
        const LitRef<CLitDrawPolyline> symbol = CreateSymbolDrawable(code);
        ASSERT_EQ(bool(symbol), code >= 1 && code <= 25 && code != 19) << code;
        if (!symbol) continue;
        const CLitBBox box = symbol->getBound();
        // A lower corner inside the square and an upper corner within its limits enclose the
        // outline. The extra 0.001 allows for rounding.
        EXPECT_TRUE(CLitBBox({-0.501f, -0.501f, 0}, {0.501f, 0.501f, 0}).Contains(box.min) &&
                    box.max.x <= 0.501f && box.max.y <= 0.501f)
            << code;
    }
}

class LinesOnScreen : public MarkFixture {
protected:
    /// Red, placed at the origin.
    CLitDrawPolyline& AddLine(std::vector<sglVec3f> points) {
        CLitDrawPolyline& line = *GetPolylineDrawable(*AddMark<CLitRedline>({{}}));
        line.SetPoints(std::move(points));
        return line;
    }
    /// A line of which only the arrowhead at the origin shows.
    void AddArrowhead(float millimetres = 20) {
        CLitDrawPolyline& line = AddLine({{-1, 0, 0}, {0, 0, 0}});
        // Motifs replace the stroke, and the only shape chosen here draws nothing, so the line
        // itself disappears and red pixels come from the arrowhead alone.
        line.m_motifs = {true, {LIT_END_NONE}};
        line.m_pLineStyle->m_nEndShape = LIT_END_BOLD_ARROW;
        line.m_pLineStyle->m_fShapeSize = millimetres;
    }
    // Heights are in device pixels: at 420 the head should be 4 * 420 / 210 = 8 pixels wide, at
    // 630 it should be 12. The window itself is resized in logical pixels, so at ratio 2 the first
    // height is 210 there.
    void ExpectFourMillimetresInTwoWindows(int pixelRatio) {
        ASSERT_EQ(m_viewport->GetPixelRatio(), pixelRatio);
        AddArrowhead(4);
        for (const int height : {420, 630}) {
            m_window.resize(QSize(1000, height) / pixelRatio);
            // The fixture's window passes on its size without the ratio.
            const int logical = height / pixelRatio;
            ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize().height() == logical; }));
            // Has to come after the wait, or the window's own event would replace this size with
            // the logical one.
            m_viewport->OnSize(1000, height);
            EXPECT_NEAR(FindRed(Photograph()).width(), 4.0 * height / 210, 1) << height;
        }
    }
};

// The zoom changes between the first two cases and the height in the third. Only the height may
// matter: 20 millimetres are about 29 pixels at 300 and 60 at 630.
TEST_F(LinesOnScreen, AnArrowheadKeepsItsSizeOnTheSheet) {
    AddArrowhead();
    for (const auto& [height, unitsShown] : {std::pair{300, 2.0f}, {300, 7.0f}, {630, 2.0f}}) {
        // Twice as wide as high, so the middle column, where the tip at the origin lies, has the
        // same number as the height. The check of the right edge relies on it.
        m_window.resize(2 * height, height);
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize().height() == height; }));
        m_viewport->GetCamera()->SetOrthoSizeAndApply(unitsShown, 1, 20);
        // The sheet is A4 on its side.
        const double length = 20.0 * height / 210;
        const QRect head = FindRed(Photograph());
        EXPECT_NEAR(head.width(), length, 2);
        EXPECT_NEAR(head.height(), length, 2);
        EXPECT_NEAR(head.right(), height, 2);
    }
}

TEST_F(LinesOnScreen, TheUsualArrowheadIsFourMillimetresAtEitherPixelRatio) {
    const auto measure = [this] {
        ExpectFourMillimetresInTwoWindows(2);
        // Failed expectations in the child process don't reach the parent, so the exit code
        // carries them: 0 when there were none.
        std::_Exit(HasFailure());
    };
    // Only a program that starts anew can be given another screen.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Set before the child starts, because it inherits the environment and Qt reads the factor at
    // startup. It is removed afterwards so that later processes don't get it.
    qputenv("QT_SCALE_FACTOR", "2");
    EXPECT_EXIT(measure(), testing::ExitedWithCode(0), "");
    qunsetenv("QT_SCALE_FACTOR");
    // This process already has its window at ratio 1, which the variable no longer changes.
    ExpectFourMillimetresInTwoWindows(1);
}

TEST_F(LinesOnScreen, AnArrowheadGrowsWithALargeImage) {
    AddArrowhead();
    const QRect onScreen = FindRed(Photograph());
    const LitRef<CLitBufferColor> image =
        CLitRendererHighResolution(*m_viewport, QRectF({}, m_viewport->GetSize()))
            .Render(m_viewport->GetSize() * 3, *LitMake<CLitImageProperties>(), 24);
    ASSERT_TRUE(image);
    // The image has three times the pixels each way, so the head must take up the same share of it
    // and not the same number of pixels.
    EXPECT_NEAR(FindRed(image->ToImage()).width(), 3 * onScreen.width(), 5);
}

// The part covers the line at x = 0.3 but not at x = -0.5. Each step changes one flag on top of
// the last: in front of everything the line is red at both places, with depth it vanishes behind
// the part, and with the back line it shows green there and stays red in the open.
TEST_F(LinesOnScreen, TheBackLineShowsWhatGeometryHides) {
    AddPart(1);
    CLitDrawPolyline& line = AddLine({{-1, 0.2f, 0}, {0.6f, 0.2f, 0}});
    // Three pixels wide, so that the pixel in the middle has the pure colour and can be compared
    // exactly.
    line.m_pLineStyle->m_pLineStroke->m_fWidth = 3;
    *line.m_pLineStyle->m_pBackLineStroke = {{0, 255, 0}, 3};
    const QPoint hidden = Pixel({0.3f, 0.2f, 0}), open = Pixel({-0.5f, 0.2f, 0});
    EXPECT_TRUE(IsReddish(Photograph().pixelColor(hidden)));
    line.m_bAlwaysInFront = false;
    EXPECT_FALSE(IsReddish(Photograph().pixelColor(hidden)));
    line.m_bBackLine = true;
    const QImage image = Photograph();
    EXPECT_EQ(image.pixelColor(hidden), QColor(0, 255, 0));
    EXPECT_EQ(image.pixelColor(open), QColor(255, 0, 0));
}

TEST_F(LinesOnScreen, MotifsKeepTheirRhythmAndTheirNumberStaysSmall) {
    const LitMotifs::View view{m_viewport->GetRenderer().GetFrameMatrices(), {}, 1, false};
    // Motifs of size 60 without spacing stand 60 pixels apart, counted from the start of the line.
    // It begins at -400, so the first two, at -400 and -340, lie left of the window's edge at -300
    // and are left out. The next are at -280 and -220; the fifth has 240 pixels behind it, 190 to
    // the corner and 50 upwards, hence (-210, 50). The omitted ones still count for the shapes, so
    // the first visible one is again a 1.
    LitMotifs motifs{true, {1, 5}, 60, 0};
    // From 100 pixels left of the window, around a corner.
    const std::vector<sglVec3f> corner{{-2 - 100.0f / UNIT, 0, 0}, {-1.4f, 0, 0}, {-1.4f, 0.5f, 0}};
    // Without perspective the eye may as well be behind the line.
    for (const float eye : {-5.0f, 10.0f}) {
        m_viewport->GetCamera()->SetFrame(At(0, 0, eye));
        m_viewport->GetCamera()->SetNearFar(-20, 20);
        // A frame is drawn so that the renderer's matrices belong to the camera set just above.
        Photograph();
        std::vector<sglVec3f> places;
        std::vector<std::int32_t> shapes;
        for (const LitMotifs::Placed& motif : motifs.Place(corner, view)) {
            places.push_back(motif.m_frame.GetOrigin() * UNIT);
            shapes.push_back(motif.m_nShape);
        }
        EXPECT_TRUE(AreNear(places, {{-280, 0, 0}, {-220, 0, 0}, {-210, 50, 0}}, 0.1)) << eye;
        EXPECT_EQ(shapes, (std::vector{1, 5, 1})) << eye;
    }

    // Sizes and spacings that add up to nothing, to less than nothing (5 - 9 = -4) or to no number
    // would give no advance along the line, and the long lines would need billions of motifs.
    // Place has to end with a bounded number in each case.
    for (const auto& [size, spacing, reach] : {std::array{0.0f, 0.0f, 1.0f},
                                               {5, -1, 1},
                                               {5, -9, 1},
                                               {1, 0, 1e9f},
                                               {1, 0, 1e37f},
                                               {NAN, 0, 1}}) {
        motifs = {true, {1}, size, spacing};
        const std::vector<sglVec3f> points{{-reach, 0, 0}, {reach, 0, 0}};
        EXPECT_LE(motifs.Place(points, view).size(), 1000u);
    }
}

// The viewer stands at the origin and looks along negative z, with the line passing beside him.
// Only the end behind him differs between the two lines, at z = 1 or z = 9, and it must not
// influence the motifs in front, whichever end the line starts from.
TEST_F(LinesOnScreen, MotifsStayBeforeAViewerWhoHasPassedTheOtherEnd) {
    const LitMotifs::View view{m_viewport->GetRenderer().GetFrameMatrices(), {}, 1, false};
    const LitMotifs motifs{true, {1, 5, 2}, 10, 0};
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    m_viewport->GetCamera()->SetFrame(At(0, 0, 0));
    m_viewport->GetCamera()->SetNearFar(0.1, 20);
    Photograph();
    for (const bool isReversed : {false, true}) {
        SCOPED_TRACE(isReversed);
        std::vector<std::vector<sglVec3f>> places(2);
        std::vector<std::vector<std::int32_t>> shapes(2);
        for (const int i : {0, 1}) {
            std::vector<sglVec3f> points{{0.5f, 0, -9}, {0.5f, 0, i ? 9.0f : 1.0f}};
            if (isReversed) std::ranges::reverse(points);
            for (const LitMotifs::Placed& motif : motifs.Place(points, view)) {
                const sglVec3f place = motif.m_frame.GetOrigin();
                EXPECT_LT(place.z, 0);
                // The place serves as its own expected z, so this checks only that the motif lies
                // on the line.
                EXPECT_TRUE(AreNear({place}, {{0.5f, 0, place.z}}, 0.001));
                places[i].push_back(place);
                shapes[i].push_back(motif.m_nShape);
            }
        }
        // Two empty lists would also be equal, so there must be some motifs to compare.
        EXPECT_GT(places[0].size(), 5u);
        // They don't run along the line while he moves.
        EXPECT_TRUE(AreNear(places[0], places[1], 0.01));
        EXPECT_EQ(shapes[0], shapes[1]);
    }
}

TEST_F(LinesOnScreen, MotifsFollowTheLineAsItIsDrawn) {
    Photograph();
    const LitMotifs::View view{m_viewport->GetRenderer().GetFrameMatrices(), {}, 1, false};
    struct Case {
        const char* m_name;
        std::vector<std::int32_t> m_counts;
        bool m_bSmooth, m_bClose;
        /// Where there are motifs, and where there are none.
        sglVec3f m_on, m_off;
    };
    // The points form a U that is open at the top. Closing adds the top edge, and two strips of
    // two leave just the sides. Smoothing lifts the middle of the top edge from 0.5 to 0.625,
    // which is what a Catmull-Rom curve gives: (0.5 + 4.5 + 4.5 + 0.5) / 16.
    for (const Case& c : {Case{"open", {}, false, false, {0, -0.5f, 0}, {0, 0.5f, 0}},
                          {"closed", {}, false, true, {0, 0.5f, 0}, {0, 0, 0}},
                          {"smooth", {}, true, true, {0, 0.625f, 0}, {0, 0.5f, 0}},
                          {"two strips", {2, 2}, false, false, {-0.5f, 0, 0}, {0, -0.5f, 0}}}) {
        CLitDrawPolyline& line =
            AddLine({{-0.5f, 0.5f, 0}, {-0.5f, -0.5f, 0}, {0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}});
        line.m_vStripCounts = c.m_counts;
        line.m_bSmooth = c.m_bSmooth;
        line.m_bClose = c.m_bClose;
        line.m_motifs = {true, {LIT_END_ROUND}, 5};
        const auto motifs = line.PlaceMotifs(false, line.BuildStrips(), view);
        const auto isAt = [&](const sglVec3f& place) {
            // Within five pixels counts as being there, since the places asked for needn't be the
            // centre of a motif.
            return std::ranges::any_of(motifs, [&](const LitMotifs::Placed& motif) {
                return motif.m_frame.GetOrigin().distance(place) * UNIT < 5;
            });
        };
        EXPECT_TRUE(isAt(c.m_on)) << c.m_name;
        EXPECT_FALSE(isAt(c.m_off)) << c.m_name;
    }
}

TEST_F(LinesOnScreen, ALineWhoseMotifsNobodyHasChosenKeepsItsStroke) {
    CLitDrawPolyline& line = AddLine({{-1, 0, 0}, {1, 0, 0}});
    const QRect stroke = FindRed(Photograph());
    // Enabled but with an empty list of shapes, which must leave the stroke just as it was.
    line.m_motifs.m_bEnabled = true;
    EXPECT_EQ(FindRed(Photograph()), stroke);
    line.m_motifs.m_vShapes = {LIT_END_ROUND};
    EXPECT_GT(FindRed(Photograph()).height(), stroke.height());
}

TEST_F(LinesOnScreen, AnIconKeepsItsPixelsAndFacesTheViewer) {
    QTemporaryDir folder;
    QImage bitmap(8, 8, QImage::Format_RGB32);
    bitmap.fill(Qt::red);
    bitmap.save(folder.filePath("icon.bmp"));
    const auto holder = AddMark<CLitActorComposite, CLitDrawIcon>({});
    // Turns the holder out of the plane of the screen; the icon would be distorted or vanish if it
    // followed this frame.
    holder->SetLocalFrame(CLitFrame({}, {0, 0, 1}, {0, 1, 0}));
    auto& icon = dynamic_cast<CLitDrawIcon&>(*holder->GetDrawables().front());
    // Without lighting the red of the bitmap reaches the screen unchanged, so FindRed can
    // recognise it.
    icon.setStatelets(0, {LightingStatelet(false)});
    EXPECT_FALSE(icon.SetTextureByName(m_viewport.get(), folder.filePath("none.bmp"), true));
    ASSERT_TRUE(icon.SetTextureByName(m_viewport.get(), folder.filePath("icon.bmp"), true));
    // Stretches the width alone: 8 * 4 = 32 pixels across, while the height stays at 8.
    icon.m_fWidth *= 4;
    EXPECT_EQ(FindRed(Photograph()).size(), QSize(32, 8));
}

TEST_F(LinesOnScreen, AHandleMayBeAnIcon) {
    const auto mark = AddMark<CLitRedline>({{}});
    mark->FindAnchor(0)->m_nShape = LIT_ANCHOR_ICON;
    m_core->GetSelectionManager()->Select(mark.get());
    const QImage image = Photograph();
    // Thirteen pixels right of the anchor and above it the icon is still white, at nineteen it has
    // ended, which bounds its size from both sides. The mark has to be selected for its handles to
    // show.
    EXPECT_EQ(image.pixelColor(Pixel({}) + QPoint(13, -13)), Qt::white);
    EXPECT_NE(image.pixelColor(Pixel({}) + QPoint(19, -13)), Qt::white);
}

TEST_F(LinesOnScreen, ACompositeCopiesWritesAndOffersItsComponents) {
    const auto composite = AddMark<CLitActorComposite>({});
    CLitDrawPolyline& line = *GetPolylineDrawable(*composite);
    line.m_bEnabled = true;
    // The component has a location of its own, so its points from (0, 0, 0) to (1, 0, 0) reach up
    // to (1, 1, 0) in the composite.
    line.m_location.Translate({0, 1, 0});
    line.SetPoints({{0, 0, 0}, {1, 0, 0}});
    composite->AddComponent(&line);
    EXPECT_TRUE(AreNear({composite->GetBound().max}, {{1, 1, 0}}));
    // The bound has been asked for already, so adding a point must make the composite compute it
    // anew.
    line.AddPoint(3, 0, 0);
    EXPECT_TRUE(AreNear({composite->GetBound().max}, {{3, 1, 0}}));

    std::vector<FramedComponent> framed;
    const LitRef<CLitActorComposite> copy = LitClone(*composite);
    copy->GetFramedComponents(framed);
    ASSERT_EQ(framed.size(), 1u);
    // The copy owns a component of its own, at the same location; with a shared one, changes to
    // the copy would show in the original.
    EXPECT_NE(framed[0].m_pComponent.get(), &line);
    EXPECT_EQ(framed[0].m_frame.GetOrigin(), (sglVec3f{0, 1, 0}));
    EXPECT_TRUE(ListKeys(*copy).contains("DrawPolyline.Pattern"));

    platform::XmlDocument document;
    document.parse(QByteArray("<Group/>"));
    EXPECT_TRUE(copy->WriteXml(document.documentElement(), nullptr).child("CLitDrawPolyline"));
    std::vector<LitRef<CLitObject>> features;
    copy->GetRecognizedFeatures(features);
    EXPECT_FALSE(features.empty());
}
