/*
 * Draws red strokes with the mouse on photos, frames and parts, and checks whom they belong to and
 * what becomes of them when that owner is moved, hidden, copied or deleted. Draw switches the
 * redline mode on for a single drag and hands back the stroke from the scene, while FindRed
 * measures in the rendered image what can be seen of it. A selected photo takes its strokes and
 * labels along through the clipboard, whereas a stroke copied alone needs its photo to be there.
 */
#include "engine/paper/redlines/LitRedline2d.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/views/LitUICommands.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

class Redline2d : public WidgetFixture {
protected:
    // Returns null if the drag left no stroke, so callers must check. Both class names are asked
    // for, and a CLitRedline2d is preferred where there is one; tests that draw repeatedly must
    // undo the former stroke first.
    CLitRedline* Draw(const QPoint& from, const QPoint& to) {
        Look();
        GetSelections().SetRedlineMode(true);
        Drag(from, to);
        GetSelections().SetRedlineMode(false);
        LitActorList strokes;
        GetScene().GetActorsByClassName(QStringLiteral("CLitRedline"), strokes);
        GetScene().GetActorsByClassName(QStringLiteral("CLitRedline2d"), strokes);
        return strokes.empty() ? nullptr : dynamic_cast<CLitRedline*>(strokes.back());
    }
    QRect FindRed() {
        return FindPixels(Look(),
                          [](QRgb c) { return qRed(c) > 200 && qGreen(c) + qBlue(c) < 99; });
    }
    /// 100 by 80 pixels that show a frame alone.
    LitRef<CLit2dWidgetPanel> AddFrame(const QPoint& corner) {
        const auto image = AddImage({corner, QSizeF(100, 80)});
        // Shown at twice its size, the border of 4 pixels is 8 wide on the screen, and the rest is
        // fully transparent.
        QImage frame(50, 40, QImage::Format_ARGB32);
        frame.fill(Qt::blue);
        for (int y = 4; y < 36; ++y)
            for (int x = 4; x < 46; ++x)
                frame.setPixel(x, y, 0);
        EXPECT_TRUE(frame.save(m_folder.filePath("frame.png")));
        Set<CLitPropPath>(*image, u"Texture.Map.Path", m_folder.filePath("frame.png"));
        image->CaptureNeutralSet();
        return image;
    }

private:
    QTemporaryDir m_folder;
};

TEST_F(Redline2d, AStrokeOnAPhotoLiesOverItAndGoesWithIt) {
    const auto photo = AddImage({100, 100, 200, 100});
    const CLitRedline* const stroke = Draw({150, 120}, {250, 180});
    ASSERT_TRUE(stroke);
    EXPECT_TRUE(IsNear(FindRed(), {150, 120, 100, 60}, 3));
    Drag({150, 120}, {170, 130});
    // The anchor holds the shift as a fraction of the photo: 20 of 200 pixels and 10 of 100 are
    // both 0.1. An undrawn shift is zero, wherever the stroke begins.
    EXPECT_EQ(stroke->FindAnchor(0)->GetOrigin(), sglVec3f(0.1f, 0.1f, 0));
    GetHistory().Undo();
    EXPECT_EQ(stroke->FindAnchor(0)->GetOrigin(), sglVec3f());

    GetSelections().SetSelection(CLitSelection());
    MoveTo({590, 390});
    photo->MoveBy({100, 50}, m_viewport.get());
    EXPECT_TRUE(IsNear(FindRed(), {250, 170, 100, 60}, 3));
    photo->SetPixelRect({100, 100, 400, 200}, m_viewport.get());
    // The photo has doubled in size, and so have the stroke's distance from its corner, from (50,
    // 20) to (100, 40), and the stroke itself.
    EXPECT_TRUE(IsNear(FindRed(), {200, 140, 200, 120}, 3));

    Set<CLitPropUChar>(*photo, u"Actor.Alpha", std::uint8_t(0));
    EXPECT_TRUE(FindRed().isEmpty());
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({photo.get()});
    // The stroke is not among the actors to delete but leaves the scene with its photo, and one
    // undo brings back both.
    EXPECT_FALSE(stroke->GetParent());
    GetHistory().Undo();
    EXPECT_TRUE(stroke->GetParent());
}

TEST_F(Redline2d, StrokesAndLabelsAreCopiedCutAndPastedWithTheirPhoto) {
    const auto photo = AddImage({100, 100, 200, 100});
    const CLitRedline* const stroke = Draw({150, 120}, {250, 180});
    ASSERT_TRUE(stroke);
    const auto label = AddText<CLitTextMultiplePoints>("Seal", photo.get(), {0.1f, 0, 0});
    // The dots at the ends of other leaders are red as well.
    Set<CLitPropEnum>(*label, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_MODEL));
    GetSelections().Select(photo.get());
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    // The photo, its stroke and its label, though the photo alone was selected.
    EXPECT_EQ(GetSelections().GetSelection()->GetCount(), 3);
    GetHistory().Undo();

    GetSelections().Select(photo.get());
    ASSERT_TRUE(GetSelections().Cut());
    EXPECT_FALSE(stroke->GetParent());
    EXPECT_FALSE(label->GetParent());
    GetHistory().Undo();
    EXPECT_TRUE(IsNear(FindRed(), {150, 120, 100, 60}, 3));
    GetHistory().Redo();
    ASSERT_TRUE(GetSelections().Paste());
    GetSelections().SetSelection(CLitSelection());
    EXPECT_TRUE(IsNear(FindRed(), {150, 120, 100, 60}, 3));

    // Moved, it is another photo to an earlier version of the document.
    const QTemporaryDir folder;
    const QString earlier = folder.filePath("earlier.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, earlier, {}));
    // The variable photo still refers to the object that was cut, so the pasted one is looked up
    // by the name they share.
    auto* const pasted = dynamic_cast<CLit2dWidgetPanel*>(
        m_core->GetObjGlobalServer()->FindModifiable(photo->GetName()));
    ASSERT_TRUE(pasted);
    pasted->MoveBy({200, 100}, m_viewport.get());
    GetSelections().Select(pasted);
    ASSERT_TRUE(GetSelections().Cut());
    // The earlier document has a photo of that name at the old place, while the one on the
    // clipboard was moved by (200, 100). The paste must still bring three objects.
    ShowDocument(earlier);
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(GetSelections().GetSelection()->GetCount(), 3);
}

TEST_F(Redline2d, AStrokeIsPastedOnlyWhereItsPhotoIsAndNamedElsewhere) {
    const auto photo = AddImage({100, 100, 200, 100});
    CLitRedline* const stroke = Draw({150, 120}, {250, 180});
    ASSERT_TRUE(stroke);
    GetSelections().Select(stroke);
    ASSERT_TRUE(GetSelections().Copy());
    // The photo is still in the scene, so the stroke has something to lie on. Once the photo is
    // deleted the same clipboard is refused, with an error that names the stroke.
    EXPECT_TRUE(GetSelections().Paste());
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({photo.get()});
    EXPECT_FALSE(GetSelections().Paste());
    const std::string told = ErrorsOf(*m_core);
    EXPECT_NE(told.find(stroke->GetDisplayName().toStdString()), std::string::npos) << told;
    // The error was expected and must not stay behind in the manager.
    m_core->GetErrorManager()->RemoveAllErrors();
}

TEST_F(Redline2d, APhotoHidesWhatIsDrawnOnTheOneBelow) {
    AddImage({100, 100, 200, 100});
    const auto upper = AddImage({200, 100, 200, 100});
    const CLitRedline* const stroke = Draw({150, 120}, {250, 180});
    ASSERT_TRUE(stroke);
    // The stroke falls 60 pixels over 100, so it reaches the upper photo's edge at (200, 150) and
    // only its first half shows.
    EXPECT_TRUE(IsNear(FindRed(), {150, 120, 50, 30}, 3));
    const auto pick = [this](const QPoint& pixel) {
        return GetSelections().PickAt(GetSelections().GetPickArea(pixel));
    };
    EXPECT_EQ(pick({175, 135}), stroke);
    // The point is on the covered half of the stroke, where the click goes to the photo that
    // covers it.
    EXPECT_EQ(pick({225, 165}), upper.get());
}

TEST_F(Redline2d, OnADrawingWithoutBackgroundAStrokeBelongsToWhatIsSeenWhereItBegins) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto before = AddFrame({250, 160}), beside = AddFrame({20, 20});
    // The first stroke begins in the hole of a frame and goes to the part seen through it; the
    // second begins on that frame's left border, 3 pixels in. The third also begins in a hole, but
    // with nothing behind it the frame itself is the owner. The last one meets nothing.
    for (const auto& [from, owner] : {std::pair<QPoint, CLitActor*>{{300, 200}, part.get()},
                                      {{253, 200}, before.get()},
                                      {{70, 60}, beside.get()},
                                      {{560, 20}, nullptr}}) {
        const CLitRedline* const stroke = Draw(from, from + QPoint(20, 20));
        ASSERT_TRUE(stroke);
        EXPECT_EQ(stroke->FindAnchor(0)->GetOwner(), owner) << from.x();
        // Takes the stroke away, so that Draw can't find it again in the next round.
        GetHistory().Undo();
    }
}

} // namespace
