/*
 * Saves the application's preferences and document defaults on construction, resets the
 * preferences, and puts both back on destruction, so that one test does not influence the next.
 */
#pragma once

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "gui/controls/frame/LitStyle.h"
#include "tests/engine/settings/UserFolder.h"

/// Preferences and defaults as a new user has them, which a test may change at will.
class OwnSettings {
public:
    OwnSettings() {
        CLitStyle::Install();
        CLitPreferences::GetInstance().SetDefaults();
    }
    ~OwnSettings() {
        CLitPreferences::GetInstance().CopyFrom(*m_preferences);
        CLitVornicPreferences::GetInstance().CLitPropertySet::Assign(*m_defaults);
        CLitVornicPreferences::GetWorkingCopy().CLitPropertySet::Assign(*m_defaults);
    }

    const UserFolder m_user;

private:
    // Both copies are member initialisers, so they are taken before the constructor body calls
    // SetDefaults; later they would hold the reset values.
    const LitRef<CLitPreferences> m_preferences = LitClone(CLitPreferences::GetInstance());
    const LitRef<CLitPropertySet> m_defaults =
        LitClone<CLitVornicPropertiesBase>(CLitVornicPreferences::GetInstance());
};
