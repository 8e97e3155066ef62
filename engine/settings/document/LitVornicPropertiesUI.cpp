/*
 * Swaps stored settings for editable properties with the same IDs, and back again after editing.
 * The constructor prepares the editable ones, TakeOverProperties puts them into a set in place of
 * the plain ones, and GiveBackProperties writes their values to a stored set and removes them from
 * the edited one.
 */
#include "engine/settings/document/LitVornicPropertiesUI.h"

#include "engine/settings/document/LitVornicPropertiesBase.h"
#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitVornicPropertiesUI, Choice, AgreementMode, "AgreementMode", 0)
LIT_DEFINE_SETTING(CLitVornicPropertiesUI, Choice, IORelativeRefinementFunction,
                   "IORelativeRefinementFunction", 0)
LIT_DEFINE_SETTING(CLitVornicPropertiesUI, Choice, IOCompressionBits, "IOCompressionBits", 0)
LIT_DEFINE_SETTING(CLitVornicPropertiesUI, Path, IOFeaturesFilterPath, "IOFeaturesFilterPath", 0)

namespace {

using Choice = LitSettingProperty::Choice;
using Path = LitSettingProperty::Path;

// Does nothing unless both sides have the property in the expected type. The set receives this
// object's own property, not a clone.
template <class Edited, class Stored>
void TakeOver(std::int32_t id, const CLitPropertySet& own, CLitPropertySet& set) {
    Edited* const edited = own.Find<Edited>(id);
    const Stored* const stored = set.Find<Stored>(id);
    if (!edited || !stored) return;
    // The value must be read before SetProperty, which puts the edited property in the place of
    // the stored one.
    edited->SetValue(typename Edited::ValueType(stored->GetValue()));
    set.SetProperty(LitRef(edited));
}

template <class Edited, class Stored>
void GiveBack(std::int32_t id, CLitPropertySet& edited, const CLitPropertySet& stored) {
    const Edited* const source = edited.Find<Edited>(id);
    Stored* const target = stored.Find<Stored>(id);
    // Without a matching target the edited property stays where it is.
    if (!source || !target) return;
    target->SetValue(typename Stored::ValueType(source->GetValue()));
    // Comes last, because source belongs to the edited set and its value must have been read by
    // then.
    edited.RemoveProperty(id);
}

} // namespace

CLitVornicPropertiesUI::CLitVornicPropertiesUI() {
    SetAgreementMode(1);
    SetIORelativeRefinementFunction(0);
    SetIOCompressionBits(32);
    SetIOFeaturesFilterPath({});
    // A default document set lends its groups, since the definitions above only say 0:
    // AgreementMode gets 75 this way. The result of FindProperty is used at once, so each setting
    // of this class needs a counterpart with the same key in CLitVornicPropertiesBase.
    const auto stored = LitMake<CLitVornicPropertiesBase>();
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    for (CLitProperty* property : properties) {
        property->SetGroup(stored->FindProperty(property->GetID())->GetGroup());
        property->SetSave(false);
    }
}

void CLitVornicPropertiesUI::TakeOverProperties(CLitPropertySet& set) {
    // The second type has to be the one with which the stored setting is defined, such as ULong
    // for AgreementMode; with another one the setting is skipped.
    TakeOver<Choice, LitSettingProperty::ULong>(
        CLitVornicPropertiesUISettings::AgreementMode().GetID(), *this, set);
    TakeOver<Choice, LitSettingProperty::Count>(
        CLitVornicPropertiesUISettings::IORelativeRefinementFunction().GetID(), *this, set);
    TakeOver<Choice, LitSettingProperty::Count>(
        CLitVornicPropertiesUISettings::IOCompressionBits().GetID(), *this, set);
    TakeOver<Path, LitSettingProperty::Text>(
        CLitVornicPropertiesUISettings::IOFeaturesFilterPath().GetID(), *this, set);
}

void CLitVornicPropertiesUI::GiveBackProperties(CLitPropertySet& edited, CLitPropertySet& stored) {
    // These pairs must mirror those of TakeOverProperties, or an edited property would remain in
    // the set.
    GiveBack<Choice, LitSettingProperty::ULong>(
        CLitVornicPropertiesUISettings::AgreementMode().GetID(), edited, stored);
    GiveBack<Choice, LitSettingProperty::Count>(
        CLitVornicPropertiesUISettings::IORelativeRefinementFunction().GetID(), edited, stored);
    GiveBack<Choice, LitSettingProperty::Count>(
        CLitVornicPropertiesUISettings::IOCompressionBits().GetID(), edited, stored);
    GiveBack<Path, LitSettingProperty::Text>(
        CLitVornicPropertiesUISettings::IOFeaturesFilterPath().GetID(), edited, stored);
}
