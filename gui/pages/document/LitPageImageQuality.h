/*
 * Declares a page that keeps no state of its own: its rows hold the values, and the two overrides
 * carry them from the document into a property set and back.
 */
#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// Lights, the shadow on the ground, and the look of texts.
class CLitPageImageQuality : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_LIGHTING_HEADING = 13867,
        ID_LIGHTING = 13819,
        ID_SHADOW = 13888,
        ID_SOFTNESS = 13804,
        ID_TEXT_HEADING = 14159,
        ID_AUTO_FADE = 14150,
        ID_CALLOUT_WIDTH = 13752,
        ID_LEAST_CHARACTERS = 13756
    };

    CLitPageImageQuality();

    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
};
