#pragma once

#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

/// Settings of a few kinds, one of which isn't saved.
class LampSettings : public CLitPropertySet {
public:
    LampSettings() {
        const auto on = LitMake<CLitProp<bool>>(u"Lamp.On");
        const auto power = LitMake<CLitPropNumerical<float>>(u"Lamp.Power");
        const auto name = LitMake<CLitPropString>(u"Lamp.Name");
        const auto secret = LitMake<CLitPropString>(u"Lamp.Secret");
        power->SetValue(40);
        name->SetValue("lamp");
        secret->SetValue("default");
        secret->SetSave(false);
        for (const LitRef<CLitProperty>& property :
             {LitRef<CLitProperty>(name), {power}, {on}, {secret}})
            SetProperty(property);
        ResetChangedAll();
    }

    float GetPower() const { return Find<CLitPropNumerical<float>>(u"Lamp.Power")->GetValue(); }
    void SetPower(float power) { Find<CLitPropNumerical<float>>(u"Lamp.Power")->SetValue(power); }
    QString GetText(const char16_t* name) const { return Find<CLitPropString>(name)->GetValue(); }
    void SetText(const char16_t* name, const QString& text) {
        Find<CLitPropString>(name)->SetValue(text);
    }
};
