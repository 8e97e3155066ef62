#pragma once

#include "gui/pages/LitPagePreferences.h"

/// OpenGL features that the renderer uses, from the next start on.
class CLitPageHardwareSupportSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_GRAPHICS_HEADING = 14319,
        ID_OPENGL = 14283,
        ID_PATH = 13753,
        ID_AUX_BUFFERS = 14288,
        ID_DISPLAY_LISTS = 14284,
        ID_TEXT_RESET = 14286,
        ID_RESTART_NOTICE = 14303
    };

    CLitPageHardwareSupportSettings();

    /// Shows the standard path where the driver can't do the advanced one.
    void LoadFromPreferences(const CLitPreferences& preferences) override;
};
