/*
 * Holds the remembered settings as properties, with getters and setters generated from
 * LitGUISettings.def, and adds an expanded flag for each group of the property grid. The list is
 * included three times below, each time with another meaning of LIT_GUI_SETTING: for the
 * accessors, the defaults and the saving. Load fills the properties from the registry and hands
 * them to m_storedValues, through which Save later writes. SetRegistryPath has to come before
 * both, or they leave the registry alone.
 */
#include "gui/controls/frame/LitGUISettings.h"

#include "engine/settings/preferences/LitSetting.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Registry.h"

namespace {

constexpr int GRID_GROUP_COUNT = 100;
constexpr int COLLAPSED_GRID_GROUPS[] = {2, 3, 6, 7, 8, 15, 20, 22, 42, 43, 46};

// Picks the property class that stores a type of value. Whatever has no specialization below is
// stored as a number; std::uint32_t counts as an enumeration, so a setting of that type isn't a
// plain number.
template <class Value>
struct GUIPropertyOf {
    using Type = CLitPropNumerical<Value>;
};
template <>
struct GUIPropertyOf<bool> {
    using Type = CLitProp<bool>;
};
template <>
struct GUIPropertyOf<QString> {
    using Type = CLitPropString;
};
template <>
struct GUIPropertyOf<std::uint32_t> {
    using Type = CLitPropEnum;
};

template <class Value>
using GUISetting = LitSetting<typename GUIPropertyOf<Value>::Type>;

GUISetting<bool> GetGroupSetting(int group) {
    return {CLitGUISettings::GroupKey(group), LIT_NO_GROUP, true};
}

} // namespace

// The empty u"" in front joins with the key's literal and makes the whole a UTF-16 string.
#define LIT_GUI_SETTING(Value, name, key, ...)                                                     \
    Value CLitGUISettings::Get##name() const {                                                     \
        return GUISetting<Value>(u"" key, LIT_NO_GROUP).Get(*this);                                \
    }                                                                                              \
    void CLitGUISettings::Set##name(const Value& value) {                                          \
        GUISetting<Value>(u"" key, LIT_NO_GROUP).Set(*this, value);                                \
    }
#include "gui/controls/frame/LitGUISettings.def"

CLitGUISettings& CLitGUISettings::Instance() {
    static LitValue<CLitGUISettings> settings;
    return *settings;
}

// Runs in the constructor, so that an object has its initial values before anything is loaded.
void CLitGUISettings::SetDefaults() {
#define LIT_GUI_SETTING(Value, name, key, initial, saved) Set##name(initial);
#include "gui/controls/frame/LitGUISettings.def"
    InitGroupStates();
}

void CLitGUISettings::InitGroupStates() {
    // The order matters: all groups are expanded first, then the listed ones collapsed. Group 3 is
    // set to true and then to false; the other way round it would end up expanded.
    for (int group = 0; group < GRID_GROUP_COUNT; ++group)
        SetGroupExpanded(group, true);
    for (const int group : COLLAPSED_GRID_GROUPS)
        SetGroupExpanded(group, false);
}

// In spite of its name the key says whether the group is expanded.
QString CLitGUISettings::GroupKey(int group) {
    // Group 7 gives "Group7.Collapse"; -1 and 100 give an empty string, by which the callers below
    // recognize a group without a key.
    if (group < 0 || group >= GRID_GROUP_COUNT) return {};
    return QStringLiteral("Group%1.Collapse").arg(group);
}

bool CLitGUISettings::IsGroupExpanded(int group) const {
    return GroupKey(group).isEmpty() || GetGroupSetting(group).Get(*this);
}

void CLitGUISettings::SetGroupExpanded(int group, bool expanded) {
    if (!GroupKey(group).isEmpty()) GetGroupSetting(group).Set(*this, expanded);
}

bool CLitGUISettings::Load() {
    // Without a path the registry isn't touched and the result is false.
    const bool isComplete =
        !m_strRegistryPath.isEmpty() &&
        LoadFromRegistry(platform::RegistryKey::currentUser().subkey(m_strRegistryPath));
    // Done even when loading was incomplete or left out, with the values as they now stand in
    // memory.
    m_storedValues.Assign(*this);
    return isComplete;
}

void CLitGUISettings::Save() {
    if (m_strRegistryPath.isEmpty()) return;
    // Lives until the end of the function and so spans all the writes below.
    const platform::RegistryBatch batch;
    const auto target = platform::RegistryKey::currentUser().subkey(m_strRegistryPath);
    const auto save = [&](QStringView key) {
        // A key that has no property is passed over.
        if (const CLitProperty* const property = FindPropertyByName(key))
            m_storedValues.Save(*property, target);
    };
// Entries whose last argument is false keep their value in memory only and aren't written back.
#define LIT_GUI_SETTING(Value, name, key, initial, saved)                                          \
    if (saved) save(u"" key);
#include "gui/controls/frame/LitGUISettings.def"
    for (int group = 0; group < GRID_GROUP_COUNT; ++group)
        save(GroupKey(group));
}
