/*
 * Checks measurements of the showcase after it was saved as a file and inserted as a product into
 * another document. Each test saves the showcase, inserts it through InsertProduct and compares
 * the result with the same file opened alone, or compares two inserted copies with each other.
 * Texts have to survive a change of unit, labels have to follow a mirrored group, and anchors have
 * to stay inside their own copy while the time changes. FindMeasurements pairs the measurements of
 * two documents by their display names.
 */
#include "engine/actors/lights/LitLight.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "Fennix/property/LitPropString.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/SampleDocument.h"

#include <ranges>

// Measurements of a document that another one holds.

namespace {

// The scene root is asked for before the actors are gathered. Names serve as keys, so of two
// measurements with the same name the later one stays. The pointers don't own anything: the
// document has to outlive the map.
std::map<QString, CLitText*> FindMeasurements(const CLitVornic& document) {
    document.GetSceneManager()->GetSceneRoot();
    LitActorList actors;
    document.GetSceneManager()->GetAllActors(actors);
    std::map<QString, CLitText*> measurements;
    for (CLitActor* const actor : actors)
        if (auto* const text = dynamic_cast<CLitText*>(actor); text && text->IsMeasurement())
            measurements[actor->GetDisplayName()] = text;
    return measurements;
}

} // namespace

TEST(PlacedMeasurementsTest, ReadTheSameInADocumentInAnotherUnit) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    CLitUnit centimetres = core->GetUnitManager()->GetLengthUnit();
    centimetres.SetRangeLitToSI(CLitUnit::LIT_UNIT_CENTIMETER);
    core->GetUnitManager()->SetLengthUnit(centimetres);
    const QString path = folder.filePath("unit.vrk"), copy = folder.filePath("copy.vrkXml");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> alone = OpenDocument(path), outer = MakeDocument();
    outer->GetSceneManager()->CreateScene();
    ASSERT_TRUE(outer->GetSceneManager()->InsertProduct(path, nullptr, "unit", true));
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, copy, {}));
    // The second document is read back from the file just written, so the texts are compared both
    // after inserting and after saving and loading.
    for (const LitRef<CLitVornic>& document : {outer, OpenDocument(copy)}) {
        const auto placed = FindMeasurements(*document);
        // A measurement that got lost on the way makes `at` throw, which fails the test too.
        for (const auto& [name, measurement] : FindMeasurements(*alone))
            EXPECT_EQ(placed.at(name)->GetTextString(), measurement->GetTextString());
    }
}

TEST(PlacedMeasurementsTest, KeepTheirLabelsInPlaceInAMirroredProduct) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument(), outer = MakeDocument();
    MakeShowcase(*core, folder.path());
    const QString path = folder.filePath("unit.vrk"), mirrored = folder.filePath("mirrored.vrkXml");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
    outer->GetSceneManager()->CreateScene();
    CLitKAssyGroup* const product =
        outer->GetSceneManager()->InsertProduct(path, nullptr, "unit", true);
    ASSERT_TRUE(product);
    CLitFrame place({100, 400, 50}, {2, 1, 3}, {-1, 4, 1});
    sglMatrixf matrix = place.GetMatrix();
    // Turning one axis round changes the sign of the determinant: a right-handed frame becomes
    // left-handed, which no rotation can do.
    for (const int i : {0, 1, 2})
        matrix[i] *= -1;
    place.SetMatrix(matrix);
    product->SetWorldFrame(place);
    product->CaptureNeutralSet();
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, mirrored, {}));

    const LitRef<CLitVornic> alone = OpenDocument(path), opened = OpenDocument(mirrored);
    const auto placed = FindMeasurements(*opened);
    // Text positions are local to their measurement, so they are brought into the world before
    // they are compared.
    const auto getLabel = [](const CLitText& text) {
        return text.GetWorldFrame().PointToGlobal(text.GetDrawText()->GetTextPosition());
    };
    for (const auto& [name, measurement] : FindMeasurements(*alone)) {
        // A chain has no label of its own.
        if (dynamic_cast<const CLitQuotationProjected*>(measurement)) continue;
        // The label of the document opened alone, sent through the mirrored frame, is where the
        // placed label has to be.
        const sglVec3f expected = place.PointToGlobal(getLabel(*measurement));
        EXPECT_LT(getLabel(*placed.at(name)).distance(expected), 0.1f) << qPrintable(name);
    }
}

TEST(PlacedMeasurementsTest, StayWithTheCopyOfAChangedProductAtAllTimes) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument(), outer = MakeDocument();
    MakeShowcase(*core, folder.path());
    LitActorList pubs;
    core->GetSceneManager()->GetAllActors(pubs);
    // An iterator into `pubs`, so it may be used until erase_if shortens that list below and no
    // longer.
    const auto aimedAt = std::ranges::find_if_not(pubs, &CLitActor::IsSpecialActor);
    for (CLitActor* const actor : pubs)
        if (actor->IsLight()) actor->FindAnchor(CLitLight::TARGET)->SetOwner(*aimedAt);
    // Searched from the end, to get another part than the first one at which the lights aim.
    CLitActor* const other =
        *std::ranges::find_if_not(std::views::reverse(pubs), &CLitActor::IsSpecialActor);
    const auto quote = LitMake<CLitPropString>(u"Actor.ToolTip");
    // A tool tip that quotes the name of another part by its ident; once inserted, the quote has
    // to name the part of the same product.
    quote->SetValue(QStringLiteral("$(%1#Actor.Name)").arg(other->GetIdent()));
    (*aimedAt)->SetNeutralValue(quote.get());
    std::erase_if(pubs, [](const CLitActor* actor) {
        return !actor->HasKind(LIT_KIND_PUBLICATION | LIT_KIND_LIGHT);
    });
    const auto keys = LitMake<CLitCmdMoveKeys>(core->GetKeyframer());
    // Gives the publications and lights keys at 0, from which the tracks used below come.
    keys->KeyObjects(0, {pubs.begin(), pubs.end()});
    core->GetCommandManager()->PushCommand(keys);
    // Notes point at another part later.
    for (const CLitActor* const actor : pubs)
        for (const auto& [id, anchor] : actor->GetAnchorMap()) {
            const auto* const text = dynamic_cast<const CLitText*>(actor);
            // Leaves this actor, as the loop over its anchors is what ends here.
            if (!text || text->IsMeasurement()) break;
            const CLitTrack* const track = actor->GetTrack(CLitPropAnchor::GetIDOf(id));
            if (!track || !anchor->GetOwner() || anchor->GetOwner() == other) continue;
            // Works on a clone, so that the value at 0 keeps its owner and just the new key at 50
            // has the other one.
            const LitRef<CLitProperty> later = LitClone(*track->GetKeyMap()->GetValueAt(0));
            auto& value = dynamic_cast<CLitPropAnchor&>(*later);
            CLitAnchor3D moved = value.GetValue();
            moved.SetOwner(other);
            value.SetValue(moved);
            track->GetKeyMap()->AddKeyValue(50, later);
            // One anchor that changes its owner is enough for each note.
            break;
        }
    const QString path = folder.filePath("unit.vrk");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
    CLitSceneManager& scene = *outer->GetSceneManager();
    scene.CreateScene();
    CLitKAssyGroup* const first = scene.InsertProduct(path, nullptr, "unit", true);
    ASSERT_TRUE(first);
    std::vector<CLitActor*> actors;
    first->CollectActors(actors);
    const auto part = std::ranges::find_if_not(actors, &CLitActor::IsSpecialActor);
    // Makes the first product differ from its file before the same file is inserted again.
    test::ChangeValue<CLitPropString>(**part, u"Actor.Name", QStringLiteral("Changed"));
    CLitKAssyGroup* const copy = scene.InsertProduct(path, nullptr, "unit", true);
    ASSERT_TRUE(copy);

    actors.clear();
    copy->CollectActors(actors);
    // Idents inside a product start with that of the product and a dot, so a quote that still led
    // to the first product would not have this beginning.
    const QString own = "$(" + copy->GetIdent() + '.';
    EXPECT_EQ(1, std::ranges::count_if(actors, [&](const CLitActor* actor) {
                  const auto* const text = dynamic_cast<const CLitPropString*>(
                      actor->GetNeutralProperty(quote->GetID()));
                  return text && text->GetValue().startsWith(own);
              }));

    // Counts the anchors that are attached to a node and climbs from each owner through its
    // parents. Reaching the product means that the owner is its own part; running out of parents
    // means that the anchor holds on to something outside, which fails.
    const auto countAttached = [&](CLitKAssyGroup& product) {
        int count = 0;
        actors.clear();
        product.CollectActors(actors);
        for (const CLitActor* const actor : actors)
            for (const auto& [id, anchor] : actor->GetAnchorMap()) {
                const auto* node = dynamic_cast<const CLitAssyNode*>(anchor->GetOwner());
                if (!node) continue;
                ++count;
                while (node && node != &product)
                    node = node->GetParent();
                EXPECT_TRUE(node) << qPrintable(actor->GetDisplayName()) << ' ' << id;
            }
        return count;
    };
    // At 50 the notes have moved on to the other part. The second 0 shows that going back in time
    // restores the first owners within the same product.
    for (const float time : {0.f, 50.f, 0.f}) {
        SCOPED_TRACE(time);
        outer->GetKeyframer()->SetTimePos(time, nullptr, true);
        scene.GetSceneRoot();
        const int count = countAttached(*first);
        EXPECT_GT(count, 50);
        EXPECT_EQ(countAttached(*copy), count);
    }
}
