#pragma once

#include "Fennix/property/LitPropertySet.h"

class CLitProfileManager;

/// Settings that can be kept in a file and chosen by name.
class CLitProfileProperties : public virtual CLitPropertySet {
public:
    CLitProfileProperties();
    CLitProfileProperties(const CLitProfileProperties& other);
    ~CLitProfileProperties() override;

    /// A plain profile, unless the class overrides it.
    CLitProfileProperties* Clone() const override;
    LitRef<CLitProfileProperties> Duplicate() const { return LitClone(*this); }
    /// Takes over clones of all properties, and the owner. A copy can always be changed.
    virtual void CopyFrom(const CLitProfileProperties& source);

    /// False for the default profile and for downloaded ones.
    bool IsModifiable() const;
    void SetModifiable(bool on);
    /// The name under which the manager knows the profile: mostly the path of its file.
    void SetAssociatedFile(const QString& file);

    /// The manager that created the profile. Its meta-property definitions travel with the values.
    CLitProfileManager* GetOwner() const { return m_pOwner; }
    void SetOwner(CLitProfileManager* owner) { m_pOwner = owner; }
    /// Added by name alone, without a file.
    bool IsInMemory() const { return m_bInMemory; }
    void SetInMemory(bool on) { m_bInMemory = on; }

    void WriteXml(const platform::XmlElement& element) const override;
    void ReadXml(const platform::XmlElement& element) override;
    void ReadXmlAndPrune(const platform::XmlElement& element,
                         const CLitPropertyContext& context = {}) override;

private:
    void ReadDefinitions(const platform::XmlElement& element);
    /// Replaces shared properties by copies of the profile's own.
    void RenewProperties();

    CLitProfileManager* m_pOwner = nullptr;
    bool m_bInMemory = false;
};
