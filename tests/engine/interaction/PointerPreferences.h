/*
 * Swaps the global pointer preferences for fixed defaults in the constructor and swaps the former
 * ones back in the destructor.
 */
#pragma once

#include "engine/settings/preferences/LitPreferences.h"

/// While it lives, the pointer's preferences are those of a fresh installation.
class PointerPreferences {
public:
    PointerPreferences() { Exchange(); }
    ~PointerPreferences() { Exchange(); }
    PointerPreferences(const PointerPreferences&) = delete;
    PointerPreferences& operator=(const PointerPreferences&) = delete;

private:
    // Each call swaps members and preferences: with a stored 4 and a current 7, the first sets 4
    // and keeps 7, the second sets 7 again.
    void Exchange() {
        CLitPreferences& all = CLitPreferences::GetInstance();
        all.SetMouseSensitivity(std::exchange(m_nSensitivity, all.GetMouseSensitivity()));
        all.SetHighLighting(std::exchange(m_bHighlighting, all.GetHighLighting()));
        all.SetToolTip(std::exchange(m_bToolTips, all.GetToolTip()));
        all.SetGizmos(std::exchange(m_bGizmos, all.GetGizmos()));
    }

    std::uint32_t m_nSensitivity = 4;
    bool m_bHighlighting = true;
    bool m_bToolTips = true;
    bool m_bGizmos = true;
};
