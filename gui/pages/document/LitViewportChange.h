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

/// After a page has changed this setting of the ground: it is saved with the document, too.
void KeepGroundSetting(const CLitVornic& core, QStringView key);
