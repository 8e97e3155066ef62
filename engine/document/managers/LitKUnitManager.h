#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/values/LitUnitManager.h"

/// The units of a document core.
class CLitKUnitManager : public CLitUnitManager, public CLitVornicHandler {
public:
    /// With those of new documents.
    CLitKUnitManager();
};
