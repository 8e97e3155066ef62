#pragma once

#include "Fennix/forms/LitValueForm.h"
#include "Fennix/object/LitLong.h"
#include "Fennix/property/LitProperty.h"

#include <type_traits>

/// A property that holds a value of type T. Its XML and registry form and its idea of equal values
/// come from LitValueForm<T>.
///
/// The templates are compiled once, in the source file beside the value type's form, which says
/// `template class CLitProp<T>;`; the header that declares the type's properties says
/// `extern template class CLitProp<T>;`.
template <class T>
class CLitProp : public CLitProperty {
public:
    using ValueType = T;

    explicit CLitProp(QStringView name) : CLitProperty(name) { HoldValue(); }
    explicit CLitProp(std::int32_t id) : CLitProperty(id) { HoldValue(); }
    CLitProp(const CLitProp& other) : CLitProperty(other), m_value(other.m_value) { HoldValue(); }
    ~CLitProp() override = default;

    void Dump() const override {
        if constexpr (requires(const T& value) { value.Dump(); }) m_value.Dump();
    }
    std::size_t GetObjectSize() const override { return sizeof(CLitProp); }
    std::size_t GetMemoryUsage() const override;
    CLitProp* Clone() const override { return new CLitProp(*this); }

    const T& GetValue() const { return m_value; }
    /// Marks the property changed, also when the value stays the same. Limits are for editors.
    virtual void SetValue(const T& value) {
        m_value = value;
        SetFlag(LIT_PROP_CHANGED, true);
    }

    /// Base attributes and value of a property of the same class; not marked changed by it.
    void CopyFrom(const CLitProp& source) {
        CopyBase(source);
        m_value = source.m_value;
    }
    bool IsSameValue(const CLitProp& other) const;
    bool IsDifferentValue(const CLitProp& other) const { return !IsSameValue(other); }

    bool IsEqual(const CLitProperty* other) const override;
    bool IsEqual(const CLitProperty* other, double tolerance) const override;

    void SaveToRegistry(const platform::RegistryKey& key) const override;
    bool LoadFromRegistry(const platform::RegistryKey& key) override;
    void WriteXml(const platform::XmlElement& parent) const override;
    bool ReadXml(const platform::XmlElement& parent,
                 const CLitPropertyContext& context = {}) override;

protected:
    T m_value{};

private:
    /// So that a passing LitRef to the value never deletes it.
    void HoldValue() {
        if constexpr (std::is_base_of_v<CLitObject, T>) m_value.AddRef(1);
    }
};

template <class T>
std::size_t CLitProp<T>::GetMemoryUsage() const {
    return LitValueForm<T>::GetMemoryUsage(m_value);
}

template <class T>
bool CLitProp<T>::IsSameValue(const CLitProp& other) const {
    return IsSameBase(other) && LitValueForm<T>::IsEqual(m_value, other.m_value);
}

template <class T>
bool CLitProp<T>::IsEqual(const CLitProperty* other) const {
    if (!other || !IsSameBase(*other)) return false;
    const auto* same = dynamic_cast<const CLitProp*>(other);
    return same && LitValueForm<T>::IsEqual(m_value, same->m_value);
}

template <class T>
bool CLitProp<T>::IsEqual(const CLitProperty* other, double tolerance) const {
    if (!other || !IsSameBase(*other)) return false;
    const auto* same = dynamic_cast<const CLitProp*>(other);
    return same && LitValueForm<T>::IsNear(m_value, same->m_value, tolerance);
}

template <class T>
void CLitProp<T>::SaveToRegistry(const platform::RegistryKey& key) const {
    LitValueForm<T>::SaveToRegistry(*this, key, m_value);
}

template <class T>
bool CLitProp<T>::LoadFromRegistry(const platform::RegistryKey& key) {
    return LitValueForm<T>::LoadFromRegistry(*this, key, m_value);
}

template <class T>
void CLitProp<T>::WriteXml(const platform::XmlElement& parent) const {
    if (ShouldSave()) LitValueForm<T>::WriteXml(*this, parent, m_value);
}

template <class T>
bool CLitProp<T>::ReadXml(const platform::XmlElement& parent, const CLitPropertyContext&) {
    if (!LitValueForm<T>::ReadXml(*this, parent, m_value)) return false;
    MarkRead();
    return true;
}

extern template class CLitProp<bool>;
extern template class CLitProp<std::uint8_t>;
extern template class CLitProp<std::int32_t>;
extern template class CLitProp<std::uint32_t>;
extern template class CLitProp<CLitLong>;
extern template class CLitProp<CLitULong>;
extern template class CLitProp<float>;
extern template class CLitProp<double>;
extern template class CLitProp<QString>;
