#pragma once

#include "gui/pages/LitPagePreferences.h"

/// The program's own folders, and the environment of the converter.
class CLitPagePathsSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_INSTALL = 14254,
        ID_BIN = 14255,
        ID_HTML = 14257,
        ID_PARASOLID = 14268,
        ID_BROWSE_PARASOLID = 14269,
        ID_USER = 14258,
        ID_BROWSE_USER = 14264,
        ID_TEXTURES = 14256,
        ID_BROWSE_TEXTURES = 14262,
        ID_DEFAULT_ENVIRONMENT = 14299,
        ID_SEARCH_PATH = 14275
    };

    CLitPagePathsSettings();

    void LoadValues() override;
    void SaveValues() override;
};
