#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewport.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QListWidget>

using FrameKeysTest = OpenPlayer;

TEST_F(FrameKeysTest, escape_reaches_the_view_from_the_frames_own_windows_only) {
    WriteAndOpen("sample.vrk");
    CLitViewport& viewport = *GetFrame().GetVornic()->GetCurrentViewport();
    for (const bool own : {false, true}) {
        QListWidget window(own ? &GetFrame() : nullptr);
        window.setWindowFlag(Qt::Tool);
        window.addItems({"0", "1"});
        ASSERT_TRUE(showActive(window));
        window.setFocus();
        viewport.SetInteractionMode(LitViewportMode::LIT_NAVIGATE);

        // Over the model, the digit would go there.
        ASSERT_TRUE(sendInput(window, {"at 20,20", "key Escape", "key 1"}));
        ASSERT_TRUE(waitFor([&] { return window.currentRow() == 1; }));
        EXPECT_EQ(viewport.GetInteractionMode() == LitViewportMode::LIT_SELECT, own);
    }
}
