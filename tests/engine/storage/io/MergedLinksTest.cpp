#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropLink.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QFile>

#include <set>

TEST(MergedLinks, LeadToTheirOwnViewsAlsoFromScenarioFiles) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vrkXml");
    const LitRef<CLitVornic> made = MakeDocument();
    made->GetSceneManager()->CreateScene();
    const LitRef<CLitActorMesh> rod =
        AddPart(*made, *made->GetSceneManager()->GetAssyRoot(), "rod", "Rod", 3);
    TakeInEverything(*made);
    const auto front = LitMake<CLitView>(made.get(), CLitView::LIT_VIEW);
    front->SetName("v");
    front->AddToState(LIT_MODE_SHOWN, rod.get());
    made->GetViewportManager()->GetViews().AddUnique(front);
    ASSERT_TRUE(made->GetIOManager()->SaveByExtension({}, path, {}));

    const std::int32_t id = IdOf(u"Link");
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink("view://v"));
    const auto track = LitMake<CLitTrack>(rod->FindModifier(id, true));
    track->SetKeyMap(LitMake<CLitKeyMap>());
    track->GetKeyMap()->AddKeyValue(0, link);
    made->GetKeyframer()->AddTracks({track});
    const QString scenario = folder.filePath("a.vrkSce");
    ASSERT_TRUE(made->GetScenarioManager()->SaveScenario(scenario, scenario));

    const LitRef<CLitVornic> core = OpenDocument(path);
    core->GetIOManager()->OpenModel(path);
    core->GetSceneManager()->UpdateScene();
    std::set<QString> views, links;
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
        if (!view->m_bBuiltIn) views.insert("view://" + view->GetName());
    LitActorList parts;
    core->GetSceneManager()->GetAllActors(parts);
    for (const CLitActor* const part : parts)
        if (const CLitTrack* const own = part->GetTrack(id))
            for (const auto& [time, key] : own->GetKeyMap()->GetKeys())
                links.insert(
                    dynamic_cast<CLitProp<CLitLink>&>(*key->GetValue()).GetValue().m_strValue);
    EXPECT_EQ(views.size(), 2u);
    EXPECT_EQ(links, views);
}
