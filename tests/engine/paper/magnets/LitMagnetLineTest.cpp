/*
 * Puts a magnet line on a sheet and checks what it does to nearby panels, how it is drawn and how
 * its ends are dragged. Panels obey the line only after InstallAligner, so a test that leaves the
 * call out sees a line without effect. GetCenter draws a frame before it reads a panel's place,
 * which lets a test change the line and ask for the result at once.
 */
#include "engine/paper/magnets/LitActorMagnetLine.h"
#include "engine/paper/magnets/LitMagnetAligner.h"
#include "engine/viewport/LitDC.h"
#include "tests/engine/paper/WidgetFixture.h"

#include <GL/gl.h>

namespace {

class MagnetLine : public WidgetFixture {
protected:
    /// From pixel (100, 200) to (500, 200).
    LitRef<CLitActorMagnetLine> AddLine() {
        const auto line = AddWidget<CLitActorMagnetLine, CLitDrawMagnetLine>();
        // One unit of the sheet is two pixels here, so 50, 100 and 250 become 100, 200 and 500.
        line->SetPointA({50, 100, 0});
        line->SetPointB({250, 100, 0});
        line->CaptureNeutralSet();
        return line;
    }
    void InstallAligner() { m_core->SetManager<CLitMagnetAligner>(LitMake<CLitMagnetAligner>()); }
    /// After the next frame.
    QPoint GetCenter(const CLit2dWidgetPanel& panel) {
        m_viewport->RedrawNow();
        return panel.GetScreenRect().center().toPoint();
    }
};

TEST_F(MagnetLine, ThePlayerKeepsALineButNeitherShowsNorObeysIt) {
    const auto panel = AddPanel({130, 185, 40, 40});
    const QImage without = Look();
    const auto line = AddLine();
    line->SetAlignmentMode(LIT_SPACING_CUSTOM);
    EXPECT_TRUE(Look() == without);
    EXPECT_FALSE(GetSelections().PickAt(GetSelections().GetPickArea({300, 200})));
    // The rectangle holds the whole line as well as the panel, yet only the panel counts.
    EXPECT_EQ(GetSelections().CollectInRectangle({90, 150, 420, 100}).size(), 1u);

    const auto former = m_core;
    SaveAndReopen();
    ASSERT_EQ(GetScene().GetMagneticLines().size(), 1u);
    const auto& read = dynamic_cast<CLitActorMagnetLine&>(*GetScene().GetMagneticLines().front());
    EXPECT_EQ(read.GetScreenLine(), QLineF(100, 200, 500, 200));
    EXPECT_EQ(read.GetAlignmentMode(), LIT_SPACING_CUSTOM);
}

TEST_F(MagnetLine, NearPanelsAreSpreadOrProjectedAndMoveWithTheLineInOneStep) {
    InstallAligner();
    // The centres of left and right are 5 pixels off the line, far is 130 above it, and beyond is
    // level with it but 40 past its end. Right is added first to show that spreading goes by
    // place, not by order of creation.
    const auto right = AddPanel({400, 185, 40, 40}), left = AddPanel({110, 175, 40, 40});
    const auto far = AddPanel({280, 50, 40, 40}), beyond = AddPanel({520, 180, 40, 40});
    const auto line = AddLine();
    line->SetAlignmentMode(LIT_SPACING_CUSTOM);
    // Custom spacing only projects: x stays 130 and y goes from 195 to 200.
    EXPECT_EQ(GetCenter(*left), QPoint(130, 200));
    line->SetAlignmentMode(LIT_SPACING_UNIFORM);
    // Two panels divide the 400 pixels into thirds, so their centres come to 100 + 133 and 100 +
    // 267.
    EXPECT_EQ(GetCenter(*left), QPoint(233, 200));
    EXPECT_EQ(GetCenter(*right), QPoint(367, 200));
    EXPECT_EQ(GetCenter(*far), QPoint(300, 70));
    EXPECT_EQ(GetCenter(*beyond), QPoint(540, 200));

    // The line can't be grabbed here, but goes along with a selection.
    LitValue<CLitSelection> both;
    both->Add(line.get());
    both->Add(far.get());
    GetSelections().Select(*both);
    Drag({300, 70}, {300, 130});
    EXPECT_EQ(line->GetScreenLine(), QLineF(100, 260, 500, 260));
    EXPECT_EQ(GetCenter(*left), QPoint(233, 260));
    GetHistory().Undo();
    EXPECT_EQ(line->GetScreenLine(), QLineF(100, 200, 500, 200));
    EXPECT_EQ(GetCenter(*left), QPoint(233, 200));

    Press({233, 200});
    MoveTo({233, 330});
    // A frame is drawn while the button is still down, with the panel 130 pixels off the line. The
    // other panel then has the line to itself and goes to its middle, 300.
    m_viewport->RedrawNow();
    Release({233, 330});
    EXPECT_EQ(GetCenter(*left), QPoint(233, 330));
    EXPECT_EQ(GetCenter(*right), QPoint(300, 200));
}

TEST_F(MagnetLine, ADraggedLineShowsItsExtensionsAndItsHalo) {
    CLitDrawMagnetLine& drawable = *AddLine()->GetDrawMagnetLine();
    const auto marks = [&](const QRect& area) {
        const LitCurrentRC current(m_viewport->GetRenderContext());
        CLitDC::GetCurrent().Assign(m_viewport->GetRenderer().GetDC());
        glClearColor(1, 1, 1, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        drawable.Draw(CLitDC::GetCurrent());
        std::vector<std::uint32_t> pixels(std::size_t(area.width() * area.height()));
        // OpenGL counts rows from the bottom, so the lowest row of the area is given first. Four
        // bytes a pixel leave no padding between rows.
        glReadPixels(area.x(), SIZE.height() - 1 - area.bottom(), area.width(), area.height(),
                     GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        return std::ranges::any_of(pixels, [](std::uint32_t pixel) { return (pixel & 255) < 240; });
    };
    // The line runs at y 200 from x 100, so the second area lies before its start and the third
    // just below it.
    const QRect onLine(280, 199, 20, 2), beyond(20, 199, 20, 2), beside(280, 202, 20, 2);
    EXPECT_TRUE(marks(onLine) && !marks(beyond) && !marks(beside));
    drawable.m_bActive = true;
    EXPECT_TRUE(marks(beyond) && marks(beside));
}

TEST_F(MagnetLine, AnEndSnapsOrSlides) {
    const auto line = AddLine();
    // Nearly level, upright and diagonal lines snap about the end that stays: (400, 106) seen from
    // (500, 200) becomes (400, 100). At 300 by 100 pixels nothing snaps, and sliding keeps the
    // line's direction.
    const struct {
        LitMagnetLineHandle handle;
        QPoint to;
        QLineF expected;
    } cases[] = {{LIT_HANDLE_END_B, {400, 208}, {100, 200, 400, 200}},
                 {LIT_HANDLE_END_B, {106, 60}, {100, 200, 100, 60}},
                 {LIT_HANDLE_END_A, {400, 106}, {400, 100, 500, 200}},
                 {LIT_HANDLE_END_A, {200, 100}, {200, 100, 500, 200}},
                 {LIT_HANDLE_SLIDE_B, {300, 50}, {100, 200, 300, 200}}};
    for (const auto& drag : cases) {
        SCOPED_TRACE(&drag - cases);
        // The drag works on a copy of the anchor, which carries the new place to the line when the
        // drag ends.
        const LitRef<CLitAnchor> handle = LitClone(*line->FindAnchor(drag.handle));
        line->OnAnchorDragStart(handle.get());
        handle->SetOrigin(ToVector(drag.to));
        line->OnAnchorDragEnd(handle.get());
        EXPECT_TRUE(IsNear({line->GetScreenLine().p1(), line->GetScreenLine().p2()},
                           {drag.expected.p1(), drag.expected.p2()}, 0.01));
        GetHistory().Undo();
        // The last two numbers are width and height, so this is the line from (100, 200) to (500,
        // 200).
        EXPECT_TRUE(IsNear({line->GetScreenLine().p1(), line->GetScreenLine().p2()},
                           {100, 200, 400, 0}, 0.01));
    }
}

} // namespace
