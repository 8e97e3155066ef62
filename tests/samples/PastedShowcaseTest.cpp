#include "engine/measurements/base/LitQuotation.h"
#include "samples/sample/Workshop.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/annotations/TextFixture.h"
#include "tests/samples/PastedCopy.h"

namespace {

class PastedShowcaseTest : public TextFixture {};

} // namespace

// Into a document that lacks the parts which they were attached to.
TEST_F(PastedShowcaseTest, MarksAndMeasurementsArriveWithTheirSettingsAndValues) {
    const LitRef<CLitVornic> other = MakeDocument();
    other->GetSceneManager()->CreateScene();
    Workshop workshop(*other);
    const auto part =
        ::AddPart(*other, *other->GetSceneManager()->GetAssyRoot(), "Block", "Block", 0);
    AddMarks(*other, {part, part});
    AddMeasuredPlates(*other, workshop);
    other->GetSceneManager()->GetSceneRoot();
    LitActorList actors;
    other->GetSceneManager()->GetAllActors(actors);

    QSet<QString> classes;
    for (CLitActor* const source : actors) {
        if (!source->IsCopyPasteKind()) continue;
        SCOPED_TRACE(source->GetDisplayName().toStdString());
        other->GetSelectionManager()->Select(source, true);
        ASSERT_TRUE(other->GetSelectionManager()->Copy());
        ASSERT_TRUE(GetSelections().Paste());
        CLitActor& copy = *GetSelections().GetSingleSelectedGroup()->AsActor();
        classes << copy.GetClassName();
        EXPECT_EQ(ListPastedDifferences(*source, copy), "");
        EXPECT_TRUE(copy.GetWorldFrame().IsNearTol(source->GetWorldFrame(), 1e-2));
        const auto* const measured = dynamic_cast<CLitQuotation*>(source);
        if (!measured) continue;
        const auto& pasted = dynamic_cast<CLitQuotation&>(copy);
        EXPECT_EQ(pasted.GetValueText().toStdString(), measured->GetValueText().toStdString());
        EXPECT_TRUE(pasted.GetDrawText()->GetTextPosition().equals(
            measured->GetDrawText()->GetTextPosition(), 1e-3));
    }
    EXPECT_TRUE(classes.contains("CLitRedline") && classes.contains("CLitQuotationLinePoint"));
}
