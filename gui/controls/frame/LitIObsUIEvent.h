#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitObject.h"

#include <cstdint>

enum LitDocType : std::int32_t {
    LIT_DOC_3D = 1,
    /// Shown by a viewer of drawings, without document core.
    LIT_DOC_2D = 2
};

/// A window or dialog that shows something of the open document, whichever that is: a frame builds
/// a new document core for each. By default it has the core of the open document, and none in
/// between.
class CLitIObsUIEvent : public CLitVornicHandler, public virtual CLitObject {
public:
    virtual void OnNewDocument(LitDocType /*type*/) {}
    virtual void OnCloseDocument(LitDocType /*type*/, bool /*closing*/) {}
    /// Before the first and after the last of the others.
    virtual void OnDocumentSwitch(bool after, LitDocType type);
    virtual void OnNewVornic(CLitVornic* core) { m_pVornic = core; }
    virtual void OnCloseVornic(CLitVornic* core, bool closing);
    virtual void OnVornicSwitch(bool after, CLitVornic* core);

protected:
    /// Document type in the last notification; 0 before the first.
    std::int32_t m_docType = 0;
};
