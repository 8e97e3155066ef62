#pragma once

#include "Fennix/object/LitObject.h"

/// A change of the paper's size, in millimetres.
struct SPaperChangeInfo {
    /// False for the first size of a document; the old size is -1 by -1 then.
    bool hadPaper = false;
    float oldWidth = -1;
    float oldHeight = -1;
    float newWidth = 0;
    float newHeight = 0;
};

/// Notified when the paper of a document gets another size.
class CLitIObsPaperOutputManager : public virtual CLitObject {
public:
    virtual void OnPaperChanged(CLitObject* /*sender*/, const SPaperChangeInfo& /*info*/) {}
};
