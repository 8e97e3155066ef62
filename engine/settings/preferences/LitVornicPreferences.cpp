/*
 * Keeps two separate sets of preferences, each created when it is first asked for and then shared
 * by all callers.
 */
#include "engine/settings/preferences/LitVornicPreferences.h"

CLitVornicPreferences& CLitVornicPreferences::GetInstance() {
    static LitValue<CLitVornicPreferences> defaults;
    return *defaults;
}

CLitVornicPreferences& CLitVornicPreferences::GetWorkingCopy() {
    static LitValue<CLitVornicPreferences> copy;
    return *copy;
}

QString CLitVornicPreferences::GetShownBkImagePath() const {
    return GetViewportBkImage() ? GetViewportBkImagePath() : QString();
}
