/*
 * Checks that a document taken into itself yields copies that refer to each other and not to what
 * was there before. Both tests make a document with one named view, save it, open it and then call
 * OpenModel with the same path, so that names collide. They gather what is referred to and what
 * exists in two sets and compare these. Expecting two entries makes sure that there really is a
 * copy, since equal sets of one would prove nothing.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewLinkNames.h"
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

    // The document is already saved, so this track with its link goes only into the scenario file.
    // That has the document's folder and base name, and nothing below names it: opening has to
    // find it.
    const std::int32_t id = IdOf(u"Link");
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink("View://v"));
    const auto track = LitMake<CLitTrack>(rod->FindModifier(id, true));
    track->SetKeyMap(LitMake<CLitKeyMap>());
    track->GetKeyMap()->AddKeyValue(0, link);
    made->GetKeyframer()->AddTracks({track});
    const QString scenario = folder.filePath("a.vrkSce");
    ASSERT_TRUE(made->GetScenarioManager()->SaveScenario(scenario, scenario));

    const LitRef<CLitVornic> core = OpenDocument(path);
    core->GetIOManager()->OpenModel(path);
    // The parts and views are read only after the scene has taken in the second model.
    core->GetSceneManager()->UpdateScene();
    std::set<QString> views, links;
    // Built-in views have no copy that a link could lead to, so they would spoil the comparison.
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
        if (!view->m_bBuiltIn) views.insert(view->GetName());
    LitActorList parts;
    core->GetSceneManager()->GetAllActors(parts);
    for (const CLitActor* const part : parts)
        if (const CLitTrack* const own = part->GetTrack(id))
            for (const auto& [time, key] : own->GetKeyMap()->GetKeys())
                links.insert(LitGetLinkedView(
                    dynamic_cast<CLitProp<CLitLink>&>(*key->GetValue()).GetValue().m_strValue));
    EXPECT_EQ(views.size(), 2u);
    // The copy of view "v" must have got another name and the copied link must follow it. If both
    // links still said "v", this set would have one entry against two.
    EXPECT_EQ(links, views);
}

TEST(MergedLinks, ViewsOfACopyChangeItsOwnHotSpots) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vrkXml");
    const LitRef<CLitVornic> made = MakeDocument();
    made->GetSceneManager()->CreateScene();
    AddPart(*made, *made->GetSceneManager()->GetAssyRoot(), "rod", "Rod", 3);
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(made.get());
    hotSpot->SetIdent("Spot");
    made->GetHotSpotManager()->Add(hotSpot);
    const auto view = LitMake<CLitView>(made.get(), CLitView::LIT_VIEW);
    view->SetName("v");
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    // The link leads to the very view that records it, so name and recorded object both need care
    // when the copy is renamed.
    link->SetValue(CLitLink("view://v"));
    const auto values = LitMake<CLitPropertySet>();
    values->AddProperty(link);
    // The view records a value for the hot spot by the object itself, not by a name. After
    // loading, the copied view must hold the copied object.
    view->GetPropertyMap().SetObjectSet(hotSpot.get(), values);
    made->GetViewportManager()->GetViews().AddUnique(view);
    ASSERT_TRUE(made->GetIOManager()->SaveByExtension({}, path, {}));

    const LitRef<CLitVornic> core = OpenDocument(path);
    core->GetIOManager()->OpenModel(path);
    core->GetSceneManager()->UpdateScene();
    // Pointers are compared, so two hot spots count as two even if they have the same ident.
    std::set<const CLitObject*> hotSpots, changed;
    for (const auto& group : core->GetSelectionManager()->GetGroups())
        if (dynamic_cast<const CLitSelectionHotSpot*>(group.get())) hotSpots.insert(group.get());
    for (const LitRef<CLitView>& shown : core->GetViewportManager()->GetViews())
        for (const auto& [object, recorded] : shown->GetPropertyMap().GetObjectSets())
            changed.insert(object.get());
    EXPECT_EQ(hotSpots.size(), 2u);
    // Had the copied view recorded the first hot spot, that one would be in the set once and the
    // copy not at all. Built-in views are looked through too and must record no other object.
    EXPECT_EQ(changed, hotSpots);
}
