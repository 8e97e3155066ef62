#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/selection/LitPropertyManager.h"

/// The property manager of a document core. Its meta-properties are the document's.
class CLitKPropertyManager : public CLitPropertyManager, public CLitVornicHandler {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitKPropertyManager); }

    /// Gives a new object the default style of its family; players have no styles.
    void ApplyCurrentStyle(CLitModifiable* object, std::int32_t option = 0);

    /// Where there were values of properties that nobody defines any more. People are asked before
    /// a save loses them; those of other documents inside this one stay in their files, and are
    /// lost in a package.
    struct UndefinedValues {
        bool m_bInDocument = false;
        bool m_bInInstances = false;
    };
    UndefinedValues m_undefinedValues;
};
