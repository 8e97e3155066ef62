#pragma once

#include <cstddef>

namespace platform {
class RegistryKey;
class XmlElement;
} // namespace platform

class CLitProperty;

/// How a property's value looks in an XML document and in the settings registry, and when two
/// values are equal. Every value type specialises it beside itself, derived from
/// LitValueFormBase, with at least
///
///   static void WriteXml(const CLitProperty&, const platform::XmlElement& parent, const T&);
///   static bool ReadXml(CLitProperty&, const platform::XmlElement& parent, T&);
///
/// The value's element is named after the property. A reader answers whether it read the value,
/// and leaves it as it was when it didn't.
template <class T>
struct LitValueForm;

/// What a form need not say itself: a value without a registry form, compared by its own
/// operator, that holds no memory beyond itself. Write the same functions to replace them.
template <class T>
struct LitValueFormBase {
    static void SaveToRegistry(const CLitProperty&, const platform::RegistryKey&, const T&) {}
    static bool LoadFromRegistry(CLitProperty&, const platform::RegistryKey&, T&) { return true; }

    static bool IsEqual(const T& a, const T& b) { return a == b; }
    /// Most values take no notice of the tolerance.
    static bool IsNear(const T& a, const T& b, double /*tolerance*/) {
        return LitValueForm<T>::IsEqual(a, b);
    }
    /// Heap bytes that the value owns.
    static std::size_t GetMemoryUsage(const T&) { return 0; }
};
