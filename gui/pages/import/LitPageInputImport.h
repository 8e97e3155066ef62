#pragma once

#include "gui/pages/output/LitPageOutputVRK.h"

/// A page of import options. In the dialog that opens a file they hold for that import only.
class CLitPageImportOptions : public CLitPageIOSettings {
public:
    using CLitPageIOSettings::CLitPageIOSettings;

    void SaveToProperties(CLitVornicPropertiesBase& set) override;
};

/// Which kinds of CAD data an import brings in, with ready-made choices for the usual formats.
class CLitPageInputImport : public CLitPageImportOptions {
public:
    enum Control {
        ID_OVERWRITE_COLOR = 13765,
        ID_BODIES = 13819,
        ID_MASS = 13824,
        ID_POINTS = 13830,
        ID_CURVES = 13831,
        ID_FREE_FACES = 13832,
        ID_HIDDEN = 13833,
        ID_MERGE = 13834,
        ID_GRAPHIC_DATA = 13835,
        ID_PMI = 13836,
        ID_HIERARCHY = 13839,
        ID_META = 13840,
        ID_AXES = 13841,
        ID_INSTANCE_NAMES = 13844,
        ID_OPTIONS_HEADING = 14169,
        ID_COLOR = 14400,
        ID_TEXTURES = 14499,
        ID_PROFILE = 14524
    };

    CLitPageInputImport();

private:
    void OnProfileChosen();
};

/// How finely imported surfaces are tessellated.
class CLitPageInputRefinement : public CLitPageImportOptions {
public:
    enum Control {
        ID_HEALING = 13821,
        ID_QUALITY = 13827,
        ID_TYPE = 13932,
        ID_FUNCTION = 13933,
        ID_BY_CHORD = 13935,
        ID_CHORD = 13936,
        ID_BY_NORMAL = 13938,
        ID_NORMAL = 13939,
        ID_BY_EDGE = 13941,
        ID_EDGE = 13942
    };

    CLitPageInputRefinement();
};

/// Settings for updates from the CAD source and for the contents of views.
class CLitPageInputUpdate : public CLitPageImportOptions {
public:
    enum Control {
        ID_ADD = 13766,
        ID_DELETE = 13767,
        ID_MODIFY = 13768,
        ID_CHECK_ORIGIN = 13769,
        ID_ALL_OCCURRENCES = 13770,
        ID_VIEWS_HEADING = 14496,
        ID_GEOMETRY_HEADING = 14497,
        ID_VISIBILITY = 14498
    };

    CLitPageInputUpdate();
};
