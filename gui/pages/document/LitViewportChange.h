#pragma once

#include "Fennix/property/LitPropertySet.h"

class CLitVornic;

/// Values of properties that a page gives to all viewports of a document.
class LitViewportChange {
public:
    template <class Property>
    void Set(QStringView key, const typename Property::ValueType& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        m_values->SetProperty(property);
    }

    /// As one step of the history, unless there are no values.
    void Push(CLitVornic& core) const;

private:
    LitRef<CLitPropertySet> m_values = LitMake<CLitPropertySet>();
};

/// Settings that a page gives to the ground.
class LitGroundChange {
public:
    explicit LitGroundChange(CLitVornic& core) : m_core(core) {}

    /// `from` holds the setting under the same key.
    void Set(QStringView key, const CLitPropertySet& from);
    /// As one step of the history, unless there are no values.
    void Push() const;

private:
    CLitVornic& m_core;
    LitRef<CLitPropertySet> m_values = LitMake<CLitPropertySet>();
};

/// After the parts have got another angle for them.
void RebuildOutlines(const CLitVornic& core);
