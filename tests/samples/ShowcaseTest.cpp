/*
 * Saves the showcase, opens it, saves that in a second format and opens it again, then looks
 * closely at the last document. The helper checks on each round that there are no errors and no
 * unknown content. General comparisons come first, then single objects that need a look of their
 * own.
 */
#include "samples/showcase/Showcase.h"

#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/views/LitCADView.h"
#include "Fennix/property/LitModifier.h"
#include "sgl/nodes/sglGeode.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"

#include <QFile>

TEST(ShowcaseTest, comes_back_whole) {
    const QTemporaryDir folder;
    const auto saveAndOpen = [&folder](const CLitVornic& core, const QString& name) {
        EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
        const LitRef<CLitVornic> again = OpenDocument(folder.filePath(name));
        EXPECT_EQ(ErrorsOf(*again), "");
        EXPECT_FALSE(again->GetIOManager()->HasUnknownContent());
        return again;
    };
    const LitRef<CLitVornic> made = MakeDocument();
    MakeShowcase(*made, folder.path());
    const LitRef<CLitVornic> opened = saveAndOpen(*made, "showcase.vrk");
    EXPECT_EQ(same::ListNodes(*opened).size(), same::ListNodes(*made).size());
    // The full comparison is between the first and the second opened document. The one built in
    // memory is compared with the first by its number of nodes.
    const LitRef<CLitVornic> again = saveAndOpen(*opened, "again.vrkXml");
    ExpectSameDocument(*opened, *again, 0.005f);

    QFile file(folder.filePath("again.vrkXml"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().contains("Cover.Lid#")) << "the cut list that names no part";

    LitActorList actors;
    again->GetSceneManager()->GetAllActors(actors);
    // Kinds that cannot be copied pass at once; the others must yield a clone.
    for (const CLitActor* const actor : actors)
        EXPECT_TRUE(!actor->IsCopyPasteKind() || LitClone(*actor)) << qPrintable(actor->GetIdent());

    LitActorList pmis;
    again->GetSceneManager()->CollectPmiActors(pmis);
    // Has to stop here on another count, as the next line takes the first element. The cast to a
    // reference throws if the actor is of another class.
    ASSERT_EQ(pmis.size(), 1u);
    const auto& pmi = dynamic_cast<CLitActorCompositePmi&>(*pmis[0]);
    EXPECT_EQ(pmi.GetComponents().size(), 3u);
    ASSERT_TRUE(pmi.GetAssociatedGeometry());
    EXPECT_EQ(pmi.GetAssociatedGeometry()->getGeometry(0)->getNumTriangles(), 2u);

    ASSERT_EQ(again->GetHotSpotManager()->GetHotSpots().size(), 1u);
    const CLitSelectionHotSpot& hotSpot = *again->GetHotSpotManager()->GetHotSpots()[0];
    EXPECT_EQ(hotSpot.GetName(), "Round things");
    EXPECT_EQ(hotSpot.GetActors().size(), 2u);
    EXPECT_EQ(hotSpot.GetTooltip(), "Back to the block");
    // Name, actors, tooltip and link are checked one by one, so a failure tells which of them got
    // lost.
    EXPECT_TRUE(hotSpot.GetLink().IsDefined());

    const auto& cadViews = again->GetViewportManager()->GetViews(CLitView::LIT_CAD_PMI_VIEW);
    ASSERT_EQ(std::ranges::distance(cadViews), 1);
    // The view must find its parent again after two rounds through files.
    EXPECT_TRUE(dynamic_cast<CLitCADView&>(**cadViews.begin()).GetParent());
}
