/*
 * Draws small scenes of boxes and judges the overlays on top of them by single pixels: hover,
 * selection, pulse, widgets, logo, tool tip and progress screen. The coordinates fit a scale of 50
 * pixels per unit with the origin at pixel (100, 50), so a box from -1 to 0 covers columns 50 to
 * 100. Redraw gives a fresh picture, while Grab takes the one that is there, which shows whether
 * an event or a destructor changed it by itself. Preferences live in a singleton, so tests that
 * change them put them back through scope guards.
 */
#include "engine/passes/overlays/LitOverlays.h"

#include "engine/passes/overlays/LitToolTip.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitIPaper.h"
#include "Fennix/property/LitPropEnum.h"
#include "platform/SafeFile.h"
#include "tests/engine/passes/PassesFixture.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

// Hues in degrees as QColor counts them, so that shading may change the brightness of a pixel
// without failing a test.
constexpr int HOVER_HUE = 120, SELECTION_HUE = 30, ASSEMBLY_HUE = 210;

using LitOverlaysTest = PassesFixture;

/// A flat square of one colour on the screen.
struct SquareWidget : CLitActor {
    SquareWidget(CLitVornic* core, int left, const CLitColor& color, int order, bool back)
        : CLitActor(core), m_nLeft(left), m_nOrder(order), m_color(color), m_bBack(back) {}
    std::uint32_t GetKinds() const override { return LIT_KIND_2D_OVERLAY; }
    std::int32_t GetOverlayOrder() const override { return m_nOrder; }
    bool IsBackground() const override { return m_bBack; }
    void DrawContent(CLitDC*) override {
        LitFlatDrawing(true).DrawRect(QRectF(m_nLeft, 40, 40, 20), m_color);
    }

    int m_nLeft, m_nOrder;
    CLitColor m_color;
    bool m_bBack;
};

/// Stands in the scene without being a part.
struct DrawnCurve : CLitActorMesh {
    using CLitActorMesh::CLitActorMesh;
    std::uint32_t GetKinds() const override { return LIT_KIND_PATH; }
};

// Replaces the clock by a field, so that a test sets the time between two steps instead of
// waiting.
struct ClockedProgressBar : CLitGLProgressBar {
    using CLitGLProgressBar::CLitGLProgressBar;
    std::int64_t GetTime() const override { return m_nNow; }
    std::int64_t m_nNow = 0;
};

} // namespace

TEST_F(LitOverlaysTest, HoverTintsOnlyWhatIsSeenOfThePartAndGoesWithoutATrace) {
    CLitPreferences::GetInstance().SetSelectionHiddenEdges(false);
    // The guard also runs when an assertion leaves the test early, so later tests find the setting
    // on again.
    const auto restore =
        qScopeGuard([] { CLitPreferences::GetInstance().SetSelectionHiddenEdges(true); });
    AddBox({-1.5f, -0.5f, -1}, {0, 0.5f, -0.8f});
    AddBox({-0.6f, -0.8f, 0}, {0.4f, 0.8f, 0.2f});
    const QImage before = Redraw();

    // Column 40 lies on the rear box (25 to 100) and left of the front one (70 to 120). Column 45
    // must therefore be tinted, while 85, where the front box covers the same part, must not
    // change.
    m_viewport->OnMouseMove({{40, 50}});
    const QImage hovered = Grab();
    EXPECT_TRUE(HasHue(hovered.pixelColor(45, 55), HOVER_HUE));
    EXPECT_EQ(before.pixel(85, 55), hovered.pixel(85, 55));

    // No Redraw here: leaving has to bring back the old picture by itself, down to the last pixel.
    m_viewport->OnMouseLeave();
    EXPECT_EQ(before, Grab());
}

TEST_F(LitOverlaysTest, AWindowInAPageHasASoftBorderThatItsPicturesLack) {
    GetRenderer().m_switches.m_bEmbedded = true;
    EXPECT_GT(Redraw().pixelColor(0, 50).red(), 200);
    EXPECT_EQ(m_viewport->ReadPicture()->ToImage().pixelColor(0, 50).red(), 0);
}

TEST_F(LitOverlaysTest, HighlightedPartsGlowAroundThemselvesOnly) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetToolTip(false);
    const auto restore = qScopeGuard([&] {
        preferences.SetHardwareSupportHighLightEffect(true);
        preferences.SetToolTip(true);
    });
    AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    const auto other = AddBox({0.4f, -0.5f, 0}, {1, 0.5f, 0.2f});
    Redraw();
    // The one under the pointer, then also that of the row in the bill of materials.
    for (const bool both : {false, true}) {
        if (both) GetSelections().SetBomRowObjects({other.get()});
        m_viewport->OnMouseMove({{75, 50}});
        // Both pictures are taken with the same pointer and selection, so the effect is their one
        // intended difference.
        preferences.SetHardwareSupportHighLightEffect(false);
        m_viewport->RedrawNow(LIT_REDRAW_REPAINT);
        const QImage plain = Grab();
        preferences.SetHardwareSupportHighLightEffect(true);
        m_viewport->RedrawNow(LIT_REDRAW_REPAINT);
        const QImage lit = Grab();
        // The boxes begin at row 25, so row 22 is three pixels above them. Column 75 belongs to
        // the part under the pointer, 135 to the other one, which may glow in the second pass but
        // not in the first.
        EXPECT_GT(lit.pixelColor(75, 22).green(), plain.pixelColor(75, 22).green() + 60);
        EXPECT_EQ(lit.pixelColor(135, 22).green() > plain.pixelColor(135, 22).green() + 60, both);
        // The insides of both boxes, one pixel in from their outlines, and the top 15 rows must
        // stay as they were: the glow neither covers a part nor spreads far.
        for (const QRect& same :
             {QRect(51, 26, 48, 48), QRect(121, 26, 28, 48), QRect(0, 0, 200, 15)})
            EXPECT_EQ(lit.copy(same), plain.copy(same)) << same.x();
    }
}

TEST_F(LitOverlaysTest, OnlyPartsHaveCornersUnderThePointer) {
    const auto part = AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    const auto curve = LitMake<DrawnCurve>(m_core.get());
    // Sharing the geode puts both actors at the same place, so the same pointer position hits
    // whichever of them is shown.
    curve->SetGeode(part->GetGeode());
    GetRoot().AddChild(curve.get());
    GetScene().AddActor(curve.get());
    GetManager().AddActorToVisibilitySet(curve.get());
    const auto hasCorners = [&](CLitActor& shown, CLitActor& hidden) {
        GetManager().SetActorVisibilityMode(&hidden, LIT_MODE_HIDDEN);
        GetManager().SetActorVisibilityMode(&shown, LIT_MODE_SHOWN);
        Redraw();
        m_viewport->OnMouseMove({{75, 50}});
        // Has to be an EXPECT: a fatal ASSERT returns without a value, which a lambda returning
        // bool can't do.
        EXPECT_EQ(&shown, GetSelections().GetHighlightedActor());
        const QImage picture = Grab();
        // Ends the highlight before the scan, which may return early, so the next call starts
        // without one.
        m_viewport->OnMouseLeave();
        for (int x = 0; x < WIDTH; ++x)
            for (int y = 0; y < HEIGHT; ++y)
                if (HasHue(picture.pixelColor(x, y), 0)) return true;
        return false;
    };
    EXPECT_TRUE(hasCorners(*part, *curve));
    EXPECT_FALSE(hasCorners(*curve, *part));
}

TEST_F(LitOverlaysTest, NothingStaysHighlightedWhenTheViewGetsAnotherSize) {
    const auto box = AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    Redraw();
    m_viewport->OnMouseMove({{75, 50}});
    // Without this check the last line would also pass if nothing had ever been highlighted.
    ASSERT_EQ(box.get(), GetSelections().GetHighlightedActor());
    m_viewport->OnSize(WIDTH / 2, HEIGHT / 2);
    EXPECT_EQ(nullptr, GetSelections().GetHighlightedActor());
}

TEST_F(LitOverlaysTest, SelectionShowsThroughOtherPartsAndIsStippledWhenLarge) {
    const auto hidden = AddBox({-1.5f, -0.5f, -1}, {0, 0.5f, -0.8f});
    AddBox({-0.6f, -0.8f, 0}, {0.4f, 0.8f, 0.2f});
    GetSelections().Select(hidden.get());
    QImage picture = Redraw();
    // Column 45 sees the rear box directly, 85 and 86 lie behind the front box. Two neighbours
    // with the hue show that a small selection is filled without gaps.
    for (const int x : {45, 85, 86})
        EXPECT_TRUE(HasHue(picture.pixelColor(x, 55), SELECTION_HUE)) << x;
    EXPECT_TRUE(IsGrey(picture.pixelColor(110, 55)));

    // Brings the scene to 2 + 127 = 129 parts. The new ones all lie in a corner, around columns 5
    // to 10 and rows 90 to 95, far from the sampled pixels.
    for (int i = 0; i < 127; ++i)
        AddBox({-1.9f, -0.9f, 0}, {-1.8f, -0.8f, 0.1f});
    GetSelections().SelectAll();
    picture = Redraw();
    // Exactly one of two neighbours may have the hue, which is how a stipple differs from a solid
    // fill and from no mark at all.
    EXPECT_NE(HasHue(picture.pixelColor(110, 55), SELECTION_HUE),
              HasHue(picture.pixelColor(111, 55), SELECTION_HUE));
}

TEST_F(LitOverlaysTest, SelectedPartsLookTheSameAfterTheirEdgesWereMeasured) {
    const auto box = AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    GetSelections().Select(box.get(), false);
    const QImage before = Redraw();
    std::vector<LitRef<CLitObject>> edges;
    box->GetRecognizedFeatures(edges);
    // Makes sure that edges were really found, as otherwise the comparison below would prove
    // nothing.
    ASSERT_FALSE(edges.empty());
    EXPECT_EQ(before, Redraw());
}

TEST_F(LitOverlaysTest, LargeSelectionShowsWhatPeeksOutBehindIt) {
    // A plate of many parts.
    for (int i = 0; i < 600; ++i) {
        // Gives 30 columns and 20 rows without gaps, over pixels 25 to 175 across and 25 to 75
        // down. Part 31, for example, begins at -1.4 and -0.45.
        const float left = -1.5f + 0.1f * float(i % 30), low = -0.5f + 0.05f * float(i / 30);
        AddBox({left, low, 0}, {left + 0.1f, low + 0.05f, 0.1f});
    }
    // These three lie behind the plate and stick out of it: the first two above row 25, the last
    // one to the right by just columns 175 to 180.
    AddBox({-1, 0.3f, -1}, {-0.5f, 0.9f, -0.9f});
    AddBox({0.5f, 0.6f, -1}, {0.6f, 0.8f, -0.9f});
    AddBox({1.4f, -0.1f, -1}, {1.6f, 0.1f, -0.9f});
    GetSelections().SelectAll();
    const QImage picture = Redraw();
    // The first point is on the plate, the others where each rear part peeks out. One of two
    // neighbours has to be marked at each.
    for (const QPoint point : {QPoint(100, 50), QPoint(62, 12), QPoint(127, 15), QPoint(177, 50)})
        EXPECT_NE(HasHue(picture.pixelColor(point), SELECTION_HUE),
                  HasHue(picture.pixelColor(point + QPoint(1, 0)), SELECTION_HUE))
            << point.x();
}

TEST_F(LitOverlaysTest, HintsAtHiddenPartsDontAddUp) {
    std::vector<LitRef<CLitActorMesh>> parts;
    for (int i = 0; i < 5; ++i) {
        const float depth = -0.3f * float(i);
        // The first box covers columns 25 to 125, the four behind it just 75 to 125. Column 55
        // thus has one layer and column 110 five, yet both must end up in the same colour.
        parts.push_back(AddBox({i ? -0.5f : -1.5f, -0.5f, depth - 0.1f}, {0.5f, 0.5f, depth}));
    }
    GetSelections().SelectAll();
    // Hidden after the selection was made, so the parts are selected but no longer drawn as
    // themselves.
    for (const auto& part : parts)
        GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_HIDDEN);
    const QImage picture = Redraw();
    EXPECT_TRUE(HasHue(picture.pixelColor(55, 60), SELECTION_HUE));
    EXPECT_EQ(picture.pixelColor(55, 60), picture.pixelColor(110, 60));
}

TEST_F(LitOverlaysTest, SelectedAssemblyMarksItsShownPartsAndFramesTheView) {
    const auto part = AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    const auto hidden = AddBox({0.2f, -0.5f, 0}, {1, 0.5f, 0.2f});
    const auto assembly = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(assembly.get());
    for (const auto& each : {part, hidden}) {
        // Leaves the root before joining the assembly, so that no part hangs in the tree twice.
        GetRoot().RemoveChild(each.get());
        assembly->AddChild(each.get());
    }
    hidden->SetVisibilityMode(LIT_MODE_HIDDEN);
    GetSelections().Select(assembly.get(), true);
    const QImage picture = Redraw();
    const auto isMarked = [&picture](int x) {
        return HasHue(picture.pixelColor(x, 55), ASSEMBLY_HUE);
    };
    // Either pixel will do, since a stippled mark may skip one of them. For the hidden part
    // neither may be marked.
    EXPECT_TRUE(isMarked(70) || isMarked(71));
    EXPECT_FALSE(isMarked(130) || isMarked(131));
    EXPECT_TRUE(HasHue(picture.pixelColor(100, HEIGHT - 2), ASSEMBLY_HUE));
}

TEST_F(LitOverlaysTest, PulsingPartBlinksInItsColor) {
    const auto part = AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    GetSelections().GetPulsingActors().Add(part, 1'000'000);
    const QColor pulse(part->GetPulseColor().m_nRed, part->GetPulseColor().m_nGreen,
                       part->GetPulseColor().m_nBlue);
    for (const bool on : {true, false}) {
        const QImage picture = Redraw();
        // While the pulse is on, just one of two neighbours is grey. While it is off, both must be
        // alike. TogglePulse at the end of each pass switches to the other phase.
        EXPECT_EQ(on, IsGrey(picture.pixelColor(70, 55)) != IsGrey(picture.pixelColor(71, 55)))
            << pulse.name().toStdString();
        GetSelections().TogglePulse();
    }
}

TEST_F(LitOverlaysTest, WidgetsLieBeforeOrBehindTheSceneInTheirOrder) {
    AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
    const CLitColor red(255, 0, 0), green(0, 255, 0), blue(0, 0, 255);
    // Added out of order on purpose. At column 95 green (80 to 120, order 2) must cover red (90 to
    // 130, order 1) although red came later. Blue (30 to 70) shows at 40, but at 60 the box covers
    // it.
    for (const auto& widget : {LitMake<SquareWidget>(m_core.get(), 80, green, 2, false),
                               LitMake<SquareWidget>(m_core.get(), 90, red, 1, false),
                               LitMake<SquareWidget>(m_core.get(), 30, blue, 3, true)})
        GetScene().AddActor(widget.get());
    const QImage picture = Redraw();
    EXPECT_EQ(QColor(Qt::blue), picture.pixelColor(40, 50));
    EXPECT_TRUE(IsGrey(picture.pixelColor(60, 50)));
    EXPECT_EQ(QColor(Qt::green), picture.pixelColor(95, 50));
    EXPECT_EQ(QColor(Qt::red), picture.pixelColor(125, 50));
}

TEST_F(LitOverlaysTest, LogoStandsInTheCornerOfWhatIsShownAndFadesUpwards) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto restore =
        qScopeGuard([&, shown = preferences.GetShowPaper()] { preferences.SetShowPaper(shown); });
    const QTemporaryDir folder;
    QImage logo(40, 20, QImage::Format_RGB32);
    logo.fill(Qt::red);
    GetManager().SetBkLogo(true);
    for (const auto& [name, hasSheet] : {std::pair("logo.bmp", true), {"logo.png", false}}) {
        SCOPED_TRACE(name);
        preferences.SetShowPaper(hasSheet);
        const QString path = folder.filePath(name);
        ASSERT_TRUE(logo.save(path));
        GetManager().SetBkLogoPath(path);
        const QImage picture = Redraw();
        // With a sheet the logo sticks to the right edge of the paper, otherwise to that of the
        // window.
        const int right =
            hasSheet ? int(m_viewport->GetPaper()->GetPaperExtent(*m_viewport).right()) : WIDTH;
        // The logo is 40 wide and 20 high, so right - 20 is its middle and right - 50 lies beside
        // it. Two rows from the bottom it is nearly full red, near its top it has almost faded
        // into the black.
        EXPECT_GT(picture.pixelColor(right - 20, HEIGHT - 2).red(), 200);
        EXPECT_LT(picture.pixelColor(right - 20, HEIGHT - 18).red(), 100);
        EXPECT_EQ(QColor(Qt::black), picture.pixelColor(right - 50, HEIGHT - 2));
        // The next one must be drawn anew.
        GetManager().SetBkLogoPath({});
        EXPECT_EQ(QColor(Qt::black), Redraw().pixelColor(right - 20, HEIGHT - 2));
    }
}

TEST_F(LitOverlaysTest, ALogoWhoseFileComesOrIsReplacedIsInTheNextPicture) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("logo.png");
    GetManager().SetBkLogo(true);
    // Set before the file exists: a missing logo leaves the corner black and must not stop a later
    // one from appearing.
    GetManager().SetBkLogoPath(path);
    const QPoint corner(WIDTH - 20, HEIGHT - 2);
    EXPECT_EQ(QColor(Qt::black), Redraw().pixelColor(corner));
    // Half written
    platform::saveFile(path, "\x89PNG");
    EXPECT_EQ(QColor(Qt::black), Redraw().pixelColor(corner));
    QDateTime written = QDateTime::currentDateTime();
    for (const Qt::GlobalColor color : {Qt::red, Qt::blue}) {
        QImage logo(40, 20, QImage::Format_RGB32);
        logo.fill(color);
        ASSERT_TRUE(logo.save(path));
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Each pass puts the time two seconds further on. Both logos have the same path and size
        // and may be saved within one tick of the file system's clock, so their times could
        // otherwise be equal.
        ASSERT_TRUE(file.setFileTime(written = written.addSecs(2), QFile::FileModificationTime));
        file.close();
        EXPECT_TRUE(HasHue(Redraw().pixelColor(corner), QColor(color).hsvHue()));
    }
    // Saved as it is shown.
    CLitIOManager& files = *m_core->GetIOManager();
    files.SetChosenFile(path);
    // With the file gone from the disk, the blue image found below can only come from what was
    // kept of it.
    ASSERT_TRUE(QFile::remove(path));
    files.RestoreFiles();
    EXPECT_EQ(QImage(files.FindResourceFile(path)).pixelColor(0, 0), QColor(Qt::blue));
}

TEST_F(LitOverlaysTest, ALogoLiesBesideItsDocumentAndNotWhereTheProgramWasStarted) {
    const QTemporaryDir folder, start;
    // Both folders have a logo of the same name, so the colour tells which one the relative path
    // led to: red beside the document, blue in the current directory.
    for (const auto& [place, color] : {std::pair(&folder, Qt::red), {&start, Qt::blue}}) {
        QImage logo(40, 20, QImage::Format_RGB32);
        logo.fill(color);
        ASSERT_TRUE(logo.save(place->filePath("logo.png")));
    }
    // Declared after the temporary folders and so destroyed before them: the process has left the
    // start folder by the time it is deleted.
    const auto restore = qScopeGuard([former = QDir::currentPath()] { QDir::setCurrent(former); });
    ASSERT_TRUE(QDir::setCurrent(start.path()));
    m_core->SetDocumentPath(folder.filePath("a.vrkXml"));
    GetManager().SetBkLogo(true);
    GetManager().SetBkLogoPath("logo.png");
    EXPECT_TRUE(HasHue(Redraw().pixelColor(WIDTH - 20, HEIGHT - 2), QColor(Qt::red).hsvHue()));
}

TEST_F(LitOverlaysTest, InterferencesAreColoredWhereOnePartIsInsideTheOther) {
    // The thin bar covers columns 25 to 100 and the thick box 70 to 120, and in depth the bar runs
    // inside the box. Column 85 is in both and gets coloured, 45 and 110 are in one each and stay
    // grey.
    const auto thin = AddBox({-1.5f, -0.3f, -0.1f}, {0, 0.3f, 0.1f});
    AddBox({-0.6f, -0.8f, -0.5f}, {0.4f, 0.8f, 0.5f});
    CLitSet<CLitActor> actors;
    actors.Add(thin.get());
    GetRenderer().SetHighlightSet(actors);
    GetRenderer().m_bHighlightSetOn = GetRenderer().m_switches.m_bBasicPass = true;
    const QImage picture = Redraw();
    EXPECT_FALSE(IsGrey(picture.pixelColor(85, 50)));
    EXPECT_TRUE(IsGrey(picture.pixelColor(45, 50)));
    EXPECT_TRUE(IsGrey(picture.pixelColor(110, 50)));
}

TEST_F(LitOverlaysTest, IdentityColorsNameTheNearestPickablePart) {
    // Puts 300 parts before the ones tested, more than the 256 values that one 8-bit channel can
    // tell apart.
    for (int i = 0; i < 300; ++i)
        AddBox({-1.9f, -0.9f, 0}, {-1.8f, -0.8f, 0.1f});
    const auto back = AddBox({-1.5f, -0.5f, -1}, {0.5f, 0.5f, -0.8f});
    const auto front = AddBox({-0.6f, -0.8f, 0}, {-0.2f, 0.8f, 0.2f});
    AddBox({0, -0.8f, 0}, {1, 0.8f, 0.2f})->SetPickable(false);
    Redraw();

    // Must outlive the buffer, which is declared after it and so released while the context is
    // still current. The error query at the end needs the context too.
    const LitCurrentRC current(m_viewport->GetRenderContext());
    CLitGLFrameBuffer buffer(*m_viewport->GetRenderContext());
    ASSERT_TRUE(buffer.Create(WIDTH, HEIGHT, LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH));
    CLitPickColors& picks = CLitOverlays::Of(GetRenderer()).GetPickColors();
    picks.Render(buffer);
    // At 110 the box in front is not pickable, so the part behind it answers. At 140 there is
    // nothing else, 190 is empty, and WIDTH is just outside the buffer.
    const std::pair<int, CLitSensor*> cases[] = {{40, back.get()},  {80, front.get()},
                                                 {110, back.get()}, {140, nullptr},
                                                 {190, nullptr},    {WIDTH, nullptr}};
    for (const auto& [x, expected] : cases)
        EXPECT_EQ(expected, picks.PickSensorAt({x, 50})) << x;
    EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
}

TEST_F(LitOverlaysTest, StatisticsFollowTheScene) {
    CLitPreferences::GetInstance().SetStatsDisplay(true);
    const auto restore = qScopeGuard([] { CLitPreferences::GetInstance().SetStatsDisplay(false); });
    // A box has six sides of two triangles each, so the second one, at the same place, raises the
    // count from 12 to 24.
    for (const char* const triangles : {"12 Tris", "24 Tris"}) {
        AddBox({-1, -0.5f, 0}, {0, 0.5f, 0.2f});
        Redraw();
        EXPECT_TRUE(m_viewport->GetStatisticsText().contains(triangles))
            << m_viewport->GetStatisticsText().toStdString();
    }
}

TEST_F(LitOverlaysTest, ToolTipStaysInsideOfTheViewUntilTheNextPicture) {
    const QImage before = Redraw();
    const QColor bubble(255, 255, 225);
    // Anchored 10 pixels from the right edge, too near for the text, so the tip has to move left
    // and still keep its colour off the last column.
    CLitToolTip("Two\nlines").Draw(*m_viewport, {WIDTH - 10, 20});
    const QImage picture = Grab();
    EXPECT_EQ(bubble, picture.pixelColor(WIDTH - 5, 4));
    EXPECT_NE(bubble, picture.pixelColor(WIDTH - 1, 4));
    EXPECT_EQ(before, Redraw());

    // Long ones are wrapped, and begin inside of it even if there is no room for all.
    for (const int words : {12, 200}) {
        CLitToolTip(QString("word ").repeated(words)).Draw(*m_viewport, {WIDTH / 2, HEIGHT / 2});
        const QImage tip = Grab();
        // Asked for at half height, the tip must have moved up to be seen in row 4. Column 1 stays
        // free of it in all rows.
        EXPECT_EQ(bubble, tip.pixelColor(WIDTH / 2, 4)) << words;
        for (int y = 0; y < HEIGHT; ++y)
            EXPECT_NE(bubble, tip.pixelColor(1, y)) << words;
    }
}

TEST_F(LitOverlaysTest, ProgressScreenSkipsSmallAndHastyStepsButNeverTheEnd) {
    const QImage before = Redraw();
    {
        ClockedProgressBar bar(m_viewport.get());
        // After the draw at time 0, 0.33 is too small a step and 0.50 at 300 comes too soon, but
        // the same 0.50 passes at 450. A fraction of 7 counts as the end and is drawn just 1
        // later. The 1 at 900 adds nothing and is skipped.
        const std::tuple<int, float, bool> steps[] = {{0, 0.30f, true},    {250, 0.33f, false},
                                                      {300, 0.50f, false}, {450, 0.50f, true},
                                                      {451, 7, true},      {900, 1, false}};
        for (const auto& [time, fraction, drawn] : steps) {
            bar.m_nNow = time;
            EXPECT_EQ(drawn, bar.Draw(fraction)) << time;
        }
        const QImage screen = Grab();
        EXPECT_EQ(QColor(Qt::white), screen.pixelColor(2, 2));
        EXPECT_TRUE(HasHue(screen.pixelColor(14, 49), 23));
    }
    // The bar has gone out of scope, and that alone must have brought the former picture back.
    EXPECT_EQ(before, Grab());
}
