#pragma once

#include "Fennix/object/LitLong.h"
#include "Fennix/values/LitColor.h"

#include <QString>

#include <cstdint>

/// What the accessors of a setting take and give, by its kind.
struct LitSettingValue {
    using Flag = bool;
    using Count = std::uint32_t;
    using Choice = std::uint32_t;
    using Number = std::int32_t;
    using Long = CLitLong;
    using ULong = CLitULong;
    using Real = float;
    using Text = QString;
    using Path = QString;
    using Color = CLitColor;
    /// Numbers that may be typed with their unit.
    /// @{
    using Pixels = std::uint32_t;
    using PixelNumber = std::int32_t;
    using Percent = std::uint32_t;
    using PercentNumber = std::int32_t;
    using Share = float;
    using Degrees = float;
    /// Of the sheet.
    using Millimetres = float;
    /// In the model, shown in the document's unit.
    using Length = float;
    /// @}
};

/// A class that consists of settings has a list of them beside it (LitIOManagerPropSet.def): a row
/// a setting, from which its accessors, its place in the property grid and its first value come.
///
///   LIT_SETTING(Flag, IOHealing, 81, false, false)
///
/// is GetIOHealing() and SetIOHealing(bool) for the key "IOHealing", shown in group 81, false at
/// first, and false in a set that has lost the key. LIT_SETTING_AS names the key when it has dots.
/// These declare the accessors when the list is included in the class.
/// @{
#define LIT_DECLARE_SETTING(kind, name, ...)                                                       \
    LitSettingValue::kind Get##name() const;                                                       \
    void Set##name(const LitSettingValue::kind& value);
#define LIT_DECLARE_SETTING_AS(kind, name, ...) LIT_DECLARE_SETTING(kind, name)
/// @}
