#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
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

    static std::string Compare(const Values& before, const Values& after) {
        QStringList differences;
        for (const auto& [object, values] : before) {
            std::vector<CLitProperty*> properties;
            values->GetProperties(properties);
            for (const CLitProperty* const property : properties)
                if (!property->IsEqual(after.at(object)->FindProperty(property->GetID()), 1e-5))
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

    std::set<std::size_t> m_hiddenCounts;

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
    for (const LitRef<CLitView>& view : viewports.GetViews())
        view->SetThumbnail(nullptr, false);
    for (const auto& [time, marker] : keyframer.GetMarkers())
        marker->SetThumbnail(nullptr);
    keyframer.SetThumbnailsDone(false);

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
    viewports.RemoveObserver(&*witness);
    keyframer.RemoveObserver(&*witness);

    EXPECT_EQ(witness->m_hiddenCounts, std::set{hidden});
}

TEST_F(ThumbnailsTest, show_other_views_and_times_and_leave_every_value_as_it_is) {
    WriteAndOpen("sample.vrk");
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    ASSERT_TRUE(waitFor([&] {
        return GetCore().GetViewportManager()->m_bThumbnailsValid && keyframer.AreThumbnailsDone();
    }));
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
        const CLitModifiableSet touched = keyframer.GetTouchedObjects();

        const Values before = ReadValues();
        ASSERT_TRUE(Run(COMMAND_REDRAW_THUMBNAILS));
        EXPECT_EQ(Compare(before, ReadValues()), "");
        EXPECT_EQ(keyframer.GetTouchedObjects(), touched);
    }
}

TEST_F(ThumbnailsTest, leave_the_animation_paused) {
    WriteAndOpen("sample.vrk");
    QTimer::singleShot(1, [&] { Run(COMMAND_PAUSE); });
    Run(COMMAND_PLAY);
    ASSERT_TRUE(GetCore().GetKeyframer()->HasStopFrame());
    Run(COMMAND_REDRAW_THUMBNAILS);
    EXPECT_TRUE(GetCore().GetKeyframer()->HasStopFrame());
}
