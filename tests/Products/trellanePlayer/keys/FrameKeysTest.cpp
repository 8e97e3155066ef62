/*
 * Checks where keys go when the focus lies outside the view, or moves while they are still coming.
 * One test sends Escape and a digit to a tool window, with and without the frame as its parent.
 * The other types several keys in one go, of which the first opens a menu or the search.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QComboBox>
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
        // Escape is seen by its effect: it turns this mode back to selecting, but only when the
        // tool window belongs to the frame.
        viewport.SetInteractionMode(LitViewportMode::LIT_NAVIGATE);

        // Over the model, the digit would go there.
        ASSERT_TRUE(sendInput(window, {"at 20,20", "key Escape", "key 1"}));
        ASSERT_TRUE(waitFor([&] { return window.currentRow() == 1; }));
        EXPECT_EQ(viewport.GetInteractionMode() == LitViewportMode::LIT_SELECT, own);
    }
}

TEST_F(FrameKeysTest, what_is_typed_at_once_goes_to_the_menu_or_search_that_the_first_key_opens) {
    WriteAndOpen("sample.vrk");
    CLitVornic& core = *GetFrame().GetVornic();
    ASSERT_TRUE(waitFor([&] { return core.GetCurrentViewport()->WasPainted(); }));
    core.GetSelectionManager()->SelectAll();
    const std::size_t done = core.GetCommandManager()->GetDoneCount();
    const auto type = [&](const QString& keys) {
        GetFrame().GetView()->TakeFocus();
        runEvents();
        ASSERT_TRUE(sendInput(GetFrame(), {keys}));
    };
    type("key alt+v f");
    EXPECT_TRUE(waitFor([&] { return GetFrame().IsFullScreenMode(); }));
    // Neither the menu's letter nor the text for the search may reach the view, where it could run
    // a command and add a step.
    EXPECT_EQ(core.GetCommandManager()->GetDoneCount(), done);
    type("key ctrl+f h o");
    EXPECT_TRUE(waitFor([] {
        const auto* const search = qobject_cast<QComboBox*>(QApplication::focusWidget());
        return search && search->currentText() == "ho";
    }));
    EXPECT_EQ(core.GetCommandManager()->GetDoneCount(), done); // "h" hides
}
