/*
 * Extends the location property with a marker stored as an attribute of its XML element, and edits
 * its frames through a copy.
 */
#include "engine/geometry/math/LitPropFrame.h"

#include "platform/Xml.h"

template class CLitProp<CLitFrame>;
template class CLitProp<CLitLocation>;

static constexpr char ON_WAY[] = "OnWay";

void CLitPropLocation::WriteXml(const platform::XmlElement& parent) const {
    CLitProp::WriteXml(parent);
    // Only when the value is saved is there an element to mark; a missing attribute reads as
    // false.
    if (m_bOnWay && ShouldSave()) parent.child(GetXmlName()).setAttribute(ON_WAY, "1");
}

bool CLitPropLocation::ReadXml(const platform::XmlElement& parent,
                               const CLitPropertyContext& context) {
    if (!CLitProp::ReadXml(parent, context)) return false;
    m_bOnWay = parent.child(GetXmlName()).attribute(ON_WAY) == u"1";
    return true;
}

void CLitPropLocation::ChangeFrames(const std::function<void(CLitFrame&)>& change) {
    CLitLocation location = GetValue();
    CLitFrame frame = location.GetFrame();
    change(frame);
    // The pivot stays, or it would be changed twice.
    location.SetFrame(frame, false);
    if (location.FindAttachedFrame()) change(location.GetAttachedFrame());
    SetValue(location);
}
