#pragma once

#include "Fennix/object/LitObject.h"

class CLitPropertyMap;

/// Hears of edited properties and of those that the property grid shows.
class CLitIObsProperties : public virtual CLitObject {
public:
    /// The map holds what was applied, by object.
    virtual void OnPropertiesChanged(CLitObject* /*sender*/, CLitPropertyMap* /*changes*/) {}
    virtual void OnShownPropertiesChanged(CLitObject* /*sender*/) {}
};
