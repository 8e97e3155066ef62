/*
 * Holds the chosen vertical direction as an enumerated value plus, at times, a frame of its own.
 * The value alone serves comparison, storage and lookup in the base class; the methods here add
 * the frame to each of these. Turn is where a frame comes into being from a value, by rotating the
 * axes that the value stands for.
 */
#include "engine/views/navigation/LitPropVertical.h"

#include "engine/geometry/math/LitFrameForm.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "platform/Xml.h"

static constexpr char AXES[] = "Axes";

void CLitPropVertical::SetValue(const std::uint32_t& value) {
    m_axes.reset();
    CLitPropEnum::SetValue(value);
}

void CLitPropVertical::Turn(const sglMatrixf& place) {
    // Value 6 names no world axis, so LitGetWorldAxes would have nothing to start from.
    if (std::int32_t(GetValue()) == OF_SYSTEM) return;
    const CLitFrame former = m_axes.value_or(LitGetWorldAxes(std::int32_t(GetValue())));
    CLitFrame axes;
    axes.SetFromXAndZAxes({}, CLitFrame::TransformVector(place, former.GetXAxis()),
                          CLitFrame::TransformVector(place, former.GetZAxis()));
    if (axes.IsNear(former)) return;
    // SetValue empties m_axes, so the frame has to be stored after it.
    SetValue(std::uint32_t(LitFindNearestAxis(axes.GetZAxis())));
    m_axes = axes;
}

bool CLitPropVertical::IsEqual(const CLitProperty* other) const {
    const auto* const vertical = dynamic_cast<const CLitPropVertical*>(other);
    // Another type of property counts as having no frame; the base class comparison still has its
    // say.
    const std::optional<CLitFrame> axes = vertical ? vertical->m_axes : std::nullopt;
    return CLitPropEnum::IsEqual(other) && m_axes.has_value() == axes.has_value() &&
           (!axes || m_axes->IsNear(*axes));
}

void CLitPropVertical::WriteXml(const platform::XmlElement& parent) const {
    CLitPropEnum::WriteXml(parent);
    if (m_axes && ShouldSave()) WriteXmlFrame(parent.child(GetXmlName()), *m_axes, AXES);
}

bool CLitPropVertical::ReadXml(const platform::XmlElement& parent,
                               const CLitPropertyContext& context) {
    if (!CLitPropEnum::ReadXml(parent, context)) return false;
    m_axes.reset();
    if (const platform::XmlElement element = parent.child(GetXmlName()).child(AXES)) {
        CLitFrame read;
        ReadXmlFrame(element, read);
        const CLitFrame axes({}, read.GetXAxis(), read.GetYAxis());
        // Those of a damaged file may lie on each other.
        if (axes.GetZAxis().length() > 0.5f) m_axes = axes;
    }
    return true;
}
