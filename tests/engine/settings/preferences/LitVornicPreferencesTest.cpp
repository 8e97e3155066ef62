/*
 * Checks the settings that a document starts with: their copies, fallbacks, storage and editing.
 * Values set through the various setters land in one property set, which is then cloned, written
 * to the preferences key or to XML, and read into a second object for comparison. For the property
 * grid, clones of some properties are turned into choices, edited, and given back to the settings.
 * The last test covers the text form of camera views.
 */
#include "engine/settings/preferences/LitVornicPreferences.h"

#include "engine/settings/document/LitFeatureFilter.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/document/LitVornicPropertiesUI.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/settings/UserFolder.h"

#include "platform/Xml.h"

#include <gtest/gtest.h>

namespace {

LitRef<CLitVornicPropertiesBase> Make() { return LitMake<CLitVornicPropertiesBase>(); }

// "Bore" has two parameters and "Empty" has none. A filter that has been written and read is
// expected to hold just "Bore".
CLitFeatureFilter Filter() {
    CLitFeatureFilter filter;
    filter.LoadFromXml(R"(<Any><IOFeaturesFilter><FeatureType Type="Hole"><FeatureNames>
        <FeatureName Name="Bore"><KnowledgeParameters><KP>Depth</KP><KP>Width</KP>
        </KnowledgeParameters></FeatureName><FeatureName Name="Empty"/></FeatureNames>
        </FeatureType></IOFeaturesFilter></Any>)");
    return filter;
}

TEST(LitVornicPreferencesTest, the_settings_of_all_facets_share_one_set) {
    const auto settings = Make();
    settings->SetGhostAlpha(99);
    settings->SetIOCompressionBits(32);
    settings->SetHiResolutionSizeX(640);
    settings->SetFps(12);
    settings->SetAgreementMode(2);
    // One id sets several values at once: 4 gives the name Legal, a height of 356 and upright
    // paper.
    settings->SetFormatById(4);
    settings->SetGroundFallOff(0.5f);
    const auto copy = LitClone(*settings);
    EXPECT_TRUE(copy->IsEqual(*settings));
    EXPECT_EQ(copy->GetGhostAlpha(), 99);
    EXPECT_EQ(copy->GetIOCompressionBits(), 32u);
    EXPECT_EQ(copy->GetHiResolutionSizeX(), 640);
    EXPECT_EQ(copy->GetFps(), 12u);
    EXPECT_EQ(copy->GetAgreementMode(), 2u);
    EXPECT_EQ(copy->GetFormat(), "Legal");
    EXPECT_EQ(copy->GetHeight(), 356);
    EXPECT_FALSE(copy->IsLandscape());
    EXPECT_EQ(copy->GetGroundFallOff(), 0.5f);
    // The clone has properties of its own, so 13 in the copy must leave the 12 of the original
    // alone.
    copy->SetFps(13);
    EXPECT_EQ(settings->GetFps(), 12u);
}

TEST(LitVornicPreferencesTest, lost_settings_have_values_of_their_own) {
    const auto settings = Make();
    // With the properties gone, the getters answer with fallbacks of their own. Code that reads
    // settings therefore needs no check for a missing property.
    settings->RemoveAll();
    EXPECT_EQ(settings->GetIOCompressionBits(), 0u);
    EXPECT_FALSE(settings->GetIOWriteNormals());
    EXPECT_EQ(settings->GetViewVisibleBehavior(), 2u);
    EXPECT_EQ(settings->GetIOImportPMIsOverriddenColor(), CLitColor(204, 204, 230));
    EXPECT_EQ(settings->GetHiResolutionSizeX(), 2000);
    EXPECT_FLOAT_EQ(settings->GetHiResolutionSizeXmm(), 297);
    EXPECT_EQ(settings->GetViewportRenderGroundTexture(), "%QM%");
    EXPECT_TRUE(settings->GetWidgetBOMVisible());
    // Setting a value that has no property creates the property again, and it must land in its
    // usual group, 86.
    settings->SetHiResolutionAAPassNumber(4);
    EXPECT_EQ(settings->FindPropertyByName(u"ViewportManager.HiResolutionAAPassNumber")->GetGroup(),
              86);
}

TEST(LitVornicPreferencesTest, are_there_again_at_the_next_start) {
    const UserFolder user;
    const auto saved = Make();
    saved->SetViewportBkColor({1, 2, 3});
    saved->SetIOReduceAccuracyValue(0.25f);
    saved->SetIOLanguage("DEU");
    saved->SetLoadViews(true);
    saved->SaveToPreferencesKey();
    const auto read = Make();
    read->LoadFromPreferencesKey();
    std::vector<CLitProperty*> properties;
    saved->GetProperties(properties);
    // Walks over all saved properties and not just the four set above, so a type that doesn't
    // survive being stored fails here under its name.
    for (const CLitProperty* property : properties)
        EXPECT_TRUE(property->IsEqual(read->FindProperty(property->GetID())))
            << qPrintable(property->GetName());
    EXPECT_EQ(read->GetViewportBkColor(), CLitColor(1, 2, 3));
    EXPECT_EQ(read->GetEffectiveLanguage(), "DEU");
}

TEST(LitVornicPreferencesTest, what_another_program_has_saved_meanwhile_stays) {
    const UserFolder user;
    const auto mine = Make(), others = Make(), read = Make();
    // Saved first, so that both programs begin with the same stored values.
    mine->SaveToPreferencesKey();
    others->LoadFromPreferencesKey();
    CLitUnit inches = others->GetLengthUnit();
    inches.m_nRange = CLitUnit::LIT_UNIT_INCH;
    others->SetLengthUnit(inches);
    others->SetViewportBkColor({1, 2, 3});
    others->SaveToPreferencesKey();
    // This object has never read the new unit and colour and still holds the old ones. Its save
    // may write the changed frame rate alone, or it would undo the other program's work.
    mine->SetFps(13);
    mine->SaveToPreferencesKey();
    read->LoadFromPreferencesKey();
    EXPECT_EQ(read->GetLengthUnit().m_nRange, CLitUnit::LIT_UNIT_INCH);
    EXPECT_EQ(read->GetViewportBkColor(), CLitColor(1, 2, 3));
    EXPECT_EQ(read->GetFps(), 13u);
}

TEST(LitVornicPreferencesTest, a_feature_filter_comes_back_from_a_file_as_it_was) {
    const auto written = Make();
    written->SetIOFeaturesFilter(Filter());
    const platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("Settings");
    written->WriteXml(element);

    // New documents start with the filter of the defaults.
    const auto read = Make();
    // The filter is already there before the same one is read. Reading has to replace it: adding
    // to it would give Depth and Width twice.
    read->SetIOFeaturesFilter(Filter());
    read->ReadXml(element);
    const CLitFeatureFilter filter = read->GetIOFeaturesFilter();
    ASSERT_EQ(filter.m_types.size(), 1u);
    const auto& features = filter.m_types.begin()->second->m_features;
    ASSERT_EQ(features.size(), 1u);
    EXPECT_EQ(features.begin()->second->m_names, QStringList({"Depth", "Width"}));
}

TEST(LitVornicPreferencesTest, the_property_grid_edits_numbers_as_choices) {
    const auto settings = LitMake<CLitVornicProperties>();
    settings->SetIOCompressionBits(32);
    settings->SetIOFeaturesFilterPath("a.xml");
    settings->SetAgreementMode(2);
    LitValue<CLitPropertySet> shown;
    // The grid works on clones, so nothing typed there reaches the settings before it is given
    // back.
    for (const QStringView key : {u"IOCompressionBits", u"IOFeaturesFilterPath", u"AgreementMode"})
        shown->AddProperty(LitClone(*settings->FindPropertyByName(key)));

    const auto choices = LitMake<CLitVornicPropertiesUI>();
    choices->TakeOverProperties(*shown);
    // The plain number has become an enumeration under the same key. It keeps the value 32 but
    // isn't to be saved, as it exists for display.
    auto* const bits = shown->Find<CLitPropEnum>(u"IOCompressionBits");
    ASSERT_TRUE(bits);
    EXPECT_EQ(bits->GetValue(), 32u);
    EXPECT_EQ(bits->GetGroup(), 84);
    EXPECT_FALSE(bits->ShouldSave());
    // Choices are made for properties that are in the shown set. This one was not among the three.
    EXPECT_FALSE(shown->FindPropertyByName(u"IORelativeRefinementFunction"));
    bits->SetValue(8);
    shown->Find<CLitPropPath>(u"IOFeaturesFilterPath")->SetValue("b.xml");
    // Copies the edited values back and empties the shown set, so all edits have to come before
    // it. AgreementMode was not edited and returns as 2.
    CLitVornicPropertiesUI::GiveBackProperties(*shown, *settings);
    EXPECT_EQ(settings->GetIOCompressionBits(), 8u);
    EXPECT_EQ(settings->GetIOFeaturesFilterPath(), "b.xml");
    EXPECT_EQ(settings->GetAgreementMode(), 2u);
    EXPECT_EQ(shown->GetCount(), 0u);
}

TEST(LitVornicPreferencesTest, views_of_the_user_are_texts) {
    const struct {
        const char* text;
        const char* name;
        float theta, phi;
        // The form is name;theta;phi;projection; and the name may be left out. Only "persp" in
        // small letters gives perspective, and an angle that is no number becomes 0. With two or
        // five parts the whole text is dropped for an unnamed orthographic view at 0, 0.
        bool isOrthographic;
    } CASES[] = {{"Custom 1;30;45.5;ortho;", "Custom 1", 30, 45.5f, true},
                 {"10;20;persp;", "", 10, 20, false},
                 {"A;10;20;Persp;", "A", 10, 20, true},
                 {"A;x;20;persp;", "A", 0, 20, false},
                 {"", "", 0, 0, true},
                 {"1;2;", "", 0, 0, true},
                 {"a;1;2;persp;3;", "", 0, 0, true}};
    for (const auto& expected : CASES) {
        const LitCameraView view = CLitVornicPropertiesBase::ParseCameraView(expected.text);
        EXPECT_EQ(view.name, expected.name) << expected.text;
        EXPECT_FLOAT_EQ(view.theta, expected.theta) << expected.text;
        EXPECT_FLOAT_EQ(view.phi, expected.phi) << expected.text;
        EXPECT_EQ(view.isOrthographic, expected.isOrthographic) << expected.text;
    }
    // A semicolon separates the parts, so one inside the name is written as a comma. Otherwise
    // reading would count a part too many.
    EXPECT_EQ(CLitVornicPropertiesBase::FormatCameraView({"a;b", 30, 0, false}),
              "a,b;30.000000;0.000000;persp;");
}

} // namespace
