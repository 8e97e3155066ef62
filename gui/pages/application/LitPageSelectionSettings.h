/*
 * Declares a preferences page that adds just its control numbers and a constructor; whatever else
 * it does is inherited from CLitPagePreferences.
 */
#pragma once

#include "gui/pages/LitPagePreferences.h"

/// How parts are picked, highlighted and moved.
class CLitPageSelectionSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_GENERAL_HEADING = 14291,
        ID_HIGHLIGHTING = 13808,
        ID_TOOL_TIP = 13765,
        ID_HIDDEN_EDGES = 14242,
        ID_SENSITIVITY = 14243,
        ID_FOLLOW_IN_TREE = 14281,
        ID_INTENSITY = 14238,
        ID_GIZMOS = 14244,
        ID_GIZMO_SIZE = 14246
    };

    CLitPageSelectionSettings();
};
