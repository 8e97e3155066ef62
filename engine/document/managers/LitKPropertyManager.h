#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/selection/LitPropertyManager.h"

/// The property manager of a document core. Its meta-properties are the document's.
class CLitKPropertyManager : public CLitPropertyManager, public CLitVornicHandler {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitKPropertyManager); }

    /// Gives a new object the default style of its family; players have no styles.
    void ApplyCurrentStyle(CLitModifiable* object, std::int32_t option = 0);

    /// People are asked before a save loses values of properties that nobody defines any more, but
    /// not now, as while a copy is written.
    bool m_bLosesUnasked = false;

protected:
    /// The view, as after a click beside the parts.
    CLitModifiable* FindUnselected() const override;
};
