#pragma once

#include "Fennix/object/LitObject.h"

/// What OnDocumentLoaded tells.
enum LitLoadCode : std::uint32_t {
    /// Models were opened.
    LIT_LOADED_MODELS = 0,
    /// Parts of the open document were loaded or unloaded.
    LIT_LOADED_ON_DEMAND = 1
};

/// Hears from a document's IO manager.
class CLitIObsIOManager : public virtual CLitObject {
public:
    /// The code is a LitLoadCode.
    virtual void OnDocumentLoaded(CLitObject* /*sender*/, std::uint32_t /*code*/) {}
};
