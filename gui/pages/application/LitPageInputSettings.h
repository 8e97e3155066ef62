#pragma once

#include "gui/pages/LitPagePreferences.h"

/// How files of other formats are loaded, and the clearing of what loading leaves behind. No dialog
/// of a player lists it.
class CLitPageInputSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_GENERAL_HEADING = 14301,
        ID_CHECK_SOURCE = 14271,
        ID_OPEN_PACKAGE = 14250,
        ID_GENERATE_PACKAGE = 14274,
        ID_CONSTRUCTION_EDGES = 14282,
        ID_DELETE_THUMBNAILS = 14280,
        ID_DELETE_TEMPORARY = 14315,
        ID_HOST_VERSION = 14323
    };

    CLitPageInputSettings();

private:
    void OnDeleteThumbnailHistory();
    void OnDeleteTemporaryFiles();
};
