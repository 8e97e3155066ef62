/*
 * Checks vector drawings that are dropped into a view, as widgets on the sheet and as panels in
 * the scene, by what ends up in the rendered pixels. DropDrawing brings either kind to the same
 * 200 by 100 pixels, so that one expectation can serve both. The tests then change the drawing
 * through properties, commands or simulated mouse moves, grab the picture with Look and usually
 * measure its green. Rounds of a test share one undo history and one view, so most take their
 * drawing back before the next begins. Tests about files compare the pictures before and after
 * reopening.
 */
#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/paper/panels/LitVectorImage3D.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "platform/SafeFile.h"
#include "tests/engine/paper/WidgetFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QSvgRenderer>

namespace {

/// 200 by 100 units away from the origin: an even-odd hole, an arc, curves and nested transforms.
constexpr char VECTOR_SAMPLE[] =
    R"svg(<svg xmlns="http://www.w3.org/2000/svg" viewBox="50 20 200 100">
<path d="M50 20h200v100h-200z M60 30h40v30h-40z" fill="#00ff00" fill-rule="evenodd"/>
<g transform="translate(150 70)"><g transform="rotate(30) scale(1.5)">
<path d="M-20 0A20 12 0 1 1 20 0C20 20 0 5 -5 22Q-25 20 -20 0z" fill="#0000ff"/></g></g>
<path d="M205 35L235 105" fill="none" stroke="#000000" stroke-width="3"/></svg>)svg";

// Adds drawing files in a temporary folder to the widget fixture, and a drop with known numbers.
// The sample's green outline fills its whole viewBox, so the bounds of the green pixels are the
// bounds of the drawing.
class VectorImage : public WidgetFixture {
protected:
    // Writing a name again replaces the file at the same path, which the tests of corrected files
    // rely on. The default text is the sample, whatever ending the name has.
    QString WriteFile(const QString& name, const QByteArray& text = VECTOR_SAMPLE) {
        platform::saveFile(m_drawings.filePath(name), text);
        return m_drawings.filePath(name);
    }

    /// Over the pixels from (200, 150) to (400, 250), without a margin.
    CLitActor& DropDrawing(bool onSheet) {
        // The file must exist before the drop, and here it does, as the argument is evaluated
        // first. The place that the drop chooses doesn't matter, because the size is set below,
        // and on the sheet the position too.
        CLitActor* const actor = DropFile(*m_viewport, {300, 200}, WriteFile("a.svg"), onSheet);
        Set<CLitPropUChar>(*actor, u"VectorImage.Scale", std::uint8_t(100));
        // In the 600 by 400 window a sheet unit covers two pixels and a scene unit 200, so 100
        // units on the sheet and 1 in the scene both give 200 pixels.
        Set<Real>(*actor, onSheet ? u"Widget.Width" : u"Panel.Width", onSheet ? 100.0f : 1);
        // The scale of lines is the shown width divided by the 200 units of the viewBox: 100 sheet
        // units / 200 = 0.5 for the widget, 200 pixels / 200 = 1 for the panel. Other values would
        // make the strokes too thick or too thin for the drawing.
        Set<Real>(*actor, u"VectorImage.Scale.Line", onSheet ? 0.5f : 1);
        if (onSheet) {
            // 100 and 75 sheet units are 200 and 150 pixels, the corner of PLACE. The panel needs
            // no such step, as it lies around the middle of the view.
            Set<Real>(*actor, u"Widget.Left", 100.0f);
            Set<Real>(*actor, u"Widget.Top", 75.0f);
        }
        // Comes after the last change, so that the neutral set is captured with the size and scale
        // from above and not with those of the drop.
        actor->CaptureNeutralSet();
        return *actor;
    }

    // Turns the properties of an object into text, so that two states can be compared as a whole
    // and a difference can be read in the failure message. WriteXml needs an element to write
    // into, hence the empty root.
    static std::string Describe(const CLitModifiable& object) {
        platform::XmlDocument document;
        document.parse(QByteArray("<Values/>"));
        object.CreatePropertySet()->WriteXml(document.documentElement());
        return document.toText().toStdString();
    }

    // Pixels that DropDrawing fills in a window of 600 by 400, one pixel for each unit of the
    // viewBox.
    static constexpr QRect PLACE{200, 150, 200, 100};
    // Deleted along with the fixture. AllThreeKindsSurviveAFileAndACopy deletes it earlier, to
    // show that the saved document doesn't need the source files.
    QTemporaryDir m_drawings;
};

// Takes Qt's own SVG renderer as the measure. The green channel of the expected picture is 255 in
// white and in the green fill but 0 in blue and black, so the comparison follows the transformed
// figure and the line. Differences up to 140 are let pass for smoothed edges, and up to 99 of the
// 20000 pixels may differ by more.
TEST_F(VectorImage, TheDrawingLooksAsInAnotherRendererOnTheSheetAndInTheScene) {
    QImage expected(PLACE.size(), QImage::Format_RGB32);
    expected.fill(Qt::white);
    QPainter painter(&expected);
    // Without a target rectangle the renderer fits the viewBox to the whole image, here 200 by 100
    // units on as many pixels.
    QSvgRenderer(QByteArray(VECTOR_SAMPLE)).render(&painter);
    painter.end();

    for (const bool onSheet : {true, false}) {
        SCOPED_TRACE(onSheet);
        DropDrawing(onSheet);
        // Cut to PLACE, so that x and y mean the same pixel in both images.
        const QImage seen = Look().copy(PLACE);
        int different = 0;
        for (int y = 0; y < seen.height(); ++y)
            for (int x = 0; x < seen.width(); ++x)
                different +=
                    std::abs(qGreen(seen.pixel(x, y)) - qGreen(expected.pixel(x, y))) > 140;
        EXPECT_LT(different, 100);
        // One step back must remove the drawing altogether, although DropDrawing has changed
        // several properties since the drop. It also clears the view for the second round.
        GetHistory().Undo();
        EXPECT_TRUE(FindGreen(Look()).isEmpty());
    }
}

// Both kinds keep the proportions of the viewBox, 76 by 38 pixels being 2 to 1. The panel is
// centred on the pointer at x = 300, the widget at 252 + 38 = 290.
TEST_F(VectorImage, DroppedFilesAppearAtThePointerAndOthersAreRefused) {
    const ScriptedPrompts prompts;
    for (const auto& [onSheet, place] :
         {std::pair{true, QRectF(252, 181, 76, 38)}, {false, QRectF(262, 181, 76, 38)}}) {
        // A missing file and XML that breaks off must give no actor at all, rather than an empty
        // one.
        EXPECT_FALSE(DropFile(*m_viewport, {300, 200}, "missing.svg", onSheet));
        EXPECT_FALSE(DropFile(*m_viewport, {300, 200}, WriteFile("b.svg", "<svg><g"), onSheet));
        // The ending in capitals must be recognized as well.
        ASSERT_TRUE(DropFile(*m_viewport, {300, 200}, WriteFile("a.SVG"), onSheet));
        EXPECT_TRUE(IsNear(FindGreen(Look()), place));
        // The next round measures the green of the whole view, which would otherwise still contain
        // this drawing.
        GetHistory().Undo();
    }
}

// A file is replaced under an unchanged path, so whatever was loaded from it before must not be
// shown again. This is tried for a drawing and a bitmap, on the sheet and in the scene, first by
// dropping the file again and then by choosing it again for an actor that already shows it.
TEST_F(VectorImage, AFileThatWasCorrectedAndDroppedOrChosenAgainShowsTheCorrection) {
    const QString drawing = m_drawings.filePath("a.svg"), picture = m_drawings.filePath("a.png");
    const auto write = [&](const QColor& color, int day) {
        // Replacing green by green leaves the sample as it is, so the one lambda writes both the
        // faulty and the corrected drawing.
        platform::saveFile(drawing,
                           QByteArray(VECTOR_SAMPLE).replace("#00ff00", color.name().toLatin1()));
        QImage image(20, 10, QImage::Format_RGB32);
        image.fill(color);
        EXPECT_TRUE(image.save(picture));
        for (const QString& path : {drawing, picture}) {
            QFile file(path);
            // Qt can set a file's time only while the file is open.
            EXPECT_TRUE(file.open(QFile::ReadWrite));
            // The rewrites follow each other so quickly that their real times might not differ.
            // Days set by hand make each version of a round distinguishable from the one before.
            file.setFileTime(QDateTime(QDate(2020, 1, day), QTime()), QFile::FileModificationTime);
        }
    };
    for (QString path : {drawing, picture})
        for (const bool onSheet : {true, false}) {
            SCOPED_TRACE(testing::Message() << path.toStdString() << onSheet);
            for (const auto& [color, day] : {std::pair{Qt::red, 1}, {Qt::green, 2}}) {
                write(color, day);
                ASSERT_TRUE(DropFile(*m_viewport, {300, 200}, path, onSheet));
                // Day 1 is the red version, in which nothing green may be seen, and day 2 the
                // green one.
                EXPECT_EQ(FindGreen(Look()).isEmpty(), day == 1);
                GetHistory().Undo();
            }
            // From here on the file changes while an actor shows it, and the drop isn't repeated.
            write(Qt::red, 3);
            CLitActor& shown = *DropFile(*m_viewport, {300, 200}, path, onSheet);
            EXPECT_TRUE(FindGreen(Look()).isEmpty());
            write(Qt::green, 4);
            // The call is made only for the bitmap, since the left side already decides the matter
            // for the drawing.
            EXPECT_TRUE(path == drawing || LitTakesPicture(*m_core, path));
            // The value equals the one that the actor has, yet setting it must read the file
            // again.
            Set<CLitPropPath>(
                shown, path == picture ? u"Texture.Map.Path" : u"VectorImage.Filepath", path);
            EXPECT_FALSE(FindGreen(Look()).isEmpty());
            GetHistory().Undo();
            GetHistory().Undo();
        }
}

// A missing file empties the widget silently, while a file of an unsupported type is reported with
// a message.
TEST_F(VectorImage, AFileThatIsNoDrawingLeavesTheWidgetEmpty) {
    ScriptedPrompts prompts;
    CLitActor& widget = DropDrawing(true);
    // Set up before the current folder changes, so that the former one comes back even when an
    // ASSERT leaves the test early.
    const auto restore = qScopeGuard([former = QDir::currentPath()] { QDir::setCurrent(former); });
    ASSERT_TRUE(QDir::setCurrent(m_drawings.path()));
    // The second name would be found from the current folder, since DropDrawing has written a.svg
    // there. It must count as missing all the same: a bare name isn't looked up in the folder that
    // happens to be current.
    for (const QString& missing : {m_drawings.filePath("missing.svg"), QString("a.svg")}) {
        Set<CLitPropPath>(widget, u"VectorImage.Filepath", missing);
        EXPECT_TRUE(prompts.texts.empty());
        EXPECT_TRUE(FindGreen(Look()).isEmpty());
    }
    // The text is the valid sample, so it is the ending that gets the file refused.
    Set<CLitPropPath>(widget, u"VectorImage.Filepath", WriteFile("a.cgm"));
    ASSERT_EQ(prompts.texts.size(), 1);
    EXPECT_EQ(prompts.texts[0], "This file type is not supported!");
}

// PLACE is 200 by 100 pixels around (300, 200). The inscribed circle has half the height as its
// radius, 50, and the circumscribed one half the diagonal: the root of 100² + 50² is 111.8.
TEST_F(VectorImage, CirclesSurroundTheRectangleOrFitIntoIt) {
    for (const bool onSheet : {true, false}) {
        CLitActor& actor = DropDrawing(onSheet);
        Set<CLitPropEnum>(actor, u"VectorImage.Shape", std::uint32_t(LIT_VECTOR_INSCRIBED));
        EXPECT_TRUE(IsNear(FindGreen(Look()), {250, 150, 100, 100}, 1.5)) << "the drawing is cut";
        // Without a drawing the background is what remains, and its green shows the circle itself,
        // also where it reaches beyond the rectangle.
        Set<CLitPropPath>(actor, u"VectorImage.Filepath", QString());
        Set<CLitPropColor>(actor, u"VectorImage.BackGround.Color", CLitColor(0, 255, 0));
        for (const auto& [shape, radius] :
             {std::pair{LIT_VECTOR_CIRCUMSCRIBED, 111.8}, {LIT_VECTOR_INSCRIBED, 50}}) {
            Set<CLitPropEnum>(actor, u"VectorImage.Shape", std::uint32_t(shape));
            EXPECT_TRUE(IsNear(FindGreen(Look()),
                               {300 - radius, 200 - radius, 2 * radius, 2 * radius}, 1.5));
        }
        GetHistory().Undo();
    }
}

// The part's middle is seen at 300 - 0.35 * 200 = 230 and 200 - 0.125 * 200 = 175, the middle of
// the sample's hole. The part is large enough to lie behind the corner point as well, so both
// points tell whether the drawing covers it.
TEST_F(VectorImage, PartsBesideACircleOrBehindAnOpenDrawingAreSeenAsSelected) {
    const auto part = AddMesh("Plate", -0.35f, 0.125f);
    CLitActor& drawing = DropDrawing(true);
    const QPoint corner(205, 155), hole(230, 175);
    const auto pick = [&](const QPoint& point) {
        return GetSelections().PickAt(GetSelections().GetPickArea(point));
    };
    // Compares one pixel before and after the part is selected. The empty selection at the end
    // restores the state that the next call takes as plain.
    const auto showsSelection = [&](const QPoint& point) {
        const QRgb plain = Look().pixel(point);
        GetSelections().Select(part.get());
        const bool differs = Look().pixel(point) != plain;
        GetSelections().Select(*LitValue<CLitSelection>());
        return differs;
    };
    // The drawing's background still fills the hole and hides the part.
    EXPECT_FALSE(showsSelection(hole));
    Set<CLitProp<bool>>(drawing, u"VectorImage.BackGround.Enable", false);
    EXPECT_TRUE(showsSelection(hole));
    EXPECT_FALSE(showsSelection(corner)) << "the drawing is there";

    // Drawn once more with nothing selected, so that the pick meets the present state of the view.
    Look();
    EXPECT_EQ(pick(corner), &drawing);
    Set<CLitPropEnum>(drawing, u"VectorImage.Shape", std::uint32_t(LIT_VECTOR_INSCRIBED));
    Look();
    // The corner is about 105 pixels from the middle and thus outside the inscribed circle of
    // radius 50, where the click must go through to the part.
    EXPECT_EQ(pick(corner), part.get());
    EXPECT_EQ(pick({300, 200}), &drawing);
}

// In the scene a panel grows around its middle, on the sheet away from the opposite corner. The
// fourth drag shows how a pointer off the diagonal counts: from the middle the corner is at (100,
// -50) and the pointer at (100, -110), so the factor is (100 * 100 + 50 * 110) / 12500 = 1.24. The
// last one passes the middle and ends at a smallest size instead of turning the panel over.
TEST_F(VectorImage, ResizingScalesTheLinesAndEachDragIsOneStepToUndo) {
    const struct {
        bool onSheet;
        QPoint from, to;
        QRectF place;
        // Expected scale of lines, the new width / 200: 150 sheet units give 0.75, 300 pixels in
        // the scene 1.5, and 9 pixels 0.045. Moving leaves it at 1.
        float lineScale;
    } drags[] = {{true, {400, 250}, {500, 300}, {200, 150, 300, 150}, 0.75f},
                 {false, {400, 150}, {450, 125}, {150, 125, 300, 150}, 1.5f},
                 {false, {300, 240}, {340, 260}, {240, 170, 200, 100}, 1},
                 {false, {400, 150}, {400, 90}, {176, 138, 248, 124}, 1.24f},
                 {false, {400, 150}, {250, 225}, {295, 198, 9, 5}, 0.045f}};
    for (const auto& drag : drags) {
        CLitActor& actor = DropDrawing(drag.onSheet);
        const auto& image = dynamic_cast<CLitDrawVectorImageBase&>(*actor.GetDrawables().front());
        const std::string before = Describe(actor);
        GetSelections().Select(&actor);
        // This point is green in the plain drawing, so it shows whether the selection is drawn
        // over it.
        EXPECT_FALSE(IsGreen(Look().pixel(210, 240))) << "the selection tints the corners too";
        Drag(drag.from, drag.to);
        EXPECT_NEAR(image.m_fLineScale, drag.lineScale, 0.02);
        // The selection tints the green, hence looser limits than for an unselected drawing.
        const QRectF seen =
            FindPixels(Look(), [](QRgb c) { return qGreen(c) > 180 && qBlue(c) + qRed(c) < 130; });
        EXPECT_TRUE(IsNear(seen, drag.place, 3));
        GetHistory().Undo();
        // Compares the full set of properties, so a scale of lines or a position that the step
        // forgets would be noticed.
        EXPECT_EQ(Describe(actor), before);
        // Takes back the drop too, or the next drag would start with two drawings in the view.
        while (GetHistory().CanUndo())
            GetHistory().Undo();
    }
}

// Halving the width, from 100 to 50 or from 1 to 0.5, must halve the scale of lines within the
// same command. One Undo then restores both, which the comparison of the property texts proves.
TEST_F(VectorImage, ATypedSizeScalesTheLinesInTheSameStep) {
    for (const bool onSheet : {true, false}) {
        CLitActor& actor = DropDrawing(onSheet);
        const auto& image = dynamic_cast<CLitDrawVectorImageBase&>(*actor.GetDrawables().front());
        const std::string before = Describe(actor);
        const float lineScale = image.m_fLineScale;
        const auto width = LitMake<Real>(onSheet ? u"Widget.Width" : u"Panel.Width");
        width->SetValue(onSheet ? 50.0f : 0.5f);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(&actor, width);
        GetHistory().PushCommand(command);
        EXPECT_NEAR(image.m_fLineScale, lineScale / 2, 0.01);
        GetHistory().Undo();
        EXPECT_EQ(Describe(actor), before);
    }
}

// While the lock is on, a new width or a file of other proportions also changes the height. Once
// the lock is off, the file has to carry that height itself, or the reopened drawing would have a
// different shape.
TEST_F(VectorImage, ADrawingKeepsItsShapeInTheFileOnceItsLockIsOff) {
    const QString square =
        WriteFile("b.svg", "<svg><rect width='9' height='9' fill='#0f0'/></svg>");
    for (const bool isOtherFile : {false, true}) {
        auto& drawing = dynamic_cast<CLitVectorImage&>(DropDrawing(true));
        const auto edit = [&]<class Property>(LitRef<Property> property, auto value) {
            property->SetValue(value);
            drawing.ChangeProperty(property, true);
        };
        if (isOtherFile)
            edit(LitMake<CLitPropPath>(u"VectorImage.Filepath"), square);
        else
            edit(LitMake<Real>(u"Widget.Width"), 150.0f);
        // Must come after the edit above, which needs the lock to be on.
        edit(LitMake<CLitProp<bool>>(u"VectorImage.KeepAspectRatio"), false);
        const QImage before = Look();
        ScriptedPrompts prompts;
        prompts.answers = {platform::PromptAnswer::No};
        SaveAtRestAndReopen();
        EXPECT_LT(CountDifferences(Look(), before), 30) << isOtherFile;
    }
}

// The height is changed freely while the lock is off. Then the shape becomes a circle, and a new
// width is typed although KeepAspectRatio is still off. The size that results from this must be
// the same after reopening.
TEST_F(VectorImage, ACircleLocksTheProportionsInTheFileToo) {
    for (const bool onSheet : {true, false}) {
        SCOPED_TRACE(onSheet);
        CLitActor& drawing = DropDrawing(onSheet);
        const auto edit = [&]<class Property>(LitRef<Property> property, auto value) {
            property->SetValue(value);
            const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
            command->GetMap().SetProperty(&drawing, property);
            GetHistory().PushCommand(command);
        };
        edit(LitMake<CLitProp<bool>>(u"VectorImage.KeepAspectRatio"), false);
        edit(LitMake<Real>(onSheet ? u"Widget.Height" : u"Panel.Height"), onSheet ? 80.0f : 0.8f);
        edit(LitMake<CLitPropEnum>(u"VectorImage.Shape"), std::uint32_t(LIT_VECTOR_CIRCUMSCRIBED));
        edit(LitMake<Real>(onSheet ? u"Widget.Width" : u"Panel.Width"), onSheet ? 90.0f : 0.9f);
        const QImage before = Look();
        SaveAtRestAndReopen();
        EXPECT_LT(CountDifferences(Look(), before), 30);
    }
}

// The frame is turned by 60 degrees about the vertical axis, (0.5, 0, 0.866) being its cosine and
// sine. As a billboard the panel still fills PLACE. Without that mode its lower left corner lies
// at (300, 200) and its 200 pixels of width shrink to 200 * 0.5 = 100.
TEST_F(VectorImage, BillboardsFaceTheCameraAndMayKeepTheirPixels) {
    auto& panel = dynamic_cast<CLitPanelBase&>(DropDrawing(false));
    panel.SetLocalFrame(CLitFrame({0, 0, 0}, {0.5f, 0, 0.866f}, {0, 1, 0}));
    EXPECT_TRUE(IsNear(FindGreen(Look()), PLACE));
    panel.SetBillboardMode(LIT_BILLBOARD_NONE);
    EXPECT_TRUE(IsNear(FindGreen(Look()), {300, 100, 100, 100}));

    panel.SetBillboardMode(LIT_BILLBOARD_SCREEN);
    m_window.resize(900, 600);
    // The window system may apply the new size later, so the test waits until the viewport has it.
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == QSize(900, 600); }));
    // The middle of the view moves by half of the added 300 and 200 pixels, while the size in
    // pixels stays.
    EXPECT_TRUE(IsNear(FindGreen(Look()), PLACE.translated(150, 100)));
}

// The lower left corner stays at (300, 200). The pointer ends 150 pixels to the right of it and
// above it, which on the panel turned by 60 degrees is 1.5 by 0.75 units: the proportions of 2 to
// 1 are kept although the picture looks square.
TEST_F(VectorImage, TheCornerOfAPanelThatIsSeenFromTheSideFollowsThePointer) {
    auto& panel = dynamic_cast<CLitPanelBase&>(DropDrawing(false));
    panel.SetLocalFrame(CLitFrame({0, 0, 0}, {0.5f, 0, 0.866f}, {0, 1, 0}));
    panel.SetBillboardMode(LIT_BILLBOARD_NONE);
    GetSelections().Select(&panel);
    Look();
    Drag({400, 100}, {450, 50});
    const QRectF seen =
        FindPixels(Look(), [](QRgb c) { return qGreen(c) > 180 && qBlue(c) + qRed(c) < 130; });
    EXPECT_TRUE(IsNear(seen, {300, 50, 150, 150}, 3));
}

// The panel lies almost flat below the eye and leads away from it, so its far corner nears the
// horizon as the pointer rises. Above the horizon the pointer no longer marks a sensible point of
// the panel's plane, and the last size must stay.
TEST_F(VectorImage, APanelThatLiesLikeAFloorKeepsItsSizeWhenItsCornerPassesTheHorizon) {
    auto& panel = dynamic_cast<CLitPanelBase&>(DropDrawing(false));
    panel.SetLocalFrame(CLitFrame({-0.5f, -0.9f, 0}, {1, 0, 0}, {0, 0.05f, -1}));
    panel.SetBillboardMode(LIT_BILLBOARD_NONE);
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    GetSelections().Select(&panel);
    Look();
    const QPoint corner = Seen(panel.FindAnchor(0));
    const auto getWidth = [&panel] { return panel.GetDrawPanel()->GetSize().width(); };
    Press(corner);
    // Still below the horizon: 25 pixels are enough to more than double the width of 1.
    MoveTo(corner - QPoint(0, 25));
    const double reached = getWidth();
    EXPECT_GT(reached, 2);
    Release(corner - QPoint(0, 200));
    EXPECT_NEAR(getWidth(), reached, 0.01);
}

// The picture is twice as wide as high. Each edit starts from the result of the one before: width
// 1 gives 1 by 0.5, height 1 then gives 2 by 1, and the square picture keeps the width and makes
// it 2 by 2.
TEST_F(VectorImage, AnImagePanelKeepsTheProportionsOfItsPicture) {
    const QString picture = WriteImage("a.bmp", Qt::green, Qt::blue);
    CLitActor* const panel = DropFile(*m_viewport, {300, 200}, picture, false);
    ASSERT_TRUE(panel);
    Set<CLitPropEnum>(*panel, u"Texture.Image.Fill.Mode", std::uint32_t(LIT_FILL_STRETCH));
    Set<CLitProp<bool>>(*panel, u"VectorImage.KeepAspectRatio", true);
    const auto& drawable = *dynamic_cast<CLitPanelBase&>(*panel).GetDrawPanel();
    const QSizeF former = drawable.GetSize();
    const auto width = LitMake<Real>(u"Panel.Width"), height = LitMake<Real>(u"Panel.Height");
    width->SetValue(1);
    height->SetValue(1);
    const auto square = LitMake<CLitPropPath>(u"Texture.Map.Path");
    square->SetValue(m_drawings.filePath("square.bmp"));
    // The file has to exist before the command that chooses it runs.
    ASSERT_TRUE(QImage(picture).copy(0, 0, 9, 9).save(square->GetValue()));
    const std::pair<LitRef<CLitProperty>, QSizeF> edits[] = {
        {width, {1, 0.5}}, {height, {2, 1}}, {square, {2, 2}}};
    for (const auto& [value, size] : edits) {
        const auto edit = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        edit->GetMap().SetProperty(panel, value);
        GetHistory().PushCommand(edit);
        EXPECT_EQ(drawable.GetSize(), size);
    }
    // One Undo for each command must lead back to the former size, including the lengths that were
    // only derived.
    for ([[maybe_unused]] const auto& edit : edits)
        GetHistory().Undo();
    EXPECT_EQ(drawable.GetSize(), former);
}

// A picture shown without deformation sets the height of its panel, here 1 by 1 becoming 1 by 0.5.
// Going on to the stretched mode must keep that height rather than return to the typed one, also
// after Undo, Redo and reopening.
TEST_F(VectorImage, AnImagePanelKeepsTheHeightThatItsPictureHasGivenIt) {
    CLitActor* const panel =
        DropFile(*m_viewport, {300, 200}, WriteImage("a.bmp", Qt::green, Qt::blue), false);
    ASSERT_TRUE(panel);
    Set<Real>(*panel, u"Panel.Width", 1.0f);
    Set<Real>(*panel, u"Panel.Height", 1.0f);
    panel->CaptureNeutralSet();
    for (const LitPanelFillMode mode : {LIT_FILL_NO_DEFORMATION, LIT_FILL_STRETCH}) {
        const auto value = LitMake<CLitPropEnum>(u"Texture.Image.Fill.Mode");
        value->SetValue(mode);
        const auto edit = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        edit->GetMap().SetProperty(panel, value);
        GetHistory().PushCommand(edit);
    }
    const auto& drawable = *dynamic_cast<CLitPanelBase&>(*panel).GetDrawPanel();
    EXPECT_EQ(drawable.GetSize(), QSizeF(1, 0.5));
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(drawable.GetSize(), QSizeF(1, 1));
    GetHistory().Redo();
    GetHistory().Redo();
    EXPECT_EQ(drawable.GetSize(), QSizeF(1, 0.5));

    SaveAtRestAndReopen();
    LitActorList actors;
    GetScene().GetAllActors(actors);
    // Searched for in the reopened scene, because the panel from above belongs to the former
    // document.
    const auto reopened = std::ranges::find_if(
        actors, [](CLitActor* actor) { return dynamic_cast<CLitPanel*>(actor) != nullptr; });
    ASSERT_NE(reopened, actors.end());
    EXPECT_EQ(dynamic_cast<CLitPanel&>(**reopened).GetDrawPanel()->GetSize(), QSizeF(1, 0.5));
}

// The panel covers (200, 100) to (400, 300) and the picture's upper half is green. Stretched, the
// green takes the upper 100 pixels. Repeated, it begins at the top and ends shortly before the
// bottom, where the last blue row lies. Undeformed, the picture is 100 pixels high and centred, so
// its green runs from 150 to 200.
TEST_F(VectorImage, AnImagePanelShowsItsPictureUprightInEachFillMode) {
    CLitActor* const panel =
        DropFile(*m_viewport, {300, 200}, WriteImage("a.bmp", Qt::green, Qt::blue), false);
    ASSERT_TRUE(panel);
    Set<Real>(*panel, u"Panel.Width", 1.0f);
    Set<Real>(*panel, u"Panel.Height", 1.0f);
    for (const auto& [mode, green] : {std::pair{LIT_FILL_STRETCH, QRectF(200, 100, 200, 100)},
                                      {LIT_FILL_REPEAT, QRectF(200, 100, 200, 190)},
                                      {LIT_FILL_NO_DEFORMATION, QRectF(200, 150, 200, 50)}}) {
        Set<CLitPropEnum>(*panel, u"Texture.Image.Fill.Mode", std::uint32_t(mode));
        EXPECT_TRUE(IsNear(FindGreen(Look()), green, 4));
    }
    EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea({300, 200})), panel);
}

// With axes of length 1e15 a pixel measures next to nothing in the panel's own units. Drawing the
// panel must not write a useless size or line scale back into its properties.
TEST_F(VectorImage, ADrawingWhosePixelsHaveNoLengthKeepsItsSize) {
    CLitActor& drawing = DropDrawing(false);
    constexpr float HUGE_SCALE = 1e15f;
    drawing.SetLocalFrame({{0, 0, 0}, {HUGE_SCALE, 0, 0}, {0, HUGE_SCALE, 0}});
    Set<Real>(drawing, u"Panel.Width", 2.0f);
    const std::string before = Describe(drawing);
    Look();
    EXPECT_EQ(Describe(drawing), before);
}

// The three kinds are the widget, the drawing in the scene and the image panel. They are moved
// apart and given values unlike the defaults, so that a property that is lost shows up in the text
// or in the picture.
TEST_F(VectorImage, AllThreeKindsSurviveAFileAndACopy) {
    CLitActor &widget = DropDrawing(true), &drawing = DropDrawing(false);
    Set<Real>(widget, u"Widget.Top", 5.0f);
    for (CLitActor* const actor : {&widget, &drawing}) {
        // Goes first, so that the heights set further down don't change the widths.
        Set<CLitProp<bool>>(*actor, u"VectorImage.KeepAspectRatio", false);
        Set<CLitPropUChar>(*actor, u"VectorImage.Scale", std::uint8_t(70));
        Set<Real>(*actor, u"VectorImage.Scale.Line", 2.0f);
        Set<CLitProp<bool>>(*actor, u"ActorCurve.Border", true);
    }
    Set<Real>(widget, u"Widget.Height", 30.0f);
    Set<Real>(drawing, u"Panel.Height", 0.8f);
    CLitActor& picture =
        *DropFile(*m_viewport, {300, 200}, WriteImage("a.bmp", Qt::green, Qt::blue), false);
    Set<Real>(picture, u"Panel.Width", 0.5f);
    Set<Real>(picture, u"Panel.Height", 0.3f);
    picture.SetLocalFrame(At(1));

    for (const CLitActor* const actor : {&widget, &drawing, &picture}) {
        // Copies are made without attaching geometry, and the static flag gets its former value
        // back at the end of each round.
        const QScopedValueRollback detached(CLitActor::s_bCloneAttachesGeometry, false);
        EXPECT_EQ(Describe(*LitClone(*actor)), Describe(*actor));
    }
    // Holds a reference to the present document, so that it isn't released while another takes its
    // place.
    const auto former = m_core;
    const QImage before = Look();
    SaveAndReopen();
    // From here on the pictures can come only from what was saved.
    m_drawings.remove();
    EXPECT_LT(CountDifferences(Look(), before), 30);
}

// The hole begins 10 units right of and below the corner of the viewBox and measures 40 by 30. At
// one pixel per unit from (200, 150) that is (210, 160) with the same size, for the widget and the
// panel alike.
TEST_F(VectorImage, VectorOutputLiesWhereTheImageIsSeen) {
    struct Polygons : CLitVectoWriter {
        void WriteContours(const std::vector<Contour>& contours, const LitVectoPaint&) override {
            // The hole is the second and last contour of the sample's first path.
            for (const sglVec3f& point : contours.back())
                m_hole << ToPoint(point);
        }
        QPolygonF m_hole;
    } onSheet, inScene;
    dynamic_cast<CLitVectorImage&>(DropDrawing(true))
        .GetDrawable()
        ->WriteVector(onSheet, *m_viewport, 1);
    const auto& panel = dynamic_cast<CLitPanelBase&>(DropDrawing(false));
    const LitCurrentRC current(m_viewport->GetRenderContext());
    ASSERT_TRUE(m_viewport->GetRenderer().SetupCameraProjection());
    CLitMatRender projector;
    // Has to happen between setting up the camera's projection and popping it, since the matrices
    // of the camera are gone afterwards.
    projector.Capture();
    CLitRenderer::PopProjectionAndModelView();
    panel.GetDrawPanel()->WriteVector(inScene, panel.GetWorldFrame(), *m_viewport, projector, 1);
    for (const Polygons* const output : {&onSheet, &inScene})
        EXPECT_TRUE(IsNear(output->m_hole.boundingRect(), {210, 160, 40, 30}));
}

} // namespace
