/*
 * Runs filters over three parts and the root of a small document and compares the display names of
 * what passes. A filter is a set of operators, each made from a property with a reference value
 * and a kind of test, and its mode decides how their results combine. Further tests cover scaled
 * volumes, file lookup, error codes and the way through XML and back.
 */
#include "engine/selection/filters/LitFilterManager.h"

#include "engine/selection/filters/LitPropOperator.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

class LitFilterManagerTest : public testing::Test {
protected:
    LitFilterManagerTest() {
        CLitKAssyRoot& root = *m_core->GetSceneManager()->GetAssyRoot();
        for (const char* name : {"Bolt M6", "Bolt M8", "Nut M6"})
            m_objects->Add(AddPart(*m_core, root, name, name, 0).get());
        // The root is no part but joins the candidates, so a filter that lets too much through
        // shows it.
        root.SetDisplayName("Root");
        m_objects->Add(&root);
    }

    static void AddCondition(CLitOperatorSet& filter, QStringView key, LitOperatorKind kind,
                             const QString& text) {
        const auto reference = LitMake<CLitPropString>(key);
        reference->SetValue(text);
        // A failed ASSERT_TRUE leaves just this helper, so the calling test goes on.
        ASSERT_TRUE(filter.AddProperty(CLitPropOperator::Create(reference, kind)));
    }

    std::string Passing(const CLitOperatorSet& filter) const {
        LitValue<CLitSelection> result;
        EXPECT_EQ(m_filters.ApplyFilter(&filter, *m_objects, *result), LIT_PROFILE_DONE);
        QStringList names;
        for (const CLitModifiable* object : result->GetList())
            names << object->GetDisplayName();
        names.sort();
        return names.join(u',').toStdString();
    }

    // m_filters refers to an object that m_core supplies, so m_core has to be declared first.
    const LitRef<CLitVornic> m_core = MakeDocument();
    CLitKFilterManager& m_filters = *m_core->GetFilterManager();
    LitValue<CLitSelection> m_objects;
    const LitRef<CLitOperatorSet> m_filter = LitMake<CLitOperatorSet>();
};

TEST_F(LitFilterManagerTest, the_mode_combines_the_conditions) {
    AddCondition(*m_filter, u"Actor.Name", LIT_OPERATOR_CONTAIN, "bolt");
    AddCondition(*m_filter, u"Actor.Name", LIT_OPERATOR_JOKERMATCH, "*M6");
    // No mode is set yet, and meeting one condition is enough: Nut M6 lacks "bolt" but fits *M6.
    EXPECT_EQ(Passing(*m_filter), "Bolt M6,Bolt M8,Nut M6");
    m_filter->SetFilterMode(LIT_FILTER_ALL);
    EXPECT_EQ(Passing(*LitClone(*m_filter)), "Bolt M6");

    // No object has this one.
    AddCondition(*m_filter, u"Meta.Supplier", LIT_OPERATOR_DIFF, "x");
    // An object without the property fails even a DIFF condition.
    EXPECT_EQ(Passing(*m_filter), "");
    m_filter->SetFilterMode(LIT_FILTER_ANY);
    // Only the later of the two name conditions goes: were "bolt" removed instead, Nut M6 would
    // pass and Bolt M8 would not.
    EXPECT_TRUE(m_filter->RemovePropertyByName(u"Actor.Name"));
    EXPECT_EQ(Passing(*m_filter), "Bolt M6,Bolt M8");
    // Mode 2 lets nothing pass, though both bolts still meet a condition.
    m_filter->SetFilterMode(2);
    EXPECT_EQ(Passing(*m_filter), "");
}

TEST_F(LitFilterManagerTest, a_scaled_part_is_found_by_the_volume_that_it_shows) {
    auto& bolt = dynamic_cast<CLitActorMesh&>(
        *m_core->GetSceneManager()->GetAssyRoot()->FindChild(u"Bolt M6"));
    bolt.StoreVolume(10);
    sglMatrixf doubled;
    // Elements 0, 5 and 10 are the diagonal, so each axis is doubled and the volume grows by 2 * 2
    // * 2: the stored 10 shows as 80, just above the 79 asked for.
    doubled[0] = doubled[5] = doubled[10] = 2;
    CLitFrame frame;
    frame.SetMatrix(doubled);
    bolt.SetLocalFrame(frame);
    const auto volume = LitMake<CLitPropNumerical<float>>(u"Actor.Prop.Volume");
    volume->SetValue(79);
    ASSERT_TRUE(m_filter->AddProperty(CLitPropOperator::Create(volume, LIT_OPERATOR_SUP)));
    EXPECT_EQ(Passing(*m_filter), "Bolt M6");
}

TEST_F(LitFilterManagerTest, files_are_looked_for_where_the_document_has_them) {
    const QTemporaryDir folder;
    // Opening for writing creates the empty file, and the temporary object closes it at once.
    EXPECT_TRUE(QFile(folder.filePath("wood.png")).open(QFile::WriteOnly));
    m_core->GetIOManager()->AddPath(folder.path());
    const auto path = LitMake<CLitPropPath>(u"Texture.Map.Path");
    for (CLitModifiable* const object : m_objects->GetList()) {
        // One property object serves all parts, so Apply has to take over its value; otherwise nut
        // and bolts would end up with the same path.
        path->SetValue(object->GetDisplayName() == "Nut M6" ? "gone.png" : "wood.png");
        if (const auto modifier = object->FindModifier(path->GetID(), true))
            modifier->Apply(path.get());
    }
    ASSERT_TRUE(m_filter->AddProperty(CLitPropOperator::Create(path, LIT_OPERATOR_EXIST)));
    EXPECT_EQ(Passing(*m_filter), "Bolt M6,Bolt M8");
}

TEST_F(LitFilterManagerTest, a_missing_and_an_empty_filter_are_reported) {
    LitValue<CLitSelection> result;
    EXPECT_EQ(m_filters.ApplyFilter(nullptr, *m_objects, *result), LIT_PROFILE_NOT_LOADED);
    // The returned code, not the empty result, tells an empty filter from one that nothing passed.
    const int code = m_filters.ApplyFilter(m_filter.get(), *m_objects, *result);
    EXPECT_EQ(m_filters.GetErrorText(code, "filter", "Mine"), "The filter 'Mine' is empty.");
    EXPECT_TRUE(result->IsEmpty());
}

TEST_F(LitFilterManagerTest, a_saved_filter_finds_the_same_objects) {
    m_filter->SetFilterMode(LIT_FILTER_ALL);
    // The class condition keeps out the root, whose name also contains a t. Were the mode lost and
    // one condition enough, all four objects would pass.
    AddCondition(*m_filter, u"Modifiable.ClassName", LIT_OPERATOR_EQUAL, "CLitActorMesh");
    AddCondition(*m_filter, u"Actor.Name", LIT_OPERATOR_MATCH, "t");
    AddCondition(*m_filter, u"Actor.Name", LIT_OPERATOR_DIFF, "Bolt M8");
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vrkFilterSet");
    ASSERT_TRUE(m_filter->SaveToXmlFile(path));
    const auto loaded = m_filters.LoadProfile(path, false);
    EXPECT_EQ(Passing(dynamic_cast<CLitOperatorSet&>(*loaded)), "Bolt M6,Nut M6");
}

TEST_F(LitFilterManagerTest, conditions_that_cannot_be_read_are_left_out) {
    m_filters.AddAvailableProperties(m_filter.get());
    m_filter->LoadFromXmlFile("<F><Operator Type='Odd'><Actor.Name Value='Root'/></Operator>"
                              "<Operator Type='StringEqual'><No.Such Value='a'/></Operator>"
                              "<Operator Type='StringEqual'/>"
                              "<Operator Type='ColorEqual'><Actor.Name Value='Root'/></Operator>"
                              "<Operator1 Type='stringcontain'> <Actor.Name Value='M8'/>"
                              "</Operator1></F>",
                              true);
    // Five elements leave two conditions. Bolt M8 gets in through the last, whose numbered tag and
    // lower-case type are accepted; the two that name Root do not let it in.
    EXPECT_EQ(m_filter->GetConditions().size(), 2u);
    EXPECT_EQ(Passing(*m_filter), "Bolt M8");
}

} // namespace
