#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

using LitViewportPictureTest = ViewportFixture;

TEST_F(LitViewportPictureTest, ShowsGhostsAndWhatIsBehindThem) {
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
    GetManager().AddActorToVisibilitySet(part.get());
    Show();
    const auto getColor = [&] {
        const auto picture = GetManager().CapturePicture(100, 100);
        EXPECT_TRUE(picture);
        if (!picture) return QColor();
        EXPECT_EQ(picture->GetSize(), QSize(100, 70)); // the sheet
        return picture->ToImage().pixelColor(59, 26);  // a quarter of a unit right and up
    };
    const QColor shown = getColor();
    EXPECT_GT(shown.red(), 2 * shown.green());
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_HIDDEN);
    const QColor empty = getColor();
    EXPECT_LT(empty.red(), 2 * empty.green());
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_GHOSTED);
    const QColor ghost = getColor();
    EXPECT_GT(ghost.green(), shown.green());
    EXPECT_NE(ghost, empty);
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_SHOWN);
    EXPECT_EQ(getColor(), shown);
}

TEST_F(LitViewportPictureTest, IsWholeRightAfterAHurriedMove) {
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
    GetManager().AddActorToVisibilitySet(part.get());
    Show();
    const QImage before = GetManager().CapturePicture(100, 100)->ToImage();
    SetInterruptedMode(m_viewport->GetRenderer(), true);
    EXPECT_EQ(GetManager().CapturePicture(100, 100)->ToImage(), before);
}

} // namespace
