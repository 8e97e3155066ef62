#pragma once

#include "Fennix/object/LitObject.h"

class CLitLink;

/// Hears of the links that users follow; those to documents are theirs to open.
class CLitIObsLinkManager : public virtual CLitObject {
public:
    /// A file is named by where it has been found.
    virtual void OnLinkActivated(CLitObject* /*sender*/, const CLitLink& /*link*/) {}
};
