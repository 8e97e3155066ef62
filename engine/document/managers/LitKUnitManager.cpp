/*
 * Gives a new unit manager the length, angle, area and volume units of the preferences. They are
 * read once, in the constructor, so nothing here follows a later change of the preferences.
 */
#include "engine/document/managers/LitKUnitManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/settings/preferences/LitVornicPreferences.h"

static const LitManagerRegistrar<CLitKUnitManager, CLitIObsUnit> s_unitManagerRegistrar;

CLitKUnitManager::CLitKUnitManager() {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    SetLengthUnit(defaults.GetLengthUnit());
    SetAngleUnit(defaults.GetAngleUnit());
    SetAreaUnit(defaults.GetAreaUnit());
    SetVolumeUnit(defaults.GetVolumeUnit());
}
