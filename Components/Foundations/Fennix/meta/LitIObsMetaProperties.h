#pragma once

#include "Fennix/object/LitObject.h"

class CLitMetaPropertyDef;

/// Hears of definitions of user properties.
class CLitIObsMetaProperties : public virtual CLitObject {
public:
    /// Also when one replaces another.
    virtual void OnDefinitionAdded(CLitObject* /*sender*/, CLitMetaPropertyDef* /*definition*/) {}
    /// Before it is released.
    virtual void OnDefinitionRemoved(CLitObject* /*sender*/, CLitMetaPropertyDef* /*definition*/) {}
    virtual void OnDefinitionChanged(CLitObject* /*sender*/, CLitMetaPropertyDef* /*definition*/) {}
};
