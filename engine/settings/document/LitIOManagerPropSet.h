#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

class CLitFeatureFilter;

/// How a document is imported, exported and loaded. Every document has its own; new ones start with
/// those of CLitVornicPreferences.
class CLitIOManagerPropSet : public virtual CLitPropertySet {
public:
    CLitIOManagerPropSet();

#define LIT_SETTING LIT_DECLARE_SETTING
#define LIT_SETTING_AS LIT_DECLARE_SETTING_AS
#include "engine/settings/document/LitIOManagerPropSet.def"

    /// IOLanguage or, where that is empty, the language of the program.
    QString GetEffectiveLanguage() const;

    /// Which features an import takes over. Never kept in the registry.
    CLitFeatureFilter GetIOFeaturesFilter() const;
    void SetIOFeaturesFilter(const CLitFeatureFilter& filter);
};
