/*
 * Checks copying and pasting between two documents: m_other, which the constructor fills with
 * marks and measured plates, and the fixture's own m_core. The sources are gathered once into
 * m_sources; each test then selects and copies them one at a time through Copy and pastes on the
 * other side. The first test expects a copy that matches its source, the second expects Paste to
 * refuse what the receiving document already holds.
 */
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/views/LitUICommands.h"
#include "samples/sample/Workshop.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/annotations/TextFixture.h"
#include "tests/samples/PastedCopy.h"

namespace {

class PastedShowcaseTest : public TextFixture {
protected:
    PastedShowcaseTest() {
        m_other->GetSceneManager()->CreateScene();
        Workshop workshop(*m_other);
        const auto part =
            ::AddPart(*m_other, *m_other->GetSceneManager()->GetAssyRoot(), "Block", "Block", 0);
        AddMarks(*m_other, {part, part});
        AddMeasuredPlates(*m_other, workshop);
        m_other->GetSceneManager()->GetSceneRoot();
        LitActorList actors;
        m_other->GetSceneManager()->GetAllActors(actors);
        std::ranges::copy_if(actors, std::back_inserter(m_sources), &CLitActor::IsCopyPasteKind);
    }
    void Copy(CLitActor& source) {
        m_other->GetSelectionManager()->Select(&source, true);
        ASSERT_TRUE(m_other->GetSelectionManager()->Copy());
    }

    // Declared before m_sources, whose plain pointers lead to actors of this document; members go
    // in reverse order, so the list is gone before the document is.
    const LitRef<CLitVornic> m_other = MakeDocument();
    std::vector<CLitActor*> m_sources;
};

} // namespace

// Into a document that lacks the parts which they were attached to.
TEST_F(PastedShowcaseTest, MarksAndMeasurementsArriveWithTheirSettingsAndValues) {
    QSet<QString> classes;
    for (CLitActor* const source : m_sources) {
        SCOPED_TRACE(source->GetDisplayName().toStdString());
        Copy(*source);
        ASSERT_TRUE(GetSelections().Paste());
        CLitActor& copy = *GetSelections().GetSingleSelectedGroup()->AsActor();
        classes << copy.GetClassName();
        EXPECT_EQ(ListPastedDifferences(*source, copy), "");
        EXPECT_TRUE(copy.GetWorldFrame().IsNearTol(source->GetWorldFrame(), 1e-2));
        // For marks the comparison ends here; a measurement must also show the same value and keep
        // its text in place.
        const auto* const measured = dynamic_cast<CLitQuotation*>(source);
        if (!measured) continue;
        const auto& pasted = dynamic_cast<CLitQuotation&>(copy);
        EXPECT_EQ(pasted.GetValueText().toStdString(), measured->GetValueText().toStdString());
        EXPECT_TRUE(pasted.GetDrawText()->GetTextPosition().equals(
            measured->GetDrawText()->GetTextPosition(), 1e-3));
    }
    // Without this, the loop would pass just as well if the sources had lost their marks or their
    // line point measurements.
    EXPECT_TRUE(classes.contains("CLitRedline") && classes.contains("CLitQuotationLinePoint"));
}

TEST_F(PastedShowcaseTest, MarksAndMeasurementsThatAnotherVersionHasArentPastedAgain) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("sent.vrk");
    ASSERT_TRUE(m_other->GetIOManager()->SaveByExtension({}, path, {}));
    ShowDocument(path);
    CLitUICommands(nullptr, m_core.get()).ShowAll();
    // Runs three times: on the document as opened, after its unit became inches, and after "Plate
    // 1" was moved. None of these changes may make a known object count as new.
    const auto pasteAgain = [&] {
        for (CLitActor* const source : m_sources) {
            Copy(*source);
            EXPECT_FALSE(GetSelections().Paste()) << source->GetDisplayName().toStdString();
        }
    };
    pasteAgain();

    // Measurements read something else there.
    CLitUnit inches = m_core->GetUnitManager()->GetLengthUnit();
    inches.SetRangeLitToSI(CLitUnit::LIT_UNIT_INCH);
    m_core->GetUnitManager()->SetLengthUnit(inches);
    pasteAgain();
    for (CLitActor* const part :
         m_core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        if (part->GetDisplayName() == u"Plate 1") part->SetWorldFrame(At(40, 30));
    pasteAgain();
}
