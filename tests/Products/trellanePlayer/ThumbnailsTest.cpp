#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <map>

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

} // namespace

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
