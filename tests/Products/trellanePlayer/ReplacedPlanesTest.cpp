#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

namespace {

/// A new cutting plane takes the place of the one that the sample has.
class ReplacedPlanesTest : public OpenPlayer, public testing::WithParamInterface<const char*> {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        Prepare();
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitUICommands GetCommands() {
        return CLitUICommands(GetCore().GetCurrentViewport(), &GetCore());
    }
    CLitActor* Find(const QString& name) {
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL))
            if (actor->GetDisplayName() == name) return actor;
        return nullptr;
    }
    void Prepare() {
        ASSERT_TRUE(waitFor([this] { return GetCore().GetCurrentViewport()->WasPainted(); }));
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        GetCore().GetKeyframer()->Stop();
    }

    /// A view, or the animation.
    void Show(const QString& name) {
        if (name.isEmpty()) return GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        const auto& views = GetCore().GetViewportManager()->GetViews();
        const auto view = std::ranges::find(views, name, &CLitView::GetDisplayName);
        ASSERT_TRUE(view != views.end()) << name.toStdString();
        GetCommands().ApplyView(**view);
    }
    void ShowFirst() {
        Show(GetParam());
        if (GetShown().empty()) {
            const auto show = LitMake<CLitCmdChangeVisibility>(GetCore().GetViewportManager());
            show->SetActorVisibility(Find("Cutting plane 1"), LIT_MODE_SHOWN);
            GetCore().GetCommandManager()->PushCommand(show);
        }
        ASSERT_EQ(GetShown(), "Cutting plane 1");
    }
    void LeaveAndReturn() {
        Show("Inside");
        EXPECT_EQ(GetShown(), "");
        Show(GetParam());
    }
    void SaveAndOpen() {
        ASSERT_TRUE(Run(COMMAND_SAVE));
        Open("sample.vrk");
        Prepare();
        Show(GetParam());
    }

    std::string GetShown() {
        QStringList names;
        for (const auto& plane : GetCore().GetViewportManager()->GetCuttingPlanes())
            names << plane->GetDisplayName();
        return names.join(", ").toStdString();
    }
    /// On the first part that lies on the way to the right.
    void Make() {
        ASSERT_TRUE(Run(COMMAND_CREATE_CUTTING_PLANE));
        CLitViewport& viewport = *GetCore().GetCurrentViewport();
        const QSize size = viewport.GetSize();
        for (QPoint place(0, size.height() / 2); GetCore().GetQueryManager()->GetActiveQuery();
             place.rx() += 40) {
            ASSERT_LT(place.x(), size.width());
            viewport.OnLButtonDown({place, Qt::LeftButton, {}});
            viewport.OnLButtonUp({place, Qt::NoButton, {}});
        }
    }
    void Delete(const QString& name) {
        CLitActor* const plane = Find(name);
        ASSERT_TRUE(plane) << name.toStdString();
        GetCommands().DeleteActors({plane});
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Places, ReplacedPlanesTest, testing::Values("Section", ""));

TEST_P(ReplacedPlanesTest, the_former_ones_come_back_when_the_new_ones_are_deleted) {
    ShowFirst();
    Make();
    EXPECT_EQ(GetShown(), "Cutting plane 2");
    LeaveAndReturn();
    EXPECT_EQ(GetShown(), "Cutting plane 2");
    Make();
    SaveAndOpen();
    EXPECT_EQ(GetShown(), "Cutting plane 3");

    // One that isn't seen leaves what it had replaced to the one that had replaced it.
    Delete("Cutting plane 2");
    EXPECT_EQ(GetShown(), "Cutting plane 3");
    SaveAndOpen();
    Delete("Cutting plane 3");
    EXPECT_EQ(GetShown(), "Cutting plane 1");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetShown(), "Cutting plane 3");
    GetCore().GetCommandManager()->Redo();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
    LeaveAndReturn();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
    SaveAndOpen();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
}

TEST_P(ReplacedPlanesTest, the_former_ones_come_back_where_they_are_not_seen_just_now) {
    ShowFirst();
    Make();
    Show("Inside");
    Delete("Cutting plane 2");
    EXPECT_EQ(GetShown(), "");
    Show(GetParam());
    EXPECT_EQ(GetShown(), "Cutting plane 1");
    SaveAndOpen();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
}

TEST_P(ReplacedPlanesTest, the_former_one_comes_back_when_the_new_one_is_undone) {
    ShowFirst();
    Make();
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
    GetCore().GetCommandManager()->Redo();
    EXPECT_EQ(GetShown(), "Cutting plane 2");
    GetCore().GetCommandManager()->Undo();
    LeaveAndReturn();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
}
