/*
 * Offers the projection, field of view, height and room of a camera as hidden properties and
 * stores what comes back. Each modifier pairs a property that holds the present value with the
 * setter for it, and AppendCameraModifiers gathers those that the projection calls for. The
 * setters only store; reacting to a change is left to overrides.
 */
#include "engine/views/camera/LitCameraModifiers.h"

#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitUnit.h"

namespace {

template <class Property, class Value>
LitRef<Property> MakeHidden(QStringView name, const Value& value) {
    const auto property = LitMake<Property>(name);
    property->SetValue(value);
    property->SetVisible(false);
    // Decided at compile time, so that property types without a unit can use the same template.
    if constexpr (requires { property->SetUnitType(0); })
        property->SetUnitType(CLitUnit::LIT_UNIT_NONE);
    return property;
}

} // namespace

void CLitCameraModifiers::SetPerspective(CLitProp<bool>* property) {
    if (property) m_bPerspective = property->GetValue();
}

void CLitCameraModifiers::SetHeight(CLitPropNumerical<float>* property) {
    if (property) m_fHeight = property->GetValue();
}

void CLitCameraModifiers::SetFov(CLitPropNumerical<float>* property) {
    if (property) m_fFov = property->GetValue();
}

void CLitCameraModifiers::SetRoom(CLitPropString* property) {
    if (property) m_strRoom = property->GetValue();
}

LitRef<CLitIModifier> CLitCameraModifiers::MakePerspectiveModifier() {
    return LitBind<&CLitCameraModifiers::SetPerspective>(
        this, MakeHidden<CLitProp<bool>>(u"Navigator.Camera.Proj.Persp", m_bPerspective));
}

LitRef<CLitIModifier> CLitCameraModifiers::MakeHeightModifier() {
    return LitBind<&CLitCameraModifiers::SetHeight>(
        this, MakeHidden<CLitPropNumerical<float>>(u"Navigator.Camera.Height", m_fHeight));
}

LitRef<CLitIModifier> CLitCameraModifiers::MakeFovModifier() {
    return LitBind<&CLitCameraModifiers::SetFov>(
        this, MakeHidden<CLitPropNumerical<float>>(u"Navigator.Camera.Fov", m_fFov));
}

LitRef<CLitIModifier> CLitCameraModifiers::MakeRoomModifier() {
    return LitBind<&CLitCameraModifiers::SetRoom>(
        this, MakeHidden<CLitPropString>(u"Navigator.Camera.Room", m_strRoom));
}

void CLitCameraModifiers::AppendCameraModifiers(CLitModifierList& list, bool all) {
    const auto append = [&list](const LitRef<CLitIModifier>& modifier) {
        // A derived class can leave a property out by answering null.
        if (modifier) list.push_back(modifier);
    };
    append(MakeLocationModifier());
    // In the short list a camera with perspective gets the field of view and one without gets the
    // height. With `all` both are asked for, so neither value is missed when the kind of
    // projection changes.
    if (all || IsPerspective()) append(MakeFovModifier());
    if (all || !IsPerspective()) append(MakeHeightModifier());
    append(MakePerspectiveModifier());
    append(MakeRoomModifier());
}
