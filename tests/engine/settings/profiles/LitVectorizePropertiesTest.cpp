/*
 * Checks that vectorizing profiles survive being written to XML and being cloned. Settings go in
 * as whole records and come out both as records and through single getters, beside the paper's
 * values.
 */
#include "engine/settings/profiles/LitVectorizeProperties.h"

#include "platform/Xml.h"

#include <gtest/gtest.h>

TEST(VectorizeProperties, RecordsAndPaperTravelInOneProfile) {
    const auto saved = LitMake<CLitVectorizeProperties>();
    saved->SetHLRSettings({.m_bShowHiddenLines = true, .m_fThicknessOutlines = 0.25f});
    saved->SetRegionSettings({.m_nColors = 7});
    saved->SetLandscape(false);
    platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("Profile");
    saved->WriteXml(element);

    const auto read = LitMake<CLitVectorizeProperties>();
    read->ReadXml(element);
    EXPECT_TRUE(read->GetHLRSettings().m_bShowHiddenLines);
    EXPECT_EQ(read->GetVectorizeHLRThicknessOutlines(), 0.25f);
    EXPECT_EQ(read->GetRegionSettings().m_nColors, 7);
    EXPECT_FALSE(read->IsLandscape());
}

TEST(VectorizeProperties, ADuplicateIsEqualEvenWhenLockedOrIncomplete) {
    const auto source = LitMake<CLitVectorizeProperties>();
    // Locked and short of one property: the clone has to carry over both the lock and the gap to
    // be equal.
    source->SetModifiable(false);
    source->RemoveProperty(source->FindPropertyByName(u"Vectorize.HLR.Thickness")->GetID());
    const LitRef<CLitVectorizeProperties> copy = LitClone(*source);
    EXPECT_TRUE(copy->IsEqual(*source));
    EXPECT_FALSE(copy->IsModifiable());
    // The thickness is missing in the copy too, so the record is filled with the fallback of 50.
    EXPECT_EQ(copy->GetHLRSettings().m_fThickness, 50);
}
