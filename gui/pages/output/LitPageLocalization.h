#pragma once

#include "gui/pages/output/LitPageOutputVRK.h"

/// The language and the kind of the player that is packed with a document.
class CLitPageLocalization : public CLitPageIOSettings {
public:
    enum Control { ID_LANGUAGE = 13737, ID_64_BITS = 13753 };

    CLitPageLocalization();

    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;

private:
    QWidget* CreateLanguageList();
};
