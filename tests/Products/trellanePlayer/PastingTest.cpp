/*
 * Copies and pastes annotations in a running player through simulated user input and compares the
 * copies with their sources. The fixture looks actors up by class name and reads the selection;
 * the test saves a showcase document, opens it and works through a list of class names. Work on
 * the document goes through See, keys and clicks through Do and Click, and WaitUntil bridges the
 * time between a key and its effect.
 */
#include "engine/annotations/text/LitText.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "samples/showcase/Showcase.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/Products/trellanePlayer/RealUser.h"
#include "tests/samples/PastedCopy.h"

#include <QClipboard>
#include <QGuiApplication>

#include <algorithm>

namespace {

class PastingTest : public OpenPlayer {
protected:
    CLitKSelectionManager& GetSelections() {
        return *GetFrame().GetVornic()->GetSelectionManager();
    }
    /// Null when there is none of that class.
    CLitActor* Find(const char* className) {
        // The class name must match exactly, so an actor of a derived class isn't found under its
        // base. Of several matches the first in the scene manager's order is returned.
        LitActorList actors;
        GetFrame().GetVornic()->GetSceneManager()->GetAllActors(actors);
        const auto found =
            std::ranges::find(actors, QLatin1String(className),
                              [](CLitActor* actor) { return actor->GetClassName(); });
        return found == actors.end() ? nullptr : *found;
    }
    // Null while no single group is selected, so callers test it before they dereference it.
    CLitActor* GetSelected() {
        CLitKAssyGroup* const selected = GetSelections().GetSingleSelectedGroup();
        return selected ? selected->AsActor() : nullptr;
    }
};

} // namespace

TEST_F(PastingTest, MarksAndMeasurementsArriveWithTheirSettingsAndValues) {
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, m_user.path("pictures"));
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("showcase.vrk"), {}));
    Open("showcase.vrk");

    RealUser::Run([&](RealUser& user) {
        const QPoint corner = user.See([this] {
            return GetFrame().GetView()->GetViewport()->GetWindow()->mapToGlobal(QPoint(20, 20));
        });
        user.Click(corner);
        // Pasting plain text creates a CLitTextMultiplePoints. The list below needs one as a
        // source, so this has to come first.
        user.See([] { QGuiApplication::clipboard()->setText("Grease the bore"); });
        user.Do({"key ctrl+v"});
        ASSERT_TRUE(user.WaitUntil([&] { return Find("CLitTextMultiplePoints"); }));
        for (const char* const name :
             {"CLitRedline", "CLitRLCircle", "CLitTextMultiplePoints", "CLitQuotationGDT",
              "CLitQuotationCoord", "CLitQuotationDiameter", "CLitQuotationBetweenPoints",
              "CLitQuotationAngle", "CLitQuotationLinear", "CLitQuotationPipeLength",
              "CLitQuotationPipeLengthMultiplePoints", "CLitQuotationArc", "CLitQuotationRadius",
              "CLitQuotationBetweenPlanes", "CLitQuotationPlanePoint", "CLitQuotationLinePoint"}) {
            SCOPED_TRACE(name);
            CLitActor* const source = user.See([&] { return Find(name); });
            ASSERT_TRUE(source);
            user.See([&] { GetSelections().Select(source, true); });
            user.Do({"key ctrl+c", "key ctrl+v"});
            // A paste selects what it has put in. A selected actor other than the source therefore
            // tells that the paste is done.
            ASSERT_TRUE(user.WaitUntil([&] { return GetSelected() && GetSelected() != source; }));
            user.See([&] {
                const CLitActor& copy = *GetSelected();
                EXPECT_EQ(copy.GetClassName(), QLatin1String(name));
                EXPECT_EQ(ListPastedDifferences(*source, copy), "");
                // Null for the classes that hold no text. For the others the reference cast below
                // throws if the copy is of another kind.
                const auto* const text = dynamic_cast<const CLitText*>(source);
                if (!text) return;
                EXPECT_EQ(dynamic_cast<const CLitText&>(copy).GetTextString().toStdString(),
                          text->GetTextString().toStdString());
            });
        }
        // What can't be pasted isn't copied.
        for (const char* const name :
             {"CLit2dWidgetText", "CLit2dWidgetImage", "CLit2dWidgetArea", "CLitActorMesh"})
            user.See([&] {
                GetSelections().Select(Find(name), true);
                EXPECT_FALSE(Run(COMMAND_COPY)) << name;
            });
    });
}
