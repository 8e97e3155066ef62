#pragma once

#include "Fennix/object/LitObject.h"

/// Hears of engine objects, whatever their class.
class CLitIObsObjects : public virtual CLitObject {
public:
    ~CLitIObsObjects() override = default;
};
