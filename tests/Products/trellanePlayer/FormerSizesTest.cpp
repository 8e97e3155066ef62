#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/values/LitLink.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/geometry/Solids.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

TEST_F(OpenPlayer, former_sizes_are_told_to_whoever_reads_them) {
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
        // Whoever can't save the document reads the numbers all the same.
        core->GetIOManager()->m_record.m_bHasRights = true;
        core->GetIOManager()->m_record.m_nRights = LIT_RIGHTS_DEFAULT & ~LIT_RIGHT_SAVE;
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("pump.vrk"), {}));
        m_prompts.texts.clear();
        Open("pump.vrk");
        EXPECT_EQ(m_prompts.texts.join(u' ').contains(name), isTold) << name << ' ' << bore;
    }

    ASSERT_TRUE(WriteSample(m_user.path("other.vrk")));
    const auto isToldIn = [this](const QString& name, bool byLink) {
        m_prompts.texts.clear();
        if (byLink) {
            GetFrame().GetVornic()->GetLinkManager()->Activate(CLitLink(m_user.path(name)));
            EXPECT_TRUE(
                waitFor([&] { return GetFrame().GetView()->GetPath() == m_user.path(name); }));
        } else {
            Open(name);
        }
        return m_prompts.texts.join(u' ').contains("New bore");
    };
    // Chapters of a handbook.
    EXPECT_FALSE(isToldIn("other.vrk", true));
    EXPECT_FALSE(isToldIn("pump.vrk", true));
    // Somebody else comes after another document.
    EXPECT_FALSE(isToldIn("other.vrk", false));
    EXPECT_TRUE(isToldIn("pump.vrk", false));
}

static void Remove(CLitVornic& core, const QString& name) {
    const auto removal = LitMake<CLitCmdChangeActors>(&core);
    for (CLitActor* const part : core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        if (part->GetDisplayName() == name) removal->RemoveActor(part);
    core.GetCommandManager()->PushCommand(removal);
}

TEST_F(OpenPlayer, labels_of_parts_that_a_new_version_of_a_product_lacks_are_told_once) {
    const QString product = m_user.path("pump.vrkXml");
    const LitRef<CLitVornic> pump = MakeDocument();
    pump->GetSceneManager()->CreateScene();
    for (const char* const name : {"Base", "Cover", "Screw"}) {
        const auto part = test::AddSolid(*pump, test::MakeCubeCorners());
        part->SetDisplayName(name);
        part->CaptureNeutralSet();
    }
    ASSERT_TRUE(pump->GetIOManager()->SaveByExtension({}, product, {}));

    const LitRef<CLitVornic> book = MakeDocument();
    ASSERT_TRUE(book->GetSceneManager()->InsertProduct(product, nullptr, "Pump", true));
    Surveyor surveyor(*book);
    for (CLitActor* const part :
         LitActorList(book->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))) {
        const auto label = LitMake<CLitTextMultiplePoints>(book.get());
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = 0;
        anchor->SetOwner(part);
        label->AddAnchor(anchor.get());
        surveyor.Enter(*label, part->GetDisplayName() + " label");
    }
    ASSERT_TRUE(book->GetIOManager()->SaveByExtension({}, m_user.path("book.vrkXml"), {}));

    const struct {
        const char* m_removed;
        QStringList m_told;
    } versions[] = {{"", {}}, {"Cover", {"Cover"}}, {"Screw", {"Cover", "Screw"}}};
    for (const auto& [removed, told] : versions) {
        SCOPED_TRACE(removed);
        Remove(*pump, removed);
        ASSERT_TRUE(pump->GetIOManager()->SaveByExtension({}, product, {}));
        for (const bool isNew : {true, false}) {
            m_prompts.texts.clear();
            Open("book.vrkXml");
            const QString message = m_prompts.texts.join(u' ');
            for (const char* const name : {"Base", "Cover", "Screw"})
                EXPECT_EQ(message.contains(name + QStringLiteral(" label")),
                          isNew && told.contains(name))
                    << name << " in " << qPrintable(message);
        }
    }

    // Whoever deletes a part here sees its label.
    Remove(*GetFrame().GetVornic(), "Base");
    ASSERT_TRUE(
        GetFrame().GetVornic()->GetIOManager()->SaveByExtension({}, m_user.path("own.vrkXml"), {}));
    m_prompts.texts.clear();
    Open("own.vrkXml");
    EXPECT_FALSE(m_prompts.texts.join(u' ').contains("Base label"));
}
