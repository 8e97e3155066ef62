#include "tests/engine/storage/DocumentFixture.h"

#include "engine/scene/LitDummy.h"

namespace {

class LitDocumentTest : public testing::Test {
protected:
    QString At(const QString& name) const { return m_folder.filePath(name); }

    static LitRef<CLitKAssyGroup> AddGroup(CLitVornic& core, CLitAssyGroup& parent,
                                           const QString& ident, const QString& name) {
        const auto group = LitMake<CLitKAssyGroup>(&core);
        group->SetName(ident);
        parent.AddChild(group.get());
        group->SetDisplayName(name);
        group->AddNeutralProperty(IdOf(u"Actor.Name"));
        return group;
    }

    QTemporaryDir m_folder;
};

} // namespace

TEST_F(LitDocumentTest, an_assembly_of_groups_comes_back) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
    const auto box = AddGroup(*core, root, "g1", QStringLiteral("Gearbox"));
    AddGroup(*core, *box, "g2", QStringLiteral("Ritzel \u00e4 <1>"));
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("a.vrkXml"), {}, false));

    const LitRef<CLitVornic> again = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*again), "");
    CLitAssyNode* const pinion = again->GetSceneManager()->FindNodeByPath("g1.g2");
    ASSERT_TRUE(pinion);
    EXPECT_EQ(pinion->GetDisplayName(), QStringLiteral("Ritzel \u00e4 <1>"));
}
