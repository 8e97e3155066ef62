#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Settings that are stored as plain numbers and texts, for the property grid: as choices among
/// named values, and as the path of a file.
class CLitVornicPropertiesUI : public CLitPropertySet {
public:
    CLitVornicPropertiesUI();

    LIT_DECLARE_SETTING(Choice, AgreementMode)
    LIT_DECLARE_SETTING(Choice, IORelativeRefinementFunction)
    LIT_DECLARE_SETTING(Choice, IOCompressionBits)
    LIT_DECLARE_SETTING(Path, IOFeaturesFilterPath)

    /// Puts these properties into the set, in the place and with the values of the stored ones.
    void TakeOverProperties(CLitPropertySet& set);
    /// Gives the edited values to the stored properties and takes them out of the edited set.
    static void GiveBackProperties(CLitPropertySet& edited, CLitPropertySet& stored);
};
