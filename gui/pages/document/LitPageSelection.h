/*
 * Declares a page of colour rows without state of its own; its overrides copy the colours from the
 * document into a property set and back.
 */
#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// The colours of selected and of highlighted parts and assemblies.
class CLitPageSelection : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_SELECTION_HEADING = 14199,
        ID_SELECTION = 14196,
        ID_SELECTED_ASSEMBLY = 13810,
        ID_HIGHLIGHT_HEADING = 14201,
        ID_HIGHLIGHT = 14197,
        ID_HIGHLIGHTED_ASSEMBLY = 14198
    };

    CLitPageSelection();

    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
};
