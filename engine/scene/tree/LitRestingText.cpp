/*
 * Makes a hidden string property, gives it the object's neutral value of that name where there is
 * one, and binds it with a setter that does nothing.
 */
#include "engine/scene/tree/LitRestingText.h"

#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropString.h"

LitRef<CLitIModifier> LitMakeRestingText(CLitModifiable& object, QStringView key) {
    // LIT_PROP_SAVE isn't among the flags taken away here.
    const auto property = MakePropertyPrototype<CLitPropString>(
        key, {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_MERGEABLE | LIT_PROP_ANIMATABLE});
    const auto* const rest =
        dynamic_cast<const CLitPropString*>(object.GetNeutralProperty(property->GetNameID()));
    if (rest) property->SetValue(rest->GetValue());
    constexpr auto set = [](CLitModifiable&, CLitPropString*) {};
    return LitBind<set>(&object, property);
}
