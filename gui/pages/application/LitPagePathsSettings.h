#pragma once

#include "gui/pages/LitPagePreferences.h"

/// Folders of the program, and where it looks for other programs.
class CLitPagePathsSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_INSTALL = 14254,
        ID_BIN = 14255,
        ID_USER = 14258,
        ID_BROWSE_USER = 14264,
        ID_TEXTURES = 14256,
        ID_BROWSE_TEXTURES = 14262,
        ID_SEARCH_PATH = 14275
    };

    CLitPagePathsSettings();
};
