#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitUnit.h"

/// The property that holds a setting, by its kind.
struct LitSettingProperty {
    using Flag = CLitProp<bool>;
    using Count = CLitPropNumerical<std::uint32_t>;
    using Choice = CLitPropEnum;
    using Number = CLitPropNumerical<std::int32_t>;
    using Long = CLitPropNumerical<CLitLong>;
    using ULong = CLitPropNumerical<CLitULong>;
    using Real = CLitPropNumerical<float>;
    using Text = CLitPropString;
    using Path = CLitPropPath;
    using Color = CLitPropColor;
    using Pixels = Count;
    using PixelNumber = Number;
    using Percent = Count;
    using PercentNumber = Number;
    using Share = Real;
    using Degrees = Real;
    using Millimetres = Real;
    using Length = Real;
};

/// What its number is in, by its kind.
struct LitSettingUnit {
    std::int32_t m_nType = CLitUnit::LIT_UNIT_NONE;
    LitPlainUnit m_plain = LitPlainUnit::None;
};
struct LitSettingUnits {
    using Unit = LitSettingUnit;
    static constexpr Unit Flag{}, Count{}, Choice{}, Number{}, Long{}, ULong{}, Real{}, Text{},
        Path{}, Color{};
    static constexpr Unit Pixels{.m_plain = LitPlainUnit::Pixel}, PixelNumber = Pixels;
    static constexpr Unit Percent{.m_plain = LitPlainUnit::Percent}, PercentNumber = Percent;
    static constexpr Unit Share{.m_plain = LitPlainUnit::Share};
    static constexpr Unit Degrees{.m_plain = LitPlainUnit::Degree};
    static constexpr Unit Millimetres{.m_plain = LitPlainUnit::Millimetre};
    static constexpr Unit Length{.m_nType = CLitUnit::LIT_UNIT_LENGTH};
};

/// For settings that stand under no heading of the property grid and have no label.
constexpr std::int32_t LIT_NO_GROUP = -1;

/// A member of a property set as a setting: its key, its place in the property grid, and its value
/// in a set that lacks it or holds something else under its key.
template <class Property, LitSettingUnit UNIT = LitSettingUnit()>
class LitSetting {
public:
    using Value = typename Property::ValueType;

    LitSetting(QStringView key, std::int32_t group, const Value& missing = {},
               std::int32_t labelId = 0)
        : m_nID(CLitPropIDServer::Instance().GetID(key)),
          m_nGroup(group),
          m_nLabelId(labelId),
          m_missing(missing) {}

    std::int32_t GetID() const { return m_nID; }

    Value Get(const CLitPropertySet& set) const {
        const auto* const property = set.Find<Property>(m_nID);
        return property ? property->GetValue() : m_missing;
    }
    /// Creates the member when it is missing.
    void Set(CLitPropertySet& set, const Value& value) const {
        if (auto* const property = set.Find<Property>(m_nID)) {
            property->SetValue(value);
            return;
        }
        const LitRef<Property> property = LitMake<Property>(m_nID);
        if (m_nGroup != LIT_NO_GROUP) {
            property->SetLabelId(m_nLabelId);
            property->SetGroup(m_nGroup);
        }
        if constexpr (requires { property->SetUnitType(UNIT.m_nType); }) {
            property->SetUnitType(UNIT.m_nType);
            property->SetPlainUnit(UNIT.m_plain);
        }
        property->SetValue(value);
        set.SetProperty(property);
    }

private:
    std::int32_t m_nID;
    std::int32_t m_nGroup;
    std::int32_t m_nLabelId;
    Value m_missing;
};

/// Defines the accessors that LIT_DECLARE_SETTING declares in the class, for a key with its group,
/// its value in a set without it, and the text number of its label, if it isn't the key itself. The
/// setting is <name>Setting().
#define LIT_DEFINE_SETTING(Class, kind, name, key, ...)                                            \
    namespace Class##Settings {                                                                    \
        static const auto& name() {                                                                \
            static const LitSetting<LitSettingProperty::kind, LitSettingUnits::kind> setting(      \
                u"" key, __VA_ARGS__);                                                             \
            return setting;                                                                        \
        }                                                                                          \
    }                                                                                              \
    LitSettingValue::kind Class::Get##name() const { return Class##Settings::name().Get(*this); }  \
    void Class::Set##name(const LitSettingValue::kind& value) {                                    \
        Class##Settings::name().Set(*this, value);                                                 \
    }
