#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/object/LitLong.h"

#include <QDateTime>
#include <QString>

#include <cstdint>

/// The forms of numbers, texts and dates: an attribute "Value" in XML (a date has one a field), a
/// number or a text in the registry.
template <class T>
struct LitScalarForm : LitValueFormBase<T> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const T& value);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent, T& value);
    static void SaveToRegistry(const CLitProperty& property, const platform::RegistryKey& key,
                               const T& value);
    static bool LoadFromRegistry(CLitProperty& property, const platform::RegistryKey& key,
                                 T& value);
};

template <>
struct LitValueForm<bool> : LitScalarForm<bool> {};
template <>
struct LitValueForm<std::uint8_t> : LitScalarForm<std::uint8_t> {};
template <>
struct LitValueForm<std::int32_t> : LitScalarForm<std::int32_t> {};
template <>
struct LitValueForm<std::uint32_t> : LitScalarForm<std::uint32_t> {};
template <>
struct LitValueForm<CLitLong> : LitScalarForm<CLitLong> {};
template <>
struct LitValueForm<CLitULong> : LitScalarForm<CLitULong> {};
template <>
struct LitValueForm<float> : LitScalarForm<float> {};
template <>
struct LitValueForm<double> : LitScalarForm<double> {};

template <>
struct LitValueForm<QString> : LitScalarForm<QString> {
    static std::size_t GetMemoryUsage(const QString& text) { return 2 * text.size() + 2; }
};

/// A date is the time that a clock shows, without a time zone.
template <>
struct LitValueForm<QDateTime> : LitScalarForm<QDateTime> {
    /// Dates that aren't valid are equal only when they hold nothing.
    static bool IsEqual(const QDateTime& a, const QDateTime& b) {
        return a.isValid() && b.isValid() ? a.date() == b.date() && a.time() == b.time()
                                          : a.isNull() && b.isNull();
    }
};
