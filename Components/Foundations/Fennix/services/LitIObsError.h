#pragma once

#include "Fennix/object/LitObject.h"

class CLitError;

/// Is told of errors.
class CLitIObsError : public virtual CLitObject {
public:
    virtual void OnError(CLitObject* sender, CLitError* error) = 0;
};
