#include "engine/annotations/text/LitText.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/SampleDocument.h"

// Measurements of a document that another one holds.

namespace {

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
    for (const LitRef<CLitVornic>& document : {outer, OpenDocument(copy)}) {
        const auto placed = FindMeasurements(*document);
        for (const auto& [name, measurement] : FindMeasurements(*alone))
            EXPECT_EQ(placed.at(name)->GetTextString(), measurement->GetTextString());
    }
}
