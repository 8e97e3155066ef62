#pragma once

#include "engine/settings/preferences/LitStoredValues.h"
#include "Fennix/property/LitPropertySet.h"

/// What dialogs, pages and panes remember beside the preferences. The frame loads all keys when it
/// is made and saves some when it goes; in between they live in memory.
class CLitGUISettings : public CLitPropertySet {
public:
    static CLitGUISettings& Instance();
    CLitGUISettings() { SetDefaults(); }

    /// Below the user's key. Without one nothing is loaded or saved.
    void SetRegistryPath(const QString& path) { m_strRegistryPath = path; }
    /// True when every key was stored; the others keep their values.
    bool Load();
    /// What was changed here: other programs save theirs, too.
    void Save();
    void SetDefaults();

#define LIT_GUI_SETTING(Value, name, ...)                                                          \
    Value Get##name() const;                                                                       \
    void Set##name(const Value& value);
#include "gui/controls/frame/LitGUISettings.def"

    /// Groups of the property grid, 0 to 99. Others have no key and are always expanded.
    /// @{
    static QString GroupKey(int group);
    bool IsGroupExpanded(int group) const;
    void SetGroupExpanded(int group, bool expanded);
    /// @}

private:
    void InitGroupStates();

    QString m_strRegistryPath;
    LitStoredValues m_storedValues;
};
