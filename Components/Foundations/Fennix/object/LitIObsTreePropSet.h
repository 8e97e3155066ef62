#pragma once

#include "Fennix/object/LitObject.h"

class CLitColumnTreeList;

/// Hears that a tree shows other columns.
class CLitIObsTreePropSet : public virtual CLitObject {
public:
    virtual void OnTreeColumnsChanged(CLitObject* /*sender*/, CLitColumnTreeList* /*columns*/) {}
};
