#include "gui/pages/LitPagePreferences.h"

#include "engine/settings/preferences/LitPreferences.h"

void CLitPagePreferences::LoadValues() { LoadFromPreferences(CLitPreferences::GetInstance()); }

void CLitPagePreferences::SaveValues() { SaveToPreferences(CLitPreferences::GetInstance()); }

void CLitPagePreferences::LoadFromPreferences(const CLitPreferences& preferences) {
    LoadRows(preferences);
}

void CLitPagePreferences::SaveToPreferences(CLitPreferences& preferences) { SaveRows(preferences); }
