#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// The agreement that readers see when they open the document. Its picture, and how it is shown,
/// pass through the page.
class CLitPageSignature : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_SIGNED = 13670,
        ID_PICTURE_PATH = 13671,
        ID_AGREEMENT = 13665,
        ID_PICTURE = 13500,
        ID_MODE = 13664
    };

    CLitPageSignature();

    void EnableControls(bool enable) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;

protected:
    void OnInitDialog() override;
};
