/*
 * Checks that drawing the small pictures of views and markers leaves the open document as it was:
 * what is hidden, the property values, a paused animation and the selection. Each test opens a
 * sample, and all but the one about pausing first wait for the thumbnails that the player makes by
 * itself, which would otherwise mix with those under test. State is then compared from before and
 * after the drawing, while an observer looks at it in between.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QTimer>

#include <map>
#include <set>

namespace {

class ThumbnailsTest : public OpenPlayer {
protected:
    using Values = std::map<LitRef<CLitModifiable>, LitRef<CLitPropertySet>>;

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }

    /// Of the view and everything in it, once it is drawn: what follows from other values is
    /// brought up to date then.
    Values ReadValues() {
        // Events that run after the first drawing may change values once more, and the second
        // drawing brings up to date what follows from those.
        GetViewport().RedrawNow();
        runEvents();
        GetViewport().RedrawNow();
        std::vector<CLitModifiable*> objects{&GetViewport(), GetViewport().GetNavigator()};
        GetCore().GetSceneManager()->CollectObjectList(objects);
        Values values;
        for (CLitModifiable* const object : objects)
            values[object] = object->CreatePropertySet();
        return values;
    }

    // Returns a line for each stored property that differs by more than the tolerance, and an
    // empty string if there is none, so a failed test prints the names. Objects are matched by
    // identity: one that is gone from the second reading makes at() throw, and one that is new
    // there isn't looked at.
    static std::string Compare(const Values& before, const Values& after) {
        QStringList differences;
        for (const auto& [object, values] : before) {
            std::vector<CLitProperty*> properties;
            values->GetProperties(properties);
            for (const CLitProperty* const property : properties)
                // What isn't stored is calculated from the others, and rounded.
                if (property->ShouldSave() &&
                    !property->IsEqual(after.at(object)->FindProperty(property->GetID()), 1e-5))
                    differences << object->GetDisplayName() + ' ' + property->GetName();
        }
        return differences.join(u'\n').toStdString();
    }
};

/// Hears of each new picture, as the panes do that are painted then.
class Witness : public CLitIObsViewportManager, public CLitIObsKeyframer {
public:
    explicit Witness(const CLitViewportManager& viewports) : m_viewports(viewports) {}
    void OnViewThumbnailChanged(CLitObject*, const CLitView&) override { Look(); }
    void OnMarkersChanged(CLitObject*, const CLitMarkerMap&) override { Look(); }
    void OnMarkerChanged(CLitObject*, const CLitMarker*) override { ++m_nMarked; }

    // Each different number of hidden things met when a picture was announced. A single entry
    // means that every announcement found the same visibility; a second one would mean that some
    // view's or marker's own state was still applied.
    std::set<std::size_t> m_hiddenCounts;
    int m_nMarked = 0;

private:
    void Look() { m_hiddenCounts.insert(m_viewports.GetVisibilityCount(LIT_MODE_HIDDEN)); }

    const CLitViewportManager& m_viewports;
};

} // namespace

TEST_F(ThumbnailsTest, come_one_by_one_while_the_document_stays_as_it_is) {
    WriteAndOpen("sample.vrk");
    CLitViewportManager& viewports = *GetCore().GetViewportManager();
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    ASSERT_TRUE(
        waitFor([&] { return viewports.m_bThumbnailsValid && keyframer.AreThumbnailsDone(); }));
    // With the pictures gone and the keyframer no longer marked as done, the calls below have
    // something to make and to announce.
    for (const LitRef<CLitView>& view : viewports.GetViews())
        view->SetThumbnail(nullptr, false);
    for (const auto& [time, marker] : keyframer.GetMarkers())
        marker->SetThumbnail(nullptr);
    keyframer.SetThumbnailsDone(false);

    // Hiding all the geometry sets the document apart from what its views and markers show, so a
    // state left over from drawing them can be told by the count.
    const auto hide = LitMake<CLitCmdChangeVisibility>(&viewports);
    hide->SetActorsVisibility(
        GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY), LIT_MODE_HIDDEN);
    GetCore().GetCommandManager()->PushCommand(hide);
    const std::size_t hidden = viewports.GetVisibilityCount(LIT_MODE_HIDDEN);
    LitValue<Witness> witness(viewports);
    viewports.AddObserver(&*witness);
    keyframer.AddObserver(&*witness);
    viewports.MakeViewThumbnails(false, true);
    keyframer.MakeMarkerThumbnails(true);
    // The observers were added by address, so they have to be taken off before the witness goes
    // out of scope.
    viewports.RemoveObserver(&*witness);
    keyframer.RemoveObserver(&*witness);

    // This fails as well if no picture was announced at all, because the set would then be empty.
    EXPECT_EQ(witness->m_hiddenCounts, std::set{hidden});
    EXPECT_EQ(witness->m_nMarked, 0) << "The list of markers would scroll";
}

TEST_F(ThumbnailsTest, come_by_themselves_for_views_that_a_file_brings) {
    WriteAndOpen("sample.vrk");
    CLitViewportManager& viewports = *GetCore().GetViewportManager();
    ASSERT_TRUE(waitFor([&] {
        return viewports.m_bThumbnailsValid && GetCore().GetKeyframer()->AreThumbnailsDone();
    }));
    const QString file = m_user.path("views.vrkView");
    ASSERT_TRUE(GetCore().GetObjGlobalServer()->SaveViews(file));
    // The view is removed after it was saved, so that the import brings it back from the file.
    // Nothing here asks for thumbnails; the wait only lets the event loop run until the picture is
    // there.
    const auto removal = LitMake<CLitCmdChangeListViews>(&viewports);
    removal->RemoveView(viewports.GetFirstUserView());
    GetCore().GetCommandManager()->PushCommand(removal);
    ASSERT_TRUE(viewports.ImportViews(file, nullptr, true, true));
    EXPECT_TRUE(waitFor([&] { return viewports.GetFirstUserView()->GetThumbnail(); }));
}

TEST_F(ThumbnailsTest, show_other_views_and_times_and_leave_every_value_as_it_is) {
    WriteAndOpen("sample.vrk");
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    ASSERT_TRUE(waitFor([&] { return GetCore().GetViewportManager()->m_bThumbnailsValid; }));
    ASSERT_TRUE(waitFor([&] { return keyframer.AreThumbnailsDone(); }));
    // Its depth follows from the parts, which are elsewhere at other times.
    Run(COMMAND_CREATE_CUTTING_PLANE);
    Do({At(*GetFrame().GetView(), GetFrame().GetView()->rect().center()), "click 1"});
    // The click has to have placed a plane, since front() below needs one.
    ASSERT_FALSE(GetCore().GetViewportManager()->GetCuttingPlanes().empty());
    const auto depth = LitMake<CLitPropUChar>(u"CuttingPlane.Depth");
    depth->SetValue(30);
    depth->SetChanged(true);
    const auto edit = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
    edit->GetMap().SetProperty(GetCore().GetViewportManager()->GetCuttingPlanes().front().get(),
                               depth);
    GetCore().GetCommandManager()->PushCommand(edit);
    for (const LitVornicMode mode :
         {LitVornicMode::LIT_ANIMATION_MODE, LitVornicMode::LIT_VIEW_MODE}) {
        SCOPED_TRACE(int(mode));
        GetCore().SetMode(mode);
        keyframer.SetTimePos(40, nullptr, true);
        // Neither a key nor a view tells of these.
        CLitPropUChar alpha(u"Actor.Alpha");
        alpha.SetValue(100);
        for (CLitActor* const part :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY)) {
            part->SetAlpha(&alpha);
            part->SetOutlineColor(CLitColor(200, 10, 10, 128));
            part->SetDisplayName("Part");
        }
        GetViewport().GetRenderer().SetLightingMode(6);
        // Drawing at other times moves the parts, which must not leave them listed as touched, nor
        // drop any that were.
        const CLitModifiableSet touched = keyframer.GetTouchedObjects();

        // Read only after all the changes above, so that they are part of what has to survive. A
        // drawing that put things back from keys or views alone would lose them and show up in the
        // comparison.
        const Values before = ReadValues();
        ASSERT_TRUE(Run(COMMAND_REDRAW_THUMBNAILS));
        EXPECT_EQ(Compare(before, ReadValues()), "");
        EXPECT_EQ(keyframer.GetTouchedObjects(), touched);
    }
}

TEST_F(ThumbnailsTest, leave_the_animation_paused) {
    WriteAndOpen("sample.vrk");
    // Set up before playing starts, because the check right after COMMAND_PLAY already expects the
    // pause: the timer has to fire while that command runs.
    QTimer::singleShot(1, [&] { Run(COMMAND_PAUSE); });
    Run(COMMAND_PLAY);
    ASSERT_TRUE(GetCore().GetKeyframer()->HasStopFrame());
    Run(COMMAND_REDRAW_THUMBNAILS);
    EXPECT_TRUE(GetCore().GetKeyframer()->HasStopFrame());
}

TEST_F(ThumbnailsTest, stay_when_escape_ends_drawing_them_again) {
    WriteAndOpen("sample.vrk");
    CLitViewportManager& viewports = *GetCore().GetViewportManager();
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    ASSERT_TRUE(
        waitFor([&] { return viewports.m_bThumbnailsValid && keyframer.AreThumbnailsDone(); }));
    const auto list = [&] {
        std::vector<LitRef<CLitBufferColor>> pictures;
        for (const LitRef<CLitView>& view : viewports.GetViews())
            pictures.emplace_back(view->GetThumbnail());
        for (const auto& [time, marker] : keyframer.GetMarkers())
            pictures.emplace_back(marker->GetThumbnail());
        return pictures;
    };
    const auto pictures = list();
    CLitKSelectionManager& selections = *GetCore().GetSelectionManager();
    // Gives Escape something to spoil: if the key also reached its usual handling, the selection
    // could change.
    selections.SelectAll();
    const std::size_t selected = selections.GetSelection()->GetCount();

    // Also where something else was pressed before it.
    for (const QStringList& input :
         {QStringList{"key Escape"}, QStringList{"key Shift_L", "key Escape", "key Escape"}}) {
        SCOPED_TRACE(input.join(u' ').toStdString());
        // The keys are sent before the command starts, which has to find Escape among them while
        // it draws. With Shift first, looking at just the first key would miss it.
        ASSERT_TRUE(sendInput(GetFrame(), input));
        Run(COMMAND_REDRAW_THUMBNAILS);
        // Handles whatever input the command left over, such as the second Escape, before the
        // selection is counted.
        runEvents();
        EXPECT_EQ(pictures, list());
        EXPECT_EQ(selected, selections.GetSelection()->GetCount());
    }

    // Without Escape the same command does replace pictures, which shows that the equal lists
    // above were due to the key.
    Run(COMMAND_REDRAW_THUMBNAILS);
    EXPECT_NE(pictures, list());
}
