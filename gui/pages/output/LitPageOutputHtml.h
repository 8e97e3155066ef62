#pragma once

#include "gui/pages/LitPageVornic.h"

class CLitImageListCtrl;
class CLitProfileManager;

/// Chooses, by their pictures, among the profiles for publishing the document as a web page.
class CLitPageOutputHtml : public CLitPageVornic {
public:
    enum Control { ID_PROMPT = 14327, ID_64_BIT = 14404, ID_PROFILES = 14486 };

    CLitPageOutputHtml();

    void LoadValues() override;
    void SaveValues() override;

private:
    CLitProfileManager* GetProfiles() const;
    QWidget* CreateList();

    // A child; null until the page is shown.
    CLitImageListCtrl* m_pList = nullptr;
};
