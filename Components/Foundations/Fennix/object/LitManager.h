#pragma once

#include "Fennix/property/LitPropertySet.h"

class CLitSaveContext;

/// Base of the document's managers: the properties are the manager's settings, and the document
/// holds them in a section of its own.
class CLitManager : public virtual CLitPropertySet {
public:
    CLitManager();
    ~CLitManager() override;

    /// The document writes the section of an initialised manager only.
    virtual bool IsInitialised() const { return m_bInitialised; }
    void SetInitialised(bool on) { m_bInitialised = on; }

    using CLitPropertySet::WriteXml;
    virtual void WriteXml(const platform::XmlElement& element, CLitSaveContext* context) const;

private:
    bool m_bInitialised = true;
};
