#pragma once

#include "gui/pages/LitPageVornic.h"

/// Whether the viewer of drawings burns the markup into what it writes.
class CLitPageBrava2D : public CLitPageVornic {
public:
    enum Control { ID_BURN_IN = 14022 };

    CLitPageBrava2D();

    void LoadValues() override;
    void SaveValues() override;
};
