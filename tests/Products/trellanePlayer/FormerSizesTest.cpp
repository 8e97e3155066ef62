#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/geometry/Solids.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

TEST_F(OpenPlayer, former_sizes_are_told_once_also_of_a_document_that_was_open_before) {
    const struct {
        const char* m_measured;
        float m_bore;
        bool m_isTold;
    } cases[] = {{"Bore", 0.1f, false},
                 {"Bore", 0.12f, true},
                 {"Bore", 0.12f, false},
                 {"New bore", 0.12f, true}};
    for (const auto& [name, bore, isTold] : cases) {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        const auto part = test::AddSolid(*core, test::MakeTubeCorners(0.3f, bore, 0.4f, 64));
        Surveyor(*core).Add<CLitQuotationDiameter>(
            name, {Surveyor::Face(part.get(), {0, 0, 0.2f}, {0, 0, 1})}, {1, 1, 0},
            [](CLitQuotationCircle& diameter) { diameter.SetRadius(0.1f); });
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("pump.vrk"), {}));
        m_prompts.texts.clear();
        Open("pump.vrk");
        EXPECT_EQ(m_prompts.texts.join(u' ').contains(name), isTold) << name << ' ' << bore;
    }
}
