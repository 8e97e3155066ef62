/*
 * Sends frame and location properties through an XML document and compares what comes back. The
 * writer leaves out parts that a reader can restore, so the tests look at the elements as well as
 * the values. The location test then edits the written document by hand and reads it again into
 * the same property.
 */
#include "engine/geometry/math/LitPropFrame.h"

#include <gtest/gtest.h>

#include "platform/Xml.h"

namespace {

/// Writes the property into a new document and reads it back into another of the same name.
template <class Property>
Property throughXml(const Property& property, platform::XmlDocument& document) {
    const platform::XmlElement root = document.root().appendElement("Root");
    property.WriteXml(root);
    // Reading finds its element by the property's ID, so both properties must have the same one.
    Property read(property.GetID());
    EXPECT_TRUE(read.ReadXml(root));
    return read;
}

// Scales the Y axis alone: 1 leaves a plain placement, 2 stretches it and -1 mirrors it. The 1e-4
// in the origin would be lost if numbers were written with too few decimals.
CLitFrame turned(float scale) {
    CLitFrame frame({1.5f, -2, 1e-4f}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0});
    sglMatrixf matrix = frame.GetMatrix();
    matrix.setColumn(1, matrix.column(1) * scale);
    frame.SetMatrix(matrix);
    return frame;
}

} // namespace

TEST(LitPropFrame, KeepsEveryKindOfFrameThroughXml) {
    struct Case {
        const char* name;
        CLitFrame frame;
        bool origin, thirdAxis;
    };
    // VZ is needed where the cross product of the first two axes isn't the third. For a scale of 2
    // that product is (0, 0, 2), and for -1 it is (0, 0, -1), while the real axis stays (0, 0, 1).
    const Case cases[] = {{"identity", {}, false, false},
                          {"placement", turned(1), true, false},
                          {"scaled", turned(2), true, true},
                          {"mirrored", turned(-1), true, true}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CLitPropFrame property(u"Test.Frame");
        CLitFrame frame = c.frame;
        const sglVec3f ctrl{1, 2, 3};
        // One control point is set and the other isn't, so the element must have no LeftCtrl.
        frame.SetRightCtrl(&ctrl);
        property.SetValue(frame);

        platform::XmlDocument document;
        const CLitPropFrame read = throughXml(property, document);
        EXPECT_TRUE(read.GetValue().IsNearTol(frame, 1e-6));
        const platform::XmlElement element = document.documentElement().child("Test.Frame");
        EXPECT_EQ(bool(element.child("Origin")), c.origin);
        EXPECT_EQ(bool(element.child("VZ")), c.thirdAxis);
        EXPECT_FALSE(element.child("LeftCtrl"));
    }
}

TEST(LitPropFrame, LocationsComeBackWithTheirPivot) {
    CLitLocation location;
    location.SetFrame(turned(2), false);
    location.SetAttachedFrameCopy(turned(1));
    CLitPropLocation property(u"Test.Location");
    property.SetValue(location);
    EXPECT_FALSE(property.IsVisible());

    platform::XmlDocument document;
    CLitPropLocation read = throughXml(property, document);
    EXPECT_TRUE(read.GetValue().IsNearTol(location, 1e-6));
    EXPECT_TRUE(read.IsEqual(&property, 1e-6) || read.GetFlags() != property.GetFlags());

    // An older document's second pivot counts unless it is switched off.
    const platform::XmlElement end =
        document.documentElement().child("Test.Location").appendElement("EndPivot");
    // The added pivot has an origin but no axes, so it must equal a default frame moved to (9, 9,
    // 9).
    CLitFrame other;
    other.SetOrigin({9, 9, 9});
    const platform::XmlElement origin = end.appendElement("Origin");
    for (const char* name : {"X", "Y", "Z"})
        origin.setAttribute(name, "9");
    end.setAttribute("IsOk", "0");
    ASSERT_TRUE(read.ReadXml(document.documentElement()));
    EXPECT_TRUE(read.GetValue().IsNearTol(location, 1e-6));
    end.setAttribute("IsOk", "1");
    ASSERT_TRUE(read.ReadXml(document.documentElement()));
    // Once switched on, the second pivot replaces the one that was read from the first.
    EXPECT_EQ(*read.GetValue().FindAttachedFrame(), other);
}
