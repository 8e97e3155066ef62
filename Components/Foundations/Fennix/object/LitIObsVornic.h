#pragma once

#include "Fennix/object/LitObject.h"

enum class LitVornicMode : std::int32_t;

/// Hears from a document core that the way of working or the document's properties changed.
class CLitIObsVornic : public virtual CLitObject {
public:
    /// The new mode is stored; viewports, keyframer and selection still follow the old one.
    virtual void OnModeChanged(CLitObject* /*sender*/, const LitVornicMode* /*mode*/) {}
    /// Everything follows the new mode.
    virtual void OnModeApplied(CLitObject* /*sender*/, const LitVornicMode* /*mode*/) {}
    virtual void OnReserved(CLitObject* /*sender*/) {}
    virtual void OnDocumentPropertiesApplied() {}
};
