/*
 * Captures pictures through the viewport manager and compares single pixels, sizes or whole
 * images. Parts join the visibility set before the window is shown, and a capture is repeated
 * after each change of mode or preference. The last test looks at the window's own picture
 * instead, while a second thread keeps the pointer moving, so it needs a display on which xdotool
 * can work.
 */
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QProcess>

#include <atomic>
#include <thread>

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
        return picture->ToImage().pixelColor(56, 18); // a quarter of a unit right and up
    };
    const QColor shown = getColor();
    EXPECT_GT(shown.red(), 2 * shown.green());
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_HIDDEN);
    const QColor empty = getColor();
    EXPECT_LT(empty.red(), 2 * empty.green());
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_GHOSTED);
    const QColor ghost = getColor();
    // The ghost lets the background through, so it has more green than the solid part.
    EXPECT_GT(ghost.green(), shown.green());
    EXPECT_NE(ghost, empty);
    GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_SHOWN);
    EXPECT_EQ(getColor(), shown);
}

TEST_F(LitViewportPictureTest, IsCutToTheSheetWhileThatIsShown) {
    Show();
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    for (const bool shown : {true, false}) {
        // The 100 by 100 asked for is a limit: the picture is 70 high with the sheet and 50
        // without.
        preferences.SetShowPaper(shown);
        EXPECT_EQ(GetManager().CapturePicture(100, 100)->GetSize(), QSize(100, shown ? 70 : 50));
    }
    const QSize size = m_viewport->GetSize();
    m_viewport->OnSize(size.width() / 4, size.height());
    EXPECT_LT(GetManager().CapturePicture(100, 100)->GetHeight(), 75) << "beside panes";
}

TEST_F(LitViewportPictureTest, IsWholeRightAfterAHurriedMove) {
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
    GetManager().AddActorToVisibilitySet(part.get());
    Show();
    const QImage before = GetManager().CapturePicture(100, 100)->ToImage();
    // The renderer is left in its interrupted mode, and the capture must still match pixel for
    // pixel.
    SetInterruptedMode(m_viewport->GetRenderer(), true);
    EXPECT_EQ(GetManager().CapturePicture(100, 100)->ToImage(), before);
}

TEST_F(LitViewportPictureTest, IsFinishedOnceTheMouseRests) {
    Show();
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    m_viewport->GetRenderer().m_effects.m_bDepthOfField = true;
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const std::uint32_t action = preferences.GetDepthOfFieldAction();
    preferences.SetDepthOfFieldAction(1); // at rest
    std::atomic<bool> moves = true;
    std::thread hand([&moves] {
        while (moves)
            QProcess::execute("xdotool", {"mousemove_relative", "3", "3", "mousemove_relative",
                                          "--", "-3", "-3"});
    });
    // EXPECT and not ASSERT, since returning here would destroy a joinable thread and end the
    // program.
    EXPECT_TRUE(waitFor([&] {
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        return IsPictureUnfinished();
    }));
    // The pointer comes to rest only when the thread has ended, so the wait for a finished picture
    // starts after the join.
    moves = false;
    hand.join();
    EXPECT_TRUE(waitFor([&] { return !IsPictureUnfinished(); }));
    preferences.SetDepthOfFieldAction(action);
}

} // namespace
