#pragma once

#include "Fennix/object/LitObject.h"

/// Hears by which column a bill of materials is sorted.
class CLitIObsBOMSort : public virtual CLitObject {
public:
    virtual void OnBOMSortChanged(CLitObject* /*sender*/, const QString& /*column*/,
                                  bool /*isAscending*/) {}
};
