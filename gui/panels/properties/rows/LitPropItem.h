#pragma once

#include "Fennix/property/LitProperty.h"
#include "gui/panels/properties/LitPropRow.h"

#include <cassert>
#include <cstdint>
#include <functional>

class CLitVornic;

/// The row of a category of properties.
class CLitGroupItem : public CLitPropRow {
public:
    explicit CLitGroupItem(std::int32_t category);

    bool IsGroup() const override { return true; }
    std::int32_t GetCategory() const { return m_nCategory; }

private:
    std::int32_t m_nCategory;
};

/// A row that shows a property. It changes no object itself: it sends its grid a copy of the
/// property with the value that the user has entered.
class CLitPropItem : public CLitPropRow {
public:
    /// The row keeps the property, which is of the class that the row was made for.
    void SetProperty(const LitRef<CLitProperty>& property, const QString& label);
    /// With the value shown, in the engine's units.
    const CLitProperty& GetProperty() const { return *m_property; }

    /// False when the selected objects disagree; the control is blank then.
    bool IsDefined() const { return m_property->IsChanged(); }
    bool IsEnabled() const override { return !(m_property->GetMarks() & LIT_PROP_DISABLED); }
    bool IsEditable() const {
        return IsEnabled() && !(m_property->GetMarks() & LIT_PROP_READ_ONLY);
    }

protected:
    /// Null when the grid shows no document.
    CLitVornic* GetVornic() const;

    template <class Property>
    const Property& As() const {
        assert(dynamic_cast<const Property*>(m_property.get()));
        return static_cast<const Property&>(*m_property);
    }

    /// `intermediate` is true while the value is still being dragged.
    void Send(const LitRef<CLitProperty>& edited, bool intermediate = false);

    /// Calls what runs a dialog for the value.
    void Open(const std::function<void()>& dialog);

    /// Of what was sent as intermediate nothing is left.
    void TakeBack();

    template <class Property>
    void SendValue(const typename Property::ValueType& value) {
        const LitRef<Property> edited = LitClone(As<Property>());
        edited->SetValue(value);
        Send(edited);
    }

private:
    LitRef<CLitProperty> m_property;
};
