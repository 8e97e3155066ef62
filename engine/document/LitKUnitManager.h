#pragma once

#include "engine/document/LitVornicHandler.h"
#include "Fennix/LitUnitManager.h"

/// The units of a document core.
class CLitKUnitManager : public CLitUnitManager, public CLitVornicHandler {
public:
    /// With those of new documents.
    CLitKUnitManager();
};
