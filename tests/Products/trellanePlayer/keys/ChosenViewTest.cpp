/*
 * Checks that a click on a row in the list of views only chooses it, and that Return then shows
 * that view although the pointer has moved on to the model.
 */
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "gui/panels/LitViewListCtrl.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

using ChosenViewTest = OpenPlayer;

TEST_F(ChosenViewTest, return_shows_the_view_that_was_clicked_wherever_the_pointer_is) {
    WriteAndOpen("sample.vrk");
    const CLitVornic& core = *GetFrame().GetVornic();
    ASSERT_TRUE(waitFor([&] {
        return GetFrame().GetView()->GetViewport()->WasPainted() &&
               core.GetViewportManager()->m_bThumbnailsValid;
    }));
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
    auto& views = FindPane<CLitViewListCtrl>();
    const QWidget& model = *GetFrame().GetView();
    Do({At(*views.viewport(), views.visualItemRect(views.item(1)).center()), "click 1",
        At(model, model.rect().center())});
    // The click alone mustn't leave the animation mode, or the check after Return would prove
    // nothing.
    EXPECT_TRUE(core.IsAnimationMode());
    Do({"key Return"});
    ASSERT_FALSE(core.IsAnimationMode());
    EXPECT_EQ(core.GetCurrentView()->GetDisplayName(), views.item(1)->text());
}
