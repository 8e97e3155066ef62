/*
 * Covers a frame paired with a projection mode, both as a plain value and as a property stored in
 * XML. Equality needs both halves to agree. Reading either succeeds and takes over the whole
 * value, or returns false and leaves the old one alone.
 */
#include "engine/geometry/math/LitPropFrameTex.h"

#include <gtest/gtest.h>

#include "platform/Xml.h"

TEST(LitPropFrameTex, FramesOfOtherProjectionsDiffer) {
    const CLitFrame frame({1, 2, 3}, {0, 1, 0}, {0, 0, 1});
    const CLitFrameTex planar(frame, LIT_PROJECTION_PLANAR);
    EXPECT_TRUE(planar == CLitFrameTex(frame, LIT_PROJECTION_PLANAR));
    EXPECT_FALSE(planar == CLitFrameTex(frame, LIT_PROJECTION_SPHERICAL));
    EXPECT_FALSE(planar == CLitFrameTex(CLitFrame(), LIT_PROJECTION_PLANAR));
}

TEST(LitPropFrameTex, ComesBackFromXmlAndIsWrittenAgain) {
    CLitProp<CLitFrameTex> property(u"Test.Frame");
    property.SetValue({CLitFrame({1, 2, 3}, {0, 1, 0}, {0, 0, 1}), LIT_PROJECTION_CYLINDRICAL});
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("Root");
    property.WriteXml(root);

    CLitProp<CLitFrameTex> read(property.GetID());
    // Saving is switched off first to show that a successful read switches it on again, so a value
    // that came from a document is written to the next one.
    read.SetSave(false);
    ASSERT_TRUE(read.ReadXml(root));
    EXPECT_TRUE(read.GetValue() == property.GetValue());
    EXPECT_TRUE(read.ShouldSave());
}

TEST(LitPropFrameTex, NothingChangesWithoutAFrameInTheDocument) {
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("Root");
    CLitProp<CLitFrameTex> property(u"Test.Frame");
    const CLitFrameTex value(CLitFrame(), LIT_PROJECTION_PLANAR);
    property.SetValue(value);
    EXPECT_FALSE(property.ReadXml(root));
    // The element exists now but holds a mode without a frame. That must fail as a whole, without
    // taking over the mode.
    root.appendElement("Test.Frame").setAttribute("ProjectionMode", "3");
    EXPECT_FALSE(property.ReadXml(root));
    EXPECT_TRUE(property.GetValue() == value);
}
