#pragma once

#include "Fennix/object/LitObject.h"

class CLitUnit;

/// Hears that a document shows a quantity in another unit.
class CLitIObsUnit : public virtual CLitObject {
public:
    virtual void OnUnitChanged(CLitObject* /*sender*/, CLitUnit* /*unit*/) {}
};
