#pragma once

#include "engine/document/core/LitVornic.h"

/// A document without a player: its one viewport has no window.
class CLitSmartVornic : public CLitVornic {
public:
    /// Gives the document its object server, viewport and scene. False when there is no OpenGL; the
    /// document can be used all the same.
    bool PrepareHeadless();
};
