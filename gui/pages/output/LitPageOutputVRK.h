#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// A page whose rows are all settings of the document's IO manager.
class CLitPageIOSettings : public CLitPagePropertiesBase {
public:
    using CLitPagePropertiesBase::CLitPagePropertiesBase;

    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
};

/// How the geometry of a saved document is written.
class CLitPageOutputVRK : public CLitPageIOSettings {
public:
    enum Control { ID_COMPRESSION = 13807, ID_NORMALS = 13870 };

    CLitPageOutputVRK();
};

/// Which actors the export of a product writes.
class CLitPageExportProduct : public CLitPageIOSettings {
public:
    enum Control { ID_ONLY_VISIBLE = 13765, ID_COLLABORATIONS = 13766 };

    CLitPageExportProduct();
};
