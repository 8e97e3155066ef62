#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitProperty.h"

#include <functional>
#include <type_traits>

class CLitModifiable;

/// Binds one property of an object to the setter through which its value reaches the object. The
/// object isn't kept alive: it detaches its modifiers before it goes.
class CLitIModifier : public CLitObject {
public:
    CLitIModifier();
    ~CLitIModifier() override;

    /// Hands a property with a new value to the owner's setter. Nothing happens when it has another
    /// id or class, or while the owner's modifiers are suspended.
    virtual void Apply(CLitProperty* property) = 0;
    /// The owner's own property, with the value it had when the modifier was made; may be null.
    virtual CLitProperty* GetProperty() const = 0;
    std::int32_t GetPropertyID() const { return m_nID; }

    /// An object of a class without the setter leaves the modifier without an owner; null is
    /// ignored.
    virtual void SetOwner(CLitModifiable* object) = 0;
    virtual CLitModifiable* GetOwner() const = 0;
    /// From now on the modifier does nothing and holds nothing.
    virtual void DetachOwner() = 0;
    virtual void DetachProperty() = 0;

protected:
    std::int32_t m_nID = 0;
};

/// The setter is a member function of the owner, or of one of its bases, that takes a pointer to
/// the property; or a function that takes the owner and the property. It is part of the class, so
/// that an object's many modifiers needn't store it.
template <class Owner, class Property, auto Setter>
class CLitModifier final : public CLitIModifier {
public:
    CLitModifier(Owner* owner, const LitRef<Property>& property)
        : m_pOwner(owner), m_property(property) {
        if (property) m_nID = property->GetID();
    }

    std::size_t GetObjectSize() const override { return sizeof(CLitModifier); }

    void Apply(CLitProperty* property) override {
        if (!m_pOwner || !property || property->GetID() != m_nID ||
            m_pOwner->AreModifiersSuspended())
            return;
        auto* own = dynamic_cast<Property*>(property);
        if (!own) return;
        m_pOwner->AnnounceChange();
        // The setter may pass it on to someone who holds it and lets it go.
        own->AddRef(1);
        std::invoke(Setter, *m_pOwner, own);
        own->ReleaseRef(1);
    }
    Property* GetProperty() const override { return m_property.get(); }

    void SetOwner(CLitModifiable* object) override {
        if (!object) return;
        if constexpr (std::is_same_v<Owner, CLitModifiable>)
            m_pOwner = object;
        else
            m_pOwner = dynamic_cast<Owner*>(object);
    }
    CLitModifiable* GetOwner() const override { return m_pOwner; }
    void DetachOwner() override {
        m_pOwner = nullptr;
        DetachProperty();
    }
    void DetachProperty() override { m_property.reset(); }

private:
    Owner* m_pOwner;
    LitRef<Property> m_property;
};

/// LitBind<&CLitActor::SetColor>(this, property)
template <auto Setter, class Owner, class Property>
LitRef<CLitIModifier> LitBind(Owner* owner, const LitRef<Property>& property) {
    return LitMake<CLitModifier<Owner, Property, Setter>>(owner, property);
}
