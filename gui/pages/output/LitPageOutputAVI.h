#pragma once

#include "gui/pages/LitPageVornic.h"

/// Size and range of videos, kept in the current profile of the document's video camera manager.
class CLitPageOutputAVI : public CLitPageVornic {
public:
    enum Control {
        ID_RANGE = 13753,
        ID_FROM = 13756,
        ID_OWN_SIZE = 13813,
        ID_WIDTH = 13816,
        ID_HEIGHT = 13838,
        ID_RANGE_HEADING = 13889,
        ID_TO = 14504
    };

    CLitPageOutputAVI();

    void LoadValues() override;
    void SaveValues() override;

private:
    /// Null without a document, and while the defaults are edited.
    CLitPropertySet* FindProfile() const;
};
