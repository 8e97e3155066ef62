#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// Background of the model: a colour, a gradient or an image, and a logo.
class CLitPageViewportsBk : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_COLOR = 13809,
        ID_GRADIENT = 13811,
        ID_FOOT_COLOR = 13823,
        ID_DYNAMIC = 13817,
        ID_IMAGE = 13812,
        ID_IMAGE_PATH = 13854,
        ID_BROWSE_IMAGE = 13836,
        ID_FILL_MODE = 13814,
        ID_LOGO = 13815,
        ID_LOGO_PATH = 13855,
        ID_BROWSE_LOGO = 13837
    };

    CLitPageViewportsBk();

    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
};
