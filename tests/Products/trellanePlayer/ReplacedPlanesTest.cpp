/*
 * Checks which cutting planes are shown and which really cut after planes are made, deleted,
 * undone, switched by keys and saved. A new plane replaces those that cut at its time, and
 * deleting it has to bring back what it replaced. The fixture opens a sample and drives the
 * program through its own commands and mouse handlers; the results are compared as short strings.
 * The first tests run in a view and in the animation, the later ones follow the planes along the
 * time line. Planes are numbered in the order they are made, starting from the sample's "Cutting
 * plane 1".
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropNumerical.h"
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

    // Asked for anew at each use, so that no test holds on to an object from before a file was
    // opened again.
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitUICommands GetCommands() {
        return CLitUICommands(GetCore().GetCurrentViewport(), &GetCore());
    }
    // Null when there is no plane of that name, as after its deletion; Delete checks for this,
    // SetVisibility and Switch pass the result on.
    CLitActor* Find(const QString& name) {
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL))
            if (actor->GetDisplayName() == name) return actor;
        return nullptr;
    }
    // Needed after each opening: without smoothing a view is reached at once, and with the
    // animation stopped the time stays where a test puts it.
    void Prepare() {
        ASSERT_TRUE(waitFor([this] { return GetCore().GetCurrentViewport()->WasPainted(); }));
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        GetCore().GetKeyframer()->Stop();
    }

    /// A view, or the animation.
    void Show(const QString& name) {
        // The empty name stands for the animation, which is also how the test parameter "" is
        // meant.
        if (name.isEmpty()) return GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        const auto& views = GetCore().GetViewportManager()->GetViews();
        const auto view = std::ranges::find(views, name, &CLitView::GetDisplayName);
        ASSERT_TRUE(view != views.end()) << name.toStdString();
        GetCommands().ApplyView(**view);
    }
    void SetVisibility(const QString& name, std::int32_t mode) {
        const auto change = LitMake<CLitCmdChangeVisibility>(GetCore().GetViewportManager());
        change->SetActorVisibility(Find(name), mode);
        GetCore().GetCommandManager()->PushCommand(change);
    }
    // The tests count on plane 1 being the one and only at the start, so it is switched on where
    // the parameter's place shows none.
    void ShowFirst() {
        Show(GetParam());
        if (GetShown().empty()) SetVisibility("Cutting plane 1", LIT_MODE_SHOWN);
        ASSERT_EQ(GetShown(), "Cutting plane 1");
    }
    // "Inside" is a view without cutting planes, so coming back shows whether the place itself has
    // kept its planes.
    void LeaveAndReturn() {
        Show("Inside");
        EXPECT_EQ(GetShown(), "");
        Show(GetParam());
    }
    // Goes back to the parameter's place after opening, as the file may open somewhere else. What
    // is checked afterwards has to come from the file.
    void SaveAndOpen() {
        ASSERT_TRUE(Run(COMMAND_SAVE));
        Open("sample.vrk");
        Prepare();
        Show(GetParam());
    }

    // Planes that are shown but switched off are left out, unlike in GetShown. The last character
    // of the name stands for the plane, so "12" means planes 1 and 2 together and a tenth plane
    // would read as 0. "-" means that none cuts.
    std::string GetCutting() {
        QString numbers;
        for (const auto& plane : GetCore().GetViewportManager()->GetCuttingPlanes())
            if (dynamic_cast<const LitIClipPlane&>(*plane).IsClipping())
                numbers += plane->GetDisplayName().back();
        return numbers.isEmpty() ? "-" : numbers.toStdString();
    }
    /// "1 3 2" if the first plane cuts at the first time, the third one at the second.
    std::string GetCutting(const std::vector<float>& times) {
        std::string numbers;
        for (const float time : times) {
            // The time stays at the last one asked for, so a plane made afterwards needs its time
            // set again, as MakeAt does.
            GetCore().GetKeyframer()->SetTimePos(time, nullptr, true);
            numbers += (numbers.empty() ? "" : " ") + GetCutting();
        }
        return numbers;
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
        // Clicks along the middle row, 40 pixels apart, until a click has ended the query. In a
        // viewport 800 wide that is at most 20 clicks, from 0 to 760; at 800 the test fails
        // instead of clicking on forever.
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

class SectionsOfStepsTest : public ReplacedPlanesTest {
protected:
    void MakeAt(float time) {
        GetCore().GetKeyframer()->SetTimePos(time, nullptr, true);
        Make();
    }
    // Puts a key for the plane's switch at that time, as a command, so that it can be undone. The
    // plane may be on before the key and off from there on, or the other way round.
    void Switch(const QString& name, std::int32_t time, bool on) {
        GetCore().GetKeyframer()->SetTimePos(float(time), nullptr, true);
        const auto cuts = LitMake<CLitProp<bool>>(u"CuttingPlane.Enable");
        cuts->SetValue(on);
        const auto values = LitMake<CLitPropertyMap>();
        values->SetProperty(Find(name), cuts);
        const auto keys = LitMake<CLitCmdMoveKeys>(GetCore().GetKeyframer());
        keys->SetKeys(time, *values);
        GetCore().GetCommandManager()->PushCommand(keys);
    }
    /// A view of what is seen at that time.
    void KeepAt(float time, const QString& name) {
        GetCore().GetKeyframer()->SetTimePos(time, nullptr, true);
        GetCore().GetViewportManager()->GetViews().AddUnique(
            GetCore().GetManager<CLitViewManager>()->CaptureView(*GetCore().GetCurrentViewport(),
                                                                 name, false));
    }
    // Returns to the animation, so that a check along the times can follow directly.
    std::string GetCuttingIn(const QString& view) {
        Show(view);
        const std::string numbers = GetCutting();
        Show("");
        return numbers;
    }
};

} // namespace

// Each test of this suite runs twice: in the view "Section" and in the animation.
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
    // Plane 2 was already replaced by 3, so nothing changes on the screen, but 3 must now lead
    // back to 1 instead of to the deleted one. Saving in between checks that the file keeps this
    // link.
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
    // Deleted while a view without planes is shown: that view must stay empty, and the place where
    // 2 was seen gets 1 back.
    Delete("Cutting plane 2");
    EXPECT_EQ(GetShown(), "");
    Show(GetParam());
    EXPECT_EQ(GetShown(), "Cutting plane 1");
    SaveAndOpen();
    EXPECT_EQ(GetShown(), "Cutting plane 1");
}

TEST_P(ReplacedPlanesTest, views_have_the_former_one_also_if_it_was_shown_again_before) {
    ShowFirst();
    Make();
    CLitViewportManager& manager = *GetCore().GetViewportManager();
    manager.GetViews().AddUnique(GetCore().GetManager<CLitViewManager>()->CreateViewFromViewport(
        *GetCore().GetCurrentViewport(), "Cut", false));
    // Plane 1 is now visible in the current place but not in "Cut", which still holds 2 alone. The
    // view must be mended on its own account.
    SetVisibility("Cutting plane 1", LIT_MODE_SHOWN);
    Delete("Cutting plane 2");
    Show("Cut");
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

// The animation alone, since views have no steps. The tests of the base suite aren't repeated
// here, as TEST_P belongs to the suite it names.
INSTANTIATE_TEST_SUITE_P(Places, SectionsOfStepsTest, testing::Values(""));

TEST_P(SectionsOfStepsTest, each_step_of_the_animation_keeps_its_own) {
    // Pairs on both sides of each border, 49 and 50, 99 and 100, show the exact time at which one
    // plane takes over from another.
    const std::vector<float> times{0, 49, 50, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    EXPECT_EQ(GetCutting(times), "1 1 1 1 2 2");
    MakeAt(50);
    EXPECT_EQ(GetCutting(times), "1 1 3 3 2 2");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCutting(times), "1 1 1 1 2 2");
    GetCore().GetCommandManager()->Redo();
    SaveAndOpen();
    EXPECT_EQ(GetCutting(times), "1 1 3 3 2 2");

    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 1 1 2 2");
    Delete("Cutting plane 2");
    EXPECT_EQ(GetCutting(times), "1 1 1 1 1 1");
    // Takes back one deletion: plane 2 returns at 100, while 3 stays deleted and 1 goes on through
    // 50.
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCutting(times), "1 1 1 1 2 2");
}

TEST_P(SectionsOfStepsTest, the_one_before_goes_on_in_whatever_order_they_were_made) {
    const std::vector<float> times{0, 49, 50, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    MakeAt(50);
    Delete("Cutting plane 2");
    // Plane 3 was made later than 2 but begins earlier, so it is the one that goes on from 100,
    // not plane 1, which 2 had replaced when it was made.
    EXPECT_EQ(GetCutting(times), "1 1 3 3 3 3");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCutting(times), "1 1 3 3 2 2");
    GetCore().GetCommandManager()->Redo();
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 1 1 1 1");

    // The numbers go on after the deleted ones: 4 begins at 100, 5 at 150 and 6 at 50.
    MakeAt(100);
    MakeAt(150);
    MakeAt(50);
    EXPECT_EQ(GetCutting(times), "1 1 6 6 4 5");
    Delete("Cutting plane 4");
    EXPECT_EQ(GetCutting(times), "1 1 6 6 6 5");
    Delete("Cutting plane 6");
    EXPECT_EQ(GetCutting(times), "1 1 1 1 1 5");
}

TEST_P(SectionsOfStepsTest, one_made_in_place_of_another_stays_alone) {
    const std::vector<float> times{0, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    MakeAt(0);
    EXPECT_EQ(GetCutting(times), "3 3 2 2");
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 2 2");
    GetCore().GetCommandManager()->Undo();
    Delete("Cutting plane 2");
    // Plane 3 has taken the place of 1 at the start, so it fills the gap from 100 by itself and 1
    // must not appear beside it.
    EXPECT_EQ(GetCutting(times), "3 3 3 3");
    SaveAndOpen();
    EXPECT_EQ(GetCutting(times), "3 3 3 3");
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 1 1");
}

TEST_P(SectionsOfStepsTest, one_that_comes_back_is_alone_at_its_step) {
    const std::vector<float> times{0, 99, 100, 150};
    ShowFirst();
    MakeAt(0);
    MakeAt(100);
    MakeAt(100);
    EXPECT_EQ(GetCutting(times), "2 2 4 4");
    Delete("Cutting plane 2");
    // Plane 1 returns for the first step and has to end at 100, where 4 begins.
    EXPECT_EQ(GetCutting(times), "1 1 4 4");
    Delete("Cutting plane 4");
    // Plane 4 had replaced 3 at the same step, so 3 comes back there, without 1, which is now the
    // one before.
    EXPECT_EQ(GetCutting(times), "1 1 3 3");
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 1 1");
}

TEST_P(SectionsOfStepsTest, one_that_was_tried_at_a_step_leaves_that_to_the_one_before_it_alone) {
    const std::vector<float> times{0, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    MakeAt(100);
    MakeAt(0);
    EXPECT_EQ(GetCutting(times), "4 4 3 3");
    Delete("Cutting plane 3");
    // Plane 2 gets its step back alone, although 4, made after it, now runs up to that step.
    EXPECT_EQ(GetCutting(times), "4 4 2 2");
    Delete("Cutting plane 2");
    EXPECT_EQ(GetCutting(times), "4 4 4 4");
}

TEST_P(SectionsOfStepsTest, one_made_right_after_opening_ends_where_the_next_begins) {
    MakeAt(100);
    // Not through SaveAndOpen, which would switch to the animation first. Here the plane is made
    // in the state that opening leaves, and must still end at 100, where plane 2 begins.
    ASSERT_TRUE(Run(COMMAND_SAVE));
    Open("sample.vrk");
    Prepare();
    Make();
    EXPECT_EQ(GetCutting({0, 99, 100, 150}), "3 3 2 2");
    SaveAndOpen();
    Delete("Cutting plane 2");
    EXPECT_EQ(GetCutting({0, 99, 100, 150}), "3 3 3 3");
}

TEST_P(SectionsOfStepsTest, one_that_was_switched_off_stays_so_after_another_was_tried) {
    const std::vector<float> times{0, 99, 100, 150};
    ShowFirst();
    Switch("Cutting plane 1", 100, false);
    EXPECT_EQ(GetCutting(times), "1 1 - -");
    MakeAt(100);
    Delete("Cutting plane 2");
    // Plane 1 was off from 100 before 2 was made, so deleting 2 must leave the gap instead of
    // letting 1 go on.
    EXPECT_EQ(GetCutting(times), "1 1 - -");
}

TEST_P(SectionsOfStepsTest, those_that_cut_together_do_so_again_after_another_was_tried) {
    const std::vector<float> times{0, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    // Making plane 2 had ended plane 1 at 100; this key lets both cut from there.
    Switch("Cutting plane 1", 100, true);
    EXPECT_EQ(GetCutting(times), "1 1 12 12");
    MakeAt(100);
    EXPECT_EQ(GetCutting(times), "1 1 3 3");
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 12 12");

    Delete("Cutting plane 2");
    MakeAt(0);
    SetVisibility("Cutting plane 1", LIT_MODE_SHOWN);
    Switch("Cutting plane 1", 100, false);
    // Plane 4 replaced 1 at the start, then 1 was shown again beside it and switched off at 100.
    EXPECT_EQ(GetCutting(times), "14 14 4 4");
    MakeAt(100);
    EXPECT_EQ(GetCutting(times), "14 14 5 5");
    Delete("Cutting plane 5");
    // Plane 4 returns alone from 100, since 1 was already off there when 5 was made.
    EXPECT_EQ(GetCutting(times), "14 14 4 4");
}

TEST_P(SectionsOfStepsTest, those_that_cut_together_later_still_do_after_one_was_made_before) {
    const std::vector<float> times{0, 49, 50, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    Switch("Cutting plane 1", 100, true);
    MakeAt(50);
    // Plane 3 fills just the stretch from 50 to 100 and leaves the later pair as it was.
    EXPECT_EQ(GetCutting(times), "1 1 3 3 12 12");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCutting(times), "1 1 1 1 12 12");
    GetCore().GetCommandManager()->Redo();
    SaveAndOpen();
    EXPECT_EQ(GetCutting(times), "1 1 3 3 12 12");
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCutting(times), "1 1 1 1 12 12");
}

TEST_P(SectionsOfStepsTest, one_that_begins_anew_does_so_again_after_another_was_tried) {
    const std::vector<float> times{0, 49, 50, 99, 100, 150};
    ShowFirst();
    Switch("Cutting plane 1", 50, false);
    Switch("Cutting plane 1", 100, true);
    MakeAt(100);
    EXPECT_EQ(GetCutting(times), "1 1 - - 2 2");
    SaveAndOpen();
    Delete("Cutting plane 2");
    // The key that switches 1 on again at 100 is restored, and so is the gap from 50, even after
    // the file was opened again.
    EXPECT_EQ(GetCutting(times), "1 1 - - 1 1");
}

TEST_P(SectionsOfStepsTest, the_former_one_comes_back_also_for_one_that_has_begun_anew) {
    const std::vector<float> times{0, 49, 50, 99, 100, 150};
    ShowFirst();
    MakeAt(100);
    MakeAt(0);
    Switch("Cutting plane 3", 50, false);
    Switch("Cutting plane 3", 100, true);
    EXPECT_EQ(GetCutting(times), "3 3 - - 23 23");
    Delete("Cutting plane 3");
    // Plane 1 gets the whole stretch that 3 had taken, also from 50 to 100 where 3 was off; from
    // 100 plane 2 is left alone.
    EXPECT_EQ(GetCutting(times), "1 1 1 1 2 2");
}

TEST_P(SectionsOfStepsTest, what_the_user_has_shown_or_hidden_since_stays_so) {
    const std::vector<float> times{0, 99, 100, 150};
    ShowFirst();
    MakeAt(0);
    MakeAt(100);
    SetVisibility("Cutting plane 1", LIT_MODE_SHOWN);
    // Showing plane 1 again puts it beside 2 and 3 at both steps.
    EXPECT_EQ(GetCutting(times), "12 12 13 13");
    Delete("Cutting plane 2");
    EXPECT_EQ(GetCutting(times), "1 1 13 13");

    MakeAt(100);
    EXPECT_EQ(GetCutting(times), "1 1 4 4");
    SetVisibility("Cutting plane 3", LIT_MODE_SHOWN);
    EXPECT_EQ(GetCutting(times), "1 1 34 34");
    Delete("Cutting plane 3");
    // Plane 1 was replaced by 4 from 100, so deleting 3 must not bring it back there.
    EXPECT_EQ(GetCutting(times), "1 1 4 4");

    SetVisibility("Cutting plane 1", LIT_MODE_HIDDEN);
    Delete("Cutting plane 4");
    // The user hid plane 1 after it had been replaced, and that counts for more than its return.
    EXPECT_EQ(GetCutting(times), "- - - -");
}

TEST_P(SectionsOfStepsTest, views_have_the_former_one_where_they_had_the_deleted_one) {
    ShowFirst();
    MakeAt(100);
    KeepAt(100, "Late");
    MakeAt(0);
    KeepAt(0, "Early");
    // Visible in the animation again, plane 1 is still missing from both kept views, which have to
    // get it by themselves.
    SetVisibility("Cutting plane 1", LIT_MODE_SHOWN);
    Delete("Cutting plane 3");
    EXPECT_EQ(GetCuttingIn("Early"), "1");
    EXPECT_EQ(GetCuttingIn("Late"), "2");
    Delete("Cutting plane 2");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCuttingIn("Late"), "2");
    Delete("Cutting plane 2");
    EXPECT_EQ(GetCuttingIn("Late"), "1");

    MakeAt(0);
    MakeAt(100);
    KeepAt(100, "Last");
    Delete("Cutting plane 4");
    // Deleting 4 concerns the view "Last" just indirectly: it shows 5, whose former plane is now
    // 1.
    EXPECT_EQ(GetCuttingIn("Last"), "5");
    Show("Last");
    Delete("Cutting plane 5");
    // Read before leaving the view, so this checks what is shown right after the deletion; the
    // next line checks what the view has kept.
    EXPECT_EQ(GetCutting(), "1");
    EXPECT_EQ(GetCuttingIn("Last"), "1");
}

TEST_P(SectionsOfStepsTest, more_than_cut_at_a_time_stay_each_at_its_step) {
    const std::vector<float> times{0, 40, 80, 120, 160};
    ShowFirst();
    for (const float time : {40, 80, 120, 160})
        MakeAt(time);
    // Planes 2 to 5 begin at 40, 80, 120 and 160, so each time has a plane of its own.
    EXPECT_EQ(GetCutting(times), "1 2 3 4 5");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCutting(times), "1 2 3 4 4");
    GetCore().GetCommandManager()->Redo();
    Show("Inside");
    Show("");
    EXPECT_EQ(GetCutting(times), "1 2 3 4 5");
    SaveAndOpen();
    EXPECT_EQ(GetCutting(times), "1 2 3 4 5");
}

TEST_P(SectionsOfStepsTest, three_that_cut_together_end_together) {
    ShowFirst();
    MakeAt(0);
    MakeAt(0);
    for (const char* const name : {"Cutting plane 1", "Cutting plane 2"})
        SetVisibility(name, LIT_MODE_SHOWN);
    // Planes 2 and 3 were both made at 0, each replacing the one before; showing 1 and 2 again
    // makes three that cut together.
    EXPECT_EQ(GetCutting({0, 50, 100}), "123 123 123");
    MakeAt(50);
    // One new plane ends all three at 50, and undoing it has to bring back the three, not just the
    // latest.
    EXPECT_EQ(GetCutting({0, 50, 100}), "123 4 4");
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(GetCutting({0, 50, 100}), "123 123 123");
}
