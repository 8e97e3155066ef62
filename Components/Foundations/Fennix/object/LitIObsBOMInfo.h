#pragma once

#include "Fennix/object/LitObject.h"

class CLitBOMInfo;

/// Hears that the bill-of-materials information of a group changed.
class CLitIObsBOMInfo : public virtual CLitObject {
public:
    virtual void OnBOMInfoChanged(CLitObject* /*sender*/, CLitBOMInfo* /*info*/) {}
};
